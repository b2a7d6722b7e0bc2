#include "odbc/server/servertable.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>
#include <utility>

#include "kernel/resources.h"
#include "res/texts.h"

namespace platform::odbc {
namespace {

// Reading ahead stops at this size, so that tables of pictures don't fill the memory.
constexpr size_t kMostBytes = 1024 * 1024;
// So many keys are asked for at a time, and so many counted.
constexpr uint32_t kManyRows = 256;
constexpr uint32_t kCountedRows = 20'000;
// A null whose type is short, so that drivers still read many rows at a time.
constexpr char kNoNumber[] = "nullif(0, 0)";

std::string Marker(size_t number) {
    return "?" + std::to_string(number);
}

}  // namespace

ServerTable::ServerTable(Connection& connection, Server& server,
                         std::shared_ptr<const ServerSource> source,
                         const std::vector<Column>& columns, const Rows& parameters,
                         const Command::Wish& wish)
    : KeyedTable(wish.mostRows), fConnection(connection), fServer(server),
      fSource(std::move(source)), fColumns(columns), fParameters(parameters),
      fValues(ValuesOf(fParameters)),
      fHidden(fSource->hidden + ", " + (wish.isReadOnly ? kNoNumber : fSource->selectedVersion)),
      fKeyValues(fSource->keys.size()), fLast(fSource->keys.size()), fMarkedLast(fLast),
      fFound(columns.size() + GetHiddenColumns()), fReturned(fFound) {
    for (size_t i = 0; i < fSource->keys.size(); ++i)
        fAlone.push_back(i);
}

// --- Texts ---

std::string ServerTable::ListKeys(const std::string& row) const {
    std::string list;
    for (const std::string& key : fSource->keys)
        list += (list.empty() ? "" : ", ") + row + key;
    return list;
}

std::string ServerTable::ReadKeys(const std::string& row) const {
    std::string list;
    for (size_t i = 0; i < fSource->keys.size(); ++i)
        list += (i ? ", " : "") + row + fSource->keys[i] + fSource->exactly[i];
    return list;
}

std::string ServerTable::ListMarkers(size_t first) const {
    std::string list;
    for (size_t i = 0; i < fSource->keys.size(); ++i)
        list += (i ? ", " : "") + Marker(first + i);
    return list;
}

std::string ServerTable::CompareKey(const std::string& row, const char* comparison,
                                    size_t first) const {
    if (fServer.GetKind().comparesRows)
        return "(" + ListKeys(row) + ") " + comparison + " (" + ListMarkers(first) + ")";
    // Later columns only count where the ones before are equal.
    const bool isEqual = comparison[0] == '=';
    std::string condition;
    for (size_t i = fSource->keys.size(); i-- > 0;) {
        const std::string key = row + fSource->keys[i], marker = Marker(first + i);
        if (condition.empty())
            condition = key + " " + comparison + " " + marker;
        else if (isEqual)
            condition = key + " = " + marker + " and " + condition;
        else
            condition = "(" + key + " " + comparison[0] + " " + marker + " or (" + key + " = " +
                        marker + " and " + condition + "))";
    }
    return condition;
}

std::string ServerTable::CompareKeys(const std::string& row, size_t first, uint32_t count) const {
    if (count == 1)
        return CompareKey(row, "=", first);
    const bool isList = fServer.GetKind().comparesRows;
    const char* separator = isList ? ", (" : " or (";
    std::string list;
    for (uint32_t i = 0; i < count; ++i, first += fSource->keys.size())
        list += (i ? separator : "(") +
                (isList ? ListMarkers(first) : CompareKey(row, "=", first)) + ")";
    if (!isList)
        return "(" + list + ")";
    // So many conditions take the server long to plan when they have several columns; a table of
    // keys doesn't. Its first row equals none, and has the types of the columns.
    if (fSource->keys.size() > 1) {
        std::string types;
        for (const std::string& key : fSource->keys)
            types += (types.empty() ? "(select " : ", (select ") + key + " from " + fSource->table +
                     " where false)";
        list = "values (" + types + "), " + list;
    }
    return "(" + ListKeys(row) + ") in (" + list + ")";
}

ServerQuery* ServerTable::Run(Repeated& statement, const std::string& sql,
                              const std::vector<Value>& values, Diagnostics& diagnostics) {
    constexpr uint32_t kOften = 8;
    if (!statement.query || statement.sql != sql)
        statement = {sql, std::make_unique<ServerQuery>(fServer, sql)};
    // MariaDB's driver crashes when a prepared "select *" has got another column since.
    const bool mayGrow = sql.find('*') != sql.npos;
    if (++statement.runs == kOften && fServer.GetKind().gainsByPreparing && !mayGrow) {
        statement.query = std::make_unique<ServerQuery>(fServer);
        if (!statement.query->Prepare(sql, diagnostics))
            statement.query = nullptr;
    }
    // It also crashes when one runs again in which the connection was lost.
    if (statement.query && !statement.query->Run(values, diagnostics))
        statement.query = nullptr;
    return statement.query.get();
}

// --- Keys ---

std::string ServerTable::TextOfKey(const Rows& rows, uint32_t row, const Places& places) const {
    std::string text;
    for (size_t i = 0; i < fSource->keys.size(); ++i) {
        Value value = rows.Get(row, places[i]);
        // The bits of a real number are those of a whole one.
        text +=
            value.type <= Value::kReal ? std::to_string(value.integer) : std::string(value.bytes);
        text += '\0';
    }
    return text;
}

std::string ServerTable::TextOfKey(uint32_t bookmark) const {
    std::vector<Value> values;
    AppendKey(bookmark, values);
    Rows key(values.size());
    key.AddMissing();
    for (size_t i = 0; i < values.size(); ++i)
        key.Set(0, i, values[i]);
    return TextOfKey(key, 0, fAlone);
}

int64_t ServerTable::StoreKey(const Rows& rows, uint32_t row, const Places& places) {
    Value first = rows.Get(row, places[0]);
    if (fSource->keys.size() == 1 && first.type == Value::kInteger)
        return first.integer;
    fKeyValues.AddMissing();
    uint32_t place = fKeyValues.GetCount() - 1;
    for (size_t i = 0; i < fSource->keys.size(); ++i)
        fKeyValues.Set(place, i, rows.Get(row, places[i]));
    return place;
}

void ServerTable::AppendKey(uint32_t bookmark, std::vector<Value>& values) const {
    int64_t key = fKeys.Get(bookmark);
    if (!fKeyValues.GetCount()) {
        values.push_back(Value::Integer(key));
        return;
    }
    for (size_t i = 0; i < fSource->keys.size(); ++i)
        values.push_back(fKeyValues.Get(static_cast<uint32_t>(key), i));
}

bool ServerTable::AddKey(const Rows& rows, uint32_t row, const Places& places) {
    if (IsWhole()) {
        fLast.Clear();
        fLast.AddMissing();
        for (size_t i = 0; i < fSource->keys.size(); ++i)
            fLast.Set(0, i, rows.Get(row, places[i]));
        if (!fMoved.empty() && fMoved.contains(TextOfKey(rows, row, places)))
            return false;
    }
    fKeys.Add(StoreKey(rows, row, places));
    return true;
}

// --- Reading ---

bool ServerTable::Open(Diagnostics& diagnostics) {
    const TableSelect& select = fSource->select;
    if (!IsWhole()) {
        std::string list = select.hasPlainList ? "select " : select.list + ", ";
        ServerQuery query(fServer, list + ReadKeys(select.alias + ".") + " from " + select.source +
                                       " " + select.rest);
        if (!query.Run(fValues, diagnostics))
            return false;
        size_t first = query.GetColumns().size() - fSource->keys.size();
        Places places(fAlone);
        for (size_t& place : places)
            place += first;
        Rows rows(query.GetColumns().size());
        while (fKeys.GetCount() < fMostRows && query.Next(rows, diagnostics)) {
            AddKey(rows, 0, places);
            rows.Clear();
        }
        if (query.HasFailed())
            return false;
    } else if (ServerQuery* query = RunOn(fOn, select.list + fHidden, 0, diagnostics)) {
        query->End();
    } else {
        return false;  // the person may not read the table
    }
    BeginTransaction();
    return true;
}

ServerQuery* ServerTable::RunOn(Repeated& statement, const std::string& list, uint32_t most,
                                Diagnostics& diagnostics, const Rows* end) {
    const TableSelect& select = fSource->select;
    std::string row = select.alias + ".";
    std::vector<Value> values = fValues;
    std::string sql = list + " from " + select.source;
    if (fLast.GetCount()) {
        sql += " where " + CompareKey(row, ">", values.size() + 1);
        for (const Value& key : ValuesOf(fLast))
            values.push_back(key);
    }
    if (end) {
        sql += (fLast.GetCount() ? " and " : " where ") + CompareKey(row, "<=", values.size() + 1);
        for (const Value& key : ValuesOf(*end))
            values.push_back(key);
    }
    sql += " order by " + ListKeys(row) + " limit " + Marker(values.size() + 1);
    values.push_back(Value::Integer(most));
    return Run(statement, sql, values, diagnostics);
}

bool ServerTable::Count(uint32_t limit, uint32_t& count, Diagnostics& diagnostics) {
    limit = std::min(limit, fMostRows);
    for (bool isAtEnd = !IsWhole(); !isAtEnd && fKeys.GetCount() < limit;) {
        uint32_t most = std::min(kCountedRows, fMostRows - fKeys.GetCount());
        ServerQuery* query =
            RunOn(fKeysOn, "select " + ReadKeys(fSource->select.alias + "."), most, diagnostics);
        if (!query)
            return false;
        Rows rows(fSource->keys.size());
        uint32_t found = 0;
        for (; query->Next(rows, diagnostics); ++found) {
            AddKey(rows, 0, fAlone);
            rows.Clear();
        }
        if (query->HasFailed())
            return false;
        isAtEnd = found < most;
    }
    count = fKeys.GetCount();
    return true;
}

bool ServerTable::ReadOn(uint32_t least, uint32_t most, Rows& rows, Diagnostics& diagnostics) {
    most = std::min(most, rows.GetCount() + fMostRows - fKeys.GetCount());
    bool isAtEnd = !IsWhole();
    while (!isAtEnd && rows.GetCount() < std::min(least, most)) {
        uint32_t wanted = most - rows.GetCount();
        ServerQuery* query = RunOn(fOn, fSource->select.list + fHidden, wanted, diagnostics);
        if (!query)
            return false;
        uint32_t found = 0;
        while (!(rows.GetCount() >= least && rows.GetSize() > kMostBytes) &&
               query->Next(rows, diagnostics)) {
            ++found;
            if (!AddKey(rows, rows.GetCount() - 1, fSource->places))
                rows.RemoveLast();
        }
        query->End();
        if (query->HasFailed())
            return false;
        isAtEnd = found < wanted;
    }
    return true;
}

bool ServerTable::ReadAgain(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                            Diagnostics& diagnostics) {
    uint32_t end = position + std::min(fKeys.GetCount() - position, most);
    while (position < end && !(rows.GetCount() >= least && rows.GetSize() > kMostBytes)) {
        uint32_t count = std::min(kManyRows, end - position);
        if (!Find(position, count, diagnostics))
            return false;
        for (int64_t place : fPlaces) {
            if (place < 0)
                rows.AddMissing();
            else
                rows.Add(fFound, static_cast<uint32_t>(place));
        }
        position += count;
    }
    return true;
}

// Reads rows by their keys.
bool ServerTable::Find(uint32_t position, uint32_t count, Diagnostics& diagnostics) {
    uint32_t bookmark = fKeys.GetBookmark(position);
    if (count == 1 && fReturned.GetCount() && fReturnedBookmark == bookmark) {
        fFound = fReturned;
        fReturned.Clear();
        fPlaces = {0};
        return true;
    }

    const TableSelect& select = fSource->select;
    uint32_t asked = count == 1 ? 1 : kManyRows;
    Repeated& statement = count == 1 ? fOne : fMany;
    std::vector<Value> values = fValues;
    const std::string sql = statement.query
                                ? statement.sql
                                : select.list + fHidden + " from " + select.source + " where " +
                                      CompareKeys(select.alias + ".", values.size() + 1, asked);
    for (uint32_t i = 0; i < asked; ++i)
        AppendKey(fKeys.GetBookmark(position + std::min(i, count - 1)), values);
    ServerQuery* query = Run(statement, sql, values, diagnostics);
    if (!query)
        return false;
    fFound.Clear();
    std::unordered_map<std::string, uint32_t> places;
    while (query->Next(fFound, diagnostics))
        places.emplace(TextOfKey(fFound, fFound.GetCount() - 1, fSource->places),
                       fFound.GetCount() - 1);
    if (query->HasFailed())
        return false;
    fPlaces.clear();
    for (uint32_t i = 0; i < count; ++i) {
        auto found = places.find(TextOfKey(fKeys.GetBookmark(position + i)));
        fPlaces.push_back(found == places.end() ? -1 : int64_t{found->second});
    }
    return true;
}

// --- Transactions ---

void ServerTable::BeginTransaction() {
    fKeys.Mark();
    fMarkedLast = fLast;
    fMarkedMoved = fMoved;
}

void ServerTable::EndTransaction(bool wasRolledBack) {
    if (!wasRolledBack)
        return;
    fKeys.RollBack();
    fMoved = fMarkedMoved;
    fReturned.Clear();
    const Rows last = std::exchange(fLast, fMarkedLast);
    if (fKeys.GetEnd() == fKeys.GetMarked())
        return;
    std::unordered_map<std::string, int64_t> added;
    for (uint32_t bookmark = fKeys.GetMarked(); bookmark < fKeys.GetEnd(); ++bookmark)
        added.emplace(TextOfKey(bookmark), fKeys.Get(bookmark));
    std::vector<int64_t> present;
    if (IsWhole() && last.GetCount()) {
        Diagnostics ignored;
        Repeated range;
        Rows row(fSource->keys.size());
        ServerQuery* query = RunOn(range, "select " + ReadKeys(fSource->select.alias + "."),
                                   INT32_MAX, ignored, &last);
        for (; query && query->Next(row, ignored); row.Clear()) {
            auto found = added.find(TextOfKey(row, 0, fAlone));
            present.push_back(found == added.end() ? StoreKey(row, 0, fAlone) : found->second);
            fLast = row;
        }
        // With a lost connection nobody can tell that rows are gone.
        if (!query || query->HasFailed()) {
            fLast = last;
            return;
        }
    }
    fKeys.KeepAdded(present);
}

// --- Changes ---

template <class Function>
bool ServerTable::RunChange(Function function, Diagnostics& diagnostics) {
    if (!fConnection.PrepareChange(diagnostics))
        return false;
    bool isDone = function();
    fConnection.NoteChanges(isDone);
    return isDone;
}

std::string ServerTable::SelectRow(const Shown& shown, std::vector<Value>& values) const {
    std::string condition = " where " + CompareKey("", "=", values.size() + 1);
    AppendKey(shown.bookmark, values);
    condition += " and " + fSource->version + " = " + Marker(values.size() + 1);
    values.push_back(shown.rows.Get(shown.row, GetVersion()));
    return condition;
}

bool ServerTable::IsAsShown(const Shown& shown, Diagnostics& diagnostics) {
    fReturned.Clear();
    bool exists = fKeys.Has(shown.bookmark) && !shown.rows.IsMissing(shown.row);
    if (exists) {
        if (!Find(fKeys.GetPosition(shown.bookmark), 1, diagnostics))
            return false;
        exists = fPlaces[0] >= 0;
    }
    if (!exists)
        return diagnostics.Fail("01001", SystemText(kRowDeletedText));
    return fFound.Get(0, GetVersion()) == shown.rows.Get(shown.row, GetVersion()) ||
           diagnostics.Fail("01001", SystemText(kRowChangedText));
}

// Reports why a change hit no row; false.
bool ServerTable::TellWhyNot(const Shown& shown, Diagnostics& diagnostics) {
    return IsAsShown(shown, diagnostics) && diagnostics.Fail("01001", SystemText(kRowRefusedText));
}

Value ServerTable::ValueFor(const Assignment& assignment, std::vector<std::string>& texts) const {
    const auto& [column, value] = assignment;
    // PostgreSQL takes no number for a truth value.
    if (column->type != SQL_BIT || value.type != Value::kInteger ||
        !fServer.GetKind().updatesReturnRows)
        return value;
    return Value::Text(texts.emplace_back(value.integer ? "1" : "0"));
}

// Keeps the row as the statement has returned it, with its key.
void ServerTable::TakeReturned(uint32_t bookmark) {
    fReturnedBookmark = bookmark;
    NoteKey(bookmark, fReturned, fSource->places);
}

// Takes over the key that a row now has.
void ServerTable::NoteKey(uint32_t bookmark, const Rows& row, const Places& places) {
    std::string key = TextOfKey(row, 0, places);
    if (key == TextOfKey(bookmark))
        return;
    fKeys.Replace(bookmark, StoreKey(row, 0, places));
    fMoved.insert(key);
}

bool ServerTable::Update(const Shown& shown, const std::vector<Assignment>& values,
                         Diagnostics& diagnostics) {
    if (values.empty())
        return true;
    if (!fKeys.Has(shown.bookmark) || shown.rows.IsMissing(shown.row))
        return TellWhyNot(shown, diagnostics);
    const TableSelect& select = fSource->select;
    bool returns = fServer.GetKind().updatesReturnRows;
    std::vector<std::string> texts;
    texts.reserve(values.size());
    std::vector<Value> parameters = fValues;
    std::string sql = "update " + select.source + " set ";
    bool changesKey = false;
    for (const Assignment& assignment : values) {
        parameters.push_back(ValueFor(assignment, texts));
        std::string name = Quoted(assignment.first->origin);
        sql += name + " = " + Marker(parameters.size()) + ", ";
        changesKey |=
            std::find(fSource->keys.begin(), fSource->keys.end(), name) != fSource->keys.end();
    }
    sql.resize(sql.size() - 2);
    sql += SelectRow(shown, parameters);
    if (returns)
        sql += " returning " + select.list.substr(FirstWord(select.list).size()) + fHidden;
    return RunChange(
        [&] {
            ServerQuery* query = Run(fUpdate, sql, parameters, diagnostics);
            if (!query)
                return false;
            fReturned.Clear();
            if (!returns) {
                // Some servers count no row that was given the values that it had.
                if (!query->GetCount() && !IsAsShown(shown, diagnostics))
                    return false;
                return !changesKey || MoveKey(shown.bookmark, values, diagnostics);
            }
            bool isChanged = query->Next(fReturned, diagnostics);
            query->End();
            if (query->HasFailed() || !isChanged)
                return !query->HasFailed() && TellWhyNot(shown, diagnostics);
            TakeReturned(shown.bookmark);
            return true;
        },
        diagnostics);
}

// Gives a row the key that was assigned to it, as the server has stored it.
bool ServerTable::MoveKey(uint32_t bookmark, const std::vector<Assignment>& values,
                          Diagnostics& diagnostics) {
    std::vector<Value> key;
    AppendKey(bookmark, key);
    for (size_t i = 0; i < key.size(); ++i)
        for (const auto& [column, assigned] : values)
            if (Quoted(column->origin) == fSource->keys[i])
                key[i] = assigned;
    ServerQuery query(fServer, "select " + ReadKeys("") + " from " + fSource->table + " where " +
                                   CompareKey("", "=", 1));
    Rows stored(key.size());
    if (!query.Run(key, diagnostics))
        return false;
    if (query.Next(stored, diagnostics))
        NoteKey(bookmark, stored, fAlone);
    return !query.HasFailed();
}

bool ServerTable::Delete(const Shown& shown, Diagnostics& diagnostics) {
    SqlText text;
    text.text = "delete from " + fSource->table;
    text.deletes = true;
    return Change(shown, text, Rows(), diagnostics);
}

bool ServerTable::Change(const Shown& shown, const SqlText& text, const Rows& parameters,
                         Diagnostics& diagnostics) {
    if (!fKeys.Has(shown.bookmark) || shown.rows.IsMissing(shown.row))
        return TellWhyNot(shown, diagnostics);
    std::vector<Value> values = parameters.GetCount() ? ValuesOf(parameters) : std::vector<Value>();
    std::string sql = text.text + SelectRow(shown, values);
    bool returns = fServer.GetKind().updatesReturnRows && !text.deletes;
    if (returns)
        sql += " returning " + ReadKeys("");
    return RunChange(
        [&] {
            ServerQuery* query = Run(fUpdate, sql, values, diagnostics);
            if (!query)
                return false;
            fReturned.Clear();
            Rows key(fSource->keys.size());
            bool isChanged = returns ? query->Next(key, diagnostics) : query->GetCount() > 0;
            query->End();
            if (query->HasFailed())
                return false;
            if (!isChanged && (returns || text.deletes))
                return TellWhyNot(shown, diagnostics);
            if (!isChanged && !IsAsShown(shown, diagnostics))
                return false;
            if (text.deletes)
                fKeys.Remove(shown.bookmark);
            else if (returns)
                NoteKey(shown.bookmark, key, fAlone);
            return true;
        },
        diagnostics);
}

bool ServerTable::Insert(const std::vector<Assignment>& values, Diagnostics& diagnostics) {
    std::vector<std::string> texts;
    texts.reserve(values.size());
    std::vector<Value> parameters;
    std::string names, markers;
    for (const Assignment& assignment : values) {
        parameters.push_back(ValueFor(assignment, texts));
        names += (names.empty() ? "" : ", ") + Quoted(assignment.first->origin);
        markers += (markers.empty() ? "" : ", ") + Marker(parameters.size());
    }
    // Reading on finds new rows behind the last one by itself.
    std::string isBehind = "1 = 1";
    if (fLast.GetCount()) {
        isBehind = CompareKey("", ">", parameters.size() + 1);
        for (const Value& key : ValuesOf(fLast))
            parameters.push_back(key);
    }
    std::string sql = "insert into " + fSource->table +
                      (values.empty() ? fServer.GetKind().emptyRow
                                      : " (" + names + ") values (" + markers + ")") +
                      " returning " + ReadKeys("") + ", case when " + isBehind +
                      " then 1 else 0 end";
    return RunChange(
        [&] {
            ServerQuery* query = Run(fUpdate, sql, parameters, diagnostics);
            if (!query)
                return false;
            Rows key(fSource->keys.size() + 1);
            bool isAdded = query->Next(key, diagnostics);
            query->End();
            if (query->HasFailed())
                return false;
            if (!isAdded)
                return bool(diagnostics.Fail("01001", SystemText(kNewRowRefusedText)));
            if (!IsWhole() || !key.Get(0, fSource->keys.size()).integer)
                fKeys.Add(StoreKey(key, 0, fAlone));
            return true;
        },
        diagnostics);
}

}  // namespace platform::odbc
