/*
 * Checks the ODBC classes from the driver's own calls and error dialog up to connecting,
 * committing, listing the catalog and setting options. The tests on the shared fixture work with
 * its `transaction`, mostly through a VQuery attached to it. Its `outsider` reaches the same
 * database file by another route, so it can prepare tables beforehand and show afterwards what was
 * really stored. Failed steps print what TellErrors gathers from the transaction or query. Several
 * tests depend on the order of their steps, because errors are used up by reading them and queries
 * close with their connection.
 */
#include "vodbctransaction.h"

#include <csignal>
#include <functional>
#include <sys/wait.h>

#include "testing.h"
#include "vodbc.h"
#include "vregistry.h"
#include "winreg.h"

namespace {

TEST(VODBCDriver, KnowsTheFunctionsByNumberAndCallsThoseThatThereAre) {
    // A number without a function gives an empty name, while an unknown return code is given as
    // its decimal text, so 5 becomes "5".
    EXPECT_EQ(VODBCDriver::GetAPIName(41), "SQLDriverConnect");
    EXPECT_EQ(VODBCDriver::GetAPIName(24), "");
    EXPECT_EQ(VODBCDriver::GetAPIName(-1), "");
    EXPECT_EQ(VODBCDriver::GetRetcodeName(-2), "SQL_INVALID_HANDLE");
    EXPECT_EQ(VODBCDriver::GetRetcodeName(5), "5");

    VODBCDriver* driver = VODBCDriver::Load();
    ASSERT_TRUE(driver);
    // Loading without a name and loading "ODBC32" must give the same driver object, so its state
    // is shared by everyone who loads it.
    EXPECT_EQ(driver, VODBCDriver::Load("ODBC32"));
    EXPECT_EQ(VODBCDriver::Load("no such module"), nullptr);
    EXPECT_FALSE(VODBCDriver::Unload("no such module"));
    // The environment is counted: the second reference returns the same handle, and one of the two
    // is given back at once. The other must last until the connections below are freed, and is
    // given back at the end of the test.
    void* environment = driver->ReferenceEnvironment();
    EXPECT_TRUE(environment);
    EXPECT_EQ(driver->ReferenceEnvironment(), environment);
    driver->UnreferenceEnvironment();
    void* connection;
    // Allocating and freeing must work with and without locking. The setters are static, so the
    // setting outlasts this test; with false as the last value, both locks end switched off.
    for (bool lock : {true, false}) {
        VODBCDriver::SetLockAllCalls(lock);
        VODBCDriver::SetLockFetchCalls(lock);
        EXPECT_EQ(driver->SQLAllocConnect(environment, &connection), SQL_SUCCESS);
        EXPECT_EQ(driver->SQLFreeConnect(connection), SQL_SUCCESS);
    }
    // The statement handle is null, yet the answer expected is SQL_ERROR and not
    // SQL_INVALID_HANDLE.
    EXPECT_EQ(driver->SQLDescribeParam(nullptr, 1, nullptr, nullptr, nullptr, nullptr), SQL_ERROR);
    driver->UnreferenceEnvironment();
}

TEST(VODBCDriver, ShowsErrorsUntilThePersonHasSeenEnough) {
    std::string shown;
    bool ignores = false;
    // The handler stands in for the person. It keeps caption and text of the latest dialog in
    // `shown` and sets the check box from `ignores`. Both are captured by reference, so changing
    // `ignores` later changes the next answer, and the handler has to be taken away before these
    // locals end.
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& dialog) {
        char text[500];
        GetWindowText(GetDlgItem(dialog.window, 101), text, sizeof text);
        shown = dialog.caption + "|" + text;
        CheckDlgButton(dialog.window, 102, ignores);
        return IDOK;
    });
    VArray<VDataError> errors;
    EXPECT_FALSE(VODBCDriver::DisplayErrors(errors));
    // Two default errors hold nothing to tell, so the result is false just as for an empty array.
    // DisplayErrors returns true only when there was something to show.
    errors.SetCount(2);
    EXPECT_FALSE(VODBCDriver::DisplayErrors(errors));
    // Only the second element is filled, which shows that the empty first one is passed over.
    // Function 11 and the return code become the first line, state and native code the second, and
    // the message the third.
    errors[1] = VDataError(SQL_ERROR, 11, true, "No such table.", "S0002", 1);
    EXPECT_TRUE(VODBCDriver::DisplayErrors(errors));
    EXPECT_EQ(shown, "ODBC Error|SQLExecDirect returned SQL_ERROR\r\n\r\n"
                     " State S0002 Native Code 1\r\nNo such table.");
    errors[1] = VDataError("The rows can only be read.");  // which no driver has said
    EXPECT_TRUE(VODBCDriver::DisplayErrors(errors));
    EXPECT_EQ(shown, "ODBC Error|The rows can only be read.");
    // The answer with the box ticked still counts as shown. From then on the same error is
    // suppressed, so the second call returns false.
    ignores = true;
    EXPECT_TRUE(VODBCDriver::DisplayErrors(errors));
    EXPECT_FALSE(VODBCDriver::DisplayErrors(errors));
    // The error in the second element stays suppressed, so a new one is needed to get a dialog.
    // SQL_NO_DATA_FOUND is titled as a warning, unlike SQL_ERROR.
    errors[0] = VDataError(SQL_NO_DATA_FOUND, 59, true, "");
    EXPECT_TRUE(VODBCDriver::DisplayErrors(errors));
    EXPECT_TRUE(shown.starts_with("ODBC Warning|"));

    // Nobody would end it here.
    testing_platform::AnswerDialogs(nullptr);
    // This has to be an error not yet ticked away, because `ignores` was still true for the
    // previous one and a suppressed error would return false.
    errors[0] = VDataError(SQL_SUCCESS_WITH_INFO, 59, true, "Cut off.");
    EXPECT_TRUE(VODBCDriver::DisplayErrors(errors));
}

