// What a person does with a tree view.
#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "kernel/text.h"
#include "treeview.h"

namespace platform {
namespace {

// SetTimer, KillTimer and WM_TIMER must agree on this number, since it is how HandleInput tells
// the timer that begins an edit from others.
constexpr UINT_PTR kEditTimer = 1;

bool IsDown(int key) {
    return GetKeyState(key) < 0;
}

}  // namespace

// --- Keys ---

void TreeView::GoTo(const TreeItem* item) {
    if (item)
        Select(item->handle, TVC_BYKEYBOARD);
}

// What a person opens or closes is seen as far as there is room.
void TreeView::OpenByPerson(HTREEITEM handle, UINT action) {
    if (Expand(handle, action))
        ShowBranch(handle);
}

// An open item with children closes first and keeps the caret, and only the next press goes to the
// parent. A closed item at level 0 stays as it is, since its parent is the root, which has no
// handle.
void TreeView::GoOutwards() {
    const TreeItem* item = fItems.Find(fCaret);
    if (item && item->first && item->IsExpanded())
        return OpenByPerson(fCaret, TVE_COLLAPSE);
    if (item && item->level > 0)
        GoTo(item->parent);
}

void TreeView::GoInwards() {
    const TreeItem* item = fItems.Find(fCaret);
    if (item && item->first && item->IsExpanded())
        return GoTo(item->first);
    OpenByPerson(fCaret, TVE_EXPAND);
}

// Walks the branch with a stack of handles rather than pointers: Find gives null for an item that
// has gone meanwhile, and then nothing is pushed. The children are read after Expand, so the walk
// also meets those that came with it.
void TreeView::OpenAll(HTREEITEM handle) {
    std::vector<HTREEITEM> waiting{handle};
    while (!waiting.empty()) {
        const HTREEITEM next = waiting.back();
        waiting.pop_back();
        Expand(next, TVE_EXPAND);
        const TreeItem* item = fItems.Find(next);
        // Pushed from last to first, so that the first child is popped next and the branch opens
        // from the top down.
        for (const TreeItem* child = item ? item->last : nullptr; child; child = child->previous)
            waiting.push_back(child->handle);
    }
    ShowBranch(handle);
}

// With Ctrl the keys only look around.
bool TreeView::ScrollByKey(WPARAM key) {
    static constexpr struct {
        WPARAM key;
        int bar, code;
    } kKeys[] = {
        {VK_UP, SB_VERT, SB_LINEUP},    {VK_DOWN, SB_VERT, SB_LINEDOWN},
        {VK_PRIOR, SB_VERT, SB_PAGEUP}, {VK_NEXT, SB_VERT, SB_PAGEDOWN},
        {VK_HOME, SB_VERT, SB_TOP},     {VK_END, SB_VERT, SB_BOTTOM},
        {VK_LEFT, SB_HORZ, SB_LINEUP},  {VK_RIGHT, SB_HORZ, SB_LINEDOWN},
    };
    const auto found = std::ranges::find(kKeys, key, [](auto& each) { return each.key; });
    if (!IsDown(VK_CONTROL) || found == std::end(kKeys))
        return false;
    Scroll(found->bar, found->code);
    return true;
}

void TreeView::PressKey(WPARAM key) {
    NMTVKEYDOWN record{{}, static_cast<WORD>(key), 0};
    // The parent hears of the key first and may change the tree in answer. The rows, the caret and
    // the page are therefore looked up only afterwards.
    Report(TVN_KEYDOWN, record.hdr);
    Arrange();
    const int last = fItems.CountRows() - 1;
    if (ScrollByKey(key) || last < 0)
        return;
    const TreeItem* caret = fItems.Find(fCaret);
    // Without a caret the row is -1: Down then goes to row 0, and Up asks for -2, which goTo
    // clamps to 0.
    const int row = caret ? caret->row : -1;
    // With ten rows on a page a step is 9. If fTop is 5 and the caret is in row 8, Page Down goes
    // to row 14, the last one in sight, and the next press to 23.
    const int page = std::max(GetPage() - 1, 1);
    auto goTo = [&](int wanted) { GoTo(fItems.GetRow(std::clamp(wanted, 0, last))); };
    switch (key) {
    case VK_UP: return goTo(row - 1);
    case VK_DOWN: return goTo(row + 1);
    // To the end of the page first, then by pages.
    case VK_PRIOR: return goTo(row > fTop ? fTop : row - page);
    case VK_NEXT: return goTo(row < fTop + page ? fTop + page : row + page);
    case VK_HOME: return goTo(0);
    case VK_END: return goTo(last);
    case VK_LEFT: return GoOutwards();
    case VK_RIGHT: return GoInwards();
    case VK_BACK:
        if (caret && caret->level > 0)
            GoTo(caret->parent);
        return;
    // Keys that open and close are no part of a text. The character that follows does it.
    case VK_ADD:
    case VK_SUBTRACT:
    case VK_MULTIPLY: return fTyped.End();
    case VK_RETURN: Report(NM_RETURN); return;
    case VK_F2:
        if (GetStyle() & TVS_EDITLABELS)
            EditLabel(fCaret);
        return;
    default: return;
    }
}

void TreeView::Type(char character) {
    if (!fTyped.IsGoingOn() && fCaret)
        switch (character) {
        case '+': return OpenByPerson(fCaret, TVE_EXPAND);
        case '-': return OpenByPerson(fCaret, TVE_COLLAPSE);
        case '*': return OpenAll(fCaret);
        default: break;
        }
    fTyped.Add(character, [this](const std::string& beginning, bool goesOn) {
        const std::u16string wanted = Folded(beginning);
        const int count = fItems.CountRows();
        const TreeItem* caret = fItems.Find(fCaret);
        // With goesOn the search begins one row below the caret and tries the caret's own row
        // last. The modulo wraps around the end: of 5 rows, a start at 5 begins with row 0. An
        // empty tree never enters the loop, so nothing is divided by zero.
        const int start = caret ? caret->row + goesOn : 0;
        for (int i = 0; i < count; i++) {
            const TreeItem* item = fItems.GetRow((start + i) % count);
            if (Folded(item->text).starts_with(wanted)) {
                GoTo(item);
                return true;
            }
        }
        return false;
    });
}

// --- The pointer ---

void TreeView::LetGo() {
    // Cleared before ReleaseCapture, which sends WM_CAPTURECHANGED while it runs. fPressed stays,
    // because ReleaseRight and the timer still read it.
    fHeld = 0;
    KillTimer(window, kEditTimer);
    if (GetCapture() == window)
        ReleaseCapture();
}

void TreeView::Press(UINT message, POINT place) {
    // Asked before SetFocus, because a click that only brings the focus must not begin an edit.
    const bool hadFocus = HasFocus();
    LetGo();
    SetFocus(window);
    UINT part;
    const HTREEITEM item = FindItem(place, part);
    const bool isRight = message == WM_RBUTTONDOWN;
    if (!isRight && part == TVHT_ONITEMBUTTON)
        OpenByPerson(item, TVE_TOGGLE);
    // Taking the focus and opening a branch both let other code run, which may destroy the window.
    if (!IsWindow(window))
        return;
    fHeld = message;
    // A press on a button has no item here, so it selects nothing and DragTo finds nothing to
    // drag.
    fPressed = part == TVHT_ONITEMBUTTON ? nullptr : item;
    fPressedAt = place;
    // Compared before Select moves the caret, so that only a label that already had the caret
    // counts.
    fMayEdit = !isRight && hadFocus && item == fCaret && part == TVHT_ONITEMLABEL;
    SetCapture(window);
    if (isRight)
        return;
    if (fPressed)
        Select(fPressed, TVC_BYMOUSE);
}

void TreeView::DragTo(POINT place) {
    if (std::abs(place.x - fPressedAt.x) < GetSystemMetrics(SM_CXDRAG) &&
        std::abs(place.y - fPressedAt.y) < GetSystemMetrics(SM_CYDRAG))
        return;
    if (!fItems.Find(fPressed) || GetStyle() & TVS_DISABLEDRAGDROP)
        return;
    // Read before LetGo, which sets fHeld to 0. Later moves then no longer come here, so a press
    // begins at most one drag.
    const UINT code = fHeld == WM_RBUTTONDOWN ? TVN_BEGINRDRAG : TVN_BEGINDRAG;
    // The parent drags for as long as it hears of it.
    LetGo();
    Tell(code, 0, nullptr, fPressed, fPressedAt);
}

void TreeView::Release(POINT) {
    const bool mayEdit = fMayEdit && GetStyle() & TVS_EDITLABELS;
    LetGo();
    Report(NM_CLICK);
    // The edit waits for the double-click time. A second press goes through LetGo, which kills the
    // timer, so a double click doesn't end in an edit.
    if (mayEdit)
        SetTimer(window, kEditTimer, GetDoubleClickTime(), nullptr);
}

// The item that the menu is for is marked as long as it is open.
void TreeView::ReleaseRight(POINT place) {
    LetGo();
    fAsked = fPressed;
    Redraw();
    ClientToScreen(window, &place);
    if (!Report(NM_RCLICK))
        OpenMenu(place);
    fAsked = nullptr;
    Redraw();
}

// The parent has the menu; the view itself isn't asked for one.
void TreeView::OpenMenu(POINT place) {
    SendMessage(GetParent(window), WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window),
                MAKELONG(place.x, place.y));
}

