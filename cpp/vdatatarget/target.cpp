#include "vdatatarget.h"

static VArray<VString> SplitColumns(const VString& columns) {
    return columns.Parse(" \t;,", true, VString::GetDefaultQuoteList(), true, 0, VString::kToEnd,
                         true);
}

VDataTarget::~VDataTarget() {
    if (fDataSource)
        VDataTarget::SetDataSource(nullptr);
}

bool VDataTarget::ColumnsToIndexes(VDataSource* source, const VString& columns, short* indexes,
                                   short count) {
    if (!source || !indexes || count <= 0)
        return false;
    const VArray<VString> names = SplitColumns(columns);
    for (short i = 0; i < count; ++i)
        indexes[i] = i < names.GetCount() ? source->GetColumnIndex(names[i]) : -1;
    return indexes[0] >= 0;
}

bool VDataTarget::ColumnsToIndexesEx(VDataSource* source, const VString& columns,
                                     VArray<short>& indexes) {
    if (!source)
        return false;
    int count = SplitColumns(columns).GetCount();
    indexes.SetCount(count);
    return count > 0 && ColumnsToIndexes(source, columns, indexes.Lock(count), count);
}

bool VDataTarget::SetDataChanged(bool changed) {
    fDataChanged = changed;
    if (changed && fDataSource) {
        SetDataTouched(true);
        fDataSource->SetRowChanged(true);
    }
    return true;
}

bool VDataTarget::SetDataColumns(const VString& columns) {
    fDataColumns = columns;
    ForgetColumns();
    return true;
}

bool VDataTarget::SetDataSource(VDataSource* source) {
    bool isDone = true;
    if (fDataSource)
        isDone = fDataSource->RemoveTarget(this);
    fDataSource = source;
    ForgetColumns();
    if (source)
        isDone = source->AddTarget(this);
    return isDone;
}

bool VDataTarget::SetDataTouched(bool touched) {
    fDataTouched = touched;
    if (touched && fDataSource)
        fDataSource->SetRowTargetChanged(true);
    return true;
}

bool VDataTarget::DataAvailable(VDataAvailableEventData* data) {
    return FireEvent(DataAvailableEvent, data);
}

bool VDataTarget::DataClose(VDataCloseEventData* data) {
    return FireEvent(DataCloseEvent, data);
}

bool VDataTarget::DataOpen(VDataOpenEventData* data) {
    return FireEvent(DataOpenEvent, data);
}

bool VDataTarget::DataRequest(VDataRequestEventData* data) {
    return FireEvent(DataRequestEvent, data);
}

bool VDataTarget::FireEvent(VEventID id, VDataEventData* data) const {
    if (!fOwner || !data)
        return false;
    data->result = 1;
    return fOwner->CallEventHandler(id, fOwner, data);
}
