#include "vitembox.h"

#include "vcontrol/fields.h"
#include "vcontrol/lookupbinding.h"
#include "vlocale.h"
#include "vmessage.h"

VItemBox::VItemBox(Kind kind)
    : fItems(std::make_unique<ItemList>(*this, kind == Kind::ListBox ? ItemList::kListBox
                                                                     : ItemList::kComboBox)) {
    VControl::SetBackColor(VColorValue::None);
    VControl::SetForeColor(VColorValue::None);
    SetEventHandler(DestroyEvent, this, &VItemBox::DestroyEventHandler);
}

VItemBox::~VItemBox() {
    RemoveOwnEventHandlers();
    fItems->DeleteAll();
}

VStyle VItemBox::GetDefaultExtendedStyle() const {
    return GetFieldEdge();
}

VColor VItemBox::GetBackColor(bool resolve) const {
    return GetFieldColor(VControl::GetBackColor(), resolve);
}

bool VItemBox::DestroyEventHandler(VItemBox*, VEventData*) {
    fItems->DeleteAll();
    return false;
}

bool VItemBox::ProcessMessage(const VMessage& message, long& result) {
    return ProcessDrawnByOwner(message, result,
                               message.message == WM_PAINT && fItems->IsDrawnByOwner());
}

// --- Items ---

int VItemBox::GetCount() const {
    return fItems->GetCount();
}

int VItemBox::Add(const VString& text, int index, void* userData, bool sorted) {
    const int added = fItems->Add(text, index, sorted);
    if (added >= 0 && !SetUserData(added, userData))
        return -1;
    if (fLookup)
        fLookup->NoteAdded(added);
    return added;
}

int VItemBox::Delete(int index) {
    return fItems->Delete(index);
}

bool VItemBox::DeleteAll() {
    Reset();
    return true;
}

void VItemBox::Reset() {
    fItems->DeleteAll();
}

int VItemBox::Find(const VString& text, int start, bool exact) const {
    return fItems->Find(text, start, exact);
}

VString VItemBox::GetText(int index) const {
    return fItems->GetText(index);
}

int VItemBox::GetTextLength(int index) const {
    return fItems->GetTextLength(index);
}

int VItemBox::GetHeight(int index) const {
    return fItems->GetHeight(index);
}

bool VItemBox::SetHeight(int index, int height) {
    return fItems->SetHeight(index, height);
}

void* VItemBox::GetUserData(int index) const {
    return fItems->GetUserData(index);
}

bool VItemBox::SetUserData(int index, void* data) {
    return fItems->SetUserData(index, data);
}

void* VItemBox::GetRealUserData(int index) const {
    return fItems->GetRealUserData(index);
}

bool VItemBox::SetRealUserData(int index, void* data) {
    return fItems->SetRealUserData(index, data);
}

bool VItemBox::IndirectUserData(bool records) {
    fItems->KeepRecords(records);
    return true;
}

bool VItemBox::IgnoreDeleteItem() const {
    return fItems->IsDeleting();
}

unsigned long VItemBox::GetItemUserData(unsigned long itemData) const {
    return fItems->GetItemUserData(itemData);
}

int VItemBox::GetSelected() const {
    return fItems->GetSelected();
}

bool VItemBox::GetSort() const {
    return GetStyle() & fItems->GetSortStyle();
}

bool VItemBox::SetSort(bool sort, bool recreate) {
    ChangeStyle(fItems->GetSortStyle(), sort, recreate);
    return true;
}

VLocaleID VItemBox::GetLocale() const {
    return VLocaleID(fItems->GetLocale());
}

bool VItemBox::SetLocale(const VLocaleID& locale) {
    return fItems->SetLocale(locale.GetID());
}

// --- Choices ---

VDataSource* VItemBox::GetDataLookupSource() const {
    return fLookup ? fLookup->GetLookup().GetDataSource() : nullptr;
}

bool VItemBox::SetDataLookupSource(VDataSource* source) {
    return AllocLookup() && fLookup->SetLookupSource(source);
}

VString VItemBox::GetDataLookupColumns() const {
    return fLookup ? fLookup->GetLookup().GetDataColumns() : VString::GetNullString();
}

bool VItemBox::SetDataLookupColumns(const VString& columns) {
    return AllocLookup() && fLookup->SetLookupColumns(columns);
}

bool VItemBox::DataFetchLookupItems() {
    return fLookup && fLookup->GetLookup().FetchLookupItems();
}

int VItemBox::DataAddLookupItem(const VDataValue& value, const VString& text, int index,
                                void* userData, bool sorted) {
    if (!AllocLookup())
        return -1;
    const int added = Add(text.GetEmpty() ? value.GetCHAR() : text, index, userData, sorted);
    fLookup->SetValue(added, value);
    fLookup->NoteAdded(added);
    return added;
}

void VItemBox::RemoveLookupItems() {
    if (fLookup)
        fLookup->RemoveLookupItems();
}

VDataValue VItemBox::GetDataLookupValue(int index) const {
    return fLookup ? fLookup->GetValue(index) : VDataValue();
}

// --- The window itself ---

int VItemBox::GetHeight() const {
    return VControl::GetHeight();
}

bool VItemBox::SetHeight(int height, bool repaint) {
    return VControl::SetHeight(height, repaint);
}

VString VItemBox::GetText() const {
    return VControl::GetText();
}

bool VItemBox::SetText(const VString& text) {
    return VControl::SetText(text);
}

unsigned int VItemBox::GetTextLength() const {
    return VControl::GetTextLength();
}

void* VItemBox::GetUserData() const {
    return VControl::GetUserData();
}

bool VItemBox::SetUserData(void* data) {
    return VControl::SetUserData(data);
}
