/*
 * Handles a scroll bar that is a window of its own. The class keeps no position or range: the SBM_
 * messages become calls of the scroll functions with SB_CTL, and drawing and mouse presses are
 * handed to shared routines together with the window's object. Keys take another path, as they
 * only send scroll messages to the parent, and the bar doesn't move until somebody sets its
 * position.
 */
#include "user/windows/frame.h"

#include "controls/control.h"

namespace platform {
namespace {

class ScrollBar : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    // The parent may close the form when it is asked for the colours.
    void Draw(HDC dc, const RECT&) override {
        if (const Ref<Window> found = FindWindowOf(window))
            DrawScrollBarControl(dc, *found);
    }
    UINT GetColorMessage() const override { return WM_CTLCOLORSCROLLBAR; }
    void PressKey(WPARAM key) const;
};

// Sends the parent the scroll code that belongs to a key; other keys match no pair and send
// nothing.
void ScrollBar::PressKey(WPARAM key) const {
    constexpr std::pair<int, int> kKeys[] = {
        {VK_LEFT, SB_LINEUP},   {VK_UP, SB_LINEUP},    {VK_RIGHT, SB_LINEDOWN},
        {VK_DOWN, SB_LINEDOWN}, {VK_PRIOR, SB_PAGEUP}, {VK_NEXT, SB_PAGEDOWN},
        {VK_HOME, SB_TOP},      {VK_END, SB_BOTTOM},
    };
    // Only the style chooses the message, so the left arrow on a vertical bar still scrolls a line
    // up.
    const UINT message = GetStyle() & SBS_VERT ? WM_VSCROLL : WM_HSCROLL;
    for (auto [each, code] : kKeys)
        if (each == static_cast<int>(key)) {
            SendMessage(GetParent(window), message, code, reinterpret_cast<LPARAM>(window));
            // Each key message ends its own scroll, so a key held down gives one such pair for
            // each repeat.
            SendMessage(GetParent(window), message, SB_ENDSCROLL, reinterpret_cast<LPARAM>(window));
        }
}

LRESULT ScrollBar::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    // Without this answer a dialog would take the arrow keys to move the focus.
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: {
        POINT place = PlaceFrom(lParam);
        // Mouse messages carry client coordinates, but PressScrollBar is given those of the
        // screen.
        ClientToScreen(window, &place);
        if (GetStyle() & WS_TABSTOP)
            SetFocus(window);
        // The control that loses the focus may close the form.
        if (const Ref<Window> found = FindWindowOf(window))
            PressScrollBar(*found, SB_CTL, MAKELONG(place.x, place.y));
        return 0;
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS: Redraw(); return 0;
    case WM_KEYDOWN: return PressKey(wParam), 0;
    case SBM_SETPOS: return SetScrollPos(window, SB_CTL, static_cast<int>(wParam), lParam != 0);
    case SBM_GETPOS: return GetScrollPos(window, SB_CTL);
    case SBM_SETRANGE:
    case SBM_SETRANGEREDRAW: {
        const int before = GetScrollPos(window, SB_CTL);
        SetScrollRange(window, SB_CTL, static_cast<int>(wParam), static_cast<int>(lParam),
                       message == SBM_SETRANGEREDRAW);
        // The old position is returned only if the new range has moved it: at 80, a range of 0 to
        // 50 moves it to 50 and returns 80, while 0 to 90 leaves it and returns 0.
        return GetScrollPos(window, SB_CTL) != before ? before : 0;
    }
    case SBM_GETRANGE:
        GetScrollRange(window, SB_CTL, reinterpret_cast<int*>(wParam),
                       reinterpret_cast<int*>(lParam));
        return 0;
    case SBM_ENABLE_ARROWS: return EnableScrollBar(window, SB_CTL, static_cast<UINT>(wParam));
    case SBM_SETSCROLLINFO:
        return SetScrollInfo(window, SB_CTL, reinterpret_cast<const SCROLLINFO*>(lParam),
                             wParam != 0);
    case SBM_GETSCROLLINFO:
        return GetScrollInfo(window, SB_CTL, reinterpret_cast<SCROLLINFO*>(lParam));
    // What the library passes on after it has moved the bar itself.
    case WM_HSCROLL:
    case WM_VSCROLL: return 0;
    default: return Control::Handle(message, wParam, lParam);
    }
}

}  // namespace

void RegisterScrollBar() {
    RegisterControl("SCROLLBAR", HandleControl<ScrollBar>);
}

}  // namespace platform
