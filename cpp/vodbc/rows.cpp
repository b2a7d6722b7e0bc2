// What a query knows of its rows as a whole: their number, saved places, and those that targets
// show all at once.

#include <algorithm>

#include "sqlext.h"
#include "vdatatarget.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"

bool VODBCQuery::GetBOF() const {
    return fRows->isBefore;
}

bool VODBCQuery::GetEOF() const {
    return fRows->isAfter;
}

int32_t VODBCQuery::GetCurrentOffset() const {
    return fRows->index;
}

int32_t VODBCQuery::GetFetchedRows() const {
    return fRows->count;
}

bool VODBCQuery::GetEmpty() const {
    Operation operation(this);
    if (GetNull())
        return true;
    const_cast<VODBCQuery*>(this)->FindFirstRow();
    return fRows->isBefore && fRows->isAfter;
}

void VODBCQuery::FindFirstRow() {
    if (!(fState & LoadsTargets))
        return;
    const size_t failures = fFailures.size();
    MoveNext(true, true);
    ForgetMissingRows(failures);
}

int32_t VODBCQuery::GetRowCount(bool count) const {
    Operation operation(this);
    if (count)
        const_cast<VODBCQuery*>(this)->CountRows(true);
    return fRows->last;
}

// The driver counts without moving its cursor, so that what was shown and edited stays as it is.
bool VODBCQuery::CountRows(bool) {
    Operation operation(this);
    SDWORD count = -1;
    if (IsForwardOnly() || !PrepareForFetch(true) ||
        !Read(fDriver->SQLRowCount, fStatement, &count) || count < 0)
        return false;
    CountFromStart();
    fRows->last = count;
    if (fRows->first < 0) {
        fRows->first += count + 1;
        SelectRow(fRows->index);
    }
    return true;
}

// Rows that came back or went have moved the others. Where the current one is the driver knows.
void VODBCQuery::NoteRollbacks() {
    const int rollbacks = fODBCTransaction->GetRollbacks();
    if (std::exchange(fRollbacks, rollbacks) == rollbacks)
        return;
    if (fRows->IsOnRow())
        TakeRowNumber();
    fRows->isRowDeleted = false;
    fRows->isOld = fRows->IsOnRow() && !IsForwardOnly();
    fRows->last = -1;
}

// What others have changed in the row that is being edited doesn't go with a rollback. Afterwards
// nobody could tell it from what does.
void VODBCQuery::CheckBeforeRollback() {
    Operation operation(this);
    Announcement(*this, static_cast<int>(VDSMoveType::Absolute), fCurrentRow).SetDone();
    // Afterwards rows may have other numbers than lists know them by.
    if (fEdit->isChanged && fPutAside.empty())
        RequestValues(false);
    if (fEdit->mode != VDSEditMode::Editing || fEdit->isOutdated || !BeginReading())
        return;
    RefreshRowset();
    ++fFetches;  // so that the end compares the row with what was shown
    EndReading();
}

// Rows have got their old values back, and what is being typed is to be written over these.
void VODBCQuery::ShowAfterRollback() {
    Operation operation(this);
    if (!IsOpen() || IsForwardOnly() || !fPutAside.empty() ||
        fState & (TellsTargets | LoadsTargets))
        return;
    if (fEdit->isChanged)
        RequestValues(false);
    if (!IsOpen())
        return;  // a handler has closed it
    NoteRollbacks();
    ShowAroundEdit(operation);
}

// Shows the rows as they are now, while what is being typed goes on.
void VODBCQuery::ShowAroundEdit(Operation& operation) {
    const bool wasOnRow = fRows->IsOnRow();
    if (wasOnRow && BeginReading()) {
        RefreshRowset();
        // One that the transaction had added is gone, and another one may have its place. Those
        // that others have deleted keep theirs.
        if (!fRows->HasValues())
            fPutAside.back().rows.isRowDeleted =
                !GoTo(VDSMoveType::Absolute, fCurrentRow, false) || fRows->HasValues();
        EndReading();
    }
    int32_t top, bottom;
    if (GetFacade().GetTargetRowExtents(top, bottom))
        LoadColumnTargets();
    operation.Unlock();
    if (wasOnRow || fEdit->IsOn())
        NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::None, false);
    TellCursors(0);
}

// --- Saved places ---

bool VODBCQuery::SaveState(void*& state) {
    Operation operation(this);
    state = nullptr;
    if (IsOpen()) {
        fSavedStates.push_back(std::make_unique<SavedState>(
            SavedState{{fCurrentRow, GetBookmark()}, fRows->isBefore, fRows->isAfter}));
        state = fSavedStates.back().get();
    }
    return true;
}

bool VODBCQuery::RestoreState(const void* state, bool reposition) {
    Operation operation(this);
    if (reposition && fEdit->isChanged && !SaveEdit())
        return false;
    auto found =
        std::ranges::find_if(fSavedStates, [&](const auto& saved) { return saved.get() == state; });
    if (found == fSavedStates.end())
        return false;
    const SavedState saved = **found;
    fSavedStates.erase(found);
    if (!reposition)
        return true;
    CancelUpdate(false);
    if (saved.isBefore || saved.isAfter) {
        LeaveRowset(saved.isBefore, saved.isAfter);
        return true;
    }
    return saved == SourceRow{fCurrentRow, GetBookmark()} || saved.Reach(*this, false, false);
}