// Adds a way to compare a whole result with one string.
class VODBCTransactionTest : public VODBCTest {
protected:
    // All rows of an open query.
    static std::string Read(VQuery& query) {
        // Columns count from 1. Values are joined by "|" and each row ends with a blank, so two
        // rows of two columns read "1|new 2|old ". Reading starts with MoveNext, so the query must
        // still stand before its first row.
        std::string rows;
        while (query.MoveNext())
            for (short i = 1; i <= query.GetColumnCount(); ++i)
                rows += std::string(query.GetValue(i).GetCHAR().GetAnsiText()) +
                        (i < query.GetColumnCount() ? "|" : " ");
        return rows;
    }
};

TEST_F(VODBCTransactionTest, ConnectsAgainWhateverTheTextsHold) {
    const std::string home = std::getenv("HOME");
    // User and password hold the characters that separate and quote connection parameters. If they
    // were pasted in unquoted, this user would bring a DATABASE parameter of its own.
    transaction.SetUserid("me;DATABASE=elsewhere");
    transaction.SetPassword("{;}x}");
    // Within braces a semicolon is plain text and "}}" stands for one "}", so the file to expect
    // is "a;b {c}.db".
    const std::string parameters = "DATABASE={" + home + "/a;b {c}}.db};";
    // Three things change on connecting: "nothing" has no "=" and is dropped, the second
    // "database" is dropped as a repetition although its case differs, and the key "Note" comes
    // back as "NOTE".
    transaction.SetConnectParams((parameters + "Note=a\\b;nothing;database=twice").c_str());
    // The second round connects with the parameters as the first one left them. It would fail if
    // quoting were lost or added on the way.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(transaction.Connect()) << TellErrors(transaction);
        EXPECT_TRUE(std::filesystem::exists(home + "/a;b {c}.db"));
        EXPECT_EQ(transaction.GetUserid(), "me;DATABASE=elsewhere");
        EXPECT_EQ(transaction.GetPassword(), "{;}x}");
        EXPECT_EQ(transaction.GetConnectParams(), (parameters + "NOTE=a\\b;").c_str());
    }
}

TEST_F(VODBCTransactionTest, GivesNoPasswordOut) {
    // Both spellings of the key must go, whatever their case. The braced value has to be removed
    // as a whole: cutting at its first semicolon would leave "cret}" behind.
    transaction.SetConnectParams("DATABASE=a;Pwd={se;cret};Note=b;PassWord=secret");
    EXPECT_EQ(transaction.GetConnectParams(), "DATABASE=a;Note=b;");
}

