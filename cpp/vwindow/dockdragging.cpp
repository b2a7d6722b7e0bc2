// Dragging a docked window to another place. It captures the mouse meanwhile, and its frame knows
// where it would land.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "vthread.h"
#include "vthread/filters.h"
#include "vwindow/details.h"
#include "vwindow/docking.h"
#include "vwindowevent.h"
#include "winuser.h"

bool VWindow::IsDockedAtEdge() const {
    const VDockPosition position = GetDockedPosition();
    return position != VDockNone && position != VDockFloating && GetDockedFrame() && GetDockable();
}

// --- The state of the drag ---

// The focus stays where it is, but keys that end the drag have to come to the frame.
static bool RedirectKeys(VMessageFilterData* message) {
    const auto* window = static_cast<const VWindow*>(message->userData);
    if (message->message != WM_KEYDOWN || !window->GetDockedFrame())
        return false;
    message->window = window->GetDockedFrame()->GetHandle();
    return true;
}

bool VWindow::GetDockDragging() const {
    return fDocking && fDocking->isDragging;
}

bool VWindow::SetDockDragging(bool dragging) {
    if (!dragging && !fDocking)
        return true;
    if (std::exchange(GetDocking().isDragging, dragging) != dragging) {
        if (dragging)
            VCurrentThread::InstallFilter(RedirectKeys, this, 0, true);
        else
            VCurrentThread::RemoveFilter(RedirectKeys, true);
    }
    if (dragging)
        return true;
    fDocking->isDragStarting = false;
    if (VDockFloatingForm* frame = fDocking->frame) {
        frame->DrawFocusRect(frame->GetCurrTrackPos(), frame->GetStartingMousePos(), true);
        frame->SetOverDockForm(false);
    }
    if (GetCapture())
        SetCapture(false);
    return true;
}

bool VWindow::GetDockDragStarting() const {
    return fDocking && fDocking->isDragStarting;
}

bool VWindow::SetDockDragStarting(bool starting) {
    GetDocking().isDragStarting = starting;
    return true;
}

// --- From the press to the drop ---

static VPoint GetMouse(const VWindow& window, const VMouseEventData& data) {
    VPoint mouse(data.x, data.y);
    VWindow::MapWindowPoint(&window, nullptr, mouse);
    return mouse;
}

bool VWindow::DockLeftButtonDownHandler(VWindow*, VMouseEventData* data) {
    for (int key : {VK_SHIFT, VK_MENU, VK_CONTROL})
        if (::GetAsyncKeyState(key) < 0)
            return false;
    SetDockDragging(false);
    const bool floats = GetDockedPosition() == VDockFloating;  // then its frame is dragged
    if (floats || GetDockedPosition() == VDockNone || !GetDockable() ||
        ::GetCursor() != ::LoadCursor(nullptr, IDC_ARROW))
        return false;
    VDockFloatingForm* frame = NeedDockedFrame(*this);
    if (!frame)
        return false;
    frame->SetStartingMousePos(GetMouse(*this, *data));
    SetCapture(true);
    SetDockDragStarting(GetCapture());
    ForgetPress();
    return false;
}

// The outline is first where the window is. The window floats in the size that it had in its frame
// before, or else in that which it has now.
static void BeginDrag(VWindow& window, VDockFloatingForm& frame) {
    const bool floats = window.GetDockedPosition() == VDockFloating;
    VRect track = floats ? frame.GetRectangle(true) : window.GetRectangle(true);
    const VRect floating = frame.GetFloatingPos();
    if (floating.width == -1 || floating.height == -1) {
        const VEventGenerator::Guard lives(window);
        const VRect size = window.CalculateSize(track, false);
        if (!lives)
            return;
        track = VRect(track.x, track.y, size.width, size.height);
        VRect around = track;
        around.Inflate(frame.GetFrameSize());
        frame.SetFloatingPos(around);
    }
    frame.SetCurrTrackPos(track);
    constexpr VRect kUnknown(-1, -1, -1, -1);
    frame.SetFixedHorzPos(kUnknown);
    frame.SetFixedVertPos(kUnknown);
}

static void Follow(VDockFloatingForm& frame, const VPoint& mouse) {
    VRect track = frame.GetCurrTrackPos();
    frame.DrawFocusRect(track, mouse, true);
    track.Translate(mouse - frame.GetStartingMousePos());
    frame.SetCurrTrackPos(track);
    frame.SetStartingMousePos(mouse);
    frame.DrawFocusRect(track, mouse, false);
}

bool VWindow::DockMouseMoveHandler(VWindow*, VMouseEventData* data) {
    if (!GetDockDragging() && !GetDockDragStarting())
        return false;
    const Guard self(*this);
    // The button may be up by now, but then its message follows. Otherwise nobody has seen that.
    if (!(data->keyState & MK_LBUTTON)) {
        DockLeftButtonUpHandler(this, data);
        if (self)
            SetDockDragging(false);
        return false;
    }
    VDockFloatingForm* frame = GetDockedFrame();
    if (!frame || !GetDockable())
        return false;
    const VPoint mouse = GetMouse(*this, *data), distance = mouse - frame->GetStartingMousePos();
    constexpr int kLeastDistance = 4;
    if (!GetDockDragging()) {
        if (std::abs(distance.x) < kLeastDistance && std::abs(distance.y) < kLeastDistance)
            return false;
        BeginDrag(*this, *frame);
        if (!self || !GetDockDragStarting())  // handlers have ended it
            return false;
        SetDockDragStarting(false);
        SetDockDragging(true);
    } else if (distance == VPoint()) {
        return false;
    }
    Follow(*frame, mouse);
    if (self && !GetDockDragging())
        SetDockDragging(false);  // nothing of it stays
    return false;
}

