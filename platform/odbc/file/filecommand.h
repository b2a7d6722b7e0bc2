#pragma once

#include "odbc/file/file.h"
#include "odbc/file/filetable.h"

namespace platform::odbc {

// A statement that runs on a file.
class FileCommand : public Command {
public:
    FileCommand(Connection& connection, File& file, const SqlText& text)
        : fConnection(connection), fFile(file), fText(text.text),
          fSource(TableSource::Make(file, text)) {}

    bool Compile(Diagnostics& diagnostics) { return fSource || CompileText(diagnostics); }
    std::vector<Column> Describe() override;
    bool IsChange() const override { return !sqlite3_stmt_readonly(fQuery.Get()); }
    bool Run(const Rows& parameters, Outcome& outcome, Diagnostics& diagnostics) override;
    std::unique_ptr<Result> Open(const Rows& parameters, const Wish& wish,
                                 std::vector<Column>& columns, Diagnostics& diagnostics) override;

private:
    bool CompileText(Diagnostics& diagnostics);
    std::unique_ptr<Result> OpenTable(const Rows& parameters, uint32_t mostRows,
                                      std::vector<Column>& columns, Diagnostics& diagnostics);

    Connection& fConnection;
    File& fFile;
    const std::string fText;
    const std::unique_ptr<TableSource> fSource;  // for a select that shows rows of a table
    Query fQuery;                                // the text, which a source can do without
};

}  // namespace platform::odbc
