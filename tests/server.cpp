// Queries on a PostgreSQL server, which tests/on-server starts.
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "foreigngrid.h"
#include "queries.h"
#include "testing.h"
#include "vdatatarget.h"
#include "vodbcdriver.h"
#include "vquerycursor.h"
#include "vtransaction.h"

namespace {

// As in services and containers, which have no other locale.
const int isPlain = setenv("LC_ALL", "C", true);

std::string ConnectText(const std::string& login = "UID=owner") {
    return "DRIVER={PostgreSQL Unicode};SERVERNAME=" + std::string(std::getenv("SERVER")) +
           ";DATABASE=postgres;" + login;
}

// A program that is connected.
class Program {
public:
    Program() {
        EXPECT_TRUE(transaction.Create("ODBC"));
        transaction.SetConnectParams(ConnectText().c_str());
        EXPECT_TRUE(transaction.Connect()) << TellErrors(transaction);
    }

    // The rows of a statement: values separated by "|", rows by blanks.
    std::string Run(const std::string& sql) {
        VQuery query(&transaction);
        EXPECT_TRUE(query.Execute(sql.c_str())) << sql << "\n" << TellErrors(query);
        std::string rows;
        while (query.MoveNext())
            for (short i = 1; i <= query.GetColumnCount(); ++i)
                rows += (i > 1 ? "|" : rows.empty() ? "" : " ") + TextOf(query.GetValue(i));
        return rows;
    }

    VTransaction transaction;
};

class ServerTest : public testing::Test {
protected:
    ServerTest() {
        other.Run("drop table if exists t");
        other.Run("create table t (id integer primary key, name varchar(20), amount double "
                  "precision)");
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    }

    void OpenAtSecond() {
        other.Run("delete from t");
        other.Run("insert into t values (1, 'one', 10), (2, 'two', 20), (3, 'three', 30)");
        query.SetSQL("select * from t");
        ASSERT_TRUE(query.Open()) << TellErrors(query);
        ASSERT_TRUE(query.Move(2, true, VDSMoveType::Absolute, true));
    }

