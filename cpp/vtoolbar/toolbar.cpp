#include "vtoolbar.h"

#include <string>

#include "vapplication.h"
#include "vbitmap.h"
#include "vcolor.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "vtoolbar/backing.h"
#include "vtooltip.h"

VToolbar::VToolbar() {
    SetEventHandler(PositionChangingEvent, this, &VToolbar::PositionChangingEventHandler);
    SetEventHandler(NotifyEvent, this, &VToolbar::NotifyEventHandler);
    SetEventHandler(NeedToolTipTextEvent, this, &VToolbar::NeedToolTipTextEventHandler);
    // The person's right button is the application's business here.
    RemoveEventHandler(RightButtonUpEvent, false);
    RemoveEventHandler(RightButtonDownEvent, false);
}

VToolbar::~VToolbar() {
    if (VToolTip* toolTip = VControl::GetToolTip()) {
        const bool isDeleted = GetToolTipDelete();
        VControl::SetToolTip(nullptr);
        if (!isDeleted)
            delete toolTip;
    }
    Destroy();
    delete std::exchange(fBacking, nullptr);
}

// --- Its windows ---

const char* VToolbar::InitializeClass() {
    InitializeCommonControls();
    return "ToolbarWindow32";
}

VStyle VToolbar::GetDefaultStyle() const {
    constexpr VStyle kUnnamed = 0x10;
    return WS_CHILD | WS_VISIBLE | TBSTYLE_WRAPABLE | CCS_NODIVIDER | CCS_ADJUSTABLE | kUnnamed |
           CCS_TOP;
}

VStyle VToolbar::GetDefaultExtendedStyle() const {
    return 0;
}

bool VToolbar::MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                          const VRect& rectangle, VStyle style, VStyle extendedStyle, void* data) {
    delete std::exchange(fBacking, nullptr);
    fBacking = new ToolbarBacking;
    fBacking->SetEventHandler(NeedToolTipTextEvent, this,
                              &VToolbar::BackingNeedToolTipTextEventHandler);
    fBacking->Create(parent, rectangle, nullptr, WS_CHILD | (style & WS_VISIBLE), 0);
    if (parent)
        fBacking->SetBackColor(VColorValue::ButtonFace);
    const Guard self(*this);
    const bool isMade = VControl::MakeWindow(
        fBacking, id, className, text, VRect(0, 0, rectangle.width, rectangle.height),
        style | WS_CHILD, extendedStyle & ~(WS_EX_TRANSPARENT | WS_EX_MDICHILD), data);
    if (!self || !isMade)
        return false;
    SendMessage(TB_BUTTONSTRUCTSIZE, sizeof(TBBUTTON));
    GetToolTip();
    return true;
}

bool VToolbar::CloneWindow(VStyle, VStyle, void*) {
    return GetHandle() && (SetParent(GetParent()), true);
}

VWindow* VToolbar::GetParent() const {
    return fBacking ? fBacking->GetParent() : VControl::GetParent();
}

bool VToolbar::SetParent(VWindow* parent) {
    if (fBacking && parent != fBacking)
        return fBacking->SetParent(parent);
    SendMessage(TB_SETPARENT, reinterpret_cast<WPARAM>(parent ? parent->GetHandle() : nullptr));
    return VControl::SetParent(parent);
}

bool VToolbar::SetVisible(bool visible) {
    return (!fBacking || fBacking->SetVisible(visible)) && VControl::SetVisible(visible);
}

bool VToolbar::Update(bool erase) {
    const Guard self(*this);
    return (!fBacking || fBacking->Update(erase)) && self && VControl::Update(erase);
}

bool VToolbar::IsUsableAt(const VPoint& point) const {
    for (int i = 0; i < GetCount(); i++) {
        TBBUTTON button = {};
        RECT place = {};
        if (SendMessage(TB_GETITEMRECT, i, &place) && ::PtInRect(&place, point.GetPOINT()))
            return SendMessage(TB_GETBUTTON, i, &button) && button.fsStyle != TBSTYLE_SEP &&
                   button.fsState & TBSTATE_ENABLED;
    }
    return false;
}

