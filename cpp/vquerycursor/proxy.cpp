#include "vquerycursor/proxy.h"

#include <algorithm>

#include "sqlext.h"

// --- The target ---

// Null comes when the query ends; a query that only changes its transaction keeps its targets.
bool RowTarget::SetDataSource(VDataSource* source) {
    if (!source) {
        fProxy.fQuery = nullptr;
        fProxy.ForgetPlaces();
    }
    return VDataTarget::SetDataSource(source);
}

bool RowTarget::DataAvailable(VDataAvailableEventData* data) {
    VDataTarget::DataAvailable(data);
    const std::shared_ptr<RowState> row = fProxy.GetOwnRow();
    const bool isRow =
        data->Reason == VDataReason::RowAvailable || data->Reason == VDataReason::NoRow;
    if (!row || !isRow)
        return false;
    row->SetPlace(fProxy.GetPlace());
    if (row->edit.mode == DBEDITMODE_UPDATE && fProxy.fQuery->GetEditMode() == VDSEditMode::None)
        row->edit = {};
    return false;
}

bool RowTarget::DataClose(VDataCloseEventData* data) {
    VDataTarget::DataClose(data);
    const CursorProxy::Hold proxy(fProxy);
    proxy->TellAll(DBEVENT_ROW, DBREASON_CLOSE);
    proxy->ForgetPlaces();
    return false;
}

bool RowTarget::DataOpen(VDataOpenEventData* data) {
    VDataTarget::DataOpen(data);
    const CursorProxy::Hold proxy(fProxy);
    proxy->Install();
    proxy->TellAll(DBEVENT_ROW | DBEVENT_COLUMNS | DBEVENT_COLUMNORDER | DBEVENT_ROWS |
                       DBEVENT_ROWORDER | DBEVENT_METADATA,
                   DBREASON_NEWRESULT);
    return false;
}

// --- The proxy ---

CursorProxy::Hold CursorProxy::Get(VQuery& query) {
    auto& targets = query.GetTargetListHeader();
    for (auto* entry = targets.First(); entry; entry = VDataSource::VTargetList::After(entry))
        if (auto* target = dynamic_cast<RowTarget*>(entry->target))
            return Hold(target->GetProxy());
    VICursorProxyBase* const installed = query.GetICursorProxy();
    if (installed && installed->IsDerivedFrom(ClassID()))
        return Hold(static_cast<CursorProxy&>(*installed));
    const Hold proxy(*new CursorProxy(query));
    proxy->Install();
    return proxy;
}

// A query has no place for it until it has a transaction, and loses it with that.
bool CursorProxy::InstallAgain(VObject*, VEventData*) {
    Install();
    return false;
}

void CursorProxy::Install() {
    if (fIsInstalled || fQuery->GetICursorProxy() || !fQuery->SetICursorProxy(this))
        return;
    fIsInstalled = true;
    Reference();
}

bool CursorProxy::ReleaseQuery(VQuery* query) {
    if (query != fQuery || !std::exchange(fIsInstalled, false))
        return false;
    Unreference();
    return true;
}

RowPlace CursorProxy::GetPlace() const {
    if (fQuery && fQuery->GetEOF())
        return {{RowPlace::kBehindLast}};
    if (!fQuery || fQuery->GetBOF())
        return {};
    return {{fQuery->GetCurrentRow(), fQuery->GetBookmark()}};
}

Bookmark CursorProxy::ToBookmark(const RowPlace& place) const {
    if (!place.IsRow())
        return {place.number ? Bookmark::AfterLast : Bookmark::BeforeFirst};
    if (place.bookmark)
        return {Bookmark::OfQuery, place.bookmark};
    return {Bookmark::RowNumber, static_cast<uint32_t>(place.number)};
}

void CursorProxy::Add(QueryCursor& cursor) {
    Reference();
    fCursors.push_back(&cursor);
    if (fCursors.size() > 1)
        return;
    fQuery->SetEventHandler(ConnectEvent, this, &CursorProxy::InstallAgain);
    fTarget.SetDataSource(fQuery);
}

void CursorProxy::Remove(QueryCursor& cursor) {
    std::erase(fCursors, &cursor);
    if (fCursors.empty() && fQuery) {
        fQuery->RemoveEventHandler(ConnectEvent, this, &CursorProxy::InstallAgain);
        fTarget.Detach();
    }
    Unreference();
}

std::shared_ptr<RowState> CursorProxy::GetOwnRow() const {
    for (const QueryCursor* cursor : fCursors)
        if (cursor->GetState()->isQuerys)
            return cursor->GetState();
    return nullptr;
}

CursorProxy::States CursorProxy::ListStates() const {
    States states;
    for (const QueryCursor* cursor : fCursors)
        if (std::ranges::find(states, cursor->GetState()) == states.end())
            states.push_back(cursor->GetState());
    return states;
}

void CursorProxy::ForgetPlaces() {
    for (const auto& state : ListStates()) {
        state->SetPlace({});
        state->edit = {};
    }
}

// --- What the query is about to do ---

