// What ODBC 2.x adds to its core: cursors that scroll and change rows, long values in pieces,
// options, and what there is in a database.
#pragma once

#include "sql.h"

// Types of columns and parameters in the database
constexpr SWORD SQL_DATE = 9;
constexpr SWORD SQL_TIME = 10;
constexpr SWORD SQL_TIMESTAMP = 11;
constexpr SWORD SQL_LONGVARCHAR = -1;
constexpr SWORD SQL_BINARY = -2;
constexpr SWORD SQL_VARBINARY = -3;
constexpr SWORD SQL_LONGVARBINARY = -4;
constexpr SWORD SQL_BIGINT = -5;
constexpr SWORD SQL_TINYINT = -6;
constexpr SWORD SQL_BIT = -7;
constexpr SWORD SQL_ALL_TYPES = 0;  // for SQLGetTypeInfo

// Types of the program's buffers
constexpr SWORD SQL_C_DATE = SQL_DATE;
constexpr SWORD SQL_C_TIME = SQL_TIME;
constexpr SWORD SQL_C_TIMESTAMP = SQL_TIMESTAMP;
constexpr SWORD SQL_C_BINARY = SQL_BINARY;
constexpr SWORD SQL_C_BIT = SQL_BIT;
constexpr SWORD SQL_C_TINYINT = SQL_TINYINT;
constexpr SWORD SQL_C_SSHORT = -15;
constexpr SWORD SQL_C_SLONG = -16;
constexpr SWORD SQL_C_USHORT = -17;
constexpr SWORD SQL_C_ULONG = -18;
constexpr SWORD SQL_C_BOOKMARK = SQL_C_ULONG;
constexpr SWORD SQL_C_STINYINT = -26;
constexpr SWORD SQL_C_UTINYINT = -28;

// Lengths that say something else than a number of bytes
constexpr SDWORD SQL_NO_TOTAL = -4;
constexpr SDWORD SQL_IGNORE = -6;  // SQLSetPos leaves the column alone
constexpr SDWORD SQL_LEN_DATA_AT_EXEC(SDWORD length) {
    return -100 - length;
}

constexpr SWORD SQL_PARAM_INPUT = 1;

// SQLDriverConnect: whether it may ask for what is missing
constexpr UWORD SQL_DRIVER_NOPROMPT = 0;
constexpr UWORD SQL_DRIVER_COMPLETE = 1;
constexpr UWORD SQL_DRIVER_PROMPT = 2;
constexpr UWORD SQL_DRIVER_COMPLETE_REQUIRED = 3;

// SQLExtendedFetch, SQLDataSources
constexpr UWORD SQL_FETCH_NEXT = 1;
constexpr UWORD SQL_FETCH_FIRST = 2;
constexpr UWORD SQL_FETCH_LAST = 3;
constexpr UWORD SQL_FETCH_PRIOR = 4;
constexpr UWORD SQL_FETCH_ABSOLUTE = 5;
constexpr UWORD SQL_FETCH_RELATIVE = 6;
constexpr UWORD SQL_FETCH_BOOKMARK = 8;

// The status of a row
constexpr UWORD SQL_ROW_SUCCESS = 0;
constexpr UWORD SQL_ROW_DELETED = 1;
constexpr UWORD SQL_ROW_UPDATED = 2;
constexpr UWORD SQL_ROW_NOROW = 3;
constexpr UWORD SQL_ROW_ADDED = 4;
constexpr UWORD SQL_ROW_ERROR = 5;

// SQLSetPos
constexpr UWORD SQL_POSITION = 0;
constexpr UWORD SQL_REFRESH = 1;
constexpr UWORD SQL_UPDATE = 2;
constexpr UWORD SQL_DELETE = 3;
constexpr UWORD SQL_ADD = 4;
constexpr UWORD SQL_LOCK_NO_CHANGE = 0;

// Options of statements
constexpr UWORD SQL_QUERY_TIMEOUT = 0;  // seconds; 0 for no limit, but 5 seconds for a locked file
constexpr UWORD SQL_MAX_ROWS = 1;
constexpr UWORD SQL_NOSCAN = 2;      // 1: texts hold no "{...}" of ODBC
constexpr UWORD SQL_MAX_LENGTH = 3;  // the most bytes that one SQLGetData returns; 0 for no limit
constexpr UWORD SQL_BIND_TYPE = 5;   // 0, or the size of the structure that holds a row
constexpr UWORD SQL_CURSOR_TYPE = 6;
constexpr UWORD SQL_CONCURRENCY = 7;
constexpr UWORD SQL_KEYSET_SIZE = 8;
constexpr UWORD SQL_ROWSET_SIZE = 9;
constexpr UWORD SQL_RETRIEVE_DATA = 11;  // 0: fetches move the cursor and write no values
constexpr UWORD SQL_USE_BOOKMARKS = 12;
constexpr UWORD SQL_ROW_NUMBER = 14;  // of the current row, from 1; 0 when there is none

