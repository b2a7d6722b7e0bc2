#include "vcontrol/itemlist.h"

#include <string>

#include "vstring.h"
#include "vwindowevent.h"
#include "winuser.h"

// --- Records ---

ItemRecords::~ItemRecords() {
    VLListKill(&fRecords, [](void* record) { delete static_cast<ItemRecord*>(record); });
}

ItemRecord* ItemRecords::Add() {
    auto* record = new ItemRecord;
    VLListSuffix(&fRecords, record);
    return record;
}

void ItemRecords::Delete(ItemRecord* record) {
    if (!record)
        return;
    VLListDelete(&fRecords, record);
    delete record;
}

// --- Lists ---

const ItemList::Messages ItemList::kListBox = {
    ODT_LISTBOX,        LBS_SORT,        LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE,
    LB_GETCOUNT,        LB_ADDSTRING,    LB_INSERTSTRING,
    LB_DELETESTRING,    LB_RESETCONTENT, LB_FINDSTRING,
    LB_FINDSTRINGEXACT, LB_GETTEXT,      LB_GETTEXTLEN,
    LB_GETITEMDATA,     LB_SETITEMDATA,  LB_GETITEMHEIGHT,
    LB_SETITEMHEIGHT,   LB_GETCURSEL,    LB_SETCURSEL,
    LB_GETLOCALE,       LB_SETLOCALE,
};
const ItemList::Messages ItemList::kComboBox = {
    ODT_COMBOBOX,       CBS_SORT,        CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE,
    CB_GETCOUNT,        CB_ADDSTRING,    CB_INSERTSTRING,
    CB_DELETESTRING,    CB_RESETCONTENT, CB_FINDSTRING,
    CB_FINDSTRINGEXACT, CB_GETLBTEXT,    CB_GETLBTEXTLEN,
    CB_GETITEMDATA,     CB_SETITEMDATA,  CB_GETITEMHEIGHT,
    CB_SETITEMHEIGHT,   CB_GETCURSEL,    CB_SETCURSEL,
    CB_GETLOCALE,       CB_SETLOCALE,
};

long ItemList::Send(UINT message, WPARAM wParam, LPARAM lParam) const {
    return fControl.FastSendMessage(message, wParam, lParam);
}

int ItemList::Add(const VString& text, int index, bool sorted) {
    const auto item = reinterpret_cast<LPARAM>(text.GetAnsiText());
    const int added =
        sorted && index < 0 ? Send(fMessages.add, 0, item) : Send(fMessages.insert, index, item);
    if (added < 0 || !fHasRecords)
        return added;
    ItemRecord* record = fRecords.Add();
    record->value = text;
    Send(fMessages.setData, added, reinterpret_cast<LPARAM>(record));
    return added;
}

// The system reports only items that their owner draws.
bool ItemList::TellOfDeletion(int index) {
    VDeleteItemEventData data;
    data.itemData = reinterpret_cast<unsigned long>(GetUserData(index));
    if (!data.itemData)
        return true;
    data.controlType = fMessages.controlType;
    data.control = fControl.GetHandle();
    data.controlID = fControl.GetWindowID();
    data.itemID = index;
    const VEventGenerator::Guard lives(fControl);
    if (fControl.CallEventHandler(DeleteItemEvent, &fControl, &data) || !lives)
        return static_cast<bool>(lives);
    if (VWindow* parent = fControl.GetParent())
        parent->CallEventHandler(DeleteItemEvent, parent, &data);
    return static_cast<bool>(lives);
}

int ItemList::Delete(int index) {
    if (index < 0 || index >= GetCount())
        return -1;
    if (fHasUserData && !TellOfDeletion(index))
        return -1;
    ItemRecord* record = GetRecord(index);
    if (record)
        Send(fMessages.setData, index, 0);
    const VEventGenerator::Guard lives(fControl);
    fIsDeleting = true;
    const int left = Send(fMessages.remove, index);
    if (!lives)
        return left;
    fIsDeleting = false;
    if (record)
        fRecords.Delete(record);
    return left;
}

void ItemList::DeleteAll() {
    const int count = GetCount();
    if (count <= 0)
        return;
    const VEventGenerator::Guard lives(fControl);
    const bool wasPainting = fControl.GetPainting();
    if (wasPainting && count > 1)
        fControl.SetPainting(false, true, false);
    if (fHasUserData)
        for (int i = count; lives && --i >= 0;)
            Delete(i);
    if (!lives)
        return;
    if (fHasRecords)
        for (int i = GetCount(); --i >= 0;)
            fRecords.Delete(GetRecord(i));
    fIsDeleting = true;
    Send(fMessages.reset);
    if (!lives)
        return;
    fIsDeleting = false;
    fHasUserData = false;
    if (wasPainting && count > 1)
        fControl.SetPainting(true, true, true);
}

