#include "odbc/filecommand.h"

#include <algorithm>
#include <functional>

#include "odbc/copiedresult.h"

namespace platform::odbc {

FileCommand::FileCommand(Connection& connection, File& file, const SqlText& text, Query query)
    : fConnection(connection), fFile(file), fQuery(std::move(query)) {
    if (fQuery.GetColumnCount())
        fSource = TableSource::Make(file, text);
}

// The columns of a table whose values the database computes.
static std::vector<std::string> FindGenerated(File& file, const std::string& table) {
    Diagnostics ignored;
    Query query = file.Compile("pragma table_xinfo(" + Quoted(table) + ")", ignored);
    std::vector<std::string> names;
    constexpr int kName = 1, kHidden = 6;  // which is 2 or 3 for these
    for (Run run(query); run.Next();)
        if (sqlite3_column_int(query.Get(), kHidden) >= 2)
            names.emplace_back(
                reinterpret_cast<const char*>(sqlite3_column_text(query.Get(), kName)));
    return names;
}

std::vector<Column> FileCommand::Describe() {
    const std::vector<std::string> generated =
        fSource ? FindGenerated(fFile, fSource->name) : std::vector<std::string>();
    std::vector<Column> columns;
    columns.reserve(fQuery.GetColumnCount());
    for (int i = 0; i < fQuery.GetColumnCount(); ++i) {
        Column& column = columns.emplace_back(fFile.GetDatabase(), fQuery.Get(), i);
        column.isUpdatable = fSource && !column.origin.empty() &&
                             std::ranges::find(generated, column.origin) == generated.end();
    }
    return columns;
}

bool FileCommand::Run(const Rows& parameters, Outcome& outcome, Diagnostics& diagnostics) {
    fQuery.Bind(parameters);
    sqlite3* database = fFile.GetDatabase();
    int64_t changesBefore = sqlite3_total_changes64(database);
    odbc::Run run(fQuery);
    run.Next();
    // What is no insert, update or delete leaves the database's count as it was.
    bool hasChanges = sqlite3_total_changes64(database) != changesBefore;
    outcome.changed = hasChanges ? sqlite3_changes(database) : 0;
    return !run.HasFailed() || fFile.Fail(diagnostics);
}

std::unique_ptr<Result> FileCommand::Open(const Rows& parameters, const Wish& wish,
                                          std::vector<Column>& columns, Diagnostics& diagnostics) {
    fQuery.Bind(parameters);
    if (fSource && !wish.isStatic)
        return OpenTable(parameters, wish.mostRows, columns, diagnostics);
    auto copy = std::make_unique<CopiedResult>(columns.size());
    odbc::Run run(fQuery);
    auto next = [&](Rows& rows) {
        bool isRow = run.Next();
        if (isRow)
            rows.Add(fQuery.Get());
        return isRow;
    };
    if (!copy->Copy(next, columns, wish.mostRows, diagnostics))
        return nullptr;
    if (run.HasFailed()) {
        fFile.Fail(diagnostics);
        return nullptr;
    }
    return copy;
}

std::unique_ptr<Result> FileCommand::OpenTable(const Rows& parameters, uint32_t mostRows,
                                               std::vector<Column>& columns,
                                               Diagnostics& diagnostics) {
    auto table =
        std::make_unique<FileTable>(fConnection, fFile, *fSource, columns, parameters, mostRows);
    if (!table->Open(diagnostics))
        return nullptr;

    // The first row tells what columns without a declared type are.
    if (std::all_of(columns.begin(), columns.end(), std::mem_fn(&Column::HasType)))
        return table;
    Rows first(columns.size());
    if (!table->Read(0, 1, 1, first, diagnostics))
        return nullptr;
    for (size_t i = 0; first.GetCount() && i < columns.size(); ++i) {
        ValueRange range;
        range.Add(first.Get(0, i));
        if (range.type > Value::kReal)
            range.longest = 0;  // others may be longer
        if (!columns[i].HasType())
            columns[i].SetType(range);
    }
    return table;
}

}  // namespace platform::odbc
