#include "vlistview.h"

#include "commctrl.h"
#include "vapplication.h"
#include "vcolor.h"
#include "vcontrol/fields.h"
#include "vdragdrop.h"
#include "vimagelist.h"
#include "vlistview/data.h"
#include "vwindowevent.h"

static VStyle defaultSpecialStyle = 0;

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {CreateEvent, &VListView::CreateEventHandler},
        {DestroyEvent, &VListView::DestroyEventHandler},
        {ScrollEvent, &VListView::ScrollbarEventHandler},
        {DragEnterEvent, &VListView::DragEnterHandler},
        {DragOverEvent, &VListView::DragOverHandler},
        {DragLeaveEvent, &VListView::DragLeaveHandler},
        {},
    };
    return handlers;
}

VListView::VListView() : fRecords(std::make_unique<ItemRecords>()) {
    VControl::SetBackColor(VColorValue::Window);
    VControl::SetForeColor(VColorValue::WindowText);
    SetDragMode(VDragMode::Window);
    // The control does with the mouse what it does.
    for (const VEventID event : {LeftButtonDownEvent, LeftButtonUpEvent, LeftButtonDoubleEvent,
                                 MiddleButtonDownEvent, RightButtonDownEvent})
        RemoveEventHandler(event);
    SetEventHandlerList(GetDefaultHandlers());
    SetParentMenuHandler(&VListView::ContextMenuEventHandler);
}

VListView::~VListView() {
    EndEdit();
    DestroyEventHandler(this, nullptr);
}

const char* VListView::InitializeClass() {
    InitializeCommonControls();
    return "SysListView32";
}

VStyle VListView::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | LVS_SHAREIMAGELISTS | LVS_AUTOARRANGE;
}

VStyle VListView::GetDefaultExtendedStyle() const {
    return VControl::GetDefaultExtendedStyle() | GetFieldEdge();
}

long VListView::Send(UINT message, WPARAM wParam, LPARAM lParam) const {
    return GetHandle() ? FastSendMessage(message, wParam, lParam) : 0;
}

// --- Styles ---

VLVViewType VListView::GetView() const {
    return static_cast<VLVViewType>(GetStyle() & LVS_TYPEMASK);
}

bool VListView::SetView(VLVViewType view, bool refresh) {
    VWindow::SetStyle((GetStyle() & ~LVS_TYPEMASK) | static_cast<VStyle>(view));
    if (refresh)
        Invalidate();
    return true;
}

VLVAlignment VListView::GetIconAlignment() const {
    return (GetStyle() & LVS_ALIGNMASK) == LVS_ALIGNLEFT ? VLVAlignment::Left : VLVAlignment::Top;
}

bool VListView::SetIconAlignment(VLVAlignment alignment) {
    if (alignment == VLVAlignment::Default)
        return false;
    const VStyle bits = alignment == VLVAlignment::Left ? LVS_ALIGNLEFT : 0;
    return VWindow::SetStyle((GetStyle() & ~LVS_ALIGNMASK) | bits);
}

bool VListView::Arrange(VLVAlignment alignment) {
    return Send(LVM_ARRANGE, static_cast<WPARAM>(alignment));
}

bool VListView::Redraw(int first, int last, bool update) {
    const bool isDone = Send(LVM_REDRAWITEMS, first, last);
    if (update)
        ::UpdateWindow(GetHandle());
    return isDone;
}

bool VListView::GetShowHeaders() const {
    return !(GetStyle() & LVS_NOCOLUMNHEADER);
}

bool VListView::SetShowHeaders(bool show) {
    ChangeStyle(LVS_NOCOLUMNHEADER, !show);
    return true;
}

static bool HasSpecialStyles() {
    constexpr unsigned long kMajor = 4, kMinor = 70;
    return VControl::GetCommonControlMajorVersion() >= kMajor &&
           VControl::GetCommonControlMinorVersion() >= kMinor;
}

VStyle VListView::GetSpecialStyle() const {
    return HasSpecialStyles() ? static_cast<VStyle>(Send(LVM_GETEXTENDEDLISTVIEWSTYLE)) : 0;
}

