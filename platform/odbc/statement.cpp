#include "odbc/statement.h"

#include <algorithm>
#include <strings.h>

#include "kernel/text.h"
#include "odbc/calls.h"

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
    fCommand = nullptr;
    fConnection->Remove(this);
    TakeHandle(std::exchange(fHandle, nullptr));
}

RETCODE Statement::Prepare(std::string_view sql, bool executes) {
    if (fCursor)
        return fDiagnostics.Fail("24000", "The statement's cursor is open.");
    if (Trace::Get().IsOn())
        Trace::Get().Write(std::string(sql));
    fText = nullptr;
    fCommand = nullptr;
    fColumns.clear();
    auto text = std::make_unique<SqlText>(Utf8FromAnsi(sql), !fOptions.noScan);
    // A positioned one is for the row on which the cursor then stands.
    if (!text->cursor.empty()) {
        if (!FindTarget(*text))
            return SQL_ERROR;
        fText = std::move(text);
        return executes ? Execute() : SQL_SUCCESS;
    }
    const Snapshot snapshot(fConnection->GetDatabase(), text->readsTables);
    fCommand = fConnection->GetDatabase().Prepare(*text, fDiagnostics);
    if (!fCommand)
        return SQL_ERROR;
    fText = std::move(text);
    fColumns = fCommand->Describe();
    return executes ? Execute() : SQL_SUCCESS;
}

// The statement whose current row a positioned one changes; null, with a record, when there is
// none.
Statement* Statement::FindTarget(const SqlText& text) {
    Statement* target = fConnection->FindCursor(text.cursor);
    if (!target)
        fDiagnostics.Add("34000", "There is no open cursor with this name.");
    else if (!target->fTable ||
             strcasecmp(target->fTable->GetName().c_str(), text.table.c_str()) != 0)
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
        if (!fText->cursor.empty())
            return RunPositioned();
        return fColumns.empty() ? RunChange() : Open();
    });
}

RETCODE Statement::RunPositioned() {
    Statement* target = FindTarget(*fText);
    if (!target || !target->ChangeCurrentRow(*fText, fInputs.GetValues(), fDiagnostics))
        return SQL_ERROR;
    fRowCount = 1;
    return SQL_SUCCESS;
}

RETCODE Statement::RunChange() {
    if (fCommand->IsChange() && !fConnection->PrepareChange(fDiagnostics))
        return SQL_ERROR;
    Command::Outcome outcome;
    bool isDone = fCommand->Run(fInputs.GetValues(), outcome, fDiagnostics);
    fConnection->NoteChanges(isDone);
    if (!isDone)
        return SQL_ERROR;
    fRowCount = outcome.changed;
    if (!outcome.result)
        return SQL_SUCCESS;
    fColumns = std::move(outcome.columns);
    return OpenCursor(std::move(outcome.result));
}

RETCODE Statement::Open() {
    bool changes = fCommand->IsChange();
    if (changes && !fConnection->PrepareChange(fDiagnostics))
        return SQL_ERROR;
    const Snapshot snapshot(fConnection->GetDatabase(), fText && fText->readsTables);
    Command::Wish wish{fOptions.cursorType == SQL_CURSOR_STATIC, fOptions.maxRows,
                       fOptions.concurrency == SQL_CONCUR_READ_ONLY};
    std::unique_ptr<Result> result =
        fCommand->Open(fInputs.GetValues(), wish, fColumns, fDiagnostics);
    if (changes)
        fConnection->NoteChanges(result != nullptr);
    if (!result)
        return SQL_ERROR;
    const RETCODE opened = OpenCursor(std::move(result));
    if (fConnection->GetDatabase().IsFile())
        fCursor->ReadFirst(fOptions.rowsetSize);
    return opened;
}

RETCODE Statement::OpenCursor(std::unique_ptr<Result> result) {
    fTable = result->GetTable();
    size_t hidden = fTable ? fTable->GetHiddenColumns() : 0;
    fCursor = std::make_unique<Cursor>(*fConnection, std::move(result), fColumns.size() + hidden);
    fBindings.Update();
    if (fTable || (fOptions.cursorType != SQL_CURSOR_KEYSET_DRIVEN &&
                   fOptions.concurrency == SQL_CONCUR_READ_ONLY))
        return SQL_SUCCESS;
    fDiagnostics.Add("01S02", "This result is static and can only be read.");
    return SQL_SUCCESS_WITH_INFO;
}

RETCODE Statement::OpenList(const Listing& listing, std::vector<Column> columns) {
    if (fCursor)
        return fDiagnostics.Fail("24000", "The statement's cursor is open.");
    fText = nullptr;
    fCommand = fConnection->GetDatabase().Prepare(listing, fDiagnostics);
    if (!fCommand)
        return SQL_ERROR;
    fInputs = Inputs(listing.parameters.size());
    for (const std::string& parameter : listing.parameters)
        fInputs.Add(Value::Text(parameter));
    fColumns = std::move(columns);
    return Open();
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
    return Call<Statement>(statement, [&](Statement& statement) {
        return statement.Prepare(TextOf(sql, length), false);
    });
}

RETCODE SQLExecute(HSTMT statement) {
    return Call<Statement>(statement, [](Statement& statement) { return statement.Execute(); });
}

RETCODE SQLExecDirect(HSTMT statement, const UCHAR* sql, SDWORD length) {
    return Call<Statement>(statement, [&](Statement& statement) {
        return statement.Prepare(TextOf(sql, length), true);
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