// --- Reading in passing ---

bool VODBCQuery::BeginReading() {
    Operation operation(this);
    if (!IsOpen())
        return false;
    CountFromStart();
    Reading& reading = fPutAside.emplace_back(Reading{*fRows, fFetches});
    for (VODBCQueryColumnInfo* column : fColumnInfo) {
        const bool isSeen = fRows->HasValues() && (column->isRead || IsFetched(*column) ||
                                                   fEdit->newValues.contains(column->GetIndex()));
        reading.seen.push_back(isSeen ? std::optional(FindStoredValue(*column)) : std::nullopt);
    }
    // The fetches will fill the memory of the program's new values.
    for (auto& [column, value] : fEdit->newValues)
        value = FindValue(*fColumnInfo[column]);
    reading.edit = std::move(*fEdit);
    LeaveRow();
    return true;
}

bool VODBCQuery::EndReading() {
    Operation operation(this);
    if (fPutAside.empty())
        return false;
    Reading reading = std::move(fPutAside.back());
    fPutAside.pop_back();
    const bool hasReturned = ReturnTo(reading);

    // The driver will compare the row with what was fetched now, not with what was shown.
    // Where there was none any more, somebody may have added another one with its key.
    bool isOutdated = !hasReturned || (!reading.rows.HasValues() && fRows->HasValues());
    for (size_t i = 0; i < reading.seen.size() && fFetches != reading.fetchesBefore; ++i)
        isOutdated |= reading.seen[i] && !(FindStoredValue(*fColumnInfo[i]) == *reading.seen[i]);
    *fEdit = std::move(reading.edit);
    if (fEdit->mode == VDSEditMode::Editing)
        fEdit->isOutdated |= isOutdated || reading.rows.isRowDeleted;
    else if (!fEdit->IsOn() && isOutdated)
        NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::None, false);
    return hasReturned;
}

bool VODBCQuery::ReturnTo(const Reading& reading) {
    const Rowset& rows = reading.rows;
    if (!rows.IsOnRow()) {
        if (fRows->isBefore != rows.isBefore || fRows->isAfter != rows.isAfter)
            LeaveRowset(rows.isBefore, rows.isAfter);
        return true;
    }
    const int32_t row = rows.first + rows.index;
    if (fCurrentRow != row || fFetches != reading.fetchesBefore) {
        if (!GoTo(VDSMoveType::Absolute, row, false))
            return rows.isRowDeleted;
        fRows->isRowDeleted = rows.isRowDeleted;
        fRows->isOld |= rows.isRowDeleted;
    }
    return true;
}

// --- Targets that show many rows ---

// Whether some of them show only a part of the rows.
bool VODBCQuery::HasWindows() const {
    auto& targets = GetFacade().GetTargetListHeader();
    for (auto* entry = targets.First(); entry; entry = VTargetList::After(entry))
        if (entry->type == VDataTargetType::Table &&
            static_cast<VDataTargetTable*>(entry->target)->GetDataKeptRows())
            return true;
    return false;
}

// Only one of them, if that was attached later.
void VODBCQuery::LoadColumnTargets(VDataTarget* only) {
    if (IsForwardOnly())
        return;
    if (!only)
        fAreListsOld = !GetTargetsEnabled();
    if (fAreListsOld)
        return;
    auto tell = [&](int32_t row, VDataReason reason) {
        if (!only)
            return NotifyTargets(row, VDataAction::Loaded, reason, true);
        if (!GetFacade().FindTarget(only))
            return;
        VDataAvailableEventData data;
        data.Source = &GetFacade();
        data.Target = only;
        data.Row = row;
        data.Action = VDataAction::Loaded;
        data.Reason = reason;
        only->DataAvailable(&data);
    };
    CallEvent(QueryBusyEvent);
    tell(0, VDataReason::LoadBegins);
    int32_t top = 1, bottom = 0;
    if (!GetFacade().GetTargetRowExtents(top, bottom, only) || !BeginReading())
        return;
    const size_t readings = fPutAside.size();
    int32_t last = 0, count = 0;
    bool isRow = Move(top, false, VDSMoveType::Absolute, false);
    while (isRow) {
        last = fCurrentRow;
        ++count;
        tell(last, VDataReason::RowAvailable);
        if (fRows->index == 0)
            CallEvent(QueryBusyEvent);
        if (fPutAside.size() < readings)
            return;  // a handler has closed the query, and perhaps opened it again
        isRow = (bottom <= 0 || last < bottom) &&
                (fCurrentRow == last ? MoveNext(false, false)
                                     : Move(last + 1, false, VDSMoveType::Absolute, false));
    }
    tell(0, VDataReason::LoadEnds);
    const bool isLikeOthers = !only || !fListedRows || fListedRows == last;
    fListedRows = count == last && isLikeOthers ? last : -1;
    EndReading();
    CallEvent(QueryBusyEvent);
}
