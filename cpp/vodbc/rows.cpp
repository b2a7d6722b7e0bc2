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

// The driver counts without moving its cursor, so that what was shown and edited stays as it is.
bool VODBCQuery::CountRows(bool) {
    Operation operation(this);
    SDWORD count = -1;
    if (IsForwardOnly() || !PrepareForFetch(true) ||
        !Read(fDriver->SQLRowCount, fStatement, &count) || count < 0)
        return false;
    fLastRow = count;
    if (fFirstRow < 0) {
        fFirstRow += count + 1;
        SelectRow(fRowsetIndex);
    }
    return true;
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
