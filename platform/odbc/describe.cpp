#include "odbc/calls.h"
#include "odbc/statement.h"

using namespace platform::odbc;

namespace {

// Calls the function with the description of a result column.
template <class Function>
RETCODE Describe(HSTMT statement, UWORD column, Function function,
                 const char* name = __builtin_FUNCTION()) {
    const auto describe = [&](Statement& statement) -> RETCODE {
        const std::vector<Column>& columns = statement.GetColumns();
        if (!column || column > columns.size())
            return statement.GetDiagnostics().Fail("S1002", "There is no such column.");
        return function(columns[column - 1], statement);
    };
    return Call<Statement>(statement, describe, name);
}

template <class Number, class Source>
void Tell(Number* result, Source number) {
    if (result)
        *result = static_cast<Number>(number);
}

}  // namespace

RETCODE SQLNumResultCols(HSTMT statement, SWORD* count) {
    return Call<Statement>(statement, [&](Statement& statement) -> RETCODE {
        Tell(count, statement.GetColumns().size());
        return SQL_SUCCESS;
    });
}

RETCODE SQLDescribeCol(HSTMT statement, UWORD column, UCHAR* name, SWORD size, SWORD* length,
                       SWORD* type, UDWORD* precision, SWORD* scale, SWORD* nullable) {
    return Describe(statement, column, [&](const Column& column, Statement& statement) {
        Tell(type, column.type);
        Tell(precision, column.precision);
        Tell(scale, column.scale);
        Tell(nullable, column.nullable);
        return Answer(column.name, name, size, length, statement.GetDiagnostics());
    });
}

RETCODE SQLColAttributes(HSTMT statement, UWORD column, UWORD attribute, PTR text, SWORD size,
                         SWORD* length, SDWORD* number) {
    if (attribute == SQL_COLUMN_COUNT)
        return Call<Statement>(statement, [&](Statement& statement) -> RETCODE {
            Tell(number, statement.GetColumns().size());
            return SQL_SUCCESS;
        });
    return Describe(statement, column, [&](const Column& column, Statement& statement) -> RETCODE {
        Diagnostics& diagnostics = statement.GetDiagnostics();
        switch (attribute) {
        case SQL_COLUMN_NAME:
        case SQL_COLUMN_LABEL: return Answer(column.name, text, size, length, diagnostics);
        case SQL_COLUMN_TYPE_NAME: return Answer(column.typeName, text, size, length, diagnostics);
        case SQL_COLUMN_TABLE_NAME: return Answer(column.table, text, size, length, diagnostics);
        case SQL_COLUMN_OWNER_NAME: return Answer(column.owner, text, size, length, diagnostics);
        case SQL_COLUMN_QUALIFIER_NAME:
            return Answer(column.qualifier, text, size, length, diagnostics);
        case SQL_COLUMN_UPDATABLE:
            Tell(number, statement.IsStatic() ? SQL_ATTR_READONLY : column.GetNumber(attribute));
            return SQL_SUCCESS;
        default:
            if (attribute > SQL_COLUMN_LABEL)
                return diagnostics.Fail("S1091", "There is no such attribute.");
            Tell(number, column.GetNumber(attribute));
            return SQL_SUCCESS;
        }
    });
}
