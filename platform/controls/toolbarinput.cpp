// Clicks on the buttons of a toolbar, and drags that move them or take them off.
#include <algorithm>
#include <utility>

#include "controls/toolbar.h"

namespace platform {

// Turns mouse messages into commands, or into drags that move a button or take it off. Press ends
// whatever was still going on and then starts a click, kept in fPressed, or a drag, kept in
// fDragged; Follow and Release choose what to do by which of the two is set. LetGo clears both and
// gives the capture back, and Release, Drop and GiveUp call it before they tell the listener, so a
// handler finds the toolbar idle again.
LRESULT Toolbar::HandlePointer(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place{static_cast<SHORT>(LOWORD(lParam)), static_cast<SHORT>(HIWORD(lParam))};
    switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: Press(place, message == WM_LBUTTONDBLCLK); return 0;
    case WM_MOUSEMOVE: Follow(place); return 0;
    case WM_LBUTTONUP: Release(place); return 0;
    case WM_RBUTTONDOWN:
        if (fDragged == kNone)
            break;
        GiveUp();
        return 0;
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

void Toolbar::PointAt(int index) {
    if (std::exchange(fPointedAt, index) == index)
        return;
    Redraw();
    if (index != kNone)
        WatchPointer();
}

void Toolbar::Press(POINT place, bool isDouble) {
    GiveUp();
    const int index = FindAt(place);
    const DWORD style = GetStyle();
    const bool isAdjustable = style & CCS_ADJUSTABLE;
    if (isAdjustable && GetKeyState(style & TBSTYLE_ALTDRAG ? VK_MENU : VK_SHIFT) < 0)
        return BeginDrag(index, place);
    // A separator counts as empty space here. The test for kNone comes first because kNone is no
    // index into fButtons.
    if (isDouble && isAdjustable && (index == kNone || IsGap(fButtons[index])))
        return CustomizeToolbar(*this);
    if (!IsUsable(index))
        return;
    fPressed = index;
    SetCapture(window);
    Follow(place);
}

void Toolbar::Follow(POINT place) {
    const int index = FindAt(place);
    if (fDragged != kNone) {
        POINT pointer = place;
        ClientToScreen(window, &pointer);
        // The image list wants screen coordinates here, since ImageList_DragEnter was given no
        // window.
        ImageList_DragMove(pointer.x, pointer.y);
        if (const int target = FindTarget(place); std::exchange(fTarget, target) != target)
            Redraw();
    } else if (fPressed != kNone) {
        SetState(fPressed, TBSTATE_PRESSED, index == fPressed);
    } else {
        PointAt(IsUsable(index) ? index : kNone);
    }
}

void Toolbar::Release(POINT place) {
    if (fDragged != kNone)
        return Drop();
    const int index = LetGo();
    if (index == kNone || FindAt(place) != index)
        return;
    const TBBUTTON button = Get(index);
    // A button of a group stays checked when it is clicked again, while a plain one changes over.
    // The copy in button still has the state from before the click.
    if (button.fsStyle & TBSTYLE_CHECK)
        Check(index, button.fsStyle & TBSTYLE_GROUP || !(button.fsState & TBSTATE_CHECKED));
    SendMessage(GetListener(), WM_COMMAND, LOWORD(button.idCommand),
                reinterpret_cast<LPARAM>(window));
}

// --- Drags ---

void Toolbar::BeginDrag(int index, POINT place) {
    if (!Has(index))
        return;
    const int command = Get(index).idCommand;
    Tell(TBN_BEGINDRAG, index);
    // Handlers of both notifications may remove or reorder buttons, so after each one the index
    // must still hold the same command. If not, or if the listener refuses, TBN_ENDDRAG closes the
    // drag that TBN_BEGINDRAG announced.
    if (!Has(index) || Get(index).idCommand != command || !Tell(TBN_QUERYDELETE, index) ||
        !Has(index) || Get(index).idCommand != command) {
        Tell(TBN_ENDDRAG, index);
        return;
    }
    fDragged = fTarget = index;
    SetCapture(window);
    const RECT& from = fButtons[index].place;
    fDragImage = MakePicture(fImageSize, [&](HDC dc) { DrawPicture(dc, Get(index), 0, 0, false); });
    ImageList_BeginDrag(fDragImage, 0, static_cast<int>(place.x - from.left),
                        static_cast<int>(place.y - from.top));
    ClientToScreen(window, &place);
    ImageList_DragEnter(nullptr, place.x, place.y);
    Redraw();
}

// Before the button whose first half is there, or behind it.
int Toolbar::FindTarget(POINT place) {
    RECT area;
    GetClientRect(window, &area);
    if (!PtInRect(&area, place))
        return kNone;
    const int index = FindAt(place);
    if (index == kNone)
        return GetCount();
    const RECT& button = fButtons[index].place;
    return place.x < (button.left + button.right) / 2 ? index : index + 1;
}

// Ends whatever goes on, and returns the button that it was about.
int Toolbar::LetGo() {
    const int pressed = std::exchange(fPressed, kNone), dragged = std::exchange(fDragged, kNone);
    SetState(pressed, TBSTATE_PRESSED, false);
    if (dragged != kNone) {
        ImageList_DragLeave(nullptr);
        ImageList_EndDrag();
        ImageList_Destroy(std::exchange(fDragImage, nullptr));
        Redraw();
    }
    // With at most one of the two set, the sum is 2 * kNone just when neither is. The capture is
    // then left alone.
    if (pressed + dragged != 2 * kNone && GetCapture() == window)
        ReleaseCapture();
    return pressed != kNone ? pressed : dragged;
}

void Toolbar::Drop() {
    const int target = fTarget, from = LetGo();
    const int command = Get(from).idCommand;
    auto isThere = [&] { return Has(from) && Get(from).idCommand == command; };
    int now = from;
    if (target == kNone) {
        Delete(from);
        now = kNone;
    } else if (target != from && target != from + 1 && Tell(TBN_QUERYINSERT, target) && isThere()) {
        // Taking the button out lowers the index of those behind it by one: from 1 to target 4
        // ends at 3. The upper limit covers a handler that has removed other buttons meanwhile.
        now = std::min(target > from ? target - 1 : target, GetCount() - 1);
        Move(from, now);
    }
    if (now != from)
        Tell(TBN_TOOLBARCHANGE, now);
    Tell(TBN_ENDDRAG, now);
}

void Toolbar::GiveUp() {
    // Read before LetGo clears it. A plain press has announced no drag, so none is ended for it.
    const bool isDragged = fDragged != kNone;
    const int index = LetGo();
    if (isDragged)
        Tell(TBN_ENDDRAG, index);
}

}  // namespace platform
