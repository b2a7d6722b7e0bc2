#pragma once

#include <map>
#include <string>
#include <vector>

#include "odbc/database.h"
#include "odbc/file/query.h"

namespace platform::odbc {

class Connection;

// A database file. SQLite does no locking of its own between threads.
class File : public Database {
public:
    // The work is that of the connection, whoever that does it for.
    File(Connection& connection, const Work& work) : fConnection(connection), fWork(work) {}
    ~File() override {
        fOwn.clear();
        sqlite3_close(fDatabase);
    }

    // Creates the file if it isn't there.
    bool Open(const std::string& path, bool isReadOnly, Diagnostics& diagnostics);

    std::unique_ptr<Command> Prepare(const SqlText& text, Diagnostics& diagnostics) override;
    std::unique_ptr<Command> Prepare(const Listing& listing, Diagnostics& diagnostics) override;
    bool IsFile() const override { return true; }
    std::string GetName() const override;
    std::string GetProduct() const override { return "SQLite"; }
    std::string GetVersion() const override;
    bool IsReadOnly() const override { return sqlite3_db_readonly(fDatabase, "main"); }
    bool SetReadOnly(bool isReadOnly, Diagnostics& diagnostics) override;

    bool BeginReading() override { return !IsInTransaction() && Run("begin"); }
    void EndReading() override { Run("commit"); }
    bool Begin(Diagnostics& diagnostics) override;
    bool End(bool commits, Diagnostics& diagnostics) override;
    bool IsInTransaction() const override { return !sqlite3_get_autocommit(fDatabase); }
    void NoteBegin() override { fWasRolledBack = false; }
    bool WasRolledBack() const override { return fWasRolledBack; }

    // --- For the file's own results ---

    sqlite3* GetDatabase() const { return fDatabase; }
    Query Compile(const std::string& sql, Diagnostics& diagnostics);
    // A query of the driver's own, which is compiled only once.
    Query& GetOwn(const std::string& sql);
    // Whether a function makes one value of several rows.
    bool CombinesRows(const std::string& function);
    // Reports the database's last error.
    Failure Fail(Diagnostics& diagnostics);

private:
    static int WaitForLock(void* file, int count);

    bool Run(const char* sql);
    bool Run(const char* sql, Diagnostics& diagnostics) { return Run(sql) || Fail(diagnostics); }

    Connection& fConnection;
    const Work& fWork;
    sqlite3* fDatabase = nullptr;
    std::map<std::string, Query> fOwn;
    std::vector<std::string> fCombining;  // functions, once somebody has asked
    Work::Clock::time_point fLockDeadline;
    bool fWasRolledBack = false;
    bool fIsOwnWork = false;  // which isn't interrupted
};

}  // namespace platform::odbc
