/*
 * Lays out, paints and hit-tests window frames, and turns presses on them into actions.
 * LayOutFrame computes the rectangles of the parts in screen coordinates; painting, hit-testing
 * and the answer to WM_NCCALCSIZE start from it and so agree on where a part lies. Many presses
 * become a WM_SYSCOMMAND sent to the window, which comes back through AnswerForFrame to DoCommand
 * unless the program handles it. AddFrame goes the other way, from contents to frame, and must
 * change together with LayOutFrame.
 */
#include "frame.h"

#include "defaults.h"
#include "geometry.h"
#include "mdi.h"
#include "user/input/focus.h"
#include "user/menus/menus.h"
#include "user/messages/modalloop.h"
#include "user/messages/sending.h"
#include "user/painting/look.h"
#include "user/painting/painting.h"

namespace platform {
namespace {

constexpr int kSizingFrame = 4, kDialogFrame = 3, kEdge = 2;
constexpr int kCaption = 26;  // from the outermost line down, whatever the frame is
constexpr int kSmallCaption = 21;
constexpr int kButton = 27;
constexpr int kIcon = 16;
constexpr int kBarIcon = 24, kBarButton = 22, kBarHeight = 20;  // of a document, in the menu bar
constexpr int kCorner = 16;                                     // of a frame, where both edges move

// WS_CAPTION is WS_BORDER and WS_DLGFRAME together. Without the comparison, a window with just a
// border would pass for one with a caption.
bool HasCaption(const Window& window) {
    return (window.style & WS_CAPTION) == WS_CAPTION;
}

// Windows that fill the desktop need no frame to be dragged by.
bool FillsDesktop(const Window& window) {
    return (window.IsTopLevel() && window.style & WS_MAXIMIZE) || IsMaximisedDocument(window);
}

// The first match decides. WS_DLGFRAME is part of WS_CAPTION, so a window with a caption but no
// WS_THICKFRAME gets 3. A client edge alone or with WS_BORDER gives 0, because its kEdge pixels
// are counted separately.
int WidthOfFrame(DWORD style, DWORD extended) {
    if (style & WS_THICKFRAME)
        return kSizingFrame;
    if (extended & WS_EX_DLGMODALFRAME || style & WS_DLGFRAME)
        return kDialogFrame;
    if (extended & WS_EX_CLIENTEDGE)
        return 0;
    return style & WS_BORDER || extended & WS_EX_STATICEDGE ? 1 : 0;
}

bool IsActive(const Window& window) {
    return window.isFrameActive;
}

bool IsPointedAt(const Window& window, LRESULT part) {
    const InputState::Pointed& pointed = window.queue->GetInput()->pointed;
    return pointed.window == window.handle && pointed.part == part;
}

HICON IconOf(const Window& window) {
    return window.smallIcon ? window.smallIcon : window.icon ? window.icon : window.type->icon;
}

void DrawIconOf(HDC dc, const Window& window, const RECT& place) {
    if (!IsEmpty(place) && IconOf(window))
        DrawIconEx(dc, place.left, place.top, IconOf(window), place.right - place.left,
                   place.bottom - place.top, 0, nullptr, DI_NORMAL);
}

void DrawButtons(HDC dc, const Window& window, const FrameLayout& layout, COLORREF face) {
    // The areas are references into the layout, which must outlive this table. The marks match
    // PressCaptionButton: where Restore is shown, the button sends SC_RESTORE.
    struct {
        const RECT& area;
        LRESULT part;
        look::Mark mark;
    } const buttons[] = {
        {layout.minimise, HTMINBUTTON,
         window.style & WS_MINIMIZE ? look::Mark::Restore : look::Mark::Minimise},
        {layout.maximise, HTMAXBUTTON,
         window.style & WS_MAXIMIZE ? look::Mark::Restore : look::Mark::Maximise},
        {layout.close, HTCLOSE, look::Mark::Close},
    };
    for (auto& button : buttons) {
        if (IsEmpty(button.area))
            continue;
        const bool isPointed = IsPointedAt(window, button.part);
        // PressCaptionButton captures the mouse while the button is held, which is what tells
        // pressed from merely pointed at.
        const COLORREF under = !isPointed                      ? face
                               : GetCapture() == window.handle ? look::kPressedFace
                                                               : look::kPointed;
        if (isPointed)
            look::Fill(dc, button.area, under);
        look::DrawMark(dc, button.area, button.mark,
                       IsActive(window) ? look::kGlyph : GetSysColor(COLOR_GRAYTEXT), under);
    }
}

void DrawCaption(HDC dc, Window& window, const FrameLayout& layout) {
    const bool isActive = IsActive(window);
    const COLORREF face = GetSysColor(isActive ? COLOR_ACTIVECAPTION : COLOR_INACTIVECAPTION);
    RECT caption = layout.caption;
    look::Fill(dc, caption, face);
    if (isActive) {
        RECT line = caption;
        line.bottom = line.top + 2;
        look::Fill(dc, line, look::kAccent);
    }
    const RECT& icon = layout.icon;
    DrawIconOf(dc, window, icon);

    RECT text = caption;
    text.top += 1;
    text.left = IsEmpty(icon) ? caption.left + 7 : icon.right + 5;
    for (const RECT* button : {&layout.minimise, &layout.maximise, &layout.close})
        if (!IsEmpty(*button))
            text.right = std::min(text.right, button->left);
    const HGDIOBJ font = SelectObject(dc, look::GetBoldFont());
    SetTextColor(dc, GetSysColor(isActive ? COLOR_CAPTIONTEXT : COLOR_INACTIVECAPTIONTEXT));
    look::DrawLabel(dc, window.text.c_str(), text,
                    DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS, 0);
    SelectObject(dc, font);
    DrawButtons(dc, window, layout, face);
}

// The ring between two rectangles.
void FillRing(HDC dc, const RECT& outer, const RECT& inner, COLORREF color) {
    look::Fill(dc, {outer.left, outer.top, outer.right, inner.top}, color);
    look::Fill(dc, {outer.left, inner.bottom, outer.right, outer.bottom}, color);
    look::Fill(dc, {outer.left, inner.top, inner.left, inner.bottom}, color);
    look::Fill(dc, {inner.right, inner.top, outer.right, inner.bottom}, color);
}

void PaintFrameOf(Window& window) {
    const HDC dc = GetWindowDC(window.handle);
    if (!dc)
        return;
    FrameLayout layout = LayOutFrame(window);
    // Makes the layout's screen coordinates usable in the window's own DC: with the frame at 300,
    // 200, the point 301, 201 is drawn at 1, 1.
    SetWindowOrgEx(dc, layout.frame.left, layout.frame.top, nullptr);
    RECT inside = layout.frame;
    const bool isField = window.IsChild() && !HasCaption(window);
    const COLORREF face = GetSysColor(isField && window.extendedStyle & WS_EX_CLIENTEDGE &&
                                              !(window.style & WS_DISABLED)
                                          ? COLOR_WINDOW
                                          : COLOR_BTNFACE);

    // What lies between the outermost line and the parts has the colour of the face.
    RECT parts = layout.contents;
    // The menu bar and scroll bars are painted further down, so the ring leaves them out. The
    // caption isn't in the union and is drawn over the ring. If the parts fill the window, there
    // is no border to draw.
    for (const RECT* part : {&layout.menuBar, &layout.vertical, &layout.horizontal, &layout.corner})
        parts = Union(parts, *part);
    if (!EqualRect(&parts, &inside)) {
        FillRing(dc, inside, parts, face);
        if (isField)
            look::DrawFieldFrame(dc, inside,
                                 (window.style & WS_DISABLED ? look::kDisabled : 0) |
                                     (HoldsFocus(window) ? look::kFocused : 0));
        else
            look::Frame(dc, inside,
                        IsActive(window) || !HasCaption(window) ? look::kFrameLine
                                                                : look::kFieldLine);
    }
    if (!IsEmpty(layout.caption))
        DrawCaption(dc, window, layout);
    if (!IsEmpty(layout.menuBar)) {
        DrawMenuBarOf(dc, window, layout.menuBar);
        // The document's marks come from its own layout, which puts them in this bar. They are
        // drawn after the bar so that they lie on top of it.
        if (const Ref<Window> document = FindMaximisedDocument(window)) {
            const FrameLayout marks = LayOutFrame(*document);
            DrawIconOf(dc, *document, marks.icon);
            DrawButtons(dc, *document, marks, GetSysColor(COLOR_BTNFACE));
        }
        // Its line goes on over the frame.
        look::Fill(
            dc,
            {inside.left + 1, layout.menuBar.bottom - 1, inside.right - 1, layout.menuBar.bottom},
            look::kSeparator);
    }
    DrawScrollBars(dc, window, layout);
    ReleaseDC(window.handle, dc);

    TreeLock lock;
    Region ring(window.frame);
    ring -= Region(window.client);
    InvalidateCovered(window, ring);
}

LRESULT FindPart(Window& window, POINT place) {
    const FrameLayout layout = LayOutFrame(window);
    struct {
        const RECT& area;
        int part;
    } const parts[] = {
        {layout.vertical, HTVSCROLL},   {layout.horizontal, HTHSCROLL},
        {layout.menuBar, HTMENU},       {layout.close, HTCLOSE},
        {layout.maximise, HTMAXBUTTON}, {layout.minimise, HTMINBUTTON},
        {layout.icon, HTSYSMENU},
    };
    // A maximised document's icon and buttons lie in the menu bar of its root, outside its own
    // frame, so the parts are tested before the answer is HTNOWHERE.
    if (!PtInRect(&layout.frame, place)) {
        for (auto& [area, part] : parts)
            if (PtInRect(&area, place))
                return part;
        return HTNOWHERE;
    }
    if (PtInRect(&layout.contents, place))
        return HTCLIENT;
    const RECT& frame = layout.frame;
    if (window.style & WS_THICKFRAME && !(window.style & (WS_MAXIMIZE | WS_MINIMIZE))) {
        RECT inside = frame;
        InflateRect(&inside, -kSizingFrame, -kSizingFrame);
        if (!PtInRect(&inside, place)) {
            // The edge is 4 pixels deep, but a corner reaches 16 along it. For a frame from 0, 0
            // to 400, 300, the point 10, 2 gives HTTOPLEFT, 200, 2 gives HTTOP and 2, 150 gives
            // HTLEFT.
            const bool left = place.x < frame.left + kCorner,
                       right = place.x >= frame.right - kCorner;
            const bool top = place.y < frame.top + kCorner,
                       bottom = place.y >= frame.bottom - kCorner;
            return top      ? left                   ? HTTOPLEFT
                              : right                ? HTTOPRIGHT
                              : place.y < inside.top ? HTTOP
                              : left                 ? HTLEFT
                                                     : HTRIGHT
                   : bottom ? left    ? HTBOTTOMLEFT
                              : right ? HTBOTTOMRIGHT
                                      : HTBOTTOM
                   : left   ? HTLEFT
                            : HTRIGHT;
        }
    }
    // Tested after the edges: the caption buttons begin at frame.top + 3, and that row, the last
    // of the 4 of a sizing frame, still resizes.
    for (auto& [area, part] : parts)
        if (PtInRect(&area, place))
            return part;
    if (PtInRect(&layout.corner, place))
        return HTGROWBOX;
    return PtInRect(&layout.caption, place) ? HTCAPTION : HTBORDER;
}

// A button of the caption acts when it is released where it was pressed.
void PressCaptionButton(Window& window, LRESULT part) {
    const WPARAM command = part == HTCLOSE ? SC_CLOSE
                           : part == HTMINBUTTON
                               ? window.style & WS_MINIMIZE ? SC_RESTORE : SC_MINIMIZE
                           : window.style & WS_MAXIMIZE ? SC_RESTORE
                                                        : SC_MAXIMIZE;
    bool isHeld = true, isInside = true;
    // With the capture, moves and the release arrive even from outside the window, and DrawButtons
    // shows the pressed face. It must come before the redraw.
    SetCapture(window.handle);
    RedrawFrame(window);
    ModalLoop loop;
    // Losing the capture ends the loop with isHeld still true, so no command is sent.
    loop.goesOn = [&] { return isHeld && GetCapture() == window.handle; };
    loop.takes = [&](MSG& message) {
        if (message.message != WM_MOUSEMOVE && message.message != WM_LBUTTONUP)
            return false;
        isInside = FindPart(window, message.pt) == part;
        isHeld = message.message != WM_LBUTTONUP;
        return true;
    };
    loop.Run();
    if (GetCapture() == window.handle)
        ReleaseCapture();
    RedrawFrame(window);
    if (!isHeld && isInside)
        Send(window, WM_SYSCOMMAND, command);
}

void DoCommand(Window& window, WPARAM command, LPARAM place) {
    // The low four bits carry a detail, not the command: SC_MOVE | HTCAPTION is 0xF012 and is
    // handled as 0xF010. The sizing edge is in them too, so MoveOrSize gets the full value.
    switch (command & 0xFFF0) {
    case SC_CLOSE: Send(window, WM_CLOSE); break;
    case SC_MINIMIZE: Show(window, SW_MINIMIZE); break;
    case SC_MAXIMIZE: Show(window, SW_SHOWMAXIMIZED); break;
    case SC_RESTORE: Show(window, SW_RESTORE); break;
    case SC_MOVE:
    case SC_SIZE: {
        // Where the button was pressed: the pointer may be far away by now.
        POINT from = PlaceFrom(place);
        // A place of 0 counts as none given, so the pointer's position serves.
        if (!place)
            GetCursorPos(&from);
        MoveOrSize(window, command, from);
        break;
    }
    case SC_MOUSEMENU:
    case SC_KEYMENU: OpenMenu(window, command, place); break;
    default: break;
    }
}

LRESULT PressFrame(Window& window, LRESULT part, LPARAM place) {
    switch (part) {
    case HTCAPTION: {
        const Ref<Window> root = GetRoot(window);
        if (root)
            Activate(*root, Cause::Click);
        Send(window, WM_SYSCOMMAND, SC_MOVE | HTCAPTION, place);
        break;
    }
    case HTMINBUTTON:
    case HTMAXBUTTON:
    case HTCLOSE: PressCaptionButton(window, part); break;
    case HTSYSMENU: Send(window, WM_SYSCOMMAND, SC_MOUSEMENU | HTSYSMENU, place); break;
    case HTMENU: {
        const Ref<Window> document = FindMaximisedDocument(window);
        // A press on the menu bar may hit the marks of a maximised document. It is then handled as
        // a press on that document's frame, so the command goes to the document.
        const LRESULT mark = document ? FindPart(*document, PlaceFrom(place)) : HTNOWHERE;
        if (mark != HTNOWHERE)
            return PressFrame(*document, mark, place);
        Send(window, WM_SYSCOMMAND, SC_MOUSEMENU | HTMENU, place);
        break;
    }
    case HTVSCROLL:
    case HTHSCROLL: PressScrollBar(window, part == HTVSCROLL ? SB_VERT : SB_HORZ, place); break;
    default:
        // The eight codes from HTLEFT (10) to HTBOTTOMRIGHT (17) become the edge numbers 1 to 8 in
        // the low bits of SC_SIZE: HTTOP (12) gives 3, which is WMSZ_TOP.
        if (part >= HTLEFT && part <= HTBOTTOMRIGHT)
            Send(window, WM_SYSCOMMAND, SC_SIZE | (part - HTLEFT + 1), place);
    }
    return 0;
}

}  // namespace

// The icon and buttons of a maximised document are in the menu bar around it.
static void PlaceMarks(Window& document, FrameLayout& layout) {
    const Ref<Window> root = GetRoot(document);
    // A window that is its own root has no bar around it. Its marks are then left without a place,
    // as they are if the root has no menu bar.
    if (!root || root->handle == document.handle)
        return;
    const RECT bar = LayOutFrame(*root).menuBar;
    if (IsEmpty(bar))
        return;
    // The last row of a bar of kBarHeight is left for the separator line that PaintFrameOf draws.
    // With bar.right at 800, close gets 778 to 800, maximise 756 to 778 and minimise 734 to 756.
    const LONG bottom = bar.top + kBarHeight - 1;
    layout.icon = {bar.left + 4, bar.top + (kBarHeight - kIcon) / 2, bar.left + 4 + kIcon,
                   bar.top + (kBarHeight + kIcon) / 2};
    layout.close = {bar.right - kBarButton, bar.top, bar.right, bottom};
    layout.maximise = {layout.close.left - kBarButton, bar.top, layout.close.left, bottom};
    layout.minimise = {layout.maximise.left - kBarButton, bar.top, layout.maximise.left, bottom};
}

void LeaveRoomForDocument(HWND handle, RECT& menuBar) {
    const Ref<Window> frame = FindWindowOf(handle);
    if (!frame || !FindMaximisedDocument(*frame))
        return;
    // Must agree with PlaceMarks: the icon ends at 4 + 16 = 20 of these 24 pixels, and the three
    // buttons take 66 on the right.
    menuBar.left += kBarIcon;
    menuBar.right -= 3 * kBarButton;
}

// Works inward: rest starts as the frame and loses border, caption, menu bar, client edge and
// scroll bars in that order; what remains is the contents. The frame is a parameter because
// WM_NCCALCSIZE asks about a rectangle that needn't be the window's current one.
FrameLayout LayOutFrame(Window& window, const RECT& frame) {
    FrameLayout layout;
    layout.frame = frame;
    RECT rest = frame;
    const int width = FillsDesktop(window) ? 0 : WidthOfFrame(window.style, window.extendedStyle);
    InflateRect(&rest, -width, -width);
    const DWORD style = window.style, extended = window.extendedStyle;
    if (IsMaximisedDocument(window)) {
        PlaceMarks(window, layout);
    } else if (HasCaption(window)) {
        const bool isSmall = extended & WS_EX_TOOLWINDOW;
        const int line = width ? 1 : 0;
        layout.caption = {frame.left + line, frame.top + line, frame.right - line,
                          frame.top + (isSmall ? kSmallCaption : kCaption)};
        // Replaces the border's inset at the top instead of adding to it. A sizing frame with its
        // top at 0 has rest.top at 26, not 30; AddFrame counts the same way.
        rest.top = layout.caption.bottom;
        const RECT& caption = layout.caption;
        if (style & WS_SYSMENU) {
            // Buttons are placed from right to left, and one that is missing leaves no gap. With
            // caption.right at 299, close gets 268 to 295 and the next one 241 to 268.
            LONG right = caption.right - 4;
            auto place = [&](RECT& button) {
                button = {right - kButton, caption.top + 2, right, caption.bottom};
                right -= kButton;
            };
            place(layout.close);
            if (!isSmall && style & (WS_MINIMIZEBOX | WS_MAXIMIZEBOX) &&
                !(style & WS_DLGFRAME & ~WS_CAPTION)) {
                if (style & WS_MAXIMIZEBOX)
                    place(layout.maximise);
                if (style & WS_MINIMIZEBOX)
                    place(layout.minimise);
            }
            if (!isSmall && !(extended & WS_EX_DLGMODALFRAME) && IconOf(window)) {
                // The 2 leaves out the accent line at the top. With a caption from 1 to 26, the
                // icon starts at 1 + (25 + 2 - 16) / 2 = 6.
                const LONG top = caption.top + (caption.bottom - caption.top + 2 - kIcon) / 2;
                layout.icon = {caption.left + 6, top, caption.left + 6 + kIcon, top + kIcon};
            }
        }
    }
    if (const HMENU menu = GetMenu(window.handle); menu && !(style & WS_MINIMIZE)) {
        layout.menuBar = {rest.left, rest.top, rest.right, rest.top};
        layout.menuBar.bottom += HeightOfMenuBar(window, rest.right - rest.left);
        rest.top = layout.menuBar.bottom;
    }
    if (extended & WS_EX_CLIENTEDGE)
        InflateRect(&rest, -kEdge, -kEdge);

    // Of a minimised document only the caption is left.
    if (style & WS_MINIMIZE && window.IsChild())
        rest.bottom = rest.top;

    const int bar = GetSystemMetrics(SM_CXVSCROLL);
    // Both are decided before either bar takes its room. A bar that would not fit is dropped
    // though its style is set.
    const bool isUpright = style & WS_VSCROLL && rest.right - rest.left >= bar;
    const bool isLevel = style & WS_HSCROLL && rest.bottom - rest.top >= bar;
    if (isUpright) {
        const bool isLeft = extended & WS_EX_LEFTSCROLLBAR;
        layout.vertical = rest;
        (isLeft ? layout.vertical.right : layout.vertical.left) =
            isLeft ? rest.left + bar : rest.right - bar;
        (isLeft ? rest.left : rest.right) += isLeft ? bar : -bar;
    }
    if (isLevel) {
        layout.horizontal = rest;
        // The vertical bar has already narrowed rest, so this one ends beside it. The assignment
        // also takes the bar's height off the contents.
        layout.horizontal.top = rest.bottom -= bar;
    }
    if (isUpright && isLevel) {
        layout.corner = layout.vertical;
        // The vertical bar was laid out over the full height. With rest.bottom cut from 150 to
        // 133, it now ends at 133 and the corner takes the 17 rows below.
        layout.corner.top = layout.vertical.bottom = rest.bottom;
    }
    layout.contents = rest;
    return layout;
}

FrameLayout LayOutFrame(Window& window) {
    RECT frame;
    {
        TreeLock lock;
        frame = window.frame;
    }
    return LayOutFrame(window, frame);
}

void AddFrame(RECT& area, DWORD style, DWORD extended, bool hasMenu) {
    // An area from 0, 0 to 200, 100 with WS_CAPTION and WS_THICKFRAME becomes -4, -26, 204, 104. A
    // menu counts with SM_CYMENU, while LayOutFrame asks HeightOfMenuBar, and scroll bars aren't
    // allowed for.
    const int width = WidthOfFrame(style, extended);
    if (extended & WS_EX_CLIENTEDGE)
        InflateRect(&area, kEdge, kEdge);
    if (hasMenu)
        area.top -= GetSystemMetrics(SM_CYMENU);
    area.left -= width;
    area.right += width;
    area.bottom += width;
    area.top -= (style & WS_CAPTION) != WS_CAPTION ? width
                : extended & WS_EX_TOOLWINDOW      ? kSmallCaption
                                                   : kCaption;
}

void RedrawFrame(Window& window) {
    TreeLock lock;
    Region frame(window.frame);
    frame -= Region(window.client);
    Invalidate(window, frame, RDW_FRAME | RDW_NOCHILDREN);
}

Answer AnswerForFrame(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_NCCALCSIZE: {
        // lParam points to a RECT or to NCCALCSIZE_PARAMS, which begins with one, so the cast fits
        // both. The rectangle comes in as the frame and goes out as the client area.
        RECT& area = *reinterpret_cast<RECT*>(lParam);
        area = FromScreen(window, LayOutFrame(window, ToScreen(window, area)).contents);
        return 0;
    }
    case WM_NCHITTEST: return FindPart(window, PlaceFrom(lParam));
    case WM_NCPAINT: return PaintFrameOf(window), 0;
    case WM_NCACTIVATE:
        // IsActive reads this flag when the frame is painted, so it is set before the redraw. TRUE
        // lets the change of activation go on.
        window.isFrameActive = wParam;
        if (HasCaption(window))
            RedrawFrame(window);
        return TRUE;
    case WM_NCLBUTTONDOWN: return PressFrame(window, wParam, lParam);
    // A double click on other parts counts as one more press, so quick clicks on a scroll bar
    // aren't lost. The caption is treated so too if there is no maximise box.
    case WM_NCLBUTTONDBLCLK:
        if (wParam == HTCAPTION && window.style & WS_MAXIMIZEBOX)
            Send(window, WM_SYSCOMMAND, window.style & WS_MAXIMIZE ? SC_RESTORE : SC_MAXIMIZE);
        else if (wParam == HTSYSMENU)
            Send(window, WM_SYSCOMMAND, SC_CLOSE);
        else
            PressFrame(window, wParam, lParam);
        return 0;
    case WM_NCRBUTTONUP:
        if (wParam == HTCAPTION || wParam == HTSYSMENU)
            Send(window, WM_SYSCOMMAND, SC_MOUSEMENU | HTCAPTION, lParam);
        return 0;
    case WM_SYSCOMMAND: return DoCommand(window, wParam, lParam), 0;
    default: return {};
    }
}

}  // namespace platform
