#include <algorithm>
#include <cstring>
#include <random>
#include <sys/wait.h>
#include <thread>

#include "odbc.h"

namespace {

// --- Moving ---

// What a cursor over some rows has to show.
class Expected {
public:
    Expected(std::vector<int> rows, int size) : rows(std::move(rows)), fSize(size) {}

    std::vector<int> Move(UWORD direction, int offset) {
        int count = static_cast<int>(rows.size());
        switch (direction) {
        case SQL_FETCH_NEXT:
            return Show(IsInside() ? fFirst + fSize - fRemoved : std::max(fFirst, 0));
        case SQL_FETCH_FIRST: return Show(0);
        case SQL_FETCH_LAST: return Show(std::max(count - fSize, 0));
        case SQL_FETCH_PRIOR:
            if (fFirst == kAfter)
                return Show(std::max(count - fSize, 0));
            return Show(fFirst > 0 ? std::max(fFirst - fSize, 0) : kBefore);
        case SQL_FETCH_ABSOLUTE:
            return offset < 0 ? ShowNear(count + offset, -offset) : Show(offset - 1);
        default:
            if (IsInside())
                return fFirst == 0 && offset < 0 ? Show(kBefore)
                                                 : ShowNear(fFirst + offset, -offset);
            if (fFirst == kBefore)
                return Show(std::max(offset, 0) - 1);
            return offset < 0 ? ShowNear(count + offset, -offset) : Show(kAfter);
        }
    }

    void Remove(int row) {
        rows.erase(std::find(rows.begin(), rows.end(), row));
        ++fRemoved;
    }

    std::vector<int> rows;

private:
    static constexpr int kBefore = -1;
    static constexpr int kAfter = 1000;

    bool IsInside() const { return fFirst != kBefore && fFirst != kAfter; }

    // A rowset that would begin before the first row, but by less than its size, begins there.
    std::vector<int> ShowNear(int first, int distance) {
        return Show(first >= 0 ? first : distance > fSize ? kBefore : 0);
    }
    std::vector<int> Show(int first) {
        int count = static_cast<int>(rows.size());
        fFirst = first >= count ? kAfter : first;
        fRemoved = 0;
        if (!IsInside())
            return {};
        return {rows.begin() + first, rows.begin() + std::min(first + fSize, count)};
    }

