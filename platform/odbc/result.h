#pragma once

#include <string>
#include <utility>
#include <vector>

#include "odbc/column.h"
#include "odbc/diagnostics.h"
#include "odbc/rows.h"
#include "odbc/sqltext.h"

namespace platform::odbc {

class TableResult;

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

    // The same result when its rows can be changed; otherwise null.
    virtual TableResult* GetTable() { return nullptr; }
};

// Rows of one table as they stand there, so that each can be found again and changed.
class TableResult : public Result {
public:
    TableResult* GetTable() override { return this; }
    // The table's name.
    virtual const std::string& GetName() const = 0;
    // How many columns the rows have behind those that the program sees.
    virtual size_t GetHiddenColumns() const { return 0; }

    // A row as the program sees it.
    struct Shown {
        uint32_t bookmark;
        const Rows& rows;
        uint32_t row;
        uint64_t transaction;  // in which it was read, if nothing has changed since; otherwise 0
    };
    // What a column gets.
    using Assignment = std::pair<const Column*, Value>;

    // Changes are made only while the row is as it is shown.
    virtual bool Update(const Shown& shown, const std::vector<Assignment>& values,
                        Diagnostics& diagnostics) = 0;
    virtual bool Delete(const Shown& shown, Diagnostics& diagnostics) = 0;
    // Runs an update or a delete of the program's for the row.
    virtual bool Change(const Shown& shown, const SqlText& text, const Rows& parameters,
                        Diagnostics& diagnostics) = 0;
    // Whether the last change left all other rows alone.
    virtual bool ChangedOneRow() const = 0;

    // The new row is the last one.
    virtual bool Insert(const std::vector<Assignment>& values, Diagnostics& diagnostics) = 0;
};

}  // namespace platform::odbc
