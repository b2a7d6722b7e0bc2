#include "controls/control.h"

#include <algorithm>

#include "commctrl.h"
#include "user/input/focus.h"
#include "user/windows/frame.h"
#include "user/windows/mdi.h"

namespace platform {

Control* FindControl(Window& window) {
    return static_cast<Control*>(window.control.get());
}

void AttachControl(Window& window, std::unique_ptr<Control> control) {
    window.control = std::move(control);
}

void Control::Adapt(DWORD formerStyle, Control&) {
    const STYLESTRUCT change{formerStyle, GetStyle()};
    Handle(WM_STYLECHANGED, static_cast<WPARAM>(GWL_STYLE), reinterpret_cast<LPARAM>(&change));
    RECT area{};
    GetClientRect(window, &area);
    Handle(WM_SIZE, SIZE_RESTORED, MAKELONG(area.right, area.bottom));
}

void RegisterControl(const char* name, WNDPROC procedure, const char* cursor, UINT style) {
    WNDCLASS type{};
    type.style = style | CS_GLOBALCLASS;
    type.lpfnWndProc = procedure;
    type.hCursor = LoadCursor(nullptr, cursor);
    type.lpszClassName = name;
    RegisterClass(&type);
}

void RegisterControls() {
    RegisterStatic();
    RegisterButton();
    RegisterEdit();
    RegisterRichEdit();
    RegisterListBox();
    RegisterComboBox();
    RegisterComboList();
    RegisterScrollBar();
    RegisterHeader();
    RegisterListView();
    RegisterTabControl();
    RegisterProgressBar();
    RegisterTrackbar();
    RegisterUpDown();
    RegisterAnimation();
    RegisterHotKeyField();
    RegisterTreeView();
    RegisterStatusBar();
    RegisterToolbar();
    RegisterToolTip();
    RegisterDocumentClient();
}

HBRUSH Control::AskForColors(HDC dc) const {
    const HWND listener = GetListener();
    const LRESULT brush =
        SendMessage(listener ? listener : window, GetColorMessage(), reinterpret_cast<WPARAM>(dc),
                    reinterpret_cast<LPARAM>(window));
    return brush ? reinterpret_cast<HBRUSH>(brush) : GetSysColorBrush(COLOR_BTNFACE);
}

LRESULT Control::Notify(int code) const {
    const HWND listener = GetListener();
    return listener ? SendMessage(listener, WM_COMMAND,
                                  static_cast<DWORD>(MAKELONG(GetDlgCtrlID(window), code)),
                                  reinterpret_cast<LPARAM>(window))
                    : 0;
}

LRESULT Control::Report(UINT code) const {
    NMHDR header{};
    return Report(code, header);
}

LRESULT Control::Report(UINT code, NMHDR& header) const {
    const HWND listener = GetListener();
    header = {window, static_cast<UINT_PTR>(GetDlgCtrlID(window)), code};
    return listener
               ? SendMessage(listener, WM_NOTIFY, header.idFrom, reinterpret_cast<LPARAM>(&header))
               : 0;
}

void Control::WatchPointer() const {
    TRACKMOUSEEVENT event{sizeof event, TME_LEAVE, window, 0};
    TrackMouseEvent(&event);
}

void Control::HaveDrawn(HDC dc, UINT kind, int index, UINT state, const RECT& place,
                        ULONG_PTR data) const {
    const UINT id = GetDlgCtrlID(window);
    DRAWITEMSTRUCT draw{kind,
                        id,
                        static_cast<UINT>(index),
                        ODA_DRAWENTIRE,
                        state | (IsDisabled() ? ODS_DISABLED : 0),
                        window,
                        dc,
                        place,
                        data};
    const int saved = SaveDC(dc);
    SendMessage(GetListener(), WM_DRAWITEM, id, reinterpret_cast<LPARAM>(&draw));
    RestoreDC(dc, saved);
}

HIMAGELIST Control::MakePicture(SIZE size, const std::function<void(HDC)>& draw) const {
    // Nothing else has this colour, and smooth edges of dark letters go well with it.
    constexpr COLORREF kTransparent = RGB(0xFD, 0xFE, 0xFC);
    const HDC own = GetDC(window);
    const HDC dc = CreateCompatibleDC(own);
    const HBITMAP picture = CreateCompatibleBitmap(own, size.cx, size.cy);
    ReleaseDC(window, own);
    const HGDIOBJ before = SelectObject(dc, picture);
    const HGDIOBJ oldFont = SelectObject(dc, font ? font : look::GetFont());
    look::Fill(dc, {0, 0, size.cx, size.cy}, kTransparent);
    SetBkMode(dc, TRANSPARENT);
    draw(dc);
    SelectObject(dc, oldFont);
    SelectObject(dc, before);
    DeleteDC(dc);
    const HIMAGELIST list = ImageList_Create(size.cx, size.cy, ILC_COLOR32 | ILC_MASK, 1, 0);
    ImageList_AddMasked(list, picture, kTransparent);
    DeleteObject(picture);
    return list;
}

std::optional<int> Control::FindScrolled(int bar, int code, int position, int line,
                                         int page) const {
    SCROLLINFO info{sizeof info, SIF_ALL, 0, 0, 0, 0, 0};
    GetScrollInfo(window, bar, &info);
    if (!page)
        page = std::max(static_cast<int>(info.nPage), 1);
    switch (code) {
    case SB_LINEUP: return position - line;
    case SB_LINEDOWN: return position + line;
    case SB_PAGEUP: return position - page;
    case SB_PAGEDOWN: return position + page;
    case SB_TOP: return info.nMin;
    case SB_BOTTOM: return info.nMax;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION: return info.nTrackPos;
    default: return {};
    }
}

std::string Control::GetText() const {
    std::string text(GetWindowTextLength(window), 0);
    GetWindowText(window, text.data(), static_cast<int>(text.size() + 1));
    return text;
}

int Control::MeasureLine() const {
    const HDC dc = GetDC(window);
    const HGDIOBJ before = SelectObject(dc, font ? font : look::GetFont());
    TEXTMETRIC metrics{};
    GetTextMetrics(dc, &metrics);
    SelectObject(dc, before);
    ReleaseDC(window, dc);
    return metrics.tmHeight;
}

HBRUSH Control::Paint(HDC dc) {
    RECT area;
    GetClientRect(window, &area);
    const HGDIOBJ before = SelectObject(dc, font ? font : look::GetFont());
    const HBRUSH background = AskForColors(dc);
    FillRect(dc, &area, background);
    SetBkMode(dc, TRANSPARENT);
    Draw(dc, area);
    SelectObject(dc, before);
    return background;
}

void Control::PaintRim(HBRUSH background) const {
    RECT rim;
    GetWindowRect(window, &rim);
    POINT corner{};
    ClientToScreen(window, &corner);
    // Bars may stand at the left, but never above.
    const int width = corner.y - rim.top;
    if (width < 2 || (GetWindowLong(window, GWL_STYLE) & WS_CAPTION) == WS_CAPTION)
        return;
    OffsetRect(&rim, -rim.left, -rim.top);
    const HDC dc = GetWindowDC(window);
    if (!background)
        background = AskForColors(dc);
    for (int i = 1; i < width; i++) {
        InflateRect(&rim, -1, -1);
        FrameRect(dc, &rim, background);
    }
    ReleaseDC(window, dc);
}

LRESULT Control::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_PAINT:
        // A context that comes along is drawn on, whatever waits to be painted.
        if (wParam) {
            Paint(reinterpret_cast<HDC>(wParam));
        } else {
            PAINTSTRUCT paint;
            PaintRim(Paint(BeginPaint(window, &paint)));
            EndPaint(window, &paint);
        }
        return 0;
    case WM_NCPAINT: {
        const LRESULT result = DefWindowProc(window, message, wParam, lParam);
        PaintRim(nullptr);
        return result;
    }
    case WM_PRINTCLIENT: Paint(reinterpret_cast<HDC>(wParam)); return 0;
    case WM_ERASEBKGND: return TRUE;  // painting fills everything
    case WM_SETFONT:
        font = reinterpret_cast<HFONT>(wParam);
        if (lParam)
            Redraw();
        return 0;
    case WM_GETFONT: return reinterpret_cast<LRESULT>(font);
    case WM_ENABLE: RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME); return 0;
    default: return DefWindowProc(window, message, wParam, lParam);
    }
}

}  // namespace platform

using namespace platform;

BOOL MoveControl(HWND from, HWND to) {
    const Ref<Window> old = FindWindowOf(from), made = FindWindowOf(to);
    if (!old || !made || old->type != made->type)
        return FALSE;
    MovePlace(from, to);
    auto* control = dynamic_cast<Control*>(old->control.get());
    auto* replaced = dynamic_cast<Control*>(made->control.get());
    if (!control || !replaced || !control->CanMove())
        return FALSE;
    const bool hadFocus = HoldsFocus(*old);
    // The pointer and its button belong to the old window.
    if (GetCapture() == from)
        ReleaseCapture();
    control->Handle(WM_MOUSELEAVE, 0, 0);

    const auto inside = GetChildren(*old), replacedInside = GetChildren(*made);
    std::swap(old->control, made->control);
    CopyScrollBars(*old, *made);
    control->window = to;
    for (const HWND child : replacedInside)
        SetParent(child, from);
    for (const HWND child : inside)
        SetParent(child, to);
    control->Adapt(old->style, *replaced);
    replaced->window = from;
    if (hadFocus && !HoldsFocus(*made))
        SetFocus(to);
    return TRUE;
}