bool VListView::SetSpecialStyle(VStyle style, VStyle mask) {
    if (HasSpecialStyles())
        Send(LVM_SETEXTENDEDLISTVIEWSTYLE, mask, style);
    return HasSpecialStyles();
}

VStyle VListView::GetDefaultSpecialStyle() {
    return defaultSpecialStyle;
}

void VListView::SetDefaultSpecialStyle(VStyle style) {
    defaultSpecialStyle = style;
}

// --- Colours and images ---

VColor VListView::GetBackColor(bool resolve) const {
    return GetFieldColor(VControl::GetBackColor(), resolve);
}

bool VListView::SetBackColor(const VColor& color) {
    const bool isSet = VControl::SetBackColor(color);
    SendColors();
    return isSet;
}

bool VListView::SetForeColor(const VColor& color) {
    const bool isSet = VControl::SetForeColor(color);
    SendColors();
    return isSet;
}

void VListView::SendColors() {
    const auto resolve = [](const VColor& color) {
        return color.GetColorValue() == VColorValue::Inherited ? CLR_NONE : color.GetRGB();
    };
    Send(LVM_SETBKCOLOR, 0, resolve(VControl::GetBackColor()));
    Send(LVM_SETTEXTBKCOLOR, 0, resolve(VControl::GetBackColor()));
    Send(LVM_SETTEXTCOLOR, 0, resolve(GetForeColor()));
}

VImageList* VListView::GetImageList(VLVImageListType type) const {
    const auto index = static_cast<unsigned>(type);
    return index < std::size(fImageLists) ? fImageLists[index] : nullptr;
}

bool VListView::SetImageList(VImageList* list, VLVImageListType type) {
    const auto index = static_cast<unsigned>(type);
    if (index >= std::size(fImageLists))
        return false;
    fImageLists[index] = list;
    Send(LVM_SETIMAGELIST, index, reinterpret_cast<LPARAM>(list ? list->GetHandle() : nullptr));
    return true;
}

// --- The window ---

bool VListView::CreateEventHandler(VListView*, VEventData*) {
    fIsEmptied = false;
    if (GetHandle() && defaultSpecialStyle)
        SetSpecialStyle(defaultSpecialStyle);
    return false;
}

// Nobody hands the reports of items on any more that are deleted with the window.
bool VListView::DestroyEventHandler(VListView*, VEventData*) {
    const Guard self(*this);
    if (HasEventHandler(DeleteItemEvent))
        for (int i = 0; self && i < GetCount(); ++i)
            FireDeletion(*this, *this, ODT_LISTVIEW, i, GetUserData(i));
    if (self)
        fIsEmptied = true;
    return false;
}

bool VListView::Destroy() {
    DeleteAll();
    return VControl::Destroy();
}

bool VListView::ScrollbarEventHandler(VListView*, VScrollBarEventData* data) {
    data->setPosition = false;
    return false;
}

// The control asks its parent for a menu, and not itself.
bool VListView::ContextMenuEventHandler(VWindow*, VContextMenuEventData* data) {
    return data->clickedWindow == GetHandle() && GetHandle() &&
           CallEventHandler(ContextMenuEvent, this, data);
}

bool VListView::ProcessMessage(const VMessage& message, long& result) {
    const Guard self(*this);
    const bool isDrawnByOwner = message.message == WM_PAINT && GetStyle() & LVS_OWNERDRAWFIXED;
    const bool isProcessed = ProcessDrawnByOwner(message, result, isDrawnByOwner);
    if (self && fRows && message.message == WM_VSCROLL)
        fRows->NoteScroll();
    return isProcessed;
}

// --- The window's own, which share their names with those of items ---

VRect VListView::GetRectangle(bool screen) const {
    return VControl::GetRectangle(screen);
}

VString VListView::GetText() const {
    return VControl::GetText();
}

bool VListView::SetText(const VString& text) {
    return VControl::SetText(text);
}

void* VListView::GetUserData() const {
    return VControl::GetUserData();
}

bool VListView::SetUserData(void* data) {
    return VControl::SetUserData(data);
}
