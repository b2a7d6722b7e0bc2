#include <algorithm>
#include <csignal>
#include <cstring>
#include <fstream>
#include <random>
#include <string_view>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>

#include "odbc.h"
#include "testing.h"
#include "winbase.h"
#include "winreg.h"

namespace {

class OdbcListTest : public OdbcTest {
protected:
    OdbcListTest() {
        outsider.Run("create table people (id integer primary key, name varchar(20) not null);"
                     "create table [my orders] (buyer int references people on delete cascade,"
                     " day date, price decimal(10, 2), notes text, unique (buyer, day));"
                     "create view buyers as select * from people");
    }

    // What a call listed.
    std::string Read(RETCODE result) {
        EXPECT_EQ(result, SQL_SUCCESS) << program.TakeErrors(statement);
        std::string rows = program.Read(statement);
        SQLFreeStmt(statement, SQL_CLOSE);
        return rows;
    }

    HSTMT statement = program.MakeList();
};

TEST_F(OdbcListTest, TellsWhatThereIsInTheDatabase) {
    EXPECT_EQ(Read(SQLTables(statement, nullptr, 0, nullptr, 0, nullptr, 0, Sql("'TABLE', 'VIEW'"),
                             SQL_NTS)),
              "||my orders|TABLE|null ||people|TABLE|null ||buyers|VIEW|null");
    EXPECT_EQ(
        Read(SQLTables(statement, nullptr, 0, nullptr, 0, Sql("P_opl%"), SQL_NTS, nullptr, 0)),
        "||people|TABLE|null");
    EXPECT_EQ(
        Read(SQLColumns(statement, nullptr, 0, nullptr, 0, Sql("my orders"), SQL_NTS, nullptr, 0)),
        "||my orders|buyer|4|INT|10|4|0|10|1|null "
        "||my orders|day|9|date|10|6|0|null|1|null "
        "||my orders|price|3|decimal(10, 2)|10|12|2|10|1|null "
        "||my orders|notes|-1|TEXT|65535|65535|0|null|1|null");
    EXPECT_EQ(Read(SQLPrimaryKeys(statement, nullptr, 0, nullptr, 0, Sql("PEOPLE"), SQL_NTS)),
              "||people|id|1|null");
    EXPECT_EQ(Read(SQLForeignKeys(statement, nullptr, 0, nullptr, 0, Sql("people"), SQL_NTS,
                                  nullptr, 0, nullptr, 0, nullptr, 0)),
              "||people|id|||my orders|buyer|1|1|0|null|null");
    EXPECT_EQ(Read(SQLStatistics(statement, nullptr, 0, nullptr, 0, Sql("my orders"), SQL_NTS,
                                 SQL_INDEX_UNIQUE, SQL_QUICK)),
              "||my orders|null|null|null|0|null|null|null|null|null|null "
              "||my orders|0||sqlite_autoindex_my orders_1|3|1|buyer|A|null|null|null "
              "||my orders|0||sqlite_autoindex_my orders_1|3|2|day|A|null|null|null");
    EXPECT_EQ(Read(SQLGetTypeInfo(statement, SQL_DATE)),
              "date|9|10|'|'|null|1|1|3|null|0|0|null|null|null");
    EXPECT_EQ(Read(SQLProcedures(statement, nullptr, 0, nullptr, 0, nullptr, 0)), "");
}

// --- Connecting ---

class OdbcConnectTest : public OdbcTest {
protected:
    OdbcConnectTest() {
        SQLAllocConnect(program.environment, &connection);
        HKEY key;
        RegCreateKey(HKEY_CURRENT_USER, "Software\\ODBC\\ODBC.INI\\Shop", &key);
        RegSetValueEx(key, "Database", 0, REG_SZ, file.c_str(), file.size() + 1);
        RegSetValueEx(key, "Description", 0, REG_SZ, "Orders and people", 18);
        RegCloseKey(key);
    }
    ~OdbcConnectTest() override {
        SQLDisconnect(connection);
        SQLFreeConnect(connection);
    }

    // The completed text, or the state of the failure.
    std::string Connect(const std::string& text) {
        UCHAR completed[1024] = "";
        SQLDisconnect(connection);
        if (SQLDriverConnect(connection, nullptr, Sql(text), SQL_NTS, completed, sizeof completed,
                             nullptr, SQL_DRIVER_COMPLETE_REQUIRED) == SQL_SUCCESS)
            return reinterpret_cast<char*>(completed);
        UCHAR state[6] = "";
        SQLError(nullptr, connection, nullptr, state, nullptr, nullptr, 0, nullptr);
        return reinterpret_cast<char*>(state);
    }

