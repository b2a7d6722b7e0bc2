// Showing a part of something larger.
#include <algorithm>

#include "vform.h"
#include "vwindowevent.h"
#include "winuser.h"

VRect VForm::GetVirtualClientRectangle() const {
    return fVirtualClientRectangle;
}

bool VForm::SetVirtualClientRectangle(const VRect& rectangle) {
    fVirtualClientRectangle = rectangle;
    return true;
}

VRange VForm::GetScrollRange(VScrollDir direction) const {
    VRange range = VWindow::GetScrollRange(direction);
    if (fAutomaticScrolling)
        range.max -= std::max(GetScrollPageSize(direction) - 1, 0);
    return range;
}

// The thumb is as long as what shows of the whole.
static void SetSizes(const VForm& form, VScrollDir direction, int whole, int shown) {
    SCROLLINFO info = {};
    info.cbSize = sizeof info;
    info.fMask = SIF_RANGE | SIF_PAGE;
    info.nMax = whole - 1;
    info.nPage = shown;
    ::SetScrollInfo(form.GetHandle(), static_cast<int>(direction), &info, true);
}

static VPoint Distance(VScrollDir direction, int distance) {
    return direction == VScrollDir::Vertical ? VPoint(0, distance) : VPoint(distance, 0);
}

// Makes a scroll bar fit the size of what there is and of what shows of it.
static void AdjustBar(VForm& form, VScrollDir direction, int whole, int shown) {
    const int position = form.GetScrollPosition(direction);
    if (!form.GetAutomaticScrolling())
        form.SetScrollPosition(direction, 0);
    form.SetScrollIncrement(direction, whole / 50);
    form.SetScrollStep(direction, whole / 20);
    if (shown >= whole) {
        form.Scroll(Distance(direction, position));
        form.SetScrollPosition(direction, 0);
        form.EnableScrollBar(direction, false);
        return;
    }
    const int before = form.GetScrollRange(direction).max;
    const int range = whole - shown;
    form.EnableScrollBar(direction, true);
    SetSizes(form, direction, whole, shown);
    if (before && before != range) {
        const auto next = static_cast<int>(static_cast<long>(position) * range / before);
        form.Scroll(Distance(direction, position - next));
        form.SetScrollPosition(direction, next);
    }
}

bool VForm::SetAutomaticScrolling(bool on) {
    if (on && fVirtualClientRectangle == VRect()) {
        fVirtualClientRectangle = GetClientRectangle();
    } else if (on) {
        const VRect shown = GetClientRectangle();
        const VStyle style = GetStyle();
        if (style & WS_VSCROLL)
            AdjustBar(*this, VScrollDir::Vertical, fVirtualClientRectangle.height, shown.height);
        if (style & WS_HSCROLL)
            AdjustBar(*this, VScrollDir::Horizontal, fVirtualClientRectangle.width, shown.width);
    }
    fAutomaticScrolling = on;
    return true;
}

bool VForm::ScrollEventHandler(VWindow* source, VScrollBarEventData* data) {
    const int position = GetScrollPosition(data->direction);
    VWindow::ScrollEventHandler(source, data);
    if (data->code != SB_ENDSCROLL && fAutomaticScrolling && data->scrollPosition != position)
        Scroll(Distance(data->direction, position - data->scrollPosition));
    SetScrollPosition(data->direction, data->scrollPosition);
    return true;
}
