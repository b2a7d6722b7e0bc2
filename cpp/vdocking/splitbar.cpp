#include <algorithm>

#include "vapplication.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vdocking.h"
#include "vdragdrop.h"
#include "vicon.h"
#include "vmodule.h"
#include "vwindow/classes.h"
#include "vwindow/outline.h"
#include "vwindowevent.h"
#include "winuser.h"

namespace {

// Styles of its own.
constexpr VStyle kDrawEnds = 0x0001;
constexpr VStyle kBorder = 0x0002;

}  // namespace

VSplitBar::VSplitBar(VSplitDir direction, VSplitTrackingMode mode)
    : fDirection(direction), fMode(mode) {
    SetEventHandler(DragFeedbackEvent, this, &VSplitBar::OnDragFeedback);
    SetEventHandler(DragEndEvent, this, &VSplitBar::OnDragEnd);
    SetEventHandler(PaintEvent, this, &VSplitBar::PaintHandler);
    SetEventHandler(MoveEvent, this, &VSplitBar::MoveEventHandler);
    RemoveEventHandler(DragStartEvent, true);
}

VHSplitBar::VHSplitBar() : VSplitBar(VSplitHorizontal, VSplitResizePanes) {
    SetTopOffset(20);
    SetBottomOffset(20);
}

VVSplitBar::VVSplitBar() : VSplitBar(VSplitVertical, VSplitResizePanes) {
    SetLeftOffset(20);
    SetRightOffset(20);
}

VStyle VHSplitBar::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | kDrawEnds;
}

VStyle VVSplitBar::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | kDrawEnds;
}

// --- Properties ---

VSplitDir VSplitBar::GetDirection() const {
    return fDirection;
}

bool VSplitBar::SetTrackingMode(VSplitTrackingMode mode) {
    fMode = mode;
    return true;
}

bool VSplitBar::SetTopOffset(unsigned int offset) {
    fTopOffset = offset;
    return true;
}

bool VSplitBar::SetBottomOffset(unsigned int offset) {
    fBottomOffset = offset;
    return true;
}

bool VSplitBar::SetLeftOffset(unsigned int offset) {
    fLeftOffset = offset;
    return true;
}

bool VSplitBar::SetRightOffset(unsigned int offset) {
    fRightOffset = offset;
    return true;
}

bool VSplitBar::GetBorder() const {
    return GetStyle() & kBorder;
}

bool VSplitBar::SetBorder(bool border) {
    return ChangeStyle(kBorder, border);
}

bool VSplitBar::GetDrawEnds() const {
    return GetStyle() & kDrawEnds;
}

bool VSplitBar::SetDrawEnds(bool draw) {
    return ChangeStyle(kDrawEnds, draw);
}

// --- Its window ---

const char* VSplitBar::InitializeClass() {
    return RegisterWindowClass("VSplit");
}

static VPoint CornerOf(const VRect& rectangle) {
    return {rectangle.x, rectangle.y};
}

bool VSplitBar::LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module) {
    const bool isLoaded = VControl::LoadWindow(parent, resource, module);
    if (GetHandle())
        fPlace = CornerOf(GetRectangle());
    return isLoaded;
}

static const VCursor& GetSplitCursor(bool isVertical) {
    auto load = [](const char* name) {
        return new VCursor(VResourceID(name), VApplication::GetLibraryModule().GetHandle());
    };
    static const VCursor& vertical = *load("SPLITVER");
    static const VCursor& horizontal = *load("SPLITHOR");
    return isVertical ? vertical : horizontal;
}

bool VSplitBar::ProcessMessage(const VMessage& message, long& result) {
    switch (message.message) {
    case WM_CREATE: fPlace = CornerOf(GetRectangle()); break;
    case WM_ERASEBKGND: result = 1; return true;
    case WM_SETCURSOR:
        if (fMode == VSplitNoTracking)
            break;
        SetCursor(GetSplitCursor(IsVertical()), false);
        result = 1;
        return true;
    case WM_STYLECHANGED: Invalidate(false); break;
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN: {
        if (fMode == VSplitNoTracking)
            break;
        const Guard self(*this);
        if (!OnMouseMessage(message) && self)
            BeginDrag(message);
        return true;
    }
    default: break;
    }
    return VControl::ProcessMessage(message, result);
}

bool VSplitBar::PaintHandler(VWindow*, VPaintEventData* data) {
    const VRect bar = GetClientRectangle();
    const VBrush face(VColorValue::ButtonFace);
    const VBrush line(GetBorder() ? VColorValue::ButtonShadow : VColorValue::ButtonLight);
    data->canvas->FillRectangle(bar, &face);
    auto draw = [&](int x, int y, int width, int height) {
        data->canvas->FillRectangle(VRect(x, y, width, height), &line);
    };
    if (IsVertical() || GetDrawEnds()) {
        draw(0, 0, 1, bar.height);
        draw(bar.width - 1, 0, 1, bar.height);
    }
    if (!IsVertical() || GetDrawEnds()) {
        draw(0, 0, bar.width, 1);
        draw(0, bar.height - 1, bar.width, 1);
    }
    return true;
}