    HDBC connection;
};

TEST_F(OdbcConnectTest, FindsFilesAndDataSources) {
    EXPECT_EQ(Connect("UID=;PWD=;DSN=Shop;"), "DSN=Shop;");
    EXPECT_EQ(Connect("uid=me;pwd={a;b};password=c;dsn=shop;APP={x;}}y};"),
              "UID=me;DSN=shop;APP={x;}}y};");
    EXPECT_EQ(Connect(" DATABASE = " + file + " "), "DATABASE=" + file + ";");
    EXPECT_EQ(Connect("UID=;PWD=;DSN=;"), "IM002");
    EXPECT_EQ(Connect("DSN=Nobody"), "IM002");
    EXPECT_EQ(Connect("DATABASE=/nowhere/at/all.db"), "08001");
    EXPECT_EQ(Connect("DATABASE=file:" + file + "?mode=memory"), "08001");
    std::ofstream(file + ".txt") << std::string(1000, 'x');
    EXPECT_EQ(Connect("DATABASE=" + file + ".txt"), "08001");
    EXPECT_EQ(SQLConnect(connection, Sql("Shop"), SQL_NTS, nullptr, 0, nullptr, 0), SQL_SUCCESS);
    EXPECT_EQ(SQLFreeConnect(connection), SQL_ERROR);

    // The system may have others.
    UCHAR name[256], description[256];
    std::string found;
    for (UWORD direction = SQL_FETCH_FIRST;
         SQLDataSources(program.environment, direction, name, sizeof name, nullptr, description,
                        sizeof description, nullptr) == SQL_SUCCESS;
         direction = SQL_FETCH_NEXT)
        if (std::strcmp(reinterpret_cast<char*>(name), "Shop") == 0)
            found += reinterpret_cast<char*>(description);
    EXPECT_EQ(found, "Orders and people");
}

TEST_F(OdbcConnectTest, AsksThePersonForTheFile) {
    constexpr int kFile = 452;
    std::string asked, named;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& dialog) {
        char text[300];
        GetWindowText(GetDlgItem(dialog.window, kFile), text, sizeof text);
        asked +=
            std::string(text) + (IsWindowEnabled(GetDlgItem(dialog.window, IDOK)) ? "! " : "? ");
        SetDlgItemText(dialog.window, kFile, named.c_str());
        return named.empty() ? IDCANCEL : IDOK;
    });
    auto connect = [&](const std::string& text, UWORD prompt) {
        UCHAR completed[300] = "";
        SQLDisconnect(connection);
        const RETCODE result = SQLDriverConnect(connection, nullptr, Sql(text), SQL_NTS, completed,
                                                sizeof completed, nullptr, prompt);
        return std::to_string(result) + ' ' + reinterpret_cast<char*>(completed);
    };
    EXPECT_EQ(connect("DSN=Shop", SQL_DRIVER_COMPLETE), "0 DSN=Shop;");
    EXPECT_EQ(connect("", SQL_DRIVER_NOPROMPT), "-1 ");
    EXPECT_EQ(asked, "");
    EXPECT_EQ(connect("", SQL_DRIVER_COMPLETE), "100 ");
    EXPECT_EQ(connect("DATABASE=C:\\nowhere\\at\\all.db", SQL_DRIVER_COMPLETE), "100 ");
    named = file;
    EXPECT_EQ(connect("DSN=Nobody", SQL_DRIVER_COMPLETE), "0 DSN=Nobody;DATABASE=" + file + ";");
    EXPECT_EQ(connect("DATABASE=a.db;APP=x", SQL_DRIVER_PROMPT), "0 APP=x;DATABASE=" + file + ";");
    EXPECT_EQ(asked, "? /nowhere/at/all.db! ? a.db! ");
    testing_platform::AnswerDialogs(nullptr);
}

TEST_F(OdbcConnectTest, IsAModuleOfTheSystem) {
    HMODULE module = LoadLibrary("ODBC32");
    EXPECT_EQ(GetProcAddress(module, "SQLExtendedFetch"),
              reinterpret_cast<FARPROC>(&SQLExtendedFetch));
}

