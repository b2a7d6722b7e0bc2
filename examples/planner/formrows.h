// Appointments in the rows of a form, as a control of anybody's gets them there: by a cursor, of
// which it knows the published interfaces only.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "databind.h"
#include "month.h"
#include "oleobject.h"
#include "vstring.h"

struct Appointment {
    Day day;
    VString what;
    std::string row;  // its bookmark
};

class FormRows final : public platform::Implements<INotifyDBEvents> {
public:
    // Null lets them go. The function is called whenever something has become of them.
    void Connect(ICursor* cursor, std::function<void()> whenChanged);

    // The one that the form shows.
    std::optional<Appointment> ReadCurrent() const;
    // The appointments from one day to the one before another.
    std::vector<Appointment> Read(Day first, Day end) const;

    // Has the form show one. False when it has to stay where it is.
    bool Select(const Appointment& appointment) const;
    // Takes the one that the form shows to another day. False when somebody refuses it.
    bool PutTo(Day day) const;

    HRESULT OKToDo(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT Cancelled(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT SyncBefore(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT AboutToDo(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT FailedToDo(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT SyncAfter(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT DidEvent(DWORD, ULONG, DBNOTIFYREASON*) override;

private:
    struct Row;

    void Bind();

    platform::Held<ICursorMove> fForm;   // goes along with the form
    platform::Held<ICursorMove> fPages;  // reads on its own
    platform::Held<IConnectionPoint> fNews;
    DWORD fConnection = 0;
    DBCOLUMNID fDay{}, fWhat{};
    std::function<void()> fWhenChanged;
};