constexpr UDWORD SQL_CURSOR_FORWARD_ONLY = 0;
constexpr UDWORD SQL_CURSOR_KEYSET_DRIVEN = 1;
constexpr UDWORD SQL_CURSOR_DYNAMIC = 2;
constexpr UDWORD SQL_CURSOR_STATIC = 3;

constexpr UDWORD SQL_CONCUR_READ_ONLY = 1;
constexpr UDWORD SQL_CONCUR_LOCK = 2;
constexpr UDWORD SQL_CONCUR_ROWVER = 3;
constexpr UDWORD SQL_CONCUR_VALUES = 4;

// Options of connections
constexpr UWORD SQL_ACCESS_MODE = 101;  // 1: read only
constexpr UWORD SQL_AUTOCOMMIT = 102;
constexpr UWORD SQL_LOGIN_TIMEOUT = 103;  // seconds
constexpr UWORD SQL_OPT_TRACE = 104;
constexpr UWORD SQL_OPT_TRACEFILE = 105;
constexpr UWORD SQL_TRANSLATE_DLL = 106;
constexpr UWORD SQL_TRANSLATE_OPTION = 107;
constexpr UWORD SQL_TXN_ISOLATION = 108;
constexpr UWORD SQL_CURRENT_QUALIFIER = 109;
constexpr UWORD SQL_ODBC_CURSORS = 110;
constexpr UWORD SQL_QUIET_MODE = 111;
constexpr UWORD SQL_PACKET_SIZE = 112;

constexpr UDWORD SQL_TXN_READ_COMMITTED = 2;
constexpr UDWORD SQL_CUR_USE_ODBC = 1;
constexpr UDWORD SQL_CUR_USE_DRIVER = 2;

// SQLGetInfo
constexpr UWORD SQL_DATA_SOURCE_NAME = 2;
constexpr UWORD SQL_DRIVER_HENV = 4;
constexpr UWORD SQL_FETCH_DIRECTION = 8;
constexpr UWORD SQL_DATABASE_NAME = 16;
constexpr UWORD SQL_DBMS_NAME = 17;
constexpr UWORD SQL_DBMS_VER = 18;
constexpr UWORD SQL_CURSOR_COMMIT_BEHAVIOR = 23;
constexpr UWORD SQL_CURSOR_ROLLBACK_BEHAVIOR = 24;
constexpr UWORD SQL_DATA_SOURCE_READ_ONLY = 25;
constexpr UWORD SQL_QUALIFIER_NAME_SEPARATOR = 41;
constexpr UWORD SQL_SCROLL_CONCURRENCY = 43;
constexpr UWORD SQL_SCROLL_OPTIONS = 44;
constexpr UWORD SQL_POS_OPERATIONS = 79;
constexpr UWORD SQL_POSITIONED_STATEMENTS = 80;
constexpr UWORD SQL_GETDATA_EXTENSIONS = 81;
constexpr UWORD SQL_BOOKMARK_PERSISTENCE = 82;
constexpr UWORD SQL_STATIC_SENSITIVITY = 83;
constexpr UWORD SQL_FILE_USAGE = 84;
constexpr UWORD SQL_QUALIFIER_LOCATION = 114;

// SQLStatistics
constexpr UWORD SQL_INDEX_UNIQUE = 0;
constexpr UWORD SQL_INDEX_ALL = 1;
constexpr UWORD SQL_QUICK = 0;
constexpr UWORD SQL_ENSURE = 1;