TEST_F(VODBCTransactionTest, TellsWhyItCantConnect) {
    // Without parameters the connection depends on the data source name alone.
    transaction.SetConnectParams("");
    transaction.SetDataSource("Nowhere");
    EXPECT_FALSE(transaction.Connect());
    EXPECT_FALSE(transaction.GetConnected());
    long function;
    // The function reported is 41, which is SQLDriverConnect.
    EXPECT_EQ(transaction.GetErrorCode(&function), SQL_ERROR);
    EXPECT_EQ(function, 41);
    VString message, state;
    EXPECT_TRUE(transaction.GetErrorInfo(&message, &state, nullptr));
    EXPECT_EQ(message, "[Vantrel][ODBC] There is no data source \"Nowhere\".");
    EXPECT_EQ(state, "IM002");
    // Reading an error takes it away. The second call finds none, returns false and empties the
    // message instead of leaving the old text.
    EXPECT_FALSE(transaction.GetErrorInfo(&message, &state, nullptr));
    EXPECT_EQ(message, "");
}

TEST_F(VODBCTransactionTest, FindsDataSourcesInTheRegistry) {
    VRegistryKey key;
    ASSERT_TRUE(key.Create(HKEY_CURRENT_USER, "Software\\ODBC\\ODBC.INI\\Company"));
    key.SetStringValue("Database", file.c_str());
    key.SetStringValue("Description", "All that we know");
    // The system may have others.
    VString name, description, found;
    // Passing true starts the enumeration and false continues it. Descriptions are appended, not
    // assigned, so a source listed twice would make the comparison fail.
    for (bool isFirst = true; transaction.GetDataSourceInfo(&name, &description, isFirst);
         isFirst = false)
        if (name == "Company")
            found += description;
    EXPECT_EQ(found, "All that we know");

    // The parameters are emptied so that the file can only come from the "Database" value in the
    // registry.
    transaction.SetConnectParams("");
    transaction.SetDataSource("Company");
    EXPECT_TRUE(transaction.Connect()) << TellErrors(transaction);
    EXPECT_EQ(transaction.GetDataSource(), "Company");
}

TEST_F(VODBCTransactionTest, EndsTransactions) {
    VQuery query(&transaction);
    query.Execute("create table t (id integer)");
    EXPECT_TRUE(transaction.GetAutoCommit());
    // From here on the three inserts end differently: row 1 is rolled back, row 2 is committed,
    // and row 3 is still pending at Disconnect and is lost. The outsider therefore sees just "2".
    EXPECT_TRUE(transaction.SetAutoCommit(false));
    EXPECT_TRUE(query.Execute("insert into t values (1)"));
    EXPECT_EQ(query.GetUpdateCount(), 1);
    EXPECT_TRUE(transaction.Rollback());
    EXPECT_TRUE(query.Execute("insert into t values (2)"));
    EXPECT_TRUE(transaction.Commit());
    EXPECT_TRUE(query.Execute("insert into t values (3)"));
    EXPECT_TRUE(transaction.Disconnect());
    // Disconnecting closes the query but keeps it attached: it can't open now, yet it executes
    // again after the reconnect without a new Create.
    EXPECT_FALSE(query.GetOpened());
    EXPECT_FALSE(query.Open());
    EXPECT_EQ(outsider.Run("select * from t"), "2");
    EXPECT_TRUE(transaction.Connect());
    EXPECT_TRUE(query.Execute("insert into t values (4)"));
}

