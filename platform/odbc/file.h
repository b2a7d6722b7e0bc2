#pragma once

#include "odbc/database.h"
#include "odbc/query.h"

namespace platform::odbc {

class Connection;

// Takes the rows of a query that calls odbc_take as its condition, while the query runs. That saves
// a quarter of the time that it costs to leave SQLite's machine with every row.
class RowTaker {
public:
    // The arguments, which are one row or a part of it. True ends the query.
    virtual bool Take(int count, sqlite3_value** values) = 0;

protected:
    ~RowTaker() = default;
};

// A database file. SQLite does no locking of its own between threads.
class File : public Database {
public:
    // The work is that of the connection, whoever that does it for.
    File(Connection& connection, const Work& work) : fConnection(connection), fWork(work) {}
    ~File() override { sqlite3_close(fDatabase); }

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

    bool Begin(Diagnostics& diagnostics) override;
    bool End(bool commits, Diagnostics& diagnostics) override;
    bool IsInTransaction() const override { return !sqlite3_get_autocommit(fDatabase); }
    void NoteBegin() override { fWasRolledBack = false; }
    bool WasRolledBack() const override { return fWasRolledBack; }

    // --- For the file's own results ---

    sqlite3* GetDatabase() const { return fDatabase; }
    Query Compile(const std::string& sql, Diagnostics& diagnostics);
    bool TakeRows(const Query& query, RowTaker& taker, Diagnostics& diagnostics);
    // Reports the database's last error.
    Failure Fail(Diagnostics& diagnostics);

private:
    static void TakeRow(sqlite3_context* context, int count, sqlite3_value** values);
    static int WaitForLock(void* file, int count);

    bool Run(const char* sql, Diagnostics& diagnostics);

    Connection& fConnection;
    const Work& fWork;
    sqlite3* fDatabase = nullptr;
    RowTaker* fTaker = nullptr;
    Work::Clock::time_point fLockDeadline;
    bool fWasRolledBack = false;
};

}  // namespace platform::odbc