// Small moves while a button is held belong to the click, and don't drag the toolbar.
bool VToolbar::OnMouseMessage(const VMessage& message) {
    const VPoint point = message.GetPoint();
    if (message.message == WM_LBUTTONDOWN)
        fIsButtonHeld = IsUsableAt(point);
    const RECT inside = GetClientRectangle().GetRECT();
    if (message.message != WM_MOUSEMOVE || !fIsButtonHeld || !GetDockDragStarting() ||
        !::PtInRect(&inside, point.GetPOINT()))
        return VControl::OnMouseMessage(message);
    SetDockDragStarting(false);
    const Guard self(*this);
    const bool isTaken = VControl::OnMouseMessage(message);
    if (self)
        SetDockDragStarting(GetCapture());
    return isTaken;
}

bool VToolbar::WantsDragMessage(unsigned long) const {
    return false;
}

bool VToolbar::FillDragEventData(VDragEventData&) const {
    return false;
}

// --- Buttons ---

TBBUTTON ToSystem(const VToolbarItemInfo& item) {
    TBBUTTON button = {};
    button.iBitmap = item.imageIndex;
    button.iString = item.stringIndex;
    button.fsStyle = static_cast<BYTE>(item.style);
    button.dwData = reinterpret_cast<DWORD_PTR>(item.userData);
    button.fsState =
        (item.pressed ? TBSTATE_PRESSED : 0) | (item.enabled ? TBSTATE_ENABLED : 0) |
        (item.checked ? TBSTATE_CHECKED : 0) | (item.indeterminate ? TBSTATE_INDETERMINATE : 0) |
        (item.hidden ? TBSTATE_HIDDEN : 0) | (item.lineBreak ? TBSTATE_WRAP | TBSTATE_ENABLED : 0);
    return button;
}

void FromSystem(const TBBUTTON& button, VToolbarItemInfo& item) {
    item.imageIndex = button.iBitmap;
    item.stringIndex = static_cast<int32_t>(button.iString);
    item.style = button.fsStyle;
    item.userData = reinterpret_cast<void*>(button.dwData);
    item.pressed = button.fsState & TBSTATE_PRESSED;
    item.enabled = button.fsState & TBSTATE_ENABLED;
    item.checked = button.fsState & TBSTATE_CHECKED;
    item.indeterminate = button.fsState & TBSTATE_INDETERMINATE;
    item.hidden = button.fsState & TBSTATE_HIDDEN;
    item.lineBreak = button.fsState & TBSTATE_WRAP;
}

// Gives a description its handle, and keeps a copy.
void VToolbar::Keep(VToolbarItemInfo& item) {
    if (item.handle == VToolbarNoItem || (item.style == TBSTYLE_SEP && !item.handle))
        item.handle = VToolbarItemHandle(++fLastHandle);
    fItems.push_back(item);
    fPrepared = -1;
}

bool VToolbar::Add(VArray<VToolbarItemInfo>& items) {
    ForgetLayout();
    std::vector<TBBUTTON> buttons;
    for (int i = 0; i < items.GetCount(); i++) {
        Keep(items[i]);
        if (!items[i].onToolbar)
            continue;
        buttons.push_back(ToSystem(items[i]));
        buttons.back().idCommand = items[i].handle;
    }
    if (buttons.empty())
        return true;
    const bool isAdded = SendMessage(TB_ADDBUTTONS, buttons.size(), buttons.data());
    if (GetVisible())
        RenewLayout();
    return isAdded;
}

VToolbarItemHandle VToolbar::Add(VToolbarItemInfo& item, int index) {
    ForgetLayout();
    Keep(item);
    const VToolbarItemHandle handle = item.handle;
    if (!item.onToolbar)
        return handle;
    TBBUTTON button = ToSystem(item);
    button.idCommand = handle;
    SendMessage(TB_INSERTBUTTON, index, &button);
    if (GetVisible())
        RenewLayout();
    return handle;
}

bool VToolbar::Delete(int index) {
    ForgetLayout();
    return SendMessage(TB_DELETEBUTTON, index);
}

bool VToolbar::Delete(VToolbarItemHandle handle) {
    return Delete(FindIndex(handle));
}

int VToolbar::GetCount() const {
    return static_cast<int>(SendMessage(TB_BUTTONCOUNT));
}

int VToolbar::FindIndex(VToolbarItemHandle handle) const {
    return GetHandle() ? static_cast<int>(SendMessage(TB_COMMANDTOINDEX, handle)) : -1;
}

