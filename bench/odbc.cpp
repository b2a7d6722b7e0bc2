// The database driver beside plain SQLite, on a table of a million rows. Each pair does the same
// work: first SQLite alone, then through ODBC.
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sqlite3.h>
#include <string>
#include <unistd.h>

#include "sqlext.h"

namespace {

constexpr int kRows = 1'000'000;

// Unlike assert, this evaluates its argument in every build, which matters because the measured
// calls themselves stand inside it.
void Check(bool succeeded) {
    if (!succeeded)
        std::abort();
}

// The table, which is made when the first benchmark runs and deleted at the end.
class Table {
public:
    static const std::string& GetPath() {
        // Built at the first call and destroyed when the program exits normally, which is when the
        // file is removed.
        static Table table;
        return table.fPath;
    }

private:
    Table() {
        sqlite3* database;
        Check(sqlite3_open(fPath.c_str(), &database) == SQLITE_OK);
        // The recursive query counts from 1 to 1,000,000 without gaps, so a row's place in key
        // order equals its number. Names are i * 7919 modulo the prime 1000003, padded to 24
        // digits: 1 gives 7919 and 127 gives 5710, so they are distinct but out of order. Amounts
        // are quarters of the number, up to 250,000, and days repeat after 9,000 rows. Without
        // synchronous writes SQLite does not wait for the disk.
        std::string sql = "pragma synchronous = off; create table t (number integer primary key, "
                          "name varchar(24), "
                          "amount double, day date); with recursive n(i) as (values (1) union all "
                          "select i + 1 from "
                          "n where i < " +
                          std::to_string(kRows) +
                          ") insert into t select i, printf('%024d', i * 7919 % 1000003), i / 4.0, "
                          "date('1990-01-01', '+' || (i % 9000) || ' days') from n";
        Check(sqlite3_exec(database, sql.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK);
        sqlite3_close(database);
    }
    ~Table() { std::filesystem::remove(fPath); }

    // Initialized before the constructor's body uses it. The process id keeps runs at the same
    // time from sharing a file.
    const std::string fPath =
        std::filesystem::temp_directory_path() / ("bench-odbc-" + std::to_string(getpid()));
};

// The texts have room for their longest value and the terminating zero: 24 digits + 1, and 10
// characters of a date + 1. Plain::Fetch copies without a limit and depends on this.
struct Row {
    SDWORD number;
    char name[25];
    double amount;
    char day[11];
};

// SQLite as a program calls it that wants the values in its own buffers.
class Plain {
public:
    Plain() {
        // SQLITE_OPEN_NOMUTEX leaves out the connection's lock, so one Plain must not be used by
        // two threads at once.
        Check(sqlite3_open_v2(Table::GetPath().c_str(), &fDatabase,
                              SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr) == SQLITE_OK);
    }
    ~Plain() { sqlite3_close(fDatabase); }

    void Run(const char* sql) {
        Check(sqlite3_exec(fDatabase, sql, nullptr, nullptr, nullptr) == SQLITE_OK);
    }
    // The caller has to finalize the statement before this object goes, since sqlite3_close
    // refuses to close a connection that still has statements.
    sqlite3_stmt* Prepare(const char* sql) {
        sqlite3_stmt* statement;
        Check(sqlite3_prepare_v2(fDatabase, sql, -1, &statement, nullptr) == SQLITE_OK);
        return statement;
    }
    // Expects the four columns in the order of the table. False means the end or an error alike,
    // which is why PlainReadAll checks its count afterwards.
    static bool Fetch(sqlite3_stmt* statement, Row& row) {
        if (sqlite3_step(statement) != SQLITE_ROW)
            return false;
        row.number = sqlite3_column_int(statement, 0);
        // SQLite's text lasts just until the next step or reset of the statement, so it is copied
        // at once.
        std::strcpy(row.name, reinterpret_cast<const char*>(sqlite3_column_text(statement, 1)));
        row.amount = sqlite3_column_double(statement, 2);
        std::strcpy(row.day, reinterpret_cast<const char*>(sqlite3_column_text(statement, 3)));
        return true;
    }

private:
    sqlite3* fDatabase;
};

class Odbc {
public:
    Odbc() {
        // Each handle is allocated from the one before: environment, connection, statement. The
        // connection has to be open before it can give a statement.
        SQLAllocEnv(&fEnvironment);
        SQLAllocConnect(fEnvironment, &connection);
        std::string text = "DATABASE=" + Table::GetPath();
        Check(SQLDriverConnect(connection, nullptr, reinterpret_cast<const UCHAR*>(text.c_str()),
                               SQL_NTS, nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT) == SQL_SUCCESS);
        SQLAllocStmt(connection, &statement);
        // Cursor type and concurrency have to be set before a query is executed. The keyset cursor
        // serves the jumps to a row's number, and comparing values is what permits the updates
        // through SQLSetPos.
        SQLSetStmtOption(statement, SQL_CURSOR_TYPE, SQL_CURSOR_KEYSET_DRIVEN);
        SQLSetStmtOption(statement, SQL_CONCURRENCY, SQL_CONCUR_VALUES);
        // The driver keeps these addresses and writes to them at each fetch, so the object must
        // stay where it is. Closing a cursor leaves the bindings in force, and one set serves
        // every query.
        SQLBindCol(statement, 1, SQL_C_SLONG, &row.number, 0, &lengths[0]);
        SQLBindCol(statement, 2, SQL_C_CHAR, row.name, sizeof row.name, &lengths[1]);
        SQLBindCol(statement, 3, SQL_C_DOUBLE, &row.amount, 0, &lengths[2]);
        SQLBindCol(statement, 4, SQL_C_CHAR, row.day, sizeof row.day, &lengths[3]);
    }
    ~Odbc() {
        // Disconnecting also frees the statement, which therefore has no call of its own here.
        SQLDisconnect(connection);
        SQLFreeConnect(connection);
        SQLFreeEnv(fEnvironment);
    }

