#include <random>

#include "vdatatarget.h"
#include "vodbc.h"
#include "vodbcquery.h"
#include "vodbctransaction.h"

namespace {

// --- Moving ---

// A query with a rowset of some size, whose rows are known by their first column.
class VODBCMoveTest : public VODBCTest, public testing::WithParamInterface<int> {
protected:
    VODBCMoveTest() {
        outsider.Run("create table t (id integer primary key, name varchar(20));"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 25)"
                     "insert into t select i * 3, 'row ' || i from n");
        for (int i = 1; i <= 25; ++i)
            rows.push_back(i * 3);
        transaction.SetAutoCommit(false);  // which is faster
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        query.SetRowsetSize(GetParam());
        query.SetSQL("select * from t");
        EXPECT_TRUE(query.Open());
    }

    VQuery query{&transaction};
    std::vector<int> rows;
};

TEST_P(VODBCMoveTest, MovesReachTheSameRowsWithAddsAndDeletesBetween) {
    MoveAddAndDelete(query, rows, GetParam(), 3000);
}

TEST_P(VODBCMoveTest, CountsFromTheEndUntilTheLastRowIsKnown) {
    auto place = [&] {
        return std::to_string(query.GetCurrentRow()) + " of " + std::to_string(query.GetRowCount());
    };
    EXPECT_EQ(place(), "0 of -1");
    EXPECT_TRUE(query.MoveLast());
    EXPECT_EQ(place(), "-1 of -1");
    EXPECT_TRUE(query.Move(-24, true, VDSMoveType::Relative, true));
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 3);
    EXPECT_FALSE(query.MovePrevious());
    EXPECT_EQ(query.GetRowCount(true), 25);
    EXPECT_TRUE(query.Move(-3, true, VDSMoveType::Absolute, true));
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 69);
    EXPECT_EQ(place(), "23 of 25");
    EXPECT_TRUE(query.MoveLast());
    EXPECT_FALSE(query.MoveNext());
    EXPECT_EQ(place(), "26 of 25");
    query.Close();
    EXPECT_EQ(place(), "0 of -1");
}

TEST_P(VODBCMoveTest, GoesBackToSavedPlaces) {
    query.Close();
    EXPECT_TRUE(query.SetUseBookmarks(true));
    query.Open();
    query.Move(8, true, VDSMoveType::Absolute, true);
    const uint32_t bookmark = query.GetBookmark();
    query.Close();
    query.Open();
    EXPECT_TRUE(query.MoveBookmark(bookmark));  // nothing else has been read
    void *eighth, *outside, *closed;
    EXPECT_TRUE(query.SaveState(eighth));
    query.MoveLast();
    query.MoveNext();
    EXPECT_TRUE(query.SaveState(outside));
    EXPECT_TRUE(query.MoveBookmark(bookmark));
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 24);
    query.MoveFirst();
    query.Delete();
    query.Move(8, true, VDSMoveType::Absolute, true);
    EXPECT_TRUE(query.RestoreState(eighth, true));
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 24);
    EXPECT_EQ(query.GetCurrentRow(), 7);
    EXPECT_FALSE(query.RestoreState(eighth, true));
    EXPECT_TRUE(query.RestoreState(outside, true));
    EXPECT_TRUE(query.GetEOF());
    EXPECT_TRUE(query.MovePrevious());
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 75);
    EXPECT_TRUE(query.MoveBookmark(query.GetBookmark()));
    EXPECT_EQ(query.GetCurrentRow(), 24);
    EXPECT_FALSE(query.MoveNext());
    EXPECT_EQ(query.GetRowCount(), 24);

    // Somebody has deleted it, and what is done there isn't meant for the next one.
    EXPECT_TRUE(query.MoveBookmark(bookmark));
    EXPECT_TRUE(query.SaveState(eighth));
    query.MoveFirst();
    EXPECT_TRUE(VQuery(&transaction).Execute("delete from t where id = 24"));
    EXPECT_FALSE(query.RestoreState(eighth, true));
    EXPECT_FALSE(query.SetValue(2, "typed"));
    EXPECT_TRUE(query.Delete());
    query.MoveFirst();
    EXPECT_EQ(query.GetRowCount(true), 24);
    query.Close();
    EXPECT_TRUE(query.SaveState(closed));
    EXPECT_EQ(closed, nullptr);
}

TEST_P(VODBCMoveTest, KeepsItsPlaceInARollback) {
    query.SetAutoRefresh(false);
    query.MoveLast();
    for (int row : {3, 8, 15}) {
        EXPECT_TRUE(query.Move(row, true, VDSMoveType::Absolute, true));
        EXPECT_TRUE(query.Delete());
    }
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 18 * 3);
    EXPECT_TRUE(transaction.Rollback());
    EXPECT_TRUE(query.MoveNext());
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 19 * 3);
    EXPECT_EQ(query.GetCurrentRow(), 19);
    EXPECT_TRUE(query.MoveLast());
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 75);
}

// A connection whose driver can't fetch rows by their number.
class CountingConnection : public VODBCTransaction {
public:
    explicit CountingConnection(const VTransaction& other) : VODBCTransaction(nullptr) {
        EXPECT_TRUE(Create(other.GetEnvironmentHandle(), other.GetConnectionHandle()));
        EXPECT_TRUE(Connect(nullptr, false));
    }
    ~CountingConnection() override { Disconnect(false); }
    uint32_t GetFetchDirection() const override {
        return VODBCTransaction::GetFetchDirection() & ~0x10U;
    }
};

TEST_P(VODBCMoveTest, FindsNumberedRowsWithoutTheDriver) {
    CountingConnection connection(transaction);
    VODBCQuery counting(nullptr);
    ASSERT_TRUE(counting.SetTransactionObject(&connection));
    counting.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    counting.SetRowsetSize(GetParam());
    counting.SetSQL("select * from t");
    ASSERT_TRUE(counting.Open(true, false)) << TellErrors(counting);
    for (int row : {20, 2, -1, 25, -25, 1, -3, 26, 12, 0, 9, -26, 24}) {
        SCOPED_TRACE(row);
        const bool isFound = row != 0 && std::abs(row) <= 25;
        EXPECT_EQ(counting.Move(row, true, VDSMoveType::Absolute, true), isFound);
        if (isFound) {
            EXPECT_EQ(counting.GetValue(1, VDataType::Default).GetSLONG(),
                      rows[row < 0 ? 25 + row : row - 1]);
        }
    }
}

TEST_P(VODBCMoveTest, FetchesByRowsets) {
    const int size = GetParam();
    for (int first = 1; first <= 25; first += size) {
        EXPECT_TRUE(query.FetchNext());
        EXPECT_EQ(query.GetCurrentRow(), first);
        EXPECT_EQ(query.GetFetchedRows(), std::min(size, 26 - first));
        EXPECT_EQ(query.GetValue(1).GetSLONG(), first * 3);
    }
    EXPECT_FALSE(query.FetchNext());
    EXPECT_TRUE(query.FetchPrevious());
    EXPECT_EQ(query.GetFetchedRows(), size);
    EXPECT_EQ(query.GetValue(1).GetSLONG(), (26 - size) * 3);
    EXPECT_TRUE(query.FetchRelative(size - 3));
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 23 * 3);
    EXPECT_TRUE(query.FetchFirst());
    EXPECT_FALSE(query.FetchPrevious());
    EXPECT_TRUE(query.GetBOF());
    EXPECT_TRUE(query.FetchLast());
    EXPECT_EQ(query.GetFetchedRows(), size);
}

TEST_P(VODBCMoveTest, OnlyMovesForwardWithAForwardOnlyCursor) {
    query.Close();
    EXPECT_TRUE(query.SetCursorType(VQueryCursorType::ForwardOnly));
    query.Open();
    EXPECT_FALSE(query.MoveFirst());
    std::string rows;
    while (query.MoveNext()) {
        if (query.GetValue(1).GetSLONG() % 2)
            EXPECT_TRUE(query.Delete()) << TellErrors(query);
        else
            rows += TextOf(query.GetValue(1)) + " ";
    }
    EXPECT_EQ(rows, "6 12 18 24 30 36 42 48 54 60 66 72 ");
    EXPECT_FALSE(query.MovePrevious());
    transaction.Commit();
    EXPECT_EQ(outsider.Run("select id from t") + " ", rows);
}

INSTANTIATE_TEST_SUITE_P(RowsetSizes, VODBCMoveTest, testing::Values(1, 7, 10));

// --- Changing rows ---