void ItemList::Move(int index, int place, const VString& text) {
    void* const data = GetRealUserData(index);
    const bool isSelected = GetSelected() == index;
    const int height = GetHeight(index);
    Send(fMessages.setData, index, 0);
    fIsDeleting = true;
    Send(fMessages.remove, index);
    fIsDeleting = false;
    Send(fMessages.insert, place, reinterpret_cast<LPARAM>(text.GetAnsiText()));
    Send(fMessages.setData, place, reinterpret_cast<LPARAM>(data));
    if (height != GetHeight(place))
        SetHeight(place, height);
    if (isSelected)
        Select(place);
}

bool ItemList::Fill(const VArray<VString>& texts) {
    DeleteAll();
    bool isDone = true;
    for (int i = 0; i < texts.GetCount(); ++i)
        isDone &= Add(texts[i], -1, true) >= 0;
    return isDone;
}

VArray<VString> ItemList::GetTexts() const {
    VArray<VString> texts;
    const int count = GetCount();
    texts.SetCount(count);
    for (int i = 0; i < count; ++i)
        texts[i] = GetText(i);
    return texts;
}

VString ItemList::GetText(int index) const {
    const int length = GetTextLength(index);
    if (length <= 0)
        return VString::GetNullString();
    std::string text(length + 1, '\0');
    Send(fMessages.text, index, reinterpret_cast<LPARAM>(text.data()));
    return text.c_str();
}

int ItemList::Find(const VString& text, int start, bool exact) const {
    return Send(exact ? fMessages.findExact : fMessages.find, start,
                reinterpret_cast<LPARAM>(text.GetAnsiText()));
}

bool ItemList::Select(int index) {
    return Send(fMessages.select, index) == index;
}

// --- What is kept beside the items ---

void ItemList::KeepRecords(bool keep) {
    if (keep == fHasRecords)
        return;
    if (keep && fControl.GetHandle())
        DeleteAll();
    for (int i = keep ? 0 : GetCount(); --i >= 0;) {
        ItemRecord* record = GetRecord(i);
        SetRealUserData(i, record ? record->userData : nullptr);
        fRecords.Delete(record);
    }
    fHasRecords = keep;
}

ItemRecord* ItemList::GetRecord(int index) const {
    void* const data = fHasRecords ? GetRealUserData(index) : nullptr;
    return data == reinterpret_cast<void*>(-1) ? nullptr : static_cast<ItemRecord*>(data);
}

unsigned long ItemList::GetItemUserData(unsigned long itemData) const {
    return fHasRecords && itemData
               ? reinterpret_cast<unsigned long>(reinterpret_cast<ItemRecord*>(itemData)->userData)
               : itemData;
}

void* ItemList::GetUserData(int index) const {
    if (!fHasRecords)
        return GetRealUserData(index);
    const ItemRecord* record = GetRecord(index);
    return record ? record->userData : nullptr;
}

bool ItemList::SetUserData(int index, void* data) {
    if (!fHasRecords)
        return SetRealUserData(index, data);
    ItemRecord* record = GetRecord(index);
    if (record) {
        record->userData = data;
        fHasUserData |= data != nullptr;
    }
    return record;
}

void* ItemList::GetRealUserData(int index) const {
    return reinterpret_cast<void*>(Send(fMessages.data, index));
}

bool ItemList::SetRealUserData(int index, void* data) {
    fHasUserData |= data != nullptr;
    return Send(fMessages.setData, index, reinterpret_cast<LPARAM>(data)) >= 0;
}

// --- Another window ---

std::vector<ItemList::Item> ItemList::Take() {
    std::vector<Item> items;
    const int count = GetCount();
    for (int i = 0; i < count; ++i) {
        items.push_back({GetText(i), GetRealUserData(i), GetHeight(i)});
        Send(fMessages.setData, i, 0);
    }
    // A combo box tells that its field has changed.
    const VEventGenerator::Guard lives(fControl);
    fIsDeleting = true;
    Send(fMessages.reset);
    if (lives)
        fIsDeleting = false;
    return items;
}

void ItemList::PutBack(const std::vector<Item>& items) {
    int index = 0;
    for (const Item& item : items) {
        Send(fMessages.insert, index, reinterpret_cast<LPARAM>(item.text.GetAnsiText()));
        Send(fMessages.setData, index, reinterpret_cast<LPARAM>(item.data));
        if (item.height != GetHeight(index))
            SetHeight(index, item.height);
        ++index;
    }
}
