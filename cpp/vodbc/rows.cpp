// What a query knows of its rows as a whole: their number, saved places, and those that targets
// show all at once.

#include <algorithm>

#include "sqlext.h"
#include "vodbcquery.h"

bool VODBCQuery::GetEmpty() const {
    Operation operation(this);
    if (GetNull())
        return true;
    if (fState & LoadsTargets)
        const_cast<VODBCQuery*>(this)->MoveNext(true, true);
    return fIsBefore && fIsAfter;
}

int32_t VODBCQuery::GetRowCount(bool count) const {
    Operation operation(this);
    if (count)
        const_cast<VODBCQuery*>(this)->CountRows(true);
    return fLastRow;
}

// Only the driver's cursor moves, without values: what is shown and edited stays as it is.
bool VODBCQuery::CountRows(bool fullScan) {
    Operation operation(this);
    if (IsForwardOnly() || !PrepareForFetch(true))
        return false;
    fRowStatus.resize(fRowsetSize);
    fDriver->SQLSetStmtOption(fStatement, SQL_RETRIEVE_DATA, uintptr_t{0});
    int32_t count = 0;
    const bool isCounted = (!fullScan && CountByNumber(count)) || CountByFetching(count);
    uint32_t rows;
    if (IsOnRow())
        CallFetch(VDSMoveType::Absolute, fFirstRow, rows);
    fPositionedIndex = 0;
    fDriver->SQLSetStmtOption(fStatement, SQL_RETRIEVE_DATA, uintptr_t{fRetrieveData});
    if (!isCounted)
        return false;
    fLastRow = count;
    if (fFirstRow < 0) {
        fFirstRow += count + 1;
        SelectRow(fRowsetIndex);
    }
    return true;
}

bool VODBCQuery::CountByNumber(int32_t& count) {
    uint32_t rows = 0;
    UDWORD first = 0;
    if (!VODBCDriver::Succeeds(CallFetch(VDSMoveType::Last, 0, rows)) ||
        fDriver->SQLGetStmtOption(fStatement, SQL_ROW_NUMBER, &first) != SQL_SUCCESS || !first)
        return false;
    count = static_cast<int32_t>(first + rows - 1);
    return true;
}

bool VODBCQuery::CountByFetching(int32_t& count) {
    uint32_t rows = 0;
    short result = CallFetch(VDSMoveType::First, 0, rows);
    for (; VODBCDriver::Succeeds(result); result = CallFetch(VDSMoveType::Next, 0, rows))
        count += static_cast<int32_t>(rows);
    if (result == SQL_NO_DATA_FOUND)
        return true;
    Check(result, fDriver->SQLExtendedFetch.GetNumber());
    GetErrorList();  // the next call would take it away
    return false;
}

// Rows that came back or went have moved the others. Where the current one is the driver knows.
void VODBCQuery::NoteRollbacks() {
    const int rollbacks = fODBCTransaction->GetRollbacks();
    if (std::exchange(fRollbacks, rollbacks) == rollbacks)
        return;
    if (IsOnRow())
        TakeRowNumber();
    fIsRowDeleted = false;
    fIsRowsetOld = IsOnRow() && !IsForwardOnly();
    fLastRow = -1;
}

// --- Saved places ---

bool VODBCQuery::SaveState(void*& state) {
    Operation operation(this);
    state = nullptr;
    if (IsOpen()) {
        fSavedStates.push_back(std::make_unique<SavedState>(
            SavedState{fCurrentRow, GetBookmark(), fIsBefore, fIsAfter}));
        state = fSavedStates.back().get();
    }
    return true;
}

bool VODBCQuery::RestoreState(const void* state, bool reposition) {
    Operation operation(this);
    auto found =
        std::ranges::find_if(fSavedStates, [&](const auto& saved) { return saved.get() == state; });
    if (found == fSavedStates.end())
        return false;
    const SavedState saved = **found;
    fSavedStates.erase(found);
    if (!reposition)
        return true;
    if (saved.isBefore || saved.isAfter) {
        LeaveRowset(saved.isBefore, saved.isAfter);
        return true;
    }
    return saved.row == fCurrentRow ||
           (saved.bookmark && MoveBookmark(saved.bookmark, false, false)) ||
           Move(saved.row, false, VDSMoveType::Absolute, false);
}

// --- Targets that show many rows ---

void VODBCQuery::LoadColumnTargets() {
    if (IsForwardOnly())
        return;
    CallEvent(QueryBusyEvent);
    NotifyTargets(0, VDataAction::Loaded, VDataReason::LoadBegins, true);
    int32_t top = 1, bottom = 0;
    if (!GetFacade().GetTargetRowExtents(top, bottom))
        return;

    void* state;
    SaveState(state);
    bool isRow = Move(top, false, VDSMoveType::Absolute, false);
    while (isRow) {
        NotifyTargets(fCurrentRow, VDataAction::Loaded, VDataReason::RowAvailable, true);
        if (fRowsetIndex == 0)
            CallEvent(QueryBusyEvent);
        isRow = (bottom <= 0 || fCurrentRow < bottom) && MoveNext(false, false);
    }
    NotifyTargets(0, VDataAction::Loaded, VDataReason::LoadEnds, true);
    RestoreState(state, true);
    CallEvent(QueryBusyEvent);
}
