#include "vcontrol/lookupbinding.h"

#include "sql.h"

LookupBinding::LookupBinding(VItemBox& box) : ValueBinding(box), fBox(box), fLookup(&box) {
    box.SetEventHandler(DataLookupItemEvent, this, &LookupBinding::HandleItem);
    box.IndirectUserData(true);
}

bool LookupBinding::SetLookupSource(VDataSource* source) {
    const VEventGenerator::Guard lives(fControl);
    const bool isSet = fLookup.SetDataSource(source);
    // A source that is open has brought the choices.
    const VDataSource* own = lives ? GetDataSource() : nullptr;
    if (source && !source->GetOpened() && own && own->GetOpened())
        Prepare();
    return isSet;
}

bool LookupBinding::SetLookupColumns(const VString& columns) {
    return fLookup.SetDataColumns(columns) &&
           (!fLookup.GetDataSource() || SetLookupSource(fLookup.GetDataSource()));
}

// Choices come with the column, or else from a source of theirs that is open.
void LookupBinding::ShowSource() {
    const VDataSource* own = GetDataSource();
    const VDataSource* choices = fLookup.GetDataSource();
    if (own && own->GetOpened())
        ValueBinding::ShowSource();
    else if (choices && choices->GetOpened())
        Prepare();
}

void LookupBinding::Prepare() {
    if (fControl.GetHandle())
        fLookup.FetchLookupItems();
}

VDataValue LookupBinding::GetValue(int index) const {
    const ItemRecord* record = fBox.GetRecord(index);
    if (record && record->hasValue)
        return record->value;
    const VString text = fBox.GetText(index);
    return text.GetNull() ? VDataValue() : VDataValue(text);
}

void LookupBinding::NoteAdded(int item) {
    if (item >= 0 && !fIsLoading && fBox.GetSelected() < 0 &&
        GetValue(item).GetCHAR() == GetTarget().GetSourceValue().GetCHAR())
        ShowAgain();
}

bool LookupBinding::SetValue(int index, const VDataValue& value) {
    ItemRecord* record = fBox.GetRecord(index);
    if (record) {
        record->value = value;
        record->hasValue = true;
    }
    return record;
}

// Moving through rows asks for many values while the choices hardly change, so their places are
// kept as long as they hold.
int LookupBinding::Find(const VDataValue& value) {
    const VString text = value.GetCHAR();
    const int count = fBox.GetCount();
    const auto look = [&] {
        const auto known = fPlaces.find(text.GetAnsiText());
        const bool isThere = known != fPlaces.end() && known->second < count &&
                             GetValue(known->second).GetCHAR() == text;
        return isThere ? known->second : -1;
    };
    if (const int place = look(); place >= 0)
        return place;
    fPlaces.clear();
    for (int i = 0; i < count; ++i)
        fPlaces.try_emplace(GetValue(i).GetCHAR().GetAnsiText(), i);
    if (const int place = look(); place >= 0)
        return place;
    // Columns with decimals have 19 as "19.00".
    const int type = value.GetColumnType();
    for (int i = 0; (type == SQL_NUMERIC || type == SQL_DECIMAL) && i < count; ++i)
        if (GetValue(i) == value)
            return i;
    return -1;
}

bool LookupBinding::Show(const VDataValue* value) {
    fShown = value ? Find(*value) : -1;
    fBox.SelectItem(fShown);
    return true;
}

bool LookupBinding::Write() {
    const int chosen = fBox.GetSelected();
    return chosen < 0 || GetTarget().SetSourceValue(GetValue(chosen));
}

void LookupBinding::RemoveLookupItems() {
    const VEventGenerator::Guard lives(fControl);
    for (int i = fBox.GetCount(); lives && --i >= 0;)
        if (const ItemRecord* record = fBox.GetRecord(i); record && record->isLookup)
            fBox.Delete(i);
}

// What was chosen stays chosen when the choices are read again.
bool LookupBinding::HandleItem(VObject*, VDataLookupItemEventData* data) {
    if (data->Kind == VDataSeries::Begin)
        NotePlace();
    const Loading loading(this);
    const VEventGenerator::Guard lives(fControl);
    switch (data->Kind) {
    case VDataSeries::Begin:
        fChosen = GetTarget().GetDataChanged() ? GetValue(fBox.GetSelected())
                                               : GetTarget().GetSourceValue();
        StopPainting();
        if (lives)
            RemoveLookupItems();
        break;
    case VDataSeries::Item: {
        const bool hasText = fLookup.GetHasDisplayColumn() && data->DisplayValue;
        const int added =
            fBox.AddItem((hasText ? data->DisplayValue : data->Value)->GetCHAR(), -1, false);
        if (lives && SetValue(added, *data->Value))
            fBox.GetRecord(added)->isLookup = true;
        break;
    }
    case VDataSeries::End:
        if (GetTarget().GetDataChanged()) {
            fShown = Find(GetTarget().GetSourceValue());  // it may stand elsewhere now
            if (fChosen.GetType() != VDataType::Null)  // nothing is chosen while the person types
                fBox.SelectItem(Find(fChosen));
        } else if (GetTarget().GetDataSource()) {
            Show(&fChosen);
        }
        if (lives)
            GoOn();
        if (lives)
            PaintAgain();
        break;
    }
    return true;
}
