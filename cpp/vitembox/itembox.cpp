#include "vitembox.h"

#include <string>

#include "vcontrol/fields.h"
#include "vcontrol/lookupbinding.h"
#include "vlocale.h"
#include "vmessage.h"
#include "vwindowevent.h"
#include "winuser.h"

struct VItemBox::Messages {
    UINT controlType;  // an ODT_ code
    VStyle sorted, drawnByOwner;
    UINT count, add, insert, remove, reset;
    UINT find, findExact;
    UINT text, textLength, data, setData, height, setHeight;
    UINT selection, select;
    UINT locale, setLocale;
};

const VItemBox::Messages VItemBox::kListBox = {
    ODT_LISTBOX,        LBS_SORT,        LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE,
    LB_GETCOUNT,        LB_ADDSTRING,    LB_INSERTSTRING,
    LB_DELETESTRING,    LB_RESETCONTENT, LB_FINDSTRING,
    LB_FINDSTRINGEXACT, LB_GETTEXT,      LB_GETTEXTLEN,
    LB_GETITEMDATA,     LB_SETITEMDATA,  LB_GETITEMHEIGHT,
    LB_SETITEMHEIGHT,   LB_GETCURSEL,    LB_SETCURSEL,
    LB_GETLOCALE,       LB_SETLOCALE,
};
const VItemBox::Messages VItemBox::kComboBox = {
    ODT_COMBOBOX,       CBS_SORT,        CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE,
    CB_GETCOUNT,        CB_ADDSTRING,    CB_INSERTSTRING,
    CB_DELETESTRING,    CB_RESETCONTENT, CB_FINDSTRING,
    CB_FINDSTRINGEXACT, CB_GETLBTEXT,    CB_GETLBTEXTLEN,
    CB_GETITEMDATA,     CB_SETITEMDATA,  CB_GETITEMHEIGHT,
    CB_SETITEMHEIGHT,   CB_GETCURSEL,    CB_SETCURSEL,
    CB_GETLOCALE,       CB_SETLOCALE,
};

VItemBox::VItemBox(const Messages& messages)
    : fMessages(messages), fRecords(std::make_unique<ItemRecords>()) {
    VControl::SetBackColor(VColorValue::None);
    VControl::SetForeColor(VColorValue::None);
    SetEventHandler(DestroyEvent, this, &VItemBox::DestroyEventHandler);
}

VItemBox::~VItemBox() {
    RemoveOwnEventHandlers();
    Reset();
}

VStyle VItemBox::GetDefaultExtendedStyle() const {
    return GetFieldEdge();
}

VColor VItemBox::GetBackColor(bool resolve) const {
    return GetFieldColor(VControl::GetBackColor(), resolve);
}

bool VItemBox::DestroyEventHandler(VItemBox*, VEventData*) {
    Reset();
    return false;
}

bool VItemBox::ProcessMessage(const VMessage& message, long& result) {
    return ProcessDrawnByOwner(message, result,
                               message.message == WM_PAINT && GetStyle() & fMessages.drawnByOwner);
}

// --- Items ---

int VItemBox::GetCount() const {
    return Send(fMessages.count);
}

int VItemBox::Add(const VString& text, int index, void* userData, bool sorted) {
    const int added = AddItem(text, index, sorted);
    if (added >= 0 && !SetUserData(added, userData))
        return -1;
    if (fLookup)
        fLookup->NoteAdded(added);
    return added;
}

int VItemBox::AddItem(const VString& text, int index, bool sorted) {
    const auto item = reinterpret_cast<LPARAM>(text.GetAnsiText());
    const int added =
        sorted && index < 0 ? Send(fMessages.add, 0, item) : Send(fMessages.insert, index, item);
    if (added < 0 || !fRecords->areKept)
        return added;
    ItemRecord* record = fRecords->Add();
    record->value = text;
    Send(fMessages.setData, added, reinterpret_cast<LPARAM>(record));
    return added;
}

// The system reports only items that their owner draws. False when the control is gone after that.
bool VItemBox::TellOfDeletion(int index) {
    void* const userData = fRecords->GetUserData(GetRealUserData(index));
    const Guard self(*this);
    const bool isTaken = FireDeletion(*this, *this, fMessages.controlType, index, userData);
    if (VWindow* parent = self && !isTaken ? GetParent() : nullptr)
        FireDeletion(*parent, *this, fMessages.controlType, index, userData);
    return static_cast<bool>(self);
}

int VItemBox::Delete(int index) {
    if (index < 0 || index >= GetCount())
        return -1;
    if (fHasUserData && !TellOfDeletion(index))
        return -1;
    ItemRecord* record = GetRecord(index);
    if (record)
        Send(fMessages.setData, index);
    const Guard self(*this);
    fIsDeleting = true;
    const int left = Send(fMessages.remove, index);
    if (!self)
        return left;
    fIsDeleting = false;
    if (record)
        fRecords->Delete(record);
    return left;
}

bool VItemBox::DeleteAll() {
    Reset();
    return true;
}

