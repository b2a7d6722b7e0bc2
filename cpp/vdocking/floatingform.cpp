#include <algorithm>
#include <utility>

#include "multimon.h"
#include "vdocking.h"
#include "vmessage.h"
#include "vwindow/docking.h"
#include "vwindowevent.h"
#include "winuser.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {LeftButtonUpEvent, &VDockFloatingForm::LeftButtonUpHandler},
        {MouseMoveEvent, &VDockFloatingForm::MouseMoveHandler},
        {SizeChangingEvent, &VDockFloatingForm::SizeChangingEventHandler},
        {ResizeEvent, &VDockFloatingForm::ResizeEventHandler},
        {NeedToolTipTextEvent, &VDockFloatingForm::NeedToolTipTextEventHandler},
        {KeyDownEvent, &VDockFloatingForm::KeyDownEventHandler},
        {CloseEvent, &VDockFloatingForm::CloseEventHandler},
        {DockingChangeEvent, &VDockFloatingForm::DockingChangeEventHandler},
        {},
    };
    return handlers;
}

VDockFloatingForm::VDockFloatingForm() : VDockFloatingForm(nullptr, nullptr) {}

VDockFloatingForm::VDockFloatingForm(VWindow* parent, HWND handle) : VForm(parent, handle) {
    RemoveEventHandler(NeedToolTipTextEvent, false);
    ShareEventHandlerList(GetDefaultHandlers());
}

// --- What it knows of a drag ---

bool VDockFloatingForm::SetClient(VWindow* client) {
    fClient = client;
    return true;
}

bool VDockFloatingForm::SetCurrTrackPos(const VRect& rectangle) {
    fTrackPosition = rectangle;
    return true;
}

bool VDockFloatingForm::SetStartingMousePos(const VPoint& point) {
    fMousePosition = point;
    return true;
}

bool VDockFloatingForm::SetFloatingPos(const VRect& rectangle) {
    fFloatingPosition = rectangle;
    return true;
}

bool VDockFloatingForm::SetFixedHorzPos(const VRect& rectangle) {
    fLevelPosition = rectangle;
    return true;
}

bool VDockFloatingForm::SetFixedVertPos(const VRect& rectangle) {
    fUprightPosition = rectangle;
    return true;
}

bool VDockFloatingForm::SetCurrDockPos(VDockPosition position) {
    fDockPosition = position;
    return true;
}

bool VDockFloatingForm::SetOverDockForm(bool over) {
    fIsOverForm = over;
    return true;
}

bool VDockFloatingForm::GetButtonDown() {
    return ::GetAsyncKeyState(::GetSystemMetrics(SM_SWAPBUTTON) ? VK_RBUTTON : VK_LBUTTON) < 0;
}

// --- Its size ---

VSize VDockFloatingForm::GetFrameSize() const {
    const VRect whole = GetRectangle(), client = GetClientRectangle();
    return {whole.width - client.width, whole.height - client.height};
}

VRect VDockFloatingForm::CalculateSize(const VRect& proposed, bool apply) {
    VCalculateSizeEventData data;
    data.rectangle = proposed;
    data.apply = apply;
    const Guard self(*this);
    if (CallEventHandler(CalculateSizeEvent, this, &data) || !self)
        return data.rectangle;
    if (!fClient)
        return {};
    // What the window does to the frame while it takes its size isn't the person's wish.
    const bool wasSizing = std::exchange(fIsSizing, fIsSizing || data.apply);
    VRect size = fClient->CalculateSize(VRect(0, 0, proposed.width, proposed.height), data.apply);
    if (!self)
        return size;
    fIsSizing = wasSizing;
    if (fClient && fClient->GetParent() == this) {
        constexpr int kBarEdges = 6;
        const VDockPosition position = fClient->GetDockedPosition();
        size.Inflate(GetFrameSize());
        if (IsLevel(position))
            size.height += kBarEdges;
        else if (position == VDockLeft || position == VDockRight)
            size.width += kBarEdges;
    }
    return {proposed.x, proposed.y, size.width, size.height};
}

bool VDockFloatingForm::SizeChangingEventHandler(VWindow*, VResizeEventData* data) {
    if (!fClient || fClient->GetDockedPosition() != VDockFloating || fIsSizing)
        return false;
    const Guard self(*this);
    VRect& frame = data->newRectangle;
    VSize room(frame.width, frame.height);
    if (room.width > 0 && room.height > 0)
        room -= GetFrameSize();
    const VRect size = CalculateSize(VRect(0, 0, room.width, room.height), true);
    if (!self || !fClient)
        return true;
    fClientRectangle = fClient->GetRectangle();
    frame.width = size.width;
    frame.height = size.height;
    return true;
}

bool VDockFloatingForm::ResizeEventHandler(VWindow*, VResizeEventData*) {
    if (fClient && fClient->GetDockedPosition() == VDockFloating && fClient->GetParent() == this &&
        fClientRectangle != VRect())
        fClient->Move(VRect(0, 0, fClientRectangle.width, fClientRectangle.height));
    return false;
}

