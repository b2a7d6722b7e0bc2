#include "odbc/calls.h"
#include "odbc/statement.h"

namespace platform::odbc {

RETCODE Statement::BindParameter(UWORD number, const Parameter& parameter) {
    if (!number)
        return fDiagnostics.Fail("S1093", "Parameters are numbered from 1.");
    if (fParameters.size() < number)
        fParameters.resize(number);
    fParameters[number - 1] = parameter;
    return SQL_SUCCESS;
}

RETCODE Statement::GetParameterCount(SWORD* count) {
    if (!fText)
        return fDiagnostics.Fail("S1010", "No statement is prepared.");
    *count = static_cast<SWORD>(fText->parameters);
    return SQL_SUCCESS;
}

RETCODE Statement::NextInput(void** token) {
    if (!fWork)
        return fDiagnostics.Fail("S1010", "No value is awaited.");
    RETCODE result = fInputs.Next(token, fDiagnostics);
    if (result == SQL_NEED_DATA)
        return result;
    Work work = std::exchange(fWork, nullptr);
    return result == SQL_SUCCESS ? work() : result;
}

RETCODE Statement::PutInput(const void* piece, SDWORD length) {
    return fInputs.Put(piece, length, fDiagnostics);
}

}  // namespace platform::odbc

using namespace platform::odbc;

RETCODE SQLBindParameter(HSTMT statement, UWORD number, SWORD direction, SWORD type, SWORD sqlType,
                         UDWORD, SWORD, PTR buffer, SDWORD size, SDWORD* length) {
    return Call<Statement>(statement, [&](Statement& statement) -> RETCODE {
        if (direction != SQL_PARAM_INPUT)
            return statement.GetDiagnostics().Fail("S1C00",
                                                   "Statements have no output parameters.");
        return statement.BindParameter(number, {type, sqlType, buffer, size, length, true});
    });
}

RETCODE SQLNumParams(HSTMT statement, SWORD* count) {
    return Call<Statement>(
        statement, [&](Statement& statement) { return statement.GetParameterCount(count); });
}

RETCODE SQLParamData(HSTMT statement, PTR* buffer) {
    return Call<Statement>(statement,
                           [&](Statement& statement) { return statement.NextInput(buffer); });
}

RETCODE SQLPutData(HSTMT statement, PTR piece, SDWORD length) {
    return Call<Statement>(statement,
                           [&](Statement& statement) { return statement.PutInput(piece, length); });
}
