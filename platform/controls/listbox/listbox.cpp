/*
 * Takes the window messages of a list box and sends each to the code that answers it. Handle deals
 * with window, input and scroll messages itself and passes those from LB_ADDSTRING to
 * LB_ITEMFROMPOINT to HandleItems; what that doesn't know goes on to HandleSelection, then to
 * HandlePlaces, and at last to Control::Handle. They share the items, the selection with its caret
 * and anchor, and the scroll position. While fAreBarsOld is set, bars and fTop may be stale, so
 * UpdateBars runs before a paint or an answer about places.
 */
#include "listbox.h"

#include "kernel/localedata.h"

namespace platform {

LRESULT ListBox::HandleItems(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam);
    switch (message) {
    case LB_ADDSTRING: return Add(lParam);
    case LB_INSERTSTRING: return Insert(index, lParam);
    case LB_DELETESTRING: return Delete(index);
    case LB_RESETCONTENT: return Reset(), 0;
    case LB_GETCOUNT: return fItems.GetCount();
    case LB_GETTEXT: return CopyText(index, reinterpret_cast<char*>(lParam));
    case LB_GETTEXTLEN: return CopyText(index, nullptr);
    case LB_FINDSTRING:
    case LB_FINDSTRINGEXACT: return Find(index, lParam, message == LB_FINDSTRINGEXACT);
    case LB_GETITEMDATA: return IsItem(index) ? static_cast<LRESULT>(fItems[index].data) : LB_ERR;
    case LB_SETITEMDATA:
        if (!IsItem(index))
            return LB_ERR;
        fItems[index].data = static_cast<ULONG_PTR>(lParam);
        return LB_OKAY;
    case LB_GETLOCALE: return fOrder;
    case LB_SETLOCALE: {
        const auto order = static_cast<LCID>(wParam);
        // The low word of a locale is its language and the high word its sorting, so the system's
        // language passes with other sortings too: where the default is 0x0409, 0x10409 passes at
        // once. Other languages pass if the locale has a name.
        if (LOWORD(order) != GetSystemDefaultLCID() && NameOfLocale(order).empty())
            return LB_ERR;
        return std::exchange(fOrder, order);
    }
    default: return HandleSelection(message, wParam, lParam);
    }
}

LRESULT ListBox::HandleSelection(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam), count = fItems.GetCount();
    switch (message) {
    case LB_GETCURSEL: return IsMultiple() ? fCaret : fSelected;
    case LB_SETCURSEL:
        // -1 is allowed and clears the selection. It also comes back as the result, where it
        // equals LB_ERR.
        if (IsMultiple() || (index != kNone && !IsItem(index)))
            return LB_ERR;
        if (index != fSelected)
            fTyped.End();
        Select(index);
        return index;
    case LB_SELECTSTRING: {
        const int found = Find(index, lParam, false);
        if (found != LB_ERR)
            Select(found);
        return found;
    }
    case LB_GETSEL: return IsItem(index) ? IsSelected(index) : LB_ERR;
    case LB_SETSEL: {
        const int item = static_cast<int>(lParam);
        if (!IsMultiple() || (item != kNone && !IsItem(item)))
            return LB_ERR;
        // An item of -1 stands for the whole list; anchor and caret then stay where they were.
        SelectRange(item == kNone ? 0 : item, item == kNone ? count - 1 : item, wParam, false);
        if (item != kNone) {
            fAnchor = item;
            SetCaret(item);
        }
        return LB_OKAY;
    }
    case LB_SELITEMRANGE:
    case LB_SELITEMRANGEEX: {
        if (!IsMultiple())
            return LB_ERR;
        const bool isShort = message == LB_SELITEMRANGE;
        const int first = isShort ? LOWORD(lParam) : index;
        const int last = isShort ? HIWORD(lParam) : static_cast<int>(lParam);
        // The short message packs both ends into 16-bit words and has the state in wParam. The
        // other has full-size ends and tells the state by their order: 2 and 5 select, 5 and 2
        // deselect, and SelectRange gets them in that reversed order.
        SelectRange(first, last, isShort ? wParam != 0 : first <= last, false);
        return LB_OKAY;
    }
    case LB_GETSELCOUNT: return CopySelection(count, nullptr);
    case LB_GETSELITEMS: return CopySelection(index, reinterpret_cast<int*>(lParam));
    case LB_GETANCHORINDEX: return fAnchor;
    case LB_SETANCHORINDEX: return fAnchor = IsItem(index) ? index : kNone, LB_OKAY;
    case LB_GETCARETINDEX: return fCaret;
    case LB_SETCARETINDEX:
        if (!IsItem(index))
            return LB_ERR;
        SetCaret(index);
        return LB_OKAY;
    default: return HandlePlaces(message, wParam, lParam);
    }
}