TEST_F(OdbcConnectTest, TellsAboutTheDriver) {
    HENV environment = nullptr;
    SWORD length;
    EXPECT_EQ(SQLGetInfo(connection, SQL_DRIVER_HENV, &environment, 4, nullptr), SQL_SUCCESS);
    EXPECT_EQ(environment, program.environment);
    UDWORD directions = 0;
    EXPECT_EQ(SQLGetInfo(connection, SQL_FETCH_DIRECTION, &directions, 4, &length), SQL_SUCCESS);
    EXPECT_EQ(directions, 0xBF);
    UWORD behavior[2] = {0, 0x5555};
    EXPECT_EQ(SQLGetInfo(connection, SQL_CURSOR_COMMIT_BEHAVIOR, behavior, 2, &length),
              SQL_SUCCESS);
    EXPECT_EQ(behavior[0], 2);
    EXPECT_EQ(behavior[1], 0x5555);
    EXPECT_EQ(SQLGetInfo(connection, 999, &directions, 4, &length), SQL_ERROR);
}

TEST_F(OdbcConnectTest, DropsStatementsAndRollsBackAtTheEnd) {
    program.Run("create table t (a)");
    SQLSetConnectOption(program.connection, SQL_AUTOCOMMIT, 0);
    HSTMT statement = program.MakeStatement();
    program.Run(statement, "insert into t values (1)");
    EXPECT_EQ(SQLDisconnect(program.connection), SQL_SUCCESS);
    EXPECT_EQ(SQLExecute(statement), SQL_INVALID_HANDLE);
    EXPECT_EQ(outsider.Run("select count(*) from t"), "0");
}

TEST_F(OdbcConnectTest, TracesCallsButNoPasswords) {
    std::string path = file + ".log";
    SQLSetConnectOption(connection, SQL_OPT_TRACEFILE, reinterpret_cast<uintptr_t>(path.c_str()));
    SQLSetConnectOption(connection, SQL_OPT_TRACE, 1);
    Connect("DSN=Shop;UID=me;PWD=secret");
    program.Run("create table traced (a)");
    SQLSetConnectOption(connection, SQL_OPT_TRACE, 0);
    std::ifstream stream(path);
    std::string log(std::istreambuf_iterator<char>(stream), {});
    EXPECT_NE(log.find("SQLDriverConnect("), log.npos);
    EXPECT_NE(log.find("create table traced"), log.npos);
    EXPECT_EQ(log.find("secret"), log.npos);
}

// --- Values ---

class OdbcValueTest : public OdbcTest {
protected:
    HSTMT statement = program.MakeStatement();
};

TEST_F(OdbcValueTest, PassInTheTypesOfTheProgram) {
    program.Run("create table t (i integer, s smallint, d double, m decimal(8,2), c varchar(20), "
                "b varbinary(10), day date, at timestamp, ok bit)");
    SDWORD i = -70000, length = 0, bytes = 3, null = SQL_NULL_DATA, text = SQL_NTS;
    double d = 0.1;
    DATE_STRUCT day{2024, 2, 29};
    TIMESTAMP_STRUCT at{1999, 12, 31, 23, 59, 58, 500'000'000};
    auto bind = [&](UWORD number, SWORD type, SWORD sqlType, const void* value, SDWORD* length) {
        EXPECT_EQ(SQLBindParameter(statement, number, SQL_PARAM_INPUT, type, sqlType, 0, 0,
                                   const_cast<void*>(value), 0, length),
                  SQL_SUCCESS);
    };
    bind(1, SQL_C_SLONG, SQL_INTEGER, &i, nullptr);
    bind(2, SQL_C_CHAR, SQL_SMALLINT, " 12 ", &text);
    bind(3, SQL_C_DEFAULT, SQL_DOUBLE, &d, &length);
    bind(4, SQL_C_CHAR, SQL_DECIMAL, "1234.5", &text);
    bind(5, SQL_C_CHAR, SQL_VARCHAR, "€ für ?", &text);
    bind(6, SQL_C_BINARY, SQL_VARBINARY, "a\0b", &bytes);
    bind(7, SQL_C_DATE, SQL_DATE, &day, &length);
    bind(8, SQL_C_TIMESTAMP, SQL_TIMESTAMP, &at, &length);
    bind(9, SQL_C_CHAR, SQL_BIT, nullptr, &null);
    program.Run(statement, "insert into t values (?, ?, ?, ?, ?, ?, ?, ?, ?)");
    SDWORD count;
    SQLRowCount(statement, &count);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(outsider.Run("select i, s, d, m, c, hex(b), day, at, ok from t"),
              "-70000|12|0.1|1234.5|\u20AC f\u00FCr ?|610062|2024-02-29|1999-12-31 "
              "23:59:58.5|null");

    program.Run(statement, "select * from t");
    EXPECT_EQ(program.Read(statement), "-70000|12|0.1|1234.50|€ für ?|610062|2024-02-29|"
                                       "1999-12-31 23:59:58.5|null");
    SQLFreeStmt(statement, SQL_CLOSE);
    program.Run(statement, "select * from t");
    SQLFetch(statement);
    SQLGetData(statement, 8, SQL_C_TIMESTAMP, &at, 0, &length);
    EXPECT_EQ(at.fraction, 500'000'000);
    EXPECT_EQ(SQLGetData(statement, 8, SQL_C_TIMESTAMP, &at, 0, &length), SQL_NO_DATA_FOUND);
    SQLGetData(statement, 7, SQL_C_DEFAULT, &day, 0, &length);
    EXPECT_EQ(day.day, 29);
    SWORD small = 0;
    EXPECT_EQ(SQLGetData(statement, 1, SQL_C_SSHORT, &small, 0, &length), SQL_ERROR);
    EXPECT_EQ(program.TakeState(statement), "22003");
    EXPECT_EQ(SQLGetData(statement, 4, SQL_C_SSHORT, &small, 0, &length), SQL_SUCCESS_WITH_INFO);
    EXPECT_EQ(program.TakeState(statement), "01004");
    EXPECT_EQ(small, 1234);
}

