#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "odbc/column.h"
#include "odbc/keys.h"
#include "odbc/result.h"

namespace platform::odbc {

// A prepared select of one table's rows. What identifies a row is its row ID, which every query
// here returns after the select's own columns.
struct TableSource {
    // Null when the text is anything else.
    static std::unique_ptr<TableSource> Make(Connection& connection, const SqlText& text);

    std::string name;       // of the table
    std::string table;      // the same as SQL has it
    std::string key;        // likewise
    std::string keyColumn;  // the one that gives the key its value, if there is one
    int firstParameter;     // after those of the program: the lowest key, then the highest one
    Query read;
    Query readKeys;
    Query collect;  // what the program wrote; none for a whole table
};

// The rows of a table select: their keys are kept, the rows are read as often as they are shown.
class TableResult : public Result {
public:
    TableResult(Connection& connection, TableSource& source, const std::vector<Column>& columns,
                Rows parameters, uint32_t mostRows);

    // Collects the keys, unless it is a whole table.
    bool Open(Diagnostics& diagnostics);
    const TableSource& GetSource() const { return fSource; }

    bool Count(uint32_t limit, uint32_t& count, Diagnostics& diagnostics) override;
    bool Read(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
              Diagnostics& diagnostics) override;
    uint32_t GetBookmark(uint32_t position) const override { return fKeys.GetBookmark(position); }
    uint32_t GetPosition(uint32_t bookmark) const override { return fKeys.GetPosition(bookmark); }
    bool Has(uint32_t bookmark) const override { return fKeys.Has(bookmark); }
    void BeginTransaction() override;
    void EndTransaction(bool wasRolledBack) override;

    // A row as the program sees it.
    struct Shown {
        uint32_t bookmark;
        const Rows& rows;
        uint32_t row;
    };
    // What a column gets.
    using Assignment = std::pair<const Column*, Value>;

    // Changes are made only while the row is as it is shown.
    bool Update(const Shown& shown, const std::vector<Assignment>& values,
                Diagnostics& diagnostics);
    bool Delete(const Shown& shown, Diagnostics& diagnostics);
    // Runs an update or a delete whose last parameter is the row's key. An update may return the
    // key that the row then has.
    bool Change(const Shown& shown, Query& change, bool deletes, Diagnostics& diagnostics);

    // The new row is the last one.
    bool Insert(const std::vector<Assignment>& values, Diagnostics& diagnostics);

private:
    struct Wanted {
        // Reading ahead stops early when the rows are large.
        bool IsMetBy(const Rows& rows) const;
        uint32_t least;
        uint32_t most;
    };

    int64_t GetKey(uint32_t position) const { return fKeys.Get(fKeys.GetBookmark(position)); }
    bool ReadOn(const Wanted& wanted, Rows& rows, Diagnostics& diagnostics);
    bool ReadAgain(uint32_t position, const Wanted& wanted, Rows& rows, Diagnostics& diagnostics);
    uint32_t FindEndOfRun(uint32_t position, uint32_t end) const;
    bool ReadRun(uint32_t position, uint32_t end, const Wanted& wanted, Rows& rows,
                 Diagnostics& diagnostics);
    bool CheckEnd(const Run& run, const Query& query, Diagnostics& diagnostics);
    bool IsAsShown(const Shown& shown, Diagnostics& diagnostics);
    Query* Compile(const std::string& sql, Diagnostics& diagnostics);

    Connection& fConnection;
    TableSource& fSource;
    const std::vector<Column>& fColumns;
    const Rows fParameters;
    const uint32_t fMostRows;

    Keys fKeys;
    int64_t fLastKey = INT64_MIN;  // how far a whole table has been read
    int64_t fMarkedLastKey = INT64_MIN;

    Rows fCurrent;  // a row as it is now
    Query fChange;
    std::string fChangeSql;
};

}  // namespace platform::odbc
