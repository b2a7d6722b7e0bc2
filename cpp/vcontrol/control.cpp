#include "vcontrol.h"

#include "commctrl.h"
#include "vcolor.h"
#include "vcontrol/databinding.h"
#include "vfont.h"
#include "vform.h"
#include "vmessage.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "winuser.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {ControlColorEvent, &VControl::ControlColorEventHandler},
        {DestroyEvent, &VControl::DestroyEventHandler},
        {ContextHelpEvent, &VWindow::ContextHelpHandler},
        {},
    };
    return handlers;
}

VControl::VControl() {
    SetBackColor(VColorValue::Inherited);
    SetForeColor(VColorValue::Inherited);
    SetDragMode(VDragMode::Control);
    ShareEventHandlerList(GetDefaultHandlers());
    RemoveEventHandler(ScrollEvent, true);  // a control scrolls in its own way
}

VControl::~VControl() {
    LeaveParent();
}

long VControl::SendMessage(unsigned int message, unsigned long wParam, long lParam) const {
    return ::SendMessage(GetHandle(), message, wParam, lParam);
}

bool VControl::SetFDXModifiedPointer(bool* modified) {
    fModified = modified;
    return true;
}

bool VControl::SetFDXModified(bool modified) {
    if (fModified)
        *fModified = modified;
    return fModified;
}

bool VControl::GetFDXModified() const {
    return fModified && *fModified;
}

bool VControl::SetResizePercentages(const VRect& percentages) {
    fResizePercentages = percentages;
    return true;
}

bool VControl::SetPendingResizePercentages(const VRect& pending) {
    fPendingResizePercentages = pending;
    return true;
}

bool VControl::SetDeferResizePercentages(bool defer) {
    fDeferResizePercentages = defer;
    return true;
}

// --- Its window ---

void VControl::LeaveParent() {
    VWindow* parent = GetParent();
    if (!parent)
        return;
    parent->RemoveControl(this);
    if (fParentMenuHandler)
        parent->RemoveEventHandler(ContextMenuEvent, this, fParentMenuHandler);
}

bool VControl::SetParent(VWindow* parent) {
    VWindow* former = GetParent();
    if (former == parent)
        return VWindow::SetParent(parent);
    LeaveParent();
    const Guard self(*this);
    const bool isSet = VWindow::SetParent(parent);
    VWindow* present = isSet ? parent : former;
    // Handlers may have moved the control once more, or deleted it or its parents.
    if (!self || !present || GetParent() != present)
        return isSet;
    LeaveParent();
    present->AddControl(this);
    if (fParentMenuHandler)
        present->SetEventHandler(ContextMenuEvent, this, fParentMenuHandler);
    return isSet;
}

bool VControl::LoadWindow(VWindow* parent, const VResourceID& id, HINSTANCE) {
    SetWindowID(id.GetNumber());
    SetParent(parent);
    const HWND handle =
        parent && parent->GetHandle() ? ::GetDlgItem(parent->GetHandle(), id.GetNumber()) : nullptr;
    if (!TakeWindow(handle, true))
        return false;
    const Guard self(*this);
    BeginWindow();
    if (!self)
        return true;
    VCreateEventData data;
    CallEventHandler(CreateEvent, this, &data);
    return true;
}

// The resource's styles count, but for what the program has disabled or hidden.
bool VControl::TakeWindow(HWND handle, bool ownsWindow) {
    const bool isEnabled = GetEnabled(), isVisible = GetVisible();
    if (!AttachToWindow(handle, ownsWindow, true))
        return false;
    const Guard self(*this);
    if (!isEnabled)
        SetEnabled(false);
    if (self && !isVisible)
        SetVisible(false);
    return static_cast<bool>(self);
}

bool VControl::MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                          const VRect& rectangle, VStyle style, VStyle extendedStyle, void* data) {
    SetParent(parent);
    return VWindow::MakeWindow(parent, id, className, text, rectangle, style, extendedStyle, data);
}

void VControl::BeginWindow() {
    const Guard self(*this);
    VWindow::BeginWindow();
    if (self)
        SetFont(GetFont() == VFont::GetNullFont() ? VFont::GetInheritedFont() : GetFont());
    if (!self)
        return;
    SetBackColor(GetBackColor());
    SetForeColor(GetForeColor());
    DataBinding::NoteWindow(*this);
}

void VControl::EndEdit() {
    RemoveOwnEventHandlers();
    DataBinding::NoteEnd(*this);
}

bool VControl::ProcessMessage(const VMessage& message, long& result) {
    if (message.message == WM_DESTROY) {
        const Guard self(*this);
        DataBinding::NoteEnd(*this);
        if (!self)
            return true;
    }
    return VWindow::ProcessMessage(message, result);
}

bool VControl::DestroyEventHandler(VControl*, VEventData*) {
    if (VWindow* parent = GetParent())
        parent->RemoveControl(this);
    return false;
}

// A control's own child windows, such as the field of a combo box, have its colours.
bool VControl::ControlColorEventHandler(VControl*, VMessageEventData* data) {
    const VMessage& message = data->message;
    const Guard self(*this);
    const bool isProcessed = DefaultProcess(message, data->result);
    if (!self)
        return true;
    const VWindow* child = FindWindow(reinterpret_cast<HWND>(message.lParam));
    if (!child && message.message == WM_CTLCOLORSCROLLBAR)
        return isProcessed;
    HBRUSH brush = nullptr;
    if (!(child ? child : this)
             ->SelectControlColors(reinterpret_cast<HDC>(message.wParam), &brush, false, false,
                                   nullptr, nullptr, false))
        return isProcessed;
    data->result = reinterpret_cast<long>(brush);
    return true;
}

bool VControl::ProcessDrawnByOwner(const VMessage& message, long& result, bool isDrawnByOwner) {
    const bool isDrawing = isDrawnByOwner && message.message == WM_PAINT;
    const Guard self(*this);
    if (isDrawing)
        CallEventHandler(BeginOwnerDrawEvent, this);
    if (!self)
        return true;
    const bool isProcessed = VControl::ProcessMessage(message, result);
    if (isDrawing && self)
        CallEventHandler(EndOwnerDrawEvent, this);
    return isProcessed;
}

// --- Groups ---

bool VControl::GetTabGroup() const {
    return GetStyle() & WS_GROUP;
}

bool VControl::SetTabGroup(bool group) {
    ChangeStyle(WS_GROUP, group);
    return true;
}

bool VControl::GetTabStop() const {
    return GetStyle() & WS_TABSTOP;
}

bool VControl::SetTabStop(bool stop) {
    ChangeStyle(WS_TABSTOP, stop);
    return true;
}

VControl* VControl::GetNextControlInGroup() const {
    const VWindow* form = GetParent();
    if (!form || !form->IsDerivedFrom(VForm::ClassID()))
        return nullptr;
    VWindow* next = FindWindow(::GetNextDlgGroupItem(form->GetHandle(), GetHandle(), true));
    return next && next != this && next->IsDerivedFrom(VControl::ClassID())
               ? static_cast<VControl*>(next)
               : nullptr;
}
