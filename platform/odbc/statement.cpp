#include "odbc/statement.h"

#include <algorithm>
#include <strings.h>

#include "kernel/text.h"
#include "odbc/calls.h"
#include "odbc/copiedresult.h"

namespace platform::odbc {

Statement::Statement(const Ref<Connection>& connection, const StatementOptions& options)
    : Object(kKind), fConnection(connection), fOptions(options) {}

void Statement::SetHandle(HANDLE handle) {
    char name[20];
    std::snprintf(name, sizeof name, "SQL_CUR%08X",
                  static_cast<unsigned>(reinterpret_cast<uintptr_t>(handle)));
    fHandle = handle;
    fCursorName = name;
}

bool Statement::BeginCall() {
    if (!fHandle)
        return false;
    if (fIsCancelled.load()) {
        fIsCancelled = false;
        fWork = nullptr;
    }
    fDiagnostics.Clear();
    fConnection->WorkFor(&fIsCancelled, fOptions.queryTimeout);
    return true;
}

void Statement::Drop() {
    CloseCursor();
    fSource = nullptr;
    fQuery = Query();
    fConnection->Remove(this);
    TakeHandle(std::exchange(fHandle, nullptr));
}

RETCODE Statement::Prepare(std::string_view sql) {
    if (fCursor)
        return fDiagnostics.Fail("24000", "The statement's cursor is open.");
    if (Trace::Get().IsOn())
        Trace::Get().Write(std::string(sql));
    fText = nullptr;
    fSource = nullptr;
    fColumns.clear();
    auto text = std::make_unique<SqlText>(Utf8FromAnsi(sql), !fOptions.noScan);
    if (!text->cursor.empty()) {
        // The key of the cursor's current row stands for it, as the last parameter.
        Statement* target = FindTarget(*text);
        if (!target)
            return SQL_ERROR;
        const std::string& key = target->fTable->GetSource().key;
        text->text += " where " + key + " = ?" + std::to_string(text->parameters + 1);
        if (!text->deletes)
            text->text += " returning " + key;
    }
    fQuery = fConnection->Compile(text->text, fDiagnostics);
    if (!fQuery)
        return SQL_ERROR;
    fText = std::move(text);
    if (!fText->cursor.empty())
        return SQL_SUCCESS;

    for (int i = 0; i < fQuery.GetColumnCount(); ++i)
        fColumns.emplace_back(fConnection->GetDatabase(), fQuery.Get(), i);
    if (!fColumns.empty())
        fSource = TableSource::Make(*fConnection, *fText);
    for (Column& column : fColumns)
        column.isUpdatable = fSource && !column.origin.empty();
    return SQL_SUCCESS;
}

// The statement whose current row a positioned one changes; null, with a record, when there is
// none.
Statement* Statement::FindTarget(const SqlText& text) {
    Statement* target = fConnection->FindCursor(text.cursor);
    if (!target)
        fDiagnostics.Add("34000", "There is no open cursor with this name.");
    else if (!target->fTable ||
             strcasecmp(target->fTable->GetSource().name.c_str(), text.table.c_str()) != 0)
        fDiagnostics.Add("42000", "The cursor does not show rows of this table.");
    else
        return target;
    return nullptr;
}

RETCODE Statement::Execute() {
    if (!fText)
        return fDiagnostics.Fail("S1010", "No statement is prepared.");
    if (fCursor)
        return fDiagnostics.Fail("24000", "The statement's cursor is open.");
    fRowCount = -1;
    fInputs = Inputs(fText->parameters);
    for (size_t i = 0; i < fText->parameters; ++i) {
        if (i >= fParameters.size() || !fParameters[i].isBound)
            return fDiagnostics.Fail("07001", "A parameter has no value.");
        const Parameter& parameter = fParameters[i];
        SDWORD length = parameter.length                 ? *parameter.length
                        : parameter.type == SQL_C_BINARY ? parameter.size
                                                         : SQL_NTS;
        if (!fInputs.Add(parameter.type, parameter.sqlType, parameter.buffer, length,
                         parameter.buffer, fDiagnostics))
            return SQL_ERROR;
    }
    return Start([this] {
        fQuery.Bind(fInputs.GetValues());
        if (!fText->cursor.empty())
            return RunPositioned();
        if (fColumns.empty())
            return RunChange();
        return fSource && fOptions.cursorType != SQL_CURSOR_STATIC ? OpenTable() : OpenCopy();
    });
}

RETCODE Statement::RunPositioned() {
    Statement* target = FindTarget(*fText);
    if (!target || !target->ChangeCurrentRow(fQuery, fText->deletes, fDiagnostics))
        return SQL_ERROR;
    fRowCount = 1;
    return SQL_SUCCESS;
}

RETCODE Statement::RunChange() {
    if (!sqlite3_stmt_readonly(fQuery.Get()) && !fConnection->PrepareChange(fDiagnostics))
        return SQL_ERROR;
    sqlite3* database = fConnection->GetDatabase();
    int64_t changesBefore = sqlite3_total_changes64(database);
    bool hasFailed;
    {
        Run run(fQuery);
        run.Next();
        hasFailed = run.HasFailed();
        if (hasFailed)
            fConnection->Fail(fDiagnostics);
    }
    fConnection->NoteChanges(!hasFailed);
    // What is no insert, update or delete leaves the database's count as it was.
    bool hasChanges = sqlite3_total_changes64(database) != changesBefore;
    fRowCount = hasChanges ? sqlite3_changes(database) : 0;
    return hasFailed ? SQL_ERROR : SQL_SUCCESS;
}

void Statement::OpenCursor(std::unique_ptr<Result> result) {
    fCursor = std::make_unique<Cursor>(*fConnection, std::move(result), fColumns.size());
    fBindings.Update();
}

RETCODE Statement::OpenTable() {
    auto table = std::make_unique<TableResult>(*fConnection, *fSource, fColumns,
                                               fInputs.GetValues(), fOptions.maxRows);
    if (!table->Open(fDiagnostics))
        return SQL_ERROR;

    // The first row tells what columns without a declared type are.
    if (!std::all_of(fColumns.begin(), fColumns.end(), std::mem_fn(&Column::HasType))) {
        Rows first(fColumns.size());
        if (!table->Read(0, 1, 1, first, fDiagnostics))
            return SQL_ERROR;
        for (size_t i = 0; first.GetCount() && i < fColumns.size(); ++i) {
            ValueRange range;
            range.Add(first.Get(0, i));
            if (range.type > Value::kReal)
                range.longest = 0;  // others may be longer
            if (!fColumns[i].HasType())
                fColumns[i].SetType(range);
        }
    }
    fTable = table.get();
    OpenCursor(std::move(table));
    return SQL_SUCCESS;
}

RETCODE Statement::OpenCopy() {
    bool changes = !sqlite3_stmt_readonly(fQuery.Get());
    if (changes && !fConnection->PrepareChange(fDiagnostics))
        return SQL_ERROR;
    auto copy = std::make_unique<CopiedResult>(fColumns.size());
    bool isCopied = copy->Copy(*fConnection, fQuery, fColumns, fOptions.maxRows, fDiagnostics);
    if (changes)
        fConnection->NoteChanges(isCopied);
    if (!isCopied)
        return SQL_ERROR;
    OpenCursor(std::move(copy));
    if (fOptions.cursorType != SQL_CURSOR_KEYSET_DRIVEN &&
        fOptions.concurrency == SQL_CONCUR_READ_ONLY)
        return SQL_SUCCESS;
    fDiagnostics.Add("01S02", "This result is static and can only be read.");
    return SQL_SUCCESS_WITH_INFO;
}

RETCODE Statement::OpenList(const std::string& sql, const std::vector<std::string>& parameters,
                            std::vector<Column> columns) {
    if (fCursor)
        return fDiagnostics.Fail("24000", "The statement's cursor is open.");
    fText = nullptr;
    fSource = nullptr;
    fQuery = fConnection->Compile(sql, fDiagnostics);
    if (!fQuery)
        return SQL_ERROR;
    for (size_t i = 0; i < parameters.size(); ++i)
        fQuery.Bind(static_cast<int>(i + 1), Value::Text(parameters[i]));
    fColumns = std::move(columns);
    return OpenCopy();
}

// How many rows were changed or, once that is known or where the cursor scrolls, are there.
RETCODE Statement::GetRowCount(SDWORD* count) {
    uint32_t rows = static_cast<uint32_t>(fRowCount);
    if (fCursor && (fCursor->HasSeenEnd() || fOptions.cursorType != SQL_CURSOR_FORWARD_ONLY) &&
        !fCursor->GetResult().Count(UINT32_MAX, rows, fDiagnostics))
        return SQL_ERROR;
    *count = static_cast<SDWORD>(rows);
    return SQL_SUCCESS;
}

void Statement::CloseCursor() {
    fWork = nullptr;
    fPieces.End();
    fStatus = nullptr;
    fTable = nullptr;
    fCursor = nullptr;
}

RETCODE Statement::SetCursorName(const std::string& name) {
    if (name.empty() || strncasecmp(name.c_str(), "SQL_CUR", 7) == 0)
        return fDiagnostics.Fail("34000", "The name is not one that cursors may have.");
    Statement* other = fConnection->FindCursor(name);
    if (other && other != this)
        return fDiagnostics.Fail("3C000", "Another cursor has this name.");
    fCursorName = name;
    return SQL_SUCCESS;
}

bool Statement::HasCursor(const std::string& name) const {
    return fCursor && strcasecmp(fCursorName.c_str(), name.c_str()) == 0;
}

void Statement::BeginTransaction() {
    if (fCursor)
        fCursor->GetResult().BeginTransaction();
}

void Statement::EndTransaction(bool wasRolledBack) {
    if (fCursor)
        fCursor->GetResult().EndTransaction(wasRolledBack);
}

}  // namespace platform::odbc