class VODBCEditTest : public VODBCTest {
protected:
    VODBCEditTest() {
        outsider.Run("create table customer (id integer primary key, name varchar(10) not null, "
                     "\"born on\" date, memo text, picture blob);"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 9)"
                     "insert into customer select i, 'name ' || i, '1990-01-0' || i, null, null "
                     "from n");
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        query.SetRowsetSize(7);
    }

    void OpenAtFifth() {
        query.SetSQL("select * from customer where id > 0 order by id");
        EXPECT_TRUE(query.Open()) << TellErrors(query);
        EXPECT_TRUE(query.Move(5, true, VDSMoveType::Absolute, true));
        EXPECT_TRUE(query.MoveFirst());
        EXPECT_TRUE(query.Move(4, true, VDSMoveType::Relative, true));
        EXPECT_EQ(query.GetCurrentOffset(), 4);
    }
    // What the table has in other rows than these.
    std::string Others() {
        return outsider.Run("select group_concat(id || name || \"born on\") from customer "
                            "where id not in (5, 100)");
    }

    VQuery query{&transaction};
};

struct Policy {
    VQueryUpdatePolicy policy;
    bool refreshes;
};

class VODBCPolicyTest : public VODBCEditTest, public testing::WithParamInterface<Policy> {};

TEST_P(VODBCPolicyTest, WritesExactlyTheCurrentRow) {
    ASSERT_TRUE(query.SetUpdatePolicy(GetParam().policy));
    query.SetAutoRefresh(GetParam().refreshes);
    OpenAtFifth();
    const std::string others = Others();
    EXPECT_TRUE(query.SetValue(2, "O'Hara?"));
    EXPECT_TRUE(query.SetValue(3, ""));
    EXPECT_TRUE(query.SetValue(5, VBuffer(0)));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select name, \"born on\", typeof(picture) from customer where id = 5"),
              "O'Hara?|null|blob");
    EXPECT_EQ(TextOf(query.GetValue(2)), "O'Hara?");
    EXPECT_EQ(query.GetCurrentRow(), 5);
    EXPECT_EQ(Others(), others);

    EXPECT_TRUE(query.Add());
    EXPECT_TRUE(query.SetValue(1, 100));
    EXPECT_TRUE(query.SetValue(2, "new"));
    EXPECT_TRUE(query.SetValue(3, "2001-02-03"));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select * from customer where id = 100"),
              "100|new|2001-02-03|null|null");
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 5);
    EXPECT_EQ(Others(), others);
    EXPECT_TRUE(query.MoveLast());
    EXPECT_EQ(TextOf(query.GetValue(2)), "new");
    EXPECT_TRUE(query.Move(5, true, VDSMoveType::Absolute, true));

    EXPECT_TRUE(query.Delete()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select group_concat(id) from customer"), "1,2,3,4,6,7,8,9,100");
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 6);
    EXPECT_EQ(query.GetCurrentRow(), 5);
    EXPECT_EQ(Others(), others);
}

TEST_P(VODBCPolicyTest, WritesToTheTableThatIsShown) {
    ASSERT_TRUE(query.SetUpdatePolicy(GetParam().policy));
    outsider.Run("create table other (id integer primary key, name text);"
                 "insert into other values (1, 'one'), (2, 'two')");
    query.SetSQL("select * from customer");
    VQuery(&transaction).Execute("attach ':memory:' as more");
    VQuery(&transaction).Execute("create table more.other as select * from other");
    for (const char* sql : {"select * from other -- not from customer",
                            "select id, name, ' from customer ' from more.other"}) {
        ASSERT_TRUE(query.Execute(sql)) << TellErrors(query);
        EXPECT_TRUE(query.MoveFirst());
        EXPECT_TRUE(query.SetValue(2, "changed"));
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_TRUE(query.Add());
        EXPECT_TRUE(query.SetValue(2, "new"));
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_TRUE(query.Move(2, true, VDSMoveType::Absolute, true));
        EXPECT_TRUE(query.Delete()) << TellErrors(query);
        std::string names;
        for (bool isRow = query.MoveFirst(); isRow; isRow = query.MoveNext())
            names += TextOf(query.GetValue(2)) + " ";
        EXPECT_EQ(names, "changed new ");
        EXPECT_EQ(outsider.Run("select group_concat(name) from other"), "changed,new");
    }
    EXPECT_EQ(outsider.Run("select count(*) from customer"), "9");
}

INSTANTIATE_TEST_SUITE_P(Policies, VODBCPolicyTest,
                         testing::Values(Policy{VQueryUpdatePolicy::Automatic, true},
                                         Policy{VQueryUpdatePolicy::Cursor, false},
                                         Policy{VQueryUpdatePolicy::Statement, true},
                                         Policy{VQueryUpdatePolicy::Statement, false}));

TEST_F(VODBCEditTest, LeavesNoTraceOfACancelledEdit) {
    for (bool refreshes : {true, false}) {
        query.SetAutoRefresh(refreshes);
        OpenAtFifth();
        EXPECT_TRUE(query.SetValue(2, "typed"));
        EXPECT_EQ(TextOf(query.GetValue(2)), "typed");
        EXPECT_TRUE(query.CancelUpdate());
        EXPECT_EQ(TextOf(query.GetValue(2)), "name 5");
        EXPECT_EQ(query.GetEditMode(), VDSEditMode::None);
        EXPECT_TRUE(query.Add(true));
        EXPECT_EQ(TextOf(query.GetValue(2)), "name 5");
        EXPECT_TRUE(query.SetValue(2, "typed"));
        EXPECT_TRUE(query.CancelUpdate());
        EXPECT_TRUE(query.MoveNext());
        EXPECT_TRUE(query.MovePrevious());
        EXPECT_EQ(TextOf(query.GetValue(2)), "name 5");
        EXPECT_TRUE(query.SetValue(2, "sixth"));
        EXPECT_TRUE(query.MoveNext());
        EXPECT_EQ(outsider.Run("select group_concat(id) from customer where name = 'sixth'"), "5");
        outsider.Run("update customer set name = 'name 5' where id = 5");
    }
}

