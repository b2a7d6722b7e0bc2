// Push buttons, check boxes, options and group boxes.
#include "controls/control.h"

namespace platform {
namespace {

class Button : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    UINT GetColorMessage() const override { return IsPush() ? WM_CTLCOLORBTN : WM_CTLCOLORSTATIC; }
    void DrawPush(HDC dc, const RECT& area);
    void DrawBox(HDC dc, const RECT& area);
    void DrawGroup(HDC dc, const RECT& area) const;
    void DrawItself(HDC dc, const RECT& area, UINT action) const;
    void DrawContents(HDC dc, RECT area, UINT format) const;
    look::State GetLook() const;

    void Press(bool isPressed);
    void SetCheck(UINT check);
    void Click();
    void ClearGroup() const;

    DWORD GetType() const { return GetStyle() & BS_TYPEMASK; }
    bool IsPush() const {
        const DWORD type = GetType();
        return type == BS_PUSHBUTTON || type == BS_DEFPUSHBUTTON || type == BS_OWNERDRAW;
    }
    bool IsOption() const { return GetType() == BS_RADIOBUTTON || GetType() == BS_AUTORADIOBUTTON; }

    UINT fCheck = BST_UNCHECKED;
    bool fIsPressed = false;
    bool fIsHeld = false;  // by the pointer
    bool fIsPointedAt = false;
    HANDLE fPicture = nullptr;  // not owned
};

look::State Button::GetLook() const {
    return (fIsPointedAt ? look::kPointedAt : 0) | (fIsPressed ? look::kPressed : 0) |
           (IsDisabled() ? look::kDisabled : 0) | (HasFocus() ? look::kFocused : 0) |
           (GetType() == BS_DEFPUSHBUTTON ? look::kDefault : 0) |
           (fCheck == BST_CHECKED ? look::kChecked : 0) |
           (fCheck == BST_INDETERMINATE ? look::kMixed : 0);
}

void Button::DrawContents(HDC dc, RECT area, UINT format) const {
    const DWORD style = GetStyle();
    if (fPicture && style & (BS_ICON | BS_BITMAP)) {
        BITMAP bitmap{};
        if (style & BS_ICON)
            bitmap.bmWidth = bitmap.bmHeight = GetSystemMetrics(SM_CXICON);
        else
            GetObject(fPicture, sizeof bitmap, &bitmap);
        const DWORD across = style & BS_CENTER, upright = style & BS_VCENTER;
        const int x = across == BS_LEFT    ? area.left
                      : across == BS_RIGHT ? area.right - bitmap.bmWidth
                                           : (area.left + area.right - bitmap.bmWidth) / 2;
        const int y = upright == BS_TOP      ? area.top
                      : upright == BS_BOTTOM ? area.bottom - bitmap.bmHeight
                                             : (area.top + area.bottom - bitmap.bmHeight) / 2;
        if (style & BS_ICON) {
            DrawIcon(dc, x, y, static_cast<HICON>(fPicture));
            return;
        }
        const HDC memory = CreateCompatibleDC(dc);
        const HGDIOBJ before = SelectObject(memory, fPicture);
        BitBlt(dc, x, y, bitmap.bmWidth, bitmap.bmHeight, memory, 0, 0, SRCCOPY);
        SelectObject(memory, before);
        DeleteDC(memory);
        return;
    }

    const std::string text = GetText();
    if (style & BS_MULTILINE) {
        // Several lines have no middle of their own.
        format = (format & ~(DT_SINGLELINE | DT_VCENTER)) | DT_WORDBREAK;
        RECT needed = area;
        DrawText(dc, text.c_str(), -1, &needed, format | DT_CALCRECT);
        area.top += std::max(0, (area.bottom - area.top - (needed.bottom - needed.top)) / 2);
    }
    look::DrawLabel(dc, text.c_str(), area, format, IsDisabled() ? look::kDisabled : 0);
}

void Button::DrawPush(HDC dc, const RECT& area) {
    const look::State state = GetLook();
    // Its corners show what lies around it.
    look::DrawButton(dc, area, state, GetPixel(dc, area.left, area.top));
    RECT inside = area;
    InflateRect(&inside, -3, -3);
    if (HasFocus())
        DrawFocusRect(dc, &inside);
    const DWORD across = GetStyle() & BS_CENTER;
    SetTextColor(dc, look::ButtonText(state));
    DrawContents(dc, inside,
                 DT_SINGLELINE | DT_VCENTER |
                     (across == BS_LEFT    ? 0
                      : across == BS_RIGHT ? DT_RIGHT
                                           : DT_CENTER));
}

void Button::DrawBox(HDC dc, const RECT& area) {
    constexpr int kGap = 5;
    const COLORREF under = GetPixel(dc, area.left, area.top);
    const bool isTextLeft = GetStyle() & BS_LEFTTEXT;
    RECT box = area, text = area;
    if (isTextLeft) {
        box.left = area.right - look::kBoxSize;
        text.right = box.left - kGap;
    } else {
        text.left += look::kBoxSize + kGap;
    }
    (IsOption() ? look::DrawOption : look::DrawCheckBox)(dc, box, GetLook(), under);
    DrawContents(dc, text, DT_SINGLELINE | DT_VCENTER);
    if (!HasFocus())
        return;
    RECT focus{};
    DrawText(dc, GetText().c_str(), -1, &focus, DT_SINGLELINE | DT_CALCRECT);
    OffsetRect(&focus, text.left, (area.top + area.bottom - focus.bottom) / 2);
    InflateRect(&focus, 2, 1);
    DrawFocusRect(dc, &focus);
}

void Button::DrawGroup(HDC dc, const RECT& area) const {
    constexpr int kIndent = 8;
    const std::string text = GetText();
    RECT label{};
    DrawText(dc, text.empty() ? "X" : text.c_str(), -1, &label, DT_SINGLELINE | DT_CALCRECT);
    RECT frame = area;
    frame.top += label.bottom / 2;
    // The line leaves out the text.
    const int start = area.left + kIndent, end = text.empty() ? start : start + label.right + 4;
    look::Fill(dc, {frame.left, frame.top, start, frame.top + 1}, look::kQuiet);
    look::Fill(dc, {end, frame.top, frame.right, frame.top + 1}, look::kQuiet);
    look::Fill(dc, {frame.left, frame.bottom - 1, frame.right, frame.bottom}, look::kQuiet);
    look::Fill(dc, {frame.left, frame.top, frame.left + 1, frame.bottom}, look::kQuiet);
    look::Fill(dc, {frame.right - 1, frame.top, frame.right, frame.bottom}, look::kQuiet);
    OffsetRect(&label, start + 2, area.top);
    look::DrawLabel(dc, text.c_str(), label, DT_SINGLELINE, IsDisabled() ? look::kDisabled : 0);
}

void Button::DrawItself(HDC dc, const RECT& area, UINT action) const {
    const UINT id = GetDlgCtrlID(window);
    const UINT state = (fIsPressed ? ODS_SELECTED : 0) | (HasFocus() ? ODS_FOCUS : 0) |
                       (IsDisabled() ? ODS_DISABLED : 0);
    DRAWITEMSTRUCT draw{ODT_BUTTON, id, 0, action, state, window, dc, area, 0};
    SendMessage(GetParent(window), WM_DRAWITEM, id, reinterpret_cast<LPARAM>(&draw));
}

void Button::Draw(HDC dc, const RECT& area) {
    if (GetType() == BS_OWNERDRAW)
        DrawItself(dc, area, ODA_DRAWENTIRE);
    else if (GetType() == BS_GROUPBOX)
        DrawGroup(dc, area);
    else if (IsPush() || GetStyle() & BS_PUSHLIKE)
        DrawPush(dc, area);
    else
        DrawBox(dc, area);
}

void Button::Press(bool isPressed) {
    if (std::exchange(fIsPressed, isPressed) != isPressed)
        Redraw();
}

void Button::SetCheck(UINT check) {
    if (IsPush())
        return;
    if (std::exchange(fCheck, check) != check)
        Redraw();
    // Of a group of options, that which is chosen has the place in the order of the keyboard.
    if (IsOption()) {
        const DWORD style = GetStyle();
        const DWORD wanted = check ? style | WS_TABSTOP : style & ~WS_TABSTOP;
        if (wanted != style)
            SetWindowLong(window, GWL_STYLE, static_cast<LONG_PTR>(wanted));
    }
}

void Button::ClearGroup() const {
    const HWND parent = GetParent(window);
    // Damaged groups never come back to where they began.
    constexpr int kMost = 1000;
    HWND other = window;
    for (int i = 0; i < kMost; i++) {
        other = GetNextDlgGroupItem(parent, other, false);
        if (!other || other == window)
            return;
        if (SendMessage(other, WM_GETDLGCODE, 0, 0) & DLGC_RADIOBUTTON)
            SendMessage(other, BM_SETCHECK, BST_UNCHECKED, 0);
    }
}

// The check changes before anybody hears of the click.
void Button::Click() {
    switch (GetType()) {
    case BS_AUTOCHECKBOX: SetCheck(fCheck ? BST_UNCHECKED : BST_CHECKED); break;
    case BS_AUTO3STATE: SetCheck((fCheck + 1) % 3); break;
    case BS_AUTORADIOBUTTON:
        ClearGroup();
        SetCheck(BST_CHECKED);
        break;
    default: break;
    }
    Notify(BN_CLICKED);
}

LRESULT Button::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const bool isGroup = GetType() == BS_GROUPBOX;
    switch (message) {
    case WM_GETDLGCODE:
        return isGroup                         ? DLGC_STATIC
               : GetType() == BS_DEFPUSHBUTTON ? DLGC_BUTTON | DLGC_DEFPUSHBUTTON
               : GetType() == BS_PUSHBUTTON    ? DLGC_BUTTON | DLGC_UNDEFPUSHBUTTON
               : IsOption()                    ? DLGC_BUTTON | DLGC_RADIOBUTTON
                                               : DLGC_BUTTON;
    case WM_NCHITTEST:
        if (isGroup)
            return HTTRANSPARENT;
        break;
    case WM_WINDOWPOSCHANGING:
        // A group's own pixels are its frame; the rest shows what lies beneath.
        if (isGroup)
            reinterpret_cast<WINDOWPOS*>(lParam)->flags |= SWP_NOCOPYBITS;
        break;
    case WM_PAINT:
        if (isGroup && !wParam) {
            PAINTSTRUCT paint;
            const HDC dc = BeginPaint(window, &paint);
            RECT area;
            GetClientRect(window, &area);
            SelectObject(dc, font ? font : look::GetFont());
            AskForColors(dc);
            DrawGroup(dc, area);
            EndPaint(window, &paint);
            return 0;
        }
        break;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (message == WM_LBUTTONDBLCLK &&
            (IsOption() || GetType() == BS_OWNERDRAW || GetStyle() & BS_NOTIFY))
            return Notify(BN_DOUBLECLICKED), 0;
        if (!HasFocus())
            SetFocus(window);
        fIsHeld = true;
        SetCapture(window);
        Press(true);
        return 0;
    case WM_MOUSEMOVE: {
        const POINT place{static_cast<SHORT>(LOWORD(lParam)), static_cast<SHORT>(HIWORD(lParam))};
        RECT area;
        GetClientRect(window, &area);
        const bool isInside = PtInRect(&area, place);
        if (fIsHeld)
            Press(isInside);
        if (isInside && !std::exchange(fIsPointedAt, true)) {
            TRACKMOUSEEVENT event{sizeof event, TME_LEAVE, window, 0};
            TrackMouseEvent(&event);
            Redraw();
        }
        return 0;
    }
    case WM_MOUSELEAVE:
        fIsPointedAt = false;
        Redraw();
        return 0;
    case WM_LBUTTONUP: {
        const bool isClicked = std::exchange(fIsHeld, false) && fIsPressed;
        Press(false);
        if (GetCapture() == window)
            ReleaseCapture();
        if (isClicked)
            Click();
        return 0;
    }
    case WM_CAPTURECHANGED:
        fIsHeld = false;
        Press(false);
        return 0;
    case WM_KEYDOWN:
        if (wParam != VK_SPACE)
            break;
        Press(true);
        return 0;
    case WM_KEYUP:
        if (wParam != VK_SPACE)
            break;
        if (fIsPressed && !fIsHeld) {
            Press(false);
            Click();
        }
        return 0;
    case WM_SETFOCUS:
        Redraw();
        // The arrow keys choose among options.
        if (GetType() == BS_AUTORADIOBUTTON && !fCheck && GetKeyState(VK_LBUTTON) >= 0)
            Click();
        if (GetStyle() & BS_NOTIFY)
            Notify(BN_SETFOCUS);
        return 0;
    case WM_KILLFOCUS:
        Press(false);
        Redraw();
        if (GetStyle() & BS_NOTIFY)
            Notify(BN_KILLFOCUS);
        return 0;
    case WM_SETTEXT: {
        const LRESULT result = DefWindowProc(window, message, wParam, lParam);
        // The old text of a group lies on the parent's background.
        if (isGroup)
            SetWindowPos(window, nullptr, 0, 0, 0, 0,
                         SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOCOPYBITS);
        else
            Redraw();
        return result;
    }
    case BM_CLICK:
        Press(true);
        Press(false);
        Click();
        return 0;
    case BM_GETCHECK: return fCheck;
    case BM_SETCHECK: return SetCheck(static_cast<UINT>(wParam)), 0;
    case BM_GETSTATE: return fCheck | (fIsPressed ? BST_PUSHED : 0) | (HasFocus() ? BST_FOCUS : 0);
    case BM_SETSTATE: return Press(wParam), 0;
    case BM_SETSTYLE:
        SetWindowLong(window, GWL_STYLE,
                      static_cast<LONG_PTR>((GetStyle() & ~0xFFFF) | (wParam & 0xFFFF)));
        if (lParam)
            Redraw();
        return 0;
    case BM_SETIMAGE: {
        const HANDLE before = std::exchange(fPicture, reinterpret_cast<HANDLE>(lParam));
        Redraw();
        return reinterpret_cast<LRESULT>(before);
    }
    case BM_GETIMAGE: return reinterpret_cast<LRESULT>(fPicture);
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

}  // namespace

void RegisterButton() {
    RegisterControl("BUTTON", HandleControl<Button>);
}

}  // namespace platform
