#include "user/windows/frame.h"

#include <algorithm>

#include "defaults.h"
#include "user/messages/modalloop.h"
#include "user/messages/sending.h"
#include "user/painting/look.h"

namespace platform {
namespace {

struct Bar {
    int least = 0, greatest = 100;
    UINT page = 0;
    int position = 0;
    int tracked = 0;
    UINT disabled = ESB_ENABLE_BOTH;
    int pressed = 0;  // the part that is held, with HT numbers of its own; see Part

    // The last position, at which the end of the range shows.
    int GetEnd() const {
        return std::max<int64_t>(least,
                                 int64_t{greatest} - std::max<int64_t>(int64_t{page} - 1, 0));
    }
    bool CanScroll() const { return GetEnd() > least; }
};

struct Bars : WindowPart {
    Bar list[3];  // by SB_HORZ, SB_VERT and SB_CTL
};

Bar& GetBar(Window& window, int bar) {
    if (!window.scrollBars) {
        auto bars = std::make_unique<Bars>();
        bars->list[SB_CTL].greatest = 0;
        window.scrollBars = std::move(bars);
    }
    return static_cast<Bars&>(*window.scrollBars).list[std::clamp(bar, 0, SB_CTL)];
}

enum Part { kNone, kBack, kPageBack, kThumb, kPageForward, kForward };

// Where the parts of a bar lie, along its length and on the screen.
struct View {
    View(const RECT& area, bool isUpright, const Bar& bar) : area(area), isUpright(isUpright) {
        start = isUpright ? area.top : area.left;
        end = isUpright ? area.bottom : area.right;
        const int arrow = std::min<int>(GetSystemMetrics(SM_CYVSCROLL), (end - start) / 2);
        trackStart = start + arrow;
        trackEnd = end - arrow;
        const int length = trackEnd - trackStart;
        const int64_t range = int64_t{bar.greatest} - bar.least + 1;
        constexpr int kShortest = 16;
        thumbLength =
            bar.page ? static_cast<int>(length * int64_t{bar.page} / std::max<int64_t>(range, 1))
                     : kShortest;
        thumbLength = std::max(thumbLength, kShortest);
        if (!bar.CanScroll() || bar.disabled == ESB_DISABLE_BOTH || thumbLength > length)
            thumbLength = 0;
        const int position = bar.pressed == kThumb ? bar.tracked : bar.position;
        if (thumbLength)
            thumbStart = trackStart +
                         static_cast<int>((length - thumbLength) * (int64_t{position} - bar.least) /
                                          (int64_t{bar.GetEnd()} - bar.least));
    }

    RECT Between(int from, int to) const {
        return isUpright ? RECT{area.left, from, area.right, to}
                         : RECT{from, area.top, to, area.bottom};
    }
    int Along(POINT place) const { return isUpright ? place.y : place.x; }

    Part FindPart(POINT place) const {
        if (!PtInRect(&area, place))
            return kNone;
        const int at = Along(place);
        return at < trackStart                 ? kBack
               : at >= trackEnd                ? kForward
               : !thumbLength                  ? kNone
               : at < thumbStart               ? kPageBack
               : at < thumbStart + thumbLength ? kThumb
                                               : kPageForward;
    }

    int PositionFor(int thumb, const Bar& bar) const {
        const int room = trackEnd - trackStart - thumbLength;
        const int at = std::clamp(thumb - trackStart, 0, std::max(room, 0));
        const int64_t range = int64_t{bar.GetEnd()} - bar.least;
        return static_cast<int>(bar.least + (room > 0 ? (at * range + room / 2) / room : 0));
    }

