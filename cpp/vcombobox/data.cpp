#include "vcombobox/data.h"

#include "vstring.h"
#include "winuser.h"

bool VComboBox::Binding::Show(const VDataValue* value) {
    const VEventGenerator::Guard lives(fBox);
    LookupBinding::Show(value);
    if (!lives || fItems.GetSelected() >= 0)
        return true;
    const VString text = value ? value->GetCHAR() : VString();
    fBox.SetText(text);
    return !lives || !fBox.fField.window || fBox.GetText() == text;
}

// What stands in the field counts: it may have been typed after something was chosen.
bool VComboBox::Binding::Write() {
    const VString text = fBox.GetText();
    int chosen = fItems.GetSelected();
    if (chosen < 0 || fItems.GetText(chosen) != text)
        chosen = fItems.Find(text, -1, true);
    return GetTarget().SetSourceValue(chosen < 0 ? VDataValue(text) : GetValue(chosen));
}

bool VComboBox::AllocLookup() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}

VDataSource* VComboBox::GetDataSource() const {
    return fBinding ? fBinding->GetDataSource() : nullptr;
}

bool VComboBox::SetDataSource(VDataSource* source) {
    return AllocLookup() && fBinding->GetTarget().SetDataSource(source);
}

VString VComboBox::GetDataColumns() const {
    return fBinding ? fBinding->GetDataColumns() : VString::GetNullString();
}

bool VComboBox::SetDataColumns(const VString& columns) {
    return AllocLookup() && fBinding->GetTarget().SetDataColumns(columns);
}

VDataSource* VComboBox::GetDataLookupSource() const {
    return fBinding ? fBinding->GetLookup().GetDataSource() : nullptr;
}

bool VComboBox::SetDataLookupSource(VDataSource* source) {
    return AllocLookup() && fBinding->GetLookup().SetDataSource(source);
}

VString VComboBox::GetDataLookupColumns() const {
    return fBinding ? fBinding->GetLookup().GetDataColumns() : VString::GetNullString();
}

bool VComboBox::SetDataLookupColumns(const VString& columns) {
    return AllocLookup() && fBinding->GetLookup().SetDataColumns(columns);
}

bool VComboBox::DataFetchLookupItems() {
    return fBinding && fBinding->GetLookup().FetchLookupItems();
}

int VComboBox::DataAddLookupItem(const VDataValue& value, const VString& text, int index,
                                 void* userData, bool sorted) {
    AllocLookup();
    const int added = Add(text.GetEmpty() ? value.GetCHAR() : text, index, userData, sorted);
    fBinding->SetValue(added, value);
    return added;
}

void VComboBox::RemoveLookupItems() {
    if (fBinding)
        fBinding->RemoveLookupItems();
}

VDataValue VComboBox::GetDataLookupValue(int index) const {
    return fBinding ? fBinding->GetValue(index) : VDataValue();
}
