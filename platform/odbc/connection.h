#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "kernel/handles.h"
#include "odbc/connecttext.h"
#include "odbc/database.h"
#include "odbc/diagnostics.h"
#include "odbc/environment.h"
#include "odbc/options.h"

namespace platform::odbc {

class Statement;

// A connection to a database. Its lock guards it and everything that belongs to its statements.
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
    // The items say which driver of the system's manager to use, and what that wants to know.
    RETCODE ConnectServer(const ConnectText& items);
    // Rolls back, and makes the handles of all statements stale.
    void Disconnect();
    bool IsConnected() const { return fDatabase != nullptr; }
    const std::string& GetSource() const { return fSource; }
    // Only while connected.
    Database& GetDatabase() const { return *fDatabase; }
    bool IsReadOnly() const { return fDatabase->IsReadOnly() || fOptions.accessMode; }

    // --- Options ---

    RETCODE SetOption(UWORD option, uintptr_t value);
    RETCODE GetOption(UWORD option, void* value);
    const StatementOptions& GetStatementOptions() const { return fStatementOptions; }

    // --- Statements ---

    void Add(Statement* statement) { fStatements.push_back(statement); }
    void Remove(Statement* statement) { std::erase(fStatements, statement); }
    // The statement with an open cursor of that name; null when there is none.
    Statement* FindCursor(const std::string& name) const;

    // Stops what the database does, for another thread.
    void Interrupt();

    // Says for whom the database works from now on: who may be cancelled, and how many seconds it
    // has, 0 for any time.
    void WorkFor(const std::atomic<bool>* isCancelled, UDWORD seconds) {
        fWork = {isCancelled, Work::In(seconds)};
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
    void SetDatabase(std::unique_ptr<Database> database);
    void NoteBegin();
    bool Begin(Diagnostics& diagnostics);
    bool End(bool commits, Diagnostics& diagnostics);

    std::mutex fMutex;
    Diagnostics fDiagnostics;
    Ref<Environment> fEnvironment;
    ConnectionOptions fOptions;
    StatementOptions fStatementOptions;
    std::string fSource;
    Work fWork;
    std::unique_ptr<Database> fDatabase;
    std::mutex fDatabaseMutex;  // held while that changes, and by Interrupt
    std::vector<Statement*> fStatements;

    uint64_t fChanges = 0;
    uint64_t fTransaction = 0;
    bool fIsInTransaction = false;
    bool fHasChanged = false;       // something is in the transaction
    bool fLostTransaction = false;  // the database ended what the program still believes in
};

}  // namespace platform::odbc
