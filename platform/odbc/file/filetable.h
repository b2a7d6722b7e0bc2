#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "odbc/connection.h"
#include "odbc/file/file.h"
#include "odbc/keyedtable.h"

namespace platform::odbc {

// A prepared select of one table's rows. What identifies a row, its key, is its row ID.
struct TableSource {
    // Null when the text is anything else.
    static std::unique_ptr<TableSource> Make(File& file, const SqlText& text);

    std::string name;       // of the table
    std::string table;      // the same as SQL has it
    std::string key;        // likewise
    std::string keyColumn;  // the one that gives the key its value, if there is one
    int firstKey;           // the parameter that says where reading begins
    Query read;             // what the program has listed, and the key
    Query readKeys;
    Query collect;  // what the program wrote; none for a whole table
    // The columns whose values the database computes.
    std::vector<std::string> computed;
};

// The rows of a table in a file.
class FileTable : public KeyedTable {
public:
    FileTable(Connection& connection, File& file, TableSource& source,
              const std::vector<Column>& columns, Rows parameters, uint32_t mostRows);

    // Collects the keys, unless it is a whole table.
    bool Open(Diagnostics& diagnostics);
    const std::string& GetName() const override { return fSource.name; }

    bool Count(uint32_t limit, uint32_t& count, Diagnostics& diagnostics) override;
    void BeginTransaction() override;
    void EndTransaction(bool wasRolledBack) override;

    bool Update(const Shown& shown, const std::vector<Assignment>& values,
                Diagnostics& diagnostics) override;
    bool Delete(const Shown& shown, Diagnostics& diagnostics) override;
    bool Change(const Shown& shown, const SqlText& text, const Rows& parameters,
                Diagnostics& diagnostics) override;
    bool ChangedOneRow() const override { return fChangedOneRow; }
    bool Insert(const std::vector<Assignment>& values, Diagnostics& diagnostics) override;

private:
    // What the rows that are being read are for.
    struct Reading {
        // Reading ahead stops early when the rows are large.
        bool IsMet() const;

        Rows* rows;
        uint32_t least;
        uint32_t most;
        uint32_t position = 0;  // of the next row, when the keys are known
        uint32_t end = 0;       // behind the last one; 0 for new rows
    };

    int64_t GetKey(uint32_t position) const { return fKeys.Get(fKeys.GetBookmark(position)); }
    bool ReadOn(uint32_t least, uint32_t most, Rows& rows, Diagnostics& diagnostics) override;
    bool ReadAgain(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                   Diagnostics& diagnostics) override;
    bool AddKey(int64_t key);
    uint32_t FindEndOfRun(uint32_t position, uint32_t end) const;
    bool ReadFrom(int64_t key, Diagnostics& diagnostics);
    bool Take();
    bool IsAsShown(const Shown& shown, Diagnostics& diagnostics);
    Query* Compile(const std::string& sql, Diagnostics& diagnostics);
    // Runs an update or a delete whose last parameter is the row's key. An update may return the
    // key that the row then has.
    bool Change(const Shown& shown, Query& change, bool deletes, Diagnostics& diagnostics);

    Connection& fConnection;
    File& fFile;
    TableSource& fSource;
    const std::vector<Column>& fColumns;
    const Rows fParameters;

    int64_t fLastKey = INT64_MIN;  // how far a whole table has been read
    int64_t fMarkedLastKey = INT64_MIN;
    std::vector<int64_t> fMovedKeys;  // of rows that were given keys beyond that
    size_t fMarkedMovedKeys = 0;

    Reading fReading;
    Rows fCurrent;  // a row as it is now
    Query fChange;
    std::string fChangeSql;
    bool fChangedOneRow = false;
};

}  // namespace platform::odbc