using namespace platform;
using namespace platform::odbc;

RETCODE SQLAllocStmt(HDBC connection, HSTMT* statement) {
    if (statement)
        *statement = nullptr;
    return Call<Connection>(connection, [&](Connection& connection) -> RETCODE {
        if (!connection.IsConnected() || !statement)
            return connection.GetDiagnostics().Fail("08003", "The connection is not open.");
        Ref<Statement> made = new Statement(&connection, connection.GetStatementOptions());
        *statement = MakeHandle(made);
        if (!*statement)
            return connection.GetDiagnostics().Fail("S1001", "There are too many handles.");
        made->SetHandle(*statement);
        connection.Add(made.Get());
        return SQL_SUCCESS;
    });
}

RETCODE SQLFreeStmt(HSTMT statement, UWORD option) {
    return Call<Statement>(statement, [&](Statement& statement) -> RETCODE {
        switch (option) {
        case SQL_CLOSE: statement.CloseCursor(); return SQL_SUCCESS;
        case SQL_DROP: statement.Drop(); return SQL_SUCCESS;
        case SQL_UNBIND: statement.GetBindings().Clear(); return SQL_SUCCESS;
        case SQL_RESET_PARAMS: statement.ResetParameters(); return SQL_SUCCESS;
        default: return statement.GetDiagnostics().Fail("S1092", "There is no such option.");
        }
    });
}

