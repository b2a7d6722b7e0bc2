// The scroll bars of windows.
#include "vwindow/dispatch.h"

#include <algorithm>

#include "vwindow/details.h"
#include "vwindowevent.h"
#include "winuser.h"

static int BarOf(VScrollDir direction) {
    return static_cast<int>(direction);
}

static bool IsOwnBar(VScrollDir direction) {
    return direction == VScrollDir::Horizontal || direction == VScrollDir::Vertical;
}

long VWindow::GetScrollIncrement(VScrollDir direction) const {
    return fDetails && IsOwnBar(direction) ? fDetails->scrollIncrements[BarOf(direction)] : 0;
}

bool VWindow::SetScrollIncrement(VScrollDir direction, long increment) {
    if (IsOwnBar(direction))
        GetDetails().scrollIncrements[BarOf(direction)] = increment;
    return true;
}

long VWindow::GetScrollStep(VScrollDir direction) const {
    return fDetails && IsOwnBar(direction) ? fDetails->scrollSteps[BarOf(direction)] : 0;
}

bool VWindow::SetScrollStep(VScrollDir direction, long step) {
    if (IsOwnBar(direction))
        GetDetails().scrollSteps[BarOf(direction)] = step;
    return true;
}

VRange VWindow::GetScrollRange(VScrollDir direction) const {
    VRange range(0, 0);
    ::GetScrollRange(fHandle, BarOf(direction), &range.min, &range.max);
    return range;
}

bool VWindow::SetScrollRange(VScrollDir direction, const VRange& range, bool redraw) {
    return ::SetScrollRange(fHandle, BarOf(direction), range.min, range.max, redraw);
}

int VWindow::GetScrollPosition(VScrollDir direction) const {
    return ::GetScrollPos(fHandle, BarOf(direction));
}

bool VWindow::SetScrollPosition(VScrollDir direction, int position, bool redraw) {
    if (!GetValid())
        return false;
    ::SetScrollPos(fHandle, BarOf(direction), position, redraw);
    return true;
}

int VWindow::GetScrollPageSize(VScrollDir direction) const {
    if (!IsOwnBar(direction))
        return 0;
    SCROLLINFO info = {};
    info.cbSize = sizeof info;
    info.fMask = SIF_PAGE;
    return ::GetScrollInfo(fHandle, BarOf(direction), &info) ? static_cast<int>(info.nPage) : -1;
}

bool VWindow::SetScrollPageSize(VScrollDir direction, int size) {
    if (!IsOwnBar(direction) || size < 0 || size > GetScrollRange(direction).GetDistance() + 1)
        return false;
    SCROLLINFO info = {};
    info.cbSize = sizeof info;
    info.fMask = SIF_PAGE;
    info.nPage = size;
    ::SetScrollInfo(fHandle, BarOf(direction), &info, true);
    return true;
}

bool VWindow::EnableScrollBar(VScrollDir direction, bool enable) {
    return ::EnableScrollBar(fHandle, BarOf(direction),
                             enable ? ESB_ENABLE_BOTH : ESB_DISABLE_BOTH);
}

bool VWindow::Scroll(const VPoint& distance, const VRect* area, const VRect* clip) {
    const RECT areaRect = area ? area->GetRECT() : RECT();
    const RECT clipRect = clip ? clip->GetRECT() : RECT();
    ::ScrollWindow(fHandle, distance.x, distance.y, area ? &areaRect : nullptr,
                   clip ? &clipRect : nullptr);
    return fHandle;
}

// --- What the person does with them ---

// Scroll bars and sliders take their messages back from their parent; up-down controls tell it in
// another way.
static bool IsReportedByControl(VWindow* control, const VMessage& message, long& result,
                                bool& isProcessed) {
    if (control->IsDerivedFrom("VScrollBar") || control->IsDerivedFrom("VSlider")) {
        isProcessed = control->ProcessMessage(message, result);
        return true;
    }
    isProcessed = true;
    return control->IsDerivedFrom("VUpDown");
}

int GetThumbPosition(HWND bar, int direction, const VMessage& message) {
    SCROLLINFO info = {};
    info.cbSize = sizeof info;
    info.fMask = SIF_TRACKPOS;
    if (::GetScrollInfo(bar, direction, &info) && LOWORD(info.nTrackPos) == HIWORD(message.wParam))
        return info.nTrackPos;
    return HIWORD(message.wParam);
}

bool VWindow::LocalProcessScroll(const VMessage& message, long& result) {
    VScrollBarEventData data;
    data.direction = message.message == WM_VSCROLL ? VScrollDir::Vertical : VScrollDir::Horizontal;
    data.code = LOWORD(message.wParam);
    data.scrollBar = reinterpret_cast<HWND>(message.lParam);
    bool isProcessed;
    if (VWindow* control = data.scrollBar == fHandle ? nullptr : FindWindow(data.scrollBar);
        control && IsReportedByControl(control, message, result, isProcessed))
        return isProcessed;

    if (data.code == SB_THUMBPOSITION || data.code == SB_THUMBTRACK)
        data.scrollPosition =
            GetThumbPosition(data.scrollBar ? data.scrollBar : fHandle,
                             data.scrollBar ? SB_CTL : BarOf(data.direction), message);
    else
        data.scrollPosition = GetScrollPosition(data.direction);

    if (HasEventHandler(ScrollEvent)) {
        if (FireEvent(this, ScrollEvent, &data))
            return true;
        if (data.setPosition)
            SetScrollPosition(data.direction, data.scrollPosition);
    }
    return DefaultProcess(message, result);
}

bool VWindow::ScrollEventHandler(VWindow*, VScrollBarEventData* data) {
    const VRange range = GetScrollRange(data->direction);
    const long increment = GetScrollIncrement(data->direction);
    const long step = GetScrollStep(data->direction);
    const long position = data->scrollPosition;
    long next = position;
    switch (data->code) {
    case SB_LINEUP: next = std::max<long>(position - increment, range.min); break;
    case SB_LINEDOWN: next = std::min<long>(position + increment, range.max); break;
    case SB_PAGEUP: next = std::max<long>(position - step, range.min); break;
    case SB_PAGEDOWN: next = std::min<long>(position + step, range.max); break;
    case SB_TOP: next = range.min; break;
    case SB_BOTTOM: next = range.max; break;
    }
    data->scrollPosition = static_cast<int>(next);
    return false;
}
