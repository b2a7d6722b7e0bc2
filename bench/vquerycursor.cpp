// What a cursor for the controls of others adds to the time of its query: pages of 40 rows, found
// by their bookmarks in the middle of a million.
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <unistd.h>
#include <vector>

#include "databind.h"
#include "oleobject.h"
#include "vquery.h"
#include "vquerycursor.h"
#include "vtransaction.h"

namespace {

constexpr int kRows = 1'000'000;
constexpr int kPageRows = 40;
constexpr short kColumns = 3;

void Check(bool succeeded) {
    if (!succeeded)
        std::abort();
}

// The table, which is there for the length of the program, and a query that shows it.
class Orders {
public:
    static Orders& Get() {
        static Orders orders;
        return orders;
    }

    VQuery& GetQuery() { return *fQuery; }
    ICursorMove& GetCursor() { return *fCursor.Get(); }
    // Another page each time.
    uint32_t GetBookmark() { return kRows / 2 + kPageRows * (++fPages % 500); }

private:
    Orders() {
        fCompany.Create("ODBC");
        fCompany.SetConnectParams(("DATABASE=" + fPath).c_str());
        Check(fCompany.Connect());
        fQuery = std::make_unique<VQuery>(&fCompany);
        Check(fQuery->Execute("create table t (number integer primary key, name varchar(24), "
                              "amount double)"));
        // The limit stands in the text as a number and must change together with kRows. Row i has
        // the number i, on which the check in CursorFetchesPages relies.
        Check(fQuery->Execute("with recursive n(i) as (values (1) union all select i + 1 from n "
                              "where i < 1000000) insert into t select i, printf('%024d', "
                              "i * 7919 % 1000003), i / 4.0 from n"));
        // The second one has a place of its own, as grids use it.
        for (auto& cursor : {fFirst.Receive(), fSecond.Receive()})
            *cursor = VCreateQueryICursor(fQuery.get());
        fCursor = platform::Held<ICursorMove>::From(fSecond.Get());
        fQuery->SetRowsetSize(100);
        fQuery->SetSQL("select * from t");
        // Rows have bookmarks from the moment that somebody has been there.
        Check(fQuery->Open() && fQuery->MoveLast() && fQuery->MoveFirst());
    }
    ~Orders() { std::filesystem::remove(fPath); }

    const std::string fPath =
        std::filesystem::temp_directory_path() / ("bench-cursor-" + std::to_string(getpid()));
    // Members are destroyed from the last to the first: the cursors before the query that they
    // were made from, and the query before its transaction.
    VTransaction fCompany;
    std::unique_ptr<VQuery> fQuery;
    platform::Held<IUnknown> fFirst, fSecond;
    platform::Held<ICursorMove> fCursor;
    int fPages = 0;
};

// The second number in statm is that of the resident pages: 25,000 pages of 4096 bytes give 102.4.
// If it can't be read, the result is 0.
double GetMegabytes() {
    long pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return double(resident) * sysconf(_SC_PAGESIZE) / 1e6;
}

void QueryReadsPages(benchmark::State& state) {
    Orders& orders = Orders::Get();
    VQuery& query = orders.GetQuery();
    for (auto _ : state) {
        // The bookmark leads to the first row of the page. BeginReading is paired with the
        // EndReading after the last row.
        Check(query.BeginReading() && query.MoveBookmark(orders.GetBookmark(), false, false));
        for (int row = 1; row <= kPageRows; ++row) {
            for (short column = 1; column <= kColumns; ++column)
                benchmark::DoNotOptimize(query.GetValue(column).GetData());
            // Forty rows need 39 moves; one more would lead to a row that nobody reads.
            if (row < kPageRows)
                query.MoveNext(false, false);
        }
        query.EndReading();
    }
}

void CursorFetchesPages(benchmark::State& state) {
    // The cursor writes rows of this form straight into the page. The 28 bytes hold 24 digits, the
    // zero and three to spare, so that amount falls on offset 32 without padding and a row takes
    // 40 bytes.
    struct Row {
        int number;
        char name[28];
        double amount;
    };
    Orders& orders = Orders::Get();
    ICursorMove& cursor = orders.GetCursor();
    const GUID columns{0x88C8D399, 0x863C, 0x101B, {0xAC, 0x3B, 0, 0xAA, 0, 0x44, 0x77, 0x3D}};
    // Describes where in a Row a column goes. The size is 0 for the numbers, whose type determines
    // it, and is given for the text; DB_NOVALUE asks for neither a length nor a status.
    auto bind = [&](LONG column, ULONG place, ULONG size, DWORD type) {
        return DBCOLUMNBINDING{
            {columns, DBCOLKIND_GUID_NUMBER, column}, place, size, DB_NOVALUE, DB_NOVALUE, 0, type};
    };
    DBCOLUMNBINDING bindings[]{bind(1, offsetof(Row, number), 0, VT_I4),
                               bind(2, offsetof(Row, name), sizeof Row::name, DBTYPE_CHARS),
                               bind(3, offsetof(Row, amount), 0, VT_R8)};
    // Done once, as the bindings hold for each later Move. The size of Row is the distance between
    // rows in the page.
    Check(cursor.SetBindings(kColumns, bindings, sizeof(Row), 0) == S_OK);
    std::vector<Row> page(kPageRows);
    // Taken after the page is allocated, so the difference shows what the process grows by during
    // the fetching.
    const double before = GetMegabytes();
    for (auto _ : state) {
        // The bookmark is passed as 8 bytes, the row's number being the second word. With an
        // offset of zero the page begins at that very row.
        const uint32_t bookmark[]{0xFE, orders.GetBookmark()};
        DBFETCHROWS fetch{};
        fetch.cRowsRequested = kPageRows;
        fetch.pData = page.data();
        Check(cursor.Move(sizeof bookmark, const_cast<uint32_t*>(bookmark), {}, &fetch) == S_OK);
        Check(page[0].number == int(bookmark[1]));
    }
    state.counters["MB more"] = GetMegabytes() - before;
}

BENCHMARK(QueryReadsPages)->Unit(benchmark::kMicrosecond);
BENCHMARK(CursorFetchesPages)->Unit(benchmark::kMicrosecond);

}  // namespace