RETCODE SQLPrepare(HSTMT statement, const UCHAR* sql, SDWORD length) {
    return Call<Statement>(
        statement, [&](Statement& statement) { return statement.Prepare(TextOf(sql, length)); });
}

RETCODE SQLExecute(HSTMT statement) {
    return Call<Statement>(statement, [](Statement& statement) { return statement.Execute(); });
}

RETCODE SQLExecDirect(HSTMT statement, const UCHAR* sql, SDWORD length) {
    return Call<Statement>(statement, [&](Statement& statement) {
        RETCODE result = statement.Prepare(TextOf(sql, length));
        return result == SQL_SUCCESS ? statement.Execute() : result;
    });
}

RETCODE SQLCancel(HSTMT statement) {
    Ref<Statement> found = FromHandle<Statement>(statement);
    if (!found)
        return SQL_INVALID_HANDLE;
    found->Cancel();
    return SQL_SUCCESS;
}

RETCODE SQLRowCount(HSTMT statement, SDWORD* count) {
    return Call<Statement>(statement,
                           [&](Statement& statement) { return statement.GetRowCount(count); });
}

RETCODE SQLMoreResults(HSTMT statement) {
    return Call<Statement>(statement, [](Statement&) -> RETCODE { return SQL_NO_DATA_FOUND; });
}

RETCODE SQLGetCursorName(HSTMT statement, UCHAR* name, SWORD size, SWORD* length) {
    return Call<Statement>(statement, [&](Statement& statement) {
        return Answer(statement.GetCursorName(), name, size, length, statement.GetDiagnostics());
    });
}

RETCODE SQLSetCursorName(HSTMT statement, const UCHAR* name, SWORD length) {
    return Call<Statement>(statement, [&](Statement& statement) {
        return statement.SetCursorName(TextOf(name, length));
    });
}
