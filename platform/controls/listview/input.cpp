// How a person uses a list view: keys, clicks, frames drawn around items, drags, in-place editing.
#include <algorithm>
#include <cstdlib>

#include "listview.h"

namespace platform {
namespace {

// Turns key presses, mouse messages and timer ticks into changes of focus, selection, scroll
// position and label text. A press fills fPress with what it began on; movement may turn that into
// a drag or a frame, and the release finishes whatever is left of it. Many steps report to the
// parent, whose handler can delete items or destroy the window, so indices and the window are
// tested again after such calls. The timers drive scrolling under a frame, the delay before a
// label is edited and the delay over a pointed item.
enum Timer : UINT_PTR { kScrollTimer = 1, kEditTimer, kPointTimer };

// GetKeyState sets the high bit of its SHORT for a key that is down, which makes the result
// negative. It tells the state as of the message being handled, not of this instant.
bool IsHeld(int key) {
    return GetKeyState(key) < 0;
}

}  // namespace

// --- Keys ---

// Moves the focus as a key does, and the selection with it.
void ListView::MoveTo(int index, bool withShift, bool withControl) {
    // Callers rely on this: a search that found nothing, or the first and last places of an empty
    // view, end here without effect.
    if (!Has(index))
        return;
    if (IsSingle() || (!withShift && !withControl)) {
        fAnchor = index;
        SelectOnly(index, index, index);
    } else if (!withShift) {
        // Control alone moves only the focus. Selection and anchor stay, so that PressSpace can
        // then switch single items on and off.
        SetState(index, LVIS_FOCUSED, LVIS_FOCUSED);
    } else {
        if (!Has(fAnchor))
            fAnchor = Has(fFocus) ? fFocus : index;
        // The anchor stays while the other end moves. With the anchor at 3, going to 6 selects 3
        // to 6, and going back to 5 leaves 3 to 5.
        SelectOnly(fAnchor, index, index);
    }
    EnsureVisible(index, false);
}

void ListView::PressKey(WPARAM key, LPARAM flags) {
    // A key ends the wait begun by a click on a label, or the editor would open after the user has
    // gone on to something else.
    KillTimer(window, kEditTimer);
    NMLVKEYDOWN record{{}, static_cast<WORD>(key), static_cast<UINT>(flags)};
    Report(LVN_KEYDOWN, record.hdr);
    // The handler of LVN_KEYDOWN may have destroyed the window.
    if (!IsWindow(window))
        return;
    Refresh();
    const int last = fItems.GetCount() - 1;
    const bool withControl = IsHeld(VK_CONTROL);
    auto moveTo = [&](int index) { MoveTo(index, IsHeld(VK_SHIFT), withControl); };
    auto moveBeside = [&](UINT direction) {
        moveTo(Has(fFocus) ? FindBeside(fFocus, direction) : 0);
    };
    auto movePage = [&](int by) {
        if (last < 0)
            return;
        // Steps are one less than a page. With 10 rows shown from row 20 and the focus at 22, the
        // first press goes to 29, the last row shown, and the next to 29 + 9 = 38, or to the last
        // item if that comes first.
        if (!IsPlaced()) {
            // To the end of the page first, then by pages.
            const int page = std::max(GetPage() - 1, 1), top = GetTop();
            const int edge = by < 0 ? top : std::min(top + GetPage() - 1, last);
            const bool isBefore = by < 0 ? fFocus > edge : fFocus < edge;
            return moveTo(isBefore ? edge : std::clamp(fFocus + by * page, 0, last));
        }
        if (!Has(fFocus))
            return moveTo(0);
        const RECT cell = GetCell(fFocus);
        int found = fFocus;
        // Walks from neighbour to neighbour until a cell lies more than one room height away, and
        // keeps the last one within it. The walk starts at the focus itself, so the focus stays
        // where it is if nothing lies that way.
        for (int next = found;
             next != kNoItem && std::abs(GetCell(next).top - cell.top) <= GetRoom().cy;
             next = FindBeside(next, by < 0 ? LVNI_ABOVE : LVNI_BELOW))
            found = next;
        moveTo(found);
    };
    switch (key) {
    case VK_UP: return moveBeside(LVNI_ABOVE);
    case VK_DOWN: return moveBeside(LVNI_BELOW);
    case VK_LEFT:
    case VK_RIGHT:
        if (IsReport())
            return ScrollBy(SB_HORZ, key == VK_LEFT ? SB_LINEUP : SB_LINEDOWN);
        return moveBeside(key == VK_LEFT ? LVNI_TOLEFT : LVNI_TORIGHT);
    case VK_PRIOR: return movePage(-1);
    case VK_NEXT: return movePage(1);
    case VK_HOME: return moveTo(0);
    case VK_END: return moveTo(last);
    case VK_SPACE: return PressSpace();
    case VK_RETURN: Report(NM_RETURN); return;
    case VK_F2:
        if (GetStyle() & LVS_EDITLABELS && Has(fFocus) && !fLabel.GetField())
            EditLabel(fFocus);
        return;
    case VK_ADD:
        for (int i = 0; withControl && IsReport() && i < fColumns->GetCount(); i++)
            SetColumnWidth(i, LVSCW_AUTOSIZE);
        return;
    default: return;
    }
}

// Space is first a letter of a text being typed, then a switch for check boxes, and only then a
// selection key. Holding Control skips the first two.
void ListView::PressSpace() {
    if (!Has(fFocus))
        return;
    if (fLetters.IsGoingOn() && !IsHeld(VK_CONTROL))
        return;  // it is within a text
    if (fExtended & LVS_EX_CHECKBOXES && !IsHeld(VK_CONTROL))
        return Toggle(fFocus);
    fAnchor = fFocus;
    // The inverted state is cut down to the selected bit by the mask, so this flips the selection
    // and leaves all other bits alone.
    if (IsHeld(VK_CONTROL))
        SetState(fFocus, ~fItems[fFocus].state, LVIS_SELECTED);
    else
        SetState(fFocus, LVIS_SELECTED, LVIS_SELECTED);
}

// Any state image other than the checked one counts as unchecked and turns into checked. The index
// is used unchecked, so callers test it first.
void ListView::Toggle(int index) {
    const bool isChecked = (fItems[index].state & LVIS_STATEIMAGEMASK) == kChecked;
    SetState(index, isChecked ? kUnchecked : kChecked, LVIS_STATEIMAGEMASK);
}

void ListView::Type(char letter) {
    constexpr char kAll = 1;
    if (letter == kAll) {
        SetAllStates(LVIS_SELECTED, LVIS_SELECTED);
        return;
    }
    fLetters.Add(letter, [&](const std::string& beginning, bool goesOn) {
        if (!fItems.GetCount())
            return false;
        // When goesOn is set the search starts one past the focus; otherwise the focused item
        // itself may match. The remainder brings a start past the end back to the top: with 10
        // items and the focus at 9, 10 becomes 0.
        const int start = Has(fFocus) ? fFocus + goesOn : 0;
        const int found = FindText(start % fItems.GetCount(), beginning, false, true);
        MoveTo(found, false, false);
        return found != kNoItem;
    });
}

// --- Buttons ---

void ListView::PressItem(int index, UINT flags) {
    const bool withShift = IsHeld(VK_SHIFT) && !IsSingle();
    const bool withControl = IsHeld(VK_CONTROL) && !IsSingle();
    const bool isSelected = fItems[index].state & LVIS_SELECTED;
    const bool isLeft = fPress.button == VK_LBUTTON;
    if (withShift) {
        if (!Has(fAnchor))
            fAnchor = Has(fFocus) ? fFocus : index;
        // Kept apart from fAnchor, which may move or be cleared when handlers insert or delete
        // items during the loop.
        const int anchor = fAnchor;
        if (!withControl)
            return SelectOnly(anchor, index, index);
        // Shift with Control adds the range to what is selected, where Shift alone replaces it.
        for (int i = std::min(anchor, index); i <= std::max(anchor, index); i++)
            SetState(i, LVIS_SELECTED, LVIS_SELECTED);
        SetState(index, LVIS_FOCUSED, LVIS_FOCUSED);
        return;
    }
    fAnchor = index;
    // An unselected item is selected at the press already, so that a drag begun from here takes it
    // along.
    if (!isSelected && !withControl)
        return SelectOnly(index, index, index);
    // What is selected can be dragged with all others; only a click changes it.
    fPress.togglesAtEnd = isLeft && withControl && isSelected;
    fPress.selectsAtEnd = isLeft && !withControl;
    // Tested before SetState below changes the focus: only a click on the label of an item that
    // was already focused and the sole one selected may open the editor.
    fPress.mayEdit = isLeft && !withControl && fSelected == 1 && index == fFocus &&
                     flags == LVHT_ONITEMLABEL && GetStyle() & LVS_EDITLABELS;
    SetState(index, LVIS_FOCUSED | LVIS_SELECTED, LVIS_FOCUSED | LVIS_SELECTED);
}

void ListView::Press(POINT place, int button, bool isSecond) {
    KillTimer(window, kEditTimer);
    GiveUp();
    // Read before the view takes the focus, since a click that merely brings the focus here must
    // not start editing.
    const bool hadFocus = HasFocus();
    if (!hadFocus)
        SetFocus(window);
    UINT flags;
    const int index = HitTest(place, flags);
    // Set after SetFocus, whose handlers may change the items, and before PressItem, which reads
    // the button and adds its flags to this record.
    fPress = {button, place, index, isSecond};
    SetCapture(window);
    // A click on a check box moves the focus and toggles the box but leaves the selection alone.
    // The item is tested again because the focus change is reported.
    if (index != kNoItem && flags == LVHT_ONITEMSTATEICON && fExtended & LVS_EX_CHECKBOXES &&
        button == VK_LBUTTON) {
        SetState(index, LVIS_FOCUSED, LVIS_FOCUSED);
        if (Has(index))
            Toggle(index);
    } else if (index != kNoItem) {
        PressItem(index, flags);
        fPress.mayEdit &= hadFocus && !isSecond;
    } else if (!IsHeld(VK_SHIFT) && !IsHeld(VK_CONTROL)) {
        // A click on empty space clears the selection; the focus stays. With Shift or Control held
        // nothing is cleared, so a frame can add to it.
        for (int i = FindSelected(0); i != kNoItem; i = FindSelected(i + 1))
            SetState(i, 0, LVIS_SELECTED);
    }
}

void ListView::MovePointer(POINT place) {
    if (fHasFrame)
        return DrawFrameTo(place);
    UINT flags;
    if (!fPress.button) {
        if (fExtended & LVS_EX_TRACKSELECT)
            Track(HitTest(place, flags));
        return;
    }
    // Until the pointer has gone the system's drag distance on at least one axis, the press still
    // counts as a click.
    if (std::abs(place.x - fPress.place.x) < GetSystemMetrics(SM_CXDRAG) &&
        std::abs(place.y - fPress.place.y) < GetSystemMetrics(SM_CYDRAG))
        return;
    if (fPress.item == kNoItem) {
        if (fPress.button == VK_LBUTTON && !IsSingle()) {
            BeginFrame();
            DrawFrameTo(place);
        }
        return;
    }
    // The program may run a whole drag before it returns.
    const auto press = std::exchange(fPress, {});
    // fPress is emptied before this, so a release that arrives after the drag matches no button
    // and reports no click.
    ReleaseCapture();
    Tell(press.button == VK_LBUTTON ? LVN_BEGINDRAG : LVN_BEGINRDRAG, press.item, 0, press.place);
}

void ListView::Release(POINT place, int button) {
    if (fPress.button != button)
        return;
    // Copied out first, because GiveUp empties fPress.
    const auto press = std::exchange(fPress, {});
    const bool hadFrame = fHasFrame;
    GiveUp();
    if (GetCapture() == window)
        ReleaseCapture();
    if (Has(press.item) && press.togglesAtEnd)
        SetState(press.item, 0, LVIS_SELECTED);
    else if (Has(press.item) && press.selectsAtEnd)
        SelectOnly(press.item, press.item, press.item);
    if (button == VK_LBUTTON) {
        // Waits out the double-click time. A second press within it kills the timer in Press, so a
        // double click does not open the editor.
        if (press.mayEdit)
            SetTimer(window, kEditTimer, GetDoubleClickTime(), nullptr);
        if (!hadFrame)
            Report(press.isSecond ? NM_DBLCLK : NM_CLICK);
        return;
    }
    // A handler that returns nonzero has dealt with the click, and no context menu is asked for.
    if (Report(press.isSecond ? NM_RDBLCLK : NM_RCLICK) || !IsWindow(window))
        return;
    ClientToScreen(window, &place);
    OpenContextMenu(MAKELONG(place.x, place.y));
}

// The parent gets it at once: a program that sees the view's own messages would open two.
void ListView::OpenContextMenu(LPARAM place) const {
    SendMessage(GetListener(), WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window), place);
}

