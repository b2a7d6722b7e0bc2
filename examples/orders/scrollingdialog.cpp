#include "scrollingdialog.h"

#include <algorithm>
#include <utility>

#include "vapplication.h"
#include "vwindowevent.h"
#include "winuser.h"

ScrollingDialog::ScrollingDialog() {
    SetEventHandler(CreateEvent, this, &ScrollingDialog::Created);
}

bool ScrollingDialog::Created(VWindow*, VEventData*) {
    SetAutomaticScrolling(true);
    constexpr int kLast = -1;  // once the form has scrolled to what shows now
    SetEventHandler(ResizeEvent, this, &ScrollingDialog::Resized, nullptr, &kLast);
    return false;
}

VSize ScrollingDialog::GetSizeWithin(const VSize& room) const {
    const VRect all = GetVirtualClientRectangle();
    const int bar = VApplication::GetVScrollBarWidth();
    return {std::min(room.width, all.width + (room.height < all.height ? bar : 0)),
            std::min(room.height, all.height + (room.width < all.width ? bar : 0))};
}

bool ScrollingDialog::Resized(VWindow*, VResizeEventData*) {
    const VRect all = GetVirtualClientRectangle(), place = GetRectangle();
    ::ShowScrollBar(GetHandle(), SB_HORZ, place.width < all.width);
    ::ShowScrollBar(GetHandle(), SB_VERT, place.height < all.height);
    return false;
}

// How far something has to be moved to show.
static int GetDistance(int place, int size, int room) {
    return place < 0 ? -place : std::min(room - place - size, 0);
}

void ScrollingDialog::ScrollTo(const VWindow& control) {
    const VRect place = control.GetRectangle(), room = GetClientRectangle();
    const VPoint distance(GetDistance(place.x, place.width, room.width),
                          GetDistance(place.y, place.height, room.height));
    if (distance == VPoint())
        return;
    Scroll(distance);
    for (const auto& [direction, moved] : {std::pair(VScrollDir::Horizontal, distance.x),
                                           std::pair(VScrollDir::Vertical, distance.y)})
        SetScrollPosition(direction, GetScrollPosition(direction) - moved);
}
