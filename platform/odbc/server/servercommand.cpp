#include "odbc/server/servercommand.h"

#include <algorithm>
#include <cstring>

#include "kernel/text.h"
#include "odbc/copiedresult.h"
#include "odbc/server/servertable.h"

namespace platform::odbc {
namespace {

// Functions that make one row of many, or many of one. With others a select still shows the rows of
// its table.
constexpr const char* kCombining[] = {"any_value",
                                      "array_agg",
                                      "avg",
                                      "bit_and",
                                      "bit_or",
                                      "bit_xor",
                                      "bool_and",
                                      "bool_or",
                                      "corr",
                                      "count",
                                      "every",
                                      "group_concat",
                                      "json_agg",
                                      "json_arrayagg",
                                      "json_object_agg",
                                      "json_objectagg",
                                      "jsonb_agg",
                                      "jsonb_object_agg",
                                      "max",
                                      "min",
                                      "mode",
                                      "percentile_cont",
                                      "percentile_disc",
                                      "range_agg",
                                      "std",
                                      "stddev",
                                      "stddev_pop",
                                      "stddev_samp",
                                      "string_agg",
                                      "sum",
                                      "unnest",
                                      "generate_series",
                                      "var_pop",
                                      "var_samp",
                                      "variance",
                                      "xmlagg"};

bool IsAny(const std::string& word, std::initializer_list<const char*> words) {
    return std::any_of(words.begin(), words.end(),
                       [&](const char* other) { return strcasecmp(word.c_str(), other) == 0; });
}

bool CombinesRows(const std::string& function) {
    return std::any_of(std::begin(kCombining), std::end(kCombining),
                       [&](const char* name) { return strcasecmp(function.c_str(), name) == 0; });
}

bool ChangesRows(const std::string& sql) {
    return strcasestr(sql.c_str(), "insert") || strcasestr(sql.c_str(), "update") ||
           strcasestr(sql.c_str(), "delete") || strcasestr(sql.c_str(), "merge");
}

// Whether the driver reads the very values: real numbers lose digits, and dates may have no end.
bool IsExact(const Column& column) {
    return column.type < SQL_DOUBLE || column.type > SQL_TIMESTAMP;
}

}  // namespace

std::vector<Value> ValuesOf(const Rows& row) {
    std::vector<Value> values;
    for (size_t i = 0; i < row.GetColumns(); ++i)
        values.push_back(row.Get(0, i));
    return values;
}

ServerCommand::ServerCommand(Connection& connection, Server& server, const SqlText& text,
                             std::unique_ptr<ServerQuery> query)
    : fConnection(connection), fServer(server), fQuery(std::move(query)), fText(text.text),
      fWord(FirstWord(text.text)),
      fIsChange(!IsAny(fWord, {"select", "values", "show", "explain", "table", "set", "begin",
                               "start", "commit", "rollback", "end", "abort"}) ||
                CallsFunctions(text.text)),
      fEndsSavepoint(strcasestr(text.text.c_str(), " to ")), fColumns(fQuery->GetColumns()) {
    FindSource(text);
}

// For one that the select doesn't list.
Column ServerCommand::DescribeColumn(const std::string& table, const std::string& column) {
    ServerQuery query(fServer);
    Diagnostics ignored;
    return query.Prepare("select " + column + " from " + table, ignored) ? query.GetColumns()[0]
                                                                         : Column("", "");
}

// The answer to a question with the table's name in its middle; empty when the server can't tell.
Rows ServerCommand::Ask(const std::pair<const char*, const char*>& question,
                        const std::string& table) {
    ServerQuery query(fServer, question.first + table + question.second);
    Diagnostics ignored;
    query.Run({}, ignored);
    Rows answer(query.GetColumns().size());
    while (query.Next(answer, ignored))
        continue;
    return query.HasFailed() ? Rows() : answer;
}

ServerCommand::Table ServerCommand::DescribeTable(const std::string& name) {
    enum { kName, kType, kNull, kKey, kDefault, kExtra };
    constexpr size_t kKeyName = 4;
    const ServerKind& kind = fServer.GetKind();
    Table table;
    const Rows columns = Ask(kind.columns, name);
    for (uint32_t i = 0; i < columns.GetCount(); ++i) {
        const std::string column(columns.Get(i, kName).bytes);
        if (columns.Get(i, kExtra).bytes.find("GENERATED") != std::string_view::npos)
            table.computed.push_back(column);
        if (columns.Get(i, kKey).bytes != "PRI")
            continue;
        table.key.push_back(column);
        for (std::string_view type : {"enum", "set", "bit"})
            table.hasOrderedKey &= !columns.Get(i, kType).bytes.starts_with(type);
    }
    if (table.key.size() < 2 || !kind.key.first)
        return table;
    // An index only serves them in its own order.
    const Rows key = Ask(kind.key, name);
    for (uint32_t i = 0; i < std::min<size_t>(key.GetCount(), table.key.size()); ++i)
        table.key[i] = key.Get(i, kKeyName).bytes;
    return table;
}

void ServerCommand::FindSource(const SqlText& text) {
    std::optional<TableSelect> select = FindTableSelect(text.text);
    if (!select || !fServer.GetKind().emptyRow ||
        std::any_of(select->functions.begin(), select->functions.end(), CombinesRows))
        return;
    // The server knows how it writes the names.
    auto shown = std::find_if(fColumns.begin(), fColumns.end(),
                              [](const Column& column) { return !column.table.empty(); });
    if (shown == fColumns.end())
        return;
    auto source = std::make_shared<ServerSource>();
    source->name = Utf8FromAnsi(shown->table);
    // A view has the columns of other tables.
    if (strcasecmp(source->name.c_str(), select->table.c_str()) != 0)
        return;
    // Some columns come without the names that they have in the table.
    if (select->hasPlainList)
        for (Column& column : fColumns)
            if (column.origin.empty() && column.table == shown->table)
                column.origin = Utf8FromAnsi(column.name);
    std::string schema = shown->owner.empty() ? select->schema : Utf8FromAnsi(shown->owner);
    source->table = (schema.empty() ? "" : Quoted(schema) + ".") + Quoted(source->name);
    std::string row = select->alias + ".";
    const Table table = DescribeTable(source->table);
    for (const std::string& name : table.key) {
        source->keys.push_back(Quoted(name));
        auto listed = std::find_if(fColumns.begin(), fColumns.end(),
                                   [&](const Column& column) { return column.origin == name; });
        size_t place = listed - fColumns.begin();
        const Column key =
            listed == fColumns.end() ? DescribeColumn(source->table, source->keys.back()) : *listed;
        const char* exactly = fServer.GetKind().exactly;
        source->exactly.push_back(IsExact(key) || !exactly ? "" : exactly);
        if (listed == fColumns.end() || !source->exactly.back().empty()) {
            source->hidden += ", " + row + source->keys.back() + source->exactly.back();
            place = fColumns.size() + source->hiddenColumns++ - 1;
        }
        source->places.push_back(place);
    }
    if (source->keys.empty())
        return;
    auto version = [&](const std::string& row) {
        std::string expression;
        for (std::string_view part : fServer.GetKind().version)
            expression += (expression.empty() ? "" : " || ") + row + std::string(part);
        if (!expression.empty())
            return expression;
        // The columns may have character sets that don't mix, and more bytes together than a value
        // may have. Of a real number the text alone would lack digits.
        for (const Column& column : fColumns)
            if (!column.origin.empty())
                expression += ", ifnull(md5(" + row + Quoted(column.origin) +
                              (column.type == SQL_DOUBLE ? " + 0e0" : "") + "), '')";
        return "md5(concat_ws('|'" + expression + "))";
    };
    source->isOrdered = table.hasOrderedKey;
    source->version = version("");
    source->selectedVersion = version(row);
    source->select = std::move(*select);
    for (Column& column : fColumns) {
        column.isUpdatable =
            !column.origin.empty() &&
            std::ranges::find(table.computed, column.origin) == table.computed.end() &&
            strcasecmp(column.table.c_str(), shown->table.c_str()) == 0;
        // Some servers have databases in the place of schemas. Of a view the driver would tell that
        // of the table behind it.
        if (column.isUpdatable)
            column.owner = AnsiFromUtf8(schema);
    }
    fSource = std::move(source);
}

bool ServerCommand::Run(const Rows& parameters, Outcome& outcome, Diagnostics& diagnostics) {
    if (IsAny(fWord, {"begin", "start"}))
        return fServer.IsInTransaction() || fServer.Begin(diagnostics);
    if (IsAny(fWord, {"commit", "end", "rollback", "abort"}) && !fEndsSavepoint)
        return !fServer.IsInTransaction() ||
               fServer.End(IsAny(fWord, {"commit", "end"}), diagnostics);
    if (!fServer.GetKind().keepsSavepoints &&
        IsAny(fWord, {"savepoint", "release", "rollback", "abort"}))
        return diagnostics.Fail("S1C00", "The server's driver can't keep savepoints of programs.");
    if (!fQuery->Run(ValuesOf(parameters), diagnostics))
        return false;
    outcome.columns = fQuery->GetColumns();
    if (outcome.columns.empty()) {
        outcome.changed = fIsChange ? fQuery->GetCount() : 0;
        fQuery->End();
        return true;
    }
    auto copy = std::make_unique<CopiedResult>(outcome.columns.size());
    bool isCopied = CopyRows(
        [&](const std::function<bool(Rows&)>& next) {
            return copy->Copy(next, outcome.columns, 0, diagnostics);
        },
        diagnostics);
    outcome.result = std::move(copy);
    return isCopied;
}

std::unique_ptr<Result> ServerCommand::Open(const Rows& parameters, const Wish& wish,
                                            std::vector<Column>& columns,
                                            Diagnostics& diagnostics) {
    if (fSource && !wish.isStatic) {
        auto table =
            std::make_unique<ServerTable>(fConnection, fServer, fSource, columns, parameters, wish);
        return table->Open(diagnostics) ? std::move(table) : nullptr;
    }
    auto copy = std::make_unique<CopiedResult>(columns.size());
    auto take = [&](const std::function<bool(Rows&)>& next) {
        return copy->Copy(next, columns, wish.mostRows, diagnostics);
    };
    // What changes something can't be declared as a cursor.
    bool isCopied =
        fServer.GetKind().declaresCursors && (IsAny(fWord, {"select", "values"}) ||
                                              (IsAny(fWord, {"with"}) && !ChangesRows(fText)))
            ? CopyByCursor(parameters, take, diagnostics)
            : CopyAtOnce(parameters, take, diagnostics);
    return isCopied ? std::move(copy) : nullptr;
}

bool ServerCommand::CopyRows(const Take& take, Diagnostics& diagnostics) {
    bool isCopied = take([&](Rows& rows) { return fQuery->Next(rows, diagnostics); });
    fQuery->End();
    return isCopied && !fQuery->HasFailed();
}

bool ServerCommand::CopyAtOnce(const Rows& parameters, const Take& take, Diagnostics& diagnostics) {
    return fQuery->Run(ValuesOf(parameters), diagnostics) && CopyRows(take, diagnostics);
}

// Part by part, so that no more is in memory at a time.
bool ServerCommand::CopyByCursor(const Rows& parameters, const Take& take,
                                 Diagnostics& diagnostics) {
    const bool isOwn = !fServer.IsInTransaction();
    if (isOwn && !fServer.Begin(diagnostics))
        return false;
    ServerQuery cursor(fServer, "declare vantrel no scroll cursor for " + fText);
    constexpr uint32_t kRows = 4096;
    ServerQuery part(fServer, "fetch " + std::to_string(kRows) + " from vantrel");
    const bool isDeclared = cursor.Run(ValuesOf(parameters), diagnostics);
    uint32_t found = 0;
    auto next = [&](Rows& rows) {
        bool isRow = part.Next(rows, diagnostics);
        if (!isRow && found == kRows && !part.HasFailed()) {
            found = 0;
            isRow = part.Run({}, diagnostics) && part.Next(rows, diagnostics);
        }
        found += isRow;
        return isRow;
    };
    bool isCopied = isDeclared && part.Run({}, diagnostics) && take(next) && !part.HasFailed();
    part.End();
    Diagnostics ignored;
    Diagnostics& reasons = isCopied ? diagnostics : ignored;
    // In the program's transaction the cursor would be in the way of the next one.
    if (isOwn)
        isCopied &= fServer.End(isCopied, reasons);
    else if (isDeclared)
        isCopied &= fServer.Run("close vantrel", reasons);
    return isCopied;
}

std::unique_ptr<Result> ServerList::Open(const Rows&, const Wish& wish,
                                         std::vector<Column>& columns, Diagnostics& diagnostics) {
    ServerQuery query(fServer);
    if (!query.List(fListing, diagnostics))
        return nullptr;
    // Newer drivers have more columns behind the known ones.
    Rows row(query.GetColumns().size());
    auto copy = std::make_unique<CopiedResult>(columns.size());
    auto next = [&](Rows& rows) {
        row.Clear();
        if (!query.Next(row, diagnostics))
            return false;
        rows.AddMissing();
        for (size_t i = 0; i < columns.size(); ++i)
            rows.Set(rows.GetCount() - 1, i, i < row.GetColumns() ? row.Get(0, i) : Value::Null());
        return true;
    };
    bool isCopied = copy->Copy(next, columns, wish.mostRows, diagnostics) && !query.HasFailed();
    return isCopied ? std::move(copy) : nullptr;
}

}  // namespace platform::odbc
