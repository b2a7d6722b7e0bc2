// What a query adds to the time of the database driver, on a table of 100,000 rows.
#include <array>
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <unistd.h>
#include <vector>

#include "sqlext.h"
#include "vodbcdriver.h"
#include "vtransaction.h"

namespace {

constexpr int kRows = 100'000;

// Stops the program at the first failure, in builds without assertions too, so that no time is
// reported for work that wasn't done.
void Check(bool succeeded) {
    if (!succeeded)
        std::abort();
}

// A connection to the table, which is there for the length of the program.
class Company : public VTransaction {
public:
    // Built at the first call, so the table is filled before the loop of the benchmark that asks
    // first, and not within its time.
    static Company& Get() {
        static Company company;
        return company;
    }

private:
    Company() {
        Create("ODBC");
        SetConnectParams(("DATABASE=" + fPath).c_str());
        Check(Connect());
        VQuery query(this);
        Check(query.Execute("create table t (number integer primary key, name varchar(24), "
                            "amount double, day date)"));
        VString fill;
        // Sprintf takes the %d for kRows and turns each %% into one %, which the SQL needs for its
        // own printf and for remainders. Row 1 gets a name of 24 digits ending in 7919, the amount
        // 0.25 and the day 1990-01-02.
        fill.Sprintf(
            "with recursive n(i) as (values (1) union all select i + 1 from n where i < %d) "
            "insert into t select i, printf('%%024d', i * 7919 %% 1000003), i / 4.0, "
            "date('1990-01-01', '+' || (i %% 9000) || ' days') from n",
            kRows);
        Check(query.Execute(fill));
    }
    ~Company() override { std::filesystem::remove(fPath); }

    // Initialized before the constructor's body, which connects to it. The process number keeps
    // runs at the same time apart.
    const std::string fPath =
        std::filesystem::temp_directory_path() / ("bench-vodbc-" + std::to_string(getpid()));
};

constexpr char kAll[] = "select * from t";

// Memory for the rows that are fetched at a time.
class Rows {
public:
    explicit Rows(size_t size)
        : fNumbers(size), fNames(size), fAmounts(size), fDays(size), fLengths(size) {}

    // Calls bind once for each column with what SQLBindCol takes after the statement, so that the
    // driver and VQuery fill the same memory. The columns share fLengths, so a length there can't
    // be assigned to one of them.
    template <class Function>
    void Bind(Function bind) {
        bind(1, SQL_C_SLONG, fNumbers.data(), sizeof(SDWORD), fLengths.data());
        bind(2, SQL_C_CHAR, fNames.data(), sizeof(Name), fLengths.data());
        bind(3, SQL_C_DOUBLE, fAmounts.data(), sizeof(double), fLengths.data());
        bind(4, SQL_C_DATE, fDays.data(), sizeof(DATE_STRUCT), fLengths.data());
    }

private:
    using Name = std::array<char, 25>;
    std::vector<SDWORD> fNumbers;
    // Each name has room for 24 digits and the terminating zero. The array adds no padding, so its
    // size is also the step from one row to the next.
    std::vector<Name> fNames;
    std::vector<double> fAmounts;
    std::vector<DATE_STRUCT> fDays;
    std::vector<SDWORD> fLengths;
};

// The driver alone.
void DriverReadsAll(benchmark::State& state) {
    const auto size = static_cast<UDWORD>(state.range(0));
    Rows memory(size);
    std::vector<UWORD> status(size);
    HSTMT statement;
    SQLAllocStmt(reinterpret_cast<void*>(Company::Get().GetConnectionHandle()), &statement);
    // The kind of cursor and the size of the rowset must be set before the statement is executed.
    SQLSetStmtOption(statement, SQL_CURSOR_TYPE, SQL_CURSOR_KEYSET_DRIVEN);
    SQLSetStmtOption(statement, SQL_ROWSET_SIZE, size);
    // Bindings outlast SQL_CLOSE, so binding once before the loop is enough here.
    memory.Bind([=](auto... arguments) { SQLBindCol(statement, arguments...); });
    for (auto _ : state) {
        SQLExecDirect(statement, VODBCDriver::TextOf(kAll), SQL_NTS);
        UDWORD rows, count = 0;
        // Each call gives up to size rows: with 100 it takes 1000 fetches and one more that finds
        // the end. An error ends the loop as well, and the count then shows it.
        while (SQLExtendedFetch(statement, SQL_FETCH_NEXT, 0, &rows, status.data()) == SQL_SUCCESS)
            count += rows;
        Check(count == kRows);
        // Closes the cursor, without which the statement couldn't be executed again, but keeps the
        // statement and its bindings.
        SQLFreeStmt(statement, SQL_CLOSE);
    }
    SQLFreeStmt(statement, SQL_DROP);
}

// A query that reads into the program's memory as well.
void QueryReadsAll(benchmark::State& state) {
    const auto size = static_cast<int32_t>(state.range(0));
    Rows memory(size);
    VQuery query(&Company::Get());
    query.SetRowsetSize(size);
    query.SetSQL(kAll);
    for (auto _ : state) {
        Check(query.Open());
        // Bound again after each Open, unlike with the driver, so binding is part of the time
        // here.
        memory.Bind([&](auto... arguments) { query.BindColumn(arguments...); });
        int count = 0;
        while (query.MoveNext())
            ++count;
        Check(count == kRows);
        query.Close();
    }
}

// The same with each value taken from the query.
void QueryGivesAllValues(benchmark::State& state) {
    VQuery query(&Company::Get());
    query.SetRowsetSize(static_cast<int32_t>(state.range(0)));
    query.SetSQL(kAll);
    for (auto _ : state) {
        Check(query.Open());
        int count = 0;
        // The first MoveNext after Open leads to the first row, so there are as many successful
        // moves as rows.
        while (query.MoveNext()) {
            for (short column = 1; column <= 4; ++column)
                benchmark::DoNotOptimize(query.GetValue(column).GetData());
            ++count;
        }
        Check(count == kRows);
        query.Close();
    }
}

// The argument is the number of rows fetched at a time: one by one, or by the hundred.
BENCHMARK(DriverReadsAll)->Arg(1)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(QueryReadsAll)->Arg(1)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(QueryGivesAllValues)->Arg(1)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