// --- Dragging it ---

// Each window may leave the answer to the one around it.
VWindow* VSplitBar::FindDragged(VDragEventData& data) {
    for (VWindow* window = this; window; window = window->GetParent()) {
        long answer = kDragStart;
        if (!window->CallEventHandler(DragStartEvent, this, &data, &answer) || answer == kDragStart)
            return window;
        if (answer != kDragAskParent)
            break;
    }
    return nullptr;
}

// What docked windows leave of the parent.
VRect VSplitBar::GetArea() const {
    VWindow* parent = GetParent();
    if (!parent)
        return GetRectangle();
    VRect area = parent->GetClientRectangle();
    if (parent->IsDerivedFrom(VForm::ClassID()))
        static_cast<VForm*>(parent)->AdjustClientRectangle(area, false);
    return area;
}

// Where the bar may be: not in the margins, nor beyond other bars.
VRect VSplitBar::GetRoom() const {
    if (!GetParent())
        return GetRectangle();
    VRect room = GetArea();
    const int left = static_cast<int>(fLeftOffset), right = static_cast<int>(fRightOffset);
    const int top = static_cast<int>(fTopOffset), bottom = static_cast<int>(fBottomOffset);
    room = {room.x + left, room.y + top, room.width - left - right, room.height - top - bottom};
    room.IntersectWith(FindSection(GetRectangle()));
    return room;
}

void VSplitBar::BeginDrag(const VMessage& press) {
    const Guard self(*this);
    VDragInfo info;
    info.Initialize(this);
    // The pointer may have gone on since the press.
    info.startPoint = press.GetPoint();
    MapWindowPoint(this, nullptr, info.startPoint);
    VDragEventData data;
    data.info = &info;
    VWindow* dragged = FindDragged(data);
    if (!self || !dragged)
        return;
    fRoom = GetRoom();
    fTarget = CornerOf(GetRectangle());
    ToggleOutline();
    fIsOutlineShown = true;
    const unsigned long button = press.message == WM_LBUTTONDOWN ? 1 : 2;
    dragged->StartDrag(data, button, &info, true, false);
    if (self && std::exchange(fIsOutlineShown, false))
        ToggleOutline();
}

void VSplitBar::ToggleOutline() const {
    const VRect bar = GetRectangle();
    VPoint corner = fTarget;
    MapWindowPoint(GetParent(), nullptr, corner);
    ToggleScreenOutline(VRect(corner.x, corner.y, bar.width, bar.height));
}

bool VSplitBar::OnDragFeedback(VWindow*, VDragEventData* data) {
    ::SetCursor(::LoadCursor(nullptr, IsVertical() ? IDC_SIZEWE : IDC_SIZENS));
    auto follow = [](int start, int distance, int length, int room, int roomLength) {
        return std::min(std::max(start + distance, room), room + roomLength - length);
    };
    const VRect bar = GetRectangle();
    const VPoint distance = data->info->point - data->info->startPoint;
    const VPoint target =
        IsVertical() ? VPoint(follow(bar.x, distance.x, bar.width, fRoom.x, fRoom.width), bar.y)
                     : VPoint(bar.x, follow(bar.y, distance.y, bar.height, fRoom.y, fRoom.height));
    if (target != fTarget && fIsOutlineShown) {
        ToggleOutline();
        fTarget = target;
        ToggleOutline();
    }
    data->result = 0;
    return true;
}

bool VSplitBar::OnDragEnd(VWindow*, VDragEventData* data) {
    if (std::exchange(fIsOutlineShown, false))
        ToggleOutline();
    data->result = 0;
    if (!data->info->cancelled && fTarget != CornerOf(GetRectangle()))
        Move(fTarget);
    return true;
}

// --- Its panes ---

namespace {

VRect PlaceOf(HWND window) {
    RECT place = {};
    ::GetWindowRect(window, &place);
    ::MapWindowPoints(nullptr, ::GetParent(window), reinterpret_cast<POINT*>(&place), 2);
    return place;
}

constexpr int kFar = 0x10000;

// From where to where a window reaches, seen from a bar: on its two sides, and along it.
struct Reach {
    Reach(const VRect& place, bool isVertical)
        : start(isVertical ? place.x : place.y),
          end(start + (isVertical ? place.width : place.height)),
          top(isVertical ? place.y : place.x),
          bottom(top + (isVertical ? place.height : place.width)) {}
    // Also a pane that another bar has closed.
    bool IsBeside(const Reach& bar) const {
        return top == bottom ? start < end && top >= bar.top && top <= bar.bottom
                             : top < bar.bottom && bottom > bar.top;
    }

