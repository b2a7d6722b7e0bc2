#pragma once

#include "odbc/server/server.h"

namespace platform::odbc {

// A select of a table whose rows are found again by the primary key.
struct ServerSource {
    TableSelect select;
    std::string name;                  // of the table
    std::string table;                 // the same as SQL has it
    std::vector<std::string> keys;     // names, as SQL has them
    std::vector<std::string> exactly;  // what makes their values exact ones, behind the names
    bool isOrdered = true;             // by them as they compare, so that they can be read on
    std::string version;               // an expression for a row of the table alone
    std::string selectedVersion;       // the same within the select
    // What the rows have behind the columns of the select: what these lack of the key, and the
    // version. The former as the select lists it, each with a comma before it.
    std::string hidden;
    size_t hiddenColumns = 1;
    std::vector<size_t> places;  // of the key's columns
};

// A statement that runs on a server.
class ServerCommand : public Command {
public:
    ServerCommand(Connection& connection, Server& server, const SqlText& text,
                  std::unique_ptr<ServerQuery> query);

    std::vector<Column> Describe() override { return fColumns; }
    bool IsChange() const override { return fIsChange; }
    bool Run(const Rows& parameters, Outcome& outcome, Diagnostics& diagnostics) override;
    std::unique_ptr<Result> Open(const Rows& parameters, const Wish& wish,
                                 std::vector<Column>& columns, Diagnostics& diagnostics) override;

private:
    // Takes rows from a function that adds the next one.
    using Take = std::function<bool(const std::function<bool(Rows&)>&)>;

    // What the server tells of a table, which others may alter at any time.
    struct Table {
        std::vector<std::string> key;  // its columns
        bool hasOrderedKey = true;     // whether rows are sorted by it as it compares with texts
        std::vector<std::string> computed;  // columns whose values the server computes
    };
    Rows Ask(const std::pair<const char*, const char*>& question, const std::string& table);
    Table DescribeTable(const std::string& name);
    void FindSource(const SqlText& text);
    Column DescribeColumn(const std::string& table, const std::string& column);
    bool CopyRows(const Take& take, Diagnostics& diagnostics);
    bool CopyAtOnce(const Rows& parameters, const Take& take, Diagnostics& diagnostics);
    bool CopyByCursor(const Rows& parameters, const Take& take, Diagnostics& diagnostics);

    Connection& fConnection;
    Server& fServer;
    std::unique_ptr<ServerQuery> fQuery;
    std::string fText;
    std::string fWord;  // the first one
    bool fIsChange;
    bool fEndsSavepoint;  // rather than a transaction, if any
    std::vector<Column> fColumns;
    std::shared_ptr<const ServerSource> fSource;  // null when the rows can only be read
};

// A list of what there is on a server.
class ServerList : public Command {
public:
    ServerList(Server& server, const Listing& listing) : fServer(server), fListing(listing) {}

    std::vector<Column> Describe() override { return {}; }
    bool IsChange() const override { return false; }
    bool Run(const Rows&, Outcome&, Diagnostics&) override { return true; }
    std::unique_ptr<Result> Open(const Rows& parameters, const Wish& wish,
                                 std::vector<Column>& columns, Diagnostics& diagnostics) override;

private:
    Server& fServer;
    const Listing fListing;
};

// The values of one row.
std::vector<Value> ValuesOf(const Rows& row);

}  // namespace platform::odbc
