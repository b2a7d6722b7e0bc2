/*
 * Gives the default treatment of texts, icons, size limits and closing, and holds DefWindowProc,
 * which passes a message along a chain of such handlers. An empty Answer means that the message
 * isn't the handler's own, while an Answer holding 0 is a result and ends the search. The text is
 * changed under TreeLock, which is released before the frame is redrawn.
 */
#include "defaults.h"

#include <cstring>

#include "frame.h"
#include "geometry.h"
#include "kernel/text.h"
#include "toplevel.h"
#include "user/input/focus.h"
#include "user/messages/sending.h"

namespace platform {
namespace {

LRESULT SetText(Window& window, const char* text) {
    {
        // A null text becomes an empty one. The lock ends with this block, before the calls that
        // redraw.
        TreeLock lock;
        window.text = text ? text : "";
    }
    if (window.top)
        window.top->Follow();
    if ((window.style & WS_CAPTION) == WS_CAPTION)
        RedrawFrame(window);
    return TRUE;
}

LRESULT GetText(const Window& window, char* buffer, size_t size) {
    TreeLock lock;
    return static_cast<LRESULT>(CopyWhatFits(window.text, buffer, size));
}

Answer AnswerForText(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_NCCREATE:
        // Pictures of templates are named by numbers, which are no text.
        if (auto* text = reinterpret_cast<const CREATESTRUCT*>(lParam)->lpszName;
            reinterpret_cast<uintptr_t>(text) >= 0x10000) {
            TreeLock lock;
            window.text = text;
        }
        // FALSE would make the creation fail.
        return TRUE;
    case WM_SETTEXT: return SetText(window, reinterpret_cast<const char*>(lParam));
    case WM_GETTEXT: return GetText(window, reinterpret_cast<char*>(lParam), wParam);
    case WM_GETTEXTLENGTH: return static_cast<LRESULT>(window.text.size());
    default: return {};
    }
}

// Icons and shortcuts that a program gives a window.
Answer AnswerForSettings(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    // Chosen before the message is looked at; just WM_SETICON and WM_GETICON use it. A wParam
    // other than ICON_SMALL means the big icon.
    HICON& icon = wParam == ICON_SMALL ? window.smallIcon : window.icon;
    switch (message) {
    case WM_SETICON: {
        // The earlier icon goes back to the sender and isn't destroyed here.
        const HICON before = std::exchange(icon, reinterpret_cast<HICON>(lParam));
        if (window.top)
            window.top->Follow();
        RedrawFrame(window);
        return reinterpret_cast<LRESULT>(before);
    }
    case WM_GETICON: return reinterpret_cast<LRESULT>(icon);
    case WM_SETHOTKEY: return window.hotKey = static_cast<DWORD>(wParam), 1;
    case WM_GETHOTKEY: return window.hotKey;
    case WM_QUERYOPEN:
    case WM_QUERYENDSESSION: return TRUE;
    default: return {};
    }
}

void ApplyLimits(Window& window, WINDOWPOS& position) {
    const DWORD style = window.style;
    const bool hasLimits = style & WS_THICKFRAME || !(style & (WS_POPUP | WS_CHILD));
    if (position.flags & SWP_NOSIZE || !hasLimits || style & WS_MINIMIZE)
        return;
    const MINMAXINFO limits = AskForLimits(window);
    // The upper limit is applied last and wins if the two conflict. With limits of 100 and 800, a
    // width of 50 becomes 100 and one of 900 becomes 800.
    position.cx = std::min(std::max(position.cx, limits.ptMinTrackSize.x), limits.ptMaxTrackSize.x);
    position.cy = std::min(std::max(position.cy, limits.ptMinTrackSize.y), limits.ptMaxTrackSize.y);
}

// The lock is held just while the rectangle is read, not while the window procedure runs. A
// program that keeps WM_WINDOWPOSCHANGED from DefWindowProc gets no WM_MOVE or WM_SIZE from here.
void TellPlaceAndSize(Window& window, const WINDOWPOS& position) {
    const auto getClient = [&] {
        TreeLock lock;
        return FromScreen(window, window.client);
    };
    if (!(position.flags & SWP_NOCLIENTMOVE)) {
        const RECT client = getClient();
        Send(window, WM_MOVE, 0, MAKELONG(client.left, client.top));
    }
    if (!(position.flags & SWP_NOCLIENTSIZE)) {
        const RECT client = getClient();  // which the move may have changed
        // Minimised is tested first, so a window with both styles reports SIZE_MINIMIZED and a
        // size of 0.
        const WPARAM kind = window.style & WS_MINIMIZE   ? SIZE_MINIMIZED
                            : window.style & WS_MAXIMIZE ? SIZE_MAXIMIZED
                                                         : SIZE_RESTORED;
        Send(window, WM_SIZE, kind,
             kind == SIZE_MINIMIZED
                 ? 0
                 : MAKELONG(client.right - client.left, client.bottom - client.top));
    }
}

}  // namespace

Answer AnswerForGeometry(Window& window, UINT message, WPARAM, LPARAM lParam) {
    switch (message) {
    // The limits are written into the sender's WINDOWPOS, and the comma makes 0 the answer.
    case WM_WINDOWPOSCHANGING: return ApplyLimits(window, *reinterpret_cast<WINDOWPOS*>(lParam)), 0;
    case WM_WINDOWPOSCHANGED:
        return TellPlaceAndSize(window, *reinterpret_cast<const WINDOWPOS*>(lParam)), 0;
    case WM_CLOSE: return DestroyWindow(window.handle), 0;
    default: return {};
    }
}

}  // namespace platform

using namespace platform;

LRESULT DefWindowProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window || window->IsDesktop())
        return 0;
    for (auto* answerFor : {AnswerForMenus, AnswerForInput, AnswerForPainting, AnswerForGeometry,
                            AnswerForFrame, AnswerForScrolling, AnswerForText, AnswerForSettings})
        if (Answer answer = answerFor(*window, message, wParam, lParam))
            return *answer;
    return 0;
}