    RECT area;
    bool isUpright;
    int start, end, trackStart, trackEnd, thumbStart = 0, thumbLength;
};

void Draw(HDC dc, const View& view, const Bar& bar, bool isEnabled, look::State state = 0) {
    const COLORREF face = GetSysColor(COLOR_SCROLLBAR);
    look::Fill(dc, view.area, face);
    auto drawArrow = [&](int from, int to, look::Mark mark, Part part, UINT disabledBy) {
        const RECT area = view.Between(from, to);
        const bool isPressed = bar.pressed == part;
        if (isPressed)
            look::Fill(dc, area, look::kPressedFace);
        const bool isOff = !isEnabled || bar.disabled & disabledBy || !bar.CanScroll();
        look::DrawMark(dc, area, mark, isOff ? look::kThumb : look::kSecondaryText,
                       isPressed ? look::kPressedFace : face);
    };
    drawArrow(view.start, view.trackStart, view.isUpright ? look::Mark::Up : look::Mark::Left,
              kBack, ESB_DISABLE_LTUP);
    drawArrow(view.trackEnd, view.end, view.isUpright ? look::Mark::Down : look::Mark::Right,
              kForward, ESB_DISABLE_RTDN);
    if (view.thumbLength && isEnabled)
        look::DrawThumb(dc, view.Between(view.thumbStart, view.thumbStart + view.thumbLength),
                        view.isUpright, state | (bar.pressed == kThumb ? look::kPressed : 0));
}

RECT GetArea(Window& window, int bar) {
    if (bar == SB_CTL) {
        TreeLock lock;
        return window.client;
    }
    const FrameLayout layout = LayOutFrame(window);
    return bar == SB_VERT ? layout.vertical : layout.horizontal;
}

bool IsUpright(const Window& window, int bar) {
    return bar == SB_VERT || (bar == SB_CTL && window.style & SBS_VERT);
}

View LookAt(Window& window, int bar) {
    return {GetArea(window, bar), IsUpright(window, bar), GetBar(window, bar)};
}

void Redraw(Window& window, int bar) {
    if (bar == SB_CTL)
        InvalidateRect(window.handle, nullptr, false);
    else
        RedrawFrame(window);
}

// Tells the window, or that around a bar of its own. The position has 16 bits here; GetScrollInfo
// has all of it.
void Tell(Window& window, int bar, int code, int position = 0) {
    const UINT message = IsUpright(window, bar) ? WM_VSCROLL : WM_HSCROLL;
    const WPARAM what = static_cast<DWORD>(MAKELONG(code, position));
    if (bar != SB_CTL) {
        Send(window, message, what);
        return;
    }
    if (Ref<Window> parent = FindWindowOf(GetParent(window.handle)))
        Send(*parent, message, what, reinterpret_cast<LPARAM>(window.handle));
}

// Shows or hides a bar of the frame, as its range wants.
void Adapt(Window& window, int bar, bool staysVisible) {
    if (bar == SB_CTL)
        return;
    const DWORD flag = bar == SB_VERT ? WS_VSCROLL : WS_HSCROLL;
    const Bar& state = GetBar(window, bar);
    const bool isWanted = staysVisible || state.CanScroll();
    if (isWanted != static_cast<bool>(window.style & flag))
        ShowScrollBar(window.handle, bar, isWanted);
}

}  // namespace

bool CanScroll(Window& window, int bar) {
    const Bar& state = GetBar(window, bar);
    return state.CanScroll() && state.disabled != ESB_DISABLE_BOTH;
}

void DrawScrollBars(HDC dc, Window& window, const FrameLayout& layout) {
    for (int bar : {SB_HORZ, SB_VERT}) {
        const RECT& area = bar == SB_VERT ? layout.vertical : layout.horizontal;
        if (!IsEmpty(area))
            Draw(dc, {area, bar == SB_VERT, GetBar(window, bar)}, GetBar(window, bar),
                 !(window.style & WS_DISABLED));
    }
    if (!IsEmpty(layout.corner))
        look::Fill(dc, layout.corner, GetSysColor(COLOR_SCROLLBAR));
}

void DrawScrollBarControl(HDC dc, Window& window) {
    RECT area;
    GetClientRect(window.handle, &area);
    const Bar& bar = GetBar(window, SB_CTL);
    Draw(dc, {area, IsUpright(window, SB_CTL), bar}, bar, !(window.style & WS_DISABLED),
         GetFocus() == window.handle ? look::kFocused : 0);
}

void CopyScrollBars(Window& from, Window& to) {
    for (int bar : {SB_HORZ, SB_VERT, SB_CTL}) {
        GetBar(to, bar) = GetBar(from, bar);
        GetBar(to, bar).pressed = kNone;
    }
}

void PressScrollBar(Window& window, int bar, LPARAM where) {
    constexpr UINT kDelay = 300, kRepeat = 50;
    constexpr int kFarthest = 150;  // from the bar; beyond it the thumb returns
    const Ref<Window> kept = &window;
    POINT place = PlaceFrom(where);
    const View first = LookAt(window, bar);
    const Part part = first.FindPart(place);
    Bar& state = GetBar(window, bar);
    const UINT disabledBy = part == kBack      ? ESB_DISABLE_LTUP
                            : part == kForward ? ESB_DISABLE_RTDN
                                               : ESB_DISABLE_BOTH;
    if (part == kNone || (state.disabled & disabledBy) == disabledBy)
        return;

    const int grip = first.Along(place) - first.thumbStart;
    state.tracked = state.position;
    state.pressed = part;
    SetCapture(window.handle);
    constexpr int kCodes[] = {0, SB_LINEUP, SB_PAGEUP, SB_THUMBTRACK, SB_PAGEDOWN, SB_LINEDOWN};
    auto step = [&] {
        // A page is turned only until the thumb is where the pointer is.
        if (LookAt(window, bar).FindPart(place) == part)
            Tell(window, bar, kCodes[part]);
    };
    auto isAlive = [&] { return IsWindow(window.handle) && GetCapture() == window.handle; };
    Redraw(window, bar);
    UINT_PTR timer = 0;
    if (part != kThumb) {
        step();
        timer = SetTimer(nullptr, 0, kDelay, nullptr);
    }

    // Who loses the focus to the bar may show a message, which the person has clicked away by now.
    bool isHeld = GetKeyState(VK_LBUTTON) < 0;
    ModalLoop loop;
    loop.goesOn = [&] { return isHeld && isAlive(); };
    loop.takes = [&](MSG& message) {
        if (message.message == WM_TIMER && !message.hwnd && message.wParam == timer && timer) {
            KillTimer(nullptr, timer);
            timer = SetTimer(nullptr, 0, kRepeat, nullptr);
            step();
            return true;
        }
        if (message.message != WM_MOUSEMOVE && message.message != WM_LBUTTONUP)
            return false;
        place = message.pt;
        isHeld = message.message != WM_LBUTTONUP;
        if (part != kThumb)
            return true;
        const View view = LookAt(window, bar);
        RECT reach = view.area;
        InflateRect(&reach, kFarthest, kFarthest);
        const int position = PtInRect(&reach, place)
                                 ? view.PositionFor(view.Along(place) - grip, state)
                                 : state.position;
        if (position != state.tracked) {
            state.tracked = position;
            Redraw(window, bar);
            Tell(window, bar, SB_THUMBTRACK, position);
        }
        return true;
    };
    loop.Run();
    if (timer)
        KillTimer(nullptr, timer);
    if (!IsWindow(window.handle))
        return;
    if (GetCapture() == window.handle)
        ReleaseCapture();
    if (part == kThumb)
        Tell(window, bar, SB_THUMBPOSITION, state.tracked);
    if (!IsWindow(window.handle))
        return;
    state.pressed = kNone;
    Redraw(window, bar);
    Tell(window, bar, SB_ENDSCROLL);
}

Answer AnswerForScrolling(Window&, UINT, WPARAM, LPARAM) {
    return {};
}

}  // namespace platform

