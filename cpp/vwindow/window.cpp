#include "vcontrol.h"
#include "vdebug.h"
#include "vwindow/details.h"
#include "vwindowevent.h"
#include "winbase.h"
#include "winuser.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {ContextMenuEvent, &VWindow::ContextMenuHandler},
        {MenuSelectEvent, &VWindow::MenuSelectEventHandler},
        {InitPopupMenuEvent, &VWindow::InitPopupMenuEventHandler},
        {PrivateMessageEvent, &VWindow::PrivateMessageEventHandler},
        {ControlColorEvent, &VWindow::ControlColorEventHandler},
        {CommandEvent, &VWindow::CommandEventHandler},
        {NotifyEvent, &VWindow::NotifyEventHandler},
        {NeedToolTipTextEvent, &VWindow::NeedToolTipTextEventHandler},
        {DragStartEvent, &VWindow::DragStartHandler},
        {DragContinueEvent, &VWindow::DragContinueHandler},
        {DragFeedbackEvent, &VWindow::DragFeedbackHandler},
        {DragEndEvent, &VWindow::DragEndHandler},
        {DragEnterEvent, &VWindow::DragEnterHandler},
        {DragOverEvent, &VWindow::DragOverHandler},
        {DragLeaveEvent, &VWindow::DragLeaveHandler},
        {DragDropEvent, &VWindow::DragDropHandler},
        {DragFillEvent, &VWindow::DragFillHandler},
        {DestroyEvent, &VWindow::DestroyEventHandler},
        {ScrollEvent, &VWindow::ScrollEventHandler},
        {},
    };
    return handlers;
}

VWindow::VWindow() {
    ShareEventHandlerList(GetDefaultHandlers());
}

VWindow::VWindow(VWindow*, HWND handle) : VWindow() {
    if (!handle)
        return;
    fHandle = handle;
    fWindowID = ::GetDlgCtrlID(handle);
    fCreatingThread = ::GetCurrentThreadId();
}

VWindow::VWindow(VWindow* parent, unsigned int id, HWND handle) : VWindow() {
    fHandle = handle;
    if (!handle && parent) {
        fHandle = ::GetDlgItem(parent->fHandle, id);
        fWindowID = id;
    }
    if (fHandle)
        fCreatingThread = ::GetCurrentThreadId();
}

VWindow::~VWindow() {
    RemoveOwnEventHandlers();
    SetDockDragging(false);
    VWindow::SetDockedParent(nullptr);
    DestroyEventHandler(this, nullptr);
    DestroyInputContext(fHandle);
    if (fOwnsWindow)
        VWindow::Destroy();
    VWindow::DetachFromWindow();
    ReleaseToolTip();
    delete GetDockedFrame();
}

VWindow::Details& VWindow::GetDetails() {
    if (!fDetails)
        fDetails = std::make_unique<Details>();
    return *fDetails;
}

bool VWindow::Create(VWindow* parent, const char* text, void* data) {
    constexpr int kAnywhere = CW_USEDEFAULT;
    return Create(parent, VRect(kAnywhere, kAnywhere, kAnywhere, kAnywhere), text, data);
}

bool VWindow::Create(VWindow* parent, const VRect& rectangle, const char* text, void* data) {
    return Create(parent, rectangle, text, GetStyle(), GetExtendedStyle(), data);
}

bool VWindow::Create(VWindow* parent, const VRect& rectangle, const char* text, VStyle style,
                     VStyle extendedStyle, void* data) {
    if (fHandle) {
        VError::SetLastError(VError::kWindowExists);
        return false;
    }
    SetParent(nullptr);  // which may list it already
    fParent = parent;
    if (!GetWindowID())
        SetWindowID(AssignWindowID());
    fParent = nullptr;
    SetParent(parent);
    const Guard self(*this);
    if (!MakeWindow(parent, GetWindowID(), GetRegisteredClass(), text, rectangle, style,
                    extendedStyle, data) ||
        !self)
        return false;
    SetWindowID(GetWindowID());
    return true;
}

bool VWindow::Create(VWindow* parent, const VResourceID& resource, HINSTANCE module) {
    return LoadWindow(parent, resource, module);
}

bool VWindow::LoadWindow(VWindow* parent, const VResourceID&, HINSTANCE) {
    if (!fHandle)
        SetParent(parent);
    return false;
}

bool VWindow::Destroy() {
    if (!GetValid()) {
        fCreatingThread = 0;
        return false;
    }
    const Guard self(*this);
    const HWND handle = fHandle;
    const bool isDestroyed = ::DestroyWindow(handle);
    if (VWindow* bound = VGetWindow(handle))
        bound->DetachFromWindow();
    if (self)
        fCreatingThread = 0;
    return isDestroyed;
}

VWindow* VWindow::GetParent() const {
    return fParent;
}

bool VWindow::SetParent(VWindow* parent) {
    const HWND handle = parent ? parent->fHandle : nullptr;
    if (parent == fParent && (!fHandle || !handle || ::GetParent(fHandle) == handle))
        return true;
    for (const VWindow* each = parent; each; each = each->fParent)
        if (each == this)
            return false;
    fParent = parent;
    if (fHandle)
        ::SetParent(fHandle, handle);
    return true;
}

unsigned int VWindow::GetWindowID() const {
    return fWindowID;
}

bool VWindow::SetWindowID(unsigned int id) {
    fWindowID = id;
    if (fHandle)
        ::SetWindowLong(fHandle, GWL_ID, id);
    return true;
}

unsigned int VWindow::AssignWindowID() {
    return fParent ? fParent->AssignWindowID() : 0;
}

bool VWindow::GetVisible() const {
    return GetStyle() & WS_VISIBLE;
}

bool VWindow::SetVisible(bool visible) {
    if (!fHandle)
        return ChangeStyle(WS_VISIBLE, visible);
    // The frame that it floats in comes and goes with it.
    const VLink<VDockFloatingForm> frame =
        GetDockedPosition() == VDockFloating ? GetDockedFrame() : nullptr;
    ::ShowWindow(fHandle, visible ? SW_SHOW : SW_HIDE);
    if (frame)
        frame->Show(visible ? SW_SHOWNA : SW_HIDE);
    return true;
}

bool VWindow::GetAlwaysOnTop() const {
    return fAlwaysOnTop;
}

bool VWindow::SetAlwaysOnTop(bool on) {
    fAlwaysOnTop = on;
    return true;
}

bool VWindow::GetTopmost() const {
    return fTopmost;
}

bool VWindow::SetTopmost(bool on) {
    fTopmost = on;
    return ::SetWindowPos(fHandle, on ? HWND_TOPMOST : HWND_NOTOPMOST, 0, 0, 0, 0,
                          SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE);
}

// --- The window's controls ---

const VVector<VControl>& VWindow::GetControls() const {
    static const VVector<VControl>& none = *new VVector<VControl>;
    return fDetails ? fDetails->controls : none;
}

void VWindow::AddControl(VControl* control) {
    GetDetails().controls.Append(control);
}

void VWindow::RemoveControl(VControl* control) {
    if (fDetails)
        fDetails->controls.Remove(control);
}

bool VWindow::DestroyEventHandler(VWindow*, VEventData*) {
    // The controls' windows stay or go with this one's, whoever decides that; only the objects let
    // go.
    while (int count = GetControls().GetCount()) {
        VControl* control = fDetails->controls.RemoveAt(count - 1);
        if (!control)
            continue;
        const HWND handle = control->GetHandle();
        control->SetHandle(nullptr);
        control->SetParent(nullptr);
        control->SetHandle(handle);
    }
    return false;
}
