// The parameters of a query's statement.

#include <algorithm>

#include "sqlext.h"
#include "vodbc/parameter.h"
#include "vodbc/query.h"

namespace {

int SQLTypeOf(int valueType) {
    switch (valueType) {
    case VDataType::FLOAT: return SQL_REAL;
    case VDataType::DOUBLE: return SQL_DOUBLE;
    case VDataType::DATE: return SQL_DATE;
    case VDataType::TIME: return SQL_TIME;
    case VDataType::TIMESTAMP: return SQL_TIMESTAMP;
    case VDataType::BINARY: return SQL_VARBINARY;
    case VDataType::BIT: return SQL_BIT;
    case VDataType::SSHORT:
    case VDataType::USHORT: return SQL_SMALLINT;
    case VDataType::SLONG:
    case VDataType::ULONG: return SQL_INTEGER;
    case VDataType::STINYINT:
    case VDataType::UTINYINT: return SQL_TINYINT;
    default: return SQL_VARCHAR;
    }
}

uint32_t ColumnSizeOf(int sqlType, uint32_t size) {
    switch (sqlType) {
    case SQL_BIT: return 1;
    case SQL_TINYINT: return 3;
    case SQL_SMALLINT: return 5;
    case SQL_REAL: return 7;
    case SQL_TIME: return 8;
    case SQL_INTEGER:
    case SQL_DATE: return 10;
    case SQL_NUMERIC:
    case SQL_DECIMAL:
    case SQL_FLOAT:
    case SQL_DOUBLE: return 15;
    case SQL_BIGINT: return 20;
    case SQL_TIMESTAMP: return 29;
    case SQL_CHAR:
    case SQL_VARCHAR:
    case SQL_BINARY:
    case SQL_VARBINARY: return std::min<uint32_t>(size, 255);
    default: return size;
    }
}

}  // namespace

VDataValue VODBCQuery::GetParameter(short number) const {
    Operation operation(this);
    for (const VQueryParameter& parameter : fParameters)
        if (parameter.number == number)
            return parameter.value;
    return {};
}

bool VODBCQuery::UnbindParameter(short number) {
    Operation operation(this);
    fParameters.remove_if(
        [=](const VQueryParameter& parameter) { return number < 0 || parameter.number == number; });
    return true;
}

bool VODBCQuery::SetParameter(short number, const VDataValue& value, int sqlType,
                              VQueryParameterType type, int32_t length) {
    Operation operation(this);
    if (number < 1)
        return false;
    UnbindParameter(number);
    VQueryParameter& parameter = fParameters.emplace_back(VQueryParameter{number, number, type});
    parameter.sqlType = sqlType;
    parameter.value = value;
    if (type != VQueryParameterType::Input && length > 0) {
        // Room for what the driver answers.
        parameter.value.Clear();
        parameter.value.SetType(VDataColumnReference::ColumnTypeToNativeType(sqlType, true));
        parameter.value.SetSize(length);
        if (type == VQueryParameterType::InputOutput)
            parameter.value.CopyInto(value);
    }
    return true;
}

bool VODBCQuery::BindParameter(short number, VQueryParameterType type, int valueType, int sqlType,
                               uint32_t columnSize, short decimalDigits, void* buffer, int32_t size,
                               int32_t* length) {
    Operation operation(this);
    if (number < 1)
        return false;
    UnbindParameter(number);
    fParameters.push_back({number, number, type, valueType, sqlType, columnSize, decimalDigits,
                           buffer, size, length});
    return true;
}

bool VODBCQuery::DoParameterBinding() {
    fDriver->SQLFreeStmt(fStatement, SQL_RESET_PARAMS);
    for (VQueryParameter& parameter : fParameters) {
        const bool isOwn = !parameter.data;
        VDataValue& value = parameter.value;
        if (parameter.type != VQueryParameterType::Input)
            value.CopyOnWrite();  // the driver writes there
        const bool isNull = isOwn && value.GetType() == VDataType::Null;
        if (isOwn && value.GetType() == VDataType::CHAR && !CanSend(value.GetCHAR()))
            return false;
        const int valueType = isNull  ? VDataType::CHAR
                              : isOwn ? value.GetType()
                                      : parameter.valueType;
        const int sqlType = parameter.sqlType ? parameter.sqlType : SQLTypeOf(valueType);
        const auto size = isOwn ? static_cast<int32_t>(value.GetSize()) : parameter.size;
        const uint32_t columnSize =
            parameter.columnSize ? parameter.columnSize : ColumnSizeOf(sqlType, size);
        parameter.ownLength = isNull ? SQL_NULL_DATA
                              : valueType == VDataType::CHAR
                                  ? SQL_NTS
                                  : static_cast<int32_t>(value.GetLength());
        if (!Call(fDriver->SQLBindParameter, fStatement, UWORD(parameter.place),
                  SWORD(parameter.type), SWORD(valueType), SWORD(sqlType), columnSize,
                  parameter.decimalDigits, isOwn ? value.GetData() : parameter.data, size,
                  isOwn ? &parameter.ownLength : parameter.length))
            return false;
    }
    return true;
}

void VODBCQuery::DoParameterSyncing() {
    for (VQueryParameter& parameter : fParameters)
        if (parameter.type != VQueryParameterType::Input && !parameter.data &&
            parameter.value.GetType() == VDataType::BINARY && parameter.ownLength != SQL_NO_TOTAL)
            parameter.value.SetLength(std::max(parameter.ownLength, 0));
}