TEST_F(OdbcValueTest, ShowNothingOfHowAmountsWereCalculated) {
    program.Run("create table t (price numeric(8,2), weight double, "
                "rate numeric(18,8) default 12345678.12345678)");
    const double product = 3 * 1.10;
    for (SWORD type : {SQL_NUMERIC, SQL_DOUBLE})
        SQLBindParameter(statement, type == SQL_NUMERIC ? 1 : 2, SQL_PARAM_INPUT, SQL_C_DOUBLE,
                         type, 0, 0, const_cast<double*>(&product), 0, nullptr);
    program.Run(statement, "insert into t (price, weight) values (?, ?)");
    EXPECT_EQ(outsider.Run("select price = 3.3 from t"), "1");
    program.Run(statement, "select *, 3 * 1.10 from t");
    EXPECT_EQ(program.Read(statement), "3.30|3.3000000000000003|12345678.12345678|3.3");
}

TEST_F(OdbcValueTest, AreRefusedWhenTheyDontSuitTheirColumn) {
    program.Run("create table t (i integer, day date, b blob)");
    program.Run(statement, "select * from t");
    char buffers[3][20] = {"", "", ""};
    SDWORD lengths[3];
    for (UWORD i = 0; i < 3; ++i)
        SQLBindCol(statement, i + 1, SQL_C_CHAR, buffers[i], sizeof buffers[i], &lengths[i]);
    struct {
        int column;
        const char* value;
        const char* state;
    } cases[] = {{0, "12", ""},       {0, "12x", "22005"},        {0, "", "22005"},
                 {1, "2024-1-5", ""}, {1, "2023-02-29", "22008"}, {1, "12:00", "22008"},
                 {2, "00ff", ""},     {2, "0x", "22005"}};
    for (const auto& [column, value, state] : cases) {
        std::fill_n(lengths, 3, SQL_IGNORE);
        std::strcpy(buffers[column], value);
        lengths[column] = SQL_NTS;
        RETCODE result = SQLSetPos(statement, 1, SQL_ADD, SQL_LOCK_NO_CHANGE);
        EXPECT_EQ(result, *state ? SQL_ERROR : SQL_SUCCESS) << value;
        EXPECT_EQ(program.TakeState(statement), state) << value;
    }
    EXPECT_EQ(outsider.Run("select i, day, hex(b) from t"),
              "12|null| null|2024-01-05| null|null|00FF");
}

