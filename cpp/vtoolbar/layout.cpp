// The toolbar's size, and that of the form around it.
#include <algorithm>

#include "vtoolbar/backing.h"

static constexpr VRect kUnknown(-1, -1, -1, -1);

// The toolbar stays in the corner of the form around it, whatever moves it.
bool VToolbar::PositionChangingEventHandler(VWindow*, VMoveEventData* data) {
    data->point = VPoint(0, 0);
    return true;
}

VRect VToolbar::GetRectangle(bool screen) const {
    return fBacking ? fBacking->GetRectangle(screen) : VControl::GetRectangle(screen);
}

bool VToolbar::SetAutoSize(bool autoSize) {
    fAutoSize = autoSize;
    return true;
}

bool VToolbar::GetAutoSize() const {
    return fAutoSize;
}

void VToolbar::AutoSize() {
    SendMessage(TB_AUTOSIZE);
}

bool VToolbar::SetBitmapSize(const VSize& size) {
    fBitmapSize = size;
    ForgetLayout();
    return SendMessage(TB_SETBITMAPSIZE, 0, MAKELONG(size.width, size.height));
}

bool VToolbar::SetButtonSize(const VSize& size) {
    fButtonSize = size;
    ForgetLayout();
    return SendMessage(TB_SETBUTTONSIZE, 0, MAKELONG(size.width, size.height));
}

VSize VToolbar::GetButtonSize(bool measured) const {
    if (!measured || !GetHandle())
        return fButtonSize;
    VSize size(0, 0);
    for (int i = 0; i < GetCount(); i++) {
        RECT place;
        if (!SendMessage(TB_GETITEMRECT, i, &place))
            continue;
        size.width = std::max<int>(size.width, place.right - place.left);
        size.height = std::max<int>(size.height, place.bottom - place.top);
    }
    return size;
}

// --- The size that the buttons need ---

void VToolbar::ForgetLayout() {
    fLastRequest = fLastResult = kUnknown;
    fLayoutValid = false;
}

// Has whoever arranges the toolbar do that again.
void VToolbar::RenewLayout() {
    VWindow* parent = GetParent();
    VWindow* outer = parent ? parent->GetParent() : nullptr;
    if (!outer) {
        CalculateSize(GetRectangle(false), false);
        return;
    }
    VResizeEventData data;
    data.newRectangle = outer->GetClientRectangle();
    outer->CallEventHandler(ResizeEvent, outer, &data);
}

static bool HaveSameSize(const VRect& a, const VRect& b) {
    return a.width == b.width && a.height == b.height;
}

VRect VToolbar::CalculateSize(const VRect& request, bool apply) {
    if ((HaveSameSize(request, fLastRequest) || HaveSameSize(request, fLastResult)) &&
        (fLayoutValid || !apply))
        return VRect(request.x, request.y, fLastResult.width, fLastResult.height);
    VCalculateSizeEventData data;
    data.rectangle = request;
    data.apply = apply;
    const Guard self(*this);
    const bool isTaken = CallEventHandler(CalculateSizeEvent, this, &data);
    VRect result = data.rectangle;
    if (self && !isTaken)
        result = GetCount() ? Measure(request, apply) : VRect();
    if (!self)
        return result;
    fLastRequest = VRect(0, 0, request.width, request.height);
    fLastResult = VRect(0, 0, result.width, result.height);
    fLayoutValid = apply;
    return result;
}

static void Place(HWND window, const VRect& place) {
    ::SetWindowPos(window, nullptr, place.x, place.y, place.width, place.height,
                   SWP_NOZORDER | SWP_NOACTIVATE);
}