VToolbarItemInfo* VToolbar::FindSaved(VToolbarItemHandle handle) {
    for (VToolbarItemInfo& item : fItems)
        if (item.handle == handle)
            return &item;
    return nullptr;
}

VToolbarItemHandle VToolbar::Retrieve(int index) const {
    TBBUTTON button = {};
    SendMessage(TB_GETBUTTON, index, &button);
    return VToolbarItemHandle(button.idCommand);
}

VToolbarItemInfo VToolbar::GetItemInfo(VToolbarItemHandle handle) const {
    VToolbarItemInfo item;
    TBBUTTON button = {};
    const int index = FindIndex(handle);
    if (index < 0 || !SendMessage(TB_GETBUTTON, index, &button))
        return item;
    FromSystem(button, item);
    item.handle = handle;
    return item;
}

VToolbarItemStyle VToolbar::GetButtonStyle(VToolbarItemHandle handle) const {
    const VToolbarItemInfo item = GetItemInfo(handle);
    return item.handle == VToolbarNoItem ? TBSTYLE_SEP : item.style;
}

void* VToolbar::GetUserData(VToolbarItemHandle handle) const {
    return GetItemInfo(handle).userData;
}

VRect VToolbar::GetRectangle(VToolbarItemHandle handle) const {
    RECT place;
    const int index = FindIndex(handle);
    return index >= 0 && SendMessage(TB_GETITEMRECT, index, &place) ? VRect(place)
                                                                    : VRect(-1, -1, -1, -1);
}

bool VToolbar::SetEnabled(VToolbarItemHandle handle, bool enabled) {
    return SendMessage(TB_ENABLEBUTTON, handle, enabled);
}

bool VToolbar::GetEnabled(VToolbarItemHandle handle) const {
    return SendMessage(TB_ISBUTTONENABLED, handle);
}

bool VToolbar::SetChecked(VToolbarItemHandle handle, bool checked) {
    return SendMessage(TB_CHECKBUTTON, handle, checked);
}

bool VToolbar::GetChecked(VToolbarItemHandle handle) const {
    return SendMessage(TB_ISBUTTONCHECKED, handle);
}

bool VToolbar::SetPressed(VToolbarItemHandle handle, bool pressed) {
    return SendMessage(TB_PRESSBUTTON, handle, pressed);
}

bool VToolbar::GetPressed(VToolbarItemHandle handle) const {
    return SendMessage(TB_ISBUTTONPRESSED, handle);
}

bool VToolbar::SetIndeterminate(VToolbarItemHandle handle, bool indeterminate) {
    return SendMessage(TB_INDETERMINATE, handle, indeterminate);
}

bool VToolbar::GetIndeterminate(VToolbarItemHandle handle) const {
    return SendMessage(TB_ISBUTTONINDETERMINATE, handle);
}

bool VToolbar::Hide(VToolbarItemHandle handle) {
    return SendMessage(TB_HIDEBUTTON, handle, true);
}

bool VToolbar::Show(VToolbarItemHandle handle) {
    return SendMessage(TB_HIDEBUTTON, handle, false);
}

bool VToolbar::ChangeBitmap(VToolbarItemHandle handle, int image) {
    return SendMessage(TB_CHANGEBITMAP, handle, image);
}

bool VToolbar::SetLineBreak(VToolbarItemHandle handle, bool on) {
    const long state = SendMessage(TB_GETSTATE, handle);
    const long changed = on ? state | TBSTATE_WRAP | TBSTATE_ENABLED : state & ~long{TBSTATE_WRAP};
    // The system tells of rows that are just full in the same way.
    if (VToolbarItemInfo* saved = FindSaved(handle))
        saved->lineBreak = on;
    return state >= 0 && SendMessage(TB_SETSTATE, handle, changed & 0xFF);
}

bool VToolbar::GetLineBreak(VToolbarItemHandle handle) const {
    return GetItemInfo(handle).lineBreak;
}

bool VToolbar::GetLineBreakByIndex(int index) const {
    TBBUTTON button = {};
    return SendMessage(TB_GETBUTTON, index, &button) && button.fsState & TBSTATE_WRAP;
}

// --- Pictures and texts ---

static bool AddPictures(const VToolbar& toolbar, HINSTANCE module, UINT_PTR id, int count,
                        int* first) {
    const TBADDBITMAP source = {module, id};
    const auto index = static_cast<int>(toolbar.SendMessage(TB_ADDBITMAP, count, &source));
    if (first)
        *first = index;
    return index != -1;
}

