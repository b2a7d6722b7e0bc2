#include "vcolumnheading.h"

#include "commctrl.h"

const char* VColumnHeading::InitializeClass() {
    InitializeCommonControls();
    return "SysHeader32";
}

VStyle VColumnHeading::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | HDS_BUTTONS;
}

VString VColumnHeading::GetText() const {
    return VControl::GetText();
}

bool VColumnHeading::SetText(const VString& text) {
    return VControl::SetText(text);
}

void* VColumnHeading::GetUserData() const {
    return VControl::GetUserData();
}

bool VColumnHeading::SetUserData(void* data) {
    return VControl::SetUserData(data);
}

// --- Headings ---

static HDITEM MakeItem(UINT mask) {
    HDITEM item = {};
    item.mask = mask;
    return item;
}

static void SetItemText(HDITEM& item, const VString& text) {
    item.pszText = const_cast<char*>(text.GetAnsiText());
    item.cchTextMax = item.pszText ? static_cast<int>(text.GetAnsiSize()) + 1 : 0;
}

static int ToFormat(VColumnHeadingItemType type) {
    constexpr int kFormats[] = {HDF_STRING, HDF_BITMAP, HDF_OWNERDRAW};
    return kFormats[static_cast<int>(type)];
}

static int ToFormat(VColumnHeadingAlignment alignment) {
    constexpr int kFormats[] = {HDF_LEFT, HDF_CENTER, HDF_RIGHT};
    return kFormats[static_cast<int>(alignment)];
}

int VColumnHeading::Add(int index, VColumnHeadingItemType type, HBITMAP bitmap, const VString& text,
                        int width, VColumnHeadingAlignment alignment, void* userData) {
    if (!GetHandle())
        return -1;
    HDITEM item = MakeItem(HDI_WIDTH | HDI_TEXT | HDI_FORMAT | HDI_LPARAM | HDI_BITMAP);
    item.cxy = width;
    item.fmt = ToFormat(type) | ToFormat(alignment);
    item.hbm = bitmap;
    item.lParam = reinterpret_cast<LPARAM>(userData);
    SetItemText(item, text);
    return static_cast<int>(SendMessage(HDM_INSERTITEM, index < 0 ? GetCount() : index, &item));
}

int VColumnHeading::Add(int index, const VString& text, int width,
                        VColumnHeadingAlignment alignment, void* userData) {
    return Add(index, VColumnHeadingItemType::Text, nullptr, text, width, alignment, userData);
}

int VColumnHeading::Add(int index, HBITMAP bitmap, int width, VColumnHeadingAlignment alignment,
                        void* userData) {
    return Add(index, VColumnHeadingItemType::Bitmap, bitmap, VString(), width, alignment,
               userData);
}

bool VColumnHeading::Delete(int index) {
    return index >= 0 && SendMessage(HDM_DELETEITEM, index);
}

int VColumnHeading::GetCount() const {
    return static_cast<int>(SendMessage(HDM_GETITEMCOUNT, 0));
}

int VColumnHeading::Retrieve(const VPoint& point, long* flags) const {
    HDHITTESTINFO hit = {point.GetPOINT(), HHT_NOWHERE, -1};
    SendMessage(HDM_HITTEST, 0, &hit);
    if (flags)
        *flags = hit.flags;
    return hit.iItem;
}

// --- What a heading has ---

VString VColumnHeading::GetText(int index) const {
    char text[257];
    HDITEM item = MakeItem(HDI_TEXT);
    item.pszText = text;
    item.cchTextMax = sizeof text;
    return SendMessage(HDM_GETITEM, index, &item) ? text : "";
}

bool VColumnHeading::SetText(int index, const VString& text) {
    HDITEM item = MakeItem(HDI_TEXT);
    SetItemText(item, text);
    return SendMessage(HDM_SETITEM, index, &item);
}

int VColumnHeading::GetColumnWidth(int index) const {
    HDITEM item = MakeItem(HDI_WIDTH);
    return SendMessage(HDM_GETITEM, index, &item) ? item.cxy : -1;
}

