#include "odbc/file/filetable.h"

#include <algorithm>
#include <limits>

#include "kernel/resources.h"
#include "res/texts.h"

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

// Views and virtual tables have no page in the file.
bool IsRealTable(File& file, const std::string& schema, const std::string& table) {
    Query& query = file.GetOwn("select 1 from " + Quoted(schema) +
                               ".sqlite_master where name = ?1 collate nocase and rootpage > 0");
    query.Bind(1, Value::Text(table));
    return Run(query).Next();
}

// The columns whose values the database computes.
std::vector<std::string> FindComputed(File& file, const std::string& schema,
                                      const std::string& table) {
    Query& query =
        file.GetOwn("select name from pragma_table_xinfo(?1, ?2) where hidden in (2, 3)");
    query.Bind(1, Value::Text(table));
    query.Bind(2, Value::Text(schema));
    return ReadNames(query);
}

const char* FindKeyName(File& file, const TableSelect& select) {
    const char* schema = select.schema.empty() ? nullptr : select.schema.c_str();
    for (const char* name : kKeyNames) {
        const char* type = nullptr;
        int isKey = 0;
        if (sqlite3_table_column_metadata(file.GetDatabase(), schema, select.table.c_str(), name,
                                          &type, nullptr, nullptr, &isKey, nullptr) == SQLITE_OK &&
            isKey && sqlite3_stricmp(type, "integer") == 0)
            return name;
    }
    return nullptr;
}

}  // namespace

std::unique_ptr<TableSource> TableSource::Make(File& file, const SqlText& text) {
    std::optional<TableSelect> select = FindTableSelect(text.text);
    if (!select)
        return nullptr;
    const char* keyName = FindKeyName(file, *select);
    if (!keyName || std::any_of(select->functions.begin(), select->functions.end(),
                                [&](auto& name) { return file.CombinesRows(name); }))
        return nullptr;

    auto source = std::make_unique<TableSource>();
    source->name = select->table;
    source->table =
        (select->schema.empty() ? "" : Quoted(select->schema) + ".") + Quoted(select->table);
    source->key = keyName;
    source->firstKey = static_cast<int>(text.parameters) + 1;

    std::string key = select->alias + "." + keyName;
    std::string keys = "select " + key + " from " + select->source + " ";
    std::string rows = select->list + ", " + key + " from " + select->source + " ";
    std::string range =
        "where " + key + " >= ?" + std::to_string(source->firstKey) + " order by " + key;
    Diagnostics ignored;
    Query& identify = select->rest.empty() ? source->readKeys : source->collect;
    identify = file.Compile(
        select->rest.empty() ? keys + range : (select->hasPlainList ? keys : rows) + select->rest,
        ignored);
    if (!identify)
        return nullptr;
    const int keyIndex = identify.GetColumnCount() - 1;
    const char* schema = sqlite3_column_database_name(identify.Get(), keyIndex);
    if (!schema || !IsRealTable(file, schema, select->table))
        return nullptr;
    source->keyColumn = sqlite3_column_origin_name(identify.Get(), keyIndex);
    source->computed = FindComputed(file, schema, select->table);
    // With the key, an order may have the number of a column that the program's text lacks.
    if (!select->hasPlainList && !file.Compile(text.text, ignored))
        return nullptr;
    source->read = file.Compile(rows + range, ignored);
    return source->read ? std::move(source) : nullptr;
}

FileTable::FileTable(Connection& connection, File& file, TableSource& source,
                     const std::vector<Column>& columns, Rows parameters, uint32_t mostRows)
    : KeyedTable(mostRows), fConnection(connection), fFile(file), fSource(source),
      fColumns(columns), fParameters(std::move(parameters)), fCurrent(columns.size()) {}

bool FileTable::Open(Diagnostics& diagnostics) {
    fSource.read.Bind(fParameters);
    if (fSource.collect) {
        fSource.collect.Bind(fParameters);
        int keyIndex = fSource.collect.GetColumnCount() - 1;
        Run run(fSource.collect);
        while (fKeys.GetCount() < fMostRows && run.Next())
            fKeys.Add(sqlite3_column_int64(fSource.collect.Get(), keyIndex));
        if (run.HasFailed())
            return fFile.Fail(diagnostics);
    }
    BeginTransaction();
    return true;
}

