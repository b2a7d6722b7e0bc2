#include <algorithm>
#include <cstdio>
#include <cstring>
#include <variant>

#include "odbc/calls.h"
#include "odbc/statement.h"

using namespace platform::odbc;

namespace {

// What holds for every database. The types of the numbers are those in which they are answered.
struct Fact {
    UWORD type;
    std::variant<const char*, UWORD, UDWORD> value;
};

constexpr UWORD kCursorsStay = 2;
constexpr UWORD kWholeDatabase = 2;  // is what a file is
constexpr UWORD kAnyCase = 4;        // kept as written, found in any letter case

const Fact kFacts[] = {
    {0, UWORD{0}},                                 // connections: no limit
    {1, UWORD{0}},                                 // statements: no limit
    {6, "ODBC32"},                                 // driver
    {7, "01.00.0000"},                             // its version
    {SQL_FETCH_DIRECTION, UDWORD{0xBF}},           // all but "resume"
    {9, UWORD{0}},                                 // not all functions of level 1
    {10, "02.50"},                                 // version of ODBC
    {11, "Y"},                                     // changes by others are noticed
    {14, "\\"},                                    // before "%" and "_" in patterns
    {15, UWORD{0}},                                // the minimum grammar, and much more
    {19, "Y"},                                     // all tables can be read
    {21, "N"},                                     // procedures
    {SQL_CURSOR_COMMIT_BEHAVIOR, kCursorsStay},    //
    {SQL_CURSOR_ROLLBACK_BEHAVIOR, kCursorsStay},  //
    {26, UDWORD{SQL_TXN_READ_COMMITTED}},          // isolation at first
    {27, "Y"},                                     // expressions in "order by"
    {28, kAnyCase},                                // names
    {29, "\""},                                    // around names
    {36, "N"},                                     // several results
    {37, "Y"},                                     // several transactions
    {38, "Y"},                                     // outer joins
    {SQL_QUALIFIER_NAME_SEPARATOR, "."},           //
    {42, "database"},                              // what a qualifier is
    {SQL_SCROLL_CONCURRENCY, UDWORD{0x09}},        // read only, or comparing values
    {SQL_SCROLL_OPTIONS, UDWORD{0x13}},            // forward only, keyset-driven, static
    {45, "table"},                                 //
    {46, UWORD{2}},                                // transactions, with definitions too
    {72, UDWORD{SQL_TXN_READ_COMMITTED}},          // isolations
    {74, UWORD{2}},                                // any name for a table in a select
    {75, UWORD{1}},                                // "not null"
    {78, UDWORD{1}},                               // rows can't be locked
    {SQL_POS_OPERATIONS, UDWORD{0x1F}},            // all five
    {SQL_POSITIONED_STATEMENTS, UDWORD{0x07}},     // delete, update, select for update
    {SQL_GETDATA_EXTENSIONS, UDWORD{0x0F}},        // any column, in any order, of any row
    {SQL_BOOKMARK_PERSISTENCE, UDWORD{0x58}},      // scrolling, updates, transactions
    {SQL_STATIC_SENSITIVITY, UDWORD{0x07}},        // own additions, deletions and updates show
    {85, UWORD{1}},                                // nulls are the lowest values
    {87, "Y"},                                     // names for columns
    {88, UWORD{3}},                                // "group by" takes any columns
    {90, "N"},                                     // "order by" too
    {93, kAnyCase},                                // names in quotes
    {95, UDWORD{0x1F}},                            // subqueries everywhere
    {96, UDWORD{0x03}},                            // "union" and "union all"
    {113, "Y"},                                    // "like ... escape"
    {SQL_QUALIFIER_LOCATION, UWORD{1}},            // before the table
};

template <class Value>
RETCODE AnswerValue(Value value, PTR result, SWORD* length) {
    std::memcpy(result, &value, sizeof value);
    if (length)
        *length = sizeof value;
    return SQL_SUCCESS;
}

}  // namespace

RETCODE SQLGetInfo(HDBC connection, UWORD type, PTR value, SWORD size, SWORD* length) {
    return Call<Connection>(connection, [&](Connection& connection) -> RETCODE {
        Diagnostics& diagnostics = connection.GetDiagnostics();
        auto answer = [&](const std::string& text) {
            return Answer(text, value, size, length, diagnostics);
        };
        if (type == SQL_DRIVER_HENV)
            return AnswerValue(connection.GetEnvironment().handle, value, length);
        if (type == SQL_DATA_SOURCE_NAME)
            return answer(connection.GetSource());
        if (connection.IsConnected()) {
            const Database& database = connection.GetDatabase();
            switch (type) {
            case SQL_DBMS_NAME: return answer(database.GetProduct());
            case SQL_DBMS_VER: return answer(database.GetVersion());
            case SQL_DATABASE_NAME: return answer(database.GetName());
            case SQL_DATA_SOURCE_READ_ONLY: return answer(connection.IsReadOnly() ? "Y" : "N");
            case SQL_FILE_USAGE:
                return AnswerValue<UWORD>(database.IsFile() ? kWholeDatabase : 0, value, length);
            default: break;
            }
        }
        const Fact* fact = std::find_if(kFacts, std::end(kFacts),
                                        [&](const Fact& fact) { return fact.type == type; });
        if (fact == std::end(kFacts))
            return diagnostics.Fail("S1096", "There is no such information.");
        if (auto* text = std::get_if<const char*>(&fact->value))
            return answer(*text);
        if (auto* number = std::get_if<UWORD>(&fact->value))
            return AnswerValue(*number, value, length);
        return AnswerValue(std::get<UDWORD>(fact->value), value, length);
    });
}
