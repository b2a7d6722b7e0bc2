// The core of ODBC 2.x: environments, connections, statements and their results. Lengths and counts
// have 32 bits, in every structure and behind every pointer.
//
// Calls answer SQL_SUCCESS, SQL_SUCCESS_WITH_INFO (done, but SQLError has something to say),
// SQL_NO_DATA_FOUND, SQL_NEED_DATA, SQL_ERROR or SQL_INVALID_HANDLE. What goes wrong is told by
// SQLError until the next call on the same handle. Handles may be used from several threads; calls
// on one connection and its statements run one after the other.
#pragma once

#include "sqlnames.h"
#include "sqltypes.h"

using UCHAR = unsigned char;
using PTR = void*;
using RETCODE = int16_t;
using HENV = void*;
using HDBC = void*;
using HSTMT = void*;

constexpr RETCODE SQL_SUCCESS = 0;
constexpr RETCODE SQL_SUCCESS_WITH_INFO = 1;
constexpr RETCODE SQL_NEED_DATA = 99;
constexpr RETCODE SQL_NO_DATA_FOUND = 100;
constexpr RETCODE SQL_ERROR = -1;
constexpr RETCODE SQL_INVALID_HANDLE = -2;

constexpr HENV SQL_NULL_HENV = nullptr;
constexpr HDBC SQL_NULL_HDBC = nullptr;
constexpr HSTMT SQL_NULL_HSTMT = nullptr;

// Lengths that say something else than a number of bytes
constexpr SDWORD SQL_NULL_DATA = -1;
constexpr SDWORD SQL_DATA_AT_EXEC = -2;
constexpr SDWORD SQL_NTS = -3;  // text that ends with its terminator

// Types of columns and parameters in the database
constexpr SWORD SQL_CHAR = 1;
constexpr SWORD SQL_NUMERIC = 2;
constexpr SWORD SQL_DECIMAL = 3;
constexpr SWORD SQL_INTEGER = 4;
constexpr SWORD SQL_SMALLINT = 5;
constexpr SWORD SQL_FLOAT = 6;
constexpr SWORD SQL_REAL = 7;
constexpr SWORD SQL_DOUBLE = 8;
constexpr SWORD SQL_VARCHAR = 12;

// Types of the program's buffers
constexpr SWORD SQL_C_CHAR = SQL_CHAR;
constexpr SWORD SQL_C_LONG = SQL_INTEGER;
constexpr SWORD SQL_C_SHORT = SQL_SMALLINT;
constexpr SWORD SQL_C_FLOAT = SQL_REAL;
constexpr SWORD SQL_C_DOUBLE = SQL_DOUBLE;
constexpr SWORD SQL_C_DEFAULT = 99;  // the one that suits the type in the database

constexpr SWORD SQL_NO_NULLS = 0;
constexpr SWORD SQL_NULLABLE = 1;
constexpr SWORD SQL_NULLABLE_UNKNOWN = 2;

// SQLFreeStmt
constexpr UWORD SQL_CLOSE = 0;
constexpr UWORD SQL_DROP = 1;
constexpr UWORD SQL_UNBIND = 2;
constexpr UWORD SQL_RESET_PARAMS = 3;

// SQLTransact
constexpr UWORD SQL_COMMIT = 0;
constexpr UWORD SQL_ROLLBACK = 1;

// SQLColAttributes
constexpr UWORD SQL_COLUMN_COUNT = 0;
constexpr UWORD SQL_COLUMN_NAME = 1;
constexpr UWORD SQL_COLUMN_TYPE = 2;
constexpr UWORD SQL_COLUMN_LENGTH = 3;
constexpr UWORD SQL_COLUMN_PRECISION = 4;
constexpr UWORD SQL_COLUMN_SCALE = 5;
constexpr UWORD SQL_COLUMN_DISPLAY_SIZE = 6;
constexpr UWORD SQL_COLUMN_NULLABLE = 7;
constexpr UWORD SQL_COLUMN_UNSIGNED = 8;
constexpr UWORD SQL_COLUMN_MONEY = 9;
constexpr UWORD SQL_COLUMN_UPDATABLE = 10;
constexpr UWORD SQL_COLUMN_AUTO_INCREMENT = 11;
constexpr UWORD SQL_COLUMN_CASE_SENSITIVE = 12;
constexpr UWORD SQL_COLUMN_SEARCHABLE = 13;
constexpr UWORD SQL_COLUMN_TYPE_NAME = 14;
constexpr UWORD SQL_COLUMN_TABLE_NAME = 15;
constexpr UWORD SQL_COLUMN_OWNER_NAME = 16;
constexpr UWORD SQL_COLUMN_QUALIFIER_NAME = 17;
constexpr UWORD SQL_COLUMN_LABEL = 18;

