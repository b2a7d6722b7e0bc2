#include "vtabcontrol.h"

#include "commctrl.h"
#include "vapplication/system.h"
#include "vimagelist.h"
#include "vtooltip.h"
#include "vwindowevent.h"
#include "winuser.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {DestroyEvent, &VTabControl::DestroyEventHandler},
        {MoveEvent, &VTabControl::MoveEventHandler},
        {ResizeEvent, &VTabControl::ResizeEventHandler},
        {NeedToolTipTextEvent, &VTabControl::NeedToolTipTextEventHandler},
        {},
    };
    return handlers;
}

VTabControl::VTabControl() {
    SetEventHandlerList(GetDefaultHandlers());
}

VTabControl::~VTabControl() {
    Destroy();
}

const char* VTabControl::InitializeClass() {
    InitializeCommonControls();
    return "SysTabControl32";
}

VStyle VTabControl::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_TABSTOP | TCS_FOCUSONBUTTONDOWN |
           TCS_MULTILINE;
}

VStyle VTabControl::GetDefaultExtendedStyle() const {
    return System::LeadsKeysIntoTabs() ? WS_EX_CONTROLPARENT : 0;
}

VRect VTabControl::GetRectangle(bool screen) const {
    return VControl::GetRectangle(screen);
}

VString VTabControl::GetText() const {
    return VControl::GetText();
}

bool VTabControl::SetText(const VString& text) {
    return VControl::SetText(text);
}

void* VTabControl::GetUserData() const {
    return VControl::GetUserData();
}

bool VTabControl::SetUserData(void* data) {
    return VControl::SetUserData(data);
}

bool VTabControl::DestroyEventHandler(VTabControl*, VEventData*) {
    DeleteAll();
    return false;
}

bool VTabControl::MoveEventHandler(VTabControl*, VMoveEventData*) {
    const Guard self(*this);
    if (VTabControlItem* item = FindItem(GetSelected()))
        PlacePage(*item);
    if (self)
        Invalidate();
    return true;
}

bool VTabControl::ResizeEventHandler(VTabControl*, VResizeEventData*) {
    return MoveEventHandler(this, nullptr);
}

// --- Tabs ---

static TCITEM MakeRecord(UINT mask) {
    TCITEM record = {};
    record.mask = mask;
    return record;
}

static void SetRecordText(TCITEM& record, const VString& text) {
    record.pszText = const_cast<char*>(text.GetAnsiText());
    record.cchTextMax = static_cast<int>(text.GetAnsiSize()) + 1;
}

long VTabControl::Add(long index, const char* text, int image, bool, void* data) {
    auto* item = new VTabControlItem(text, image, data);
    TCITEM record = MakeRecord(TCIF_TEXT | TCIF_IMAGE | TCIF_PARAM);
    SetRecordText(record, item->text);
    record.iImage = image;
    record.lParam = reinterpret_cast<LPARAM>(item);
    const long added = GetHandle() ? SendMessage(TCM_INSERTITEM, index, &record) : -1;
    if (added < 0)
        delete item;
    else
        item->position = static_cast<int>(added);
    return added;
}

long VTabControl::Add(long index, const char* text, bool flag, void* data) {
    return Add(index, text, 0, flag, data);
}

long VTabControl::Add(long index, int image, bool flag, void* data) {
    return Add(index, nullptr, image, flag, data);
}

bool VTabControl::Delete(long index) {
    const Guard self(*this);
    ReleaseItem(index);
    return self && SendMessage(TCM_DELETEITEM, index);
}

bool VTabControl::DeleteAll() {
    const Guard self(*this);
    for (long i = 0; self && i < GetCount(); i++)
        ReleaseItem(i);
    return self && SendMessage(TCM_DELETEALLITEMS);
}