TEST_F(VODBCEditTest, KeepsWhatTheDatabaseRefusesAndTellsWhy) {
    const struct {
        short column;
        VDataValue value;
        const char* before;  // what makes the database refuse it
        const char* why;
        const char* after;
    } cases[] = {
        {1, 6, "", "23000 [Vantrel][ODBC] UNIQUE constraint failed: customer.id\n", ""},
        {2, {}, "", "23000 [Vantrel][ODBC] NOT NULL constraint failed: customer.name\n", ""},
        {1, "many", "", "22005 [Vantrel][ODBC] \"many\" is not a number.\n", ""},
        {2, "new", "pragma query_only = on",
         "42000 [Vantrel][ODBC] attempt to write a readonly database\n", "pragma query_only = off"},
        {4, std::string(50'000, 'x').c_str(), "pragma max_page_count = 3",
         "S1000 [Vantrel][ODBC] database or disk is full\n", "pragma max_page_count = 1000"},
    };
    VQuery setting(&transaction);
    for (auto policy : {VQueryUpdatePolicy::Cursor, VQueryUpdatePolicy::Statement})
        for (auto& c : cases) {
            SCOPED_TRACE(c.why);
            query.SetUpdatePolicy(policy);
            OpenAtFifth();
            setting.Execute(c.before);
            EXPECT_TRUE(query.SetValue(3, "2000-01-01"));
            EXPECT_TRUE(query.SetValue(c.column, c.value));
            EXPECT_FALSE(query.Update());
            EXPECT_EQ(TellErrors(query), c.why);
            EXPECT_FALSE(query.MoveNext());
            EXPECT_EQ(query.GetEditMode(), VDSEditMode::Editing);
            EXPECT_EQ(TextOf(query.GetValue(3)), "2000-01-01");
            EXPECT_EQ(outsider.Run("select name, \"born on\" from customer where id = 5"),
                      "name 5|1990-01-05");
            setting.Execute(c.after);
            EXPECT_TRUE(query.SetValue(c.column, c.column == 1 ? "5" : "better"));
            EXPECT_TRUE(query.Update()) << TellErrors(query);
            EXPECT_EQ(outsider.Run("select \"born on\" from customer where id = 5"), "2000-01-01");
            outsider.Run("update customer set name = 'name 5', \"born on\" = '1990-01-05' "
                         "where id = 5");
        }
}

TEST_F(VODBCEditTest, ReportsThatSomebodyElseHasChangedTheRow) {
    const char* reason = "01001 [Vantrel][ODBC] Somebody else has changed the row.\n";
    OpenAtFifth();
    outsider.Run("update customer set name = 'theirs' where id = 5");
    EXPECT_EQ(query.GetRowCount(true), 9);
    EXPECT_FALSE(query.Delete());
    EXPECT_EQ(TextOf(query.GetValue(2)), "name 5");
    EXPECT_EQ(TellErrors(query), reason);
    query.SetValue(2, "mine");
    EXPECT_FALSE(query.Update());
    EXPECT_EQ(query.GetRowCount(true), 9);
    EXPECT_EQ(TellErrors(query), reason);
    EXPECT_TRUE(query.CancelUpdate());
    EXPECT_EQ(TextOf(query.GetValue(2)), "theirs");
    EXPECT_TRUE(query.SetValue(2, "mine"));
    EXPECT_TRUE(query.Update());
    EXPECT_EQ(outsider.Run("select name from customer where id = 5"), "mine");
}

// What the database computes itself is none of the copied values.
TEST_F(VODBCEditTest, CopiesARow) {
    outsider.Run("create table amounts (id integer primary key, net integer, "
                 "                      gross integer generated always as (net * 2));"
                 "insert into amounts values (1, 10)");
    query.SetSQL("select * from amounts");
    ASSERT_TRUE(query.Open());
    query.MoveFirst();
    EXPECT_TRUE(query.GetColumn("gross").GetReadOnly());
    EXPECT_TRUE(query.Add(true));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select * from amounts"), "1|10|20 2|10|20");
}

TEST_F(VODBCEditTest, DeletesInALoop) {
    query.SetSQL("select * from customer");
    for (const char* kept : {"3,4,8", "1,9", ""})
        for (bool refreshes : {true, false}) {
            query.SetAutoRefresh(refreshes);
            transaction.SetAutoCommit(false);
            query.Open();
            bool isRow = query.MoveFirst();
            while (isRow)
                isRow = std::string(kept).find(TextOf(query.GetValue(1))) == std::string::npos
                            ? query.Delete() && !query.GetEmpty()
                            : query.MoveNext();
            std::string ids;
            for (isRow = query.MoveFirst(); isRow; isRow = query.MoveNext())
                ids += (ids.empty() ? "" : ",") + TextOf(query.GetValue(1));
            EXPECT_EQ(ids, kept);
            transaction.Rollback();
        }
}

TEST_F(VODBCEditTest, StoresNumbersWithAllTheirDigits) {
    outsider.Run(
        "create table n (d decimal(12,8), n numeric, b bigint); insert into n values (0, 0, 0)");
    for (auto policy : {VQueryUpdatePolicy::Cursor, VQueryUpdatePolicy::Statement}) {
        query.SetUpdatePolicy(policy);
        query.SetSQL("select * from n");
        query.Open();
        query.MoveFirst();
        auto write = [&](VDataValue d, VDataValue n, VDataValue b) {
            query.SetValue(1, d);
            query.SetValue(2, n);
            query.SetValue(3, b);
            EXPECT_TRUE(query.Update()) << TellErrors(query);
            return outsider.Run("select * from n");
        };
        EXPECT_EQ(write(0.12345678, 1e-9, 9000000000000000001),
                  "0.12345678|1.0e-09|9000000000000000001");
        EXPECT_EQ(static_cast<long>(query.GetValue(3)), 9000000000000000001);
        EXPECT_EQ(write("", "", ""), "null|null|null");
        const char* amounts[][2] = {{"1234567890123.45", "1234567890123.45000000"},
                                    {"9007199254740993", "9007199254740993.00000000"},
                                    {"0.00001", "0.00001000"},
                                    {"0.123456789", "0.123456789"},
                                    {"0.00000000012", "0.00000000012"}};
        for (const auto& [typed, shown] : amounts) {
            write(typed, "", "");
            EXPECT_EQ(query.GetValue(1).GetCHAR(), shown);
        }
    }
}

TEST_F(VODBCEditTest, BringsLongValuesWholeAtEveryMaximumLength) {
    std::string text, bytes;
    for (int i = 0; i < 100'000; ++i) {
        text += static_cast<char>('a' + i * 7 % 26);
        bytes += static_cast<char>(i * 7);
    }
    const VBuffer picture(bytes.size(), bytes.data());
    for (uint32_t length : {0, 1, 40, 30'000, 32'765}) {
        EXPECT_TRUE(query.SetMaxLength(length));
        OpenAtFifth();
        EXPECT_TRUE(query.SetValue(4, text.c_str()));
        EXPECT_TRUE(query.SetValue(5, picture));
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(outsider.Run("select memo from customer where id = 5"), text) << length;
        EXPECT_EQ(query.GetValue(4).GetCHAR(), text.c_str()) << length;
        EXPECT_EQ(query.GetValue(5).GetBINARY(), picture) << length;
        outsider.Run("update customer set memo = null, picture = null");
    }
}

// --- Searching ---

class VODBCSearchTest : public VODBCTest {
protected:
    VODBCSearchTest() {
        outsider.Run("create table dept (id integer primary key, city varchar(20));"
                     "create table emp (id integer primary key, ename varchar(20), \"pay.max\" "
                     "double, dept integer);"
                     "insert into dept values (1, 'Lund'), (2, 'Oslo'), (3, 'Lund');"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 30)"
                     "insert into emp select i, 'name' || i % 10, i * 100, i % 3 + 1 from n");
    }

    std::string Read() {
        std::string rows;
        for (bool isRow = query.MoveFirst(); isRow; isRow = query.MoveNext())
            rows += TextOf(query.GetValue(1)) + " ";
        return rows;
    }
    // What somebody else finds who asks for it all in one statement.
    std::string Ask(const std::string& sql) {
        const std::string rows = outsider.Run(sql);
        return rows.empty() ? rows : rows + " ";
    }

    VQuery query{&transaction};
};

TEST_F(VODBCSearchTest, FindsRowsOfTheStatementOnly) {
    const struct {
        const char* sql;
        const char* searched;  // with the parameters' values, and the new condition in its place
    } cases[] = {
        {"select id from emp", "select id from emp where ename = 'name4'"},
        {"select id from emp where dept = ? or dept = ?",
         "select id from emp where (dept = 1 or dept = 2) and ename = 'name4'"},
        {"select e.id from emp e join dept d on e.dept = d.id and d.id <> ? where d.city = 'Lund'",
         "select e.id from emp e join dept d on e.dept = d.id and d.id <> 1 where d.city = 'Lund' "
         "and ename = 'name4'"},
        {"select dept, count(*) from emp where dept <> ? group by dept having count(*) > ? "
         "order by dept",
         "select dept from emp where dept <> 1 and ename = 'name4' group by dept having count(*) > "
         "2 order by dept"},
        {"select id from emp where dept in (select id from dept where id > ?) and '?' <> ?",
         "select id from emp where dept in (select id from dept where id > 1) and ename = 'name4'"},
        {"select e.id from emp e join dept d on e.dept = d.id and d.id <> ?, "
         "(select id from dept where id = ?) f",
         "select id from emp where dept <> 1 and ename = 'name4'"},
    };
    for (auto& c : cases) {
        query.SetSQL(c.sql);
        query.SetParameter(1, 1);
        query.SetParameter(2, 2);
        ASSERT_TRUE(query.Open()) << c.sql << TellErrors(query);
        const std::string all = Read();
        EXPECT_TRUE(query.Search("ename", "name4")) << TellErrors(query);
        EXPECT_EQ(Read(), Ask(c.searched)) << c.sql;
        EXPECT_TRUE(query.Open());
        EXPECT_EQ(Read(), all) << c.sql;
        query.UnbindParameter(-1);
    }
}

TEST_F(VODBCSearchTest, JoinsConditionsAmongThemselves) {
    query.SetSQL("select * from emp where dept = 2");
    ASSERT_TRUE(query.Open());
    EXPECT_TRUE(query.ResetSearch());
    EXPECT_TRUE(
        query.AddSearchParameter("emp.ename", "name4", VStmtCondition::Or, VStmtCompare::Like));
    EXPECT_TRUE(query.AddSearchParameter(3, 2000, VStmtCondition::Or, VStmtCompare::Greater));
    EXPECT_TRUE(query.AddSearchParameter("ID", 29, VStmtCondition::And, VStmtCompare::NotEqual));
    EXPECT_FALSE(query.AddSearchParameter("", 1));
    EXPECT_TRUE(query.Search()) << TellErrors(query);
    EXPECT_EQ(Read(), Ask("select id from emp where dept = 2 and (ename = 'name4' or "
                          "\"pay.max\" > 2000 and id <> 29)"));
    EXPECT_TRUE(query.DeleteSearchParameters());
    EXPECT_FALSE(query.Search("name\" = 'x' or \"1", "name4"));
    EXPECT_FALSE(query.GetOpened());
    query.SetSQL("select id from emp where id < 3 union select id from dept where id < 3");
    EXPECT_TRUE(query.Open());
    EXPECT_FALSE(query.Search("id", 1));
    EXPECT_EQ(TellErrors(query),
              " Only a plain select can be searched, without a union or a limit: "
              "Expecting end-of-string\n");
    EXPECT_EQ(Read(), "1 2 ");
}

