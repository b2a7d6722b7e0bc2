#include "odbc.h"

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

}  // namespace
