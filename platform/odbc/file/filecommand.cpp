#include "odbc/file/filecommand.h"

#include <algorithm>
#include <functional>

#include "odbc/copiedresult.h"

namespace platform::odbc {

bool FileCommand::CompileText(Diagnostics& diagnostics) {
    if (!fQuery)
        fQuery = fFile.Compile(fText, diagnostics);
    return static_cast<bool>(fQuery);
}

std::vector<Column> FileCommand::Describe() {
    const Query& query = fSource ? fSource->read : fQuery;
    const int count = query.GetColumnCount() - (fSource ? 1 : 0);  // without the key
    std::vector<Column> columns;
    columns.reserve(count);
    for (int i = 0; i < count; ++i) {
        Column& column = columns.emplace_back(fFile.GetDatabase(), query.Get(), i);
        column.isUpdatable = fSource && !column.origin.empty() &&
                             !std::ranges::count(fSource->computed, column.origin);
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
    if (fSource && !wish.isStatic)
        return OpenTable(parameters, wish.mostRows, columns, diagnostics);
    if (!CompileText(diagnostics))
        return nullptr;
    fQuery.Bind(parameters);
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
