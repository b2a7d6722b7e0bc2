#include "vscrollbar.h"

#include <algorithm>

#include "vcolor.h"
#include "vcontrol/ranges.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winuser.h"

VScrollBar::VScrollBar(VScrollDir direction) : fDirection(direction) {
    SetBackColor(VColorValue::None);
    SetForeColor(VColorValue::None);
    SetEventHandler(ScrollEvent, this, &VScrollBar::ScrollEventHandler);
}

const char* VScrollBar::InitializeClass() {
    return "SCROLLBAR";
}

VStyle VHScrollBar::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | SBS_HORZ;
}

VStyle VVScrollBar::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | SBS_VERT;
}

// --- Its numbers ---

VRange VScrollBar::GetScrollRange() const {
    return GetScrollRange(VScrollDir::Control);
}

bool VScrollBar::SetScrollRange(const VRange& range, bool redraw) {
    SetScrollRange(VScrollDir::Control,
                   {std::min(range.min, range.max), std::max(range.min, range.max)}, redraw);
    return true;
}

int VScrollBar::GetScrollPosition() const {
    return GetScrollPosition(VScrollDir::Control);
}

bool VScrollBar::SetScrollPosition(int position) {
    return SetScrollPosition(VScrollDir::Control, position);
}

static SCROLLINFO MakePageRecord(int size) {
    SCROLLINFO info = {};
    info.cbSize = sizeof info;
    info.fMask = SIF_PAGE;
    info.nPage = size;
    return info;
}

int VScrollBar::GetPageSize() const {
    SCROLLINFO info = MakePageRecord(0);
    return ::GetScrollInfo(GetHandle(), SB_CTL, &info) ? static_cast<int>(info.nPage) : -1;
}

bool VScrollBar::SetPageSize(int size) {
    const VRange range = GetScrollRange();
    if (!GetHandle() || size < 0 || size > int64_t{range.max} - range.min + 1)
        return false;
    const SCROLLINFO info = MakePageRecord(size);
    ::SetScrollInfo(GetHandle(), SB_CTL, &info, true);
    return true;
}

bool VScrollBar::SetIncrement(long increment) {
    fIncrement = increment;
    return true;
}

bool VScrollBar::SetStep(long step) {
    fStep = step;
    return true;
}

// --- What the person does ---

bool VScrollBar::ProcessMessage(const VMessage& message, long& result) {
    if (message.message != WM_HSCROLL && message.message != WM_VSCROLL)
        return VControl::ProcessMessage(message, result);
    VScrollBarEventData data;
    data.direction = message.message == WM_VSCROLL ? VScrollDir::Vertical : VScrollDir::Horizontal;
    data.code = LOWORD(message.wParam);
    data.scrollBar = reinterpret_cast<HWND>(message.lParam);
    const bool isDragged = data.code == SB_THUMBPOSITION || data.code == SB_THUMBTRACK;
    data.scrollPosition =
        isDragged ? GetThumbPosition(GetHandle(), SB_CTL, message) : GetScrollPosition();
    if (FireEvent(this, ScrollEvent, &data))
        return true;
    if (data.setPosition)
        SetScrollPosition(data.scrollPosition);
    return DefaultProcess(message, result);
}

bool VScrollBar::ScrollEventHandler(VScrollBar*, VScrollBarEventData* data) {
    const VRange range = GetScrollRange();
    auto moveBy = [&](long distance) {
        data->scrollPosition = static_cast<int>(
            std::clamp<long>(data->scrollPosition + distance, range.min, range.max));
    };
    switch (data->code) {
    case SB_LINEUP: moveBy(-fIncrement); break;
    case SB_LINEDOWN: moveBy(fIncrement); break;
    case SB_PAGEUP: moveBy(-fStep); break;
    case SB_PAGEDOWN: moveBy(fStep); break;
    case SB_TOP: data->scrollPosition = range.min; break;
    case SB_BOTTOM: data->scrollPosition = range.max; break;
    }
    return false;
}

// --- The application's variables ---

bool VScrollBar::SetFDXDataSource(VScrollBarFDXDataStruct* data) {
    fVariables = data;
    return true;
}

bool VScrollBar::SetFDXDataSource(int* position) {
    fPositionVariable = position;
    return true;
}

bool VScrollBar::FDXIn() {
    return ReadVariables(
        fVariables, fPositionVariable,
        [this](const VRange& range) { return SetScrollRange(range, false); },
        [this](int position) { return SetScrollPosition(position); });
}

bool VScrollBar::FDXOut() {
    return WriteVariables(*this, fVariables, fPositionVariable, GetScrollRange(),
                          GetScrollPosition());
}