// Puts the window where its outline was, as far as it may be there. The position is the one that it
// has then.
static VDockPosition Drop(VWindow& window, VDockFloatingForm& frame, VWindow* hit,
                          VDockInsertPosition insert) {
    const VDockPosition former = window.GetDockedPosition();
    VForm* form = window.GetDockedParent();
    const bool isRow = hit && hit->IsDerivedFrom(VDockFixedForm::ClassID());
    const auto* row = isRow ? static_cast<const VDockFixedForm*>(hit) : nullptr;
    const VDockPosition position = !frame.GetOverDockForm() ? VDockFloating
                                   : row                    ? row->GetFixedDockPosition()
                                                            : frame.GetCurrDockPos();
    if (!window.GetDockableAtPosition(position))
        return former;
    if (position == VDockFloating) {
        window.SetDockedPosition(position, 0, false, nullptr, true, false);
        return position;
    }
    const VRect track = frame.GetCurrTrackPos(), client = form->GetClientRectangle(true);
    const bool isLevel = IsLevel(position);
    const int length = isLevel ? frame.GetFixedHorzPos().width : frame.GetFixedVertPos().height;
    // As far as its end still shows.
    const auto place = [&](const VRect& room) {
        const int offset = isLevel ? track.x - client.x - room.x : track.y - client.y - room.y;
        const int last = (isLevel ? room.width : room.height) - length;
        window.SetDockedOffset(std::max(std::min(offset, last), 0));
    };
    VRect room = row ? row->GetRectangle() : VRect(0, 0, client.width, client.height);
    place(room);
    // Those that it joins are where the person sees them, which may not be their place in a longer
    // row.
    const bool joins = row && insert == VDockInsertInto;
    for (int i = 0; VWindow* other = joins ? form->GetDockedWindow(i, position) : nullptr; i++)
        if (other != &window && other->GetVisible() && other->GetParent() == row)
            other->SetDockedOffset(isLevel ? other->GetLeft() : other->GetTop());

    // Rows are counted from the edge.
    const bool countsOn = position == VDockTop || position == VDockLeft;
    const bool isBehind = insert == (countsOn ? VDockInsertAfter : VDockInsertBefore);
    const int index = row ? row->GetFixedDockedIndex() + isBehind : 0;
    const VEventGenerator::Guard lives(window);
    window.SetDockedPosition(position, index, !joins, nullptr, true, false);
    // A new row at a side lies between those above and below, as they are now.
    if (!row && !isLevel && lives) {
        form->AdjustClientRectangle(room, false);
        place(room);
    }
    return position;
}

// Shows the window in its new place: in its frame under the pointer, or in the form, which makes
// room.
static void Settle(VWindow& window, VDockFloatingForm& frame, VDockPosition former,
                   VDockPosition position, const VPoint& mouse) {
    const bool floats = position == VDockFloating, floated = former == VDockFloating;
    const VEventGenerator::Guard lives(window);
    if (floats && floated) {
        frame.Move(frame.GetCurrTrackPos());
    } else if (floats) {
        const VRect track = frame.GetCurrTrackPos(), size = frame.GetFloatingPos();
        frame.Move(Towards(mouse, VRect(track.x, track.y, size.width, size.height)));
        if (lives)
            window.Move(VPoint(0, 0));
    }
    if (VForm* form = lives ? window.GetDockedParent() : nullptr; form && !(floats && floated)) {
        const VRect client = form->GetClientRectangle();
        VRect area(0, 0, client.width, client.height);
        form->AdjustClientRectangle(area, true);
    }
    if (lives && floats && !frame.GetVisible())
        frame.Show(SW_SHOWNA);
}

bool VWindow::DockLeftButtonUpHandler(VWindow*, VMouseEventData* data) {
    VDockFloatingForm* frame = GetDockedFrame();
    if (!GetDockDragging() || GetDockDragStarting() || !frame || !GetDockable()) {
        SetDockDragStarting(false);
        return false;
    }
    const VPoint mouse = GetMouse(*this, *data);
    const VDockPosition former = GetDockedPosition();
    VWindow* hit = nullptr;
    VDockInsertPosition insert;
    frame->DrawFocusRect(frame->GetCurrTrackPos(), mouse, true, &hit, &insert);
    const HWND focus = ::GetFocus();
    const Guard self(*this);
    const VDockPosition position = Drop(*this, *frame, hit, insert);
    if (!self)
        return false;
    SetDockDragging(false);
    Settle(*this, *frame, former, position, mouse);
    // A field in it keeps the focus, also when it comes into another window.
    if (self && ::IsChild(GetHandle(), focus) && ::GetFocus() != focus)
        ::SetFocus(focus);
    if (!self)
        return false;
    VDockingChangeEventData change;
    change.previousPosition = former;
    change.newPosition = position;
    CallEventHandler(DockingChangeEvent, this, &change);
    return false;
}

bool VWindow::DockKeyDownEventHandler(VWindow*, VKeyPressEventData* data) {
    const bool isHeld = GetDockDragging() || VDockFloatingForm::GetButtonDown();
    if (data->key != VK_ESCAPE || !GetDockedFrame() || !isHeld)
        return false;
    SetDockDragging(false);
    data->result = 0;
    return true;
}