// A text of 100,000 characters, some of which have several bytes.
std::string MakeLongText() {
    std::string text;
    for (int i = 0; i < 10'000; ++i)
        text += "0123456ä€ ";
    return text;
}

TEST_F(OdbcValueTest, ArriveWholeHoweverLongTheyAre) {
    std::string text = MakeLongText();
    program.Run("create table t (id integer primary key, notes text, name varchar(10))");
    program.Run("insert into t (id) values (1)");

    // Sent in pieces, as an update and as a parameter.
    auto send = [&](HSTMT statement, void* wanted) {
        void* token = nullptr;
        while (SQLParamData(statement, &token) == SQL_NEED_DATA) {
            EXPECT_EQ(token, wanted);
            for (size_t at = 0; at < text.size(); at += 32765)
                SQLPutData(statement, &text[at], std::min<SDWORD>(text.size() - at, 32765));
        }
        EXPECT_EQ(program.TakeErrors(statement), "");
    };
    SQLSetStmtOption(statement, SQL_ROWSET_SIZE, 2);
    program.Run(statement, "select notes, id from t");
    char buffer[2][10];
    SDWORD lengths[2];
    SQLBindCol(statement, 1, SQL_C_CHAR, buffer, sizeof buffer[0], lengths);
    SQLExtendedFetch(statement, SQL_FETCH_NEXT, 0, nullptr, nullptr);
    lengths[0] = SQL_LEN_DATA_AT_EXEC(static_cast<SDWORD>(text.size()));
    EXPECT_EQ(SQLSetPos(statement, 1, SQL_UPDATE, SQL_LOCK_NO_CHANGE), SQL_NEED_DATA);
    send(statement, buffer);
    HSTMT insert = program.MakeStatement();
    SDWORD length = SQL_DATA_AT_EXEC;
    SQLBindParameter(insert, 1, SQL_PARAM_INPUT, SQL_C_CHAR, SQL_LONGVARCHAR, 0, 0, &text, 0,
                     &length);
    EXPECT_EQ(SQLExecDirect(insert, Sql("insert into t (notes) values (?)"), SQL_NTS),
              SQL_NEED_DATA);
    send(insert, &text);
    EXPECT_EQ(outsider.Run("select length(notes) from t"), "100000 100000");

    // Bound, it is cut and tells its full length.
    EXPECT_EQ(SQLExtendedFetch(statement, SQL_FETCH_FIRST, 0, nullptr, nullptr),
              SQL_SUCCESS_WITH_INFO);
    EXPECT_EQ(program.TakeState(statement), "01004");
    EXPECT_EQ(lengths[1], text.size());
    EXPECT_EQ(std::string(buffer[1]), text.substr(0, 9));

    for (SDWORD piece : {2, 40, 32765, 200'000})
        for (SDWORD most : {0, 39, 40000}) {
            SCOPED_TRACE(piece);
            SQLSetStmtOption(statement, SQL_MAX_LENGTH, most);
            SQLSetPos(statement, 2, SQL_POSITION, SQL_LOCK_NO_CHANGE);
            EXPECT_EQ(SQLGetData(statement, 1, SQL_C_CHAR, nullptr, 0, &length),
                      SQL_SUCCESS_WITH_INFO);
            EXPECT_EQ(length, text.size());
            EXPECT_TRUE(program.ReadColumn(statement, 1, piece) == text);
            EXPECT_EQ(SQLGetData(statement, 1, SQL_C_CHAR, buffer, 10, &length), SQL_NO_DATA_FOUND);
        }
}

TEST_F(OdbcValueTest, AreCutBetweenLetters) {
    HSTMT statement = program.MakeList();
    program.Run(statement, "select 'Żółć'");
    char text[8];
    for (const SDWORD size : {1, 2, 3, 4, 5, 8}) {
        SQLBindCol(statement, 1, SQL_C_CHAR, text, size, nullptr);
        EXPECT_EQ(SQLFetch(statement), SQL_SUCCESS_WITH_INFO);
        EXPECT_EQ(text, std::string("Żółć").substr(0, (size - 1) / 2 * 2));
        SQLFreeStmt(statement, SQL_CLOSE);
        SQLExecute(statement);
    }
}

TEST_F(OdbcValueTest, AreFoundByLikeInAnyLetterCase) {
    struct {
        const char *condition, *answer;
    } cases[] = {{"'Ärzte ΟΣ' like 'ärz%ος'", "1"},   {"'Żółć' like '%ÓŁ_'", "1"},
                 {"'東京' like '東_'", "1"},          {"'🙂' like '_'", "1"},
                 {"'Ärzte' like 'arzte'", "0"},       {"'Łódź' like 'łódź '", "0"},
                 {"'Ä%' like 'ä!%' escape '!'", "1"}, {"'Äx' like 'ä!%' escape '!'", "0"},
                 {"null like '%'", "null"},           {"12.5 like '1%5'", "1"}};
    for (auto& [condition, answer] : cases) {
        HSTMT statement = program.MakeList();
        program.Run(statement, std::string("select ") + condition);
        EXPECT_EQ(program.Read(statement), answer) << condition;
    }
    // Where the database knows the cases itself, it says the same.
    std::mt19937 random(3);
    const auto pick = [&](std::string_view letters) {
        std::string text;
        for (size_t length = random() % 8; length; --length)
            text += letters[random() % letters.size()];
        return text;
    };
    std::string list;
    for (int i = 0; i < 1000; ++i)
        list += (i ? ",('" : "('") + pick("abAB%!_") + "','" + pick("abAB%%_!%a") + "')";
    const std::string sql =
        "with c(a, b) as (values " + list + ") select group_concat(a like b escape '!', '') from c";
    HSTMT statement = program.MakeList();
    program.Run(statement, sql);
    EXPECT_EQ(program.Read(statement), outsider.Run(sql));
}

TEST_F(OdbcValueTest, EndOnceWhenTheyAreEmpty) {
    program.Run("create table t (a text, b blob)");
    program.Run("insert into t values ('', x'')");
    program.Run(statement, "select * from t");
    SQLFetch(statement);
    char buffer[10];
    SDWORD length;
    struct {
        UWORD column;
        SWORD type;
        SDWORD size;
        RETCODE result;
    } calls[] = {{1, SQL_C_CHAR, 0, SQL_SUCCESS},
                 {1, SQL_C_CHAR, 1, SQL_SUCCESS},
                 {1, SQL_C_CHAR, 1, SQL_NO_DATA_FOUND},
                 {2, SQL_C_BINARY, 0, SQL_SUCCESS},
                 {2, SQL_C_BINARY, 0, SQL_NO_DATA_FOUND}};
    for (const auto& [column, type, size, result] : calls) {
        EXPECT_EQ(SQLGetData(statement, column, type, buffer, size, &length), result);
        EXPECT_EQ(length, 0);
    }
}

TEST_F(OdbcValueTest, CanBeHeldBackAndGivenUp) {
    program.Run("create table t (a text)");
    program.Run("insert into t values ('old')");
    program.Run(statement, "select a from t");
    char buffer[10];
    SDWORD length;
    SQLBindCol(statement, 1, SQL_C_CHAR, buffer, sizeof buffer, &length);
    SQLExtendedFetch(statement, SQL_FETCH_NEXT, 0, nullptr, nullptr);
    length = SQL_DATA_AT_EXEC;
    EXPECT_EQ(SQLSetPos(statement, 1, SQL_UPDATE, SQL_LOCK_NO_CHANGE), SQL_NEED_DATA);
    void* token;
    EXPECT_EQ(SQLParamData(statement, &token), SQL_NEED_DATA);
    SQLPutData(statement, buffer, 3);
    EXPECT_EQ(SQLCancel(statement), SQL_SUCCESS);
    EXPECT_EQ(SQLParamData(statement, &token), SQL_ERROR);
    EXPECT_EQ(outsider.Run("select a from t"), "old");
    std::strcpy(buffer, "new");
    length = 3;
    EXPECT_EQ(SQLSetPos(statement, 1, SQL_UPDATE, SQL_LOCK_NO_CHANGE), SQL_SUCCESS);
    EXPECT_EQ(outsider.Run("select a from t"), "new");
}

// --- When something goes wrong ---

class OdbcFailureTest : public OdbcTest {
protected:
    OdbcFailureTest() {
        outsider.Run("create table t (id integer primary key, name varchar(5000) unique not null);"
                     "insert into t values (1, 'one'), (2, 'two')");
    }

    // The records of a statement that fails.
    std::string Fail(const std::string& sql) {
        EXPECT_EQ(SQLExecDirect(statement, Sql(sql), SQL_NTS), SQL_ERROR) << sql;
        return program.TakeErrors(statement);
    }

    HSTMT statement = program.MakeStatement();
};

TEST_F(OdbcFailureTest, SaysWhatIsWrongWithAStatement) {
    struct {
        const char* sql;
        const char* error;
    } cases[] = {
        {"selec 1", "37000 [Vantrel][ODBC] near \"selec\": syntax error\n"},
        {"", "37000 [Vantrel][ODBC] There is no statement in the text.\n"},
        {"select 1; drop table t", "37000 [Vantrel][ODBC] Only one statement can run at a time.\n"},
        {"select * from nowhere", "S0002 [Vantrel][ODBC] no such table: nowhere\n"},
        {"select * from t where \"nmae\" = 'x'", "S0022 [Vantrel][ODBC] no such column: nmae\n"},
        {"create table t (a)", "S0001 [Vantrel][ODBC] table t already exists\n"},
        {"insert into t values (3, 'one')",
         "23000 [Vantrel][ODBC] UNIQUE constraint failed: t.name\n"},
        {"select * from t where id = ?", "07001 [Vantrel][ODBC] A parameter has no value.\n"},
        {"delete from t where current of nobody",
         "34000 [Vantrel][ODBC] There is no open cursor with this name.\n"},
    };
    for (const auto& [sql, error] : cases)
        EXPECT_EQ(Fail(sql), error);
    EXPECT_EQ(outsider.Run("select count(*) from t"), "2");
}

TEST_F(OdbcFailureTest, KeepsWhatWasShownWhenAChangeIsRefused) {
    char name[20];
    SDWORD length;
    program.Run(statement, "select name, id from t");
    SQLBindCol(statement, 1, SQL_C_CHAR, name, sizeof name, &length);
    SQLFetch(statement);
    std::strcpy(name, "two");
    EXPECT_EQ(SQLSetPos(statement, 1, SQL_UPDATE, SQL_LOCK_NO_CHANGE), SQL_ERROR);
    EXPECT_EQ(program.TakeState(statement), "23000");
    EXPECT_STREQ(name, "two");
    EXPECT_EQ(program.ReadColumn(statement, 1), "one");
    std::strcpy(name, "ace");
    EXPECT_EQ(SQLSetPos(statement, 1, SQL_UPDATE, SQL_LOCK_NO_CHANGE), SQL_SUCCESS);
}

TEST_F(OdbcFailureTest, WaitsForALockAndThenSaysSo) {
    outsider.Run("begin immediate");
    SQLSetStmtOption(statement, SQL_QUERY_TIMEOUT, 1);
    EXPECT_EQ(Fail("delete from t"), "S1T00 [Vantrel][ODBC] database is locked\n");
    std::thread other([this] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        outsider.Run("commit");
    });
    program.Run(statement, "delete from t where id = 1");
    other.join();
}

TEST_F(OdbcFailureTest, StopsWhatTakesTooLongOrIsCancelled) {
    const char* endless = "with n(i) as (values (1) union all select i + 1 from n) "
                          "select count(*) from n";
    SQLSetStmtOption(statement, SQL_QUERY_TIMEOUT, 1);
    EXPECT_EQ(Fail(endless).substr(0, 5), "S1T00");
    SQLSetStmtOption(statement, SQL_QUERY_TIMEOUT, 0);
    std::thread other([this] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        SQLCancel(statement);
    });
    EXPECT_EQ(Fail(endless).substr(0, 5), "S1008");
    other.join();
}

// So many have run before that SQLite asks the driver also during one of its own.
TEST_F(OdbcFailureTest, KeepsWhatIsWrittenAfterALateStatement) {
    constexpr int kStatements = 3333;
    outsider.Run("with n(i) as (values (3) union all select i + 1 from n where i < 3000)"
                 "insert into t select i, i from n");
    const HSTMT list = program.MakeList();
    for (int i = 0; i < kStatements; ++i) {
        program.Run(list, "select name from t where id = 0");
        SQLFreeStmt(list, SQL_CLOSE);
    }
    SQLSetStmtOption(list, SQL_QUERY_TIMEOUT, 1);
    EXPECT_EQ(SQLExecDirect(list, Sql("select count(*) from t a, t b, t c"), SQL_NTS), SQL_ERROR);
    SQLSetStmtOption(list, SQL_QUERY_TIMEOUT, 0);
    program.Run(list, "delete from t where id = 1");
    EXPECT_EQ(outsider.Run("select count(*) from t where id = 1"), "0");
}

TEST_F(OdbcFailureTest, KeepsTheRowThatIsShownAfterALateChange) {
    outsider.Run("with n(i) as (values (3) union all select i + 1 from n where i < 20000)"
                 "insert into t select i, i from n");
    const HSTMT list = program.MakeStatement();
    program.Run(list, "select id from t");
    SQLSetConnectOption(program.connection, SQL_AUTOCOMMIT, 0);
    program.Run(statement, "delete from t where id = 1");
    SQLExtendedFetch(list, SQL_FETCH_LAST, 0, nullptr, nullptr);
    SQLSetStmtOption(statement, SQL_QUERY_TIMEOUT, 1);
    EXPECT_EQ(Fail("delete from t where (select count(*) from t a, t b, t c) > 0").substr(0, 5),
              "S1T00");
    SQLTransact(program.environment, program.connection, SQL_ROLLBACK);
    EXPECT_EQ(SQLSetPos(list, 1, SQL_DELETE, SQL_LOCK_NO_CHANGE), SQL_SUCCESS)
        << program.TakeErrors(list);
}

TEST_F(OdbcFailureTest, ReadsAReadOnlyFile) {
    SQLSetConnectOption(program.connection, SQL_ACCESS_MODE, 1);
    EXPECT_EQ(Fail("delete from t").substr(0, 5), "42000");
    program.Run(statement, "select * from t");
    EXPECT_EQ(program.Read(statement), "1|one 2|two");
}

TEST_F(OdbcFailureTest, SaysThatTheDiskIsFull) {
    program.Run("pragma max_page_count = 20");
    SQLSetConnectOption(program.connection, SQL_AUTOCOMMIT, 0);
    program.Run("insert into t values (3, 'three')");
    EXPECT_EQ(Fail("with n(i) as (values (10) union all select i + 1 from n where i < 1000) "
                   "insert into t select i, hex(randomblob(1000)) from n"),
              "S1000 [Vantrel][ODBC] database or disk is full\n");
    EXPECT_EQ(SQLTransact(nullptr, program.connection, SQL_COMMIT), SQL_SUCCESS);
    EXPECT_EQ(outsider.Run("select id from t"), "1 2 3");
}

// Otherwise the program would commit the second half of what it did.
TEST_F(OdbcFailureTest, ChangesNothingMoreInATransactionThatTheDatabaseGaveUp) {
    SQLSetConnectOption(program.connection, SQL_AUTOCOMMIT, 0);
    program.Run("insert into t values (3, 'three')");
    EXPECT_EQ(Fail("insert or rollback into t values (4, 'three')").substr(0, 5), "23000");
    EXPECT_EQ(Fail("insert into t values (5, 'five')").substr(0, 5), "25000");
    EXPECT_EQ(SQLTransact(nullptr, program.connection, SQL_COMMIT), SQL_ERROR);
    program.Run("insert into t values (6, 'six')");
    EXPECT_EQ(SQLTransact(nullptr, program.connection, SQL_COMMIT), SQL_SUCCESS);
    EXPECT_EQ(outsider.Run("select id from t"), "1 2 6");
}

TEST_F(OdbcFailureTest, CommitsAgainOnlyWhatIsStillThere) {
    auto commit = [this] {
        SQLTransact(nullptr, program.connection, SQL_COMMIT);
        return program.TakeState();
    };
    outsider.Run("create table child (t integer references t deferrable initially deferred)");
    SQLSetConnectOption(program.connection, SQL_AUTOCOMMIT, 0);
    program.Run("insert into child values (3)");
    EXPECT_EQ(commit(), "23000");
    program.Run("insert into t values (3, 'three')");
    EXPECT_EQ(commit(), "");

    // A full disk, which only the commit meets.
    program.Run("pragma journal_mode = memory");
    program.Run("insert into t values (4, 'four')");
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    auto* oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    const rlimit none{0, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &none);
    EXPECT_EQ(commit(), "S1000");
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, oldHandler);
    EXPECT_EQ(commit(), "40001");
    EXPECT_EQ(outsider.Run("select id from t"), "1 2 3");
}

