#include <atomic>
#include <utility>

#include "vdatatarget/attachment.h"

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

// Whether what comes into the control now is the way in which handlers show a row.
bool VDataTarget::IsOnlyShown() const {
    return fDataSource && fDataSource->fIsShowing &&
           fDataSource->GetEditMode() != VDSEditMode::Adding;
}

bool VDataTarget::SetDataChanged(bool changed) {
    if (changed && IsOnlyShown())
        return false;
    fDataChanged = changed || fIsRequested;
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
    fIsRequested = fIsLost = false;
    ForgetColumns();
    if (source)
        isDone = source->AddTarget(this);
    return isDone;
}

bool VDataTarget::SetDataTouched(bool touched) {
    if (touched && IsOnlyShown())
        return false;
    fDataTouched = touched;
    if (touched)
        fTyping = CountTyping();
    if (touched && fDataSource)
        fDataSource->SetRowTargetChanged(true);
    return true;
}

bool VDataTarget::DataAvailable(VDataAvailableEventData* data) {
    if (!data)
        return false;
    if (data->Reason == VDataReason::TargetsEnabled)
        ForgetColumns();  // the source may have opened meanwhile
    if (data->Reason == VDataReason::RowAvailable || data->Reason == VDataReason::NoRow)
        fDataChanged = fDataTouched = fIsRequested = fIsLost = false;
    VDataSource* const source = fDataSource;
    if (!source)
        return FireEvent(DataAvailableEvent, data);
    VEventGenerator::Guard guard(*source);
    const bool wasShowing = std::exchange(source->fIsShowing, true);
    const bool isHandled = FireEvent(DataAvailableEvent, data);
    if (guard)
        source->fIsShowing = wasShowing;
    return isHandled;
}

bool VDataTarget::DataClose(VDataCloseEventData* data) {
    return FireEvent(DataCloseEvent, data);
}

bool VDataTarget::DataOpen(VDataOpenEventData* data) {
    ForgetColumns();  // the new result may have them elsewhere
    fIsRequested = fIsLost = false;
    return FireEvent(DataOpenEvent, data);
}

bool VDataTarget::DataRequest(VDataRequestEventData* data) {
    fIsRequested = true;
    if (!fIsLost)
        return FireEvent(DataRequestEvent, data);
    data->result = 0;
    return false;
}

void VDataTarget::GiveEdit() {
    if (!fDataSource || !GetDataChanged())
        return;
    if (fDataSource->GetRowChanged() && fDataSource->GetTargetsEnabled()) {
        const Attachment attachment(*this);
        fDataSource->fRefusedColumn = -1;
        fDataSource->Request(*fDataSource->FindTarget(this), VDataAction::None, VDataReason::None);
        if (!attachment)
            return;
        fIsLost = fDataSource->fRefusedColumn >= 0;
    }
    if (!fIsLost)
        fDataChanged = fDataTouched = fIsRequested = false;
}

long VDataTarget::CountTyping() {
    static constinit std::atomic<long> typings = 0;
    return ++typings;
}

bool VDataTarget::StoreValue(short column, const VDataValue& value, long typing) const {
    return fDataSource->TakeValue(column, value, typing ? typing : fTyping);
}

bool VDataTarget::FireEvent(VEventID id, VDataEventData* data) const {
    if (!fOwner || !data)
        return false;
    data->result = 1;
    return fOwner->CallEventHandler(id, fOwner, data);
}
