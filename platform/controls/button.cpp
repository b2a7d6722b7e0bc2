// Push buttons, check boxes, options and group boxes.
#include "controls/control.h"
#include "controls/image.h"

namespace platform {
namespace {

// One class behaves as several kinds of button, with the kind read from the window style at each
// use. Handle turns pointer, keyboard and BM_ messages into two separate states: fIsPressed,
// changed through Press, and fCheck, changed through SetCheck. A completed press ends in Click,
// which updates the check and then notifies. Draw picks a way of drawing by kind, and GetLook
// gathers the states for it. Group boxes have paths of their own in Handle, since they let the
// pointer through and show what lies beneath them.
class Button : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    UINT GetColorMessage() const override { return IsPush() ? WM_CTLCOLORBTN : WM_CTLCOLORSTATIC; }
    void DrawPush(HDC dc, const RECT& area);
    void DrawBox(HDC dc, const RECT& area);
    void DrawGroup(HDC dc, const RECT& area, HBRUSH background = nullptr) const;
    RECT PlaceContents(HDC dc, const RECT& area) const;
    void DrawContents(HDC dc, const RECT& place) const;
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
    bool HasFace() const { return IsPush() || GetStyle() & BS_PUSHLIKE; }
    bool IsOption() const { return GetType() == BS_RADIOBUTTON || GetType() == BS_AUTORADIOBUTTON; }
    // A handle alone is not enough: the style must name the same kind of image, or the text is
    // shown instead.
    bool ShowsImage() const {
        return fImage.handle && GetStyle() & (fImage.kind == IMAGE_BITMAP ? BS_BITMAP : BS_ICON);
    }
    UINT GetTextFormat() const {
        return GetStyle() & BS_MULTILINE ? DT_WORDBREAK | (HasFace() ? DT_CENTER : 0)
                                         : DT_SINGLELINE;
    }