bool VToolbar::AddBitmap(bool standard, bool large, int* first) {
    constexpr int kStandard = 15, kView = 12;
    const UINT_PTR strip = (standard ? IDB_STD_SMALL_COLOR : IDB_VIEW_SMALL_COLOR) + large;
    return AddPictures(*this, HINST_COMMCTRL, strip, standard ? kStandard : kView, first);
}

bool VToolbar::AddBitmap(const VResourceID& id, int count, int* first) {
    return AddPictures(*this, VApplication::GetExecutableModule().GetHandle(),
                       reinterpret_cast<UINT_PTR>(id.GetName()), count, first);
}

bool VToolbar::AddBitmap(const VBitmap& bitmap, int count, int* first) {
    return AddPictures(*this, nullptr, reinterpret_cast<UINT_PTR>(bitmap.GetHandle()), count,
                       first);
}

template <class Source>
static bool AddEach(VToolbar& toolbar, const VArray<Source>& sources, VArray<int>* firsts) {
    bool isComplete = true;
    if (firsts)
        firsts->SetCount(sources.GetCount());
    for (int i = 0; i < sources.GetCount(); i++) {
        int first;
        isComplete &= toolbar.AddBitmap(sources[i], 1, &first);
        if (firsts)
            (*firsts)[i] = first;
    }
    return isComplete;
}

bool VToolbar::AddBitmaps(const VArray<VBitmap>& bitmaps, VArray<int>* firsts) {
    return AddEach(*this, bitmaps, firsts);
}

bool VToolbar::AddBitmaps(const VArray<VResourceID>& ids, VArray<int>* firsts) {
    return AddEach(*this, ids, firsts);
}

bool VToolbar::AddString(const VString& text, int* index) {
    // The system reads texts up to an empty one.
    std::string texts = text.GetAnsiText();
    texts += '\0';
    const auto added = static_cast<int>(SendMessage(TB_ADDSTRING, 0, texts.c_str()));
    if (index)
        *index = added;
    return added != -1;
}

// --- Tool tips ---

// The system may have made one, which gets its object here.
VToolTip* VToolbar::GetToolTip() const {
    if (VToolTip* toolTip = VControl::GetToolTip())
        return toolTip;
    const auto window = GetHandle() ? reinterpret_cast<HWND>(SendMessage(TB_GETTOOLTIPS)) : nullptr;
    if (!::IsWindow(window) || FindWindow(window))
        return nullptr;
    auto* self = const_cast<VToolbar*>(this);
    auto* toolTip = new VToolTip;
    toolTip->SetParent(self);
    toolTip->AttachToWindow(window, true, true);
    self->VControl::SetToolTip(toolTip);
    self->SetToolTipDelete(true);
    return toolTip;
}

bool VToolbar::SetToolTip(VToolTip* toolTip) {
    VControl::SetToolTip(toolTip);
    SendMessage(TB_SETTOOLTIPS, reinterpret_cast<WPARAM>(toolTip ? toolTip->GetHandle() : nullptr));
    return true;
}

// The toolbar passes such a request on to the form around it, which asks the toolbar's object.
bool VToolbar::NotifyEventHandler(VWindow*, VMessageEventData* data) {
    const VNotify code = data->message.GetCommandCode();
    return (code == TTN_NEEDTEXTA || code == TTN_NEEDTEXTW) &&
           DefaultProcess(data->message, data->result);
}

bool VToolbar::BackingNeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data) {
    return CallEventHandler(NeedToolTipTextEvent, source, data);
}

bool VToolbar::NeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data) {
    VWindow* parent = GetParent();
    // Where a toolbar is docked, the form is asked that it belongs to.
    if (parent &&
        (parent->IsDerivedFrom("VDockFloatingForm") || parent->IsDerivedFrom("VDockFixedForm")))
        parent = parent->GetParent();
    const Guard self(*this);
    if (parent && parent->CallEventHandler(NeedToolTipTextEvent, source, data))
        return true;
    if (!self)
        return true;
    for (const VToolbarItemInfo& item : fItems)
        if (item.handle == static_cast<int32_t>(data->toolID) && !item.toolTipText.GetEmpty()) {
            data->text = item.toolTipText;
            return true;
        }
    return false;
}