TEST_F(VODBCTransactionTest, MayBeChangedWhenItsQueriesHearOfTheConnection) {
    // The listener is declared before the queries, so it still exists when they are destroyed.
    struct Listener : VObject {
        bool Hear(VQuery* query, VEventData*) {
            // The reaction is taken out before it runs. It may itself connect or disconnect and so
            // raise further events, which would otherwise call it again without end.
            if (auto reaction = std::exchange(react, nullptr))
                reaction(*query);
            return false;
        }
        std::function<void(VQuery&)> react;
    } listener;
    outsider.Run("create table t (id integer); insert into t values (1)");
    VQuery first(&transaction), second(&transaction);
    // Both queries listen, so whichever hears first runs the reaction and is handed to it. The
    // other query then has to cope with what was changed meanwhile.
    for (VQuery* query : {&first, &second}) {
        query->SetEventHandler(ConnectEvent, &listener, &Listener::Hear);
        query->SetEventHandler(DisconnectEvent, &listener, &Listener::Hear);
    }
    const std::function<void(VQuery&)> reactions[] = {
        [&](VQuery&) { transaction.Destroy(); }, [&](VQuery&) { transaction.Disconnect(); },
        [&](VQuery&) { transaction.Connect(); }, [&](VQuery& query) { query.Execute("select 1"); },
        [&](VQuery& query) { query.Destroy(); }, [&](VQuery& query) { query.Create(nullptr); },
    };
    const std::function<void()> actions[] = {[&] { transaction.Connect(); },
                                             [&] { transaction.Disconnect(); },
                                             [&] { transaction.Destroy(); }};
    for (auto& reaction : reactions)
        for (auto& action : actions) {
            // Every reaction meets every action, 18 cases in all. The trace gives both indexes:
            // "42" is the query being destroyed while the transaction is destroyed.
            SCOPED_TRACE(std::to_string(&reaction - reactions) + std::to_string(&action - actions));
            transaction.SetConnectParams(("DATABASE=" + file).c_str());
            // This connects before the reaction is set, so that it can't be used up by the
            // preparation.
            ASSERT_TRUE(transaction.Connect()) << TellErrors(transaction);
            listener.react = reaction;
            action();
            // An action may have raised no event. A reaction left over would then strike during
            // the repair below.
            listener.react = nullptr;
            for (VQuery* query : {&first, &second}) {
                // A query may be open only while its transaction is connected, whatever happened
                // in between.
                EXPECT_TRUE(transaction.GetConnected() || !query->GetOpened());
                // The reaction may have destroyed or detached a query, and either it or the action
                // may have destroyed the transaction. All are set up again so that the next case
                // starts alike, and the select proves that they still work.
                query->Create(&transaction);
            }
            transaction.Create("ODBC");
            transaction.SetConnectParams(("DATABASE=" + file).c_str());
            ASSERT_TRUE(transaction.Connect()) << TellErrors(transaction);
            for (VQuery* query : {&first, &second}) {
                EXPECT_TRUE(query->Execute("select * from t")) << TellErrors(*query);
                EXPECT_EQ(Read(*query), "1 ");
            }
        }
}

TEST_F(VODBCTransactionTest, LosesNothingCommittedWhenTheProgramIsKilled) {
    outsider.Run("create table t (id integer primary key, name text);"
                 "insert into t values (1, 'old'), (2, 'old')");
    const pid_t child = fork();
    // The child builds its own transaction and connection and leaves those inherited from the
    // fixture alone.
    if (child == 0) {
        VTransaction other;
        other.Create("ODBC");
        other.SetConnectParams(("DATABASE=" + file).c_str());
        other.Connect();
        VQuery query(&other);
        query.Execute("pragma cache_size = 1");  // so that changes reach the file early
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        other.SetAutoCommit(false);
        query.SetSQL("select * from t");
        query.Open();
        query.MoveFirst();
        query.SetValue(2, "new");
        query.Update();
        other.Commit();
        // Everything from here on follows the commit: one deletion and 100 rows of 1000
        // characters, far more than the tiny cache holds. None of it may survive.
        query.Delete();
        for (int i = 0; i < 100; ++i) {
            query.Add();
            query.SetValue(2, std::string(1000, 'x').c_str());
            query.Update();
        }
        // SIGKILL can't be caught, so no destructor runs and nothing gets the chance to roll back
        // or disconnect.
        raise(SIGKILL);
    }
    // The child must be dead before the file is read, or its open transaction could still be in
    // the way.
    waitpid(child, nullptr, 0);
    VQuery query(&transaction);
    EXPECT_TRUE(query.Execute("select * from t")) << TellErrors(query);
    // The committed "new" is there, the deleted row is back and the added rows are gone.
    EXPECT_EQ(Read(query), "1|new 2|old ");
}