bool FileTable::Count(uint32_t limit, uint32_t& count, Diagnostics& diagnostics) {
    // Looking for one row more at a time would cost as much as reading it.
    constexpr uint32_t kLeast = 1024;
    limit = std::min(limit, fMostRows);
    if (fSource.readKeys && fKeys.GetCount() < limit && fLastKey != kHighestKey) {
        uint32_t wanted = std::min(std::max(limit, fKeys.GetCount() + kLeast), fMostRows);
        Query& query = fSource.readKeys;
        query.Bind(fSource.firstKey, fLastKey + (fLastKey != kLowestKey));
        Run run(query);
        while (fKeys.GetCount() < wanted && run.Next())
            AddKey(sqlite3_column_int64(query.Get(), 0));
        if (run.HasFailed())
            return fFile.Fail(diagnostics);
    }
    count = fKeys.GetCount();
    return true;
}

bool FileTable::ReadOn(uint32_t least, uint32_t most, Rows& rows, Diagnostics& diagnostics) {
    most = std::min(most, rows.GetCount() + fMostRows - fKeys.GetCount());
    if (fSource.collect || fLastKey == kHighestKey || rows.GetCount() == most)
        return true;
    fReading = {&rows, least, most};
    return ReadFrom(fLastKey + (fLastKey != kLowestKey), diagnostics);
}

// Notes the next row of a whole table; false when it has its place already.
bool FileTable::AddKey(int64_t key) {
    fLastKey = key;
    if (std::find(fMovedKeys.begin(), fMovedKeys.end(), key) != fMovedKeys.end())
        return false;
    fKeys.Add(key);
    return true;
}

bool FileTable::ReadAgain(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                          Diagnostics& diagnostics) {
    uint32_t end = fKeys.GetCount();
    if (end - position > most)
        end = position + most;
    std::optional<Snapshot> snapshot;
    fReading = {&rows, least, most, position};
    while (fReading.position < end && !fReading.IsMet()) {
        fReading.end = FindEndOfRun(fReading.position, end);
        if (fReading.end < end && !snapshot)
            snapshot.emplace(fFile);
        if (!ReadFrom(GetKey(fReading.position), diagnostics))
            return false;
        for (; fReading.position < fReading.end && !fReading.IsMet(); ++fReading.position)
            rows.AddMissing();
    }
    return true;
}

uint32_t FileTable::FindEndOfRun(uint32_t position, uint32_t end) const {
    int64_t key = GetKey(position);
    while (++position < end) {
        int64_t next = GetKey(position);
        if (next <= key || static_cast<uint64_t>(next) - static_cast<uint64_t>(key) > kNearKeys)
            break;
        key = next;
    }
    return position;
}

bool FileTable::ReadFrom(int64_t key, Diagnostics& diagnostics) {
    fSource.read.Bind(fSource.firstKey, key);
    Run run(fSource.read);
    while (run.Next()) {
        // What was compiled for a "*" is compiled again.
        if (fSource.read.GetColumnCount() != static_cast<int>(fColumns.size()) + 1)
            return diagnostics.Fail("S1000", SystemText(kColumnsChangedText));
        if (Take())
            return true;
    }
    return !run.HasFailed() || fFile.Fail(diagnostics);
}

bool FileTable::Reading::IsMet() const {
    return rows->GetCount() >= most || (rows->GetCount() >= least && rows->GetSize() > kMostBytes);
}

// Takes the row on which reading stands; true when no more are wanted.
bool FileTable::Take() {
    Reading& reading = fReading;
    sqlite3_stmt* row = fSource.read.Get();
    const int64_t key = sqlite3_column_int64(row, static_cast<int>(fColumns.size()));
    if (!reading.end) {
        if (!AddKey(key))
            return false;
    } else {
        for (; reading.position < reading.end && GetKey(reading.position) < key; ++reading.position)
            reading.rows->AddMissing();
        if (reading.position == reading.end)
            return true;
        if (GetKey(reading.position) != key)
            return false;  // somebody added it between
        ++reading.position;
    }
    reading.rows->Add(row);
    return reading.IsMet() || (reading.end && reading.position == reading.end);
}

void FileTable::BeginTransaction() {
    fKeys.Mark();
    fMarkedLastKey = fLastKey;
    fMarkedMovedKeys = fMovedKeys.size();
}

