#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <string>
#include <vector>

#include "kernel/handles.h"
#include "odbc/diagnostics.h"
#include "odbc/environment.h"
#include "odbc/options.h"
#include "odbc/query.h"

namespace platform::odbc {

class Statement;

// Takes the rows of a query that calls odbc_take as its condition, while the query runs. That saves
// a quarter of the time that it costs to leave SQLite's machine with every row.
class RowTaker {
public:
    // The arguments, which are one row or a part of it. True ends the query.
    virtual bool Take(int count, sqlite3_value** values) = 0;

protected:
    ~RowTaker() = default;
};

// A connection to a database file. Its lock guards it and everything that belongs to its
// statements; SQLite does no locking of its own.
class Connection : public Object {
public:
    static constexpr Kind kKind = Kind::OdbcConnection;

    explicit Connection(const Ref<Environment>& environment)
        : Object(kKind), fEnvironment(environment) {}
    ~Connection() override { Disconnect(); }

    std::mutex& GetMutex() { return fMutex; }
    Diagnostics& GetDiagnostics() { return fDiagnostics; }
    Environment& GetEnvironment() { return *fEnvironment; }
    bool BeginCall();

    // --- Connecting ---

    // The source is what the program calls the file, if it has a name for it.
    RETCODE Connect(const std::string& source, const std::string& path);
    // Rolls back, and makes the handles of all statements stale.
    void Disconnect();
    bool IsConnected() const { return fDatabase; }
    const std::string& GetSource() const { return fSource; }
    std::string GetPath() const;
    bool IsReadOnly() const {
        return sqlite3_db_readonly(fDatabase, "main") || fOptions.accessMode;
    }

    // --- Options ---

    RETCODE SetOption(UWORD option, uintptr_t value);
    RETCODE GetOption(UWORD option, void* value);
    const StatementOptions& GetStatementOptions() const { return fStatementOptions; }

    // --- Statements ---

    void Add(Statement* statement) { fStatements.push_back(statement); }
    void Remove(Statement* statement) { std::erase(fStatements, statement); }
    // The statement with an open cursor of that name; null when there is none.
    Statement* FindCursor(const std::string& name) const;

    // --- The database ---

    sqlite3* GetDatabase() const { return fDatabase; }
    // Nothing, with a record, when the text is not one statement that the database understands.
    Query Compile(const std::string& sql, Diagnostics& diagnostics);
    bool TakeRows(const Query& query, RowTaker& taker, Diagnostics& diagnostics);
    // Reports the database's last error.
    Failure Fail(Diagnostics& diagnostics);

    // Says for whom the database works from now on: who may be cancelled, and how many seconds it
    // has, 0 for any time.
    void WorkFor(const std::atomic<bool>* isCancelled, UDWORD seconds) {
        fIsCancelled = isCancelled;
        fDeadline = seconds ? Clock::now() + std::chrono::seconds(seconds) : Clock::time_point();
    }

    // --- Transactions ---

    // Calls the function in the transaction that the program ends or, with automatic commit, in one
    // of its own, which is undone when the function returns false.
    template <class Function>
    bool Change(Diagnostics& diagnostics, Function function) {
        bool isOwn = fOptions.autoCommit && !fIsInTransaction;
        if (!Begin(diagnostics))
            return false;
        bool isDone = function();
        if (isOwn)
            return End(isDone, diagnostics) && isDone;
        NoteChanges(isDone);
        return isDone;
    }

    // Before a statement of the program changes something: with manual commit, begins a transaction
    // if there is none.
    bool PrepareChange(Diagnostics& diagnostics);
    // After it: tells the cursors.
    void NoteChanges(bool hasSucceeded);

    bool EndTransaction(bool commits, Diagnostics& diagnostics);

    // Grows with whatever may have changed what this connection reads.
    uint64_t GetChanges() const { return fChanges; }
    // The number of the transaction under way, in which nobody else changes anything; 0 for none.
    uint64_t GetTransaction() const { return fIsInTransaction ? fTransaction : 0; }

private:
    using Clock = std::chrono::steady_clock;

    static void TakeRow(sqlite3_context* context, int count, sqlite3_value** values);
    static int WaitForLock(void* connection, int count);
    static int CheckTime(void* connection);

    void Close();
    void NoteBegin();
    bool Begin(Diagnostics& diagnostics);
    bool End(bool commits, Diagnostics& diagnostics);
    bool Run(const char* sql, Diagnostics& diagnostics);

    std::mutex fMutex;
    Diagnostics fDiagnostics;
    Ref<Environment> fEnvironment;
    ConnectionOptions fOptions;
    StatementOptions fStatementOptions;
    std::string fSource;
    sqlite3* fDatabase = nullptr;
    std::vector<Statement*> fStatements;
    RowTaker* fTaker = nullptr;

    const std::atomic<bool>* fIsCancelled = nullptr;
    Clock::time_point fDeadline;  // of the work under way; 0 for none
    Clock::time_point fLockDeadline;

    uint64_t fChanges = 0;
    uint64_t fTransaction = 0;
    bool fIsInTransaction = false;
    bool fWasRolledBack = false;    // since the transaction began
    bool fLostTransaction = false;  // the database ended what the program still believes in
};

}  // namespace platform::odbc