    void Open(const char* sql) {
        // Ends the cursor of the query before, without which the statement could not be executed
        // again. With no cursor open it does nothing.
        SQLFreeStmt(statement, SQL_CLOSE);
        Check(SQLExecDirect(statement, reinterpret_cast<const UCHAR*>(sql), SQL_NTS) ==
              SQL_SUCCESS);
    }
    bool Fetch(UWORD direction = SQL_FETCH_NEXT, SDWORD offset = 0) {
        // A rowset has one row by default, so a single status is enough; a larger rowset would
        // need an array here and in the bindings.
        UDWORD rows;
        UWORD status;
        // False at the end of the result, but also for success with a message, such as a truncated
        // text.
        return SQLExtendedFetch(statement, direction, offset, &rows, &status) == SQL_SUCCESS;
    }

    HDBC connection;
    HSTMT statement;
    Row row;
    SDWORD lengths[4];

private:
    HENV fEnvironment;
};

constexpr char kAll[] = "select * from t";
// Amounts are number / 4, so this finds numbers from 800,001 on: 200,000 rows, before which SQLite
// has to pass 800,000 others.
constexpr char kFiltered[] = "select * from t where amount > 200000";
// No index covers the name, so SQLite has to sort all rows before it can give the first one.
constexpr char kSorted[] = "select * from t order by name";

void PlainFirstRow(benchmark::State& state) {
    Plain plain;
    Row row;
    for (auto _ : state) {
        sqlite3_stmt* statement = plain.Prepare(kAll);
        Check(Plain::Fetch(statement, row));
        sqlite3_finalize(statement);
    }
}

// The time in which SQLite itself finds all rows of a result.
void PlainPass(benchmark::State& state, const char* sql) {
    Plain plain;
    for (auto _ : state) {
        sqlite3_stmt* statement = plain.Prepare(sql);
        while (sqlite3_step(statement) == SQLITE_ROW) {
        }
        sqlite3_finalize(statement);
    }
}

void OdbcFirstRow(benchmark::State& state, const char* sql) {
    Odbc odbc;
    for (auto _ : state) {
        odbc.Open(sql);
        Check(odbc.Fetch());
    }
}

BENCHMARK(PlainFirstRow);
BENCHMARK_CAPTURE(OdbcFirstRow, all, kAll);
// For the filtered and the sorted query the plain side walks the entire result, while the ODBC
// side stops after one row; for the whole table above, both stop after one.
BENCHMARK_CAPTURE(PlainPass, filtered, kFiltered)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OdbcFirstRow, filtered, kFiltered)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PlainPass, sorted, kSorted)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OdbcFirstRow, sorted, kSorted)->Unit(benchmark::kMillisecond);

void PlainReadAll(benchmark::State& state) {
    Plain plain;
    Row row;
    for (auto _ : state) {
        sqlite3_stmt* statement = plain.Prepare(kAll);
        int count = 0;
        while (Plain::Fetch(statement, row))
            ++count;
        // Makes sure that the loop ended at the last row and not at an error.
        Check(count == kRows);
        sqlite3_finalize(statement);
    }
}

// Also tells how much memory the process took at most, while it read and then jumped about.
void OdbcReadAll(benchmark::State& state) {
    Odbc odbc;
    // The temporary stream is closed at the end of this statement, so the number has reached the
    // kernel before the reading starts.
    std::ofstream("/proc/self/clear_refs") << 5;  // begins a new count of the most
    for (auto _ : state) {
        odbc.Open(kAll);
        int count = 0;
        while (odbc.Fetch())
            ++count;
        Check(count == kRows);
    }
    // Jumps about the table in steps of 7,919, wrapping at its end: 1 leads to row 7,920, and 127
    // to 5,713 + 1 = 5,714. The + 1 keeps the rows between 1 and 1,000,000.
    for (int i = 1; i < 1000; ++i)
        Check(odbc.Fetch(SQL_FETCH_ABSOLUTE, i * 7919 % kRows + 1));

    std::ifstream status("/proc/self/status");
    std::string word;
    // Goes word by word to the label of the peak memory; the number after it is in kilobytes. If
    // the label is not found, the 0 below stays.
    while (status >> word && word != "VmHWM:") {
    }
    double kilobytes = 0;
    status >> kilobytes;
    state.counters["MB"] = kilobytes / 1024;
}