void FileTable::EndTransaction(bool wasRolledBack) {
    if (!wasRolledBack)
        return;
    fKeys.RollBack();
    fMovedKeys.resize(fMarkedMovedKeys);
    int64_t last = std::exchange(fLastKey, fMarkedLastKey);
    if (fKeys.GetEnd() == fKeys.GetMarked())
        return;
    std::vector<int64_t> present;
    if (!fSource.collect) {
        for (uint32_t bookmark = fKeys.GetMarked(); bookmark < fKeys.GetEnd(); ++bookmark)
            last = std::max(last, fKeys.Get(bookmark));
        fSource.readKeys.Bind(fSource.firstKey, fLastKey + (fLastKey != kLowestKey));
        Run run(fSource.readKeys);
        while (run.Next() && sqlite3_column_int64(fSource.readKeys.Get(), 0) <= last)
            present.push_back(sqlite3_column_int64(fSource.readKeys.Get(), 0));
        if (!present.empty())
            fLastKey = present.back();
    }
    fKeys.KeepAdded(present);
}

bool FileTable::IsAsShown(const Shown& shown, Diagnostics& diagnostics) {
    bool exists = fKeys.Has(shown.bookmark) && !shown.rows.IsMissing(shown.row);
    if (exists) {
        if (shown.transaction && shown.transaction == fConnection.GetTransaction())
            return true;
        if (!Read(fKeys.GetPosition(shown.bookmark), 1, 1, fCurrent, diagnostics))
            return false;
        exists = !fCurrent.IsMissing(0);
    }
    if (!exists)
        return diagnostics.Fail("01001", SystemText(kRowDeletedText));
    for (size_t i = 0; i < fColumns.size(); ++i)
        if (fColumns[i].isUpdatable && fCurrent.Get(0, i) != shown.rows.Get(shown.row, i))
            return diagnostics.Fail("01001", SystemText(kRowChangedText));
    return true;
}

bool FileTable::Change(const Shown& shown, Query& change, bool deletes, Diagnostics& diagnostics) {
    return fConnection.Change(diagnostics, [&]() -> bool {
        if (!IsAsShown(shown, diagnostics))
            return false;
        int64_t key = fKeys.Get(shown.bookmark);
        int64_t newKey = key;
        sqlite3* database = fFile.GetDatabase();
        int64_t changesBefore = sqlite3_total_changes64(database);
        change.Bind(sqlite3_bind_parameter_count(change.Get()), key);
        Run run(change);
        while (run.Next())
            newKey = sqlite3_column_int64(change.Get(), 0);
        if (run.HasFailed())
            return fFile.Fail(diagnostics);
        if (sqlite3_changes(database) != 1)
            return diagnostics.Fail("01001", SystemText(kRowRefusedText));
        fChangedOneRow = sqlite3_total_changes64(database) == changesBefore + 1;
        if (deletes) {
            fKeys.Remove(shown.bookmark);
            if (key == fLastKey)
                --fLastKey;  // the next new row may get the same key
        } else if (newKey != key) {
            fKeys.Replace(shown.bookmark, newKey);
            if (newKey > fLastKey)
                fMovedKeys.push_back(newKey);
        }
        return true;
    });
}

bool FileTable::Change(const Shown& shown, const SqlText& text, const Rows& parameters,
                       Diagnostics& diagnostics) {
    std::string sql =
        text.text + " where " + fSource.key + " = ?" + std::to_string(text.parameters + 1);
    if (!text.deletes)
        sql += " returning " + fSource.key;
    Query change = fFile.Compile(sql, diagnostics);
    if (!change)
        return false;
    change.Bind(parameters);
    return Change(shown, change, text.deletes, diagnostics);
}

// The statement compiled last is kept, since forms change row after row in the same way.
Query* FileTable::Compile(const std::string& sql, Diagnostics& diagnostics) {
    if (sql != fChangeSql || !fChange) {
        fChange = fFile.Compile(sql, diagnostics);
        fChangeSql = sql;
    }
    return fChange ? &fChange : nullptr;
}

bool FileTable::Update(const Shown& shown, const std::vector<Assignment>& values,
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

bool FileTable::Delete(const Shown& shown, Diagnostics& diagnostics) {
    Query* change =
        Compile("delete from " + fSource.table + " where " + fSource.key + " = ?", diagnostics);
    return change && Change(shown, *change, true, diagnostics);
}

bool FileTable::Insert(const std::vector<Assignment>& values, Diagnostics& diagnostics) {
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
            return fFile.Fail(diagnostics);
        if (sqlite3_changes(fFile.GetDatabase()) != 1)
            return diagnostics.Fail("01001", SystemText(kNewRowRefusedText));
        int64_t key = sqlite3_last_insert_rowid(fFile.GetDatabase());
        // Reading on finds new rows at the end of a whole table by itself.
        if (fSource.collect || key <= fLastKey)
            fKeys.AddNew(key);
        return true;
    });
}

}  // namespace platform::odbc