    Program other;
    Program program;
    VQuery query{&program.transaction};
};

class ServerMoveTest : public ServerTest, public testing::WithParamInterface<int> {};

TEST_P(ServerMoveTest, ReachTheSameRowsWithAddsAndDeletesBetween) {
    for (const char* rest : {"", " where id > 0 order by id"}) {
        other.Run("truncate t");
        other.Run("insert into t select i * 3, 'row ' || i, i from generate_series(1, 25) i");
        std::vector<int> rows;
        for (int i = 1; i <= 25; ++i)
            rows.push_back(i * 3);
        query.Close();
        query.SetRowsetSize(GetParam());
        query.SetSQL(("select * from t" + std::string(rest)).c_str());
        ASSERT_TRUE(query.Open()) << TellErrors(query);
        MoveAddAndDelete(query, rows, GetParam(), 1000);
        if (HasFatalFailure())
            return;
        EXPECT_EQ(other.Run("select count(*) from t"), std::to_string(rows.size()));
    }
}

INSTANTIATE_TEST_SUITE_P(RowsetSizes, ServerMoveTest, testing::Values(1, 7));

TEST_F(ServerTest, PassesValuesOfAllTypes) {
    other.Run("drop table if exists types");
    other.Run("create table types (id serial primary key, name varchar(20), price decimal(20,10), "
              "day date, at timestamp, ok boolean, picture bytea, note text, long bigint, extra "
              "json, letters varchar(22))");
    other.Run("insert into types (extra) values ('{\"a\": 1}')");
    query.SetSQL("select * from types");
    ASSERT_TRUE(query.Open()) << TellErrors(query);
    EXPECT_TRUE(query.MoveFirst());
    std::string note;
    while (note.size() < 200'000)
        note += "ü";
    const VBuffer picture(5, "a\0b\xFF");
    const std::pair<short, VDataValue> values[] = {{2, "Müller '?'"},
                                                   {3, "1234567890.0123456789"},
                                                   {4, "2024-02-29"},
                                                   {5, "1999-12-31 23:59:58"},
                                                   {6, "TRUE"},
                                                   {7, picture},
                                                   {8, note.c_str()},
                                                   {9, 9000000000000000001},
                                                   {11, "Łukasz Żółć 東京 مرحبا 🙂"}};
    for (const auto& [column, value] : values)
        EXPECT_TRUE(query.SetValue(column, value));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(other.Run("select name, price, day, at, ok, encode(picture, 'hex'), length(note), "
                        "long, extra ->> 'a', letters from types"),
              "Müller '?'|1234567890.0123456789|2024-02-29|1999-12-31 23:59:58.000000000|1|"
              "610062ff00|100000|9000000000000000001|1|Łukasz Żółć 東京 مرحبا 🙂");
    EXPECT_EQ(query.GetValue(11).GetCHAR(), "Łukasz Żółć 東京 مرحبا 🙂");
    EXPECT_EQ(query.GetValue(8).GetCHAR(), note.c_str());
    EXPECT_EQ(query.GetValue(7).GetBINARY(), picture);
    EXPECT_TRUE(query.SetValue(4, ""));
    EXPECT_TRUE(query.SetValue(2, "a text that is too long for it"));
    EXPECT_FALSE(query.Update());
    const std::string errors = TellErrors(query);
    EXPECT_EQ(errors.substr(0, 5), "22001") << errors;
}

TEST_F(ServerTest, StoresWhatWasTypedOrTellsWhyNot) {
    other.Run("drop table if exists typed");
    other.Run("create table typed (id integer primary key, flag bit, flags bit(4), at "
              "timestamptz, paid money)");
    other.Run("insert into typed values (1, '0', '0000', '2024-01-01 12:00', 1234.5)");
    query.SetSQL("select *, id + 1 as more from typed");
    ASSERT_TRUE(query.Open()) << TellErrors(query);
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_FALSE(query.SetValue(6, 7));
    EXPECT_EQ(TellErrors(query), " The column can only be read.\n");
    query.SetSQL("select * from typed");
    ASSERT_TRUE(query.Open()) << TellErrors(query);
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_TRUE(query.SetValue(2, "1")) << TellErrors(query);
    EXPECT_TRUE(query.SetValue(3, "1010")) << TellErrors(query);
    EXPECT_EQ(TextOf(query.GetValue(5)), "$1,234.50");
    EXPECT_TRUE(query.SetValue(5, 12.5));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(other.Run("select flag, flags, paid from typed"), "1|1010|$12.50");
    for (const char* typed :
         {"2024-02-29 23:59:59+05", "2024-02-29 23:59-05", "2024-02-29 23:59:59.5 +05:30"}) {
        EXPECT_TRUE(query.SetValue(4, typed));
        EXPECT_FALSE(query.Update()) << typed;
        EXPECT_EQ(TellErrors(query).substr(0, 5), "22008") << TellErrors(query);
        EXPECT_TRUE(query.CancelUpdate());
    }
    // Markers are only counted outside of texts.
    query.SetSQL("select E'it\\'s ?', e'\\\\', 'x\\', ? from typed where id = ?");
    query.SetParameter(1, "value");
    query.SetParameter(2, 1);
    ASSERT_TRUE(query.Open()) << TellErrors(query);
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_EQ(TextOf(query.GetValue(1)), "it's ?");
    EXPECT_EQ(TextOf(query.GetValue(4)), "value");
}

TEST_F(ServerTest, CopiesARow) {
    other.Run("drop table if exists amounts");
    other.Run("create table amounts (id serial, net integer, gross integer generated always as "
              "(net * 2) stored, note text, primary key (id) include (note))");
    other.Run("insert into amounts (net) values (10)");
    query.SetSQL("select * from amounts");
    ASSERT_TRUE(query.Open()) << TellErrors(query);
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_TRUE(query.Add(true));
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_TRUE(query.SetValue(2, 11)) << TellErrors(query);
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(other.Run("select id, net, gross from amounts order by id"), "1|11|22 2|10|20");
}

TEST_F(ServerTest, ChangesARowOnlyWhileItIsAsShown) {
    for (auto policy : {VQueryUpdatePolicy::Cursor, VQueryUpdatePolicy::Statement}) {
        query.SetUpdatePolicy(policy);
        OpenAtSecond();
        other.Run("update t set amount = 21 where id = 2");
        const char* reason = "01001 [Vantrel][ODBC] Somebody else has changed the row.\n";
        EXPECT_FALSE(query.Delete());
        EXPECT_EQ(TellErrors(query), reason);
        query.SetValue(2, "mine");
        EXPECT_FALSE(query.Update());
        EXPECT_EQ(TellErrors(query), reason);
        EXPECT_TRUE(query.CancelUpdate());
        EXPECT_EQ(TextOf(query.GetValue(3)), "21.000000");
        query.SetValue(2, "mine");
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        query.SetValue(1, 5);
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(TextOf(query.GetValue(2)), "mine");
        other.Run("update t set name = 'theirs' where id = 5");
        EXPECT_TRUE(query.Refresh());
        EXPECT_EQ(TextOf(query.GetValue(2)), "theirs");
        other.Run("delete from t where id = 5");
        query.SetValue(2, "nobody's");
        EXPECT_FALSE(query.Update());
        EXPECT_EQ(TellErrors(query), "01001 [Vantrel][ODBC] The row has been deleted.\n");
        EXPECT_EQ(other.Run("select id, name from t"), "1|one 3|three");
    }
}

TEST_F(ServerTest, WritesToTheTableThatIsShown) {
    other.Run("drop schema if exists other cascade");
    other.Run("create schema other");
    other.Run("create table other.t (a varchar(5), b integer, \"Remark\" text default '-', "
              "primary key (b, a))");
    OpenAtSecond();
    for (auto policy : {VQueryUpdatePolicy::Cursor, VQueryUpdatePolicy::Statement}) {
        query.SetUpdatePolicy(policy);
        other.Run("truncate other.t");
        other.Run("insert into other.t values ('x', 1), ('y', 1), ('x', 2)");
        for (const char* sql :
             {"select \"Remark\", a from OTHER.T", "select * from other.t s order by b desc, a"}) {
            SCOPED_TRACE(sql);
            ASSERT_TRUE(query.Execute(sql)) << TellErrors(query);
            EXPECT_TRUE(query.MoveLast());
            const VString a = query["a"].GetValue().GetCHAR();
            EXPECT_TRUE(query["Remark"].SetValue(a + "!"));
            EXPECT_TRUE(query.Update()) << TellErrors(query);
            EXPECT_EQ(query["Remark"].GetValue().GetCHAR(), a + "!");
            EXPECT_EQ(query.GetRowCount(true), 3);
        }
        EXPECT_TRUE(query.Delete()) << TellErrors(query);
        EXPECT_EQ(other.Run("select string_agg(b || a || \"Remark\", ',' order by b, a) from "
                            "other.t"),
                  "1x-,2xx!");
    }
    EXPECT_EQ(other.Run("select string_agg(name, ',' order by id) from t"), "one,two,three");
}

TEST_F(ServerTest, FindsRowsByKeysThatCannotBeReadExactly) {
    for (const char* key :
         {"real = 0.1", "double precision = 1.0 / 3", "timestamp = 'infinity'",
          "date = '-infinity'", "money = 1.25", "bit(5) = '00010'", "boolean = true"}) {
        const std::string type = key, value = type.substr(type.find("= ") + 2);
        for (const char* sql :
             {"select * from keys", "select note from keys where id is not null"}) {
            SCOPED_TRACE(key);
            other.Run("drop table if exists keys");
            other.Run("create table keys (note text, id " + type.substr(0, type.find(" =")) +
                      " primary key)");
            other.Run("insert into keys values ('old', " + value + ")");
            ASSERT_TRUE(query.Execute(sql)) << TellErrors(query);
            EXPECT_TRUE(query.MoveFirst());
            EXPECT_TRUE(query.SetValue(1, "new"));
            EXPECT_TRUE(query.Update()) << TellErrors(query);
            EXPECT_TRUE(query.MoveFirst());
            EXPECT_EQ(other.Run("select note from keys"), "new");
            EXPECT_TRUE(query.Delete()) << TellErrors(query);
            EXPECT_EQ(other.Run("select count(*) from keys"), "0");
        }
    }
}

// A box into which somebody has typed a number.
struct Box : VEventGenerator {
    explicit Box(VDataSource& source) {
        SetEventHandler(DataRequestEvent, this, &Box::Store);
        target.SetDataColumns("amount");
        target.SetDataSource(&source);
    }
    bool Store(VObject*, VEventData*) { return target.SetSourceValue(typed); }

    VDataTargetCell target{this};
    const char* typed = "20";
};

// What was typed into a field is written before a grid changes other rows.
TEST_F(ServerTest, ServesControlsOfOthers) {
    platform::Held<IUnknown> first, second;
    *first.Receive() = VCreateQueryICursor(&query);
    *second.Receive() = VCreateQueryICursor(&query);
    OpenAtSecond();
    const ForeignRows grid(second.Get());
    ForeignField field(first.Get(), 2);
    EXPECT_EQ(field.GetText(), "two");
    ForeignRows::Rows rows;
    EXPECT_EQ(grid.Move(ForeignRows::kBeforeFirst, 0, 5, &rows), DB_S_ENDOFCURSOR);
    ASSERT_EQ(rows.size(), 3u);

    field.Type("TWO");
    EXPECT_EQ(grid.Move(rows[2].bookmark, 0), S_OK);
    EXPECT_EQ(grid.Begin(false), S_OK);
    EXPECT_EQ(grid.Set(3, "33"), S_OK);
    EXPECT_EQ(grid.Update(), S_OK) << TellErrors(query);
    EXPECT_EQ(other.Run("select name, amount > 30 from t order by id"), "one|0 TWO|0 three|1");

    std::string added;
    EXPECT_EQ(grid.Begin(true), S_OK);
    EXPECT_EQ(grid.Set(1, "4"), S_OK);
    EXPECT_EQ(grid.Update(&added), S_OK) << TellErrors(query);
    EXPECT_EQ(grid.Move(rows[0].bookmark, 0), S_OK);
    EXPECT_EQ(grid.Delete(), S_OK) << TellErrors(query);
    EXPECT_EQ(other.Run("select id from t order by id"), "2 3 4");
    EXPECT_EQ(grid.Move(rows[0].bookmark, 0), DB_E_BADBOOKMARK);
    EXPECT_EQ(grid.Move(added, 0), S_OK);
    EXPECT_EQ(grid.Read().values[0], "4");
    EXPECT_EQ(field.GetText(), "TWO");
}

TEST_F(ServerTest, SearchesForWhatIsTyped) {
    OpenAtSecond();
    Box box(query);
    for (const char* typed : {"20", "2%", "1"}) {
        query.Close();
        if (*typed == '1')
            other.Run("alter table t alter amount type boolean using amount = 20");
        EXPECT_TRUE(query.Open());
        query.MoveFirst();
        box.typed = typed;
        box.target.SetDataChanged(true);
        EXPECT_TRUE(query.SearchUsingTargets()) << TellErrors(query);
        EXPECT_EQ(TextOf(query.GetValue(1)), "2");
        EXPECT_EQ(query.GetRowCount(true), 1);
    }
}

TEST_F(ServerTest, StoresTheWordsForTruthValues) {
    OpenAtSecond();
    query.Close();
    other.Run("alter table t alter amount type boolean using false");
    EXPECT_TRUE(query.Open());
    query.MoveFirst();
    for (const auto& [word, stored] :
         {std::pair("yes", "1"), {"f", "0"}, {"T", "1"}, {"off", "0"}}) {
        EXPECT_TRUE(query.SetValue(3, word));
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(other.Run("select amount from t where id = 1"), stored);
    }
}

TEST_F(ServerTest, SearchesForColumnsInAnyLetterCase) {
    OpenAtSecond();
    other.Run("drop table if exists capitals");
    other.Run("create table capitals (id integer primary key, \"CustomerId\" integer)");
    other.Run("insert into capitals values (1, 10), (2, 20)");
    const struct {
        const char *sql, *column;
        VDataValue value;
        bool isOpen;
    } cases[] = {
        {"select * from t", "Name", "two", true},
        {"select id, amount from t", "Name", "two", false},
        {"select * from capitals", "customerid", 20, true},
        {"select id, \"CustomerId\" from Capitals order by \"CustomerId\"", "customerid", 20, true},
        {"select * from capitals", "\"CustomerId\"", 20, false},
    };
    for (const auto& each : cases) {
        query.SetSQL(each.sql);
        if (each.isOpen)
            query.Open();
        EXPECT_TRUE(query.Search(each.column, each.value)) << TellErrors(query);
        EXPECT_EQ(TextOf(query.GetValue(1)), "2") << each.sql;
    }
}

TEST_F(ServerTest, LosesNothingThatSeveralProgramsCountUp) {
    OpenAtSecond();
    query.Close();
    other.Run("update t set amount = 0");
    constexpr int kPrograms = 4, kRounds = 50;
    for (int i = 0; i < kPrograms; ++i) {
        if (fork())
            continue;
        Program mine;
        VQuery rows(&mine.transaction);
        rows.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        rows.SetSQL("select * from t");
        rows.Open();
        for (int round = 0; round < kRounds; ++round) {
            rows.Move(round % 3 + 1, true, VDSMoveType::Absolute, true);
            do {
                rows.CancelUpdate();
                rows.Refresh();
                rows.SetValue(3, rows.GetValue(3).GetDOUBLE() + 1);
            } while (!rows.Update());
        }
        _exit(0);
    }
    for (int i = 0; i < kPrograms; ++i)
        wait(nullptr);
    EXPECT_EQ(other.Run("select sum(amount) from t"),
              std::to_string(kPrograms * kRounds) + ".000000");
}

TEST_F(ServerTest, TellsWhenATableHasOtherColumns) {
    for (const char* change : {"add column more integer", "drop column more"}) {
        OpenAtSecond();
        other.Run(std::string("alter table t ") + change);
        EXPECT_FALSE(query.Refresh());
        EXPECT_EQ(
            TellErrors(query),
            "S1000 [Vantrel][ODBC] The table's columns have changed. The query must be opened "
            "again.\n");
        EXPECT_TRUE(query.Open()) << TellErrors(query);
        EXPECT_TRUE(query.MoveLast()) << TellErrors(query);
    }
}

TEST_F(ServerTest, KeepsWhatWasDoneBeforeAnErrorInATransaction) {
    OpenAtSecond();
    program.transaction.SetAutoCommit(false);
    query.SetValue(2, "changed");
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_FALSE(VQuery(&program.transaction).Execute("insert into t values (1)"));
    EXPECT_FALSE(VQuery(&program.transaction).Execute("nonsense"));
    EXPECT_EQ(other.Run("select name from t where id = 2"), "two");
    EXPECT_TRUE(program.transaction.Commit()) << TellErrors(program.transaction);
    EXPECT_EQ(other.Run("select name from t where id = 2"), "changed");
    EXPECT_TRUE(query.Delete()) << TellErrors(query);
    EXPECT_TRUE(program.transaction.Rollback());
    EXPECT_EQ(query.GetRowCount(true), 3);
    EXPECT_EQ(other.Run("select count(*) from t"), "3");
    EXPECT_FALSE(VQuery(&program.transaction).Execute("savepoint mine"));
    program.Run("delete from t where id = 2");
    EXPECT_TRUE(program.transaction.Commit());
    EXPECT_EQ(other.Run("select count(*) from t"), "2");
}

TEST_F(ServerTest, SumsAgainAfterASumHasFailed) {
    OpenAtSecond();
    program.transaction.SetAutoCommit(false);
    program.Run("update t set amount = 5 where id = 1");
    EXPECT_FALSE(query.Execute("select 100 / (id - 3), count(*) from t group by id"));
    EXPECT_EQ(program.Run("select sum(amount) from t"), "55.000000");
}

TEST_F(ServerTest, CountsTextsThatANumberEquals) {
    OpenAtSecond();
    other.Run("update t set name = '20' where id = 2");
    query.SetSQL("select count(*) from t where name = ?");
    query.SetParameter(1, 20);
    ASSERT_TRUE(query.Open()) << TellErrors(query);
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_EQ(TextOf(query.GetValue(1)), "1");
}

TEST_F(ServerTest, GivesEachStatementItsOwnTime) {
    query.SetQueryTimeout(1);
    OpenAtSecond();
    EXPECT_FALSE(query.Execute("select sum(amount) / 0 from t"));
    program.Run("update t set amount = 5 where id = 2 and pg_sleep(1.1) is not null");
    program.transaction.SetConnectParams(
        (ConnectText() + ";pqopt={options='-c statement_timeout=9s'}").c_str());
    EXPECT_TRUE(program.transaction.Connect());
    EXPECT_TRUE(query.Execute("select 1"));
    EXPECT_EQ(program.Run("select current_setting('statement_timeout')"), "9s");
}

TEST_F(ServerTest, TellsWhyNothingWasCommitted) {
    other.Run("drop table if exists late");
    other.Run("create table late (id integer primary key deferrable initially deferred)");
    other.Run("create or replace function add_late(id integer) returns integer as "
              "'insert into late values (id) returning id' language sql");
    program.transaction.SetAutoCommit(false);
    EXPECT_EQ(program.Run("select add_late(1)"), "1");
    EXPECT_TRUE(program.transaction.Rollback());
    EXPECT_EQ(other.Run("select count(*) from late"), "0");
    program.Run("insert into late values (2), (2)");
    EXPECT_FALSE(program.transaction.Commit());
    EXPECT_EQ(TellErrors(program.transaction).substr(0, 5), "23000");
    program.transaction.Rollback();
    program.transaction.SetAutoCommit(true);
    EXPECT_EQ(program.Run("with added as (insert into late values (3) returning id) select id from "
                          "added"),
              "3");
}

// As the driver leaves it when it is told to set no savepoints.
TEST_F(ServerTest, TellsATransactionThatWasGivenUpFromALostConnection) {
    program.transaction.SetConnectParams((ConnectText() + ";Protocol=7.4-0").c_str());
    EXPECT_TRUE(program.transaction.Connect());
    program.transaction.SetAutoCommit(false);
    program.Run("insert into t values (1)");
    EXPECT_FALSE(query.Execute("insert into t values (1 / 0)"));
    EXPECT_FALSE(program.transaction.Commit());
    EXPECT_EQ(TellErrors(program.transaction).substr(0, 5), "25000");
}

TEST_F(ServerTest, EndsTheWaitForALockedRow) {
    OpenAtSecond();
    other.transaction.SetAutoCommit(false);
    other.Run("update t set amount = 0 where id = 2");
    VQuery change(&program.transaction);
    change.SetQueryTimeout(1);
    EXPECT_FALSE(change.Execute("update t set amount = 1 where id = 2"));
    EXPECT_EQ(TellErrors(change).substr(0, 5), "S1T00") << TellErrors(change);
    change.SetQueryTimeout(0);
    // What is cancelled before the server has begun with it goes on.
    std::atomic<bool> isOver = false;
    std::thread person([&] {
        while (!isOver) {
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            VODBCDriver::Load()->SQLCancel(reinterpret_cast<void*>(change.GetHandle()));
        }
    });
    EXPECT_FALSE(change.Execute("update t set amount = 1 where id = 2"));
    isOver = true;
    person.join();
    EXPECT_EQ(TellErrors(change).substr(0, 5), "S1008") << TellErrors(change);
    other.transaction.Rollback();
}

TEST_F(ServerTest, ShowsAllOtherResultsToRead) {
    OpenAtSecond();
    const std::pair<const char*, const char*> cases[] = {
        {"select a.id, b.name from t a join t b on a.id = b.id + 1 order by 1", "2|one 3|two"},
        {"select count(*), max(name) from t", "3|two"},
        {"select distinct amount > 15 from t order by 1", "0 1"},
        {"select id from t where name = 'one' union select 7 order by 1", "1 7"},
        {"select upper(name) from t where id = 3", "THREE"},
    };
    for (const auto& [sql, rows] : cases)
        EXPECT_EQ(program.Run(sql), rows);
    other.Run(
        "create or replace procedure double(inout number integer) language sql as 'select 2 * "
        "number'");
    EXPECT_EQ(program.Run("call double(21)"), "42");
    EXPECT_FALSE(query.Execute("select * from nowhere"));
    EXPECT_EQ(TellErrors(query).substr(0, 5), "S0002");
}

TEST_F(ServerTest, ListsWhatThereIs) {
    EXPECT_EQ(program.transaction.GetFileUsage(), VTFileUsage::None);
    other.Run("drop table if exists child");
    other.Run("create table child (t integer references t, note text)");
    auto column = [&](const char* name) {
        std::string found;
        while (query.MoveNext())
            found += TextOf(query.GetColumn(name).GetValue()) + " ";
        return found;
    };
    VTransaction& transaction = program.transaction;
    EXPECT_TRUE(transaction.ListTables(query, "", "", "t", "TABLE")) << TellErrors(query);
    EXPECT_EQ(column("TABLE_NAME"), "t ");
    EXPECT_TRUE(transaction.ListColumns(query, "", "", "t", ""));
    EXPECT_EQ(column("COLUMN_NAME"), "id name amount ");
    EXPECT_TRUE(transaction.ListPrimaryKeys(query, "", "", "t"));
    EXPECT_EQ(column("COLUMN_NAME"), "id ");
    EXPECT_TRUE(transaction.ListForeignKeys(query, "", "", "t", "", "", "child"));
    EXPECT_EQ(column("FKCOLUMN_NAME"), "t ");
    EXPECT_TRUE(transaction.ListIndexes(query, "", "", "t", true, false));
    EXPECT_NE(column("INDEX_NAME").find("t_pkey"), std::string::npos);
    other.Run("drop table child");
}

TEST_F(ServerTest, ComesBackAfterTheServerWasAway) {
    const std::string control = std::getenv("SERVER_CONTROL");
    for (bool commits : {true, false}) {
        OpenAtSecond();
        program.transaction.SetAutoCommit(commits);
        query.SetValue(3, 21);
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        // The second time it crashes.
        const std::string way = commits ? "fast" : "immediate";
        EXPECT_EQ(std::system((control + " -m " + way + " restart").c_str()), 0);
        query.SetValue(2, "in time");
        EXPECT_FALSE(query.Update());
        const std::string errors = TellErrors(query);
        EXPECT_EQ(errors.substr(0, 5), "08S01") << errors;
        EXPECT_EQ(std::ranges::count(errors, '\n'), 1) << errors;
        EXPECT_FALSE(query.Update());
        EXPECT_EQ(TellErrors(query).find("deleted"), std::string::npos) << TellErrors(query);

        const VDataValue id = query["id"].GetValue(), name = query["name"].GetValue();
        EXPECT_TRUE(program.transaction.Connect()) << TellErrors(program.transaction);
        EXPECT_TRUE(query.Search("id", id)) << TellErrors(query);
        EXPECT_TRUE(query["name"].SetValue(name));
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_TRUE(program.transaction.Commit());
        EXPECT_TRUE(query.Open()) << TellErrors(query);
        EXPECT_TRUE(query.MoveFirst());
        EXPECT_EQ(TextOf(query.GetValue(2)), "one");
        EXPECT_TRUE(other.transaction.Connect());
        EXPECT_EQ(other.Run("select name, amount from t where id = 2"),
                  commits ? "in time|21.000000" : "in time|20.000000");
    }
}

TEST_F(ServerTest, GivesUpAServerThatStandsStill) {
    Program ending;
    other.transaction.SetAutoCommit(false);
    VQuery change(&other.transaction), shown(&ending.transaction);
    for (VQuery* each : {&query, &change, &shown})
        each->SetQueryTimeout(1);
    std::vector<pid_t> servers;
    for (Program* each : {&program, &other, &ending})
        servers.push_back(std::stoi(each->Run("select pg_backend_pid()")));
    EXPECT_TRUE(change.Execute("insert into t values (1)"));
    EXPECT_TRUE(shown.Execute("select * from t"));
    for (pid_t server : servers)
        kill(server, SIGSTOP);
    std::thread commit([&] { EXPECT_FALSE(other.transaction.Commit()); });
    std::thread end([&] { EXPECT_TRUE(ending.transaction.Disconnect()); });
    EXPECT_FALSE(query.Execute("select * from t"));
    commit.join();
    end.join();
    for (pid_t server : servers)
        kill(server, SIGCONT);
    EXPECT_EQ(TellErrors(query).substr(0, 5), "08S01") << TellErrors(query);
    EXPECT_EQ(TellErrors(other.transaction).substr(0, 5), "08S01");
}

// Rows that can't be read aren't the end of the table.
TEST_F(ServerTest, LeavesControlsOfOthersOnTheirRowWhileTheServerIsAway) {
    platform::Held<IUnknown> cursors[2];
    for (auto& cursor : cursors)
        *cursor.Receive() = VCreateQueryICursor(&query);
    OpenAtSecond();
    other.Run("insert into t (id, name) select i, 'new' from generate_series(4, 5000) i");
    const ForeignRows grid(cursors[1].Get());
    ForeignField field(cursors[0].Get(), 2);
    grid.Move(ForeignRows::kBeforeFirst, 4000);
    const std::string far = grid.GetBookmark();
    grid.Move(ForeignRows::kBeforeFirst, 2);
    field.Type("typed");
    EXPECT_EQ(
        std::system((std::getenv("SERVER_CONTROL") + std::string(" -m fast restart")).c_str()), 0);
    ForeignRows::Rows page;
    for (const ForeignRows& rows : {field.GetRows(), grid})
        for (const std::string& start : {ForeignRows::kCurrent, far}) {
            EXPECT_EQ(rows.Move(start, 3000, 5, &page), E_FAIL);
            EXPECT_TRUE(page.empty());
        }
    EXPECT_EQ(field.GetText(), "typed");
    EXPECT_TRUE(other.transaction.Connect());
}

TEST_F(ServerTest, ShowsOnlyWhatOneMayRead) {
    other.Run("drop role if exists visitor");
    other.Run("create role visitor");
    program.Run("set role visitor");
    for (const char* sql :
         {"select * from t", "select * from t order by id", "select max(id) from t"}) {
        EXPECT_FALSE(query.Execute(sql));
        EXPECT_EQ(TellErrors(query),
                  "42000 [Vantrel][ODBC] ERROR: permission denied for table t\n");
    }
}

TEST_F(ServerTest, TakesTheOptionsOfItsDataSourceAndOfItsConnectText) {
    other.Run("create schema if not exists store");
    const std::string sources = std::string(std::getenv("HOME")) + "/odbc.ini";
    setenv("ODBCINI", sources.c_str(), true);
    std::ofstream(sources)
        << "[Store]\nDriver=PostgreSQL Unicode\nServername=" << std::getenv("SERVER")
        << "\nDatabase=postgres\nUsername=owner\npqopt=options='-c search_path=store -c "
           "lock_timeout=7s'\n";
    const struct {
        std::string text, expected;
    } cases[] = {{"DSN=Store", "store 7s"},
                 {ConnectText() + ";pqopt={options='-c search_path=store'}", "store 5s"},
                 {"DSN=Store;pqopt={keepalives=1}", "public 5s"}};
    for (const auto& [text, expected] : cases) {
        program.transaction.SetConnectParams(text.c_str());
        EXPECT_TRUE(program.transaction.Connect()) << TellErrors(program.transaction);
        EXPECT_EQ(program.Run("select current_schema() || ' ' || current_setting('lock_timeout')"),
                  expected)
            << text;
    }
}

TEST_F(ServerTest, AsksThePersonForNameAndPassword) {
    constexpr int kUser = 454, kPassword = 455;
    other.Run("drop role if exists guarded");
    other.Run("create role guarded login password 'right'");
    std::string shown;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& dialog) {
        char user[40], password[40];
        GetWindowText(GetDlgItem(dialog.window, kUser), user, sizeof user);
        GetWindowText(GetDlgItem(dialog.window, kPassword), password, sizeof password);
        SetDlgItemText(dialog.window, kPassword, shown.empty() ? "wrong" : "right");
        shown += user + std::string("|") + password + " ";
        return IDOK;
    });
    VTransaction transaction;
    transaction.Create("ODBC");
    transaction.SetConnectParams(ConnectText("").c_str());
    transaction.SetUserid("guarded");
    EXPECT_TRUE(transaction.Connect()) << TellErrors(transaction);
    EXPECT_EQ(shown, "guarded| guarded| ");
    EXPECT_EQ(transaction.GetPassword(), "");
    testing_platform::AnswerDialogs([](const auto&) { return IDCANCEL; });
    EXPECT_FALSE(transaction.Connect());
    EXPECT_EQ(TellErrors(transaction), "");
    transaction.SetLoginPrompt(VTLoginPrompt::Never);
    EXPECT_FALSE(transaction.Connect());
    testing_platform::AnswerDialogs(nullptr);
}

TEST_F(ServerTest, TellsAWrongPasswordButNotWhichOne) {
    other.Run("drop role if exists guarded");
    other.Run("create role guarded login password 'right'");
    VTransaction transaction;
    transaction.Create("ODBC");
    transaction.SetConnectParams(ConnectText("").c_str());
    transaction.SetUserid("guarded");
    transaction.SetPassword("wr;}ong");
    EXPECT_FALSE(transaction.Connect());
    const std::string errors = TellErrors(transaction);
    EXPECT_NE(errors.find("password authentication failed"), errors.npos) << errors;
    EXPECT_EQ(errors.find("ong"), errors.npos) << errors;
    EXPECT_EQ(transaction.GetConnectParams(), ConnectText("").c_str());
    transaction.SetPassword("right");
    EXPECT_TRUE(transaction.Connect()) << TellErrors(transaction);

    VTransaction again;
    again.Create("ODBC");
    again.SetConnectParams(ConnectText("UID=guarded;PWD=right").c_str());
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(again.Connect()) << TellErrors(again);
        const std::string parameters = again.GetConnectParams().GetAnsiText();
        EXPECT_EQ(parameters.find("right"), parameters.npos) << parameters;
    }
}

}  // namespace
