#include "vdatatarget.h"

void VDataTargetCell::ForgetColumns() {
    fIndex = -1;
    fParsed = false;
}

bool VDataTargetCell::ParseColumns(VDataSource* source) const {
    if (!fParsed) {
        fParsed = true;
        ColumnsToIndexes(source ? source : GetDataSource(), GetDataColumns(), &fIndex, 1);
    }
    return fIndex >= 0;
}

short VDataTargetCell::GetIndex() const {
    fIndex = -1;
    fParsed = false;
    ParseColumns();
    return fIndex;
}

VDataValue VDataTargetCell::GetSourceValue() const {
    return GetDataSource() && ParseColumns() ? GetDataSource()->GetValue(fIndex) : VDataValue();
}

bool VDataTargetCell::SetSourceValue(const VDataValue& value) {
    return GetDataSource() && ParseColumns() && StoreValue(fIndex, value);
}

bool VDataTargetCell::GetNullable() const {
    return GetColumn().GetNullable() == 1;
}

bool VDataTargetCell::GetReadOnly() const {
    return GetDataSource() && ParseColumns() &&
           (GetDataSource()->GetReadOnly() || GetColumn().GetReadOnly());
}

const VDataColumn& VDataTargetCell::GetColumn() const {
    return GetDataSource() && ParseColumns() ? GetDataSource()->GetColumn(fIndex)
                                             : VDataColumn::GetNullColumn();
}

bool VDataTargetBoolCell::SetDataValueChecked(const VString& text) {
    fChecked = text;
    return true;
}

bool VDataTargetBoolCell::SetDataValueUnchecked(const VString& text) {
    fUnchecked = text;
    return true;
}

bool VDataTargetBoolCell::SetDataChecked(bool checked) {
    return SetSourceValue(checked ? fChecked : fUnchecked);
}

bool VDataTargetBoolCell::GetDataIndeterminate() const {
    return !IsSourceText(fChecked) && !IsSourceText(fUnchecked);
}

bool VDataTargetBoolCell::IsSourceText(const VString& text) const {
    return VString::Compare(GetSourceValue().GetCHAR(), text, GetColumn().GetCaseSensitive()) == 0;
}