TEST_F(VODBCSearchTest, FindsColumnsByNumberAndRowsWithoutValues) {
    outsider.Run("create view staff as select id as number, ename from emp where id < 9;"
                 "update emp set ename = null where id = 7");
    const struct {
        const char* sql;
        short column;
        VDataValue value;
        const char* ids;
    } cases[] = {
        {"select e.id, d.id, city from emp e, dept d where e.dept = d.id and e.id < 7", 2, 1,
         "3 6 "},
        {"select * from emp e join dept d on e.dept = d.id where e.id < 7", 5, 1, "3 6 "},
        {"select * from emp e join emp f on e.id = f.id + 1", 1, 2, "none"},
        {"select id as nr, 2 * id from emp", 2, 12, "6 "},
        {"select number, ename from staff", 1, 4, "4 "},
        {"select * from staff", 2, {}, "7 "},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.sql);
        query.SetSQL(c.sql);
        ASSERT_TRUE(query.Open()) << TellErrors(query);
        const bool isFound =
            query.Search(c.column, c.value, VStmtCondition::And, VStmtCompare::Equal);
        EXPECT_EQ(isFound ? Read() : "none", c.ids) << TellErrors(query);
    }
    query.SetSQL("select id from emp where id < 9");
    EXPECT_TRUE(query.Search("ename", {}, VStmtCondition::And, VStmtCompare::NotEqual));
    EXPECT_EQ(Read(), "1 2 3 4 5 6 8 ");
}

// --- Targets ---

// Shows a column, and takes what a person types.
class Box : public VEventGenerator {
public:
    Box(VDataSource& source, const char* column) {
        SetEventHandler(DataAvailableEvent, this, &Box::Show);
        SetEventHandler(DataCloseEvent, this, &Box::Empty);
        SetEventHandler(DataRequestEvent, this, &Box::Store);
        target.SetDataColumns(column);
        target.SetDataSource(&source);
    }

    void Type(const char* typed) {
        text = typed;
        target.SetDataChanged(true);
    }
    bool Show(VObject*, VDataAvailableEventData* data) {
        text = data->Reason == VDataReason::NoRow ? "" : TextOf(target.GetSourceValue());
        target.SetDataChanged(false);
        return true;
    }
    bool Empty(VObject*, VEventData*) {
        text = "closed";
        return true;
    }
    bool Store(VObject*, VEventData*) { return target.SetSourceValue(text.c_str()); }

    std::string text;
    VDataTargetCell target{this};
};

// Shows some columns of many rows.
class Table : public VEventGenerator {
public:
    explicit Table(VDataSource& source, int32_t keptRows = 0) {
        SetEventHandler(DataOpenEvent, this, &Table::Bind);
        SetEventHandler(DataAvailableEvent, this, &Table::Load);
        target.SetDataKeptRows(keptRows);
        target.SetDataColumns("name id");
        target.SetDataSource(&source);
    }

    bool Bind(VObject*, VEventData*) { return target.BindToSource(); }
    bool Load(VObject*, VDataAvailableEventData* data) {
        if (data->Reason == VDataReason::LoadBegins)
            rows.clear();
        else if (data->Action == VDataAction::Loaded && data->Reason == VDataReason::RowAvailable)
            rows += std::to_string(data->Row) + TextOf(target.GetSourceValue(0)) + " ";
        return true;
    }

    std::string rows;
    VDataTargetTable target{this};
};

class VODBCTargetTest : public VODBCTest, public testing::WithParamInterface<int> {
protected:
    VODBCTargetTest() {
        outsider.Run("create table t (id integer primary key, name varchar(20));"
                     "insert into t values (1, 'a'), (2, 'b'), (3, 'c'), (4, 'd')");
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        query.SetRowsetSize(GetParam());
        query.SetSQL("select id, name from t");
    }

    VQuery query{&transaction};
};

TEST_P(VODBCTargetTest, ShowEveryRowAndWriteWhatIsTyped) {
    Box id(query, "id"), name(query, "name");
    ASSERT_TRUE(query.Open()) << TellErrors(query);
    std::string shown;
    while (query.MoveNext())
        shown += id.text + name.text;
    EXPECT_EQ(shown, "1a2b3c4d");
    EXPECT_EQ(id.text + name.text, "");

    query.MoveFirst();
    name.Type("first");
    EXPECT_TRUE(query.MoveNext()) << TellErrors(query);
    EXPECT_EQ(id.text + name.text, "2b");
    name.Type("second");
    EXPECT_TRUE(query.Update());
    name.Type("never");
    EXPECT_TRUE(query.CancelUpdate());
    EXPECT_EQ(id.text + name.text, "2second");
    EXPECT_EQ(outsider.Run("select name from t"), "first second c d");

    Box late(query, "name");
    EXPECT_EQ(late.text, "second");
    EXPECT_TRUE(query.Delete());
    EXPECT_EQ(id.text + late.text, "3c");
    query.Close();
    EXPECT_EQ(id.text + late.text, "closedclosed");
}

TEST_P(VODBCTargetTest, LeaveColumnsAloneThatWereOnlyShown) {
    const std::string columns = "city, share, hex(photo), typeof(note)";
    outsider.Run("create table place (id integer primary key, city varchar(20), share double, "
                 "photo blob, note text, name varchar(20));"
                 "insert into place values (1, '\u0141\u00F3d\u017A', 0.123456789, x'1FA0', null, "
                 "'old')");
    const std::string before = outsider.Run("select " + columns + " from place");
    query.SetSQL("select * from place");
    Box city(query, "city"), share(query, "share"), photo(query, "photo"), note(query, "note"),
        name(query, "name");
    for (auto policy : {VQueryUpdatePolicy::Cursor, VQueryUpdatePolicy::Statement}) {
        query.SetUpdatePolicy(policy);
        ASSERT_TRUE(query.Open());
        query.MoveFirst();
        note.text = "";  // as a real control shows it
        name.Type("new");
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(outsider.Run("select name, " + columns + " from place"), "new|" + before);

        const VString unknown = "M\xFCller";  // as older files have it
        EXPECT_TRUE(query.SetValue(6, unknown));
        EXPECT_FALSE(query.Update());
        EXPECT_EQ(query.GetErrorList()[0].GetErrorMessage(),
                  "\"" + unknown + "\" has characters that can't be stored.");
        query.CancelUpdate();
        outsider.Run("update place set name = 'old'");
    }
    EXPECT_FALSE(query.Execute("select '\xFC'"));
}

TEST_P(VODBCTargetTest, LeaveNullWhereTheProgramStoresAnEmptyText) {
    outsider.Run("update t set name = null");
    Box name(query, "name");
    ASSERT_TRUE(query.Open() && query.MoveFirst());
    name.Type("");
    EXPECT_TRUE(query.MoveNext()) << TellErrors(query);
    EXPECT_TRUE(query.SetValue(2, ""));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select group_concat(id) from t where name is null"), "1,3,4");
}

TEST_P(VODBCTargetTest, FindTheirColumnInEveryResult) {
    Box name(query, "name");
    EXPECT_EQ(name.target.GetIndex(), -1);
    EXPECT_FALSE(name.target.GetReadOnly());  // asked before there is anything
    bool isEnabled = true;
    for (const char* sql :
         {"select id, name from t", "select name, id from t", "select name from t"}) {
        query.SetSQL(sql);
        query.SetTargetsEnabled(isEnabled);
        ASSERT_TRUE(query.Open());
        query.SetTargetsEnabled(true);
        query.MoveFirst();
        EXPECT_EQ(name.text, "a");
        name.Type("typed");
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(outsider.Run("select * from t where id = 1"), "1|typed");
        outsider.Run("update t set name = 'a' where id = 1");
        isEnabled = !isEnabled;
    }
}

