/*
 * Checks a parser for SELECT statements that takes a text apart, lets its parts be changed and
 * composes it again, along with the helpers for quoted names and a connection over ODBC. Some
 * results are compared letter by letter. For others, the original and the composed text both run
 * on a small SQLite database and must give the same rows, since the parser may change the spelling
 * but not the meaning. The connection tests work on a database file of their own, which the
 * outsider fills.
 */
#include "vsql.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <string>
#include <vector>

#include "odbc.h"
#include "vsqlconnection.h"

namespace {

std::string Text(const VString& text) {
    return text.GetAnsiText();
}

std::string Composed(const char* sql) {
    VSQLStatement statement;
    // Parse returns an empty text when all went well and the message otherwise, so one string can
    // stand for either outcome.
    const VString error = statement.Parse(sql);
    return error.GetEmpty() ? Text(statement.Compose()) : Text(error);
}

// A small company to put statements to.
class Company {
public:
    Company() {
        sqlite3_open(":memory:", &fDatabase);
        // The data holds what is easily broken on the way: a keyword and names with spaces that
        // need quotes, a doubled apostrophe, nulls, and a text that looks like a column with its
        // table.
        sqlite3_exec(fDatabase, R"(
            create table employee (id, name, dept, boss, salary, "order");
            create table dept (id, name);
            create table "Order Details" (employee_id, "Unit Price", "from");
            insert into dept values (1, 'Sales'), (2, 'it''s research'), (3, 'Empty');
            insert into employee values (1, 'Ann', 1, null, 900, 5), (2, 'Bob', 1, 1, 500, 4),
                (3, 'Cid', 2, 1, 700, 3), (4, 'Dot', 2, 3, 500, 2), (5, 'Eve', null, 3, 300, 1);
            insert into "Order Details" values (1, 10, 'a'), (1, 20, 'b'), (3, 30, 'employee.id');
        )",
                     nullptr, nullptr, nullptr);
    }
    ~Company() { sqlite3_close(fDatabase); }

    // The rows, each as one text; the message when the statement is wrong.
    std::vector<std::string> Select(const std::string& sql) {
        std::vector<std::string> rows;
        // SQLite takes a plain function, so the lambda captures nothing and gets the list through
        // the untyped pointer. Each value ends in a bar, as in "Bob|", and returning 0 asks for
        // the next row.
        auto add = [](void* rows, int count, char** values, char**) {
            std::string row;
            for (int i = 0; i < count; i++)
                row += std::string(values[i] ? values[i] : "null") + "|";
            static_cast<std::vector<std::string>*>(rows)->push_back(row);
            return 0;
        };
        // A failure replaces all rows by one that begins with "error", which the callers look for.
        if (sqlite3_exec(fDatabase, sql.c_str(), add, &rows, nullptr) != SQLITE_OK)
            return {std::string("error: ") + sqlite3_errmsg(fDatabase) + " in " + sql};
        return rows;
    }

private:
    sqlite3* fDatabase;
};

TEST(VSQLStatement, ReadsTheListsOfASelect) {
    VSQLStatement statement;
    EXPECT_EQ(
        Text(statement.Parse("SELECT DISTINCT a, count ( distinct b ) AS x FROM owner.t1 t, t2 "
                             "WHERE t.a = 1 AND (b > 2 OR c < 3) ORDER BY 2 DESC")),
        "");
    // Only the plain column a is counted here. The count is kept in the list of computed ones, and
    // an index past the end gives an empty text.
    EXPECT_EQ(statement.NumColumns(), 1);
    EXPECT_EQ(Text(statement.Column(0)), "a");
    EXPECT_EQ(Text(statement.Computed(0)), "count(distinct b) AS x");
    EXPECT_EQ(Text(statement.Column(1)), "");
    EXPECT_EQ(Text(statement.Compose()), "SELECT DISTINCT a, count(distinct b) AS x\r\n"
                                         "FROM \"owner\".\"t1\" t, \"t2\" t2\r\n"
                                         "WHERE t.a  = 1 AND (b > 2 OR c < 3) \r\n"
                                         "ORDER BY 2 DESC\r\n");

    // The alias is replaced by the table's name as long as that is clear. With employee in the
    // list twice the name could mean either, so the alias e stays.
    statement.Parse("select e.salary, m.salary from employee e, dept m");
    EXPECT_EQ(Text(statement.Column(0)), "employee.salary");
    statement.Parse("select e.salary, m.salary from employee e, employee m");
    EXPECT_EQ(Text(statement.Column(0)), "e.salary");
}