TEST_F(VODBCTransactionTest, ListsWhatThereIs) {
    outsider.Run("create table customer (id integer primary key, name varchar(20));"
                 "create table purchase (id integer primary key, customer integer references "
                 "customer);"
                 "create unique index byName on customer (name); create view v as select 1");
    VQuery query(&transaction);
    // Collects one column by name, with a blank after each value. Names are found whatever their
    // case, as "column_name" below shows.
    auto names = [&](const char* column) {
        std::string found;
        while (query.MoveNext())
            found += std::string(query.GetColumn(column).GetValue().GetCHAR().GetAnsiText()) + " ";
        return found;
    };
    // Empty strings leave a filter open. The type "TABLE" keeps the view `v` out of the list.
    EXPECT_TRUE(transaction.ListTables(query, "", "", "", "TABLE")) << TellErrors(query);
    EXPECT_EQ(names("TABLE_NAME"), "customer purchase ");
    EXPECT_TRUE(transaction.ListColumns(query, "", "", "customer", ""));
    EXPECT_EQ(names("column_name"), "id name ");
    EXPECT_TRUE(transaction.ListPrimaryKeys(query, "", "", "customer"));
    EXPECT_EQ(names("COLUMN_NAME"), "id ");
    // Only the referenced table is given, so the answer is the tables that refer to it.
    EXPECT_TRUE(transaction.ListForeignKeys(query, "", "", "customer", "", "", ""));
    EXPECT_EQ(names("FKTABLE_NAME"), "purchase ");
    EXPECT_TRUE(transaction.ListIndexes(query, "", "", "customer", true, false));
    // The leading blank comes from a first row without an index name: ODBC puts a row about the
    // table itself among its indexes.
    EXPECT_EQ(names("INDEX_NAME"), " byName ");
    // All four calls run before the loop body does, each replacing the query's previous result.
    // The check for emptiness below therefore sees only the last one.
    for (bool isDone : {transaction.ListProcedures(query, "", "", ""),
                        transaction.ListProcedureColumns(query, "", "", "", ""),
                        transaction.ListTablePrivileges(query, "", "", ""),
                        transaction.ListColumnPrivileges(query, "", "", "customer", "")})
        EXPECT_TRUE(isDone);
    EXPECT_TRUE(query.GetEmpty());
    EXPECT_FALSE(transaction.List(query, VTListType::ForeignKeys, nullptr, nullptr, 0));
}

TEST_F(VODBCTransactionTest, HasOptionsByNumberAndName) {
    VTOptionID id = {};
    // With index -1 and a zero ID the option is looked up by its name. Case doesn't matter, and
    // the name is given back in its proper spelling.
    VString name = "tracefile";
    bool isString = false;
    EXPECT_TRUE(transaction.GetOptionInfo(id, name, &isString, -1));
    EXPECT_EQ(id, VTOptionID::TraceFile);
    EXPECT_EQ(name, "TraceFile");
    EXPECT_TRUE(isString);
    EXPECT_FALSE(transaction.GetOptionInfo(id, name, nullptr, transaction.GetMaxOptionIndex() + 1));

    EXPECT_TRUE(transaction.SetNumericOption(VTOptionID::LoginTimeout, 7));
    EXPECT_EQ(transaction.GetNumericOption(VTOptionID::LoginTimeout), 7);
    // A number that can't be read as an option gives -1.
    EXPECT_EQ(transaction.GetNumericOption(VTOptionID(113)), -1);
    EXPECT_TRUE(transaction.SetStringOption(VTOptionID::TraceFile, "C:\\trace.log"));
    EXPECT_EQ(transaction.GetStringOption(VTOptionID::TraceFile), "C:\\trace.log");
    // The mode takes effect on the connection that is already open, so the next statement that
    // writes is refused.
    EXPECT_TRUE(transaction.SetAccessMode(VTAccessMode::ReadOnly));
    VQuery query(&transaction);
    EXPECT_FALSE(query.Execute("create table t (id integer)"));
    EXPECT_EQ(TellErrors(query), "42000 [Vantrel][ODBC] attempt to write a readonly database\n");

    EXPECT_EQ(transaction.GetQualifierSeparator(), ".");
    EXPECT_TRUE(transaction.GetSupportsBookmarks());
    EXPECT_EQ(transaction.GetSupportedUpdateTypes(), 2 | 4 | 8);
    EXPECT_EQ(transaction.GetIsolationLevel(), VTIsolationLevel::ReadCommitted);
    // The level can only be told while connected; afterwards it is Unknown rather than the last
    // value.
    transaction.Disconnect();
    EXPECT_EQ(transaction.GetIsolationLevel(), VTIsolationLevel::Unknown);
}

TEST_F(VODBCTransactionTest, WorksOnTheHandlesOfAProgram) {
    OdbcProgram program(file);
    program.Run("create table t (id integer)");
    {
        // The guest borrows handles that the program opened. The block ends its life before the
        // program goes on, so both the disconnecting and the destructor have to leave the handles
        // usable.
        VTransaction guest;
        ASSERT_TRUE(guest.Create(reinterpret_cast<uintptr_t>(program.environment),
                                 reinterpret_cast<uintptr_t>(program.connection)));
        ASSERT_TRUE(guest.Connect(nullptr, false));
        VQuery query(&guest);
        EXPECT_TRUE(query.Execute("insert into t values (1)")) << TellErrors(query);
        guest.Disconnect(false);
    }
    program.Run("insert into t values (2)");
    EXPECT_EQ(outsider.Run("select * from t"), "1 2");
}

}  // namespace
