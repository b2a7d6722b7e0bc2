#pragma once

#include <ctime>
#include <memory>
#include <vector>

#include "odbc/connection.h"

namespace platform::odbc {

// The rowset that moves over a result, and the rows that were read ahead of it.
class Cursor {
public:
    Cursor(Connection& connection, std::unique_ptr<Result> result, size_t columns)
        : fConnection(connection), fResult(std::move(result)), fBlock(columns),
          fBlockChanges(connection.GetChanges()), fRefreshed(columns) {}

    // Reads the first rows ahead, while that costs no further lock.
    void ReadFirst(uint32_t size);

    // Moves as SQLExtendedFetch does. Without values only the place of the rows is found, and
    // LoadValues may read them later.
    RETCODE Move(UWORD direction, SDWORD offset, uint32_t size, bool readsValues,
                 Diagnostics& diagnostics);
    bool LoadValues(Diagnostics& diagnostics);

    Result& GetResult() const { return *fResult; }
    // Whether a move has met the result's end, so that its rows can be counted at once.
    bool HasSeenEnd() const { return fHasSeenEnd; }

    // --- The rowset, whose rows count from 0 ---

    uint32_t GetRowCount() const { return static_cast<uint32_t>(fRowset.size()); }
    uint32_t GetBookmark(uint32_t row) const { return fRowset[row]; }
    uint32_t GetPosition(uint32_t row) const { return fResult->GetPosition(fRowset[row]); }
    // Whether the row is still there, as far as that is known.
    bool Has(uint32_t row) const {
        return !(fHasValues && fBlock.IsMissing(fFirst + row)) &&
               (IsUnchanged() || fResult->Has(fRowset[row]));
    }
    Value Get(uint32_t row, size_t column) const { return fBlock.Get(fFirst + row, column); }
    TableResult::Shown GetShown(uint32_t row) const {
        return {fRowset[row], fBlock, fFirst + row,
                fBlockChanges == fConnection.GetChanges() ? fBlockTransaction : 0};
    }

    // Reads a row again.
    bool Refresh(uint32_t row, Diagnostics& diagnostics);
    // The connection's last change was one of this row and left what was read ahead as it is.
    void KeepOthers();

private:
    static constexpr int64_t kBefore = -1;
    static constexpr int64_t kAfter = UINT32_MAX;

    RETCODE Show(uint32_t position, uint32_t size, uint32_t count);
    // Whether this connection has changed nothing since the rowset was fetched.
    bool IsUnchanged() const { return fChanges == fConnection.GetChanges(); }
    bool FindTarget(UWORD direction, SDWORD offset, uint32_t size, int64_t& target,
                    Diagnostics& diagnostics);
    bool CountFromEnd(int64_t rows, uint32_t size, int64_t& target, Diagnostics& diagnostics);
    // How many rows a rowset has there, if the block has all of them; otherwise 0.
    uint32_t CountInBlock(uint32_t position, uint32_t size) const;
    bool Read(uint32_t position, uint32_t size, Diagnostics& diagnostics);

    Connection& fConnection;
    std::unique_ptr<Result> fResult;

    std::vector<uint32_t> fRowset;  // bookmarks; empty outside the result
    uint32_t fSize = 0;             // for which it was fetched
    uint32_t fPosition = 0;         // of its first row, while nothing is changed
    uint64_t fChanges = 0;          // of the connection when it was fetched
    bool fIsAfter = false;          // outside: after the last row
    bool fHasSeenEnd = false;
    bool fHasValues = false;

    Rows fBlock;
    uint32_t fFirst = 0;          // where the rowset begins in it
    uint32_t fBlockPosition = 0;  // of its first row
    uint32_t fAhead = 32;         // how many rows the next one shall have when reading goes on
    bool fHasEnd = false;         // there were no more
    uint64_t fBlockChanges;       // of the connection when it was read
    uint64_t fBlockTransaction = 0;
    time_t fTime = 0;
    Rows fRefreshed;
};

}  // namespace platform::odbc
