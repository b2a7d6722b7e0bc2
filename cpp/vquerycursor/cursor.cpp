#include "vquerycursor/cursor.h"

#include <utility>

#include "vole/enumerators.h"
#include "vquerycursor/columnscursor.h"
#include "vquerycursor/proxy.h"

using platform::Held;

// --- Making cursors ---

static VQueryICursorCreator alternateCreator = nullptr;

VQueryICursorCreator VRT_SetAlternateICursor(VQueryICursorCreator creator) {
    return std::exchange(alternateCreator, creator);
}

bool __VRTEmulateDataControl(bool on) {
    static bool isOn = false;
    return std::exchange(isOn, on);
}

static Held<QueryCursor> MakeCursor(VQuery& query, bool onQuerysRow) {
    const CursorProxy::Hold proxy = CursorProxy::Get(query);
    std::shared_ptr<RowState> row = proxy->GetOwnRow();
    if (!row || !onQuerysRow) {
        const bool isFirst = !row;
        row = std::make_shared<RowState>();
        row->isQuerys = isFirst;
        row->SetPlace(proxy->GetPlace());
    }
    return new QueryCursor(*proxy, row);
}

VQueryICursor* VCreateQueryICursor(VQuery* query) {
    if (!query)
        return nullptr;
    return alternateCreator ? alternateCreator(query) : MakeCursor(*query, false).Detach();
}

Held<ICursor> GetBoundCursor(VQuery& query) {
    if (!alternateCreator)
        return MakeCursor(query, true);
    Held<VQueryICursor> cursor;
    *cursor.Receive() = alternateCreator(&query);
    return Held<ICursor>::From(cursor.Get());
}

// --- What all cursors have ---

Cursor::Cursor() : fEventPoint(new EventPoint(*this)) {}

Cursor::~Cursor() {
    fEventPoint->ForgetCursor();
}

HRESULT Cursor::GetColumnsCursor(REFIID iid, IUnknown** cursor, ULONG* rows) {
    if (!cursor)
        return E_INVALIDARG;
    *cursor = nullptr;
    if (rows)
        *rows = 0;
    if (iid != IID_ICursor && iid != IID_ICursorMove)
        return E_NOINTERFACE;
    const Held<ColumnsCursor> columns = new ColumnsCursor(*this);
    if (rows)
        *rows = columns->GetRowCount();
    return GiveClone(columns.Get(), false, iid, cursor);
}

HRESULT Cursor::SetBindings(ULONG count, DBCOLUMNBINDING* bindings, ULONG rowLength, DWORD flags) {
    return fLayout.SetBindings(count, bindings, rowLength, flags,
                               [this](const DBCOLUMNID& column) { return FindLongest(column); });
}

HRESULT Cursor::GetBindings(ULONG* count, DBCOLUMNBINDING** bindings, ULONG* rowLength) {
    return fLayout.GetBindings(count, bindings, rowLength);
}

HRESULT Cursor::EnumConnectionPoints(IEnumConnectionPoints** enumerator) {
    if (!enumerator)
        return E_POINTER;
    IConnectionPoint* point = fEventPoint.Get();
    return VOleCreateEnumConnectionPoints(1, &point, enumerator) ? S_OK : E_OUTOFMEMORY;
}

HRESULT Cursor::FindConnectionPoint(REFIID iid, IConnectionPoint** point) {
    if (!point)
        return E_POINTER;
    *point = iid == IID_INotifyDBEvents ? Held<IConnectionPoint>(fEventPoint).Detach() : nullptr;
    return *point ? S_OK : E_NOINTERFACE;
}

HRESULT Cursor::GiveClone(Cursor* clone, bool canUpdate, REFIID iid, IUnknown** result) {
    const bool isOffered = iid == IID_ICursor || iid == IID_ICursorMove ||
                           iid == IID_ICursorScroll || (canUpdate && iid == IID_ICursorUpdateARow);
    return isOffered ? clone->QueryInterface(iid, reinterpret_cast<void**>(result)) : E_FAIL;
}

HRESULT Cursor::CheckBookmarkBuffer(const DBCOLUMNID* type, ULONG capacity, const void* buffer) {
    if (capacity < Bookmark::kLongest || !buffer)
        return DB_E_BADBUFFER;
    return type && IsBookmarkColumn(*type) ? S_OK : DB_E_BADCOLUMNID;
}

// --- Rows ---

void RowPlace::NoteDeletion(const SourceRow& deleted) {
    if (deleted == *this) {
        isGone = true;
        bookmark = 0;
    } else if (IsRow() && number > deleted.number) {
        --number;
    }
}

void RowState::SetPlace(const RowPlace& other) {
    moves += !(place == other);
    place = other;
}

HRESULT RowState::Ask(Notice& notice) {
    const bool wasAsked = std::exchange(isAsked, true);
    const HRESULT result = audience.Ask(notice);
    isAsked = wasAsked;
    if (result != S_OK)
        EndUnusedEdit();
    return result;
}

void RowState::Tell(Notice& notice, bool isDone) {
    EndUnusedEdit();
    isDone ? audience.Tell(notice) : audience.TellFailure(notice);
}

void RowState::EndUnusedEdit() {
    if (edit.isWhenAsked && !isAsked && edit.changes.empty())
        edit = {};
}

// --- Cursors over queries ---

QueryCursor::QueryCursor(CursorProxy& proxy, std::shared_ptr<RowState> state)
    : fProxy(proxy), fState(std::move(state)) {
    fProxy.Add(*this);
}

QueryCursor::~QueryCursor() {
    fState->audience.RemoveAll(*this);
    fProxy.Remove(*this);
}

VQuery* QueryCursor::GetQuery() const {
    return fProxy.GetQuery();
}

HRESULT QueryCursor::Requery() {
    if (IsEditing())
        return DB_E_UPDATEINPROGRESS;
    return !GetQuery() || GetQuery()->Resubmit(true, true) ? S_OK : E_FAIL;
}

Held<QueryCursor> QueryCursor::CopyPlace() const {
    const auto state = std::make_shared<RowState>();
    state->SetPlace(fState->isQuerys && GetQuery() ? fProxy.GetPlace() : fState->place);
    return new QueryCursor(fProxy, state);
}

HRESULT QueryCursor::Clone(DWORD flags, REFIID iid, IUnknown** clone) {
    if (IsEditing())
        return DB_E_UPDATEINPROGRESS;
    if (!clone)
        return E_INVALIDARG;
    *clone = nullptr;
    const Held<QueryCursor> copy = flags ? new QueryCursor(fProxy, fState) : CopyPlace();
    copy->fLayout = fLayout;
    return GiveClone(copy.Get(), true, iid, clone);
}
