#include "aiming.h"

#include <cstdlib>
#include <cstring>

#include "focus.h"
#include "user/messages/sending.h"
#include "user/windows/frame.h"
#include "user/windows/geometry.h"
#include "user/windows/mdi.h"

namespace platform {
namespace {

// The innermost visible and enabled window at a place. Where a window lets the pointer through, the
// search goes on beneath it.
Aim Search(Window& window, POINT position) {
    for (HWND handle : GetChildren(window)) {
        Ref<Window> child = FindWindowOf(handle);
        bool isHit = false;
        if (child) {
            TreeLock lock;
            isHit = child->style & WS_VISIBLE && !(child->style & WS_DISABLED) &&
                    PtInRect(&child->frame, position) && PtInRect(&window.client, position);
        }
        if (isHit)
            if (Aim aim = Search(*child, position); aim.window)
                return aim;
    }
    if (!window.IsOwn())
        return {&window, HTCLIENT};
    const LRESULT part = Send(window, WM_NCHITTEST, 0, MAKELONG(position.x, position.y));
    return part == HTTRANSPARENT ? Aim() : Aim{&window, part};
}

bool IsPress(UINT message) {
    return message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN || message == WM_MBUTTONDOWN;
}

// The second press in the same place, soon after the first one.
bool IsDoubleClick(InputState& input, const MSG& message) {
    InputState::Click& last = input.lastClick;
    const bool isSecond =
        last.message == message.message && last.window == message.hwnd &&
        message.time - last.time <= GetDoubleClickTime() &&
        std::abs(last.place.x - message.pt.x) <= GetSystemMetrics(SM_CXDOUBLECLK) / 2 &&
        std::abs(last.place.y - message.pt.y) <= GetSystemMetrics(SM_CYDOUBLECLK) / 2;
    last = isSecond ? InputState::Click()
                    : InputState::Click{message.message, message.hwnd, message.time, message.pt};
    return isSecond;
}

// Notes what the pointer is over. Buttons of captions show it, and a window that has asked for that
// hears that the pointer has left.
void PointAt(InputState& input, HWND window, LRESULT part) {
    const InputState::Pointed before = input.pointed;
    if (before.window == window && before.part == part)
        return;
    const bool staysInside = before.window == window && part == HTCLIENT;
    input.pointed = {window, part, before.wantsLeave && staysInside};
    auto isButton = [](LRESULT each) {
        return each == HTMINBUTTON || each == HTMAXBUTTON || each == HTCLOSE;
    };
    Ref<Window> left = before.window ? FindWindowOf(before.window) : nullptr;
    if (left && before.wantsLeave && !staysInside)
        Post(*left, WM_MOUSELEAVE);
    if (left && isButton(before.part))
        RedrawFrame(*left);
    if (Ref<Window> entered = isButton(part) ? FindWindowOf(window) : nullptr)
        RedrawFrame(*entered);
}

// Whether a key writes or edits a text, and is no command. Control and Alt together type the third
// letters of some keyboards. Buttons have no text: after "Apply" Enter chooses "OK", once it is
// pressed anew, and after "Delete" Ctrl+Z brings back what is gone, unless their whole page waits.
bool IsForText(const MSG& message, HWND place) {
    const int key = static_cast<int>(message.wParam);
    const bool isTyped = message.message == WM_KEYDOWN || message.message == WM_KEYUP;
    if (!isTyped || key == VK_TAB || key == VK_ESCAPE)
        return false;
    const bool isButton = SendMessage(place, WM_GETDLGCODE, 0, 0) & DLGC_BUTTON &&
                          FindKeyListener(place) == GetParent(place);
    if (GetKeyState(VK_CONTROL) < 0 && GetKeyState(VK_MENU) >= 0)
        return key <= VK_DELETE || (!isButton && std::strchr("ACVXYZ", key));
    const bool isHeld = message.lParam & 1 << 30;
    return (key < VK_F1 || key > VK_F24) && !(isButton && key == VK_RETURN && !isHeld);
}

}  // namespace

Aim FindAim(HWND root, POINT position) {
    // While a button is held the display goes on naming the window in which it was pressed.
    Ref<Window> named = root ? FindWindowOf(root) : nullptr;
    if (named && PtInRect(&named->frame, position))
        return named->style & WS_DISABLED ? Aim() : Search(*named, position);
    for (HWND handle : GetChildren(GetDesktop())) {
        Ref<Window> window = FindWindowOf(handle);
        bool isHit = false;
        if (window) {
            TreeLock lock;
            isHit = window->style & WS_VISIBLE && !(window->extendedStyle & WS_EX_TRANSPARENT) &&
                    PtInRect(&window->frame, position);
        }
        if (!isHit)
            continue;
        if (window->style & WS_DISABLED)
            return {};
        if (Aim aim = Search(*window, position); aim.window)
            return aim;
    }
    return {};
}

LRESULT AimMessage(InputState& input, HWND root, MSG& message) {
    const bool isKey = message.message >= WM_KEYFIRST && message.message <= WM_KEYLAST;
    if (isKey) {
        message.hwnd = input.focus;
        // Who types on while a control can't be used writes into no other one and presses nothing.
        // It keeps the focus while its whole dialog is disabled.
        const Ref<Window> focused = message.hwnd ? FindWindowOf(message.hwnd) : nullptr;
        const HWND place =
            focused && !CanTakeFocus(*focused) ? message.hwnd : input.abandoned.load();
        if (IsInActive(input, place)) {
            message.hwnd = IsForText(message, place) ? nullptr : FindKeyListener(place);
            return HTCLIENT;
        }
        if (!message.hwnd) {
            // Without the focus an active window only hears of what may be a shortcut.
            message.hwnd = input.active;
            if (message.hwnd && (message.message == WM_KEYDOWN || message.message == WM_KEYUP))
                message.message += WM_SYSKEYDOWN - WM_KEYDOWN;
        }
        return HTCLIENT;
    }

    LRESULT part = HTCLIENT;
    if (const HWND capture = input.capture) {
        message.hwnd = capture;
    } else {
        const Aim aim = FindAim(root, message.pt);
        if (!aim.window)
            return HTNOWHERE;
        message.hwnd = aim.window->handle;
        part = aim.part;
    }
    const bool isWheel = message.message == WM_MOUSEWHEEL || message.message == WM_MOUSEHWHEEL;
    if (isWheel)
        return part;
    if (part == HTCLIENT) {
        POINT place = message.pt;
        ScreenToClient(message.hwnd, &place);
        message.lParam = MAKELONG(place.x, place.y);
    } else {
        message.message += WM_NCMOUSEMOVE - WM_MOUSEMOVE;
        message.wParam = part;
    }
    return part;
}

bool PrepareForPointer(InputState& input, MSG& message, LRESULT part) {
    PointAt(input, message.hwnd, part);
    if (!message.hwnd)
        return true;
    Ref<Window> window = FindWindowOf(message.hwnd);
    if (!window)
        return false;
    const bool isInFrame = message.message < WM_MOUSEFIRST;
    const UINT kind = isInFrame ? message.message + WM_MOUSEMOVE - WM_NCMOUSEMOVE : message.message;
    if (IsPress(kind) && IsDoubleClick(input, message) &&
        (isInFrame || window->type->style & CS_DBLCLKS))
        message.message += WM_LBUTTONDBLCLK - WM_LBUTTONDOWN;
    if (input.capture)
        return true;

    const HWND focus = input.focus;
    const Ref<Window> root = GetRoot(*window);
    if (IsPress(kind) && root && input.active == root->handle)
        Raise(*root, false);  // as desktops do, though others may want to stay on top
    if (IsPress(kind) && root && input.active != root->handle) {
        const LRESULT answer = Send(*window, WM_MOUSEACTIVATE,
                                    reinterpret_cast<WPARAM>(root->handle), MAKELONG(part, kind));
        if (answer != MA_NOACTIVATE && answer != MA_NOACTIVATEANDEAT)
            Activate(*root, Cause::Click);
        if (answer == MA_ACTIVATEANDEAT || answer == MA_NOACTIVATEANDEAT)
            return false;
    }
    if (IsPress(kind)) {
        ActivateDocumentAround(*window);
        // Who loses the focus may show a message, which the person has answered by now. He goes on
        // where he has pressed the button, unless he was led back.
        if (!IsStillHeld(kind)) {
            if (!isInFrame && input.focus != focus) {
                Send(*window, message.message, message.wParam, message.lParam);
                if (input.capture == window->handle)
                    ReleaseCapture();
            }
            return false;
        }
    }
    Send(*window, WM_SETCURSOR, reinterpret_cast<WPARAM>(message.hwnd), MAKELONG(part, kind));
    return true;
}

bool IsStillHeld(UINT press) {
    switch (press) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: return GetKeyState(VK_LBUTTON) < 0;
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: return GetKeyState(VK_RBUTTON) < 0;
    case WM_MBUTTONDOWN:
    case WM_MBUTTONDBLCLK: return GetKeyState(VK_MBUTTON) < 0;
    default: return false;
    }
}

void LeaveWithPointer(const Window& window) {
    InputState& input = *CurrentQueue().GetInput();
    const HWND pointed = input.pointed.window;
    if (const Ref<Window> found = pointed ? FindWindowOf(pointed) : nullptr;
        found && (found.Get() == &window || IsInside(*found, window)))
        PointAt(input, nullptr, HTNOWHERE);
}

}  // namespace platform

using namespace platform;

HWND WindowFromPoint(POINT position) {
    const Aim aim = FindAim(nullptr, position);
    return aim.window ? aim.window->handle : nullptr;
}

BOOL TrackMouseEvent(TRACKMOUSEEVENT* event) {
    if (!(event->dwFlags & TME_LEAVE) || !FindWindowOf(event->hwndTrack))
        return FALSE;
    InputState::Pointed& pointed = CurrentQueue().GetInput()->pointed;
    if (pointed.window == event->hwndTrack)
        pointed.wantsLeave = true;
    else
        PostMessage(event->hwndTrack, WM_MOUSELEAVE, 0, 0);
    return TRUE;
}