void VTabControl::ReleaseItem(long index) {
    VTabControlItem* item = FindItem(index);
    if (!item)
        return;
    // The end of a page may bring its handlers back to the tab.
    TCITEM none = MakeRecord(TCIF_PARAM);
    SendMessage(TCM_SETITEM, index, &none);
    const VLink<VWindow> page = item->window;
    const bool ownsPage = item->ownsWindow;
    const bool showsPage = item->moveWithControl || item->sizeWithControl;
    delete item;
    if (ownsPage) {
        delete page;
        return;
    }
    const Guard self(*this);
    if (page && showsPage)
        page->SetVisible(false);
    if (self && page && page->GetParent() == this)
        page->SetParent(nullptr);
}

VTabControlItem* VTabControl::FindItem(long index) const {
    TCITEM record = MakeRecord(TCIF_PARAM);
    if (!SendMessage(TCM_GETITEM, index, &record) || !record.lParam)
        return nullptr;
    auto* item = reinterpret_cast<VTabControlItem*>(record.lParam);
    item->position = static_cast<int>(index);
    return item;
}

void* VTabControl::GetRealUserData(long index) const {
    return FindItem(index);
}

short VTabControl::GetCount() const {
    return static_cast<short>(SendMessage(TCM_GETITEMCOUNT));
}

long VTabControl::Retrieve(const VPoint& point, long* flags) const {
    TCHITTESTINFO hit = {point.GetPOINT(), TCHT_NOWHERE};
    const long found = GetHandle() ? SendMessage(TCM_HITTEST, 0, &hit) : -1;
    if (flags)
        *flags = hit.flags;
    return found;
}

VString VTabControl::GetText(long index) const {
    const VTabControlItem* item = FindItem(index);
    return item ? item->text : VString("");
}

bool VTabControl::SetText(long index, const VString& text) {
    VTabControlItem* item = FindItem(index);
    if (!item)
        return false;
    item->text = text;
    TCITEM record = MakeRecord(TCIF_TEXT);
    SetRecordText(record, text);
    return SendMessage(TCM_SETITEM, index, &record);
}

int VTabControl::GetImageIndex(long index) const {
    VTabControlItem* item = FindItem(index);
    if (!item)
        return -1;
    TCITEM record = MakeRecord(TCIF_IMAGE);
    if (SendMessage(TCM_GETITEM, index, &record))
        item->imageIndex = record.iImage;
    return item->imageIndex;
}

bool VTabControl::SetImageIndex(long index, int image) {
    VTabControlItem* item = FindItem(index);
    if (!item)
        return false;
    item->imageIndex = image;
    TCITEM record = MakeRecord(TCIF_IMAGE);
    record.iImage = image;
    return SendMessage(TCM_SETITEM, index, &record);
}

void* VTabControl::GetUserData(long index) const {
    const VTabControlItem* item = FindItem(index);
    return item ? item->userData : nullptr;
}

bool VTabControl::SetUserData(long index, void* data) {
    VTabControlItem* item = FindItem(index);
    if (item)
        item->userData = data;
    return item;
}

// --- Selection and pages ---

long VTabControl::GetSelected() const {
    return GetHandle() ? SendMessage(TCM_GETCURSEL) : -1;
}

bool VTabControl::SetSelected(long index) {
    const Guard self(*this);
    long answer = 0;  // the program isn't refused
    ProcessNotify(GetWindowID(), TCN_SELCHANGING, 0, answer);
    if (!self || !GetHandle())
        return false;
    // The control answers -1 also when none was selected before.
    const bool isSet = SendMessage(TCM_SETCURSEL, index) != -1 || GetSelected() == index;
    ProcessNotify(GetWindowID(), TCN_SELCHANGE, 0, answer);
    return isSet;
}

bool VTabControl::ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    if (code != TCN_SELCHANGING && code != TCN_SELCHANGE)
        return VControl::ProcessNotify(id, code, lParam, result);
    const Guard self(*this);
    VTabControlEventData data;
    data.previous = fLastSelected;
    data.selected = static_cast<int>(GetSelected());
    if (code == TCN_SELCHANGING) {
        fLastSelected = data.selected;
        CallEventHandler(SelectChangingEvent, this, &data);
        result = data.result;
        return true;
    }
    const int previous = data.previous, selected = data.selected;
    if (!CallEventHandler(SelectEvent, this, &data) && self)
        SwitchPages(previous, selected);
    if (self)
        fLastSelected = static_cast<int>(GetSelected());
    result = 0;
    return true;
}

