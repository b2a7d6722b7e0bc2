#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "odbc/connecttext.h"
#include "odbc/database.h"
#include "odbc/server/manager.h"

namespace platform::odbc {

class Connection;

// In what the database systems differ.
struct ServerKind {
    std::string_view product;  // how the name begins that the driver tells
    // Run after connecting: a lock is waited for as long as that of a file, and a transaction reads
    // what others have committed, with which its changes are compared.
    std::vector<const char*> settings = {};
    const char* readOnly = nullptr;
    const char* readWrite = nullptr;
    const char* emptyRow = nullptr;  // what an insert without values says
    // Limits the seconds of statements, with their number between, where the driver doesn't, or
    // forgets that a rollback undoes it.
    std::pair<const char*, const char*> timeout = {};
    // What a row's version is made of, each part behind the row's name; none when the columns have
    // to be compared.
    std::vector<std::string_view> version = {};
    // Lists the columns of a table, whose name stands between, as MariaDB does: the name, then the
    // type, then "PRI" as the fourth for those of its key, and a word with "GENERATED" as the sixth
    // for those that the server computes.
    std::pair<const char*, const char*> columns = {};
    // Lists those of its key in their order before any others, with the name as the fifth; none
    // where they have that order anyway.
    std::pair<const char*, const char*> key = {};
    // Whether an index serves conditions for several columns at once, "(a, b) > (1, 2)", whatever
    // their character sets are.
    bool comparesRows = false;
    // Makes a text of a value that the driver can't read exactly; none when there is no such text.
    const char* exactly = nullptr;
    // Whether savepoints of programs last; a driver may end them with its own.
    bool keepsSavepoints = false;
    // What the driver tells about a lock that was waited for too long, where the state doesn't say.
    int32_t lockError = -1;
    // What it tells when the server has rolled back the whole transaction.
    int32_t rollbackError = -1;
    // Whether the driver takes some errors of a change for warnings.
    bool warnsOfErrors = false;
    // Whether the driver gets real numbers as texts, all of whose digits it passes on. It takes
    // much longer to convert them.
    bool hasRealTexts = false;
    // Whether the driver passes UTF-8 on as it is. Others convert it by the process's locale, which
    // may have no letters but ASCII, and get UTF-16. That takes this one longer.
    bool passesUtf8 = false;
    // What whole numbers come as. As texts they are compared with columns of any type, where others
    // are only compared with numbers unless the statement was prepared before.
    short numberType = SQL_BIGINT;
    // Whether statements that run often take the server less time when they are prepared. Another
    // driver writes the values into the text anyway.
    bool gainsByPreparing = false;
    bool updatesReturnRows = false;
    // Whether a long value can be read of each row of those that came together.
    bool readsAnyRow = false;
    // Whether a select can be declared as a cursor. Otherwise the driver may keep all its rows in
    // memory.
    bool declaresCursors = false;
};

// A connection to a database server.
class Server : public Database {
public:
    // The work is that of the connection, whoever that does it for.
    Server(Connection& connection, const Work& work) : fConnection(connection), fWork(work) {}
    ~Server() override;

    // The items are meant for the system's driver manager.
    bool Connect(ConnectText items, Diagnostics& diagnostics);

    std::unique_ptr<Command> Prepare(const SqlText& text, Diagnostics& diagnostics) override;
    std::unique_ptr<Command> Prepare(const Listing& listing, Diagnostics& diagnostics) override;
    bool IsFile() const override { return false; }
    std::string GetName() const override;
    std::string GetProduct() const override;
    std::string GetVersion() const override;
    bool IsReadOnly() const override;
    bool SetReadOnly(bool isReadOnly, Diagnostics& diagnostics) override;
    void Interrupt() override;

    bool Begin(Diagnostics& diagnostics) override;
    bool End(bool commits, Diagnostics& diagnostics) override;
    bool IsInTransaction() const override { return fIsInTransaction; }
    void NoteBegin() override { fWasRolledBack = false; }
    bool WasRolledBack() const override { return fWasRolledBack; }

    // --- For the server's own results ---

