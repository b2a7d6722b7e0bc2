#include "odbc/connection.h"

#include <algorithm>
#include <cstring>
#include <thread>

#include "kernel/paths.h"
#include "kernel/text.h"
#include "odbc/calls.h"
#include "odbc/statement.h"

namespace platform::odbc {
namespace {

// How long a locked database is waited for when the program sets no time.
constexpr std::chrono::seconds kLockTime(5);
// Short enough to meet the gaps that a program leaves which writes row after row.
constexpr std::chrono::milliseconds kLongestPause(2);

// So many steps of SQLite's machine take less than a millisecond.
constexpr int kStepsBetweenChecks = 10000;

// odbc_attribute(declared type, attribute of SQLColAttributes): for lists of columns.
void GetAttribute(sqlite3_context* context, int, sqlite3_value** arguments) {
    const unsigned char* type = sqlite3_value_text(arguments[0]);
    Column column("", TextOf(type, SQL_NTS));
    sqlite3_result_int(context,
                       column.GetNumber(static_cast<UWORD>(sqlite3_value_int(arguments[1]))));
}

}  // namespace

bool Connection::BeginCall() {
    fDiagnostics.Clear();
    WorkFor(nullptr, 0);
    return true;
}

RETCODE Connection::Connect(const std::string& source, const std::string& path) {
    WorkFor(nullptr, fOptions.loginTimeout);
    int flags =
        fOptions.accessMode ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    int result = sqlite3_open_v2(path.c_str(), &fDatabase, flags | SQLITE_OPEN_NOMUTEX, nullptr);
    if (result == SQLITE_OK) {
        sqlite3_busy_handler(fDatabase, WaitForLock, this);
        sqlite3_progress_handler(fDatabase, kStepsBetweenChecks, CheckTime, this);
        sqlite3_rollback_hook(
            fDatabase, [](void* self) { static_cast<Connection*>(self)->fWasRolledBack = true; },
            this);
        sqlite3_create_function(fDatabase, "odbc_attribute", 2,
                                SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_DIRECTONLY, nullptr,
                                GetAttribute, nullptr, nullptr);
        sqlite3_create_function(fDatabase, "odbc_take", -1, SQLITE_UTF8 | SQLITE_DIRECTONLY, this,
                                TakeRow, nullptr, nullptr);
        // A mistyped name in quotes shall be an error, not a text.
        sqlite3_db_config(fDatabase, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
        // Reads the file, which may be anything.
        result = sqlite3_exec(fDatabase, "pragma foreign_keys = on; select 1 from sqlite_master",
                              nullptr, nullptr, nullptr);
    }
    if (result == SQLITE_OK) {
        fSource = source;
        return SQL_SUCCESS;
    }
    fDiagnostics.Add("08001", OutwardPath(path) + ": " + AnsiFromUtf8(sqlite3_errmsg(fDatabase)),
                     result);
    Close();
    return SQL_ERROR;
}

void Connection::Disconnect() {
    while (!fStatements.empty())
        fStatements.back()->Drop();
    Close();
}

void Connection::Close() {
    sqlite3_close(std::exchange(fDatabase, nullptr));
    fIsInTransaction = fLostTransaction = false;
}

std::string Connection::GetPath() const {
    return OutwardPath(sqlite3_db_filename(fDatabase, "main"));
}

Statement* Connection::FindCursor(const std::string& name) const {
    auto found = std::find_if(fStatements.begin(), fStatements.end(),
                              [&](Statement* statement) { return statement->HasCursor(name); });
    return found == fStatements.end() ? nullptr : *found;
}

Query Connection::Compile(const std::string& sql, Diagnostics& diagnostics) {
    sqlite3_stmt* statement = nullptr;
    const char* rest = "";
    if (sqlite3_prepare_v3(fDatabase, sql.c_str(), static_cast<int>(sql.size() + 1),
                           SQLITE_PREPARE_PERSISTENT, &statement, &rest) != SQLITE_OK) {
        Fail(diagnostics);
        return {};
    }
    Query query(statement);
    if (query && !*rest)
        return query;
    diagnostics.Add("37000", query ? "Only one statement can run at a time."
                                   : "There is no statement in the text.");
    return {};
}

bool Connection::TakeRows(const Query& query, RowTaker& taker, Diagnostics& diagnostics) {
    fTaker = &taker;
    odbc::Run run(query);
    run.Next();
    fTaker = nullptr;
    if (!run.HasFailed())
        return true;
    // What was compiled for a "*" has names for the columns that there were.
    if (std::strstr(sqlite3_errmsg(fDatabase), "odbc rows"))
        return diagnostics.Fail(
            "S1000", "The table's columns have changed. The query must be opened again.");
    return Fail(diagnostics);
}

void Connection::TakeRow(sqlite3_context* context, int count, sqlite3_value** values) {
    auto& self = *static_cast<Connection*>(sqlite3_user_data(context));
    if (!self.fTaker)
        return sqlite3_result_error(context, "odbc_take is not for programs", -1);
    try {
        sqlite3_result_int(context, self.fTaker->Take(count, values));
    } catch (const std::bad_alloc&) {
        sqlite3_result_error_nomem(context);  // nothing may be thrown through SQLite
    }
}

Failure Connection::Fail(Diagnostics& diagnostics) {
    bool isLate =
        sqlite3_errcode(fDatabase) == SQLITE_INTERRUPT && !(fIsCancelled && *fIsCancelled);
    return isLate ? diagnostics.Fail("S1T00", "The time for the statement is over.")
                  : diagnostics.Fail(fDatabase);
}

// --- Waiting ---

int Connection::CheckTime(void* connection) {
    auto& self = *static_cast<Connection*>(connection);
    return (self.fIsCancelled && *self.fIsCancelled) ||
           (self.fDeadline != Clock::time_point() && Clock::now() > self.fDeadline);
}

// Called again and again while another program has the lock; 0 gives up.
int Connection::WaitForLock(void* connection, int count) {
    auto& self = *static_cast<Connection*>(connection);
    if (count == 0)
        self.fLockDeadline =
            self.fDeadline != Clock::time_point() ? self.fDeadline : Clock::now() + kLockTime;
    if ((self.fIsCancelled && *self.fIsCancelled) || Clock::now() > self.fLockDeadline)
        return 0;
    std::this_thread::sleep_for(std::min(std::chrono::milliseconds(count + 1), kLongestPause));
    return 1;
}

// --- Transactions ---

bool Connection::Run(const char* sql, Diagnostics& diagnostics) {
    return sqlite3_exec(fDatabase, sql, nullptr, nullptr, nullptr) == SQLITE_OK ||
           Fail(diagnostics);
}

bool Connection::Begin(Diagnostics& diagnostics) {
    if (fLostTransaction)
        return diagnostics.Fail("25000", "The transaction was rolled back after an error. Nothing "
                                         "can be changed until the program ends it.");
    if (fIsInTransaction)
        return true;
    // A transaction that began with reading might have to fail when it wants to write.
    if (!Run("begin immediate", diagnostics))
        return false;
    NoteBegin();
    return true;
}

void Connection::NoteBegin() {
    ++fTransaction;
    fIsInTransaction = true;
    fWasRolledBack = false;
    for (Statement* statement : fStatements)
        statement->BeginTransaction();
}

bool Connection::End(bool commits, Diagnostics& diagnostics) {
    bool isDone = !commits || Run("commit", diagnostics);
    if (!sqlite3_get_autocommit(fDatabase))
        sqlite3_exec(fDatabase, "rollback", nullptr, nullptr, nullptr);
    NoteChanges(true);
    return isDone;
}

bool Connection::PrepareChange(Diagnostics& diagnostics) {
    return fOptions.autoCommit || Begin(diagnostics);
}

void Connection::NoteChanges(bool hasSucceeded) {
    ++fChanges;
    bool isInTransaction = !sqlite3_get_autocommit(fDatabase);
    if (isInTransaction == fIsInTransaction)
        return;
    if (isInTransaction)
        return NoteBegin();
    fIsInTransaction = false;
    fLostTransaction = !hasSucceeded && !fOptions.autoCommit;
    for (Statement* statement : fStatements)
        statement->EndTransaction(fWasRolledBack);
}

bool Connection::EndTransaction(bool commits, Diagnostics& diagnostics) {
    if (std::exchange(fLostTransaction, false) && commits)
        return diagnostics.Fail("40001", "The transaction was already rolled back after an error.");
    if (!fIsInTransaction)
        return true;
    // A commit that was refused, since somebody reads for too long, can be tried again. After worse
    // errors, such as a full disk, the database has rolled back.
    bool isDone = Run(commits ? "commit" : "rollback", diagnostics);
    NoteChanges(isDone || !commits);
    return isDone;
}

}  // namespace platform::odbc
