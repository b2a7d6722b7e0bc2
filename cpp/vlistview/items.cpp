#include <climits>
#include <string>

#include "commctrl.h"
#include "vlistview/data.h"
#include "vstring/characters.h"

static LVITEM MakeItem(int index, UINT mask) {
    LVITEM item = {};
    item.iItem = index;
    item.mask = mask;
    return item;
}

int VListView::GetCount(bool) const {
    return static_cast<int>(Send(LVM_GETITEMCOUNT));
}

bool VListView::SetCount(int count) {
    Send(LVM_SETITEMCOUNT, count);
    return true;
}

int VListView::Insert(const VString& text, int image, short stateImage, int index, void* userData,
                      const VString* subItems, int subItemCount) {
    if (!GetHandle())
        return -1;
    LVITEM item = MakeItem(index < 0 ? INT_MAX : index, LVIF_TEXT | LVIF_PARAM);
    item.pszText = const_cast<char*>(text.GetAnsiText());
    if (image >= -1) {
        item.mask |= LVIF_IMAGE;
        item.iImage = image;
    }
    if (stateImage > 0) {
        item.mask |= LVIF_STATE;
        item.state = stateImage << 12;
        item.stateMask = LVIS_STATEIMAGEMASK;
    }
    const Guard self(*this);
    ItemRecord* record = fRecords->areKept ? fRecords->Add() : nullptr;
    item.lParam = reinterpret_cast<LPARAM>(record);
    const auto added = static_cast<int>(Send(LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item)));
    if (!self)
        return -1;
    if (added < 0) {
        if (record)
            fRecords->Delete(record);
        return -1;
    }
    // A handler of InsertItemEvent may have set it already.
    if (userData && !GetUserData(added))
        SetUserData(added, userData);
    for (int i = 0; i < subItemCount; ++i)
        SetText(added, subItems[i], i + 1);
    return added;
}

bool VListView::Delete(int first, int last) {
    const Guard self(*this);
    bool isDone = true;
    for (int i = std::max(first, last); self && i >= first; --i)
        isDone &= Send(LVM_DELETEITEM, i) != 0;
    return isDone;
}

bool VListView::DeleteAll() {
    if (!GetHandle() || !GetCount())
        return true;
    const Guard self(*this);
    const bool wasPainting = GetPainting();
    if (wasPainting)
        SetPainting(false, true, false);
    const bool isDone = self && Send(LVM_DELETEALLITEMS);
    if (self && wasPainting)
        SetPainting(true, true, true);
    return isDone;
}

// --- What an item has ---

VString VListView::GetText(int index, int subItem) const {
    std::string text(100, '\0');
    LVITEM item = MakeItem(index, LVIF_TEXT);
    item.iSubItem = subItem;
    for (;;) {
        item.pszText = text.data();
        item.cchTextMax = static_cast<int>(text.size());
        if (!MayBeCut(Send(LVM_GETITEMTEXT, index, reinterpret_cast<LPARAM>(&item)), text.size()))
            return text.c_str();
        text.resize(2 * text.size());
    }
}

bool VListView::SetText(int index, const VString& text, int subItem, bool writeBack) {
    LVITEM item = MakeItem(index, LVIF_TEXT);
    item.iSubItem = subItem;
    item.pszText = const_cast<char*>(text.GetAnsiText());
    const Guard self(*this);
    if (!Send(LVM_SETITEMTEXT, index, reinterpret_cast<LPARAM>(&item)))
        return false;
    if (self && writeBack && fRows && fRows->IsCurrent(index) &&
        fRows->GetTarget().GetSourceValue(static_cast<short>(subItem)).GetCHAR() != text)
        fRows->NoteEdit(static_cast<short>(subItem));
    return true;
}

int VListView::GetImageIndex(int index) const {
    LVITEM item = MakeItem(index, LVIF_IMAGE);
    return Send(LVM_GETITEM, 0, reinterpret_cast<LPARAM>(&item)) ? item.iImage : -1;
}

bool VListView::SetImageIndex(int index, int image) {
    LVITEM item = MakeItem(index, LVIF_IMAGE);
    item.iImage = image;
    return Send(LVM_SETITEM, 0, reinterpret_cast<LPARAM>(&item));
}

int VListView::GetStateImageIndex(int index) const {
    return static_cast<int>(GetState(index, LVIS_STATEIMAGEMASK) >> 12);
}

bool VListView::SetStateImageIndex(int index, int image) {
    return SetState(index, image << 12, LVIS_STATEIMAGEMASK);
}

unsigned int VListView::GetState(int index, unsigned int mask) const {
    return static_cast<unsigned>(Send(LVM_GETITEMSTATE, index, mask));
}

bool VListView::SetState(int index, unsigned int state, unsigned int mask) {
    LVITEM item = {};
    item.state = state;
    item.stateMask = mask;
    return Send(LVM_SETITEMSTATE, index, reinterpret_cast<LPARAM>(&item));
}

void* VListView::GetRealUserData(int index) const {
    LVITEM item = MakeItem(index, LVIF_PARAM);
    return Send(LVM_GETITEM, 0, reinterpret_cast<LPARAM>(&item))
               ? reinterpret_cast<void*>(item.lParam)
               : nullptr;
}

