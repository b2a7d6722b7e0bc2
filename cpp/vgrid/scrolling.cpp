// Where the cells lie, and how they are scrolled.

#include "vgrid/axis.h"
#include "vgrid/data.h"
#include "vwindowevent.h"
#include "winuser.h"

VRect VGrid::GetRectangle(uint32_t row, uint32_t column) const {
    return {fColumns->GetPlace(column), fRows->GetPlace(row), fColumns->GetSize(column),
            fRows->GetSize(row)};
}

bool VGrid::Retrieve(const VPoint& point, uint32_t& row, uint32_t& column) const {
    row = fRows->Find(point.y);
    column = fColumns->Find(point.x);
    return row != kOutside && column != kOutside;
}

uint32_t VGrid::GetTopRowNumber() const {
    return fData.GetTopRowNumber();
}

uint32_t VGrid::GetLeftColumnNumber() const {
    return fData.GetLeftColumnNumber();
}

uint32_t VGrid::GetVisibleRowCount() const {
    return fRows->CountVisible();
}

uint32_t VGrid::GetVisibleColumnCount() const {
    return fColumns->CountVisible();
}

bool VGrid::SetTopRowNumber(uint32_t row) {
    return SetFirst(*fRows, row);
}

bool VGrid::SetLeftColumnNumber(uint32_t column) {
    return SetFirst(*fColumns, column);
}

bool VGrid::SetFirst(Axis& axis, uint32_t index) {
    const View before = GetView();
    axis.lines.first = std::min(index, axis.GetLastFirst());
    ShowChange(before, false);
    return true;
}

bool VGrid::ResetRowGap() {
    return ResetGap(*fRows);
}

bool VGrid::ResetColumnGap() {
    return ResetGap(*fColumns);
}

bool VGrid::ResetGap(Axis& axis) {
    SetFirst(axis, axis.GetFirst());
    return axis.IsBounded() && axis.GetLastFirst() > 0;
}

bool VGrid::EnsureRowIsVisible(uint32_t row) {
    return EnsureIsVisible(*fRows, row);
}

bool VGrid::EnsureColumnIsVisible(uint32_t column) {
    return EnsureIsVisible(*fColumns, column);
}

bool VGrid::EnsureIsVisible(Axis& axis, uint32_t index) {
    const uint32_t visible = std::max(axis.CountVisible(), 1u);
    if (index < axis.GetFirst())
        return SetFirst(axis, index);
    return index - axis.GetFirst() < visible || SetFirst(axis, index - visible + 1);
}

// --- What follows from a change ---

VGrid::View VGrid::GetView() const {
    return {GetTopRowNumber(), GetLeftColumnNumber(), fRows->selectedEnd, fColumns->selectedEnd};
}

void VGrid::ShowChange(const View& before, bool update) {
    const Guard self(*this);
    SelectiveInvalidate(before.top, before.left, before.endRow, before.endColumn);
    if (before.left != GetLeftColumnNumber())
        UpdateHorizontalScrollbars();
    if (before.top != GetTopRowNumber())
        UpdateVerticalScrollbars();
    PlaceEditor();
    if (self && update)
        Update(false);
}

bool VGrid::ResizeEvent(VGrid*, VResizeEventData* data) {
    const bool isResized = data->newRectangle.width != data->oldRectangle.width ||
                           data->newRectangle.height != data->oldRectangle.height;
    if (isResized)
        NoteSizes();
    return false;
}

// --- Scroll bars ---

bool VGrid::UpdateHorizontalScrollbars() {
    return UpdateScrollbar(*fColumns, VScrollDir::Horizontal);
}

bool VGrid::UpdateVerticalScrollbars() {
    return UpdateScrollbar(*fRows, VScrollDir::Vertical);
}

// Where the thumb belongs, and the end of its way. Without an end it stays in the middle.
std::pair<int64_t, int64_t> VGrid::FindThumb(const Axis& axis) const {
    if (!axis.IsBounded())
        return {1, 2};
    int64_t place = axis.GetFirst(), last = axis.GetLastFirst();
    if (&axis == fRows.get() && fSource)
        fSource->CountAllRows(place, last);
    return {place, last};
}

bool VGrid::UpdateScrollbar(const Axis& axis, VScrollDir direction) {
    const bool isVertical = direction == VScrollDir::Vertical;
    if (!GetHandle() || !(GetStyle() & (isVertical ? WS_VSCROLL : WS_HSCROLL)))
        return true;
    const auto [place, last] = FindThumb(axis);
    constexpr int64_t kMost = INT32_MAX;
    const auto end = static_cast<int>(std::clamp<int64_t>(last, 1, kMost));
    if (GetScrollRange(direction).max != end)
        SetScrollRange(direction, VRange(0, end), false);
    SetScrollPosition(direction, static_cast<int>(std::min(place, kMost)), true);
    EnableScrollBar(direction, last > 0);
    return true;
}

bool VGrid::ScrollEvent(VGrid*, VScrollBarEventData* data) {
    const bool isVertical = data->direction == VScrollDir::Vertical;
    Axis& axis = isVertical ? *fRows : *fColumns;
    const int64_t page = std::max(axis.CountVisible(), 2u) - 1;
    const Guard self(*this);
    switch (data->code) {
    case SB_LINEUP: ScrollBy(axis, -1); break;
    case SB_LINEDOWN: ScrollBy(axis, 1); break;
    case SB_PAGEUP: ScrollBy(axis, -page); break;
    case SB_PAGEDOWN: ScrollBy(axis, page); break;
    case SB_THUMBTRACK:
        if (!fLiveScrollMode && axis.IsBounded())
            return false;
        [[fallthrough]];
    case SB_THUMBPOSITION:
        if (axis.IsBounded())
            ScrollBy(axis, data->scrollPosition - FindThumb(axis).first);
        break;
    case SB_TOP: ScrollBy(axis, -int64_t{kNone}); break;
    case SB_BOTTOM: ScrollToLastCell(axis); break;
    case SB_ENDSCROLL: return true;
    }
    if (self && data->code != SB_THUMBTRACK)
        data->scrollPosition = GetScrollPosition(data->direction);
    return false;
}

void VGrid::ScrollBy(Axis& axis, int64_t distance) {
    const Guard self(*this);
    if (&axis == fRows.get() && fSource)
        distance = fSource->FetchView(distance);
    if (!self)
        return;
    const View before = GetView();
    const uint32_t last = axis.GetLastFirst();
    const auto first =
        static_cast<uint32_t>(std::clamp<int64_t>(axis.GetFirst() + distance, 0, last));
    // Steps pass over those that can't be seen.
    const uint32_t shown = distance < 0 ? axis.lines.FindPrevious(first) : axis.FindNext(first);
    axis.lines.first = shown == kNone ? first : std::min(shown, last);
    ShowChange(before, true);
}

void VGrid::ScrollToLastCell(Axis& axis) {
    const bool isRows = &axis == fRows.get();
    if (isRows && fSource)
        return ScrollBy(axis, kNone);
    const int64_t last = isRows ? fData.GetMaximumRowNumber() : fData.GetMaximumColumnNumber();
    ScrollBy(axis, std::max<int64_t>(last, 0) - axis.GetFirst());
}