    int start, end, top, bottom;
};

// A bar from edge to edge also divides what lies beyond them in a form that has become too small.
Reach ReachOfBar(const VRect& place, const VRect& area, bool isVertical) {
    const Reach whole(area, isVertical);
    Reach bar(place, isVertical);
    if (bar.top <= whole.top)
        bar.top = -kFar;
    if (bar.bottom >= whole.bottom)
        bar.bottom = kFar;
    return bar;
}

template <class Function>
void ForSiblings(HWND bar, Function function) {
    for (HWND each = ::GetWindow(bar, GW_HWNDFIRST); each; each = ::GetWindow(each, GW_HWNDNEXT))
        if (each != bar)
            function(each, VWindow::FindWindow(each));
}

}  // namespace

// The part of the parent between the bars on both sides.
VRect VSplitBar::FindSection(const VRect& place) const {
    const Reach bar = ReachOfBar(place, GetArea(), IsVertical());
    int start = -kFar, end = kFar;
    ForSiblings(GetHandle(), [&](HWND window, const VWindow* object) {
        if (!object || !object->IsDerivedFrom(VSplitBar::ClassID()) ||
            static_cast<const VSplitBar*>(object)->GetDirection() != fDirection)
            return;
        const Reach other(PlaceOf(window), IsVertical());
        if (other.IsBeside(bar) && other.end <= bar.start)
            start = std::max(start, other.end);
        else if (other.IsBeside(bar) && other.start >= bar.end)
            end = std::min(end, other.start);
    });
    return IsVertical() ? VRect(start, -kFar, end - start, 2 * kFar)
                        : VRect(-kFar, start, 2 * kFar, end - start);
}

void VSplitBar::MovePanes(const VPoint& distance, bool resize) {
    const int amount = IsVertical() ? distance.x : distance.y;
    if (!amount || !GetParent())
        return;
    VRect former = GetRectangle();
    former.Translate(VPoint(-distance.x, -distance.y));
    const Reach section(FindSection(former), IsVertical());
    const Reach bar = ReachOfBar(former, GetArea(), IsVertical());
    void* moves = BeginDeferMove(10);
    ForSiblings(GetHandle(), [&](HWND window, const VWindow* object) {
        VRect place = PlaceOf(window);
        const Reach pane(place, IsVertical());
        const bool isBefore = pane.start <= bar.start, isBehind = pane.end >= bar.end;
        const bool isRow = object && object->IsDerivedFrom(VDockFixedForm::ClassID());
        // What reaches to both sides isn't divided by the bar.
        if (isRow || isBefore == isBehind || !pane.IsBeside(bar) || pane.start < section.start ||
            pane.end > section.end)
            return;
        int& start = IsVertical() ? place.x : place.y;
        int& length = IsVertical() ? place.width : place.height;
        if (isBehind || !resize)
            start += amount;
        if (resize)
            length = std::max(0, length + (isBefore ? amount : -amount));
        moves = ::DeferWindowPos(
            static_cast<HDWP>(moves), window, nullptr, place.x, place.y, place.width, place.height,
            SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOCOPYBITS | SWP_NOOWNERZORDER);
    });
    EndDeferMove(moves);
}

bool VSplitBar::MoveEventHandler(VWindow*, VMoveEventData*) {
    const VPoint place = CornerOf(GetRectangle());
    const VPoint distance = fPlace ? place - *fPlace : VPoint();
    fPlace = place;
    // A form that gets another size places the panes as well.
    const VWindow* parent = GetParent();
    if (parent && parent->IsDerivedFrom(VForm::ClassID()) &&
        static_cast<const VForm*>(parent)->IsLayingOut())
        return false;
    if (fMode == VSplitResizePanes || fMode == VSplitMovePanes)
        MovePanes(distance, fMode == VSplitResizePanes);
    return false;
}

static bool AreBeside(int32_t start, int32_t end, int32_t otherStart, int32_t otherEnd) {
    return end >= otherStart && start <= otherEnd;
}

bool VSplitBar::IsLeftPane(const VSplitRect& bar, const VSplitRect& pane) const {
    return pane.right <= bar.left && AreBeside(pane.top, pane.bottom, bar.top, bar.bottom);
}

bool VSplitBar::IsRightPane(const VSplitRect& bar, const VSplitRect& pane) const {
    return pane.left >= bar.right && AreBeside(pane.top, pane.bottom, bar.top, bar.bottom);
}

bool VSplitBar::IsTopPane(const VSplitRect& bar, const VSplitRect& pane) const {
    return pane.bottom <= bar.top && AreBeside(pane.left, pane.right, bar.left, bar.right);
}

bool VSplitBar::IsBottomPane(const VSplitRect& bar, const VSplitRect& pane) const {
    return pane.top >= bar.bottom && AreBeside(pane.left, pane.right, bar.left, bar.right);
}
