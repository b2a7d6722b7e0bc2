// The rows that a control gets by one of its properties.
#pragma once

#include "databind.h"
#include "oleobject.h"
#include "vevent.h"

// Has the row written that the control was editing, before its cursor leaves it.
class CursorSink : public platform::Implements<INotifyDBEvents> {
public:
    // Null disconnects it.
    void Connect(IUnknown* cursor);

    HRESULT OKToDo(DWORD event, ULONG count, DBNOTIFYREASON* reasons) override;
    HRESULT Cancelled(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT SyncBefore(DWORD event, ULONG count, DBNOTIFYREASON* reasons) override;
    HRESULT AboutToDo(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT FailedToDo(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT SyncAfter(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }
    HRESULT DidEvent(DWORD, ULONG, DBNOTIFYREASON*) override { return S_OK; }

private:
    // The cursor's editor, when the row is about to be left.
    platform::Held<ICursorUpdateARow> GetEditor(DWORD event, ULONG count,
                                                const DBNOTIFYREASON* reasons) const;

    platform::Held<IUnknown> fCursor;
    platform::Held<IConnectionPoint> fPoint;
    DWORD fCookie = 0;
    bool fHasBegun = false;
};

struct BoundProperty {
    const DISPID id;
    VLink<VEventGenerator> source;  // a query, or another control
    const platform::Held<CursorSink> sink{new CursorSink};
};
