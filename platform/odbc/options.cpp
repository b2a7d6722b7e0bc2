#include <cstring>

#include "kernel/text.h"
#include "odbc/calls.h"
#include "odbc/statement.h"

namespace platform::odbc {
namespace {

// How much room programs must have for the text of an option, with its terminator.
constexpr SWORD kLongestText = 257;

// Where a statement's option is kept; null when it has none of that number.
UDWORD* Find(StatementOptions& options, UWORD option) {
    switch (option) {
    case SQL_QUERY_TIMEOUT: return &options.queryTimeout;
    case SQL_MAX_ROWS: return &options.maxRows;
    case SQL_NOSCAN: return &options.noScan;
    case SQL_MAX_LENGTH: return &options.maxLength;
    case SQL_BIND_TYPE: return &options.bindType;
    case SQL_CURSOR_TYPE: return &options.cursorType;
    case SQL_CONCURRENCY: return &options.concurrency;
    case SQL_KEYSET_SIZE: return &options.keysetSize;
    case SQL_ROWSET_SIZE: return &options.rowsetSize;
    case SQL_RETRIEVE_DATA: return &options.retrieveData;
    case SQL_USE_BOOKMARKS: return &options.useBookmarks;
    default: return nullptr;
    }
}

// The value that is offered in place of a wanted one.
UDWORD GetNearest(UWORD option, UDWORD wanted) {
    switch (option) {
    case SQL_CURSOR_TYPE: return wanted == SQL_CURSOR_DYNAMIC ? SQL_CURSOR_KEYSET_DRIVEN : wanted;
    case SQL_CONCURRENCY: return wanted == SQL_CONCUR_READ_ONLY ? wanted : SQL_CONCUR_VALUES;
    case SQL_KEYSET_SIZE: return 0;
    default: return wanted;
    }
}

bool IsAllowed(UWORD option, UDWORD value) {
    switch (option) {
    case SQL_CURSOR_TYPE: return value <= SQL_CURSOR_STATIC;
    case SQL_CONCURRENCY: return value >= SQL_CONCUR_READ_ONLY && value <= SQL_CONCUR_VALUES;
    case SQL_ROWSET_SIZE: return value > 0;
    default: return true;
    }
}

RETCODE Set(StatementOptions& options, UWORD option, uintptr_t value, Diagnostics& diagnostics) {
    UDWORD* place = Find(options, option);
    if (!place)
        return diagnostics.Fail("S1C00", "Statements don't have this option.");
    auto wanted = static_cast<UDWORD>(value);
    if (!IsAllowed(option, wanted))
        return diagnostics.Fail("S1009", "The option has no such value.");
    *place = GetNearest(option, wanted);
    if (*place == wanted)
        return SQL_SUCCESS;
    diagnostics.Add("01S02", "The option was set to the nearest value that there is.");
    return SQL_SUCCESS_WITH_INFO;
}

void Tell(void* result, UDWORD value) {
    std::memcpy(result, &value, sizeof value);
}

}  // namespace

RETCODE Statement::SetOption(UWORD option, uintptr_t value) {
    bool isOfCursor =
        option == SQL_CURSOR_TYPE || option == SQL_CONCURRENCY || option == SQL_USE_BOOKMARKS;
    if (fCursor && isOfCursor)
        return fDiagnostics.Fail("S1011", "The option can't change while the cursor is open.");
    if (option == SQL_BIND_TYPE)
        fBindings.Update();
    if (option == SQL_ROWSET_SIZE)
        fStatus = nullptr;  // the program may give it up now
    return Set(fOptions, option, value, fDiagnostics);
}

RETCODE Statement::GetOption(UWORD option, void* value) {
    if (option == SQL_ROW_NUMBER) {
        bool isOnRow = fCursor && fCursor->GetRowCount();
        Tell(value, isOnRow ? fCursor->GetPosition(fCurrent) + 1 : 0);
        return SQL_SUCCESS;
    }
    const UDWORD* place = Find(fOptions, option);
    if (!place)
        return fDiagnostics.Fail("S1C00", "Statements don't have this option.");
    // A static result has its own answers while it is open.
    bool isStatic = fCursor && !fTable;
    if (isStatic && option == SQL_CURSOR_TYPE && *place != SQL_CURSOR_FORWARD_ONLY)
        Tell(value, SQL_CURSOR_STATIC);
    else if (isStatic && option == SQL_CONCURRENCY)
        Tell(value, SQL_CONCUR_READ_ONLY);
    else
        Tell(value, *place);
    return SQL_SUCCESS;
}

RETCODE Connection::SetOption(UWORD option, uintptr_t value) {
    auto number = static_cast<UDWORD>(value);
    switch (option) {
    case SQL_ACCESS_MODE:
        fOptions.accessMode = number != 0;
        if (fDatabase && !fDatabase->SetReadOnly(number, fDiagnostics))
            return SQL_ERROR;
        return SQL_SUCCESS;
    case SQL_AUTOCOMMIT:
        if (number && !EndTransaction(true, fDiagnostics))
            return SQL_ERROR;
        fOptions.autoCommit = number != 0;
        return SQL_SUCCESS;
    case SQL_LOGIN_TIMEOUT: fOptions.loginTimeout = number; return SQL_SUCCESS;
    case SQL_QUIET_MODE: fOptions.quietMode = number; return SQL_SUCCESS;
    case SQL_OPT_TRACEFILE:
        Trace::Get().SetFile(TextOf(reinterpret_cast<const UCHAR*>(value), SQL_NTS));
        return SQL_SUCCESS;
    case SQL_OPT_TRACE:
        if (!Trace::Get().Set(number != 0))
            return fDiagnostics.Fail("S1000", "The trace file can't be written.");
        return SQL_SUCCESS;
    case SQL_TXN_ISOLATION:
        if (number != SQL_TXN_READ_COMMITTED)
            return fDiagnostics.Fail("S1C00", "Transactions always read what is committed.");
        return SQL_SUCCESS;
    case SQL_ODBC_CURSORS:
        if (number == SQL_CUR_USE_ODBC)
            return fDiagnostics.Fail("S1C00", "There is no other cursor than the driver's.");
        return SQL_SUCCESS;
    default: break;
    }
    // A statement's option is for those that there are and those to come.
    RETCODE result = Set(fStatementOptions, option, value, fDiagnostics);
    for (Statement* statement : fStatements)
        if (result != SQL_ERROR)
            statement->SetOption(option, value);
    return result;
}

RETCODE Connection::GetOption(UWORD option, void* value) {
    const UDWORD* place = Find(fStatementOptions, option);
    switch (option) {
    case SQL_ACCESS_MODE: place = &fOptions.accessMode; break;
    case SQL_AUTOCOMMIT: place = &fOptions.autoCommit; break;
    case SQL_LOGIN_TIMEOUT: place = &fOptions.loginTimeout; break;
    case SQL_QUIET_MODE: place = &fOptions.quietMode; break;
    case SQL_TXN_ISOLATION: Tell(value, SQL_TXN_READ_COMMITTED); return SQL_SUCCESS;
    case SQL_ODBC_CURSORS: Tell(value, SQL_CUR_USE_DRIVER); return SQL_SUCCESS;
    case SQL_OPT_TRACE: Tell(value, Trace::Get().IsOn()); return SQL_SUCCESS;
    case SQL_OPT_TRACEFILE:
        return Answer(Trace::Get().GetFile(), value, kLongestText, nullptr, fDiagnostics);
    case SQL_CURRENT_QUALIFIER: return Answer("", value, kLongestText, nullptr, fDiagnostics);
    default: break;
    }
    if (!place)
        return fDiagnostics.Fail("S1C00", "Connections don't have this option.");
    Tell(value, *place);
    return SQL_SUCCESS;
}

}  // namespace platform::odbc

using namespace platform::odbc;

RETCODE SQLSetConnectOption(HDBC connection, UWORD option, uintptr_t value) {
    return Call<Connection>(
        connection, [&](Connection& connection) { return connection.SetOption(option, value); });
}

RETCODE SQLGetConnectOption(HDBC connection, UWORD option, PTR value) {
    return Call<Connection>(
        connection, [&](Connection& connection) { return connection.GetOption(option, value); });
}

RETCODE SQLSetStmtOption(HSTMT statement, UWORD option, uintptr_t value) {
    return Call<Statement>(
        statement, [&](Statement& statement) { return statement.SetOption(option, value); });
}

RETCODE SQLGetStmtOption(HSTMT statement, UWORD option, PTR value) {
    return Call<Statement>(
        statement, [&](Statement& statement) { return statement.GetOption(option, value); });
}
