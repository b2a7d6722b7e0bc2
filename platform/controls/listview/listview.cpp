#include "listview.h"

#include <algorithm>

namespace platform {

ListView::~ListView() {
    DeleteDC(fRuler);
    DeleteObject(fBrush);
}

void ListView::Create() {
    Measure();
    Refresh();
}

void ListView::Adapt(DWORD formerStyle, Control& replaced) {
    Control::Adapt(formerStyle, replaced);
    const DWORD wanted = GetStyle() & (LVS_SORTASCENDING | LVS_SORTDESCENDING);
    if (!wanted || wanted == (formerStyle & (LVS_SORTASCENDING | LVS_SORTDESCENDING)))
        return;
    std::vector<int> order(fItems.GetCount());
    for (int i = 0; i < fItems.GetCount(); i++) {
        order[i] = i;
        fItems[i].key = MakeSortKey(fItems[i].label.text);
    }
    std::ranges::stable_sort(order, [&](int one, int two) {
        return wanted == LVS_SORTASCENDING ? fItems[one].key < fItems[two].key
                                           : fItems[two].key < fItems[one].key;
    });
    Reorder(order);
}

// Styles may change at any time.
void ListView::ChangeStyle(const STYLESTRUCT& change) {
    const DWORD changed = change.styleOld ^ change.styleNew;
    if (!(changed & 0xFFFF))
        return;
    if (changed & LVS_TYPEMASK) {
        fLabel.Close(true);
        fOrigin = {};
        for (int i = 0; i < fItems.GetCount(); i++)
            fItems[i].isPlaced = false;
    }
    Measure();
    Redraw();
}

DWORD ListView::SetExtended(DWORD mask, DWORD style) {
    constexpr DWORD kBuilt = LVS_EX_GRIDLINES | LVS_EX_SUBITEMIMAGES | LVS_EX_CHECKBOXES |
                             LVS_EX_TRACKSELECT | LVS_EX_HEADERDRAGDROP | LVS_EX_FULLROWSELECT;
    const DWORD before = fExtended;
    fExtended = (mask ? (before & ~mask) | (style & mask) : style) & kBuilt;
    if (fExtended & ~before & LVS_EX_CHECKBOXES)
        for (int i = 0; i < fItems.GetCount(); i++)
            if (UINT& state = fItems[i].state; !(state & LVIS_STATEIMAGEMASK))
                state |= kUnchecked;
    if (fExtended != before)
        Measure();
    return before;
}

LRESULT ListView::Tell(UINT code, int index, int column, POINT place) {
    NMLISTVIEW record{};
    record.iItem = index;
    record.iSubItem = column;
    record.ptAction = place;
    if (Has(index))
        record.lParam = fItems[index].data;
    return Report(code, record.hdr);
}

// --- Messages ---

LRESULT ListView::HandleItems(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam);
    auto* item = reinterpret_cast<LVITEM*>(lParam);
    switch (message) {
    case LVM_GETITEMCOUNT: return fItems.GetCount();
    case LVM_SETITEMCOUNT: return TRUE;  // there is room for any
    case LVM_INSERTITEM: return Insert(*item);
    case LVM_DELETEITEM: return Delete(index);
    case LVM_DELETEALLITEMS: return DeleteAll(), TRUE;
    case LVM_GETITEM: return Get(*item);
    case LVM_SETITEM: return Set(*item);
    case LVM_GETITEMTEXT: return CopyText(index, *item);
    case LVM_SETITEMTEXT: {
        LVITEM text{};
        text.mask = LVIF_TEXT;
        text.iItem = index;
        text.iSubItem = item->iSubItem;
        text.pszText = item->pszText;
        return Set(text);
    }
    case LVM_GETITEMSTATE:
        return Has(index) ? Show(index, 0, LVIF_STATE).state & static_cast<UINT>(lParam) : 0;
    case LVM_SETITEMSTATE:
        if (index != fFocus && item->state & item->stateMask & LVIS_FOCUSED)
            fLetters.End();
        return index == kNoItem ? SetAllStates(item->state, item->stateMask)
                                : SetState(index, item->state, item->stateMask);
    case LVM_GETCALLBACKMASK: return fAsked;
    case LVM_SETCALLBACKMASK: fAsked = static_cast<UINT>(wParam); return TRUE;
    case LVM_GETNEXTITEM: return FindNext(index, static_cast<UINT>(lParam));
    case LVM_FINDITEM: return Find(index, *reinterpret_cast<const LVFINDINFO*>(lParam));
    case LVM_GETSELECTEDCOUNT: return fSelected;
    case LVM_SORTITEMS:
        return Sort(reinterpret_cast<PFNLVCOMPARE>(lParam), static_cast<LPARAM>(wParam));
    case LVM_EDITLABEL:
        if (index != kNoItem)
            return reinterpret_cast<LRESULT>(EditLabel(index));
        fLabel.Close(false);
        return 0;
    case LVM_GETEDITCONTROL: return reinterpret_cast<LRESULT>(fLabel.GetField());
    default: return HandlePlaces(message, wParam, lParam);
    }
}

