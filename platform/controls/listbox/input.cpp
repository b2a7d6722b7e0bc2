// What a person does in a list.
#include "listbox.h"

namespace platform {

// Programs may choose the item for a key.
bool ListBox::AskForItem(UINT message, WPARAM key) {
    if (!(GetStyle() & LBS_WANTKEYBOARDINPUT))
        return false;
    const LRESULT answer =
        SendMessage(GetListener(), message, static_cast<DWORD>(MAKELONG(key, fCaret)),
                    reinterpret_cast<LPARAM>(window));
    if (answer >= 0 && IsItem(static_cast<int>(answer)))
        MoveTo(static_cast<int>(answer));
    return answer != -1;
}

// Moves the caret as a key does, and the selection with it.
void ListBox::MoveTo(int index, bool withShift, bool withControl) {
    if (!fItems.GetCount())
        return;
    index = std::clamp(index, 0, fItems.GetCount() - 1);
    if (!IsMultiple()) {
        const bool isNew = index != fSelected;
        Select(index);
        if (isNew)
            Tell(LBN_SELCHANGE);
        return;
    }
    if (!IsExtended() || (withControl && !withShift))
        return SetCaret(index);
    if (!withShift || fAnchor == kNone)
        fAnchor = withShift && fCaret != kNone ? fCaret : index;
    SelectRange(fAnchor, index, true, true);
    SetCaret(index);
    Tell(LBN_SELCHANGE);
}

void ListBox::PressSpace() {
    if (!IsMultiple() || !IsItem(fCaret))
        return;
    const bool isSelected =
        IsExtended() && GetKeyState(VK_CONTROL) >= 0 ? true : !fItems[fCaret].isSelected;
    SelectRange(fCaret, fCaret, isSelected, IsExtended() && GetKeyState(VK_CONTROL) >= 0);
    fAnchor = fCaret;
    Tell(LBN_SELCHANGE);
}

void ListBox::PressKey(WPARAM key) {
    if (AskForItem(WM_VKEYTOITEM, key))
        return;
    const int caret = fCaret, page = std::max(GetPage() - 1, 1);
    const bool isSideways = key == VK_LEFT || key == VK_RIGHT;
    if (isSideways && !HasColumns() && GetStyle() & WS_HSCROLL)
        return Scroll(SB_HORZ, key == VK_LEFT ? SB_LINEUP : SB_LINEDOWN);
    const int step = isSideways && HasColumns() ? GetRows() : 1;
    auto moveTo = [&](int index) {
        MoveTo(index, GetKeyState(VK_SHIFT) < 0, GetKeyState(VK_CONTROL) < 0);
    };
    switch (key) {
    case VK_UP:
    case VK_LEFT: return caret - step >= 0 || step == 1 ? moveTo(caret - step) : void();
    case VK_DOWN:
    case VK_RIGHT:
        return caret + step < fItems.GetCount() || step == 1 ? moveTo(caret + step) : void();
    // To the end of the page first, then by pages.
    case VK_PRIOR: return moveTo(caret > fTop ? fTop : caret - page);
    case VK_NEXT: {
        const int last = fTop + GetPage() - 1;
        return moveTo(caret < last ? last : caret + page);
    }
    case VK_HOME: return moveTo(0);
    case VK_END: return moveTo(fItems.GetCount() - 1);
    case VK_SPACE: return PressSpace();
    default: return;
    }
}

void ListBox::Type(char character) {
    constexpr char kAll = 1;
    if (character == kAll && IsMultiple()) {
        SelectRange(0, fItems.GetCount() - 1, true, true);
        return Tell(LBN_SELCHANGE);
    }
    if (!HasTexts()) {
        if (static_cast<BYTE>(character) >= ' ')
            AskForItem(WM_CHARTOITEM, static_cast<BYTE>(character));
        return;
    }
    fTyped.Add(character, [&](const std::string& beginning, bool goesOn) {
        const int after = goesOn ? fCaret : fCaret - 1;
        const int found = Find(after, reinterpret_cast<LPARAM>(beginning.c_str()), false);
        if (found != LB_ERR)
            MoveTo(found);
        return found != LB_ERR;
    });
}

void ListBox::Press(POINT place, bool isSecond) {
    const HWND wanted = GetWhole();
    if (GetFocus() != wanted && !IsChild(wanted, GetFocus()))
        SetFocus(wanted);
    bool isOutside;
    const int index = FindItem(place, isOutside);
    if (!IsItem(index) || GetStyle() & LBS_NOSEL)
        return;
    // Beneath the last item there is nothing.
    if (const RECT area = GetPlace(index); !PtInRect(&area, place))
        return;
    fIsHeld = true;
    // The first one counts for nothing when the program has chosen another item since.
    fIsSecond = isSecond && (IsMultiple() || index == fSelected);
    SetCapture(window);
    const bool withShift = GetKeyState(VK_SHIFT) < 0, withControl = GetKeyState(VK_CONTROL) < 0;
    fSelects = true;
    if (!IsMultiple())
        return Select(index);
    if (IsExtended() && withShift && IsItem(fAnchor)) {
        SelectRange(fAnchor, index, true, !withControl);
    } else {
        fAnchor = index;
        const bool toggles = withControl || !IsExtended();
        fSelects = !toggles || !fItems[index].isSelected;
        SelectRange(index, index, fSelects, !toggles);
    }
    SetCaret(index);
}

void ListBox::DragTo(POINT place) {
    constexpr UINT kPace = 50;
    bool isOutside;
    int index = FindItem(place, isOutside);
    const SIZE size = GetSize();
    const int step = HasColumns() ? 0 : place.y < 0 ? -1 : place.y >= size.cy;
    // The list goes on while the pointer is held above or below it.
    if (step) {
        SetTimer(window, 1, kPace, nullptr);
        index = step < 0 ? fTop - 1 : fTop + GetPage();
    } else {
        KillTimer(window, 1);
    }
    if (!fItems.GetCount())
        return;
    index = std::clamp(index, 0, fItems.GetCount() - 1);
    if (index == fCaret)
        return;
    if (!IsMultiple())
        return Select(index);
    if (IsExtended()) {
        SelectRange(fAnchor, index, fSelects, fSelects && GetKeyState(VK_CONTROL) >= 0);
        SetCaret(index);
    }
}

void ListBox::Release(POINT) {
    if (!std::exchange(fIsHeld, false))
        return;
    KillTimer(window, 1);
    if (GetCapture() == window)
        ReleaseCapture();
    // What was chosen may have been dragged elsewhere by now.
    if (IsMultiple() || fSelected != kNone)
        Tell(fIsSecond ? LBN_DBLCLK : LBN_SELCHANGE);
}

}  // namespace platform
