// How a query moves through its rows. A row is found by its number, either among those that were
// fetched last or by a fetch of its own, so that the same moves reach the same rows whatever the
// size of the rowset is.

#include <algorithm>

#include "sqlext.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"

bool VODBCQuery::Move(int32_t offset, bool notify, VDSMoveType type, bool events) {
    Operation operation(this);
    Announcement change(*this, static_cast<int>(type), offset);
    const bool isFound = change && DoMove(operation, offset, notify, type, events);
    change.SetDone(isFound || !fRows->IsOnRow());
    return isFound;
}

bool VODBCQuery::DoMove(Operation& operation, int32_t offset, bool notify, VDSMoveType type,
                        bool events) {
    events = events && fPutAside.empty();
    if ((IsForwardOnly() && type != VDSMoveType::Next) || !PrepareForFetch(true) ||
        !SaveChanges(offset, type, events))
        return false;
    CancelUpdate(true);
    if (events)
        CallEvent(BeginMoveCursorEvent);
    const int fetchesBefore = fFetches;
    const bool isFound = IsOpen() && GoTo(type, offset, events);
    const bool goesBack = type == VDSMoveType::Last || type == VDSMoveType::Previous ||
                          (type == VDSMoveType::Relative && offset < 0) ||
                          (type == VDSMoveType::Absolute && fCurrentRow == fRows->last);
    return FinishMove(operation, isFound && SkipDeletedRows(goesBack, events), notify, events,
                      fetchesBefore);
}

// Writes what was changed in the row that is to be left, if a handler agrees.
bool VODBCQuery::SaveChanges(int32_t& offset, VDSMoveType& type, bool events) {
    VValidateDataEventData data;
    data.Kind = static_cast<int>(type);
    data.Row = offset;
    const Consent consent = AskForConsent(data, events);
    if (consent == Consent::Refused)
        return false;
    type = static_cast<VDSMoveType>(data.Kind);
    offset = data.Row;
    return consent == Consent::GivenUp || !fEdit->isChanged || WriteRow(data.Handled, true);
}

bool VODBCQuery::GoTo(VDSMoveType type, int32_t offset, bool events) {
    std::optional<int32_t> row;
    switch (type) {
    case VDSMoveType::Next: row = FindRow(fRows->index, 1); break;
    case VDSMoveType::First: row = 1; break;
    case VDSMoveType::Last: return GoToLast(events);
    case VDSMoveType::Previous: row = FindRow(fRows->index, -1); break;
    case VDSMoveType::Absolute: row = offset < 0 ? fRows->CountFromEnd(offset) : offset; break;
    case VDSMoveType::Relative: row = FindRow(fRows->index, offset); break;
    case VDSMoveType::Bookmark: return VODBCDriver::Succeeds(FetchRowset(type, offset, events));
    }
    return row && GoToRow(*row, events);
}

// The driver fills up a rowset that would begin before the first row. Which of its rows is meant
// only numbers from the start can tell.
std::optional<int32_t> VODBCQuery::FindRow(int32_t index, int32_t offset) {
    if (index + offset < 0)
        CountFromStart();
    return fRows->Find(index, offset);
}

std::optional<int32_t> VODBCQuery::Rowset::Find(int32_t from, int32_t offset) const {
    constexpr int32_t kBehindLast = INT32_MAX;
    if (!IsOnRow()) {
        if (offset < 0 ? isBefore : isAfter || offset == 0)
            return {};
        return offset < 0 ? CountFromEnd(offset) : offset;
    }
    if (isRowDeleted && offset > 0)
        --offset;  // the rows behind it have closed up
    const int64_t row = int64_t{first} + from + offset;
    if (first < 0)
        return row < 0 ? static_cast<int32_t>(row) : kBehindLast;
    return static_cast<int32_t>(std::clamp<int64_t>(row, 0, kBehindLast));
}

bool VODBCQuery::GoToRow(int32_t row, bool events) {
    if (fRows->Has(row)) {
        const int32_t index = row - fRows->first;
        LeaveRow();
        if (!fAlwaysMoveCursor || PositionCursor(index)) {
            SelectRow(index);
            return true;
        }
    }
    // After one step back others will probably follow, so the rows before this one are fetched as
    // well.
    const bool stepsBack = row > 0 && row == fRows->first - 1;
    const int32_t first = stepsBack ? std::max(row - fRowsetSize + 1, 1) : row;
    if (!FetchFrom(first, events))
        return false;
    // A driver starts with the first row when there are not as many rows before the end.
    if (row < -fRows->count && fRows->count < fRowsetSize) {
        fRows->last = fRows->count;
        LeaveRowset(true, false);
        return false;
    }
    SelectRow(std::min(row - first, fRows->count - 1));
    return true;
}

bool VODBCQuery::GoToLast(bool events) {
    if (fRows->last > 0)
        return GoToRow(fRows->last, events);
    if (!FetchLast(events))
        return false;
    SelectRow(fRows->count - 1);
    return true;
}

// Those that others have deleted keep their places.
bool VODBCQuery::SkipDeletedRows(bool backward, bool events) {
    bool isFound = true;
    while (isFound && fRows->GetStatus() == SQL_ROW_DELETED)
        isFound = GoTo(backward ? VDSMoveType::Previous : VDSMoveType::Next, 0, events);
    return isFound;
}

bool VODBCQuery::FinishMove(Operation& operation, bool isFound, bool notify, bool events,
                            int fetchesBefore) {
    if (fState & LoadsTargets && IsOpen()) {
        fState &= ~LoadsTargets;
        LoadColumnTargets();
    }
    operation.Unlock();
    if (events) {
        CallEvent(AdjustCursorEvent);
        if (fFetches != fetchesBefore)
            CallEvent(FetchDataEvent);
        CallEvent(MoveCursorEvent);
    }
    if (notify && IsOpen())
        NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::None, false);
    return isFound;
}

bool VODBCQuery::Refresh() {
    Operation operation(this);
    Announcement change(*this, static_cast<int>(VDSMoveType::Absolute), fCurrentRow);
    operation.Unlock();
    return change && change.SetDone(ShowAgain(true));
}

bool VODBCQuery::ShowAgain(bool fetches) {
    Operation operation(this);
    if (IsForwardOnly() || !PrepareForFetch(true) || !SaveEdit())
        return false;
    CancelUpdate(false);
    if (!IsOpen())
        return false;
    const int fetchesBefore = fFetches;
    CountFromStart();
    const int32_t row = fRows->IsOnRow() ? fCurrentRow : 1;
    fRows->isOld |= fetches;
    fRows->last = -1;
    CallEvent(BeginMoveCursorEvent);
    // A fetch that fails, as others may have locked the table, leaves the query on its row.
    const bool isFound = (GoTo(VDSMoveType::Absolute, row, true) && SkipDeletedRows(false, true)) ||
                         (!fRows->IsOnRow() && GoToLast(true) && SkipDeletedRows(true, true));
    if (isFound || !fRows->IsOnRow())
        fState |= LoadsTargets;
    FinishMove(operation, isFound, true, true, fetchesBefore);
    if (fetches)
        TellCursors(0);
    return isFound;
}