#pragma GCC visibility push(default)
extern "C" {

// --- Connecting ---

// Connects with a text of "KEY=value;" items, where braces may stand around a value:
//     DSN       a data source: a key below Software\ODBC\ODBC.INI of the current user, whose value
//               "Database" is the path of the file, and "Description" what SQLDataSources tells
//     DATABASE  the path of the file itself, which is made when there is none yet
// Further items are accepted. The completed text is returned without the password. When no database
// opens, a person who is there may name its file, unless that isn't wanted; SQL_NO_DATA_FOUND tells
// that they have cancelled.
RETCODE SQLDriverConnect(HDBC connection, HWND parent, const UCHAR* text, SWORD textLength,
                         UCHAR* completed, SWORD size, SWORD* length, UWORD completion);

// The next data source, or the first one.
RETCODE SQLDataSources(HENV environment, UWORD direction, UCHAR* name, SWORD nameSize,
                       SWORD* nameLength, UCHAR* description, SWORD descriptionSize,
                       SWORD* descriptionLength);

// --- Options and information ---

// Options take numbers, or the address of a text; they return 32-bit numbers, or texts of up to 256
// bytes. A value that the driver can't offer becomes the nearest one, with SQL_SUCCESS_WITH_INFO.
RETCODE SQLSetConnectOption(HDBC connection, UWORD option, uintptr_t value);
RETCODE SQLGetConnectOption(HDBC connection, UWORD option, PTR value);
RETCODE SQLSetStmtOption(HSTMT statement, UWORD option, uintptr_t value);
RETCODE SQLGetStmtOption(HSTMT statement, UWORD option, PTR value);

// Answers a text, a 16-bit or a 32-bit number, or a handle, as the type of information has it.
RETCODE SQLGetInfo(HDBC connection, UWORD type, PTR value, SWORD size, SWORD* length);

// --- Parameters ---

// Where executions find the value of a "?", numbered from 1, and its length.
RETCODE SQLBindParameter(HSTMT statement, UWORD number, SWORD direction, SWORD type, SWORD sqlType,
                         UDWORD precision, SWORD scale, PTR buffer, SDWORD size, SDWORD* length);
RETCODE SQLNumParams(HSTMT statement, SWORD* count);

// After SQL_NEED_DATA: answers it again with the buffer address of the next value that is awaited,
// whose pieces SQLPutData then takes; after the last one it does the work.
RETCODE SQLParamData(HSTMT statement, PTR* buffer);
RETCODE SQLPutData(HSTMT statement, PTR piece, SDWORD length);

// --- Cursors ---

// Moves the rowset and fills the bound buffers. Outside the result it answers SQL_NO_DATA_FOUND,
// with the cursor before the first or after the last row. SQLSetPos writes the rows' status too, as
// long as they are the rowset.
RETCODE SQLExtendedFetch(HSTMT statement, UWORD direction, SDWORD offset, UDWORD* rows,
                         UWORD* status);

// Works on a row of the rowset, numbered from 1. An update or a delete fails with state 01001 when
// the row is no longer as it was shown. A new row comes from the element after the rowset's last
// one, or from any other.
RETCODE SQLSetPos(HSTMT statement, UWORD row, UWORD operation, UWORD lock);

// Reads a column of the current row, in pieces when the buffer is too small for it. Lengths count
// what is left; after the last piece the answer is SQL_NO_DATA_FOUND.
RETCODE SQLGetData(HSTMT statement, UWORD column, SWORD type, PTR buffer, SDWORD size,
                   SDWORD* length);

// There is always one result.
RETCODE SQLMoreResults(HSTMT statement);

// --- What there is in a database ---

// Each opens a result. Names are patterns with "%" and "_" where ODBC has them so; null means any.
RETCODE SQLTables(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                  const UCHAR* owner, SWORD ownerLength, const UCHAR* table, SWORD tableLength,
                  const UCHAR* types, SWORD typesLength);
RETCODE SQLColumns(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                   const UCHAR* owner, SWORD ownerLength, const UCHAR* table, SWORD tableLength,
                   const UCHAR* column, SWORD columnLength);
RETCODE SQLPrimaryKeys(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                       const UCHAR* owner, SWORD ownerLength, const UCHAR* table,
                       SWORD tableLength);
// The keys that refer to the first table, or those of the second one, or those from it to the
// first.
RETCODE SQLForeignKeys(HSTMT statement, const UCHAR* primaryQualifier, SWORD primaryQualifierLength,
                       const UCHAR* primaryOwner, SWORD primaryOwnerLength,
                       const UCHAR* primaryTable, SWORD primaryTableLength,
                       const UCHAR* foreignQualifier, SWORD foreignQualifierLength,
                       const UCHAR* foreignOwner, SWORD foreignOwnerLength,
                       const UCHAR* foreignTable, SWORD foreignTableLength);
RETCODE SQLStatistics(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                      const UCHAR* owner, SWORD ownerLength, const UCHAR* table, SWORD tableLength,
                      UWORD unique, UWORD accuracy);
RETCODE SQLGetTypeInfo(HSTMT statement, SWORD type);

// The database has neither procedures nor privileges: these results are empty.
RETCODE SQLProcedures(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                      const UCHAR* owner, SWORD ownerLength, const UCHAR* procedure,
                      SWORD procedureLength);
RETCODE SQLProcedureColumns(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                            const UCHAR* owner, SWORD ownerLength, const UCHAR* procedure,
                            SWORD procedureLength, const UCHAR* column, SWORD columnLength);
RETCODE SQLTablePrivileges(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                           const UCHAR* owner, SWORD ownerLength, const UCHAR* table,
                           SWORD tableLength);
RETCODE SQLColumnPrivileges(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                            const UCHAR* owner, SWORD ownerLength, const UCHAR* table,
                            SWORD tableLength, const UCHAR* column, SWORD columnLength);
}
#pragma GCC visibility pop