// A text box tells its target of every change, whoever made it.
class StarredBox : public Box {
public:
    StarredBox(VDataSource& source, const char* column) : Box(source, column) {
        SetEventHandler(DataAvailableEvent, this, &StarredBox::ShowStar);
    }
    bool ShowStar(VObject*, VDataAvailableEventData* data) {
        if (data->Reason != VDataReason::RowAvailable)
            return false;
        Type(("* " + TextOf(target.GetSourceValue())).c_str());
        return true;
    }
};

TEST_P(VODBCTargetTest, MayShowRowsInTheirOwnWay) {
    StarredBox name(query, "name");
    Box id(query, "id");
    query.Open();
    while (query.MoveNext())
        EXPECT_EQ(name.text.substr(0, 2), "* ");
    query.MoveFirst();
    id.Type("9");
    EXPECT_TRUE(query.MoveLast()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select name from t order by name"), "a b c d");
    EXPECT_TRUE(query.Add());
    EXPECT_TRUE(query.Update());
    EXPECT_EQ(outsider.Run("select count(*) from t where name = '* null'"), "1");
}

TEST_P(VODBCTargetTest, AreAskedAgainAfterARefusal) {
    Box name(query, "name");
    query.Open();
    query.MoveFirst();
    name.Type("typed");
    outsider.Run("create trigger no before update on t begin select raise(abort, 'No.'); end");
    EXPECT_FALSE(query.MoveNext());
    outsider.Run("drop trigger no");
    name.text = "a";  // as it was: a check box would say now that nothing is changed
    name.target.SetDataChanged(false);
    EXPECT_TRUE(query.MoveNext());
    EXPECT_EQ(outsider.Run("select name from t"), "a b c d");
}

TEST_P(VODBCTargetTest, KeepWhatIsTypedWhenOthersDeleteTheRow) {
    Box name(query, "name");
    query.Open();
    query.MoveFirst();
    name.Type("typed");
    outsider.Run("delete from t where id = 1");
    Table late(query);  // reads all rows
    EXPECT_FALSE(query.MoveNext());
    query.RefreshTargets();
    EXPECT_EQ(name.text, "typed");
    EXPECT_TRUE(query.CancelUpdate());
    EXPECT_EQ(name.text, "b");
}

TEST_P(VODBCTargetTest, ShowWhatARollbackBroughtBack) {
    Box name(query, "name"), id(query, "id");
    Table table(query);
    query.Open();
    transaction.SetAutoCommit(false);
    for (bool isTyping : {false, true}) {
        query.MoveFirst();
        name.Type("undone");
        EXPECT_TRUE(query.Update());
        if (isTyping)
            name.Type("typed");
        EXPECT_TRUE(transaction.Rollback());
        EXPECT_EQ(name.text, isTyping ? "typed" : "a");
        name.Type("typed");
        EXPECT_TRUE(query.MoveLast()) << TellErrors(query);
        EXPECT_TRUE(transaction.Commit());
        EXPECT_EQ(outsider.Run("select name from t"), "typed b c d");
        outsider.Run("update t set name = 'a' where id = 1");
    }
    query.MoveFirst();
    EXPECT_TRUE(query.Delete()) << TellErrors(query);
    EXPECT_TRUE(query.Add());
    name.Type("new");
    EXPECT_TRUE(query.Update());
    EXPECT_TRUE(query.MoveLast());
    EXPECT_EQ(name.text, "new");
    EXPECT_TRUE(transaction.Rollback());
    EXPECT_EQ(name.text, "");
    EXPECT_EQ(table.rows, "1a 2b 3c 4d ");
    EXPECT_TRUE(query.MovePrevious());
    EXPECT_EQ(name.text, "d");

    query.MoveFirst();
    EXPECT_TRUE(query.Delete());
    query.MoveLast();
    EXPECT_FALSE(query.MoveNext());
    EXPECT_TRUE(transaction.Rollback());
    EXPECT_EQ(table.rows, "1a 2b 3c 4d ");

    // The first row comes back where the new one was, and isn't the one that was typed into.
    query.MoveFirst();
    EXPECT_TRUE(query.Delete());
    EXPECT_TRUE(query.Open());
    EXPECT_TRUE(query.Add());
    EXPECT_TRUE(query.Update());
    EXPECT_TRUE(query.MoveLast());
    name.Type("typed");
    EXPECT_TRUE(transaction.Rollback());
    EXPECT_EQ(id.text + name.text, "nulltyped");
    EXPECT_FALSE(query.Update());
    EXPECT_EQ(TellErrors(query), " The row is no longer there.\n");
    EXPECT_EQ(outsider.Run("select name from t"), "a b c d");
}

TEST_P(VODBCTargetTest, ForgetTheCellsThatWereChangedInACancelledRow) {
    Table table(query);
    query.Open();
    query.MoveFirst();
    table.target.SetColumnChanged(0, true);
    table.target.SetDataChanged(true);
    EXPECT_TRUE(query.CancelUpdate());
    EXPECT_FALSE(table.target.GetColumnChanged(0));
}

TEST_P(VODBCTargetTest, KeepShowingTheRowWhileOthersLockTheTable) {
    Box id(query, "id");
    Table table(query);
    query.SetQueryTimeout(1);
    query.Open();
    query.MoveFirst();
    outsider.Run("begin exclusive");
    EXPECT_FALSE(query.Refresh());
    EXPECT_EQ(id.text, "1");
    EXPECT_FALSE(query.FetchLast());
    EXPECT_EQ(id.text, "1");
    EXPECT_EQ(table.rows, "1a 2b 3c 4d ");
    outsider.Run("commit");
    EXPECT_TRUE(query.MoveNext());
    EXPECT_EQ(id.text, "2");
}

TEST_P(VODBCTargetTest, LoadTheRowsOfATable) {
    Table all(query), window(query, 2);
    ASSERT_TRUE(query.Open());
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_EQ(all.rows, "1a 2b 3c 4d ");
    EXPECT_EQ(window.rows, "1a 2b ");
    EXPECT_EQ(query.GetCurrentRow(), 1);
    EXPECT_TRUE(query.MoveNext());
    EXPECT_TRUE(query.Delete());
    EXPECT_EQ(all.rows, "1a 2c 3d ");
    Table late(query);
    EXPECT_EQ(late.rows, all.rows);
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 3);
    query.SetTargetsEnabled(false);
    EXPECT_TRUE(query.Delete());
    query.SetTargetsEnabled(true);
    EXPECT_EQ(all.rows, "1a 2d ");
}

TEST_P(VODBCTargetTest, SearchForWhatIsTyped) {
    Box id(query, "id"), name(query, "name");
    query.Open();
    query.MoveFirst();
    name.Type("c");
    EXPECT_TRUE(query.SearchUsingTargets()) << TellErrors(query);
    EXPECT_EQ(id.text + name.text, "3c");
    EXPECT_FALSE(query.MoveNext());
    EXPECT_EQ(outsider.Run("select name from t"), "a b c d");
    EXPECT_FALSE(query.SearchUsingTargets());
    EXPECT_EQ(id.text + name.text, "1a");
    EXPECT_EQ(query.GetRowCount(true), 4);
}

TEST_P(VODBCTargetTest, SearchForNumbersAndDatesByTheirValues) {
    outsider.Run("create table w (id integer primary key, amount double, price decimal(9,2), day "
                 "date); insert into w values (1, 10, 2.5, '2024-02-29'), (2, 20, 3.5, null)");
    query.SetSQL("select *, amount / 4 as quarter from w");
    const struct {
        const char* column;
        const char* typed;
        const char* id;
    } cases[] = {{"amount", "20", "2"},      {"amount", "1%", "1"}, {"price", "3.50", "2"},
                 {"day", "2024-02-29", "1"}, {"quarter", "5", "2"}, {"day", "", "2"}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.typed);
        Box id(query, "id"), box(query, c.column);
        ASSERT_TRUE(query.Open()) << TellErrors(query);
        query.MoveFirst();
        box.Type(c.typed);
        EXPECT_TRUE(query.SearchUsingTargets()) << TellErrors(query);
        EXPECT_EQ(id.text, c.id);
        EXPECT_FALSE(query.MoveNext());
    }
}

