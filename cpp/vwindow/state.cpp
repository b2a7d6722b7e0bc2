// The life of a window: being created and destroyed, shown, moved, sized, activated.
#include "vtooltip.h"
#include "vwindow/details.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winuser.h"

bool VWindow::LocalProcessCreate(const VMessage& message, long& result) {
    VCreateEventData data;
    return FireEvent(this, CreateEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessDestroy(const VMessage& message, long& result) {
    const Guard self(*this);
    SetAcceptDropFile(false);
    const bool isTaken = !self || FireEvent(this, DestroyEvent) || DefaultProcess(message, result);
    if (self)
        fCreatingThread = 0;
    return isTaken;
}

bool VWindow::LocalProcessShowWindow(const VMessage& message, long& result) {
    return FireEvent(this, message.wParam ? ShowEvent : HideEvent) ||
           DefaultProcess(message, result);
}

// --- Place and size ---

bool VWindow::LocalProcessMove(const VMessage& message, long& result) {
    VMoveEventData data;
    data.point = message.GetPoint();
    if (!IsMinimized(fHandle))  // then it is nowhere
        fLastRectangle = GetRectangle();
    return FireEvent(this, MoveEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessSize(const VMessage& message, long& result) {
    VResizeEventData data;
    data.newRectangle = {0, 0, LOWORD(message.lParam), HIWORD(message.lParam)};
    data.oldRectangle = fLastClientRectangle;
    data.minimized = message.wParam == SIZE_MINIMIZED;
    data.maximized = message.wParam == SIZE_MAXIMIZED;
    if (!IsMinimized(fHandle))  // then it is nowhere
        fLastRectangle = GetRectangle();
    fLastClientRectangle = GetClientRectangle();
    if (VToolTip* toolTip = GetToolTip(); toolTip && fDetails->toolTipFits)
        toolTip->SetRectangle(0, fLastClientRectangle);

    const Guard self(*this);
    if (data.minimized)
        CallEventHandler(MinimizeEvent, this, &data);
    else if (data.maximized)
        CallEventHandler(MaximizeEvent, this, &data);
    return !self || FireEvent(this, ResizeEvent, &data) || DefaultProcess(message, result);
}

static bool StaysOnTop(HWND window) {
    const VWindow* object = VGetWindow(window);
    return object && object->GetAlwaysOnTop() && object->IsVisible();
}

// The lowest of the windows above another one that stay on top; null when there is none.
static HWND FindWindowOnTop(HWND window) {
    do
        window = ::GetWindow(window, GW_HWNDPREV);
    while (window && !StaysOnTop(window));
    return window;
}

// Keeps windows that stay on top above all others; whether the place among the siblings was
// changed.
static bool KeepOrder(HWND window, WINDOWPOS& position) {
    const HWND behind = position.hwndInsertAfter;
    if (position.flags & SWP_NOZORDER || behind == HWND_TOPMOST || behind == HWND_NOTOPMOST ||
        behind == HWND_BOTTOM)
        return false;
    const bool staysOnTop = StaysOnTop(window);
    if (behind != HWND_TOP && staysOnTop) {
        if (!VGetWindow(behind) || StaysOnTop(behind))
            return false;
        position.hwndInsertAfter = HWND_TOP;
        return true;
    }
    const HWND onTop = staysOnTop ? nullptr : FindWindowOnTop(window);
    if (!onTop)
        return false;
    if (behind != HWND_TOP) {
        position.flags |= SWP_NOZORDER;
        return false;
    }
    position.hwndInsertAfter = onTop;
    return true;
}

bool VWindow::LocalProcessWindowPosChanging(const VMessage& message, long& result) {
    auto& position = *reinterpret_cast<WINDOWPOS*>(message.lParam);
    const bool isMoving = !(position.flags & SWP_NOMOVE);
    bool isChanged = KeepOrder(fHandle, position);
    const Guard self(*this);
    if (!(position.flags & SWP_NOSIZE)) {
        VResizeEventData data;
        data.newRectangle = {isMoving ? position.x : 0, isMoving ? position.y : 0, position.cx,
                             position.cy};
        data.oldRectangle = fLastRectangle;
        if (CallEventHandler(SizeChangingEvent, this, &data)) {
            if (isMoving) {
                position.x = data.newRectangle.x;
                position.y = data.newRectangle.y;
            }
            position.cx = data.newRectangle.width;
            position.cy = data.newRectangle.height;
            isChanged = true;
        }
    }
    if (isMoving && self) {
        VMoveEventData data;
        data.point = {position.x, position.y};
        if (CallEventHandler(PositionChangingEvent, this, &data)) {
            position.x = data.point.x;
            position.y = data.point.y;
            return true;
        }
    }
    return isChanged || !self || DefaultProcess(message, result);
}

bool VWindow::LocalProcessWindowPosChanged(const VMessage& message, long& result) {
    const auto& position = *reinterpret_cast<const WINDOWPOS*>(message.lParam);
    constexpr UINT kNeither = SWP_NOMOVE | SWP_NOSIZE;
    if ((position.flags & kNeither) == kNeither)
        return DefaultProcess(message, result);
    VResizeEventData data;
    data.newRectangle = {position.x, position.y, position.cx, position.cy};
    data.oldRectangle = fLastClientRectangle;
    return FireEvent(this, PositionChangedEvent, &data) || DefaultProcess(message, result);
}

// --- Activation and focus ---

bool VWindow::LocalProcessActivate(const VMessage& message, long& result) {
    VActivateEventData data;
    data.otherHandle = reinterpret_cast<HWND>(message.lParam);
    data.otherWindow = FindWindow(data.otherHandle);
    data.clicked = LOWORD(message.wParam) == WA_CLICKACTIVE;
    const Guard self(*this);
    const bool isActive = LOWORD(message.wParam) != WA_INACTIVE;
    CallEventHandler(isActive ? ActivateEvent : DeactivateEvent, this, &data);
    return !self || DefaultProcess(message, result);
}

bool VWindow::LocalProcessFocus(const VMessage& message, long& result) {
    VFocusEventData data;
    data.otherHandle = reinterpret_cast<HWND>(message.wParam);
    data.otherWindow = FindWindow(data.otherHandle);
    return FireEvent(this, message.message == WM_SETFOCUS ? GotFocusEvent : LostFocusEvent,
                     &data) ||
           DefaultProcess(message, result);
}

bool VWindow::LocalProcessEnterIdle(const VMessage& message, long& result) {
    VEnterIdleEventData data;
    data.dialog = message.wParam == MSGF_DIALOGBOX;
    data.handle = reinterpret_cast<HWND>(message.lParam);
    data.window = FindWindow(data.handle);
    return FireEvent(this, EnterIdleEvent, &data) || DefaultProcess(message, result);
}

unsigned long VWindow::GetDialogCode(unsigned int key, long message) {
    VMessage asked(WM_GETDLGCODE, key, message);
    asked.window = fHandle;
    long result = 0;
    DefaultProcess(asked, result);
    return result;
}

bool VWindow::LocalProcessGetDialogCode(const VMessage& message, long& result) {
    result = GetDialogCode(static_cast<unsigned int>(message.wParam), message.lParam);
    return true;
}

// --- The end of the user's session ---

bool VWindow::LocalProcessQueryEndSession(const VMessage& message, long& result) {
    VQueryEndSessionEventData data;
    data.reason = message.wParam;
    data.loggingOff = message.lParam;
    if (!FireEvent(this, QueryEndSessionEvent, &data))
        return DefaultProcess(message, result);
    result = data.result;
    return true;
}

bool VWindow::LocalProcessEndSession(const VMessage& message, long& result) {
    VEndSessionEventData data;
    data.ending = message.wParam;
    data.loggingOff = message.lParam;
    CallEventHandler(EndSessionEvent, this, &data);
    result = data.result;
    return true;
}