// May be called at any time: without a frame it only empties fPress. It does not let go of the
// mouse capture, which is left to the callers.
void ListView::GiveUp() {
    fPress = {};
    if (!std::exchange(fHasFrame, false))
        return;
    KillTimer(window, kScrollTimer);
    Redraw();
}

// --- Frames around items ---

void ListView::BeginFrame() {
    // Remembers the selection that the frame works against. Without Shift or Control every item
    // counts as unselected before.
    const bool adds = IsHeld(VK_CONTROL) || IsHeld(VK_SHIFT);
    for (int i = 0; i < fItems.GetCount(); i++)
        fItems[i].wasSelected = adds && fItems[i].state & LVIS_SELECTED;
    // Held in sheet coordinates, so the starting corner stays with the items while the view
    // scrolls. Right and bottom are the moving corner and may be less than left and top.
    const POINT start = ToSheet(fPress.place);
    fFrame = {start.x, start.y, start.x, start.y};
    fHasFrame = true;
    SetTimer(window, kScrollTimer, 50, nullptr);
}

// Puts the corners in order and includes the last pixel: from (40, 30) to (10, 50) gives 10, 30,
// 41, 51. A frame without extent is still one pixel wide and high, and so not empty.
RECT ListView::GetFrame() const {
    RECT frame = Ordered(fFrame);
    return {frame.left, frame.top, frame.right + 1, frame.bottom + 1};
}