TEST_P(VODBCTargetTest, SearchResultsThatCanOnlyBeRead) {
    outsider.Run("create view v as select id, name from t;"
                 "create table w (id integer primary key, name text) without rowid;"
                 "insert into w select * from t; insert into w values (5, null)");
    for (const char* sql : {"select * from v", "select * from w",
                            "select v.id, w.name from v join w on v.id = w.id"}) {
        SCOPED_TRACE(sql);
        query.SetSQL(sql);
        Box id(query, "id"), name(query, "name");
        ASSERT_TRUE(query.Open());
        query.MoveFirst();
        name.Type("c");
        EXPECT_TRUE(query.SearchUsingTargets()) << TellErrors(query);
        EXPECT_EQ(id.text + name.text, "3c");
        EXPECT_FALSE(query.MoveNext());
    }
    query.SetSQL("select * from w");
    Box id(query, "id"), name(query, "name");
    query.Open();
    query.MoveFirst();
    name.Type("");
    EXPECT_TRUE(query.SearchUsingTargets());
    EXPECT_EQ(id.text, "5");
    query.SetSQL("select * from t union select * from w order by 1");
    query.Open();
    query.MoveFirst();
    name.Type("c");
    EXPECT_FALSE(query.SearchUsingTargets());
    EXPECT_NE(TellErrors(query).find("union"), std::string::npos);
    EXPECT_EQ(id.text, "1");
}

INSTANTIATE_TEST_SUITE_P(RowsetSizes, VODBCTargetTest, testing::Values(1, 3));

// --- Memory of the program's own ---

TEST_F(VODBCEditTest, ReadsRowsIntoMemoryAndWritesFromThere) {
    query.SetSQL("select id, name, memo, \"born on\" from customer");
    EXPECT_FALSE(query.GetUseBookmarks());
    ASSERT_TRUE(query.Open());
    int32_t ids[7], idLengths[7], nameLengths[7];
    char names[7][7];
    DATE_STRUCT dates[7];
    EXPECT_TRUE(query.BindColumn(1, SQL_C_LONG, ids, 0, idLengths));
    EXPECT_TRUE(query.BindColumn(2, VDataType::CHAR, names, sizeof *names, nameLengths));
    EXPECT_TRUE(query.BindColumn(4, VDataType::Default, dates, 0, nullptr));
    EXPECT_FALSE(query.BindColumn(0, VDataType::Default, nullptr, 0, nullptr));
    EXPECT_FALSE(query.BindColumn(3, VDataType::Default, nullptr, 0, nullptr));
    EXPECT_FALSE(query.SetRowsetSize(2));
    EXPECT_TRUE(query.FetchNext());
    EXPECT_TRUE(query.FetchNext());
    EXPECT_EQ(query.GetFetchedRows(), 2);
    EXPECT_EQ(ids[1], 9);
    EXPECT_STREQ(names[1], "name 9");
    EXPECT_EQ(dates[1].day, 9);
    const VDataValue kept = query.GetValue(2);

    EXPECT_TRUE(query.MoveNext());
    std::strcpy(names[1], "nine");
    nameLengths[1] = 4;
    EXPECT_TRUE(query.MarkColumnForUpdate(2, true));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select group_concat(name) from customer where id > 7"), "name 8,nine");
    EXPECT_EQ(kept.GetCHAR(), "name 8");

    int type;
    void* buffer;
    EXPECT_TRUE(query.QueryColumnBinding(2, &type, &buffer, nullptr, nullptr));
    EXPECT_EQ(buffer, names);
    EXPECT_TRUE(query.UnbindColumn(2));
    EXPECT_FALSE(query.QueryColumnBinding(2, nullptr, nullptr, nullptr, nullptr));
    outsider.Run("update customer set name = 'much longer than that'");
    EXPECT_TRUE(query.BindColumn(2, VDataType::CHAR, names, sizeof *names, nameLengths));
    EXPECT_TRUE(query.Refresh());
    EXPECT_STREQ(names[0], "much l");
    EXPECT_EQ(TextOf(query.GetValue(2)), "much longer than that");
}

TEST_F(VODBCEditTest, ShowsWhatOthersHaveWrittenWhenItIsRefreshed) {
    for (int size : {1, 7}) {
        query.Close();
        query.SetRowsetSize(size);
        query.SetSQL("select * from customer");
        EXPECT_TRUE(query.Open()) << TellErrors(query);
        EXPECT_TRUE(query.Move(5, true, VDSMoveType::Absolute, true));
        outsider.Run("update customer set name = 'theirs " + std::to_string(size) + "'");
        EXPECT_TRUE(query.Refresh());
        EXPECT_EQ(TextOf(query.GetValue(2)), "theirs " + std::to_string(size));
    }
}

TEST_F(VODBCEditTest, GoesOnFromADeletedRowAlsoWhereItHasStoredSomethingBefore) {
    query.SetSQL("select * from customer");
    EXPECT_TRUE(query.Open());
    EXPECT_TRUE(query.Move(2, true, VDSMoveType::Absolute, true));
    EXPECT_TRUE(query.SetValue(2, "mine"));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_TRUE(query.MoveNext());
    outsider.Run("delete from customer where id = 2");
    EXPECT_TRUE(query.Refresh());
    EXPECT_EQ(TextOf(query.GetValue(1)), "3");
}

TEST_F(VODBCEditTest, ReadsFasterWithoutAnybodyNoticing) {
    query.SetRowsetSize(1);
    query.SetSQL("select id, name from customer");
    query.Open();
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(query.MoveNext());
        EXPECT_EQ(TextOf(query.GetValue(2)), "name " + std::to_string(i + 1));
    }
    EXPECT_FALSE(query.QueryColumnBinding(2, nullptr, nullptr, nullptr, nullptr));
    EXPECT_FALSE(query.MarkColumnForUpdate(2, true));
    EXPECT_TRUE(query.SetValue(2, "third"));
    EXPECT_TRUE(query.SetRowsetSize(4));
    EXPECT_EQ(TextOf(query.GetValue(2)), "third");
    EXPECT_TRUE(query.MoveNext()) << TellErrors(query);
    EXPECT_EQ(TextOf(query.GetValue(2)), "name 4");
    EXPECT_EQ(outsider.Run("select id from customer where name = 'third'"), "3");

    outsider.Run("update customer set name = substr(hex(zeroblob(5000)), 1, id * id * 100)");
    EXPECT_TRUE(query.Open());
    while (query.MoveNext()) {
        const long id = query.GetValue(1);
        EXPECT_EQ(query.GetValue(2).GetLength(), id * id * 100);
    }
}

// --- Events ---

class VODBCEventTest : public VODBCEditTest, public VObject {
protected:
    ~VODBCEventTest() override { query.RemoveAllEventHandlers(); }

    // Notes what happens to a query or a control, and may do something about it.
    void Watch(VEventGenerator& generator, VEventID first = ConnectEvent,
               VEventID last = DatabaseErrorEvent) {
        for (VEventID id = first; id <= last; ++id)
            generator.SetEventHandler(id, this, &VODBCEventTest::Note);
    }
    bool Note(VObject*, VEventData* data) {
        events += std::string(VEventGeneratorSpy::EventName(data->eventID)) + " ";
        if (data->eventID == DatabaseErrorEvent) {
            auto* error = static_cast<VDatabaseErrorEventData*>(data);
            events += std::to_string(error->ReturnCode) + (error->Warning ? "? " : "! ");
        }
        return react && react(data);
    }

    std::string events;
    std::function<bool(VEventData*)> react;
};

TEST_F(VODBCEventTest, TellWhatHappens) {
    Watch(query);
    query.SetSQL("select * from customer");
    query.Open();
    query.MoveFirst();
    query.MoveNext();
    EXPECT_EQ(std::exchange(events, ""),
              "QueryOpenEvent ValidateDataEvent BeginMoveCursorEvent BeginFetchDataEvent "
              "QueryBusyEvent AdjustCursorEvent FetchDataEvent MoveCursorEvent ValidateDataEvent "
              "BeginMoveCursorEvent AdjustCursorEvent MoveCursorEvent ");
    query.MoveLast(true, false);
    EXPECT_EQ(std::exchange(events, ""), "");
    EXPECT_FALSE(query.MoveNext(true, false));
    EXPECT_EQ(std::exchange(events, ""), "DatabaseErrorEvent 100? ");
    query.SetSQL("select * from nothing");
    EXPECT_FALSE(query.Open());
    transaction.Disconnect();
    EXPECT_EQ(events, "QueryCloseEvent DatabaseErrorEvent -1! DisconnectEvent ");
    EXPECT_EQ(TellErrors(query), "37000 [Vantrel][ODBC] near \"nothing\": syntax error\n");
}