using namespace platform;

int SetScrollInfo(HWND handle, int bar, const SCROLLINFO* info, BOOL redraw) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    Bar& state = GetBar(*window, bar);
    if (info->fMask & SIF_RANGE) {
        state.least = info->nMin;
        state.greatest = std::max(info->nMin, info->nMax);
    }
    if (info->fMask & SIF_PAGE)
        state.page = info->nPage;
    state.page =
        static_cast<UINT>(std::min<int64_t>(state.page, int64_t{state.greatest} - state.least + 1));
    if (info->fMask & SIF_POS)
        state.position = info->nPos;
    state.position = std::clamp(state.position, state.least, state.GetEnd());
    if (info->fMask & (SIF_RANGE | SIF_PAGE))
        Adapt(*window, bar, info->fMask & SIF_DISABLENOSCROLL);
    if (redraw)
        Redraw(*window, bar);
    return state.position;
}

BOOL GetScrollInfo(HWND handle, int bar, SCROLLINFO* info) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    const Bar& state = GetBar(*window, bar);
    if (info->fMask & SIF_RANGE) {
        info->nMin = state.least;
        info->nMax = state.greatest;
    }
    if (info->fMask & SIF_PAGE)
        info->nPage = state.page;
    if (info->fMask & SIF_POS)
        info->nPos = state.position;
    if (info->fMask & SIF_TRACKPOS)
        info->nTrackPos = state.pressed == kThumb ? state.tracked : state.position;
    return TRUE;
}

int SetScrollPos(HWND handle, int bar, int position, BOOL redraw) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    const int before = GetBar(*window, bar).position;
    SCROLLINFO info{sizeof info, SIF_POS, 0, 0, 0, position, 0};
    SetScrollInfo(handle, bar, &info, redraw);
    return before;
}

int GetScrollPos(HWND handle, int bar) {
    Ref<Window> window = FindWindowOf(handle);
    return window ? GetBar(*window, bar).position : 0;
}

BOOL SetScrollRange(HWND handle, int bar, int least, int greatest, BOOL redraw) {
    SCROLLINFO info{sizeof info, SIF_RANGE, least, greatest, 0, 0, 0};
    if (!FindWindowOf(handle))
        return FALSE;
    SetScrollInfo(handle, bar, &info, redraw);
    return TRUE;
}

BOOL GetScrollRange(HWND handle, int bar, int* least, int* greatest) {
    SCROLLINFO info{sizeof info, SIF_RANGE, 0, 0, 0, 0, 0};
    const BOOL isKnown = GetScrollInfo(handle, bar, &info);
    *least = info.nMin;
    *greatest = info.nMax;
    return isKnown;
}

BOOL ShowScrollBar(HWND handle, int bar, BOOL show) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    if (bar == SB_CTL) {
        ShowWindow(handle, show ? SW_SHOW : SW_HIDE);
        return TRUE;
    }
    const DWORD flags = (bar != SB_VERT ? WS_HSCROLL : 0) | (bar != SB_HORZ ? WS_VSCROLL : 0);
    const DWORD style = show ? window->style | flags : window->style & ~flags;
    if (window->style.exchange(style) == style)
        return TRUE;
    return SetWindowPos(handle, nullptr, 0, 0, 0, 0,
                        SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

BOOL EnableScrollBar(HWND handle, UINT bar, UINT arrows) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    bool hasChanged = false;
    for (int each : {SB_HORZ, SB_VERT, SB_CTL})
        if (bar == static_cast<UINT>(each) || (bar == SB_BOTH && each != SB_CTL)) {
            hasChanged |= std::exchange(GetBar(*window, each).disabled, arrows) != arrows;
            Redraw(*window, each);
        }
    return hasChanged;
}
