// What becomes of the person's input that no window has taken.
#include <cstdlib>

#include "focus.h"
#include "user/messages/sending.h"
#include "user/windows/defaults.h"
#include "user/windows/frame.h"

namespace platform {
namespace {

Ref<Window> GetParentOf(const Window& window) {
    TreeLock lock;
    return window.IsChild() && window.parent && !window.parent->IsDesktop() ? window.parent
                                                                            : nullptr;
}

// The parent chooses first; then the window's class has the cursor for its contents.
LRESULT ShowCursorFor(Window& window, WPARAM source, LPARAM where) {
    const int part = static_cast<SHORT>(LOWORD(where));
    if (Ref<Window> parent = GetParentOf(window);
        parent && Send(*parent, WM_SETCURSOR, source, where))
        return TRUE;
    const char* name = IDC_ARROW;
    switch (part) {
    case HTLEFT:
    case HTRIGHT: name = IDC_SIZEWE; break;
    case HTTOP:
    case HTBOTTOM: name = IDC_SIZENS; break;
    case HTTOPLEFT:
    case HTBOTTOMRIGHT: name = IDC_SIZENWSE; break;
    case HTTOPRIGHT:
    case HTBOTTOMLEFT: name = IDC_SIZENESW; break;
    case HTCLIENT:
        if (window.type->cursor)
            ::SetCursor(window.type->cursor);
        return FALSE;
    default: break;
    }
    ::SetCursor(::LoadCursor(nullptr, name));
    return TRUE;
}

// What the wheel doesn't scroll in a window may scroll around it; otherwise it stands for the
// arrows of the window's bar.
LRESULT TurnWheel(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr int kStep = 120, kLines = 3;
    const bool isSideways = message == WM_MOUSEHWHEEL;
    if (window.style & (isSideways ? WS_HSCROLL : WS_VSCROLL) &&
        CanScroll(window, isSideways ? SB_HORZ : SB_VERT)) {
        const int steps = static_cast<SHORT>(HIWORD(wParam)) / kStep;
        const UINT scroll = isSideways ? WM_HSCROLL : WM_VSCROLL;
        const bool isBack = isSideways ? steps < 0 : steps > 0;
        for (int i = 0; i < std::abs(steps) * kLines; i++)
            Send(window, scroll, isBack ? SB_LINEUP : SB_LINEDOWN);
        if (steps)
            Send(window, scroll, SB_ENDSCROLL);
        return 0;
    }
    Ref<Window> parent = GetParentOf(window);
    return parent ? Send(*parent, message, wParam, lParam) : 0;
}

void AskForHelp(Window& window) {
    HELPINFO help{};
    help.cbSize = sizeof help;
    help.iContextType = HELPINFO_WINDOW;
    help.iCtrlId = window.IsChild() ? static_cast<int>(window.id) : 0;
    help.hItemHandle = window.handle;
    help.dwContextId = window.helpId;
    GetCursorPos(&help.MousePos);
    Send(window, WM_HELP, 0, &help);
}

Answer PressKey(Window& window, UINT message, WPARAM key) {
    const bool isShifted = GetKeyState(VK_SHIFT) < 0;
    if (key == VK_F1 && !isShifted)
        return AskForHelp(window), 0;
    if ((key == VK_F10 && isShifted) || key == VK_APPS)
        return Send(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window.handle),
                    MAKELONG(-1, -1)),
               0;
    // Forms have no dialog that leads on from a control or page that can't be used any more.
    if (const HWND abandoned = CurrentQueue().GetInput()->abandoned;
        abandoned && message == WM_KEYDOWN && key == VK_TAB && GetKeyState(VK_CONTROL) >= 0) {
        if (const HWND next = GetNextDlgTabItem(window.handle, abandoned, isShifted);
            next != abandoned)
            ::SetFocus(next);
        return 0;
    }
    if (message == WM_SYSKEYDOWN && key == VK_F4 && GetKeyState(VK_MENU) < 0) {
        const Ref<Window> root = GetRoot(window);
        return root && Post(*root, WM_SYSCOMMAND, SC_CLOSE), 0;
    }
    return {};
}

}  // namespace

Answer AnswerForInput(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    Ref<Window> parent;
    switch (message) {
    case WM_SETCURSOR: return ShowCursorFor(window, wParam, lParam);
    case WM_MOUSEACTIVATE:
        parent = GetParentOf(window);
        return parent ? Send(*parent, message, wParam, lParam) : MA_ACTIVATE;
    case WM_ACTIVATE:
        if (LOWORD(wParam) != WA_INACTIVE && !HIWORD(wParam) &&
            !CurrentQueue().GetInput()->abandoned)
            ::SetFocus(window.handle);
        return 0;
    case WM_CANCELMODE:
        if (GetCapture() == window.handle)
            ReleaseCapture();
        return 0;
    case WM_MOUSEWHEEL:
    case WM_MOUSEHWHEEL: return TurnWheel(window, message, wParam, lParam);
    case WM_RBUTTONUP: {
        POINT place = PlaceFrom(lParam);
        ClientToScreen(window.handle, &place);
        return Send(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window.handle),
                    MAKELONG(place.x, place.y)),
               0;
    }
    case WM_CONTEXTMENU:
    case WM_HELP:
        parent = GetParentOf(window);
        return parent ? Send(*parent, message, wParam, lParam) : 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: return PressKey(window, message, wParam);
    default: return {};
    }
}

}  // namespace platform