LRESULT ListView::HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam);
    auto* point = reinterpret_cast<POINT*>(lParam);
    Refresh();
    switch (message) {
    case LVM_GETITEMRECT: return lParam && GetRect(index, *reinterpret_cast<RECT*>(lParam));
    case LVM_GETITEMPOSITION: {
        if (!Has(index))
            return FALSE;
        const RECT cell = GetCell(index);
        *point = IsPlaced() ? fItems[index].place : POINT{cell.left, cell.top};
        return TRUE;
    }
    case LVM_SETITEMPOSITION:
    case LVM_SETITEMPOSITION32:
        if (!Has(index) || !IsPlaced())
            return FALSE;
        Move(index, message == LVM_SETITEMPOSITION32 ? *point : PlaceFrom(lParam));
        return TRUE;
    case LVM_HITTEST: {
        auto& test = *reinterpret_cast<LVHITTESTINFO*>(lParam);
        return test.iItem = HitTest(test.pt, test.flags);
    }
    case LVM_ENSUREVISIBLE: return EnsureVisible(index, lParam);
    case LVM_SCROLL: {
        const int dy = static_cast<int>(lParam);
        const int dx = GetView() == LVS_LIST ? index * static_cast<int>(fCell.cx) : index;
        ScrollTo({fOrigin.x + dx, fOrigin.y + (IsReport() ? dy / fRowHeight * fRowHeight : dy)});
        return TRUE;
    }
    case LVM_REDRAWITEMS:
        for (int i = std::max(index, 0); i <= static_cast<int>(lParam) && Has(i); i++)
            RedrawItem(i);
        return TRUE;
    case LVM_UPDATE:
        if (!Has(index))
            return FALSE;
        RedrawItem(index);
        Change();
        return TRUE;
    case LVM_ARRANGE: return Arrange(wParam), TRUE;
    case LVM_GETVIEWRECT:
        if (!IsPlaced())
            return FALSE;
        *reinterpret_cast<RECT*>(lParam) = ToWindow(GetSheet());
        return TRUE;
    case LVM_GETTOPINDEX: return GetTop();
    case LVM_GETCOUNTPERPAGE: return GetPage();
    case LVM_GETORIGIN:
        if (!IsPlaced())
            return FALSE;
        *point = fOrigin;
        return TRUE;
    case LVM_GETITEMSPACING: return MAKELONG(fCell.cx, fCell.cy);
    case LVM_CREATEDRAGIMAGE: return reinterpret_cast<LRESULT>(CreateDragImage(index, point));
    default: return HandleColumns(message, wParam, lParam);
    }
}

LRESULT ListView::HandleColumns(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam);
    auto* column = reinterpret_cast<LVCOLUMN*>(lParam);
    const auto color = static_cast<COLORREF>(lParam);
    auto setColor = [&](COLORREF& own) {
        own = color;
        Redraw();
        return TRUE;
    };
    auto tell = [](COLORREF own, int usual) {
        return own == CLR_DEFAULT ? GetSysColor(usual) : own;
    };
    switch (message) {
    case LVM_GETCOLUMN: return GetColumn(index, *column);
    case LVM_SETCOLUMN: return SetColumn(index, *column);
    case LVM_INSERTCOLUMN: return InsertColumn(index, *column);
    case LVM_DELETECOLUMN: return DeleteColumn(index);
    case LVM_GETCOLUMNWIDTH:
        return !IsReport() ? fCell.cx : fColumns->Has(index) ? (*fColumns)[index].width : 0;
    case LVM_SETCOLUMNWIDTH: return SetColumnWidth(index, static_cast<SHORT>(LOWORD(lParam)));
    case LVM_GETHEADER: return reinterpret_cast<LRESULT>(IsWindow(fHeader) ? fHeader : nullptr);
    case LVM_GETSTRINGWIDTH: return lParam ? MeasureText(reinterpret_cast<const char*>(lParam)) : 0;
    case LVM_GETEXTENDEDLISTVIEWSTYLE: return fExtended;
    case LVM_SETEXTENDEDLISTVIEWSTYLE:
        return SetExtended(static_cast<DWORD>(wParam), static_cast<DWORD>(lParam));
    case LVM_GETIMAGELIST: return reinterpret_cast<LRESULT>(wParam < 3 ? fImages[wParam] : nullptr);
    case LVM_SETIMAGELIST: {
        if (wParam >= 3)
            return 0;
        const HIMAGELIST before =
            std::exchange(fImages[wParam], reinterpret_cast<HIMAGELIST>(lParam));
        Measure();
        return reinterpret_cast<LRESULT>(before);
    }
    case LVM_GETBKCOLOR: return tell(fBack, COLOR_WINDOW);
    case LVM_SETBKCOLOR:
        DeleteObject(fBrush);
        fBrush = color == CLR_NONE || color == CLR_DEFAULT ? nullptr : CreateSolidBrush(color);
        return setColor(fBack);
    case LVM_GETTEXTCOLOR: return tell(fText, COLOR_WINDOWTEXT);
    case LVM_SETTEXTCOLOR: return setColor(fText);
    case LVM_GETTEXTBKCOLOR: return tell(fTextBack, COLOR_WINDOW);
    case LVM_SETTEXTBKCOLOR: return setColor(fTextBack);
    default: return 0;
    }
}