void VTabControl::SwitchPages(long previous, long selected) {
    const Guard self(*this);
    VWindow* former = previous == selected ? nullptr : GetWindow(previous);
    if (former)
        former->SetVisible(false);
    if (self)
        ShowPage(selected);
}

void VTabControl::ShowPage(long index) const {
    const VTabControlItem* item = FindItem(index);
    if (!item || !(item->moveWithControl || item->sizeWithControl))
        return;
    const VLink<VWindow> page = item->window;
    PlacePage(*item);
    if (page)
        page->SetVisible(true);
}

bool VTabControl::PlacePage(const VTabControlItem& item) const {
    if (!item.window || !(item.moveWithControl || item.sizeWithControl))
        return true;
    VRect area = GetRectangle(true);
    AdjustRect(true, area);
    RECT place = area.GetRECT();
    const HWND page = item.window->GetHandle();
    if (item.window->GetStyle() & WS_CHILD)
        ::MapWindowPoints(nullptr, ::GetParent(page), reinterpret_cast<POINT*>(&place), 2);
    return ::SetWindowPos(page, HWND_TOP, place.left, place.top, area.width, area.height,
                          SWP_NOACTIVATE | (item.sizeWithControl ? 0 : SWP_NOSIZE));
}

VWindow* VTabControl::GetWindow(long index) const {
    const VTabControlItem* item = FindItem(index);
    return item ? item->window : nullptr;
}

bool VTabControl::SetWindow(long index, VWindow* window, bool move, bool size, bool owns) {
    VTabControlItem* item = FindItem(index);
    if (!item)
        return true;
    const VLink<VWindow> former = item->window, page = window;
    item->window = window;
    item->moveWithControl = move;
    item->sizeWithControl = size;
    item->ownsWindow = owns;
    const Guard self(*this);
    const bool isPlaced = PlacePage(*item);
    const bool isSelected = self && GetSelected() == index;
    if (self && page && (move || size))
        page->SetVisible(isSelected);
    if (isSelected && former && former != window)
        former->SetVisible(false);
    return isPlaced;
}

// --- Looks ---

VRect VTabControl::GetRectangle(long index) const {
    RECT rect;
    return SendMessage(TCM_GETITEMRECT, index, &rect) ? VRect(rect) : VRect(-1, -1, -1, -1);
}

void VTabControl::AdjustRect(bool toDisplay, VRect& rectangle) const {
    RECT rect = rectangle.GetRECT();
    SendMessage(TCM_ADJUSTRECT, !toDisplay, &rect);
    rectangle = rect;
}

VSize VTabControl::GetTabSize() const {
    // The size is only told when another one is set.
    const LRESULT size = SendMessage(TCM_SETITEMSIZE);
    SendMessage(TCM_SETITEMSIZE, 0, size);
    return {LOWORD(size), HIWORD(size)};
}

bool VTabControl::SetTabSize(const VSize& size) {
    SendMessage(TCM_SETITEMSIZE, 0, MAKELONG(size.width, size.height));
    return true;
}

int VTabControl::GetTabWidth() const {
    return GetTabSize().width;
}

bool VTabControl::SetTabWidth(long width) {
    return SetTabSize({static_cast<int>(width), GetTabHeight()});
}

int VTabControl::GetTabHeight() const {
    return GetTabSize().height;
}

bool VTabControl::SetTabHeight(long height) {
    return SetTabSize({GetTabWidth(), static_cast<int>(height)});
}

bool VTabControl::SetImageList(VImageList* images) {
    fImageList = images;
    if (!images)
        return false;
    SendMessage(TCM_SETIMAGELIST, true, images->GetHandle());
    return true;
}