bool VColumnHeading::SetColumnWidth(int index, int width) {
    HDITEM item = MakeItem(HDI_WIDTH);
    item.cxy = width;
    return SendMessage(HDM_SETITEM, index, &item);
}

static int GetFormat(const VColumnHeading& heading, int index) {
    HDITEM item = MakeItem(HDI_FORMAT);
    return heading.SendMessage(HDM_GETITEM, index, &item) ? item.fmt : 0;
}

static bool ChangeFormat(const VColumnHeading& heading, int index, int mask, int format) {
    HDITEM item = MakeItem(HDI_FORMAT);
    if (!heading.SendMessage(HDM_GETITEM, index, &item))
        return false;
    item.fmt = (item.fmt & ~mask) | format;
    return heading.SendMessage(HDM_SETITEM, index, &item);
}

VColumnHeadingAlignment VColumnHeading::GetAlignment(int index) const {
    const int format = GetFormat(*this, index);
    return format & HDF_CENTER  ? VColumnHeadingAlignment::Center
           : format & HDF_RIGHT ? VColumnHeadingAlignment::Right
                                : VColumnHeadingAlignment::Left;
}

bool VColumnHeading::SetAlignment(int index, VColumnHeadingAlignment alignment) {
    return ChangeFormat(*this, index, HDF_JUSTIFYMASK, ToFormat(alignment));
}

VColumnHeadingItemType VColumnHeading::GetType(int index) const {
    const int format = GetFormat(*this, index);
    return format & HDF_STRING      ? VColumnHeadingItemType::Text
           : format & HDF_BITMAP    ? VColumnHeadingItemType::Bitmap
           : format & HDF_OWNERDRAW ? VColumnHeadingItemType::OwnerDrawn
                                    : VColumnHeadingItemType::Text;
}

bool VColumnHeading::SetType(int index, VColumnHeadingItemType type) {
    return ChangeFormat(*this, index, HDF_STRING | HDF_BITMAP | HDF_OWNERDRAW, ToFormat(type));
}

HBITMAP VColumnHeading::GetBitmapHandle(int index) const {
    HDITEM item = MakeItem(HDI_BITMAP);
    return SendMessage(HDM_GETITEM, index, &item) ? item.hbm : nullptr;
}

bool VColumnHeading::SetBitmapHandle(int index, HBITMAP bitmap) {
    HDITEM item = MakeItem(HDI_BITMAP);
    item.hbm = bitmap;
    return SendMessage(HDM_SETITEM, index, &item);
}

void* VColumnHeading::GetUserData(int index) const {
    HDITEM item = MakeItem(HDI_LPARAM);
    return SendMessage(HDM_GETITEM, index, &item) ? reinterpret_cast<void*>(item.lParam) : nullptr;
}

bool VColumnHeading::SetUserData(int index, void* data) {
    HDITEM item = MakeItem(HDI_LPARAM);
    item.lParam = reinterpret_cast<LPARAM>(data);
    return SendMessage(HDM_SETITEM, index, &item);
}

// --- The window ---

bool VColumnHeading::ProcessNotify(unsigned int id, VNotify code, unsigned long lParam,
                                   long& result) {
    const VEventID event = code == HDN_ITEMCHANGED                         ? ChangeEvent
                           : code == HDN_ITEMCLICK || code == NM_CLICK     ? ClickEvent
                           : code == HDN_ITEMDBLCLICK || code == NM_DBLCLK ? DoubleClickEvent
                                                                           : NullEvent;
    if (event == NullEvent)
        return VControl::ProcessNotify(id, code, lParam, result);
    VColumnHeadingEventData data;
    if (code == NM_CLICK || code == NM_DBLCLK) {
        POINT place = {};
        ::GetCursorPos(&place);
        ::ScreenToClient(GetHandle(), &place);
        data.item = Retrieve(VPoint(place.x, place.y));
    } else {
        const auto& report = *reinterpret_cast<const NMHEADER*>(lParam);
        data.item = report.iItem;
        data.button = report.iButton;
    }
    const Guard self(*this);
    if (!CallEventHandler(event, this, &data) && self)
        return VControl::ProcessNotify(id, code, lParam, result);
    result = 0;
    return true;
}