    const Manager& GetManager() const { return *fManager; }
    Manager::Handle GetHandle() const { return fHandle; }
    const ServerKind& GetKind() const { return *fKind; }
    const Work& GetWork() const { return fWork; }
    // A statement without parameters or result.
    bool Run(std::string_view sql, Diagnostics& diagnostics);

    // Takes over what the driver manager tells about a handle.
    Failure Fail(Manager::Kind kind, Manager::Handle handle, Diagnostics& diagnostics);
    // What Interrupt stops; null for nothing.
    void SetRunning(Manager::Handle statement);
    // The seconds that statements have from now on; 0 for as long as the server lets them.
    bool SetTimeout(uint64_t seconds, Diagnostics& diagnostics);

private:
    // Whether the server is still there, which this asks it.
    bool Answers() const;
    bool Commit(Diagnostics& diagnostics);
    void RollBack();
    void LeaveTransaction(bool wasRolledBack);
    std::string GetText(uint16_t information) const;

    Connection& fConnection;
    const Work& fWork;
    const Manager* fManager = nullptr;
    const ServerKind* fKind = nullptr;
    Manager::Handle fEnvironment = nullptr;
    Manager::Handle fHandle = nullptr;
    bool fIsConnected = false;
    bool fIsInTransaction = false;
    bool fHadError = false;  // in the transaction
    bool fWasRolledBack = false;
    bool fHasSetTimeout = false;
    std::optional<uint64_t> fTimeout = 0;  // none when a rollback may have undone it

    std::mutex fRunningMutex;
    Manager::Handle fRunning = nullptr;
};

// A statement on a server, which can run again and again.
class ServerQuery {
public:
    explicit ServerQuery(Server& server) : fServer(server) {}
    // One that runs without being prepared before, which saves waiting for the server. It has no
    // columns until then. Markers have the numbers of their parameters, as SqlText writes them.
    ServerQuery(Server& server, std::string_view sql);
    ServerQuery(const ServerQuery&) = delete;
    ServerQuery& operator=(const ServerQuery&) = delete;
    ~ServerQuery();

    bool Prepare(std::string_view sql, Diagnostics& diagnostics);
    // Those of the result.
    const std::vector<Column>& GetColumns() const { return fColumns; }

    // Makes a list in place of running a statement.
    bool List(const Listing& listing, Diagnostics& diagnostics);
    // Starts with the values of the parameters. Ends what is left of an earlier run.
    bool Run(const std::vector<Value>& parameters, Diagnostics& diagnostics);
    // Adds the next row; false at the end and after an error, which is then in the diagnostics.
    bool Next(Rows& rows, Diagnostics& diagnostics);
    bool HasFailed() const { return fHasFailed; }
    // How many rows were changed.
    SDWORD GetCount() const;
    void End();

private:
    // Memory for the values of a column, for as many rows as are fetched at a time.
    struct Field {
        short type;
        bool isReal;
        size_t size;
        std::unique_ptr<char[]> values;
        std::unique_ptr<Manager::Length[]> lengths;
    };

    void Allocate();
    bool Describe(Diagnostics& diagnostics);
    Column DescribeColumn(uint16_t index) const;
    std::string ReadText(uint16_t column, uint16_t attribute) const;
    bool FailForColumns(Diagnostics& diagnostics);
    void BindColumns();
    bool Fetch(Diagnostics& diagnostics);
    bool AddValue(Rows& rows, size_t column, Diagnostics& diagnostics);
    bool ReadLong(size_t column, std::string& bytes, Diagnostics& diagnostics);
    bool Check(short result, Diagnostics& diagnostics);

    Server& fServer;
    Manager::Handle fHandle = nullptr;
    std::vector<size_t> fOrder;  // the parameter that each marker stands for
    std::u16string fSql;         // what isn't prepared
    std::vector<Column> fColumns;
    std::vector<Field> fFields;
    std::string fText;  // for a value that is read
    uint64_t fFetched = 0;
    uint64_t fRow = 0;  // the next one of those
    bool fIsOpen = false;
    bool fHasFailed = false;
};

}  // namespace platform::odbc