BENCHMARK(PlainReadAll)->Unit(benchmark::kMillisecond);
BENCHMARK(OdbcReadAll)->Unit(benchmark::kMillisecond);

// The last row that a jump reaches is far from the beginning.
constexpr int kFar = 900'000;

// SQLite has no call that goes to a row by its place, so the yardstick steps over 900,000 keys.
void PlainWalkOverKeys(benchmark::State& state) {
    Plain plain;
    for (auto _ : state) {
        sqlite3_stmt* statement = plain.Prepare("select number from t order by number");
        for (int i = 0; i < kFar; ++i) {
            Check(sqlite3_step(statement) == SQLITE_ROW);
            benchmark::DoNotOptimize(sqlite3_column_int64(statement, 0));
        }
        sqlite3_finalize(statement);
    }
}

void OdbcFirstJump(benchmark::State& state) {
    Odbc odbc;
    for (auto _ : state) {
        odbc.Open(kAll);
        // The number read back proves the jump, as the numbers have no gaps.
        Check(odbc.Fetch(SQL_FETCH_ABSOLUTE, kFar) && odbc.row.number == kFar);
    }
}

void OdbcFurtherJumps(benchmark::State& state) {
    Odbc odbc;
    odbc.Open(kAll);
    // The first, long jump is made before the loop, so that the loop times jumps within the part
    // already passed.
    odbc.Fetch(SQL_FETCH_ABSOLUTE, kFar);
    int row = 0;
    for (auto _ : state) {
        // Stays between 0 and 899,999: the 113th step gives 894,847 and the 114th 902,766 -
        // 900,000 = 2,766. Rows count from 1, hence the + 1 in the next line.
        row = (row + 7919) % kFar;
        Check(odbc.Fetch(SQL_FETCH_ABSOLUTE, row + 1) && odbc.row.number == row + 1);
    }
}

BENCHMARK(PlainWalkOverKeys)->Unit(benchmark::kMillisecond);
BENCHMARK(OdbcFirstJump)->Unit(benchmark::kMillisecond);
BENCHMARK(OdbcFurtherJumps);

constexpr int kChanged = 10'000;

void PlainUpdate(benchmark::State& state) {
    Plain plain;
    Row row;
    for (auto _ : state) {
        // Takes the write lock at once. The rollback at the end gives every pass, and the
        // benchmarks after it, the same table.
        plain.Run("begin immediate");
        sqlite3_stmt* select = plain.Prepare("select * from t where number = ?");
        sqlite3_stmt* update = plain.Prepare("update t set amount = ? where number = ?");
        for (int i = 1; i <= kChanged; ++i) {
            sqlite3_bind_int(select, 1, i);
            Check(Plain::Fetch(select, row));
            // A statement that has been stepped must be reset before new values can be bound to
            // it.
            sqlite3_reset(select);
            sqlite3_bind_double(update, 1, row.amount + 1);
            sqlite3_bind_int(update, 2, i);
            Check(sqlite3_step(update) == SQLITE_DONE);
            sqlite3_reset(update);
        }
        sqlite3_finalize(select);
        sqlite3_finalize(update);
        plain.Run("rollback");
    }
}

void OdbcUpdate(benchmark::State& state) {
    Odbc odbc;
    // Otherwise each update would be committed by itself, and the rollback below would have
    // nothing to undo.
    SQLSetConnectOption(odbc.connection, SQL_AUTOCOMMIT, 0);
    for (auto _ : state) {
        odbc.Open(kAll);
        for (int i = 1; i <= kChanged; ++i) {
            Check(odbc.Fetch());
            odbc.row.amount += 1;
            // SQL_IGNORE leaves a column out of the update, so just the amount, with lengths[2],
            // is written. It is set for each row because a fetch fills in the lengths again.
            odbc.lengths[0] = odbc.lengths[1] = odbc.lengths[3] = SQL_IGNORE;
            // Row 1 of the rowset is the row just fetched.
            Check(SQLSetPos(odbc.statement, 1, SQL_UPDATE, SQL_LOCK_NO_CHANGE) == SQL_SUCCESS);
        }
        SQLTransact(nullptr, odbc.connection, SQL_ROLLBACK);
    }
}

BENCHMARK(PlainUpdate)->Unit(benchmark::kMillisecond);
BENCHMARK(OdbcUpdate)->Unit(benchmark::kMillisecond);

}  // namespace