LRESULT ListBox::HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam);
    // With stale bars fTop may lie beyond the last possible top. UpdateBars clamps it, so the
    // answers below agree with what gets painted.
    if (message >= LB_GETTOPINDEX && message <= LB_ITEMFROMPOINT && fAreBarsOld)
        UpdateBars();
    switch (message) {
    case LB_GETTOPINDEX: return fTop;
    case LB_SETTOPINDEX:
        if (!IsItem(index))
            return LB_ERR;
        ScrollTo(index, fLeft);
        return LB_OKAY;
    case LB_GETITEMRECT:
        if (!IsItem(index))
            return LB_ERR;
        *reinterpret_cast<RECT*>(lParam) = GetPlace(index);
        return LB_OKAY;
    case LB_ITEMFROMPOINT: {
        bool isOutside;
        const int item = FindItem(PlaceFrom(lParam), isOutside);
        // The item is in the low word, and the high word is 1 if the point lies outside: item 7
        // then gives 0x10007. An empty list has item -1, which gives 0x1FFFF.
        return static_cast<LRESULT>(static_cast<DWORD>(MAKELONG(item, isOutside || item < 0)));
    }
    case LB_GETITEMHEIGHT:
        return !HasHeights() ? fItemHeight : IsItem(index) ? fItems[index].height : LB_ERR;
    case LB_SETITEMHEIGHT: {
        const int height = static_cast<int>(lParam);
        // fItemHeight is a divisor in GetRows and FitHeight, so it must stay at least 1.
        if (height < 1 || (HasHeights() && !IsItem(index)))
            return LB_ERR;
        (HasHeights() ? fItems[index].height : fItemHeight) = height;
        FitHeight();
        // FitHeight may resize the window, and the WM_SIZE sent meanwhile leaves the bars alone,
        // so they are set afterwards.
        UpdateBars();
        Redraw();
        return LB_OKAY;
    }
    case LB_GETHORIZONTALEXTENT: return fExtent;
    case LB_SETHORIZONTALEXTENT:
        fExtent = std::max(index, 0);
        ScrollTo(fTop, fLeft);
        UpdateBars();
        return 0;
    case LB_SETCOLUMNWIDTH:
        fColumnWidth = std::max(index, 0);
        UpdateBars();
        Redraw();
        return 0;
    case LB_SETTABSTOPS: {
        auto* stops = reinterpret_cast<const int*>(lParam);
        fTabs.assign(stops, stops + (stops ? wParam : 0));
        // Stops come in quarters of the average character width: with a base unit of 8, 32 becomes
        // 64 pixels. DrawContents divides by a single stop, so none may be 0.
        for (int& stop : fTabs)
            stop = std::max(1, stop * LOWORD(GetDialogBaseUnits()) / 4);
        Redraw();
        return TRUE;
    }
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT ListBox::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    if (message >= LB_ADDSTRING && message <= LB_ITEMFROMPOINT)
        return HandleItems(message, wParam, lParam);
    switch (message) {
    case WM_CREATE: return Create(), 0;
    case WM_DESTROY: return Reset(), 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SIZE:
        FitHeight();
        UpdateBars();
        Redraw();
        return 0;
    case WM_SHOWWINDOW: fTyped.End(); break;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        Measure();
        FitHeight();
        UpdateBars();
        return 0;
    case WM_SETREDRAW:
        DefWindowProc(window, message, wParam, lParam);
        if (wParam && fAreBarsOld)
            Redraw();
        return 0;
    case WM_PAINT:
        // Draw begins at fTop, so that has to be valid before the base class paints.
        if (fAreBarsOld)
            UpdateBars();
        break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        // The keys need an item to start from; nothing is selected by this.
        if (message == WM_SETFOCUS && fCaret == kNone && fItems.GetCount())
            fCaret = 0;
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        Tell(message == WM_SETFOCUS ? LBN_SETFOCUS : LBN_KILLFOCUS);
        return 0;
    case WM_KEYDOWN: PressKey(wParam); break;
    case WM_CHAR: return Type(static_cast<char>(wParam)), 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: return Press(place, message == WM_LBUTTONDBLCLK), 0;
    case WM_MOUSEMOVE:
        if (fIsHeld)
            DragTo(place);
        return 0;
    case WM_LBUTTONUP:
    case WM_CAPTURECHANGED: return Release(place), 0;  // what is chosen by now stays so
    // A pointer held still sends no moves, so the timer repeats the drag. Its message carries no
    // point, hence the question to the system.
    case WM_TIMER: {
        POINT pointer;
        GetCursorPos(&pointer);
        ScreenToClient(window, &pointer);
        if (fIsHeld)
            DragTo(pointer);
        return 0;
    }
    case WM_HSCROLL:
    case WM_VSCROLL: return Scroll(message == WM_VSCROLL ? SB_VERT : SB_HORZ, LOWORD(wParam)), 0;
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

void RegisterListBox() {
    RegisterControl("LISTBOX", HandleControl<ListBox>);
}

}  // namespace platform
