// A database file for each test, a program that works with it through ODBC, and an outsider who has
// it open too.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <iterator>
#include <sqlite3.h>
#include <sstream>
#include <string>
#include <vector>

#include "sqlext.h"

inline const UCHAR* Sql(const std::string& text) {
    return reinterpret_cast<const UCHAR*>(text.c_str());
}

// The rows that the helpers below return as one text.
inline std::vector<std::string> Split(const std::string& rows) {
    std::istringstream stream(rows);
    return {std::istream_iterator<std::string>(stream), {}};
}

// A connection to a file, with helpers that tell why when something fails.
class OdbcProgram {
public:
    explicit OdbcProgram(const std::string& file) {
        EXPECT_EQ(SQLAllocEnv(&environment), SQL_SUCCESS);
        EXPECT_EQ(SQLAllocConnect(environment, &connection), SQL_SUCCESS);
        std::string text = "DATABASE=" + file;
        EXPECT_EQ(SQLDriverConnect(connection, nullptr, Sql(text), SQL_NTS, nullptr, 0, nullptr,
                                   SQL_DRIVER_NOPROMPT),
                  SQL_SUCCESS)
            << TakeErrors();
        Run("pragma synchronous = off");  // nobody pulls the plug
    }
    ~OdbcProgram() {
        SQLDisconnect(connection);
        SQLFreeConnect(connection);
        SQLFreeEnv(environment);
    }

    // A statement with the options of a form that shows and changes rows.
    HSTMT MakeStatement(UDWORD rowsetSize = 1) {
        HSTMT statement = MakeList();
        SQLSetStmtOption(statement, SQL_CURSOR_TYPE, SQL_CURSOR_KEYSET_DRIVEN);
        SQLSetStmtOption(statement, SQL_CONCURRENCY, SQL_CONCUR_VALUES);
        SQLSetStmtOption(statement, SQL_ROWSET_SIZE, rowsetSize);
        return statement;
    }

    // One with no options set.
    HSTMT MakeList() {
        HSTMT statement;
        EXPECT_EQ(SQLAllocStmt(connection, &statement), SQL_SUCCESS);
        return statement;
    }

    void Run(HSTMT statement, const std::string& sql) {
        EXPECT_EQ(SQLExecDirect(statement, Sql(sql), SQL_NTS), SQL_SUCCESS)
            << sql << "\n"
            << TakeErrors(statement);
    }
    void Run(const std::string& sql) {
        HSTMT statement = MakeList();
        Run(statement, sql);
        SQLFreeStmt(statement, SQL_DROP);
    }

    // The rows that follow: values separated by "|", rows by blanks.
    std::string Read(HSTMT statement) {
        std::string rows;
        SWORD columns = 0;
        SQLNumResultCols(statement, &columns);
        while (SQLFetch(statement) == SQL_SUCCESS) {
            for (SWORD column = 1; column <= columns; ++column)
                rows += (column > 1     ? "|"
                         : rows.empty() ? ""
                                        : " ") +
                        ReadColumn(statement, column);
        }
        return rows;
    }

    // A column of the current row as text, read in pieces of so many bytes.
    std::string ReadColumn(HSTMT statement, UWORD column, SDWORD piece = 1000) {
        std::string value, buffer(piece, '\0');
        SDWORD length;
        while (SQLGetData(statement, column, SQL_C_CHAR, buffer.data(), piece, &length) >= 0 &&
               length >= 0 && buffer[0]) {
            value += buffer.c_str();
            buffer[0] = '\0';
        }
        return length == SQL_NULL_DATA ? "null" : value;
    }

    // All records as "STATE message", a line each.
    std::string TakeErrors(HSTMT statement = nullptr) {
        std::string errors;
        UCHAR state[6], message[512];
        while (SQLError(environment, connection, statement, state, nullptr, message, sizeof message,
                        nullptr) == SQL_SUCCESS)
            errors += std::string(reinterpret_cast<char*>(state)) + " " +
                      reinterpret_cast<char*>(message) + "\n";
        return errors;
    }
    // The state of the first record; the others are gone then.
    std::string TakeState(HSTMT statement = nullptr) { return TakeErrors(statement).substr(0, 5); }

    HENV environment = nullptr;
    HDBC connection = nullptr;
};

// Somebody else, who knows the file but nothing of ODBC.
class Outsider {
public:
    explicit Outsider(const std::string& file) {
        EXPECT_EQ(sqlite3_open(file.c_str(), &fDatabase), SQLITE_OK);
        sqlite3_busy_timeout(fDatabase, 5000);
        Run("pragma synchronous = off");
    }
    ~Outsider() { sqlite3_close(fDatabase); }

    // The rows that the statement returns: values separated by "|", rows by blanks.
    std::string Run(const std::string& sql) {
        std::string rows;
        char* error = nullptr;
        auto add = [](void* rows, int count, char** values, char**) {
            auto& text = *static_cast<std::string*>(rows);
            for (int i = 0; i < count; ++i)
                text += std::string(i              ? "|"
                                    : text.empty() ? ""
                                                   : " ") +
                        (values[i] ? values[i] : "null");
            return 0;
        };
        EXPECT_EQ(sqlite3_exec(fDatabase, sql.c_str(), add, &rows, &error), SQLITE_OK)
            << sql << "\n"
            << error;
        return rows;
    }

private:
    sqlite3* fDatabase = nullptr;
};

// The path of a database file that isn't there yet.
inline std::string NewFile() {
    const std::string file = std::string(std::getenv("HOME")) + "/test.db";
    for (const char* part : {"", "-journal", "-wal", "-shm"})
        std::filesystem::remove(file + part);
    return file;
}

class OdbcTest : public testing::Test {
protected:
    const std::string file = NewFile();
    Outsider outsider{file};
    OdbcProgram program{file};
};
