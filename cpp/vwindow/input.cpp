// Mouse and keys.
#include "commctrl.h"
#include "vtooltip.h"
#include "vwindow/details.h"
#include "vwindow/dispatch.h"
#include "winuser.h"

// --- The mouse ---

static VEventID EventOfMouseMessage(UINT message) {
    switch (message) {
    case WM_MOUSEMOVE: return MouseMoveEvent;
    case WM_LBUTTONDOWN: return LeftButtonDownEvent;
    case WM_LBUTTONUP: return LeftButtonUpEvent;
    case WM_LBUTTONDBLCLK: return LeftButtonDoubleEvent;
    case WM_RBUTTONDOWN: return RightButtonDownEvent;
    case WM_RBUTTONUP: return RightButtonUpEvent;
    case WM_RBUTTONDBLCLK: return RightButtonDoubleEvent;
    case WM_MBUTTONDOWN: return MiddleButtonDownEvent;
    case WM_MBUTTONUP: return MiddleButtonUpEvent;
    case WM_MBUTTONDBLCLK: return MiddleButtonDoubleEvent;
    }
    return NullEvent;
}

bool VWindow::RelayToTooltip(const VMessage& message) {
    const VToolTip* toolTip = GetToolTip();
    if (!toolTip)
        return false;
    MSG relayed = {fHandle, message.message, message.wParam, message.lParam, 0, {0, 0}};
    ::SendMessage(toolTip->GetHandle(), TTM_RELAYEVENT, 0, reinterpret_cast<LPARAM>(&relayed));
    return true;
}

bool VWindow::LocalProcessButton(const VMessage& message, long& result) {
    const Guard self(*this);
    RelayToTooltip(message);
    return !self || OnMouseMessage(message) || !self || DefaultProcess(message, result);
}

bool VWindow::OnMouseMessage(const VMessage& message) {
    const VEventID event = EventOfMouseMessage(message.message);
    if (event == NullEvent)
        return false;
    const bool isBeingDocked = GetDockDragging() || GetDockDragStarting();
    if (message.message == WM_RBUTTONDOWN && isBeingDocked && IsDockedAtEdge()) {
        SetDockDragging(false);
        return false;
    }

    VMouseEventData data;
    data.window = fHandle;
    data.x = message.GetPoint().x;
    data.y = message.GetPoint().y;
    data.keyState = static_cast<int>(message.wParam);
    if (::GetKeyState(VK_MENU) < 0)
        data.keyState |= ~0x7F;

    const Guard self(*this);
    const bool isTaken = CallEventHandler(event, this, &data);
    if (message.message != WM_LBUTTONUP || !self || !GetDockedFrame() || !GetDockedParent())
        return isTaken;
    // The drag ends only after the default processing has seen the button go up.
    long ignored;
    if (!isTaken)
        DefaultProcess(message, ignored);
    if (self)
        SetDockDragging(false);
    return true;
}

bool VWindow::LocalProcessNCButton(const VMessage& message, long& result) {
    return DefaultProcess(message, result);
}

bool VWindow::LocalProcessNCHitTest(const VMessage& message, long& result) {
    const bool isProcessed = DefaultProcess(message, result);
    if (!(fWatchedEvents & kWatchesHitTest))
        return isProcessed;
    VHitTestEventData data;
    data.x = LOWORD(message.lParam);
    data.y = HIWORD(message.lParam);
    data.defaultCode = static_cast<int>(result);
    data.result = result;
    if (!CallEventHandler(HitTestEvent, this, &data))
        return isProcessed;
    result = data.result;
    return true;
}

bool VWindow::LocalProcessSetCursor(const VMessage& message, long& result) {
    VGetCursorEventData data;
    data.hitTestCode = static_cast<SHORT>(LOWORD(message.lParam));
    data.mouseEvent = EventOfMouseMessage(HIWORD(message.lParam));
    if (!FireEvent(this, GetCursorEvent, &data)) {
        if (!fDetails || !fDetails->cursor.GetValid())
            return DefaultProcess(message, result);
        ::SetCursor(fDetails->cursor.GetHandle());
    }
    result = true;
    return true;
}

bool VWindow::LocalProcessCaptureChanged(const VMessage& message, long& result) {
    if (GetDockDragging() || GetDockDragStarting())
        SetDockDragging(false);
    return DefaultProcess(message, result);
}

// --- Keys ---

template <class Record>
void FillKeyPressEventData(const VMessage& message, Record& data) {
    constexpr struct {
        int key;
        VShiftFlags flag;
    } kHeld[] = {{VK_SHIFT, kShiftDown},
                 {VK_CONTROL, kControlDown},
                 {VK_LBUTTON, kLeftButtonDown},
                 {VK_MBUTTON, kMiddleButtonDown},
                 {VK_RBUTTON, kRightButtonDown}};
    const long flags = message.lParam;
    data.shiftFlags = 0;
    if (flags & 1 << 29)
        data.shiftFlags |= kAltDown;
    for (const auto& held : kHeld)
        if (::GetKeyState(held.key) < 0)
            data.shiftFlags |= held.flag;
    data.repeatCount = flags & 0x7FFF;
    data.scanCode = flags >> 16 & 0x7F;
    data.previousDown = flags >> 30 & 1;
    data.down = !(flags >> 31 & 1);
}

template void FillKeyPressEventData(const VMessage&, VKeyPressEventData&);
template void FillKeyPressEventData(const VMessage&, VCharacterPressEventData&);

static bool FireKeyEvent(VWindow* window, VEventID event, const VMessage& message) {
    VKeyPressEventData data;
    FillKeyPressEventData(message, data);
    data.key = static_cast<unsigned int>(message.wParam);
    return FireEvent(window, event, &data);
}

bool VWindow::LocalProcessKeyDown(const VMessage& message, long& result) {
    return FireKeyEvent(this, KeyDownEvent, message) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessKeyUp(const VMessage& message, long& result) {
    return FireKeyEvent(this, KeyUpEvent, message) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessSysKeyDown(const VMessage& message, long& result) {
    return FireKeyEvent(this, SystemKeyDownEvent, message) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessChar(const VMessage& message, long& result) {
    VCharacterPressEventData data;
    FillKeyPressEventData(message, data);
    data.character = LOBYTE(message.wParam);
    return FireEvent(this, CharacterPressEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessSysDeadChar(const VMessage& message, long& result) {
    VSysDeadCharEventData data;
    data.character = LOWORD(message.wParam);
    data.keyData = message.lParam;
    return FireEvent(this, SysDeadCharEvent, &data) || DefaultProcess(message, result);
}
