// The listeners to changes that cursors make or see: sinks, which controls and their sites connect.
#pragma once

#include <vector>

#include "databind.h"
#include "oleobject.h"
#include "vquerycursor/bookmark.h"

class Cursor;

// A change as sinks are told of it.
class Notice {
public:
    Notice(DWORD event, DWORD reason, VARIANT first = {}, VARIANT second = {});
    Notice(const Notice&) = delete;
    Notice& operator=(const Notice&) = delete;
    ~Notice() { SetArguments({}, {}); }

    // Whether the row is left, so that what was typed there is to be written.
    bool LeavesRow() const { return fEvent & DBEVENT_ROW; }

    // The notice owns them.
    void SetArguments(VARIANT first, VARIANT second);

    static VARIANT Number(LONG number);
    static VARIANT Truth(bool value);
    static VARIANT Bytes(const Bookmark& bookmark);

private:
    friend class Audience;

    DWORD fEvent;
    DBNOTIFYREASON fReason{};
};

// The sinks that were connected to the cursors of one row. They may come and go, and the cursors
// with them, while they are told.
class Audience {
public:
    // Asks whether a change may be, and has controls hand over what was typed. When the result
    // isn't S_OK, those who were asked know that it won't be.
    HRESULT Ask(Notice& notice);
    void Tell(Notice& notice);
    void TellFailure(Notice& notice);

    bool IsEmpty() const { return fConnections.empty(); }
    // Answers a cookie.
    DWORD Add(const Cursor& cursor, INotifyDBEvents* sink);
    bool Remove(const Cursor& cursor, DWORD cookie);
    void RemoveAll(const Cursor& cursor);
    // The latest first. They are counted by the audience only.
    std::vector<CONNECTDATA> List(const Cursor& cursor) const;

private:
    struct Connection {
        const Cursor* cursor;
        platform::Held<INotifyDBEvents> sink;
        DWORD cookie;
    };
    using Phase = HRESULT (INotifyDBEvents::*)(DWORD, ULONG, DBNOTIFYREASON*);

    void TellAll(Notice& notice, Phase phase);

    std::vector<Connection> fConnections;  // the latest first
    DWORD fLastCookie = 0;
};

// Where sinks connect to a cursor. Clients may keep it longer than the cursor lives.
class EventPoint : public platform::Implements<IConnectionPoint> {
public:
    explicit EventPoint(Cursor& cursor) : fCursor(&cursor) {}
    void ForgetCursor() { fCursor = nullptr; }

    HRESULT GetConnectionInterface(IID* iid) override;
    HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) override;
    HRESULT Advise(IUnknown* sink, DWORD* cookie) override;
    HRESULT Unadvise(DWORD cookie) override;
    HRESULT EnumConnections(IEnumConnections** connections) override;

private:
    Cursor* fCursor;
};