// --- Messages ---

// Whether nobody else needs to know of it.
bool TreeView::HandleInput(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    switch (message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        KillTimer(window, kEditTimer);
        // F10 arrives as WM_SYSKEYDOWN, which is why both messages are handled here. In
        // WM_CONTEXTMENU the place -1, -1 stands for a menu asked for by key.
        if (wParam == VK_APPS || (wParam == VK_F10 && IsDown(VK_SHIFT)))
            return OpenMenu({-1, -1}), true;
        if (message == WM_KEYDOWN)
            PressKey(wParam);
        return false;
    case WM_CHAR: return Type(static_cast<char>(wParam)), true;
    case WM_LBUTTONDOWN: return Press(message, place), true;
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: return Press(WM_RBUTTONDOWN, place), true;
    case WM_LBUTTONDBLCLK: {
        UINT part;
        const HTREEITEM item = FindItem(place, part);
        if (part == TVHT_ONITEMBUTTON)
            return Press(WM_LBUTTONDOWN, place), true;
        // With fHeld at 0 the button's release that follows reports no NM_CLICK and starts no
        // timer.
        LetGo();
        if (!Report(NM_DBLCLK))
            OpenByPerson(item, TVE_TOGGLE);
        return true;
    }
    case WM_MOUSEMOVE:
        if (fHeld)
            DragTo(place);
        return true;
    case WM_LBUTTONUP:
        if (fHeld == WM_LBUTTONDOWN)
            Release(place);
        return true;
    case WM_RBUTTONUP:
        if (fHeld == WM_RBUTTONDOWN)
            ReleaseRight(place);
        return true;
    case WM_CAPTURECHANGED:
    case WM_CANCELMODE: fHeld = 0; return false;
    case WM_TIMER:
        if (wParam != kEditTimer)
            return false;
        // A timer repeats until it is killed, and the edit is to begin once.
        KillTimer(window, kEditTimer);
        if (HasFocus() && fPressed == fCaret)
            EditLabel(fCaret);
        return true;
    default: return false;
    }
}

}  // namespace platform
