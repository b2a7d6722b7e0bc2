// The list of a combo box. One that opens is a window of the desktop, which never gets the focus,
// but all that the pointer does while it is open.
#include "controls/listbox/listbox.h"
#include "user/messages/queue.h"

namespace platform {
namespace {

class ComboList : public ListBox {
public:
    using ListBox::ListBox;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    // To programs the items are those of the whole.
    HWND GetWhole() const override { return fCombo; }
    UINT GetKind() const override { return ODT_COMBOBOX; }
    HWND GetListener() const override { return fCombo; }
    bool IsUsed() const override { return IsPopup() || HasFocus() || IsChild(fCombo, GetFocus()); }

    bool IsPopup() const { return GetStyle() & WS_POPUP; }
    void FollowPointer(UINT message, POINT place);
    void PressBeside(UINT message, POINT place);

    HWND fCombo = nullptr;
    bool fIsScrolling = false;
};

LRESULT ComboList::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_CREATE)
        fCombo = static_cast<HWND>(reinterpret_cast<const CREATESTRUCT*>(lParam)->lpCreateParams);
    if (!IsPopup())
        return ListBox::Handle(message, wParam, lParam);
    switch (message) {
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
    case WM_LBUTTONUP: return FollowPointer(message, PlaceFrom(lParam)), 0;
    case WM_CAPTURECHANGED:
        if (!fIsScrolling)
            Notify(LBN_SELCANCEL);
        return 0;
    default: return ListBox::Handle(message, wParam, lParam);
    }
}

void ComboList::FollowPointer(UINT message, POINT place) {
    bool isOutside;
    const int index = FindItem(place, isOutside);
    if (isOutside) {
        if (message != WM_MOUSEMOVE && message != WM_LBUTTONUP)
            PressBeside(message, place);
    } else if (IsItem(index)) {
        if (message == WM_LBUTTONUP)
            Notify(LBN_SELCHANGE);
        else
            Select(index);
    }
}

// A press beside the open list closes it, and is for whatever lies there.
void ComboList::PressBeside(UINT message, POINT place) {
    ClientToScreen(window, &place);
    const LPARAM where = MAKELONG(place.x, place.y);
    const LRESULT part = SendMessage(window, WM_NCHITTEST, 0, where);
    if (part == HTVSCROLL || part == HTHSCROLL) {
        fIsScrolling = true;
        SendMessage(window, WM_NCLBUTTONDOWN, part, where);
        fIsScrolling = false;
        if (IsWindowVisible(window))
            SetCapture(window);
        return;
    }
    RECT frame, field;
    GetWindowRect(window, &frame);
    GetWindowRect(fCombo, &field);
    if (PtInRect(&frame, place))
        return;
    Notify(LBN_SELCANCEL);
    if (PtInRect(&field, place))
        return;
    const PointerButton button = message == WM_RBUTTONDOWN   ? PointerButton::Right
                                 : message == WM_MBUTTONDOWN ? PointerButton::Middle
                                                             : PointerButton::Left;
    CurrentQueue().GetInput()->PutBack(
        {ButtonChange{button, true}, place, static_cast<DWORD>(GetMessageTime())});
}

}  // namespace

void RegisterComboList() {
    RegisterControl("COMBOLBOX", HandleControl<ComboList>, IDC_ARROW, CS_DBLCLKS | CS_SAVEBITS);
}

}  // namespace platform
