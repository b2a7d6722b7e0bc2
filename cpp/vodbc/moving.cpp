// How a query moves through its rows. A row is found by its number, either among those that were
// fetched last or by a fetch of its own, so that the same moves reach the same rows whatever the
// size of the rowset is.

#include <algorithm>

#include "sqlext.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"

bool VODBCQuery::Move(int32_t offset, bool notify, VDSMoveType type, bool events) {
    return Travel(&VODBCQuery::MoveBy, offset, notify, type, events);
}

bool VODBCQuery::Travel(Way way, int32_t offset, bool notify, VDSMoveType type, bool events) {
    Operation operation(this);
    Announcement change(*this, static_cast<int>(type), offset);
    const std::pair before(fRows->isBefore, fRows->isAfter);
    const bool isFound = change && DoMove(operation, way, offset, notify, type, events);
    change.SetDone(isFound || before != std::pair(fRows->isBefore, fRows->isAfter));
    return isFound;
}

bool VODBCQuery::DoMove(Operation& operation, Way way, int32_t offset, bool notify,
                        VDSMoveType type, bool events) {
    events = events && fPutAside.empty();
    VValidateDataEventData data;
    data.Kind = static_cast<int>(type);
    data.Row = offset;
    if ((IsForwardOnly() && type != VDSMoveType::Next) || !PrepareForFetch(true) ||
        Save(data, events, true) == Outcome::Refused)
        return false;
    CancelUpdate(true);
    if (fPutAside.empty())
        fWrittenRow = 0;  // nobody goes on typing there
    if (events)
        CallEvent(BeginMoveCursorEvent);
    const int fetchesBefore = fFetches;
    const bool isFound =
        IsOpen() && (this->*way)(static_cast<VDSMoveType>(data.Kind), data.Row, events);
    return FinishMove(operation, isFound, notify, events, fetchesBefore);
}

bool VODBCQuery::MoveBy(VDSMoveType type, int32_t offset, bool events) {
    if (!GoTo(type, offset, events))
        return false;
    if (type == VDSMoveType::Bookmark)  // which doesn't stand for the row behind it
        return fRows->GetStatus() != SQL_ROW_DELETED;
    const bool goesBack = type == VDSMoveType::Last || type == VDSMoveType::Previous ||
                          (type == VDSMoveType::Relative && offset < 0) ||
                          (type == VDSMoveType::Absolute && fCurrentRow == fRows->last);
    return SkipDeletedRows(goesBack, events);
}

bool VODBCQuery::GoTo(VDSMoveType type, int32_t offset, bool events) {
    if (type == VDSMoveType::Last)
        return GoToLast(events);
    if (type == VDSMoveType::Bookmark)
        return VODBCDriver::Succeeds(FetchRowset(type, offset, events));
    const std::optional<int32_t> row = FindRow(type, offset, fRows->index, 1);
    return row && GoToRow(*row, events);
}

// The number of the row where a move leads that begins at a place in the rowset, and takes a step
// of that size forward or back; none when it leads nowhere.
std::optional<int32_t> VODBCQuery::FindRow(VDSMoveType type, int32_t offset, int32_t index,
                                           int32_t step) {
    if (type == VDSMoveType::First)
        return 1;
    if (type == VDSMoveType::Absolute)
        return offset < 0 ? fRows->CountFromEnd(offset) : offset;
    const int32_t distance = type == VDSMoveType::Next       ? step
                             : type == VDSMoveType::Previous ? -step
                                                             : offset;
    // The driver fills up a rowset that would begin before the first row. Which of its rows is
    // meant only numbers from the start can tell.
    if (distance < -index)
        CountFromStart();
    return fRows->Find(index, distance);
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

// A new row isn't one of those that are read again. Stored half typed, it would have the rest typed
// into the row where the query stands.
bool VODBCQuery::Refresh() {
    Operation operation(this);
    Announcement change(*this, static_cast<int>(VDSMoveType::Absolute), fCurrentRow);
    if (!change || IsForwardOnly())
        return false;
    // What is typed where there is no row isn't meant for the first one, either.
    const bool hasNoRow = !fRows->IsOnRow() && fEdit->isTargetChanged && !(fState & LoadsTargets);
    if (fEdit->IsOfNewRow() || hasNoRow) {
        if ((fEdit->isChanged && !RequestValues(false)) || !IsOpen())
            return false;
        fRows->last = -1;
        ShowAroundEdit(operation);
        return change.SetDone();
    }
    operation.Unlock();
    return change.SetDone(ShowAgain(true));
}

// Whoever has changed the row may be typing still. Where others have deleted it, the rest isn't
// meant for the next one.
bool VODBCQuery::ShowAgain(bool fetches) {
    Operation operation(this);
    // Handlers that write whenever they are asked would do so again and again.
    if (IsForwardOnly() || !PrepareForFetch(true) || (fEdit->isChanged && !SaveEdit()))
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
    const bool isFound = (GoTo(VDSMoveType::Absolute, row, true) &&
                          (row == fWrittenRow || SkipDeletedRows(false, true))) ||
                         (!fRows->IsOnRow() && GoToLast(true) && SkipDeletedRows(true, true));
    if (isFound || !fRows->IsOnRow())
        fState |= LoadsTargets;
    FinishMove(operation, isFound, true, true, fetchesBefore);
    if (fetches)
        TellCursors(0);
    return isFound;
}
