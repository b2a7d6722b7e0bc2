// How a query fetches rowsets.

#include <algorithm>

#include "sqlext.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"

bool VODBCQuery::Fetch(int32_t offset, bool notify, VDSMoveType type, bool events) {
    return Travel(&VODBCQuery::FetchBy, offset, notify, type, events);
}

bool VODBCQuery::FetchBy(VDSMoveType type, int32_t offset, bool events) {
    const bool isBehind = !fRows->IsOnRow() && !fRows->isBefore;
    if (type == VDSMoveType::Last || (type == VDSMoveType::Previous && isBehind))
        return FetchLast(events);
    if (type == VDSMoveType::Bookmark)
        return VODBCDriver::Succeeds(FetchRowset(type, offset, events));
    const int32_t size = type == VDSMoveType::Next ? std::max(fRows->count, 1) : fRowsetSize;
    std::optional<int32_t> first = FindRow(type, offset, 0, size);
    // Only from the first row on does it lead before it.
    if (first == 0 && type != VDSMoveType::Absolute && fRows->first > 1)
        first = 1;
    return first && FetchFrom(*first, events);
}

// The rowset that begins with a row.
bool VODBCQuery::FetchFrom(int32_t first, bool events) {
    const int32_t lastKnown = fRows->isRowDeleted ? fCurrentRow - 1
                              : fRows->isOld      ? fCurrentRow
                                                  : fRows->GetEnd() - 1;
    const bool isNext = first == lastKnown + 1 && fRows->count == fRowsetSize && !fRows->isOld;
    const bool goesOn = isNext || IsForwardOnly();
    const short result =
        FetchRowset(goesOn ? VDSMoveType::Next : VDSMoveType::Absolute, first, events);
    if (result == SQL_NO_DATA_FOUND) {
        if (first > 0 && first == std::max(lastKnown, 0) + 1)
            fRows->last = first - 1;
        LeaveRowset(first <= 0 || fRows->last == 0, first > 0 || fRows->last == 0);
    }
    return VODBCDriver::Succeeds(result);
}

bool VODBCQuery::FetchLast(bool events) {
    // Others may have added rows since the last one was known.
    const int32_t lastKnown = std::exchange(fRows->last, -1);
    const short result = FetchRowset(VDSMoveType::Last, 0, events);
    if (result == SQL_NO_DATA_FOUND) {
        fRows->last = 0;
        LeaveRowset(true, true);
    } else if (!VODBCDriver::Succeeds(result)) {
        fRows->last = lastKnown;
    } else if (lastKnown > 0) {
        CountFromStart();
    }
    return VODBCDriver::Succeeds(result);
}

// Fetches, and makes the first row the current one. When that fails, everything stays as it was.
short VODBCQuery::FetchRowset(VDSMoveType type, int32_t offset, bool events) {
    if (events)
        CallEvent(BeginFetchDataEvent);
    if (!IsOpen())
        return SQL_ERROR;
    BindReadColumns();
    for (VODBCQueryColumnInfo* column : fColumnInfo)
        column->ReleaseBoundValue();
    fRows->status.resize(fRowsetSize);
    uint32_t rows = 0;
    const short result = CallFetch(type, offset, rows);
    fPositionedIndex = -1;
    if (result != SQL_ERROR) {
        ++fFetches;
        LeaveRow();
    }
    const bool isFetched = Check(result, fDriver->SQLExtendedFetch.GetNumber());
    if (!IsOpen())
        return SQL_ERROR;
    if (!isFetched)
        return result;

    // While the last row's number isn't known it is -1, so that the others count from there.
    const auto count = static_cast<int32_t>(rows);
    fRows->Leave(false, false);
    fRows->first = type == VDSMoveType::Last ? fRows->last - count + 1 : offset;
    fRows->count = count;
    fRows->hasWarnings = result == SQL_SUCCESS_WITH_INFO;
    fPositionedIndex = 0;
    SelectRow(0);
    if (fAlwaysFetchRowPosition || type == VDSMoveType::Bookmark)
        TakeRowNumber();
    const int32_t last = fRows->GetEnd() - 1;
    if (fRows->count < fRowsetSize)
        fRows->last = last;
    else if (fRows->last >= 0 && last > fRows->last)
        fRows->last = -1;  // somebody has added rows
    return result;
}

short VODBCQuery::CallFetch(VDSMoveType type, int32_t offset, uint32_t& rows) {
    auto fetch = [&](VDSMoveType direction, int32_t distance) {
        return fDriver->SQLExtendedFetch(fStatement, static_cast<UWORD>(direction), distance, &rows,
                                         fRows->status.data());
    };
    constexpr uint32_t kFetchesAbsolute = 0x10;
    if (type != VDSMoveType::Absolute || fODBCTransaction->GetFetchDirection() & kFetchesAbsolute)
        return fetch(type, offset);

    const short result = fetch(offset < 0 ? VDSMoveType::Last : VDSMoveType::First, 0);
    if (!VODBCDriver::Succeeds(result))
        return result;
    if (offset == 0)
        return fetch(VDSMoveType::Previous, 0);
    const int32_t distance = offset < 0 ? offset + static_cast<int32_t>(rows) : offset - 1;
    return distance ? fetch(VDSMoveType::Relative, distance) : result;
}

unsigned short VODBCQuery::GetRowsetStatus(int32_t row) const {
    return row > 0 && row <= fRows->count ? fRows->status[row - 1] : 0;
}

bool VODBCQuery::RefreshRowset() {
    Operation operation(this);
    if (!PrepareForFetch(false))
        return false;
    if (!fRows->IsOnRow())
        return true;
    FlushUnboundValues();
    return Call(fDriver->SQLSetPos, fStatement, UWORD{0}, SQL_REFRESH, SQL_LOCK_NO_CHANGE);
}

// --- The current row ---

void VODBCQuery::SelectRow(int32_t index) {
    fRows->index = index;
    fCurrentRow = fRows->first + index;
}

void VODBCQuery::LeaveRow() {
    FlushUnboundValues();
    *fEdit = {};
}

void VODBCQuery::LeaveRowset(bool isBefore, bool isAfter) {
    LeaveRow();
    fRows->Leave(isBefore, isAfter);
    fCurrentRow = isAfter && fRows->last > 0 ? fRows->last + 1 : 0;
}

bool VODBCQuery::PositionCursor(int32_t index) const {
    if (fPositionedIndex == index)
        return true;
    const bool isDone = Read(fDriver->SQLSetPos, fStatement, static_cast<UWORD>(index + 1),
                             SQL_POSITION, SQL_LOCK_NO_CHANGE);
    fPositionedIndex = isDone ? index : -1;
    return isDone;
}

// Numbers from the end don't lead back to a row, since others may add rows there.
void VODBCQuery::CountFromStart() {
    if (fRows->first < 0)
        TakeRowNumber();
}

// Asks the driver for it, which may not know either.
void VODBCQuery::TakeRowNumber() {
    UDWORD number = 0;
    if (!PositionCursor(fRows->index) ||
        fDriver->SQLGetStmtOption(fStatement, SQL_ROW_NUMBER, &number) != SQL_SUCCESS || !number)
        return;
    const int32_t first = static_cast<int32_t>(number) - fRows->index;
    if (fRows->first < 0)
        fRows->last = first - fRows->first - 1;
    fRows->first = first;
    SelectRow(fRows->index);
}