// While the person sizes the frame, it jumps to sizes that the window takes. What lies opposite the
// dragged edge stays, and a part of the frame on the screen.
void VDockFloatingForm::FitToClient(unsigned long edge, RECT& frame) {
    const VSize around = GetFrameSize(), least = fClient->GetDockedMinimumSize() + around;
    VRect proposed = frame;
    proposed.width = std::max(proposed.width - around.width, least.width);
    proposed.height = std::max(proposed.height - around.height, least.height);
    const VRect size = CalculateSize(proposed, false);
    if (edge == WMSZ_LEFT || edge == WMSZ_TOPLEFT || edge == WMSZ_BOTTOMLEFT)
        frame.left = frame.right - size.width;
    if (edge == WMSZ_TOP || edge == WMSZ_TOPLEFT || edge == WMSZ_TOPRIGHT)
        frame.top = frame.bottom - size.height;
    const VRect screen(::GetSystemMetrics(SM_XVIRTUALSCREEN), ::GetSystemMetrics(SM_YVIRTUALSCREEN),
                       ::GetSystemMetrics(SM_CXVIRTUALSCREEN),
                       ::GetSystemMetrics(SM_CYVIRTUALSCREEN));
    frame.left =
        std::clamp<LONG>(frame.left, screen.x + 1 - size.width, screen.x + screen.width - 1);
    frame.top =
        std::clamp<LONG>(frame.top, screen.y + 1 - size.height, screen.y + screen.height - 1);
    frame.right = frame.left + size.width;
    frame.bottom = frame.top + size.height;
}

// Its window stays the same one, with the docked window in it.
bool VDockFloatingForm::CloneWindow(VStyle style, VStyle extendedStyle, void*) {
    return GetHandle() && fClient && ChangeStylesInPlace(style, extendedStyle);
}

// --- Messages ---

bool VDockFloatingForm::ProcessMessage(const VMessage& message, long& result) {
    if (message.message == WM_RBUTTONDOWN && fClient && GetButtonDown()) {
        result = 0;
        return true;
    }
    return VForm::ProcessMessage(message, result);
}

bool VDockFloatingForm::DefaultProcess(const VMessage& message, long& result) {
    if (!fClient)
        return VForm::DefaultProcess(message, result);
    result = 0;
    switch (message.message) {
    case WM_GETMINMAXINFO: {
        const VSize least = fClient->GetDockedMinimumSize() + GetFrameSize();
        reinterpret_cast<MINMAXINFO*>(message.lParam)->ptMinTrackSize = {least.width, least.height};
        return true;
    }
    case WM_SIZING:
        FitToClient(message.wParam, *reinterpret_cast<RECT*>(message.lParam));
        result = true;
        return true;
    case WM_NCLBUTTONDBLCLK:  // small frames have nothing from being maximised
        if (message.wParam != HTCAPTION || !(GetExtendedStyle() & WS_EX_TOOLWINDOW))
            break;
        StartDrag(message);
        return true;
    case WM_NCLBUTTONDOWN:
        if (message.wParam != HTCAPTION || !StartDrag(message))
            break;
        return true;
    default: break;
    }
    return VForm::DefaultProcess(message, result);
}

// The window is dragged by the caption of its frame, and gets the mouse for that. A field in it
// keeps the focus.
bool VDockFloatingForm::StartDrag(const VMessage& press) {
    if (!fClient->GetDockable() || ::GetCursor() != ::LoadCursor(nullptr, IDC_ARROW))
        return false;
    constexpr VRect kUnknown(-1, -1, -1, -1);
    fMousePosition = press.GetPoint();
    fTrackPosition = fFloatingPosition = GetRectangle(true);
    fLevelPosition = fUprightPosition = kUnknown;
    const VLink<VWindow> client = fClient;
    client->SetDockDragging(false);
    if (client && !::IsChild(client->GetHandle(), ::GetFocus()))
        client->SetFocus();
    if (client)
        client->SetCapture();
    if (client)
        client->SetDockDragStarting(client->GetCapture());
    return true;
}

// --- What goes on to the window ---

static void MapToClient(const VWindow& frame, const VWindow& client, VMouseEventData& data) {
    VPoint mouse(data.x, data.y);
    VWindow::MapWindowPoint(&frame, &client, mouse);
    data.x = mouse.x;
    data.y = mouse.y;
}

bool VDockFloatingForm::LeftButtonUpHandler(VWindow*, VMouseEventData* data) {
    if (!fClient)
        return false;
    MapToClient(*this, *fClient, *data);
    return fClient->DockLeftButtonUpHandler(fClient, data);
}

bool VDockFloatingForm::MouseMoveHandler(VWindow*, VMouseEventData* data) {
    if (!fClient)
        return false;
    MapToClient(*this, *fClient, *data);
    return fClient->DockMouseMoveHandler(fClient, data);
}

// Enter drops the window where it would land just now.
bool VDockFloatingForm::KeyDownEventHandler(VWindow*, VKeyPressEventData* data) {
    if (!fClient || !GetButtonDown())
        return false;
    if (data->key == VK_ESCAPE)
        return fClient->DockKeyDownEventHandler(fClient, data);
    if (data->key != VK_RETURN)
        return false;
    VPoint mouse = fMousePosition;
    MapWindowPoint(nullptr, this, mouse);
    VMouseEventData drop;
    drop.x = mouse.x;
    drop.y = mouse.y;
    drop.keyState = MK_LBUTTON;
    LeftButtonUpHandler(this, &drop);
    data->result = 0;
    return true;
}

bool VDockFloatingForm::NeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data) {
    return fClient && fClient->CallEventHandler(NeedToolTipTextEvent, source, data);
}

bool VDockFloatingForm::CloseEventHandler(VWindow*, VEventData* data) {
    return fClient && fClient->CallEventHandler(CloseEvent, fClient, data);
}

bool VDockFloatingForm::DockingChangeEventHandler(VWindow* source, VDockingChangeEventData* data) {
    VForm* form = fClient ? fClient->GetDockedParent() : nullptr;
    if (form)
        form->CallEventHandler(DockingChangeEvent, source, data);
    return form;
}