TEST_F(VODBCEventTest, TellWhyNothingIsStored) {
    const auto type = [this](const char* day) {
        OpenAtFifth();
        query.SetValue(3, day);
        return query.Update();
    };
    const auto openEmpty = [this] {
        query.SetSQL("select * from customer where id > 99");
        return query.Open() && query.GetEmpty();
    };
    const struct {
        std::function<bool()> act;
        const char* reason;
    } cases[] = {
        {[&] { return type("24.12.25"); },
         " \"24.12.25\" is no date. Dates are written as 2026-12-31.\n"},
        {[&] { return type("26-12-24"); },
         " \"26-12-24\" is no date. Dates are written as 2026-12-31.\n"},
        {[&] { return type("2026-02-30"); },
         "22008 [Vantrel][ODBC] There is no such date or time.\n"},
        {[&] { return type("soon") || query.Delete(); },
         " The row is being edited. That must be stored or cancelled first.\n"},
        {[&] { return openEmpty() && query.Update(); },
         " There is no row. A new one must be added first.\n"},
        {[&] { return openEmpty() && query.Add() && query.CancelUpdate() && false; }, ""},
        {[&] {
             query.Close();
             query.SetConcurrencyLevel(VQueryConcurrencyLevel::ReadOnly);
             return openEmpty() && query.Add();
         },
         " The rows can only be read.\n"},
    };
    std::string reason;
    react = [&](VEventData*) {
        reason = TellErrors(query);
        return false;
    };
    Watch(query, DatabaseErrorEvent, DatabaseErrorEvent);
    for (const auto& [act, expected] : cases) {
        reason = events = "";
        EXPECT_FALSE(act()) << expected;
        EXPECT_EQ(reason, expected);
        EXPECT_EQ(events.empty(), reason.empty()) << events;
    }
}

TEST_F(VODBCEventTest, DoNotKeepADestroyedQueryConnected) {
    react = [this](VEventData*) { return !query.SetHandle(0); };
    Watch(query, DisconnectEvent, DisconnectEvent);
    EXPECT_TRUE(query.Destroy());
    EXPECT_FALSE(query.GetHandle());
}

// Forms that show its details count on that.
TEST_F(VODBCEventTest, TellOfTheRowThatFollowsADeletedOne) {
    OpenAtFifth();
    query.SetAutoRefresh(false);
    std::string row;
    react = [&](VEventData*) {
        row = TextOf(query.GetValue(1));
        return false;
    };
    Watch(query, MoveCursorEvent, MoveCursorEvent);
    EXPECT_TRUE(query.Delete()) << TellErrors(query);
    EXPECT_EQ(row, "6");
}

// What is typed would go to another row than the one that is shown.
TEST_F(VODBCEventTest, StandOnTheRowThatIsShownAlsoWhenMovedWhileListsAreFilled) {
    query.SetSQL("select * from customer");
    query.Open();
    query.MoveFirst();
    VEventGenerator field, list;
    VDataTargetCell cell(&field);
    VDataTargetColumn rows(&list);
    Watch(field, DataAvailableEvent, DataAvailableEvent);
    Watch(list, DataAvailableEvent, DataAvailableEvent);
    std::string shown, listed;
    react = [&](VEventData* data) {
        const auto& available = *static_cast<VDataAvailableEventData*>(data);
        if (data->source == &field)
            shown = TextOf(query.GetValue(1));
        else if (available.Action == VDataAction::Loaded && available.Row > 0 &&
                 available.Row <= 4) {
            listed += TextOf(query.GetValue(1));
            if (available.Row == 2)
                query.MoveLast();
        }
        return true;
    };
    cell.SetDataColumns("1");
    cell.SetDataSource(&query);
    rows.SetDataColumns("1");
    rows.SetDataSource(&query);
    EXPECT_EQ(listed, "1234");
    EXPECT_EQ(shown, TextOf(query.GetValue(1)));
}

TEST_F(VODBCEventTest, AskHandlersBeforeRowsAreLeftAndWritten) {
    OpenAtFifth();
    Watch(query);
    auto validate = [&](auto decide) {
        react = [=](VEventData* data) {
            if (data->eventID != ValidateDataEvent)
                return false;
            decide(*static_cast<VValidateDataEventData*>(data));
            return true;
        };
    };
    validate([](auto& data) { data.Cancel = true; });
    EXPECT_TRUE(query.Refresh());  // which leaves the person on the row, and in what belongs to it
    query.SetValue(2, "typed");
    EXPECT_FALSE(query.Refresh());
    EXPECT_FALSE(query.MoveNext());
    EXPECT_EQ(TextOf(query.GetValue(2)), "typed");
    EXPECT_FALSE(query.Update());
    EXPECT_FALSE(query.Delete());
    EXPECT_EQ(TextOf(query.GetValue(2)), "typed");

    // One that corrects whatever it is asked about isn't asked again for that.
    int corrections = 0;
    validate([&](auto&) { ++corrections < 100 && query.SetValue(2, "name V"); });
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(corrections, 1);
    EXPECT_EQ(TextOf(query.GetValue(2)), "name V");

    validate([](auto& data) { data.Perform = false; });
    query.SetValue(2, "typed");
    EXPECT_FALSE(query.Update());
    EXPECT_EQ(TextOf(query.GetValue(2)), "name V");
    query.SetValue(2, "typed");
    EXPECT_TRUE(query.MoveNext());
    validate([](auto& data) { data.Kind = static_cast<int>(VDSMoveType::Last); });
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 9);
    validate([&](auto& data) { data.Kind != data.kDelete || query.MovePrevious(); });
    EXPECT_FALSE(query.Delete());  // which was meant for another row
    EXPECT_TRUE(query.MoveLast());

    EXPECT_TRUE(query.SetUpdatePolicy(VQueryUpdatePolicy::Application));
    validate([](auto& data) { data.Handled = data.Kind != data.kDelete; });
    query.SetValue(2, "typed");
    EXPECT_TRUE(query.Update());
    EXPECT_FALSE(query.Delete());
    EXPECT_EQ(outsider.Run("select count(*) from customer where name like 'name%'"), "9");
    validate([&](auto& data) {
        if (data.Kind == data.kDelete)
            outsider.Run("delete from customer where id = 9");
        data.Handled = true;
    });
    EXPECT_TRUE(query.Delete());
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 8);
}

TEST_F(VODBCEventTest, LetHandlersCloseReopenAndEndTheQuery) {
    const std::function<void(std::unique_ptr<VQuery>&)> ends[] = {
        [](auto& query) { query->Close(); },        [](auto& query) { query->Destroy(); },
        [](auto& query) { query.reset(); },         [](auto& query) { query->Open(); },
        [](auto& query) { query->CancelUpdate(); }, [](auto& query) { query->RemoveAllTargets(); },
    };
    std::vector<VEventID> allEvents;
    for (VEventID id = DataAvailableEvent; id <= DatabaseErrorEvent; ++id)
        if (id <= DataGuardRowEvent || id >= ConnectEvent)
            allEvents.push_back(id);
    for (auto& end : ends)
        for (VEventID id : allEvents)
            for (int call = 1; call < 5; ++call) {
                SCOPED_TRACE(std::to_string(id) + " " + std::to_string(call));
                auto victim = std::make_unique<VQuery>(&transaction);
                victim->SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
                victim->SetSQL("select * from customer");
                Watch(*victim);
                VEventGenerator control;
                Watch(control, DataAvailableEvent, DataGuardRowEvent);
                VDataTargetCell cell(&control);
                VDataTarget navigator(&control, VDataTargetType::Navigator);
                VDataTargetTable table(&control);
                table.SetDataKeptRows(3);
                table.SetDataGuardRows(1);
                table.SetDataTrackRow(true);
                for (VDataTarget* target :
                     std::initializer_list<VDataTarget*>{&cell, &navigator, &table}) {
                    target->SetDataColumns("name");
                    target->SetDataSource(victim.get());
                }
                int calls = 0;
                react = [&](VEventData* data) {
                    if (data->eventID != id || ++calls != call)
                        return false;
                    end(victim);
                    return false;
                };
                std::function<void()> steps[] = {
                    [&] { victim->Open(); },
                    [&] { victim->MoveNext(); },
                    [&] { table.BindToSource(); },
                    [&] { cell.SetDataChanged(true); },
                    [&] { victim->SetValue(2, "new"); },
                    [&] { transaction.Rollback(); },
                    [&] { victim->MoveLast(); },
                    [&] { victim->MoveNext(); },
                    [&] { victim->FetchPrevious(); },
                    [&] { victim->Add(true); },
                    [&] { victim->SetValue(1, 1); },
                    [&] { victim->Update(); },  // there is such a row already
                    [&] { victim->CancelUpdate(); },
                    [&] { victim->Search("name", "new"); },
                    [&] { victim->SetAutoRefresh(true); },
                    [&] { victim->SetSQL("select name from customer"); },
                    [&] { victim->Open(); },
                    [&] { victim->Close(); },
                    [&] { victim->Open(); },
                    [&] { victim->Destroy(); },
                    [&] { victim->Create(&transaction); },
                };
                for (auto& step : steps)
                    if (victim)
                        step();
                react = nullptr;
            }
    EXPECT_EQ(outsider.Run("select count(*) from customer"), "9");
}

