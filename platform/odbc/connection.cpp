#include "odbc/connection.h"

#include <algorithm>
#include <utility>

#include "kernel/resources.h"
#include "odbc/file/file.h"
#include "odbc/server/server.h"
#include "odbc/statement.h"
#include "res/texts.h"

namespace platform::odbc {

bool Connection::BeginCall() {
    fDiagnostics.Clear();
    WorkFor(nullptr, 0);
    return true;
}

RETCODE Connection::Connect(const std::string& source, const std::string& path) {
    WorkFor(nullptr, fOptions.loginTimeout);
    auto file = std::make_unique<File>(*this, fWork);
    if (!file->Open(path, fOptions.accessMode, fDiagnostics))
        return SQL_ERROR;
    fSource = source;
    SetDatabase(std::move(file));
    return SQL_SUCCESS;
}

RETCODE Connection::ConnectServer(const ConnectText& items) {
    constexpr UDWORD kSeconds = 15;
    WorkFor(nullptr, fOptions.loginTimeout ? fOptions.loginTimeout : kSeconds);
    auto server = std::make_unique<Server>(*this, fWork);
    if (!server->Connect(items, fDiagnostics))
        return SQL_ERROR;
    if (fOptions.accessMode && !server->SetReadOnly(true, fDiagnostics))
        return SQL_ERROR;
    fSource = items.Get("DSN");
    SetDatabase(std::move(server));
    return SQL_SUCCESS;
}

void Connection::SetDatabase(std::unique_ptr<Database> database) {
    std::lock_guard lock(fDatabaseMutex);
    fDatabase = std::move(database);
}

void Connection::Interrupt() {
    std::lock_guard lock(fDatabaseMutex);
    if (fDatabase)
        fDatabase->Interrupt();
}

void Connection::Disconnect() {
    while (!fStatements.empty())
        fStatements.back()->Drop();
    SetDatabase(nullptr);
    fIsInTransaction = fLostTransaction = false;
}

Statement* Connection::FindCursor(const std::string& name) const {
    auto found = std::find_if(fStatements.begin(), fStatements.end(),
                              [&](Statement* statement) { return statement->HasCursor(name); });
    return found == fStatements.end() ? nullptr : *found;
}

// --- Transactions ---

bool Connection::Begin(Diagnostics& diagnostics) {
    if (fLostTransaction)
        return diagnostics.Fail("25000", SystemText(kLostTransactionText));
    if (fIsInTransaction)
        return true;
    if (!fDatabase->Begin(diagnostics))
        return false;
    NoteBegin();
    return true;
}

void Connection::NoteBegin() {
    ++fTransaction;
    fIsInTransaction = true;
    fHasChanged = false;
    fDatabase->NoteBegin();
    for (Statement* statement : fStatements)
        statement->BeginTransaction();
}

bool Connection::End(bool commits, Diagnostics& diagnostics) {
    bool isDone = !commits || fDatabase->End(true, diagnostics);
    Diagnostics ignored;
    if (fDatabase->IsInTransaction())
        fDatabase->End(false, ignored);
    NoteChanges(true);
    return isDone;
}

bool Connection::PrepareChange(Diagnostics& diagnostics) {
    return fOptions.autoCommit || Begin(diagnostics);
}

void Connection::NoteChanges(bool hasSucceeded) {
    ++fChanges;
    fHasChanged |= hasSucceeded;
    // A refused change alone is no reason to keep others from writing.
    if (fIsInTransaction && !fHasChanged && !fOptions.autoCommit && fDatabase->IsInTransaction()) {
        Diagnostics ignored;
        fDatabase->End(false, ignored);
        hasSucceeded = true;
    }
    bool isInTransaction = fDatabase->IsInTransaction();
    if (isInTransaction == fIsInTransaction)
        return;
    if (isInTransaction)
        return NoteBegin();
    fIsInTransaction = false;
    fLostTransaction = !hasSucceeded && !fOptions.autoCommit;
    // They may look for their rows, and the time of the statement that has failed may be over.
    const Work work = std::exchange(fWork, Work());
    for (Statement* statement : fStatements)
        statement->EndTransaction(fDatabase->WasRolledBack());
    fWork = work;
}

bool Connection::EndTransaction(bool commits, Diagnostics& diagnostics) {
    if (std::exchange(fLostTransaction, false) && commits)
        return diagnostics.Fail("40001", SystemText(kRolledBackText));
    if (!fIsInTransaction)
        return true;
    // A commit that was refused, since somebody reads for too long, can be tried again. After worse
    // errors, such as a full disk, the database has rolled back.
    bool isDone = fDatabase->End(commits, diagnostics);
    NoteChanges(isDone || !commits);
    return isDone;
}

}  // namespace platform::odbc
