#include "odbc/tableresult.h"

#include <algorithm>
#include <limits>

namespace platform::odbc {
namespace {

constexpr int64_t kLowestKey = std::numeric_limits<int64_t>::min();
constexpr int64_t kHighestKey = std::numeric_limits<int64_t>::max();

// Reading ahead stops at this size, so that tables of pictures don't fill the memory.
constexpr size_t kMostBytes = 256 * 1024;

// Rows whose keys are no further apart are read in one go.
constexpr int64_t kNearKeys = 8;

// Names under which SQLite knows the row ID, unless a column bears them.
constexpr const char* kKeyNames[] = {"rowid", "_rowid_", "oid"};

bool HasRow(Connection& connection, const std::string& sql, const std::string& name) {
    Diagnostics ignored;
    Query query = connection.Compile(sql, ignored);
    if (!query)
        return false;
    query.Bind(1, Value::Text(name));
    return Run(query).Next();
}

bool CombinesRows(Connection& connection, const std::string& function) {
    return HasRow(
        connection,
        "select 1 from pragma_function_list where name = ?1 collate nocase and type <> 's'",
        function);
}

// Views and virtual tables have no page in the file.
bool IsRealTable(Connection& connection, const std::string& schema, const std::string& table) {
    return HasRow(connection,
                  "select 1 from " + Quoted(schema) +
                      ".sqlite_master where name = ?1 collate nocase and rootpage > 0",
                  table);
}

const char* FindKeyName(Connection& connection, const TableSelect& select) {
    const char* schema = select.schema.empty() ? nullptr : select.schema.c_str();
    for (const char* name : kKeyNames) {
        const char* type = nullptr;
        int isKey = 0;
        if (sqlite3_table_column_metadata(connection.GetDatabase(), schema, select.table.c_str(),
                                          name, &type, nullptr, nullptr, &isKey,
                                          nullptr) == SQLITE_OK &&
            isKey && sqlite3_stricmp(type, "integer") == 0)
            return name;
    }
    return nullptr;
}

// Several reads see the same state of the database, and pay once for its lock.
class Snapshot {
public:
    explicit Snapshot(sqlite3* database) : fDatabase(database) {
        fIsOpen = sqlite3_get_autocommit(database) &&
                  sqlite3_exec(database, "begin", nullptr, nullptr, nullptr) == SQLITE_OK;
    }
    Snapshot(const Snapshot&) = delete;
    Snapshot& operator=(const Snapshot&) = delete;
    ~Snapshot() {
        if (fIsOpen)
            sqlite3_exec(fDatabase, "commit", nullptr, nullptr, nullptr);
    }

private:
    sqlite3* fDatabase;
    bool fIsOpen;
};

}  // namespace

std::unique_ptr<TableSource> TableSource::Make(Connection& connection, const SqlText& text) {
    std::optional<TableSelect> select = FindTableSelect(text.text);
    if (!select)
        return nullptr;
    const char* keyName = FindKeyName(connection, *select);
    if (!keyName || std::any_of(select->functions.begin(), select->functions.end(),
                                [&](auto& name) { return CombinesRows(connection, name); }))
        return nullptr;

    auto source = std::make_unique<TableSource>();
    source->name = select->table;
    source->table =
        (select->schema.empty() ? "" : Quoted(select->schema) + ".") + Quoted(select->table);
    source->key = keyName;
    source->firstParameter = static_cast<int>(text.parameters) + 1;

    std::string key = select->alias + "." + keyName;
    std::string from = ", " + key + " from " + select->source + " ";
    std::string range = "where " + key + " between ?" + std::to_string(text.parameters + 1) +
                        " and ?" + std::to_string(text.parameters + 2) + " order by " + key;
    Diagnostics ignored;
    source->read = connection.Compile(select->list + from + range, ignored);
    if (!source->read)
        return nullptr;
    int keyIndex = source->read.GetColumnCount() - 1;
    const char* schema = sqlite3_column_database_name(source->read.Get(), keyIndex);
    if (!schema || !IsRealTable(connection, schema, select->table))
        return nullptr;
    source->keyColumn = sqlite3_column_origin_name(source->read.Get(), keyIndex);

    if (select->rest.empty())
        source->readKeys =
            connection.Compile("select " + key + " from " + select->source + " " + range, ignored);
    else
        source->collect = connection.Compile(select->list + from + select->rest, ignored);
    return source->readKeys || source->collect ? std::move(source) : nullptr;
}

TableResult::TableResult(Connection& connection, TableSource& source,
                         const std::vector<Column>& columns, Rows parameters, uint32_t mostRows)
    : fConnection(connection), fSource(source), fColumns(columns),
      fParameters(std::move(parameters)), fMostRows(mostRows ? mostRows : UINT32_MAX),
      fCurrent(columns.size()) {}

bool TableResult::Open(Diagnostics& diagnostics) {
    fSource.read.Bind(fParameters);
    if (fSource.collect) {
        fSource.collect.Bind(fParameters);
        Run run(fSource.collect);
        while (fKeys.GetCount() < fMostRows && run.Next())
            fKeys.Add(
                sqlite3_column_int64(fSource.collect.Get(), static_cast<int>(fColumns.size())));
        if (run.HasFailed())
            return fConnection.Fail(diagnostics);
    }
    BeginTransaction();
    return true;
}

bool TableResult::Count(uint32_t limit, uint32_t& count, Diagnostics& diagnostics) {
    // Looking for one row more at a time would cost as much as reading it.
    constexpr uint32_t kLeast = 1024;
    limit = std::min(limit, fMostRows);
    if (fSource.readKeys && fKeys.GetCount() < limit && fLastKey != kHighestKey) {
        uint32_t wanted = std::min(std::max(limit, fKeys.GetCount() + kLeast), fMostRows);
        Query& query = fSource.readKeys;
        query.Bind(fSource.firstParameter, fLastKey + (fLastKey != kLowestKey));
        query.Bind(fSource.firstParameter + 1, kHighestKey);
        Run run(query);
        while (fKeys.GetCount() < wanted && run.Next())
            fKeys.Add(fLastKey = sqlite3_column_int64(query.Get(), 0));
        if (run.HasFailed())
            return fConnection.Fail(diagnostics);
    }
    count = fKeys.GetCount();
    return true;
}

bool TableResult::Read(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                       Diagnostics& diagnostics) {
    rows.Clear();
    uint32_t known;
    if (!Count(position, known, diagnostics))
        return false;
    Wanted wanted{least, most};
    return ReadAgain(position, wanted, rows, diagnostics) &&
           (rows.GetCount() >= least || ReadOn(wanted, rows, diagnostics));
}

bool TableResult::Wanted::IsMetBy(const Rows& rows) const {
    return rows.GetCount() >= most || (rows.GetCount() >= least && rows.GetSize() > kMostBytes);
}

// Reads rows of a whole table that were not seen before.
bool TableResult::ReadOn(const Wanted& wanted, Rows& rows, Diagnostics& diagnostics) {
    if (fSource.collect || fLastKey == kHighestKey)
        return true;
    fSource.read.Bind(fSource.firstParameter, fLastKey + (fLastKey != kLowestKey));
    fSource.read.Bind(fSource.firstParameter + 1, kHighestKey);
    Run run(fSource.read);
    while (!wanted.IsMetBy(rows) && fKeys.GetCount() < fMostRows && run.Next()) {
        fLastKey = sqlite3_column_int64(fSource.read.Get(), static_cast<int>(fColumns.size()));
        fKeys.Add(fLastKey);
        rows.Add(fSource.read.Get());
    }
    return CheckEnd(run, fSource.read, diagnostics);
}

bool TableResult::ReadAgain(uint32_t position, const Wanted& wanted, Rows& rows,
                            Diagnostics& diagnostics) {
    uint32_t end = fKeys.GetCount();
    if (end - position > wanted.most)
        end = position + wanted.most;
    std::optional<Snapshot> snapshot;
    while (position < end && !wanted.IsMetBy(rows)) {
        uint32_t endOfRun = FindEndOfRun(position, end);
        if (endOfRun < end && !snapshot)
            snapshot.emplace(fConnection.GetDatabase());
        if (!ReadRun(position, endOfRun, wanted, rows, diagnostics))
            return false;
        position = endOfRun;
    }
    return true;
}

uint32_t TableResult::FindEndOfRun(uint32_t position, uint32_t end) const {
    int64_t key = GetKey(position);
    while (++position < end) {
        int64_t next = GetKey(position);
        if (next <= key || static_cast<uint64_t>(next) - static_cast<uint64_t>(key) > kNearKeys)
            break;
        key = next;
    }
    return position;
}

bool TableResult::ReadRun(uint32_t position, uint32_t end, const Wanted& wanted, Rows& rows,
                          Diagnostics& diagnostics) {
    fSource.read.Bind(fSource.firstParameter, GetKey(position));
    fSource.read.Bind(fSource.firstParameter + 1, GetKey(end - 1));
    Run run(fSource.read);
    while (position < end && !wanted.IsMetBy(rows) && run.Next()) {
        int64_t key = sqlite3_column_int64(fSource.read.Get(), static_cast<int>(fColumns.size()));
        for (; position < end && GetKey(position) < key; ++position)
            rows.AddMissingRow();
        if (position == end || GetKey(position) != key)
            continue;  // somebody added it between
        rows.Add(fSource.read.Get());
        ++position;
    }
    if (!CheckEnd(run, fSource.read, diagnostics))
        return false;
    for (; position < end && !wanted.IsMetBy(rows); ++position)
        rows.AddMissingRow();
    return true;
}

// After an error, or when the table got further columns, what was read is of no use.
bool TableResult::CheckEnd(const Run& run, const Query& query, Diagnostics& diagnostics) {
    if (run.HasFailed())
        return fConnection.Fail(diagnostics);
    if (query.GetColumnCount() != static_cast<int>(fColumns.size()) + 1)
        return diagnostics.Fail("S1000", "The table's columns have changed.");
    return true;
}

void TableResult::BeginTransaction() {
    fKeys.Mark();
    fMarkedLastKey = fLastKey;
}

void TableResult::EndTransaction(bool wasRolledBack) {
    if (!wasRolledBack)
        return;
    uint32_t count = fKeys.GetCount();
    fKeys.RollBack();
    fLastKey = fMarkedLastKey;
    // What a whole table had shown beyond the mark is found again at once, so that rows that the
    // program still looks at keep their places.
    Diagnostics ignored;
    Count(count, count, ignored);
}

bool TableResult::IsAsShown(const Shown& shown, Diagnostics& diagnostics) {
    bool exists = fKeys.Has(shown.bookmark) && !shown.rows.IsMissing(shown.row);
    if (exists) {
        uint32_t position = fKeys.GetPosition(shown.bookmark);
        fCurrent.Clear();
        if (!ReadRun(position, position + 1, {1, 1}, fCurrent, diagnostics))
            return false;
        exists = !fCurrent.IsMissing(0);
    }
    if (!exists)
        return diagnostics.Fail("01001", "The row has been deleted.");
    for (size_t i = 0; i < fColumns.size(); ++i)
        if (fColumns[i].isUpdatable && fCurrent.Get(0, i) != shown.rows.Get(shown.row, i))
            return diagnostics.Fail("01001", "Somebody else has changed the row.");
    return true;
}

bool TableResult::Change(const Shown& shown, Query& change, bool deletes,
                         Diagnostics& diagnostics) {
    return fConnection.Change(diagnostics, [&]() -> bool {
        if (!IsAsShown(shown, diagnostics))
            return false;
        int64_t key = fKeys.Get(shown.bookmark);
        int64_t newKey = key;
        change.Bind(sqlite3_bind_parameter_count(change.Get()), key);
        Run run(change);
        while (run.Next())
            newKey = sqlite3_column_int64(change.Get(), 0);
        if (run.HasFailed())
            return fConnection.Fail(diagnostics);
        if (sqlite3_changes(fConnection.GetDatabase()) != 1)
            return diagnostics.Fail("01001", "The database refused to change the row.");
        if (deletes)
            fKeys.Remove(shown.bookmark);
        else if (newKey != key)
            fKeys.Replace(shown.bookmark, newKey);
        return true;
    });
}

// The statement compiled last is kept, since forms change row after row in the same way.
Query* TableResult::Compile(const std::string& sql, Diagnostics& diagnostics) {
    if (sql != fChangeSql || !fChange) {
        fChange = fConnection.Compile(sql, diagnostics);
        fChangeSql = sql;
    }
    return fChange ? &fChange : nullptr;
}

bool TableResult::Update(const Shown& shown, const std::vector<Assignment>& values,
                         Diagnostics& diagnostics) {
    if (values.empty())
        return true;
    std::string sql = "update " + fSource.table + " set ";
    bool changesKey = false;
    for (const auto& [column, value] : values) {
        sql += Quoted(column->origin) + " = ?, ";
        changesKey |= column->origin == fSource.keyColumn;
    }
    sql.resize(sql.size() - 2);
    sql += " where " + fSource.key + " = ?";
    if (changesKey)
        sql += " returning " + fSource.key;
    Query* update = Compile(sql, diagnostics);
    if (!update)
        return false;
    for (size_t i = 0; i < values.size(); ++i)
        update->Bind(static_cast<int>(i + 1), values[i].second);
    return Change(shown, *update, false, diagnostics);
}

bool TableResult::Delete(const Shown& shown, Diagnostics& diagnostics) {
    Query* change =
        Compile("delete from " + fSource.table + " where " + fSource.key + " = ?", diagnostics);
    return change && Change(shown, *change, true, diagnostics);
}

bool TableResult::Insert(const std::vector<Assignment>& values, Diagnostics& diagnostics) {
    std::string names, markers;
    for (const auto& [column, value] : values) {
        names += (names.empty() ? "" : ", ") + Quoted(column->origin);
        markers += markers.empty() ? "?" : ", ?";
    }
    Query* insert = Compile(
        "insert into " + fSource.table +
            (values.empty() ? " default values" : " (" + names + ") values (" + markers + ")"),
        diagnostics);
    if (!insert)
        return false;
    for (size_t i = 0; i < values.size(); ++i)
        insert->Bind(static_cast<int>(i + 1), values[i].second);
    return fConnection.Change(diagnostics, [&]() -> bool {
        Run run(*insert);
        run.Next();
        if (run.HasFailed())
            return fConnection.Fail(diagnostics);
        if (sqlite3_changes(fConnection.GetDatabase()) != 1)
            return diagnostics.Fail("01001", "The database refused to add the row.");
        int64_t key = sqlite3_last_insert_rowid(fConnection.GetDatabase());
        // Reading on finds new rows at the end of a whole table by itself.
        if (fSource.collect || key <= fLastKey)
            fKeys.Add(key);
        return true;
    });
}

}  // namespace platform::odbc