void VItemBox::Reset() {
    const int count = GetCount();
    if (count <= 0)
        return;
    const Guard self(*this);
    const bool wasPainting = GetPainting();
    if (wasPainting && count > 1)
        SetPainting(false, true, false);
    // The system would empty the field of a combo box together with its list.
    if (fHasUserData || fMessages.controlType == ODT_COMBOBOX)
        for (int i = count; self && --i >= 0;)
            Delete(i);
    if (!self)
        return;
    const int left = GetCount();
    for (int i = fRecords->areKept ? left : 0; --i >= 0;)
        fRecords->Delete(GetRecord(i));
    if (left > 0 && !RemoveItems())
        return;
    fHasUserData = false;
    if (wasPainting && count > 1)
        SetPainting(true, true, true);
}

bool VItemBox::RemoveItems() {
    const Guard self(*this);
    fIsDeleting = true;
    Send(fMessages.reset);
    if (self)
        fIsDeleting = false;
    return static_cast<bool>(self);
}

void VItemBox::MoveItem(int index, int place, const VString& text) {
    void* const data = GetRealUserData(index);
    const bool isSelected = GetSelected() == index;
    const int height = GetHeight(index);
    Send(fMessages.setData, index);
    fIsDeleting = true;
    Send(fMessages.remove, index);
    fIsDeleting = false;
    Send(fMessages.insert, place, reinterpret_cast<LPARAM>(text.GetAnsiText()));
    Send(fMessages.setData, place, reinterpret_cast<LPARAM>(data));
    if (height != GetHeight(place))
        SetHeight(place, height);
    if (isSelected)
        SelectItem(place);
}

int VItemBox::Find(const VString& text, int start, bool exact) const {
    return Send(exact ? fMessages.findExact : fMessages.find, start,
                reinterpret_cast<LPARAM>(text.GetAnsiText()));
}

VString VItemBox::GetText(int index) const {
    const int length = GetTextLength(index);
    if (length <= 0)
        return VString::GetNullString();
    std::string text(length + 1, '\0');
    Send(fMessages.text, index, reinterpret_cast<LPARAM>(text.data()));
    return text.c_str();
}

int VItemBox::GetTextLength(int index) const {
    return Send(fMessages.textLength, index);
}

bool VItemBox::SetTexts(const VArray<VString>& texts) {
    Reset();
    bool isDone = true;
    for (int i = 0; i < texts.GetCount(); ++i)
        isDone &= Add(texts[i]) >= 0;
    return isDone;
}

VArray<VString> VItemBox::GetTexts() const {
    VArray<VString> texts;
    const int count = GetCount();
    texts.SetCount(count);
    for (int i = 0; i < count; ++i)
        texts[i] = GetText(i);
    return texts;
}

int VItemBox::GetHeight(int index) const {
    return Send(fMessages.height, index);
}

bool VItemBox::SetHeight(int index, int height) {
    return Send(fMessages.setHeight, index, height) >= 0;
}

int VItemBox::GetSelected() const {
    return Send(fMessages.selection);
}

bool VItemBox::SelectItem(int index) {
    return Send(fMessages.select, index) == index;
}

bool VItemBox::GetSort() const {
    return GetStyle() & fMessages.sorted;
}

bool VItemBox::SetSort(bool sort, bool recreate) {
    ChangeStyle(fMessages.sorted, sort, recreate);
    return true;
}

VLocaleID VItemBox::GetLocale() const {
    return VLocaleID(Send(fMessages.locale));
}

bool VItemBox::SetLocale(const VLocaleID& locale) {
    return Send(fMessages.setLocale, locale.GetID()) >= 0;
}

// --- What is kept beside the items ---

bool VItemBox::IndirectUserData(bool records) {
    if (records == fRecords->areKept)
        return true;
    if (records && GetHandle())
        Reset();
    for (int i = records ? 0 : GetCount(); --i >= 0;)
        SetRealUserData(i, fRecords->GetUserData(GetRealUserData(i)));
    fRecords->DeleteAll();
    fRecords->areKept = records;
    return true;
}

ItemRecord* VItemBox::GetRecord(int index) const {
    return fRecords->Get(GetRealUserData(index));
}

unsigned long VItemBox::GetItemUserData(unsigned long itemData) const {
    return reinterpret_cast<unsigned long>(
        fRecords->GetUserData(reinterpret_cast<void*>(itemData)));
}

void* VItemBox::GetUserData(int index) const {
    return fRecords->GetUserData(GetRealUserData(index));
}

bool VItemBox::SetUserData(int index, void* data) {
    if (!fRecords->areKept)
        return SetRealUserData(index, data);
    ItemRecord* record = GetRecord(index);
    if (record) {
        record->userData = data;
        fHasUserData |= data != nullptr;
    }
    return record;
}

void* VItemBox::GetRealUserData(int index) const {
    return reinterpret_cast<void*>(Send(fMessages.data, index));
}

bool VItemBox::SetRealUserData(int index, void* data) {
    fHasUserData |= data != nullptr;
    return Send(fMessages.setData, index, reinterpret_cast<LPARAM>(data)) >= 0;
}

bool VItemBox::IgnoreDeleteItem() const {
    return fIsDeleting;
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
