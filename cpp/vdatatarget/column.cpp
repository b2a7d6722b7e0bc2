#include "vdatatarget.h"

void VDataTargetColumn::ForgetColumns() {
    fColumns[0] = fColumns[1] = -1;
}

bool VDataTargetColumn::SetDataTrackRow(bool trackRow) {
    fTrackRow = trackRow;
    return true;
}

bool VDataTargetColumn::ParseColumns() const {
    return fColumns[0] >= 0 || ColumnsToIndexes(GetDataSource(), GetDataColumns(), fColumns, 2);
}

bool VDataTargetColumn::BindToSource() {
    ForgetColumns();
    if (!ParseColumns())
        return false;
    GetDataSource()->BindTarget(this, fColumns[0], VDataType::CHAR);
    GetDataSource()->BindTarget(this, fColumns[1], VDataType::ULONG);
    return true;
}

bool VDataTargetColumn::GetSourceValues(VDataValue* first, VDataValue* second) const {
    const VDataSource* source = GetDataSource();
    if (!source || !ParseColumns())
        return false;
    if (first)
        *first = source->GetValue(fColumns[0]);
    if (second)
        *second = source->GetValue(fColumns[1]);
    return true;
}
