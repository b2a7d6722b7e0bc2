// Lists whose items a person can drag. Their parent is told of the way of the pointer and moves the
// items itself.
#include <cstdlib>

#include "commctrl.h"
#include "controls/control.h"

namespace platform {
namespace {

constexpr char kProperty[] = "DragList";
constexpr UINT_PTR kTimer = 0x4452;

struct DragList {
    WNDPROC procedure;
    enum { kIdle, kPressed, kDragging } state = kIdle;
    POINT start{};

    LRESULT Tell(HWND list, UINT notification) const {
        static const UINT message = RegisterWindowMessage("commctrl_DragListMsg");
        DRAGLISTINFO info{notification, list, start};
        if (notification == DL_BEGINDRAG)  // the item is that of the press
            ClientToScreen(list, &info.ptCursor);
        else
            GetCursorPos(&info.ptCursor);
        return SendMessage(GetParent(list), message, GetDlgCtrlID(list),
                           reinterpret_cast<LPARAM>(&info));
    }

    bool Begin(HWND list, POINT pointer);
    void Drag(HWND list) const;
    void End(HWND list, UINT notification);
};

// The press chooses the item as in any list, before the drag begins.
bool DragList::Begin(HWND list, POINT pointer) {
    if (std::abs(pointer.x - start.x) < GetSystemMetrics(SM_CXDRAG) &&
        std::abs(pointer.y - start.y) < GetSystemMetrics(SM_CYDRAG))
        return false;
    state = kIdle;
    CallWindowProc(procedure, list, WM_LBUTTONUP, 0, MAKELONG(start.x, start.y));
    if (!IsWindow(list) || !Tell(list, DL_BEGINDRAG) || !IsWindow(list))
        return true;
    state = kDragging;
    SetCapture(list);
    // The parent may scroll while the pointer rests beside the list.
    constexpr UINT kPace = 50;
    SetTimer(list, kTimer, kPace, nullptr);
    return true;
}

void DragList::Drag(HWND list) const {
    const LRESULT cursor = Tell(list, DL_DRAGGING);
    if (cursor != DL_CURSORSET)
        SetCursor(LoadCursor(nullptr, cursor == DL_STOPCURSOR ? IDC_NO : IDC_ARROW));
}

void DragList::End(HWND list, UINT notification) {
    state = kIdle;
    KillTimer(list, kTimer);
    if (GetCapture() == list)
        ReleaseCapture();
    Tell(list, notification);
}

LRESULT HandleDragList(HWND list, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* drag = static_cast<DragList*>(GetProp(list, kProperty));
    if (!drag)
        return DefWindowProc(list, message, wParam, lParam);
    const WNDPROC procedure = drag->procedure;
    const POINT pointer = PlaceFrom(lParam);
    if (message == WM_NCDESTROY) {
        RemoveProp(list, kProperty);
        delete drag;
    } else if (drag->state == DragList::kDragging) {
        switch (message) {
        case WM_MOUSEMOVE:
        case WM_TIMER: return drag->Drag(list), 0;
        case WM_LBUTTONUP: return drag->End(list, DL_DROPPED), 0;
        case WM_KEYDOWN:
            if (wParam != VK_ESCAPE)
                return 0;
            [[fallthrough]];
        case WM_RBUTTONDOWN:
        case WM_CAPTURECHANGED: return drag->End(list, DL_CANCELDRAG), 0;
        default: break;
        }
    } else if (message == WM_LBUTTONDOWN) {
        POINT place = pointer;
        ClientToScreen(list, &place);
        const bool isItem = LBItemFromPt(list, place, false) >= 0;
        if (!IsWindow(list))
            return 0;
        drag->start = pointer;
        drag->state = isItem ? DragList::kPressed : DragList::kIdle;
    } else if (message == WM_MOUSEMOVE && drag->state == DragList::kPressed) {
        drag->Begin(list, pointer);
        return 0;
    } else if (message == WM_LBUTTONUP || message == WM_CAPTURECHANGED) {
        drag->state = DragList::kIdle;
    }
    return CallWindowProc(procedure, list, message, wParam, lParam);
}

}  // namespace
}  // namespace platform

using namespace platform;

BOOL MakeDragList(HWND list) {
    if (!IsWindow(list))
        return FALSE;
    if (GetProp(list, kProperty))
        return TRUE;
    auto* drag = new DragList{reinterpret_cast<WNDPROC>(GetWindowLong(list, GWL_WNDPROC))};
    SetProp(list, kProperty, drag);
    SetWindowLong(list, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(HandleDragList));
    return TRUE;
}

int LBItemFromPt(HWND list, POINT point, BOOL scroll) {
    constexpr DWORD kPace = 100;
    thread_local DWORD lastScroll = 0;
    ScreenToClient(list, &point);
    RECT area;
    GetClientRect(list, &area);
    if (PtInRect(&area, point)) {
        // Only 16 bits of its index come back.
        const auto top = static_cast<int>(SendMessage(list, LB_GETTOPINDEX, 0, 0));
        const LRESULT found = SendMessage(list, LB_ITEMFROMPOINT, 0, MAKELONG(point.x, point.y));
        const int item = top + static_cast<WORD>(LOWORD(found) - top);
        RECT place;
        const bool isItem =
            SendMessage(list, LB_GETITEMRECT, item, reinterpret_cast<LPARAM>(&place)) != LB_ERR;
        return isItem && PtInRect(&place, point) ? item : -1;
    }
    const bool isBeside = point.x >= area.left && point.x < area.right;
    if (scroll && isBeside && GetTickCount() - lastScroll >= kPace) {
        lastScroll = GetTickCount();
        SendMessage(list, WM_VSCROLL, point.y < 0 ? SB_LINEUP : SB_LINEDOWN, 0);
    }
    return -1;
}

// The mark lies on the list's own pixels, and goes when these are painted anew.
void DrawInsert(HWND, HWND list, int item) {
    constexpr char kMark[] = "DragListMark";
    constexpr int kWidth = 2;
    RECT place{};
    const bool isMarked =
        SendMessage(list, LB_GETITEMRECT, item, reinterpret_cast<LPARAM>(&place)) != LB_ERR;
    place.bottom = place.top + kWidth;
    const auto before = reinterpret_cast<LONG_PTR>(GetProp(list, kMark));
    const LONG_PTR now = isMarked ? place.top + 1 : 0;
    if (before && before != now) {
        const RECT old{0, static_cast<LONG>(before) - 1, 0x7FFF,
                       static_cast<LONG>(before) - 1 + kWidth};
        InvalidateRect(list, &old, false);
        UpdateWindow(list);
    }
    SetProp(list, kMark, reinterpret_cast<HANDLE>(now));
    if (!isMarked)
        return;
    const HDC dc = GetDC(list);
    look::Fill(dc, place, look::kAccent);
    ReleaseDC(list, dc);
}