bool VListView::SetRealUserData(int index, void* data) {
    LVITEM item = MakeItem(index, LVIF_PARAM);
    item.lParam = reinterpret_cast<LPARAM>(data);
    return Send(LVM_SETITEM, 0, reinterpret_cast<LPARAM>(&item));
}

void* VListView::GetUserData(int index) const {
    return fRecords->GetUserData(GetRealUserData(index));
}

bool VListView::SetUserData(int index, void* data) {
    if (!fRecords->areKept)
        return SetRealUserData(index, data);
    ItemRecord* record = fRecords->Get(GetRealUserData(index));
    if (record)
        record->userData = data;
    return record;
}

bool VListView::IndirectUserData(bool records) {
    if (records != fRecords->areKept)
        DeleteAll();
    fRecords->areKept = records;
    return true;
}

// --- Finding ---

int VListView::Retrieve(int start, unsigned int flags) const {
    return GetHandle() ? static_cast<int>(Send(LVM_GETNEXTITEM, start, flags)) : -1;
}

int VListView::Retrieve(const VPoint& point) const {
    LVHITTESTINFO test = {};
    test.pt = {point.x, point.y};
    return GetHandle() ? static_cast<int>(Send(LVM_HITTEST, 0, reinterpret_cast<LPARAM>(&test)))
                       : -1;
}

VArray<unsigned long> VListView::RetrieveMultiple(unsigned int flags) const {
    int count = 0;
    for (int i = Retrieve(-1, flags); i >= 0; i = Retrieve(i, flags))
        ++count;
    VArray<unsigned long> found;
    found.SetCount(count);
    int next = -1;
    for (int i = 0; i < count; ++i)
        found[i] = next = Retrieve(next, flags);
    return found;
}

int VListView::GetSelectedCount() const {
    return static_cast<int>(Send(LVM_GETSELECTEDCOUNT));
}

// --- Places ---

int VListView::GetTopIndex() const {
    return static_cast<int>(Send(LVM_GETTOPINDEX));
}

int VListView::GetVisibleCount(bool partial) const {
    const auto count = static_cast<int>(Send(LVM_GETCOUNTPERPAGE));
    const int next = GetTopIndex() + count;
    if (!partial || next >= GetCount())
        return count;
    const VRect place = GetRectangle(next, VLVRectType::Item);
    const int bottom = GetClientRectangle().height;
    return count + (place.y < bottom && place.y + place.height > bottom);
}

bool VListView::EnsureIsVisible(int index, bool entirely) {
    return Send(LVM_ENSUREVISIBLE, index, !entirely);
}

HWND VListView::EditLabel(int index) {
    return reinterpret_cast<HWND>(Send(LVM_EDITLABEL, index));
}

bool VListView::GetPosition(int index, VPoint& point) const {
    return GetPosition(index, point.x, point.y);
}

bool VListView::GetPosition(int index, int& x, int& y) const {
    POINT place = {};
    const bool isThere = Send(LVM_GETITEMPOSITION, index, reinterpret_cast<LPARAM>(&place));
    x = place.x;
    y = place.y;
    return isThere;
}

bool VListView::SetPosition(int index, const VPoint& point) {
    POINT place{point.x, point.y};
    Send(LVM_SETITEMPOSITION32, index, reinterpret_cast<LPARAM>(&place));
    return GetHandle();
}

bool VListView::SetPosition(int index, int x, int y) {
    return SetPosition(index, VPoint(x, y));
}

VRect VListView::GetRectangle(int index, VLVRectType type) const {
    constexpr int kCodes[] = {LVIR_LABEL, LVIR_ICON, LVIR_SELECTBOUNDS, LVIR_BOUNDS};
    RECT place = {};
    place.left = kCodes[static_cast<int>(type) & 3];
    return Send(LVM_GETITEMRECT, index, reinterpret_cast<LPARAM>(&place)) ? VRect(place)
                                                                          : VRect(-1, -1, -1, -1);
}

// --- Sorting ---

bool VListView::SortBy(OrderedBy comparison, void* context) {
    struct Order {
        OrderedBy comparison;
        void* context;
        VListView* list;
    } order{comparison, context, this};
    const auto compare = [](LPARAM first, LPARAM second, LPARAM data) {
        const auto& by = *reinterpret_cast<Order*>(data);
        const ItemRecords& records = *by.list->fRecords;
        return by.comparison(records.GetUserData(reinterpret_cast<void*>(first)),
                             records.GetUserData(reinterpret_cast<void*>(second)), by.list,
                             by.context);
    };
    using Compare = int (*)(LPARAM, LPARAM, LPARAM);
    const Guard self(*this);
    const bool isSorted = Send(LVM_SORTITEMS, reinterpret_cast<WPARAM>(&order),
                               reinterpret_cast<LPARAM>(static_cast<Compare>(compare)));
    if (self && fRows)
        fRows->NoteSort();
    return isSorted;
}

bool VListView::Sort(Comparison comparison) {
    return SortBy(
        [](void* first, void* second, VListView* list, void* context) {
            return (*static_cast<Comparison*>(context))(first, second, list);
        },
        &comparison);
}