LRESULT ListView::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    if (message >= LVM_GETBKCOLOR && message <= LVM_GETEXTENDEDLISTVIEWSTYLE)
        return HandleItems(message, wParam, lParam);
    switch (message) {
    case WM_CREATE: return Create(), 0;
    case WM_DESTROY:
        DeleteAll();
        if (!(GetStyle() & LVS_SHAREIMAGELISTS))
            for (HIMAGELIST& images : fImages)
                ImageList_Destroy(std::exchange(images, nullptr));
        return 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_STYLECHANGED:
        if (wParam == static_cast<WPARAM>(GWL_STYLE))
            ChangeStyle(*reinterpret_cast<const STYLESTRUCT*>(lParam));
        break;
    case WM_SIZE: Change(); return 0;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        if (fHeader)
            SendMessage(fHeader, message, wParam, lParam);
        Measure();
        return 0;
    case WM_ENABLE:
        EnableWindow(fHeader, wParam != 0);
        Redraw();
        return 0;
    case WM_SETREDRAW: {
        const LRESULT result = Control::Handle(message, wParam, lParam);
        if (wParam && fIsOld)
            Redraw();
        return result;
    }
    case WM_PAINT: Refresh(); break;
    case WM_NOTIFY: {
        auto& header = *reinterpret_cast<const NMHDR*>(lParam);
        if (header.hwndFrom == fHeader && header.code <= HDN_ITEMCHANGING)
            return HearHeader(*reinterpret_cast<const NMHEADER*>(lParam));
        break;
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        Report(message == WM_SETFOCUS ? NM_SETFOCUS : NM_KILLFOCUS);
        return 0;
    case WM_SYSKEYDOWN:
    case WM_KEYDOWN:
        if (wParam == VK_APPS || (wParam == VK_F10 && GetKeyState(VK_SHIFT) < 0))
            return OpenContextMenu(MAKELONG(-1, -1)), 0;
        if (message == WM_KEYDOWN)
            PressKey(wParam, lParam);
        break;
    case WM_CHAR: return Type(static_cast<char>(wParam)), 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: return Press(place, VK_LBUTTON, message == WM_LBUTTONDBLCLK), 0;
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: return Press(place, VK_RBUTTON, message == WM_RBUTTONDBLCLK), 0;
    case WM_MOUSEMOVE: return MovePointer(place), 0;
    case WM_MOUSELEAVE: return Track(kNoItem), 0;
    case WM_LBUTTONUP: return Release(place, VK_LBUTTON), 0;
    case WM_RBUTTONUP: return Release(place, VK_RBUTTON), 0;
    case WM_CAPTURECHANGED: return GiveUp(), 0;
    case WM_TIMER: return HandleTimer(wParam), 0;
    case WM_MOUSEWHEEL:
        // What only goes on to the side does so by the usual wheel.
        if (GetView() != LVS_LIST || !(GetStyle() & WS_HSCROLL))
            break;
        return SendMessage(window, WM_HSCROLL,
                           static_cast<SHORT>(HIWORD(wParam)) > 0 ? SB_LINEUP : SB_LINEDOWN, 0);
    case WM_HSCROLL:
    case WM_VSCROLL: return ScrollBy(message == WM_VSCROLL ? SB_VERT : SB_HORZ, LOWORD(wParam)), 0;
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

void RegisterListView() {
    RegisterControl("SysListView32", HandleControl<ListView>);
}

}  // namespace platform