TEST(VSQLStatement, ComposesClausesAsExpected) {
    // An empty statement is no error but composes to a select of everything, without a FROM
    // clause.
    EXPECT_EQ(Composed(""), "SELECT  *\r\n");
    EXPECT_EQ(Composed("select e.name, count(*) as n from employee e where e.dept = 10 "
                       "group by e.name order by 2 desc"),
              "SELECT  e.name, count(*) AS n\r\nFROM \"employee\" e\r\nWHERE e.dept  = 10\r\n"
              "GROUP BY e.name\r\nORDER BY 2 DESC\r\n");
}

TEST(VSQLStatement, TellsWhatIsWrong) {
    // The messages are compared to the letter, spacing included. Unions, LIMIT, the oj braces and
    // a second statement are refused, not silently dropped, as composing without them would change
    // the meaning.
    const struct {
        const char* sql;
        const char* error;
    } cases[] = {
        {"update t set a = 1", "SELECT not found"},
        {"select a from t where", "End-of-string encountered"},
        {"select a, from t", "End-of-string encountered"},
        {"select 'a from t", "No tokens"},
        {"select a from t where b = 'x", "Unmatched quote"},
        {"select a from t where (b = 1", "End-of-string encountered"},
        {"select a from t where b = 1)", "Misplaced or mismatched parentheses"},
        {"select a from t group x", "'by' expected after 'group'"},
        {"select a from t order a", "'by' expected after 'order'"},
        {"select a from t on a = b", "'ON' encountered but no tables have been joined"},
        {"select a from t join u on", "Join condition expected following 'ON'"},
        {"select a from t left", "End-of-string encountered"},
        {"select * from {oj a left outer join b on a.x = b.x}", "Invalid character encountered"},
        {"select a b, c d e from t, u v w", "Expecting a comma but found'w'"},
        {"select a from t; select b from u", "Invalid character encountered"},
        {"select 1 union select b from u", "Expecting a comma but found'union'"},
        {"select a from t where b = 1 union select a from t where b = 2",
         "Expecting end-of-string"},
        {"select a from t order by a limit 2", "Expecting end-of-string"},
    };
    for (auto& c : cases)
        EXPECT_EQ(Composed(c.sql), c.error) << c.sql;
}

TEST(VSQLStatement, KeepsTheMeaningOfRealSelects) {
    Company company;
    // Each select has something that could get lost or regrouped: joins and their conditions,
    // subqueries, comments, CASE, USING, quoted names, or operators whose precedence matters.
    for (const char* sql : {
             "select * from employee",
             "select name, salary * 2 double from employee where salary >= 500 order by salary, 1",
             "select e.name, d.name from employee e, dept d where e.dept = d.id order by e.id",
             "select e.name, m.name from employee e join employee m on e.boss = m.id order by e.id",
             "select employee.name, dept.name from employee left outer join dept on employee.dept "
             "= "
             "dept.id left join \"Order Details\" o on o.employee_id = employee.id and o.\"from\" "
             "<> "
             "'a' order by employee.id, 2",
             "select d.name, count(*), max(e.salary) from dept d\n\tjoin employee e on e.dept = "
             "d.id -- "
             "who\n group by d.name having count(*) >= 2 and max(e.salary) << 1 > 1000 order by 3 "
             "desc",
             "select name from employee where dept in (select id from dept where name = "
             "'it''s research') and name not like 'C%'",
             "select name from dept where exists (select 1 from employee where employee.dept = "
             "dept.id and employee.salary > 600)",
             "select name, case when salary > 600 then 'rich' else 'poor' end as state from "
             "employee "
             "where case when dept is null then 0 else dept end between 1 and 2 /* real ones */",
             "select \"order\", employee.\"order\" - -1 from employee order by \"order\"",
             "select \"Unit Price\" from \"Order Details\" where \"from\" = 'employee.id'",
             "select x.n from (select name n, dept from employee) as x where x.dept = 1",
             "select name from employee where salary = 300 or dept = 1 and salary < 900",
             "select * from employee e join dept using (id) join dept d using (id) where e.id % 2 "
             "= 1 "
             "order by 1 desc",
             "select cast(salary as text) || name from employee where dept is null or 1 = 1",
         }) {
        auto rows = company.Select(sql);
        EXPECT_EQ(company.Select(Composed(sql)), rows) << Composed(sql);
        // Two empty results would agree without proving anything, so every select has to find at
        // least one row and be valid to begin with.
        ASSERT_FALSE(rows.empty() || rows[0].starts_with("error")) << rows[0];
    }
}