// --- Statements, columns and options ---

class VODBCQueryTest : public VODBCTest {
protected:
    VODBCQueryTest() {
        outsider.Run(
            "create table t (id integer primary key, price decimal(8, 2), text varchar(5));"
            "insert into t values (1, 2.5, 'a'), (2, null, 'b')");
    }

    VQuery query{&transaction};
};

TEST_F(VODBCQueryTest, DescribesColumnsAndFindsThemByName) {
    query.SetSQL("select t.*, x.text as other, 1 + 1 from t join t x using (id)");
    EXPECT_EQ(query.GetColumnCount(), 0);
    EXPECT_TRUE(query.Prepare()) << TellErrors(query);
    EXPECT_EQ(query.GetColumnCount(), 5);
    EXPECT_TRUE(query.Open());
    EXPECT_TRUE(query.GetReadOnly());
    const VDataColumn price = query["PRICE"];
    EXPECT_EQ(price.GetIndex(), 2);
    EXPECT_EQ(price.GetType(), SQL_DECIMAL);
    EXPECT_EQ(price.GetScale(), 2);
    EXPECT_EQ(price.GetTable(), "t");
    const struct {
        const char* name;
        short index;
    } cases[] = {{"T.price", 2}, {"2", 2}, {"0", 0},       {"6", -1},
                 {"other", 4},   {"", -1}, {"x.text", -1}, {".t.id", 1}};
    for (auto& c : cases)
        EXPECT_EQ(query.GetColumnIndex(c.name), c.index) << c.name;

    query.MoveFirst();
    EXPECT_EQ(price.GetValue().GetCHAR(), "2.50");
    EXPECT_EQ(query.GetValue(2, VDataType::DOUBLE).GetType(), VDataType::DOUBLE);
    query.GetValue(3, VDataType::SLONG);
    EXPECT_EQ(query.GetValue(3).GetCHAR(), "a");
    query.MoveNext();
    EXPECT_EQ(price.GetValue().GetType(), VDataType::Null);
    query.Destroy();
    EXPECT_EQ(price.GetName(), "price");
    EXPECT_EQ(price.GetValue().GetType(), VDataType::Null);
}

TEST_F(VODBCQueryTest, TakesParametersOfAnyTypeAndRunsAgain) {
    outsider.Run("create table all_types (a, b, c, d, e, f)");
    query.SetSQL("insert into all_types values (?, ?, ?, ?, ?, ?)");
    query.SetAutoPrepare(true);
    query.SetParameter(1, "O'Hara; drop table t");
    query.SetParameter(2, 2.5);
    query.SetParameter(3, VDataValue());
    query.SetParameter(4, VBuffer(3, "a\0b"));
    VDataValue date;
    date.SetDATE({2001, 2, 3});
    query.SetParameter(5, date);
    int32_t number = 7;
    query.BindParameter(6, VQueryParameterType::Input, VDataType::SLONG, 0, 0, 0, &number, 0,
                        nullptr);
    EXPECT_TRUE(query.Open()) << TellErrors(query);
    number = 8;
    EXPECT_TRUE(query.Resubmit()) << TellErrors(query);
    EXPECT_EQ(
        outsider.Run("select b, c, hex(d), e, f from all_types where a = 'O''Hara; drop table "
                     "t'"),
        "2.5|null|610062|2001-02-03|7 2.5|null|610062|2001-02-03|8");
    EXPECT_TRUE(query.UnbindParameter(6));
    EXPECT_FALSE(query.Open());
    EXPECT_EQ(TellErrors(query), "07001 [Vantrel][ODBC] A parameter has no value.\n");
}

TEST_F(VODBCQueryTest, ShowsValuesThatDontSuitTheirColumns) {
    outsider.Run("create table loose (id integer, small smallint, day date);"
                 "insert into loose values (5000000000, 100000, 'soon'), (2, 3.75, '2001-02-03')");
    query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    for (auto policy : {VQueryBindPolicy::None, VQueryBindPolicy::All}) {
        query.SetBindPolicy(policy);
        query.SetSQL("select * from loose");
        query.Open();
        std::string rows;
        while (query.MoveNext())
            for (short column = 1; column <= 3; ++column)
                rows += TextOf(query.GetValue(column)) + " ";
        EXPECT_EQ(rows, "5000000000 100000 soon 2 3.75 2001-02-03 ");
        query.MoveFirst();
        EXPECT_TRUE(query.SetValue(2, int(policy)));
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(
            outsider.Run("select id, day from loose where small = " + std::to_string(int(policy))),
            "5000000000|soon");
        outsider.Run("update loose set small = 100000 where id <> 2");
    }
}

TEST_F(VODBCQueryTest, IsOpenOnlyWhenAStatementHasRows) {
    EXPECT_TRUE(query.Execute("insert into t values (3, 1, 'c')"));
    EXPECT_EQ(query.GetUpdateCount(), 1);
    EXPECT_FALSE(query.GetOpened());
    EXPECT_TRUE(query.GetEOF());
    EXPECT_TRUE(query.Execute("select * from t"));
    EXPECT_TRUE(query.GetOpened());
    EXPECT_FALSE(query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values));
    EXPECT_FALSE(query.Add());
    EXPECT_EQ(TellErrors(query), " The rows can only be read.\n");
    EXPECT_TRUE(query.Execute("delete from t"));
    EXPECT_TRUE(query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values));
    EXPECT_TRUE(query.Execute("select * from t"));
    EXPECT_TRUE(query.Add());
}

TEST_F(VODBCQueryTest, KeepsItsOptionsForTheStatementsToCome) {
    query.SetRowsetSize(20);
    query.SetConcurrencyLevel(VQueryConcurrencyLevel::RowVersion);
    query.SetCursorName("mine");
    query.SetMaxRows(1);
    EXPECT_EQ(query.GetConcurrencyLevel(), VQueryConcurrencyLevel::Values);
    EXPECT_EQ(query.GetCursorType(), VQueryCursorType::Keyset);
    transaction.Disconnect();
    EXPECT_FALSE(query.SetMaxLength(100'000));
    EXPECT_EQ(query.GetMaxLength(), 32765);
    EXPECT_FALSE(query.Open());
    EXPECT_EQ(TellErrors(query), " The transaction isn't connected.\n");
    EXPECT_TRUE(transaction.Connect());

    query.SetAlwaysFetchOptions(true);
    EXPECT_EQ(query.GetRowsetSize(), 20);
    EXPECT_EQ(query.GetConcurrencyLevel(), VQueryConcurrencyLevel::Values);
    EXPECT_EQ(query.GetCursorName(), "mine");
    EXPECT_EQ(query.GetMaxLength(), 32765);
    EXPECT_FALSE(query.SetKeysetSize(5));
    EXPECT_TRUE(query.SetKeysetSize(0));
    EXPECT_FALSE(query.SetRowsetSize(0));
    bool isThere = false;
    EXPECT_EQ(query.GetNumericOption(SQL_NOSCAN, &isThere), 0);
    EXPECT_TRUE(isThere);
    EXPECT_TRUE(query.SetNumericOption(SQL_NOSCAN, 1));
    query.GetNumericOption(0x20000, &isThere);
    EXPECT_FALSE(isThere);

    query.SetSQL("select * from t");
    query.Open();
    EXPECT_EQ(query.GetRowCount(true), 1);
    EXPECT_FALSE(query.SetConcurrencyLevel(VQueryConcurrencyLevel::ReadOnly));
}

TEST_F(VODBCQueryTest, WorksOnAStatementOfTheProgram) {
    OdbcProgram program(file);
    HSTMT statement = program.MakeStatement();
    program.Run(statement, "select id from t");
    EXPECT_TRUE(query.SetHandle(reinterpret_cast<uintptr_t>(statement)));
    EXPECT_TRUE(query.Open(false));
    EXPECT_TRUE(query.MoveLast());
    EXPECT_EQ(query.GetValue(1).GetSLONG(), 2);
    EXPECT_TRUE(query.SetHandle(0));
    EXPECT_FALSE(query.GetOpened());
    program.Run(statement, "select id from t");
}

}  // namespace