    UINT fCheck = BST_UNCHECKED;
    bool fIsPressed = false;
    // Stays true while the pointer is dragged off the button, when fIsPressed is already false;
    // coming back presses the button again.
    bool fIsHeld = false;  // by the pointer
    bool fIsPointedAt = false;
    Image fImage;
};

look::State Button::GetLook() const {
    return (fIsPointedAt ? look::kPointedAt : 0) | (fIsPressed ? look::kPressed : 0) |
           (IsDisabled() ? look::kDisabled : 0) | (HasFocus() ? look::kFocused : 0) |
           (GetType() == BS_DEFPUSHBUTTON ? look::kDefault : 0) |
           (fCheck == BST_CHECKED ? look::kChecked : 0) |
           (fCheck == BST_INDETERMINATE ? look::kMixed : 0);
}

// In the middle of a face or beside a box, unless the style wants them elsewhere.
RECT Button::PlaceContents(HDC dc, const RECT& area) const {
    const int width = area.right - area.left, height = area.bottom - area.top;
    SIZE size = fImage.GetSize();
    if (!ShowsImage()) {
        RECT text{0, 0, width, 0};
        // DT_CALCRECT draws nothing and only sets right and bottom, which are the size because the
        // rectangle starts at 0, 0. With DT_WORDBREAK, lines are broken at the given width.
        DrawText(dc, GetText().c_str(), -1, &text, GetTextFormat() | DT_CALCRECT);
        size = {text.right, text.bottom};
    }
    // Keeps the offsets below from becoming negative, so that what is too large starts at the left
    // and top edge.
    size.cx = std::min<LONG>(size.cx, width);
    size.cy = std::min<LONG>(size.cy, height);
    // BS_CENTER is BS_LEFT and BS_RIGHT together, and BS_VCENTER is BS_TOP and BS_BOTTOM, so each
    // mask also tells whether a side was named. Contents 40 wide in a face of 100 stand at 30
    // without a side, and at 60 with BS_RIGHT.
    const DWORD across = GetStyle() & BS_CENTER, upright = GetStyle() & BS_VCENTER;
    const bool isLeft = across ? across == BS_LEFT : !HasFace();
    const int x = isLeft ? 0 : across == BS_RIGHT ? width - size.cx : (width - size.cx) / 2;
    const int y = upright == BS_TOP      ? 0
                  : upright == BS_BOTTOM ? height - size.cy
                                         : (height - size.cy) / 2;
    return {area.left + x, area.top + y, area.left + x + size.cx, area.top + y + size.cy};
}

void Button::DrawContents(HDC dc, const RECT& place) const {
    if (ShowsImage())
        fImage.Draw(dc, place, IsDisabled());
    else
        look::DrawLabel(dc, GetText().c_str(), place, GetTextFormat(),
                        IsDisabled() ? look::kDisabled : 0);
}

void Button::DrawPush(HDC dc, const RECT& area) {
    look::State state = GetLook();
    // A box that looks like a button stays down while it is checked.
    if (state & look::kChecked)
        state |= look::kPressed;
    // The corners show what lies around the button.
    look::DrawButton(dc, area, state, GetPixel(dc, area.left, area.top));
    RECT inside = area;
    InflateRect(&inside, -3, -3);
    // Pictures of two colours have that of the face behind them.
    SetBkColor(dc, GetPixel(dc, inside.left, inside.top));
    if (HasFocus())
        DrawFocusRect(dc, &inside);
    SetTextColor(dc, look::ButtonText(state));
    // The line of the focus runs along the rectangle as it was, so the contents keep 2 pixels away
    // from it at the sides: of a face 100 wide, the line spans 94 and the contents have 90.
    InflateRect(&inside, -2, 0);
    DrawContents(dc, PlaceContents(dc, inside));
}

void Button::DrawBox(HDC dc, const RECT& area) {
    constexpr int kGap = 5;
    const COLORREF under = GetPixel(dc, area.left, area.top);
    RECT box = area, rest = area;
    if (GetStyle() & BS_LEFTTEXT) {
        box.left = area.right - look::kBoxSize;
        rest.right = box.left - kGap;
    } else {
        rest.left += look::kBoxSize + kGap;
    }
    RECT contents = PlaceContents(dc, rest);
    // Beside several lines the box stands where they do.
    if (GetStyle() & BS_VCENTER) {
        box.top = contents.top;
        box.bottom = contents.bottom;
    }
    (IsOption() ? look::DrawOption : look::DrawCheckBox)(dc, box, GetLook(), under);
    DrawContents(dc, contents);
    if (!HasFocus())
        return;
    // The 2 pixels on each side make even an empty text 4 wide, which is why the choice below asks
    // for more than 4.
    InflateRect(&contents, 2, 1);
    // Without a text the box itself has the line.
    const int top = (box.top + box.bottom - look::kBoxSize) / 2;
    const RECT square{box.left, top, box.left + look::kBoxSize, top + look::kBoxSize};
    DrawFocusRect(dc, contents.right - contents.left > 4 ? &contents : &square);
}

void Button::DrawGroup(HDC dc, const RECT& area, HBRUSH background) const {
    constexpr int kIndent = 8;
    const std::string text = GetText();
    RECT label{};
    // An empty text gives no height to go by, so "X" is measured instead. The upper line runs
    // through the middle of that height, at 8 for a height of 16.
    DrawText(dc, text.empty() ? "X" : text.c_str(), -1, &label, DT_SINGLELINE | DT_CALCRECT);
    RECT frame = area;
    frame.top += label.bottom / 2;
    // The lightest of lines would be lost on a colour.
    const COLORREF under = GetBkColor(dc);
    const bool isPlain = under == GetSysColor(COLOR_WINDOW) || under == GetSysColor(COLOR_BTNFACE);
    const COLORREF line = isPlain ? look::kQuiet : look::kFieldLine;
    // The line leaves out the text.
    const int start = area.left + kIndent, end = text.empty() ? start : start + label.right + 4;
    look::Fill(dc, {frame.left, frame.top, start, frame.top + 1}, line);
    look::Fill(dc, {end, frame.top, frame.right, frame.top + 1}, line);
    look::Fill(dc, {frame.left, frame.bottom - 1, frame.right, frame.bottom}, line);
    look::Fill(dc, {frame.left, frame.top, frame.left + 1, frame.bottom}, line);
    look::Fill(dc, {frame.right - 1, frame.top, frame.right, frame.bottom}, line);
    // With the area at 0 and a text 30 wide, the line stops at 8 and goes on at 42, so the text
    // from 10 to 40 has 2 pixels free on each side.
    OffsetRect(&label, start + 2, area.top);
    // Smooth letters would become bolder each time.
    if (background)
        FillRect(dc, &label, background);
    look::DrawLabel(dc, text.c_str(), label, DT_SINGLELINE, IsDisabled() ? look::kDisabled : 0);
}

void Button::Draw(HDC dc, const RECT& area) {
    if (GetType() == BS_OWNERDRAW)
        HaveDrawn(dc, ODT_BUTTON, 0, (fIsPressed ? ODS_SELECTED : 0) | (HasFocus() ? ODS_FOCUS : 0),
                  area, 0);
    else if (GetType() == BS_GROUPBOX)
        DrawGroup(dc, area);
    else if (HasFace())
        DrawPush(dc, area);
    else
        DrawBox(dc, area);
}

// The repeated WM_KEYDOWN of a held space bar and the moves of a held pointer end up here, so only
// a real change redraws.
void Button::Press(bool isPressed) {
    if (std::exchange(fIsPressed, isPressed) != isPressed)
        Redraw();
}

void Button::SetCheck(UINT check) {
    if (IsPush())
        return;
    const bool hasThird = GetType() == BS_3STATE || GetType() == BS_AUTO3STATE;
    check = std::min(check, hasThird ? BST_INDETERMINATE : BST_CHECKED);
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

// Disabled options belong to the group as well.
void Button::ClearGroup() const {
    auto begins = [](HWND control) { return GetWindowLong(control, GWL_STYLE) & WS_GROUP; };
    HWND first = window;
    // Walks back to the control with WS_GROUP, or to the first sibling if none has it; the next
    // loop goes forward until another WS_GROUP. With A (WS_GROUP), B, C and D (WS_GROUP), a click
    // on C clears A and B if they are options, and leaves D alone.
    while (!begins(first) && GetWindow(first, GW_HWNDPREV))
        first = GetWindow(first, GW_HWNDPREV);
    for (HWND each = first; each && (each == first || !begins(each));
         each = GetWindow(each, GW_HWNDNEXT))
        if (each != window && SendMessage(each, WM_GETDLGCODE, 0, 0) & DLGC_RADIOBUTTON)
            SendMessage(each, BM_SETCHECK, BST_UNCHECKED, 0);
}

// The check changes before anybody hears of the click.
void Button::Click() {
    // The types without AUTO in their names only report the click, and their check waits for a
    // BM_SETCHECK from outside.
    switch (GetType()) {
    case BS_AUTOCHECKBOX: SetCheck(fCheck ? BST_UNCHECKED : BST_CHECKED); break;
    // Goes from unchecked (0) to checked (1) to mixed (2), and (2 + 1) % 3 is unchecked again.
    case BS_AUTO3STATE: SetCheck((fCheck + 1) % 3); break;
    case BS_AUTORADIOBUTTON:
        // The others are cleared first, so that this step never has two options checked in
        // between.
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
    // The search for a window goes on beneath the group box, so the controls it surrounds still
    // get the pointer.
    case WM_NCHITTEST:
        if (isGroup)
            return HTTRANSPARENT;
        break;
    case WM_NCCREATE:
        // A group's own pixels are its frame; the rest shows what lies beneath.
        FindWindowOf(window)->isSeeThrough = isGroup;
        break;
    // What shows inside the frame belongs to other windows, so moving the old pixels along would
    // bring the wrong background with them.
    case WM_WINDOWPOSCHANGING:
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
            DrawGroup(dc, area, AskForColors(dc));
            EndPaint(window, &paint);
            return 0;
        }
        break;
    // The second press of a double click counts as an ordinary one unless BN_DOUBLECLICKED is due,
    // so quick clicks on a push button without BS_NOTIFY each have their effect.
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        // An option that isn't chosen any more since the first press is chosen once more.
        if (message == WM_LBUTTONDBLCLK && (fCheck || GetType() != BS_AUTORADIOBUTTON) &&
            (IsOption() || GetType() == BS_OWNERDRAW || GetStyle() & BS_NOTIFY))
            return Notify(BN_DOUBLECLICKED), 0;
        // The control that loses the focus may take it back, and show a message that the person
        // clicks away.
        if (!HasFocus())
            SetFocus(window);
        // Without the focus there is no press and no capture, and so the coming WM_LBUTTONUP makes
        // no click.
        if (!HasFocus())
            return 0;
        fIsHeld = true;
        SetCapture(window);
        Press(true);
        return 0;
    case WM_MOUSEMOVE: {
        const POINT place = PlaceFrom(lParam);
        RECT area;
        GetClientRect(window, &area);
        const bool isInside = PtInRect(&area, place);
        // Sliding off the button lifts it, and letting go out there makes no click.
        if (fIsHeld)
            Press(isInside);
        if (isInside && !std::exchange(fIsPointedAt, true)) {
            WatchPointer();
            Redraw();
        }
        return 0;
    }
    case WM_MOUSELEAVE:
        fIsPointedAt = false;
        Redraw();
        return 0;
    case WM_LBUTTONUP: {
        // This has to be settled first, because Press and ReleaseCapture, which sends
        // WM_CAPTURECHANGED at once, clear the two flags it depends on.
        const bool isClicked = std::exchange(fIsHeld, false) && fIsPressed;
        Press(false);
        if (GetCapture() == window)
            ReleaseCapture();
        if (isClicked)
            Click();
        return 0;
    }
    // Also comes when another window takes the capture, and then the press ends without a click.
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
        // While the pointer holds the button, letting go of the space bar does nothing. A press
        // that WM_KILLFOCUS has ended makes no click either.
        if (fIsPressed && !fIsHeld) {
            Press(false);
            Click();
        }
        return 0;
    case WM_SETFOCUS:
        Redraw();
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
    // The check takes the lowest two bits, BST_PUSHED is 4 and BST_FOCUS is 8: a checked box with
    // the focus gives 1 | 8 = 9.
    case BM_GETSTATE: return fCheck | (fIsPressed ? BST_PUSHED : 0) | (HasFocus() ? BST_FOCUS : 0);
    case BM_SETSTATE: return Press(wParam), 0;
    case BM_SETSTYLE:
        // The type and the other button styles are in the lower 16 bits. The upper ones, such as
        // WS_VISIBLE and WS_TABSTOP, stay as they are.
        SetWindowLong(window, GWL_STYLE,
                      static_cast<LONG_PTR>((GetStyle() & ~0xFFFF) | (wParam & 0xFFFF)));
        if (lParam)
            Redraw();
        return 0;
    case BM_SETIMAGE: {
        const Image before =
            std::exchange(fImage, {reinterpret_cast<HANDLE>(lParam), static_cast<UINT>(wParam)});
        Redraw();
        return reinterpret_cast<LRESULT>(before.handle);
    }
    case BM_GETIMAGE:
        return reinterpret_cast<LRESULT>(fImage.kind == wParam ? fImage.handle : nullptr);
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

}  // namespace

void RegisterButton() {
    RegisterControl("BUTTON", HandleControl<Button>);
}

}  // namespace platform