TEST(VSQLStatement, AddsConditionsToAllAlternatives) {
    Company company;
    VSQLStatement statement;
    statement.Parse("select name from employee where dept = 1 or dept = 2");
    ASSERT_TRUE(statement.HasAlternatives());
    // AND binds more tightly than OR, so without brackets Ann from department 1 would be found
    // too, with her 900. The last argument asks for brackets around the old condition, which
    // leaves Bob and Dot.
    statement.AddWhere("salary = 500", "AND", statement.HasAlternatives());
    EXPECT_EQ(company.Select(Text(statement.Compose())),
              (std::vector<std::string>{"Bob|", "Dot|"}));
}

TEST(VSQLStatement, ChangesTablesAndJoins) {
    VSQLStatement statement;
    statement.Parse("select a from emp e");
    statement.DeleteTables();
    statement.AddTable("", "emp");
    statement.AddTable("", "ord_er");
    statement.AddTable("", "emp");
    // Joins and conditions are given with the names of the tables, and the statement puts its
    // aliases in their place.
    statement.AddJoin("emp", "ord_er", "inner join");
    statement.AddJoinCond(0, "emp.id = ord_er.emp");
    // There is no table of this name in the statement, so the join must leave no trace in the
    // text.
    statement.AddJoin("emp", "nowhere", "join");
    statement.Update();
    // The emp that is joined has the alias e, and the other one stands alone as emp. For ord_er
    // the alias is corder, which steers clear of the keyword order. The condition follows both
    // aliases.
    EXPECT_EQ(Text(statement.Compose()), "SELECT  a\r\nFROM \"emp\" emp, \"emp\" e inner join "
                                         "\"ord_er\" corder ON e.id = corder.emp\r\n");

    VVector<VString> conditions(true);
    // The text is split at the and between conditions, and that word stays with the condition it
    // introduces. Here left is a function and must not be taken for the start of a join.
    EXPECT_TRUE(statement.ParseJoinCond("a.x = b.x and left(a.y, 1) = b.y", conditions));
    ASSERT_EQ(conditions.GetCount(), 2);
    EXPECT_EQ(Text(*conditions[1]), "and left(a.y, 1) = b.y");
}

TEST(VSQLNames, AreQuotedWhereTheyNeedIt) {
    // Names are quoted for a keyword, a space, a digit in front, a quote inside or no characters
    // at all. Letters such as ö need no quotes.
    const struct {
        const char* name;
        const char* text;
    } cases[] = {
        {"plain_1", "plain_1"}, {"Order", "\"Order\""},   {"two words", "\"two words\""},
        {"1st", "\"1st\""},     {"a\"b", "\"a\"\"b\""},   {"", "\"\""},
        {"größe", "größe"},     {"a 🙂", "\"a 🙂\""},
    };
    for (auto& c : cases) {
        EXPECT_EQ(Text(VSQLNameText(c.name)), c.text);
        // Going back must give the bare name, also for those that were not quoted.
        EXPECT_EQ(Text(VSQLUnquoteName(c.text)), c.name);
    }
    // Question marks inside a literal, a comment or a quoted name are not markers, so just the
    // first and the last count.
    EXPECT_EQ(VSQLCountMarkers("a = ? and b = 'it''s ?' -- ?\n or \"?\" > ?"), 2);
}

