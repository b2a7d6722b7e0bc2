#include "odbc/cursor.h"

#include <algorithm>

namespace platform::odbc {
namespace {

constexpr uint32_t kMostAhead = 2048;

// Rows read ahead are shown for a second at most: others change them meanwhile.
time_t Now() {
    timespec time;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
    return time.tv_sec;
}

// A target that would lie before the first row is that row, unless it is more than a rowset away.
int64_t AtLeastFirst(int64_t target, int64_t distance, uint32_t size) {
    return target >= 0 ? target : distance > size ? -1 : 0;
}

}  // namespace

RETCODE Cursor::Move(UWORD direction, SDWORD offset, uint32_t size, bool readsValues,
                     Diagnostics& diagnostics) {
    // By far the most moves go on to rows that were read ahead.
    if (direction == SQL_FETCH_NEXT && !fRowset.empty() && readsValues && fHasValues &&
        size == fSize && IsUnchanged() && CountInBlock(fPosition + size, size) == size)
        return Show(fPosition + size, size, size);

    int64_t target;
    if (!FindTarget(direction, offset, size, target, diagnostics))
        return SQL_ERROR;
    fHasValues = readsValues;
    fIsAfter = target == kAfter;
    if (target == kBefore || target == kAfter)
        return Show(0, size, 0);

    auto position = static_cast<uint32_t>(target);
    uint32_t count;
    if (readsValues) {
        // A row that is shown already is read again, as it is now.
        bool isAgain = (direction == SQL_FETCH_RELATIVE && offset == 0) ||
                       (direction == SQL_FETCH_ABSOLUTE && position >= fPosition &&
                        position - fPosition < GetRowCount());
        if ((isAgain || !CountInBlock(position, size)) && !Read(position, size, diagnostics)) {
            fHasValues = false;
            return SQL_ERROR;
        }
        count = fBlockPosition + fBlock.GetCount();
    } else if (!fResult->Count(position + size, count, diagnostics)) {
        return SQL_ERROR;
    }
    count = count > position ? std::min(size, count - position) : 0;
    fIsAfter = count == 0;
    fHasSeenEnd |= count < size;
    return Show(position, size, count);
}

// Makes rows from a position on the rowset.
RETCODE Cursor::Show(uint32_t position, uint32_t size, uint32_t count) {
    fPosition = position;
    fSize = size;
    fChanges = fConnection.GetChanges();
    fFirst = position - fBlockPosition;
    fRowset.resize(count);
    for (uint32_t row = 0; row < count; ++row)
        fRowset[row] = fResult->GetBookmark(position + row);
    return count ? SQL_SUCCESS : SQL_NO_DATA_FOUND;
}

bool Cursor::FindTarget(UWORD direction, SDWORD offset, uint32_t size, int64_t& target,
                        Diagnostics& diagnostics) {
    bool isInside = !fRowset.empty();
    bool isBefore = !isInside && !fIsAfter;
    int64_t first = isInside ? fResult->GetPosition(fRowset[0]) : 0;
    switch (direction) {
    case SQL_FETCH_NEXT:
        // Rows that were removed from the rowset closed up.
        target = isInside ? first + fSize -
                                std::count_if(fRowset.begin(), fRowset.end(),
                                              [this](uint32_t row) { return !fResult->Has(row); })
                 : isBefore ? 0
                            : kAfter;
        break;
    case SQL_FETCH_FIRST: target = 0; break;
    case SQL_FETCH_LAST: return CountFromEnd(size, size, target, diagnostics);
    case SQL_FETCH_PRIOR:
        if (fIsAfter)
            return CountFromEnd(size, size, target, diagnostics);
        target = first ? std::max<int64_t>(first - size, 0) : kBefore;
        break;
    case SQL_FETCH_ABSOLUTE:
        if (offset < 0)
            return CountFromEnd(-int64_t{offset}, size, target, diagnostics);
        target = offset - 1;
        break;
    case SQL_FETCH_RELATIVE:
        if (fIsAfter && offset < 0)
            return CountFromEnd(-int64_t{offset}, size, target, diagnostics);
        if (!isInside)
            target = isBefore ? std::max(offset, 0) - 1 : kAfter;
        else if (first == 0 && offset < 0)
            target = kBefore;
        else
            target = AtLeastFirst(first + offset, -int64_t{offset}, size);
        break;
    case SQL_FETCH_BOOKMARK:
        // The row may be one that wasn't read yet.
        if (uint32_t count; offset > 0 && !fResult->Count(offset, count, diagnostics))
            return false;
        if (offset < 1 || !fResult->Has(offset - 1))
            return diagnostics.Fail("S1111", "The bookmark's row is not in the result.");
        target = fResult->GetPosition(offset - 1);
        break;
    default: return diagnostics.Fail("S1106", "There is no such direction.");
    }
    target = std::min(target, kAfter);
    return true;
}

// The target that is so many rows before the end.
bool Cursor::CountFromEnd(int64_t rows, uint32_t size, int64_t& target, Diagnostics& diagnostics) {
    uint32_t count;
    if (!fResult->Count(UINT32_MAX, count, diagnostics))
        return false;
    fHasSeenEnd = true;
    target = AtLeastFirst(count - rows, rows, size);
    return true;
}

uint32_t Cursor::CountInBlock(uint32_t position, uint32_t size) const {
    const uint64_t end = uint64_t{fBlockPosition} + fBlock.GetCount();
    if (position < fBlockPosition || position >= end || fBlockChanges != fConnection.GetChanges() ||
        fTime != Now())
        return 0;
    return end - position >= size ? size : fHasEnd ? static_cast<uint32_t>(end - position) : 0;
}

void Cursor::ReadFirst(uint32_t size) {
    Diagnostics ignored;
    if (Read(0, size, ignored))
        return;
    // A fetch will tell, if it is about one of its rows.
    fBlock.Clear();
    fBlockPosition = UINT32_MAX;
}

// The longer a program steps on, forward or back, the more rows are read ahead.
bool Cursor::Read(uint32_t position, uint32_t size, Diagnostics& diagnostics) {
    const bool isKnown = fBlockChanges == fConnection.GetChanges();
    const bool readsOn = isKnown && position == fBlockPosition + fBlock.GetCount();
    const bool readsBack = isKnown && position + size == fBlockPosition;
    const uint32_t ahead = readsOn || readsBack ? fAhead : 1;
    fAhead = std::min(4 * ahead, kMostAhead);
    const uint32_t most = std::max(size, ahead - ahead % size);
    fBlockPosition = readsBack ? position + size - std::min(most, position + size) : position;
    fBlockChanges = fConnection.GetChanges();
    fBlockTransaction = fConnection.GetTransaction();
    fTime = Now();
    if (!fResult->Read(fBlockPosition, size, most, fBlock, diagnostics))
        return false;
    fHasEnd = fBlock.GetCount() < size;
    if (fBlockPosition == position || CountInBlock(position, size))
        return true;
    fBlockPosition = position;  // the rows before it are large
    fAhead = 1;
    return fResult->Read(position, size, size, fBlock, diagnostics);
}

bool Cursor::LoadValues(Diagnostics& diagnostics) {
    if (fHasValues)
        return true;
    fBlock.Clear();
    fFirst = 0;
    fBlockPosition = UINT32_MAX;  // no fetch finds these
    for (uint32_t row = 0; row < GetRowCount(); ++row)
        fBlock.AddMissing();
    for (uint32_t row = 0; row < GetRowCount(); ++row)
        if (!Refresh(row, diagnostics))
            return false;
    return fHasValues = true;
}

bool Cursor::Refresh(uint32_t row, Diagnostics& diagnostics) {
    fRefreshed.Clear();
    if (fResult->Has(fRowset[row]) &&
        !fResult->Read(fResult->GetPosition(fRowset[row]), 1, 1, fRefreshed, diagnostics))
        return false;
    if (!fRefreshed.GetCount())
        fRefreshed.AddMissing();
    fBlock.Replace(fFirst + row, fRefreshed);
    return true;
}

void Cursor::KeepOthers() {
    if (fBlockChanges + 1 == fConnection.GetChanges())
        ++fBlockChanges;
    if (fChanges + 1 == fConnection.GetChanges())
        ++fChanges;
}

}  // namespace platform::odbc