// Tries the size, in which the system wraps the buttons, and looks what they take of it. Handlers
// hear of each size, and may delete the toolbar.
VRect VToolbar::Measure(const VRect& request, bool apply) {
    const VWindow* host = fBacking ? fBacking : VControl::GetParent();
    if (!host)
        return VRect(request.x, request.y, 0, 0);
    const VSize button = GetButtonSize(true);
    const VRect around = host->GetRectangle(), own = VControl::GetRectangle();
    // Less than a button's width gives each a row of its own.
    const int width =
        !request.width || request.width == button.width ? button.width - 1 : request.width;
    const int height = request.height ? request.height : button.height - 1;
    const HWND outer = host->GetHandle(), inner = GetHandle();
    const Guard self(*this);
    Place(outer, VRect(around.x, around.y, width, height));
    Place(inner, VRect(0, 0, width, height));
    if (self && fAutoSize)
        AutoSize();
    if (!self)
        return request;

    const VSize needed = MeasureButtons();
    const VSize after = apply ? needed : VSize(around.width, around.height);
    Place(outer, VRect(around.x, around.y, after.width, after.height));
    Place(inner,
          apply ? VRect(0, 0, needed.width, needed.height) : VRect(0, 0, own.width, own.height));
    return VRect(request.x, request.y, needed.width, needed.height);
}

VSize VToolbar::MeasureButtons() const {
    constexpr int kSeparatorWidth = 8, kRowGap = 5, kEdge = 6, kEdgeWithoutDivider = 3;
    const int largest = GetButtonSize(true).height;
    VSize size(0, GetStyle() & CCS_NODIVIDER ? kEdgeWithoutDivider : kEdge);
    int rowWidth = 0, rowHeight = 0;
    bool isBehindSeparator = false;
    for (int i = 0; i < GetCount(); i++) {
        TBBUTTON button = {};
        RECT place = {};
        SendMessage(TB_GETBUTTON, i, &button);
        const bool isHidden = !SendMessage(TB_GETITEMRECT, i, &place);
        const bool isSeparator = button.fsStyle == TBSTYLE_SEP;
        int width = place.right - place.left;
        int height = isHidden ? largest : place.bottom - place.top;
        if (isSeparator) {
            width = kSeparatorWidth;
            height = isBehindSeparator ? largest : 0;
        }
        if (i && GetLineBreakByIndex(i - 1)) {
            size.height += rowHeight + (isBehindSeparator ? kRowGap : 0);
            rowWidth = rowHeight = 0;
        }
        rowWidth += width;
        rowHeight = std::max(rowHeight, height);
        size.width = std::max<int>(size.width, rowWidth);
        isBehindSeparator = isSeparator;
    }
    size.height = std::max<int>(size.height + rowHeight, largest - 1);
    return size;
}

// --- Moving ---

void VToolbar::FollowMove(const VRect& rectangle) {
    const bool isKnown =
        fLayoutValid &&
        (rectangle.width == fLastRequest.width || rectangle.height == fLastRequest.height ||
         rectangle.width == fLastResult.width || rectangle.height == fLastResult.height);
    if (!isKnown)
        CalculateSize(rectangle, true);
}

bool VToolbar::Move(const VRect& rectangle, bool repaint) {
    const VRect inside(0, 0, rectangle.width, rectangle.height);
    const Guard self(*this);
    const bool isMoved =
        fBacking ? fBacking->Move(rectangle, repaint) && self && VControl::Move(inside, repaint)
                 : VControl::Move(rectangle, repaint);
    if (self)
        FollowMove(rectangle);
    if (self && repaint)
        Update(true);
    return isMoved;
}

bool VToolbar::Move(const VRect& rectangle, void*& moves) {
    const VRect inside(0, 0, rectangle.width, rectangle.height);
    const bool isMoved = fBacking
                             ? fBacking->Move(rectangle, moves) && VControl::Move(inside, moves)
                             : VControl::Move(rectangle, moves);
    FollowMove(rectangle);
    return isMoved;
}

bool VToolbar::Move(const VPoint& corner, bool repaint) {
    const Guard self(*this);
    const bool isMoved =
        fBacking ? fBacking->Move(corner, repaint) : VControl::Move(corner, repaint);
    if (self && repaint)
        Update(true);
    return isMoved;
}

bool VToolbar::Move(const VPoint& corner, void*& moves) {
    return fBacking ? fBacking->Move(corner, moves) && VControl::Move(VPoint(0, 0), moves)
                    : VControl::Move(corner, moves);
}