// Whether SQLSetPos can write a column
constexpr SDWORD SQL_ATTR_READONLY = 0;
constexpr SDWORD SQL_ATTR_WRITE = 1;

#pragma GCC visibility push(default)
extern "C" {

// --- Environments and connections ---

RETCODE SQLAllocEnv(HENV* environment);
// Refused while the environment has connections.
RETCODE SQLFreeEnv(HENV environment);

RETCODE SQLAllocConnect(HENV environment, HDBC* connection);
// Refused while connected.
RETCODE SQLFreeConnect(HDBC connection);

// Connects to a data source by its name; see SQLDriverConnect for what that is. The database has no
// users of its own: user and password are accepted and not kept.
RETCODE SQLConnect(HDBC connection, const UCHAR* source, SWORD sourceLength, const UCHAR* user,
                   SWORD userLength, const UCHAR* password, SWORD passwordLength);
// Drops the connection's statements and rolls back what was not committed.
RETCODE SQLDisconnect(HDBC connection);

// Takes the oldest record about the last call on the statement, or on the connection or environment
// when the handles before it are null. SQL_NO_DATA_FOUND when there is none left.
RETCODE SQLError(HENV environment, HDBC connection, HSTMT statement, UCHAR* state,
                 SDWORD* nativeError, UCHAR* message, SWORD size, SWORD* length);

// Ends the transaction of a connection, or of each one of the environment when that is null.
// Cursors stay open where they are.
RETCODE SQLTransact(HENV environment, HDBC connection, UWORD type);

// --- Statements ---

RETCODE SQLAllocStmt(HDBC connection, HSTMT* statement);
RETCODE SQLFreeStmt(HSTMT statement, UWORD option);

RETCODE SQLPrepare(HSTMT statement, const UCHAR* sql, SDWORD length);
RETCODE SQLExecute(HSTMT statement);
RETCODE SQLExecDirect(HSTMT statement, const UCHAR* sql, SDWORD length);

// Stops what the statement is doing on another thread, or makes it forget the values that it waits
// for. May be called at any time.
RETCODE SQLCancel(HSTMT statement);

// The rows that the last insert, update or delete changed. For a select the number of its rows;
// when the cursor only moves forward, once a fetch has seen the last one, and -1 before.
RETCODE SQLRowCount(HSTMT statement, SDWORD* count);

// The name by which "where current of" refers to the statement's cursor. Every statement has one.
RETCODE SQLGetCursorName(HSTMT statement, UCHAR* name, SWORD size, SWORD* length);
RETCODE SQLSetCursorName(HSTMT statement, const UCHAR* name, SWORD length);

// --- Results ---

RETCODE SQLNumResultCols(HSTMT statement, SWORD* count);
RETCODE SQLDescribeCol(HSTMT statement, UWORD column, UCHAR* name, SWORD size, SWORD* length,
                       SWORD* type, UDWORD* precision, SWORD* scale, SWORD* nullable);
// Answers texts in `text`, numbers in `number`.
RETCODE SQLColAttributes(HSTMT statement, UWORD column, UWORD attribute, PTR text, SWORD size,
                         SWORD* length, SDWORD* number);

// Where fetches put the column's values: an array of elements with `size` bytes each for text and
// binary data, and one of lengths. Column 0 is the bookmark. A null buffer ends it.
RETCODE SQLBindCol(HSTMT statement, UWORD column, SWORD type, PTR buffer, SDWORD size,
                   SDWORD* lengths);
// Goes to the next row.
RETCODE SQLFetch(HSTMT statement);
}
#pragma GCC visibility pop