void ListView::DrawFrameTo(POINT place) {
    const SIZE room = GetRoom();
    // The view goes on while the pointer is held beside it.
    auto beyond = [](LONG at, LONG start, LONG end) { return at < start ? -1 : at >= end; };
    constexpr int kStep = 20;
    const int dx = beyond(place.x, 0, room.cx) * (GetView() == LVS_LIST ? fCell.cx : kStep);
    const int dy =
        beyond(place.y, fHeaderHeight, fHeaderHeight + room.cy) * (IsReport() ? fRowHeight : kStep);
    if (dx || dy)
        ScrollTo({fOrigin.x + dx, fOrigin.y + dy});
    // Taken after scrolling, so it uses the new origin. That is how the frame grows under a
    // pointer that is held still.
    const POINT end = ToSheet({std::clamp<LONG>(place.x, 0, room.cx),
                               std::clamp<LONG>(place.y, fHeaderHeight, fHeaderHeight + room.cy)});
    if (end.x == fFrame.right && end.y == fFrame.bottom)
        return;
    const RECT before = GetFrame();
    fFrame.right = end.x;
    fFrame.bottom = end.y;
    // The union of old and new frame also covers the items the frame has just left, which must get
    // their former state back.
    const RECT frame = GetFrame(), both = Union(before, frame), dirty = ToWindow(both);
    InvalidateRect(window, &dirty, false);
    const RECT inWindow = ToWindow(frame);
    const auto [first, last] = GetRange(both);
    for (int i = first; i <= last && Has(i); i++) {
        bool isInside = !IsEmpty(Intersection(GetCell(i), frame));
        // Where rows are not full, the empty part of a cell does not count: the frame has to touch
        // text or icon. These parts are in window coordinates, hence the converted frame.
        if (isInside && !HasFullRows()) {
            const Parts parts = GetParts(i);
            isInside = !IsEmpty(Intersection(parts.text, inWindow)) ||
                       !IsEmpty(Intersection(parts.icon, inWindow));
        }
        // Being inside flips the remembered state. An item selected before a Control frame goes
        // off inside it and comes back on when the frame leaves it.
        if (Has(i))
            SetState(i, isInside != fItems[i].wasSelected ? LVIS_SELECTED : 0, LVIS_SELECTED);
    }
}

