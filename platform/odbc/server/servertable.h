#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "odbc/connection.h"
#include "odbc/keyedtable.h"
#include "odbc/server/servercommand.h"

namespace platform::odbc {

// The rows of a table on a server: their primary keys are kept, and nothing stays open there
// between two calls. The rows that are read have the key and their version behind the program's
// columns.
class ServerTable : public KeyedTable {
public:
    ServerTable(Connection& connection, Server& server, std::shared_ptr<const ServerSource> source,
                const std::vector<Column>& columns, const Rows& parameters,
                const Command::Wish& wish);

    // Collects the keys, unless it is a whole table. Fails where the rows can't be read.
    bool Open(Diagnostics& diagnostics);

    bool Count(uint32_t limit, uint32_t& count, Diagnostics& diagnostics) override;
    void BeginTransaction() override;
    void EndTransaction(bool wasRolledBack) override;

    const std::string& GetName() const override { return fSource->name; }
    size_t GetHiddenColumns() const override { return fSource->hiddenColumns; }
    bool Update(const Shown& shown, const std::vector<Assignment>& values,
                Diagnostics& diagnostics) override;
    bool Delete(const Shown& shown, Diagnostics& diagnostics) override;
    bool Change(const Shown& shown, const SqlText& text, const Rows& parameters,
                Diagnostics& diagnostics) override;
    // What triggers do to others shows when these are read again, as all changes do.
    bool ChangedOneRow() const override { return true; }
    bool Insert(const std::vector<Assignment>& values, Diagnostics& diagnostics) override;

private:
    // The columns of a row that make its key.
    using Places = std::vector<size_t>;
    // A statement that may run often, sometimes with another text.
    struct Repeated {
        std::string sql;
        std::unique_ptr<ServerQuery> query;
        uint32_t runs = 0;
    };

    // Whether its keys are read on as they are wanted, rather than all at once.
    bool IsWhole() const { return fSource->isOrdered && fSource->select.rest.empty(); }
    size_t GetVersion() const { return fColumns.size() + fSource->hiddenColumns - 1; }

    // Texts for statements. Those with markers are for the parameters from a number on.
    std::string ListKeys(const std::string& row) const;
    std::string ReadKeys(const std::string& row) const;
    std::string ListMarkers(size_t first) const;
    std::string CompareKey(const std::string& row, const char* comparison, size_t first) const;
    // Finds several rows.
    std::string CompareKeys(const std::string& row, size_t first, uint32_t count) const;

    // Runs it; null, with a record, after an error.
    ServerQuery* Run(Repeated& statement, const std::string& sql, const std::vector<Value>& values,
                     Diagnostics& diagnostics);
    // The rows after the last one that was seen, perhaps up to a certain one: with all their
    // columns, or only the keys.
    ServerQuery* RunOn(Repeated& statement, const std::string& list, uint32_t most,
                       Diagnostics& diagnostics, const Rows* end = nullptr);

    // Keeps a row's key; false when the row has its place already.
    bool AddKey(const Rows& rows, uint32_t row, const Places& places);
    int64_t StoreKey(const Rows& rows, uint32_t row, const Places& places);
    void AppendKey(uint32_t bookmark, std::vector<Value>& values) const;
    std::string TextOfKey(const Rows& rows, uint32_t row, const Places& places) const;
    std::string TextOfKey(uint32_t bookmark) const;

    bool ReadOn(uint32_t least, uint32_t most, Rows& rows, Diagnostics& diagnostics) override;
    bool ReadAgain(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                   Diagnostics& diagnostics) override;
    bool Find(uint32_t position, uint32_t count, Diagnostics& diagnostics);

    template <class Function>
    bool RunChange(Function function, Diagnostics& diagnostics);
    // Reports what has happened to the row when it isn't.
    bool IsAsShown(const Shown& shown, Diagnostics& diagnostics);
    bool TellWhyNot(const Shown& shown, Diagnostics& diagnostics);
    // The condition for the row, whose values are appended.
    std::string SelectRow(const Shown& shown, std::vector<Value>& values) const;
    Value ValueFor(const Assignment& assignment, std::vector<std::string>& texts) const;
    void TakeReturned(uint32_t bookmark);
    void NoteKey(uint32_t bookmark, const Rows& row, const Places& places);
    bool MoveKey(uint32_t bookmark, const std::vector<Assignment>& values,
                 Diagnostics& diagnostics);

    Connection& fConnection;
    Server& fServer;
    const std::shared_ptr<const ServerSource> fSource;
    const std::vector<Column>& fColumns;
    const Rows fParameters;
    const std::vector<Value> fValues;  // of the parameters
    const std::string fHidden;  // what the select lists for this; reading alone needs no version

    Rows fKeyValues;  // whole numbers are their own keys, others have their place in these
    Rows fLast;       // the last key that was read on to; none at first
    Rows fMarkedLast;
    std::set<std::string> fMoved;  // keys that rows were given, which reading on would find again
    std::set<std::string> fMarkedMoved;

    Places fAlone;  // of a key without other columns
    Repeated fOn, fKeysOn, fOne, fMany, fUpdate;
    Rows fFound;
    std::vector<int64_t> fPlaces;  // in those, of the rows that were looked for; -1 for none
    Rows fReturned;                // by the last update, for whoever reads the row next
    uint32_t fReturnedBookmark = 0;
};

}  // namespace platform::odbc
