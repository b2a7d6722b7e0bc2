#include "sqlext.h"
#include "vdatacolumn.h"
#include "vdatasource.h"

VDataColumnReference* VDataColumnReference::Allocate() {
    auto* made = new VDataColumnReference;
    if (made)
        made->Reference();
    return made;
}

int VDataColumnReference::ColumnTypeToNativeType(int sqlType, bool isUnsigned) {
    switch (sqlType) {
    case SQL_BIT: return VDataType::BIT;
    case SQL_TINYINT: return isUnsigned ? VDataType::UTINYINT : VDataType::STINYINT;
    case SQL_SMALLINT: return isUnsigned ? VDataType::USHORT : VDataType::SSHORT;
    case SQL_INTEGER: return isUnsigned ? VDataType::ULONG : VDataType::SLONG;
    case SQL_REAL: return VDataType::FLOAT;
    case SQL_FLOAT:
    case SQL_DOUBLE: return VDataType::DOUBLE;
    case SQL_DATE: return VDataType::DATE;
    case SQL_TIME: return VDataType::TIME;
    case SQL_TIMESTAMP: return VDataType::TIMESTAMP;
    case SQL_BINARY:
    case SQL_VARBINARY:
    case SQL_LONGVARBINARY: return VDataType::BINARY;
    default: return VDataType::CHAR;
    }
}

VDataValue VDataColumnReference::GetValue() const {
    return fDataSource && fIndex >= 0 ? fDataSource->GetValue(fIndex, VDataType::Default)
                                      : VDataValue::GetNullValue();
}

bool VDataColumnReference::SetValue(const VDataValue& value) {
    return fDataSource && fIndex >= 0 && fDataSource->SetValue(fIndex, value);
}

long VDataColumnReference::QueryNumericAttribute(unsigned short) const {
    return 0;
}

VString VDataColumnReference::QueryStringAttribute(unsigned short) const {
    return {};
}

const VDataColumn& VDataColumn::GetNullColumn() {
    static const VDataColumn& null = *new VDataColumn;
    return null;
}

bool VDataColumn::Create(VDataColumnReference* reference, bool addReference) {
    if (reference && addReference)
        reference->Reference();
    if (fReference)
        fReference->Unreference();
    fReference = reference;
    return true;
}

bool VDataColumn::Clear() {
    return Create(nullptr, false);
}

const VDataColumnReference& VDataColumn::Get() const {
    static const VDataColumnReference& empty = *new VDataColumnReference;
    return fReference ? *fReference : empty;
}