TEST_F(OdbcFailureTest, LosesNothingCommittedWhenTheProgramIsKilled) {
    pid_t child = fork();
    if (child == 0) {
        OdbcProgram other(file);
        SQLSetConnectOption(other.connection, SQL_AUTOCOMMIT, 0);
        other.Run("pragma cache_size = 1");
        other.Run("insert into t values (3, 'three')");
        SQLTransact(nullptr, other.connection, SQL_COMMIT);
        other.Run("with n(i) as (values (10) union all select i + 1 from n where i < 1000) "
                  "insert into t select i, hex(randomblob(1000)) from n");
        other.Run("delete from t where id < 3");
        raise(SIGKILL);
    }
    waitpid(child, nullptr, 0);
    program.Run(statement, "select id from t");
    EXPECT_EQ(program.Read(statement), "1 2 3");
}

// --- Threads ---

TEST_F(OdbcTest, ServesSeveralThreadsOnOneConnection) {
    program.Run("create table t (id integer primary key, thread int)");
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([this, thread] {
            HSTMT insert = program.MakeStatement(), select = program.MakeStatement();
            std::string number = std::to_string(thread);
            for (int i = 0; i < 50; ++i) {
                program.Run(insert, "insert into t (thread) values (" + number + ")");
                program.Run(select, "select thread from t where thread = " + number);
                std::string rows = program.Read(select);
                EXPECT_EQ(std::count(rows.begin(), rows.end(), number[0]), i + 1);
                SQLFreeStmt(select, SQL_CLOSE);
            }
            SQLFreeStmt(insert, SQL_DROP);
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(outsider.Run("select count(*) from t"), "200");
}

}  // namespace