// --- The connection ---

class VSQLConnectionTest : public testing::Test {
protected:
    // The column name with a space, the missing date and the view are each needed by a check
    // below.
    VSQLConnectionTest() {
        outsider.Run("create table customer (id integer primary key, \"born on\" date, city);"
                     "insert into customer values (1, '1990-01-01', 'Lund'), (2, null, 'Oslo');"
                     "create view v as select 1");
    }

    // Names no data source, user or password, so the connection string alone says which file to
    // open.
    bool Open() { return connection.Open("", "", "", ("DATABASE=" + file).c_str()); }

    // Must stay before outsider, which is constructed from it, as members are initialised in the
    // order of their declaration.
    const std::string file = NewFile();
    Outsider outsider{file};
    VSQLConnection connection;
};

TEST_F(VSQLConnectionTest, ListsTablesAndReadsRows) {
    ASSERT_TRUE(Open()) << Text(connection.GetError());
    VVector<VSQLTable> tables(true);
    for (const char* type : {"VIEW", "TABLE"}) {
        // The same list is filled twice and holds one entry each time, so a call must replace what
        // was there before. TABLE comes last, which leaves customer in it.
        EXPECT_TRUE(connection.EnumTables(tables, "", "", type));
        ASSERT_EQ(tables.GetCount(), 1);
        EXPECT_EQ(Text(tables[0]->type), type);
    }
    EXPECT_EQ(Text(tables[0]->name), "customer");

    VVector<VSQLColumn> columns(true);
    // Set before the cursor is opened, and 0 lets both ids pass the condition.
    connection.SetParameter(1, 0);
    EXPECT_TRUE(connection.OpenCursor("select * from customer where id > ? order by id"));
    // Binding a second time must not add the three columns again.
    for (int i = 0; i < 2; ++i)
        connection.BindColumns(columns);
    ASSERT_EQ(columns.GetCount(), 3);
    EXPECT_EQ(Text(columns[1]->GetName()), "born on");
    EXPECT_TRUE(connection.Fetch());
    EXPECT_STREQ(columns[1]->GetText(), "1990-01-01");
    EXPECT_TRUE(connection.Fetch());
    EXPECT_STREQ(columns[1]->GetText(), "");
    // A null reads as an empty text, so only GetNull tells the two apart.
    EXPECT_TRUE(columns[1]->GetNull());
    EXPECT_STREQ(columns[2]->GetText(), "Oslo");
    EXPECT_FALSE(connection.Fetch());
    // The Fetch that found no more rows is not counted, and it leaves no error either.
    EXPECT_EQ(connection.GetRowsFetched(), 2);
    EXPECT_EQ(Text(connection.GetError()), "");
    EXPECT_FALSE(connection.OpenCursor("select * from nowhere"));
    EXPECT_EQ(Text(connection.GetError()), "[Vantrel][ODBC] no such table: nowhere\r\n");
    connection.Close();
    EXPECT_FALSE(connection.Open("Nowhere", "", ""));
    EXPECT_TRUE(Text(connection.GetError())
                    .starts_with("[Vantrel][ODBC] There is no data source \"Nowhere\".\r\n\r\n"
                                 "A connection could not be made to the database."));
    // The last argument names the kind of interface, and one that is not known is refused with
    // advice on where to change it.
    EXPECT_FALSE(connection.Open("", "", "", "", "JDBC"));
    EXPECT_TRUE(Text(connection.GetError()).ends_with("Tools/Options menu)."));
}

TEST_F(VSQLConnectionTest, TellsStatementsTheColumnsOfTheirTables) {
    ASSERT_TRUE(Open());
    VSQLStatement statement;
    EXPECT_EQ(Text(statement.Parse("select * from customer c", &connection)), "");
    // The connective is empty because there is no condition yet to join on to. The table's name
    // turns into its alias c, and the column comes out in quotes.
    statement.AddWhere("customer.city = 'Oslo'", "");
    EXPECT_EQ(Text(statement.build_where()), "WHERE c.\"city\"  = 'Oslo'");
}

}  // namespace
