#pragma once

#include <memory>
#include <sqlite3.h>

#include "odbc/rows.h"

namespace platform::odbc {

// A compiled statement of the database, which can run again and again.
class Query {
public:
    Query() = default;
    explicit Query(sqlite3_stmt* statement) : fStatement(statement) {}

    explicit operator bool() const { return fStatement != nullptr; }
    sqlite3_stmt* Get() const { return fStatement.get(); }
    int GetColumnCount() const { return sqlite3_column_count(Get()); }

    // Parameters count from 1. Texts and binary data must last until the next binding.
    void Bind(int parameter, const Value& value);
    void Bind(int parameter, int64_t number) { sqlite3_bind_int64(Get(), parameter, number); }
    // A row with the values of the first parameters; those that the statement lacks are skipped.
    void Bind(const Rows& values);

private:
    struct Finalizer {
        void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
    };
    std::unique_ptr<sqlite3_stmt, Finalizer> fStatement;
};

// The texts in the first column of a result.
std::vector<std::string> ReadNames(const Query& query);

// One run of a query. It ends with the scope: a statement that stays in the middle of its rows
// keeps other programs from writing.
class Run {
public:
    explicit Run(const Query& query) : fStatement(query.Get()) {}
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;
    ~Run() { sqlite3_reset(fStatement); }

    // Goes to the next row; false at the end and after an error.
    bool Next() { return (fResult = sqlite3_step(fStatement)) == SQLITE_ROW; }
    bool HasFailed() const { return fResult != SQLITE_ROW && fResult != SQLITE_DONE; }

private:
    sqlite3_stmt* fStatement;
    int fResult = SQLITE_DONE;
};

}  // namespace platform::odbc