std::shared_ptr<RowState> CursorProxy::GetListener() const {
    const std::shared_ptr<RowState> row = fWorker ? nullptr : GetOwnRow();
    return row && !row->isAsked && !row->audience.IsEmpty() ? row : nullptr;
}

// What has become of a row.
static Notice MakeNews(int kind, const Bookmark& row) {
    constexpr DWORD data = DBEVENT_ROWDATA | DBEVENT_OTHERDATA;
    switch (kind) {
    case VValidateDataEventData::kUpdate:
        return Notice(data, DBREASON_MODIFIED, Notice::Bytes(row));
    case VValidateDataEventData::kInsert: return Notice(data | DBEVENT_ROWS, DBREASON_INSERTED);
    case VValidateDataEventData::kDelete:
        return Notice(DBEVENT_ROW | DBEVENT_ROWDATA | DBEVENT_ROWS, DBREASON_DELETED,
                      Notice::Bytes(row));
    default: return Notice(data | DBEVENT_ROWS, DBREASON_MODIFIED);
    }
}

// A row that is only to be written is left as well, for controls hand over what was typed then.
static Notice MakeNotice(int kind, const Bookmark& row, VARIANT detail) {
    return kind == VValidateDataEventData::kDelete
               ? MakeNews(kind, row)
               : Notice(DBEVENT_ROW, DBREASON_MOVE, Notice::Bytes(row), detail);
}

bool CursorProxy::BeginChange(const VValidateDataEventData& change) {
    const std::shared_ptr<RowState> row = GetListener();
    if (row || change.Kind == change.kDelete)
        fChangedPlace = GetPlace();
    if (!row)
        return true;
    const Hold self(*this);
    const bool isNext = change.Kind == static_cast<int>(VDSMoveType::Next);
    const bool isPrevious = change.Kind == static_cast<int>(VDSMoveType::Previous);
    Notice notice =
        MakeNotice(change.Kind, ToBookmark(fChangedPlace), Notice::Number(isNext - isPrevious));
    const HRESULT answer = row->Ask(notice);
    // Nothing can be handed over to a row that others have deleted, and that keeps nobody there.
    return answer == S_OK ||
           (FAILED(answer) && fQuery &&
            fQuery->GetRowsetStatus(fQuery->GetCurrentOffset() + 1) == SQL_ROW_DELETED);
}

void CursorProxy::EndChange(const VValidateDataEventData& change, bool isDone) {
    const std::shared_ptr<RowState> row = GetListener();
    if (!row)
        return;
    const Hold self(*this);
    const bool isDeleted = change.Kind == change.kDelete;
    Notice notice = MakeNotice(change.Kind, ToBookmark(isDeleted ? fChangedPlace : GetPlace()), {});
    row->Tell(notice, isDone);
}

bool CursorProxy::HasTypedTargets() const {
    auto& targets = fQuery->GetTargetListHeader();
    for (auto* entry = targets.First(); entry; entry = VDataSource::VTargetList::After(entry))
        if (entry->target->GetDataChanged())
            return true;
    return false;
}

bool CursorProxy::SaveEdit() {
    const Hold self(*this);
    VValidateDataEventData change;
    change.Kind = change.kUpdate;
    if (!BeginChange(change))
        return false;
    bool isDone = false;
    if (fQuery) {
        RowState nobody;
        const Work work(*this, nobody);
        isDone = !fQuery->GetRowChanged() || fQuery->Update(true, true) ||
                 (fQuery && fQuery->GetEditMode() == VDSEditMode::None);  // a handler gave it up
        if (isDone && fQuery)
            fQuery->CancelUpdate(true);
    }
    if (fQuery)
        EndChange(change, isDone);
    return isDone && fQuery;
}

// --- What has become of rows ---

void CursorProxy::TellAll(DWORD event, DWORD reason) {
    const States states = ListStates();
    Notice notice(event, reason);
    for (const auto& state : states)
        state->audience.Ask(notice);
    fIsClosing = reason == DBREASON_CLOSE;
    for (const auto& state : states)
        state->audience.Tell(notice);
    fIsClosing = false;
}

void CursorProxy::RowsChanged(int kind, uint32_t deleted) {
    const bool isDeleted = kind == VValidateDataEventData::kDelete;
    for (const auto& state : ListStates())
        if (deleted && fQuery)
            state->place.NoteDeletion({fQuery->GetCurrentRow(), deleted});
    const News news{kind, isDeleted ? fChangedPlace : GetPlace()};
    if (fWorker)
        fNews.push_back(news);
    else
        Tell(news, isDeleted ? GetOwnRow().get() : nullptr);  // EndChange tells that one
}

CursorProxy::Work::~Work() {
    fProxy->fWorker = fOuter;
    if (fOuter)
        return;
    for (const News& news : std::exchange(fProxy->fNews, {}))
        fProxy->Tell(news, fState);
}

void CursorProxy::Tell(const News& news, const RowState* except) {
    const Hold self(*this);
    for (const auto& state : ListStates()) {
        Notice notice = MakeNews(news.kind, ToBookmark(news.place));
        if (state.get() != except)
            state->audience.Tell(notice);
    }
}
