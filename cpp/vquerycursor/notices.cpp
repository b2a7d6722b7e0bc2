#include "vquerycursor/notices.h"

#include <algorithm>

#include "vole/enumerators.h"
#include "vquerycursor/cursor.h"

// --- What is told ---

Notice::Notice(DWORD event, DWORD reason, VARIANT first, VARIANT second) : fEvent(event) {
    fReason.dwReason = reason;
    SetArguments(first, second);
}

void Notice::SetArguments(VARIANT first, VARIANT second) {
    ::VariantClear(&fReason.arg1);
    ::VariantClear(&fReason.arg2);
    fReason.arg1 = first;
    fReason.arg2 = second;
}

VARIANT Notice::Number(LONG number) {
    VARIANT value{.vt = VT_I4};
    value.lVal = number;
    return value;
}

VARIANT Notice::Truth(bool isTrue) {
    VARIANT value{.vt = VT_BOOL};
    value.boolVal = isTrue ? VARIANT_TRUE : VARIANT_FALSE;
    return value;
}

VARIANT Notice::Bytes(const Bookmark& bookmark) {
    BYTE bytes[Bookmark::kLongest];
    const ULONG size = bookmark.CopyTo(bytes);
    VARIANT value{.vt = VT_ARRAY | VT_UI1};
    SAFEARRAYBOUND bound{size, 0};
    value.parray = ::SafeArrayCreate(VT_UI1, 1, &bound);
    if (value.parray)
        std::copy_n(bytes, size, static_cast<BYTE*>(value.parray->pvData));
    return value;
}

// --- Who is told ---

HRESULT Audience::Ask(Notice& notice) {
    const std::vector<Connection> connections = fConnections;
    auto tell = [&](const Connection& connection, Phase phase) {
        return (connection.sink.Get()->*phase)(notice.fEvent, 1, &notice.fReason);
    };
    for (const Connection& asked : connections) {
        if (tell(asked, &INotifyDBEvents::OKToDo) != S_FALSE)
            continue;
        for (const Connection& informed : connections) {
            tell(informed, &INotifyDBEvents::Cancelled);
            if (&informed == &asked)
                return DB_S_CANCELLED;
        }
    }
    for (const Phase phase : {&INotifyDBEvents::SyncBefore, &INotifyDBEvents::AboutToDo})
        for (const Connection& asked : connections) {
            if (tell(asked, phase) == S_OK)
                continue;
            for (const Connection& informed : connections)
                tell(informed, &INotifyDBEvents::FailedToDo);
            return E_FAIL;
        }
    return S_OK;
}

void Audience::TellAll(Notice& notice, Phase phase) {
    const std::vector<Connection> connections = fConnections;
    for (const Connection& connection : connections)
        (connection.sink.Get()->*phase)(notice.fEvent, 1, &notice.fReason);
}

void Audience::Tell(Notice& notice) {
    TellAll(notice, &INotifyDBEvents::SyncAfter);
    TellAll(notice, &INotifyDBEvents::DidEvent);
}

void Audience::TellFailure(Notice& notice) {
    TellAll(notice, &INotifyDBEvents::FailedToDo);
}

DWORD Audience::Add(const Cursor& cursor, INotifyDBEvents* sink) {
    fConnections.insert(fConnections.begin(), {&cursor, sink, ++fLastCookie});
    return fLastCookie;
}

bool Audience::Remove(const Cursor& cursor, DWORD cookie) {
    const auto found = std::ranges::find_if(fConnections, [&](const Connection& connection) {
        return connection.cursor == &cursor && connection.cookie == cookie;
    });
    if (found == fConnections.end())
        return false;
    const Connection removed = *found;  // whose end may call back
    fConnections.erase(found);
    return true;
}

void Audience::RemoveAll(const Cursor& cursor) {
    for (const CONNECTDATA& connection : List(cursor))
        Remove(cursor, connection.dwCookie);
}

std::vector<CONNECTDATA> Audience::List(const Cursor& cursor) const {
    std::vector<CONNECTDATA> list;
    for (const Connection& connection : fConnections)
        if (connection.cursor == &cursor)
            list.push_back({connection.sink.Get(), connection.cookie});
    return list;
}

// --- Where they connect ---

HRESULT EventPoint::GetConnectionInterface(IID* iid) {
    return iid ? (*iid = IID_INotifyDBEvents, S_OK) : E_POINTER;
}

HRESULT EventPoint::GetConnectionPointContainer(IConnectionPointContainer** container) {
    if (!container)
        return E_POINTER;
    *container = nullptr;
    return fCursor ? fCursor->QueryInterface(IID_IConnectionPointContainer,
                                             reinterpret_cast<void**>(container))
                   : E_UNEXPECTED;
}

HRESULT EventPoint::Advise(IUnknown* sink, DWORD* cookie) {
    if (!cookie)
        return E_POINTER;
    *cookie = 0;
    const auto listener = platform::Held<INotifyDBEvents>::From(sink);
    if (!listener)
        return CONNECT_E_CANNOTCONNECT;
    if (!fCursor)
        return E_UNEXPECTED;
    *cookie = fCursor->GetAudience().Add(*fCursor, listener.Get());
    return S_OK;
}

HRESULT EventPoint::Unadvise(DWORD cookie) {
    if (!cookie)
        return E_INVALIDARG;
    if (!fCursor)
        return E_UNEXPECTED;
    return fCursor->GetAudience().Remove(*fCursor, cookie) ? S_OK : CONNECT_E_NOCONNECTION;
}

HRESULT EventPoint::EnumConnections(IEnumConnections** connections) {
    if (!connections)
        return E_POINTER;
    *connections = nullptr;
    if (!fCursor)
        return E_UNEXPECTED;
    const auto list = fCursor->GetAudience().List(*fCursor);
    return VOleCreateEnumConnections(list.size(), list.data(), connections) ? S_OK : E_OUTOFMEMORY;
}
