#pragma once

#include "odbc/connection.h"
#include "odbc/sqltext.h"

namespace platform::odbc {

// The rows of an open cursor. Their positions count from 0 and close up when one is removed; a
// row's bookmark stays with it.
class Result {
public:
    virtual ~Result() = default;

    // How many rows there are, but looks no further than the limit.
    virtual bool Count(uint32_t limit, uint32_t& count, Diagnostics& diagnostics) = 0;

    // Reads rows from a position on in place of those that the block has: as many as there are up
    // to `least`, and perhaps more up to `most`. Those that somebody else deleted are missing ones.
    virtual bool Read(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                      Diagnostics& diagnostics) = 0;

    virtual uint32_t GetBookmark(uint32_t position) const { return position; }
    // For a removed row, the position of what followed it.
    virtual uint32_t GetPosition(uint32_t bookmark) const { return bookmark; }
    virtual bool Has(uint32_t /*bookmark*/) const { return true; }

    // Called when a transaction begins, and when it ended.
    virtual void BeginTransaction() {}
    virtual void EndTransaction(bool /*wasRolledBack*/) {}
};

}  // namespace platform::odbc
