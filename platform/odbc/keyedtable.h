#pragma once

#include "odbc/keys.h"
#include "odbc/result.h"

namespace platform::odbc {

// The rows of a table select: their keys are kept, the rows are read as often as they are shown.
class KeyedTable : public TableResult {
public:
    explicit KeyedTable(uint32_t mostRows) : fMostRows(mostRows ? mostRows : UINT32_MAX) {}

    bool Read(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
              Diagnostics& diagnostics) override;
    uint32_t GetBookmark(uint32_t position) const override { return fKeys.GetBookmark(position); }
    uint32_t GetPosition(uint32_t bookmark) const override { return fKeys.GetPosition(bookmark); }
    bool Has(uint32_t bookmark) const override { return fKeys.Has(bookmark); }

protected:
    // Appends rows that were seen before, from a position on.
    virtual bool ReadAgain(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                           Diagnostics& diagnostics) = 0;
    // Appends rows of a whole table that were not seen before.
    virtual bool ReadOn(uint32_t least, uint32_t most, Rows& rows, Diagnostics& diagnostics) = 0;

    const uint32_t fMostRows;
    Keys fKeys;
};

}  // namespace platform::odbc
