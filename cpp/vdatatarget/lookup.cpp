#include "vdatatarget/attachment.h"

void VDataLookup::ForgetColumns() {
    fColumns[0] = fColumns[1] = -1;
}

bool VDataLookup::ParseColumns() const {
    return fColumns[0] >= 0 || ColumnsToIndexes(GetDataSource(), GetDataColumns(), fColumns, 2);
}

bool VDataLookup::DataOpen(VDataOpenEventData*) {
    return fIsFetching || DoFetch(GetDataSource(), false);
}

bool VDataLookup::FetchLookupItems() {
    VDataSource* source = GetDataSource();
    if (!source || source->GetOpened())
        return DoFetch(source, false);

    Attachment attachment(*this);
    fIsFetching = true;
    bool isOpen = source->Open(true, false);
    bool isDone = false;
    if (attachment) {
        fIsFetching = false;
        isDone = isOpen && DoFetch(source, true);
    }
    if (isOpen && attachment.HasSource())
        source->Close(true, false);
    return isDone;
}

bool VDataLookup::DoFetch(VDataSource* source, bool openedHere) {
    ForgetColumns();  // a new result may have them elsewhere
    if (!source || !ParseColumns())
        return false;
    for (short column : fColumns)
        source->BindTarget(this, column, VDataType::CHAR);

    Attachment attachment(*this);
    if (!openedHere)
        source->BeginReading();
    bool isRow = source->MoveFirst(false, false);
    if (attachment)
        SendLookupItemEvent(source, nullptr, nullptr, VDataSeries::Begin);
    while (isRow && attachment) {
        VDataValue value = source->GetValue(fColumns[0]);
        VDataValue text = GetHasDisplayColumn() ? source->GetValue(fColumns[1]) : VDataValue();
        SendLookupItemEvent(source, &value, GetHasDisplayColumn() ? &text : nullptr,
                            VDataSeries::Item);
        isRow = attachment && source->MoveNext(false, false);
    }
    if (attachment)
        SendLookupItemEvent(source, nullptr, nullptr, VDataSeries::End);

    if (!openedHere && attachment.HasSource())
        source->EndReading();
    return true;
}

bool VDataLookup::SendLookupItemEvent(VDataSource* source, VDataValue* value,
                                      VDataValue* displayValue, VDataSeries kind) const {
    VDataLookupItemEventData data;
    data.Source = source;
    data.Target = const_cast<VDataLookup*>(this);
    data.Value = value;
    data.DisplayValue = displayValue;
    data.Kind = kind;
    return FireEvent(DataLookupItemEvent, &data);
}