    int fSize;
    int fFirst = kBefore;
    int fRemoved = 0;
};

struct Moves {
    const char* sql;
    int size;
};

class OdbcMoveTest : public OdbcTest, public testing::WithParamInterface<Moves> {};

TEST_P(OdbcMoveTest, ReachTheRightRowsWithAddsAndDeletesBetween) {
    auto [sql, size] = GetParam();
    outsider.Run("create table t (id integer primary key, name varchar(20));"
                 "with n(i) as (values (1) union all select i + 1 from n where i < 25)"
                 "insert into t select i * 3, 'row ' || (i * 7 % 25) from n");
    std::vector<int> rows;
    for (const std::string& id : Split(outsider.Run(sql)))
        rows.push_back(std::stoi(id));
    ASSERT_EQ(rows.size(), 25);
    Expected expected(rows, size);

    HSTMT statement = program.MakeStatement(size);
    program.Run(statement, sql);
    std::vector<SDWORD> ids(size + 1), lengths(size + 1);
    std::vector<UWORD> status(size);
    SQLBindCol(statement, 1, SQL_C_SLONG, ids.data(), 0, lengths.data());

    std::mt19937 random(size);
    auto pick = [&](int least, int most) {
        return std::uniform_int_distribution<int>(least, most)(random);
    };
    constexpr int kDeleted = 0;
    std::vector<int> shown;
    int nextId = 1000;
    for (int step = 0; step < 3000; ++step) {
        SCOPED_TRACE(step);
        if (shown.empty() || pick(0, 9) > 1) {
            auto direction = static_cast<UWORD>(pick(SQL_FETCH_NEXT, SQL_FETCH_RELATIVE));
            int offset = pick(-30, 30);
            shown = expected.Move(direction, offset);
            UDWORD count;
            RETCODE result = SQLExtendedFetch(statement, direction, offset, &count, status.data());
            ASSERT_EQ(result, shown.empty() ? SQL_NO_DATA_FOUND : SQL_SUCCESS)
                << direction << " " << offset << program.TakeErrors(statement);
            ASSERT_EQ(std::vector<int>(ids.begin(), ids.begin() + count), shown)
                << direction << " " << offset;
            ASSERT_EQ(std::count(status.begin(), status.end(), SQL_ROW_SUCCESS), count);
        } else if (expected.rows.size() > 25) {
            int row = pick(0, static_cast<int>(shown.size()) - 1);
            if (shown[row] == kDeleted)
                continue;
            ASSERT_EQ(SQLSetPos(statement, row + 1, SQL_DELETE, SQL_LOCK_NO_CHANGE), SQL_SUCCESS)
                << program.TakeErrors(statement);
            expected.Remove(std::exchange(shown[row], kDeleted));
        } else {
            ids[size] = nextId;
            lengths[size] = 0;
            ASSERT_EQ(SQLSetPos(statement, size + 1, SQL_ADD, SQL_LOCK_NO_CHANGE), SQL_SUCCESS)
                << program.TakeErrors(statement);
            expected.rows.push_back(nextId++);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Cursors, OdbcMoveTest,
                         testing::Values(Moves{"select id from t", 1}, Moves{"select id from t", 7},
                                         Moves{"select id from t", 10},
                                         Moves{"select id from t order by name", 1},
                                         Moves{"select id from t order by name", 7},
                                         Moves{"select id from t where name <> 'x'", 10}));

// --- Changing rows ---

struct Sharing {
    const char* journalMode;
    bool commitsAutomatically;
};

// The program changes rows that it sees, while an outsider changes, deletes and adds rows all the
// time. The table keeps a log of what happened to which row.
class OdbcSharedTest : public OdbcTest, public testing::WithParamInterface<Sharing> {
protected:
    OdbcSharedTest() {
        outsider.Run(std::string("pragma journal_mode = ") + GetParam().journalMode);
        SQLSetConnectOption(program.connection, SQL_AUTOCOMMIT, GetParam().commitsAutomatically);
        outsider.Run("create table t (id integer primary key, name varchar(40));"
                     "create table log (id, before, after);"
                     "create trigger updated after update on t begin "
                     "insert into log values (old.id, old.name, new.name); end;"
                     "create trigger deleted after delete on t begin "
                     "insert into log values (old.id, old.name, null); end;"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 50)"
                     "insert into t select i, 'first' || i from n");
    }

    // Works until the test is over.
    void Disturb() {
        Outsider other(file);
        std::mt19937 random(1);
        for (int i = 0; !isOver; ++i) {
            std::string rows = " where id % 10 = " + std::to_string(random() % 10);
            std::string name = std::to_string(i) + "-' || ";
            other.Run(random() % 4 ? "update t set name = 'other" + name + "id" + rows
                                   : "delete from t" + rows);
            other.Run("with n(i) as (values (1) union all select i + 1 from n where i < 50)"
                      "insert or ignore into t select i, 'again" +
                      name + "i from n");
            ++rounds;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    void WaitForDisturbance() {
        for (int before = rounds; rounds == before;)
            std::this_thread::sleep_for(std::chrono::microseconds(100));
    }

    std::atomic<int> rounds = 0;
    std::atomic<bool> isOver = false;
};

TEST_P(OdbcSharedTest, ChangesHitExactlyTheRowShown) {
    constexpr int kSize = 5;
    HSTMT statement = program.MakeStatement(kSize), other = program.MakeStatement();
    SQLSetCursorName(statement, Sql("shown"), SQL_NTS);
    SDWORD ids[kSize], idLengths[kSize], nameLengths[kSize];
    char names[kSize][41];
    UWORD status[kSize];
    SQLBindCol(statement, 1, SQL_C_SLONG, ids, 0, idLengths);
    SQLBindCol(statement, 2, SQL_C_CHAR, names, sizeof *names, nameLengths);

    std::thread disturber([this] { Disturb(); });
    std::mt19937 random(2);
    std::vector<std::string> hits, misses;
    bool isInTransaction = false;
    for (int step = 0; step < 1000; ++step) {
        SCOPED_TRACE(step);
        if (step % 50 == 0) {
            SQLFreeStmt(statement, SQL_CLOSE);
            program.Run(statement, "select id, name from t order by name");
        }
        RETCODE result =
            SQLExtendedFetch(statement, SQL_FETCH_ABSOLUTE, random() % 20 + 1, nullptr, status);
        EXPECT_EQ(result, SQL_SUCCESS) << program.TakeErrors(statement);
        UWORD row = random() % kSize;
        if (status[row] != SQL_ROW_SUCCESS)
            continue;
        if (!isInTransaction)
            WaitForDisturbance();
        isInTransaction = !GetParam().commitsAutomatically;

        std::string shown = names[row], token = "mine" + std::to_string(step);
        HSTMT failing = statement;
        switch (random() % 8) {
        default:
            std::strcpy(names[row], token.c_str());
            nameLengths[row] = SQL_NTS;
            idLengths[row] = SQL_IGNORE;
            result = SQLSetPos(statement, row + 1, SQL_UPDATE, SQL_LOCK_NO_CHANGE);
            break;
        case 0:
        case 1:
        case 2:
            EXPECT_EQ(SQLSetPos(statement, row + 1, SQL_POSITION, SQL_LOCK_NO_CHANGE), SQL_SUCCESS);
            failing = other;
            result = SQLExecDirect(
                other, Sql("update t set name = '" + token + "' where current of shown"), SQL_NTS);
            break;
        case 3:
            token = "null";
            result = SQLSetPos(statement, row + 1, SQL_DELETE, SQL_LOCK_NO_CHANGE);
        }

        std::string after = token == "null" ? token : "'" + token + "'";
        if (result == SQL_SUCCESS) {
            hits.push_back("id = " + std::to_string(ids[row]) + " and before = '" + shown +
                           "' and after is " + after);
        } else {
            EXPECT_EQ(program.TakeState(failing), "01001");
            misses.push_back("after = " + after);
        }
        if (random() % 4 == 0) {
            SQLTransact(nullptr, program.connection, SQL_COMMIT);
            isInTransaction = false;
        }
    }
    SQLTransact(nullptr, program.connection, SQL_COMMIT);
    isOver = true;
    disturber.join();
    EXPECT_GT(hits.size(), 100);
    EXPECT_FALSE(misses.empty());
    for (const std::string& hit : hits)
        EXPECT_EQ(outsider.Run("select count(*) from log where " + hit), "1") << hit;
    for (const std::string& miss : misses)
        EXPECT_EQ(outsider.Run("select count(*) from log where " + miss), "0") << miss;
}

INSTANTIATE_TEST_SUITE_P(Sharing, OdbcSharedTest,
                         testing::Values(Sharing{"delete", true}, Sharing{"delete", false},
                                         Sharing{"wal", true}, Sharing{"wal", false}));

// --- One cursor after the other ---

class OdbcCursorTest : public OdbcTest {
protected:
    OdbcCursorTest() {
        outsider.Run("create table t (id integer primary key, name varchar(20));"
                     "insert into t values (1, 'one'), (2, 'two'), (3, 'three'), (4, 'four')");
        SQLBindCol(statement, 1, SQL_C_SLONG, &id, 0, &idLength);
        SQLBindCol(statement, 2, SQL_C_CHAR, name, sizeof name, &nameLength);
    }

    RETCODE Fetch(UWORD direction, SDWORD offset = 0) {
        return SQLExtendedFetch(statement, direction, offset, nullptr, &status);
    }
    RETCODE Set(UWORD operation, UWORD row = 1) {
        return SQLSetPos(statement, row, operation, SQL_LOCK_NO_CHANGE);
    }

    HSTMT statement = program.MakeStatement();
    SDWORD id, idLength, nameLength;
    char name[21];
    UWORD status;
};

TEST_F(OdbcCursorTest, SurvivesTheEndOfTransactions) {
    SQLSetConnectOption(program.connection, SQL_AUTOCOMMIT, 0);
    program.Run(statement, "select * from t");
    Fetch(SQL_FETCH_ABSOLUTE, 2);
    EXPECT_EQ(Set(SQL_DELETE), SQL_SUCCESS);
    Fetch(SQL_FETCH_RELATIVE, 0);
    EXPECT_EQ(id, 3);
    id = 20;
    EXPECT_EQ(Set(SQL_ADD), SQL_SUCCESS);
    EXPECT_EQ(Fetch(SQL_FETCH_LAST), SQL_SUCCESS);
    EXPECT_EQ(id, 20);
    Fetch(SQL_FETCH_ABSOLUTE, 2);

    EXPECT_EQ(SQLTransact(nullptr, program.connection, SQL_ROLLBACK), SQL_SUCCESS);
    EXPECT_EQ(Fetch(SQL_FETCH_RELATIVE, 0), SQL_SUCCESS);
    EXPECT_EQ(id, 3);
    EXPECT_EQ(Fetch(SQL_FETCH_PRIOR), SQL_SUCCESS);
    EXPECT_EQ(id, 2);
    EXPECT_EQ(Fetch(SQL_FETCH_LAST), SQL_SUCCESS);
    EXPECT_EQ(id, 4);

    EXPECT_EQ(Set(SQL_DELETE), SQL_SUCCESS);
    EXPECT_EQ(SQLTransact(program.environment, nullptr, SQL_COMMIT), SQL_SUCCESS);
    EXPECT_EQ(Fetch(SQL_FETCH_LAST), SQL_SUCCESS);
    EXPECT_EQ(id, 3);
    EXPECT_EQ(outsider.Run("select id from t"), "1 2 3");
}

TEST_F(OdbcCursorTest, TellsWhatOthersDidToItsRows) {
    program.Run(statement, "select * from t order by id");
    Fetch(SQL_FETCH_FIRST);
    outsider.Run("delete from t where id = 1; update t set name = 'deux' where id = 2");
    EXPECT_EQ(Set(SQL_DELETE), SQL_ERROR);
    EXPECT_EQ(program.TakeErrors(statement), "01001 [Vantrel][ODBC] The row has been deleted.\n");
    EXPECT_EQ(Set(SQL_REFRESH, 0), SQL_SUCCESS);
    EXPECT_EQ(status, SQL_ROW_DELETED);
    EXPECT_EQ(Fetch(SQL_FETCH_ABSOLUTE, 2), SQL_SUCCESS);
    EXPECT_STREQ(name, "deux");
    EXPECT_EQ(SQLFetch(statement), SQL_SUCCESS);  // which steps over deleted rows
    EXPECT_EQ(id, 3);
    // A new row may get the key of a deleted one, and isn't shown in its place as well.
    outsider.Run("delete from t where id = 4");
    id = 4;
    EXPECT_EQ(Set(SQL_ADD), SQL_SUCCESS) << program.TakeErrors(statement);
    Fetch(SQL_FETCH_ABSOLUTE, 4);
    EXPECT_EQ(status, SQL_ROW_DELETED);
    EXPECT_EQ(Fetch(SQL_FETCH_LAST), SQL_SUCCESS);
    EXPECT_EQ(id, 4);
}

TEST_F(OdbcCursorTest, TellsWhenATableHasOtherColumns) {
    const char* reason =
        "S1000 [Vantrel][ODBC] The table's columns have changed. The query must be "
        "opened again.\n";
    for (const char* change : {"add column more integer", "drop column more"}) {
        program.Run(statement, "select * from t");
        Fetch(SQL_FETCH_FIRST);
        outsider.Run(std::string("alter table t ") + change);
        EXPECT_EQ(Set(SQL_UPDATE), SQL_ERROR);
        EXPECT_EQ(program.TakeErrors(statement), reason);
        EXPECT_EQ(Fetch(SQL_FETCH_LAST), SQL_ERROR);
        EXPECT_EQ(program.TakeErrors(statement), reason);
        SQLFreeStmt(statement, SQL_CLOSE);
    }
}

TEST_F(OdbcCursorTest, OpensWithColumnsThatOthersHaveJustAdded) {
    program.Run(statement, "select * from t");
    SQLFreeStmt(statement, SQL_CLOSE);
    outsider.Run("alter table t add column more integer");
    program.Run(statement, "select * from t");
    SWORD columns = 0;
    SQLNumResultCols(statement, &columns);
    EXPECT_EQ(columns, 3);
}

TEST_F(OdbcCursorTest, FollowsARowWhoseKeyChanges) {
    program.Run(statement, "select * from t");
    Fetch(SQL_FETCH_ABSOLUTE, 2);
    id = 200;
    nameLength = SQL_IGNORE;
    EXPECT_EQ(Set(SQL_UPDATE), SQL_SUCCESS) << program.TakeErrors(statement);
    std::strcpy(name, "again");
    nameLength = SQL_NTS;
    idLength = SQL_IGNORE;
    EXPECT_EQ(Set(SQL_UPDATE), SQL_SUCCESS) << program.TakeErrors(statement);
    EXPECT_EQ(outsider.Run("select * from t where id = 200"), "200|again");

    HSTMT other = program.MakeStatement();
    char cursor[30];
    SQLGetCursorName(statement, reinterpret_cast<UCHAR*>(cursor), sizeof cursor, nullptr);
    program.Run(other, std::string("update t set id = 201 where current of ") + cursor);
    Fetch(SQL_FETCH_LAST);
    EXPECT_EQ(id, 4);
    Fetch(SQL_FETCH_ABSOLUTE, 2);
    EXPECT_EQ(id, 201);
    EXPECT_EQ(Set(SQL_DELETE), SQL_SUCCESS) << program.TakeErrors(statement);
    EXPECT_EQ(outsider.Run("select id from t"), "1 3 4");
}

TEST_F(OdbcCursorTest, KeepsBookmarksThroughDeletions) {
    SQLSetStmtOption(statement, SQL_USE_BOOKMARKS, 1);
    program.Run(statement, "select * from t");
    UDWORD bookmark, number;
    SDWORD length;
    Fetch(SQL_FETCH_ABSOLUTE, 3);
    EXPECT_EQ(SQLGetData(statement, 0, SQL_C_BOOKMARK, &bookmark, 4, &length), SQL_SUCCESS);
    Fetch(SQL_FETCH_FIRST);
    Set(SQL_DELETE);
    Fetch(SQL_FETCH_LAST);
    EXPECT_EQ(Fetch(SQL_FETCH_BOOKMARK, bookmark), SQL_SUCCESS);
    EXPECT_EQ(id, 3);
    SQLGetStmtOption(statement, SQL_ROW_NUMBER, &number);
    EXPECT_EQ(number, 2);
    Set(SQL_DELETE);
    EXPECT_EQ(Fetch(SQL_FETCH_BOOKMARK, bookmark), SQL_ERROR);
}

TEST_F(OdbcCursorTest, CountsWithoutWritingToBuffers) {
    SDWORD count;
    program.Run(statement, "select * from t");
    EXPECT_EQ(SQLRowCount(statement, &count), SQL_SUCCESS);
    EXPECT_EQ(count, 4);
    SQLSetStmtOption(statement, SQL_RETRIEVE_DATA, 0);
    id = 77;
    EXPECT_EQ(Fetch(SQL_FETCH_LAST), SQL_SUCCESS);
    EXPECT_EQ(id, 77);
    EXPECT_EQ(program.ReadColumn(statement, 2), "four");
}

TEST_F(OdbcCursorTest, ShowsWhatTheDatabaseMadeOfAChange) {
    outsider.Run("create trigger loud after update on t begin "
                 "update t set name = upper(new.name) where id = new.id; end");
    program.Run(statement, "select * from t");
    Fetch(SQL_FETCH_FIRST);
    for (const char* text : {"a", "b"}) {
        std::strcpy(name, text);
        nameLength = SQL_NTS;
        EXPECT_EQ(Set(SQL_UPDATE), SQL_SUCCESS) << program.TakeErrors(statement);
    }
    EXPECT_EQ(program.ReadColumn(statement, 2), "B");
}

// Which selects can be changed, and that all of them show the rows that the database would return.
TEST_F(OdbcCursorTest, ShowsTheRowsOfAnySelect) {
    outsider.Run("create table \"odd [name\" (\"a b\" int, \"select\" text);"
                 "insert into \"odd [name\" values (1, 'x''y'), (2, '? -- no comment');"
                 "create view v as select * from t; create table w (a primary key) without rowid;"
                 "insert into w values (5)");
    struct {
        std::string sql;
        bool isUpdatable;
    } selects[] = {
        {"select * from t", true},
        {"SELECT t.name, id * 2 AS double FROM t WHERE id > 1 ORDER BY double DESC", true},
        {"select x.*, 'from' from main.t as x where (id in (select 3 union select 4)) limit 1",
         true},
        {"select \"a b\", [select] from \"odd [name\" -- comment ?\n order by 1 desc;", true},
        {"select case when id = 1 then 'first' else 'later' end from t /* all */", true},
        {"select id, name from t order by name for update of name", true},
        {"select 1 from t where name like '%o%' and not id = 4", true},
        {"select count(*), max(name) from t", false},
        {"select distinct id % 2 from t", false},
        {"select id % 2, count(*) from t group by 1 having count(*) > 1", false},
        {"select a.id, b.id from t a join t b on a.id = b.id + 1", false},
        {"select a.id, b.id from t a, t b where a.id = b.id", false},
        {"select a.id, b.name from {oj t a left outer join t b on a.id = b.id + 2}", false},
        {"select id, (select count(*) from t b where b.id < t.id) from t", false},
        {"select id, row_number() over (order by id desc) from t", false},
        {"select id from t union all select 9", false},
        {"with n as (select 1 i) select i from n", false},
        {"select * from v", false},
        {"select * from w", false},
        {"select * from (select name from t)", false},
        {"select {fn upper(name)} from t where {d '1999-12-31'} = '1999-12-31'", true},
        {"values (1, 'a'), (2, 'b')", false},
    };
    HSTMT reader = program.MakeStatement();
    for (const auto& [sql, isUpdatable] : selects) {
        SCOPED_TRACE(sql);
        EXPECT_EQ(SQLExecDirect(reader, Sql(sql), SQL_NTS),
                  isUpdatable ? SQL_SUCCESS : SQL_SUCCESS_WITH_INFO)
            << program.TakeErrors(reader);
        UDWORD type;
        SQLGetStmtOption(reader, SQL_CURSOR_TYPE, &type);
        EXPECT_EQ(type, isUpdatable ? SQL_CURSOR_KEYSET_DRIVEN : SQL_CURSOR_STATIC);

        std::string plain = sql;
        for (const char* braces : {"{oj ", "{fn ", "{d ", "}", " for update of name"})
            for (size_t at; (at = plain.find(braces)) != plain.npos;)
                plain.erase(at, std::strlen(braces));
        EXPECT_EQ(program.Read(reader), outsider.Run(plain));
        SQLFreeStmt(reader, SQL_CLOSE);
    }
}

// More columns than a function of the database has arguments.
TEST_F(OdbcCursorTest, ShowsAndChangesVeryWideRows) {
    std::string names, values;
    for (int i = 0; i < 250; ++i) {
        names += (i ? ", c" : "c") + std::to_string(i);
        values += (i ? ", n + " : "n + ") + std::to_string(i);
    }
    outsider.Run("create table wide (" + names +
                 "); with r(n) as (values (1) union all select n + 1 from r where n < 50)"
                 "insert into wide select " +
                 values + " from r; delete from wide where c0 = 25");
    SQLFreeStmt(statement, SQL_UNBIND);
    program.Run(statement, "select * from wide");
    EXPECT_EQ(program.Read(statement), outsider.Run("select * from wide"));
    SQLBindCol(statement, 250, SQL_C_SLONG, &id, 0, &idLength);
    EXPECT_EQ(Fetch(SQL_FETCH_ABSOLUTE, 30), SQL_SUCCESS);
    EXPECT_EQ(id, 31 + 249);
    id = -1;
    EXPECT_EQ(Set(SQL_UPDATE), SQL_SUCCESS) << program.TakeErrors(statement);
    EXPECT_EQ(outsider.Run("select c0 from wide where c249 = -1"), "31");
}

// What doesn't fit into memory lies in a file.
TEST_F(OdbcCursorTest, ScrollsThroughLongCopies) {
    program.Run("with r(n) as (values (10) union all select n + 1 from r where n < 20009)"
                "insert into t select n, 'row ' || n from r");
    SQLSetStmtOption(statement, SQL_ROWSET_SIZE, 1);
    EXPECT_EQ(SQLExecDirect(statement, Sql("select distinct id, name from t"), SQL_NTS),
              SQL_SUCCESS_WITH_INFO);
    for (int row : {20004, 5, 10000, 9999, 20004, 1}) {
        EXPECT_EQ(Fetch(SQL_FETCH_ABSOLUTE, row), SQL_SUCCESS);
        EXPECT_EQ(id, row < 5 ? row : row + 5);
    }
    EXPECT_EQ(Fetch(SQL_FETCH_ABSOLUTE, 20005), SQL_NO_DATA_FOUND);
    EXPECT_EQ(Set(SQL_DELETE), SQL_ERROR);
}

TEST_F(OdbcCursorTest, ReadsOnWhileOthersChangeTheTable) {
    outsider.Run("with r(n) as (values (10) union all select n + 2 from r where n < 9998)"
                 "insert into t select n, 'row ' || n from r");
    program.Run(statement, "select * from t");
    for (int i = 0; i < 1000; ++i)
        EXPECT_EQ(SQLFetch(statement), SQL_SUCCESS);
    outsider.Run("delete from t where id between 5000 and 5999; "
                 "insert into t select id + 1, 'new' from t where id >= 9000");
    SDWORD before = id;
    int count = 0;
    for (; SQLFetch(statement) == SQL_SUCCESS; ++count, before = id)
        ASSERT_GT(id, before);
    EXPECT_EQ(id, 9999);
    EXPECT_GT(count, 4000 - 500);
    EXPECT_EQ(Fetch(SQL_FETCH_ABSOLUTE, 500), SQL_SUCCESS);
    EXPECT_EQ(id, 10 + 2 * (500 - 5));
}

}  // namespace