// --- Waiting ---

void ListView::Track(int index) {
    const int before = std::exchange(fPointedAt, index);
    if (before == index)
        return;
    RedrawItem(before);
    RedrawItem(index);
    WatchPointer();
    constexpr UINT kPatience = 400;
    // Each change of item starts the wait anew, so only resting on one item lets it run out.
    KillTimer(window, kPointTimer);
    if (index != kNoItem)
        SetTimer(window, kPointTimer, kPatience, nullptr);
}

void ListView::HandleTimer(UINT_PTR timer) {
    if (timer == kScrollTimer && fHasFrame) {
        POINT pointer;
        GetCursorPos(&pointer);
        ScreenToClient(window, &pointer);
        return DrawFrameTo(pointer);
    }
    // The edit and pointing timers are meant to run once, while Windows repeats a timer until it
    // is killed. A scroll tick without a frame ends here too.
    KillTimer(window, timer);
    if (timer == kEditTimer && HasFocus() && Has(fFocus))
        EditLabel(fFocus);
    else if (timer == kPointTimer && Has(fPointedAt))
        MoveTo(fPointedAt, IsHeld(VK_SHIFT), false);
}

// --- Label editing ---

HWND ListView::EditLabel(int index) {
    // Closing an earlier field can report to the parent through EndEdit, so the index and window
    // are tested only afterwards.
    fLabel.Close(true);
    if (!Has(index) || !IsWindow(window))
        return nullptr;
    if (!HasFocus())
        SetFocus(window);
    SetState(index, LVIS_FOCUSED, LVIS_FOCUSED);
    EnsureVisible(index, false);
    if (!Has(index))
        return nullptr;
    std::string text = Show(index, 0, LVIF_TEXT).text;
    // The field exists before LVN_BEGINLABELEDIT is sent, so a handler can reach it, but it is
    // shown only once the parent has agreed.
    fLabel.Open(window, text.c_str(), [this](const char* changed) { EndEdit(changed); });
    if (!Has(index))
        return fLabel.Drop(), nullptr;
    fEdited = index;
    NMLVDISPINFO record{};
    LVITEM& item = record.item;
    item.mask = LVIF_TEXT | LVIF_PARAM | LVIF_STATE | LVIF_IMAGE;
    item.iItem = index;
    item.pszText = text.data();
    item.cchTextMax = static_cast<int>(text.size() + 1);
    item.state = GetState(index);
    item.iImage = fItems[index].label.image;
    item.lParam = fItems[index].data;
    // Nonzero refuses the edit. fEdited is tested rather than index, since Follow moves it along
    // with the item and Delete clears it.
    if (Report(LVN_BEGINLABELEDIT, record.hdr) || !Has(fEdited)) {
        fLabel.Drop();
        fEdited = kNoItem;
        return nullptr;
    }
    RedrawItem(fEdited);
    return fLabel.Show(GetEditedPlace(), GetView() == LVS_ICON);
}

// Of the text itself; icons begin with a line of it.
RECT ListView::GetEditedPlace() {
    RECT place = GetParts(fEdited).text;
    // Icon labels get a field one text line high plus 2, however tall their text area is.
    const bool isIcon = GetView() == LVS_ICON;
    // Negative amounts shrink the rectangle: an icon's text from 10 to 90 is edited from 12 to 88.
    InflateRect(&place, isIcon ? -2 : -kMargin, 0);
    if (isIcon)
        place.bottom = place.top + fTextHeight + 2;
    return place;
}

// A null text means the edit was given up. The parent is told of that too, but nothing is stored.
void ListView::EndEdit(const char* text) {
    const int index = fEdited;
    if (!Has(index))
        return;
    std::string changed = text ? text : "";
    NMLVDISPINFO record{};
    LVITEM& item = record.item;
    item.mask = text ? LVIF_TEXT : 0;
    item.iItem = index;
    item.pszText = text ? changed.data() : nullptr;
    item.cchTextMax = text ? static_cast<int>(changed.size() + 1) : 0;
    item.lParam = fItems[index].data;
    const HWND field = fLabel.GetField();
    const bool isTaken = Report(LVN_ENDLABELEDIT, record.hdr);
    // A text that is refused may be edited again at once.
    if (fLabel.GetField() != field)
        return;
    // Read again instead of using index, as the handler may have moved or deleted the item.
    const int edited = std::exchange(fEdited, kNoItem);
    if (!isTaken || !text || !Has(edited))
        return;
    // An owner that keeps the texts itself is told to keep this one.
    if (fItems[edited].label.asksForText) {
        item.iItem = edited;
        Report(LVN_SETDISPINFO, record.hdr);
    } else {
        LVITEM own{};
        own.mask = LVIF_TEXT;
        own.iItem = edited;
        own.pszText = changed.data();
        Set(own);
    }
}

}  // namespace platform
