// Texts, pictures, lines and frames.
#include "controls/control.h"

namespace platform {
namespace {

class Static : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawPicture(HDC dc, const RECT& area) const;
    void DrawItself(HDC dc, const RECT& area) const;
    void LoadPicture(const CREATESTRUCT& record);
    HANDLE SetPicture(HANDLE picture);
    SIZE GetPictureSize() const;

    DWORD GetType() const { return GetStyle() & SS_TYPEMASK; }

    // Not owned, but for one that a template has named.
    HANDLE fPicture = nullptr;
};

SIZE Static::GetPictureSize() const {
    switch (GetType()) {
    case SS_BITMAP: {
        BITMAP bitmap{};
        GetObject(fPicture, sizeof bitmap, &bitmap);
        return {bitmap.bmWidth, bitmap.bmHeight};
    }
    case SS_ICON: return {GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)};
    default: return {};
    }
}

// The control takes the picture's size, unless the picture goes to its middle.
HANDLE Static::SetPicture(HANDLE picture) {
    const HANDLE before = std::exchange(fPicture, picture);
    const SIZE size = picture ? GetPictureSize() : SIZE{};
    if (size.cx && !(GetStyle() & SS_CENTERIMAGE)) {
        RECT frame, client;
        GetWindowRect(window, &frame);
        GetClientRect(window, &client);
        SetWindowPos(window, nullptr, 0, 0, frame.right - frame.left - client.right + size.cx,
                     frame.bottom - frame.top - client.bottom + size.cy,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    Redraw();
    return before;
}

void Static::LoadPicture(const CREATESTRUCT& record) {
    if (!record.lpszName ||
        (reinterpret_cast<uintptr_t>(record.lpszName) >= 0x10000 && !record.lpszName[0]))
        return;
    if (GetType() == SS_ICON)
        SetPicture(LoadIcon(record.hInstance, record.lpszName));
    else if (GetType() == SS_BITMAP)
        SetPicture(LoadBitmap(record.hInstance, record.lpszName));
}

void Static::DrawPicture(HDC dc, const RECT& area) const {
    if (!fPicture)
        return;
    const SIZE size = GetPictureSize();
    const bool isCentered = GetStyle() & SS_CENTERIMAGE;
    const int x = isCentered ? (area.right - size.cx) / 2 : 0;
    const int y = isCentered ? (area.bottom - size.cy) / 2 : 0;
    switch (GetType()) {
    case SS_ICON: DrawIcon(dc, x, y, static_cast<HICON>(fPicture)); break;
    case SS_ENHMETAFILE: PlayEnhMetaFile(dc, static_cast<HENHMETAFILE>(fPicture), &area); break;
    default: {
        const HDC memory = CreateCompatibleDC(dc);
        if (const HGDIOBJ before = SelectObject(memory, fPicture)) {
            BitBlt(dc, x, y, size.cx, size.cy, memory, 0, 0, SRCCOPY);
            SelectObject(memory, before);
        }
        DeleteDC(memory);
    }
    }
}

void Static::DrawItself(HDC dc, const RECT& area) const {
    const UINT id = GetDlgCtrlID(window);
    DRAWITEMSTRUCT draw{
        ODT_STATIC, id, 0, ODA_DRAWENTIRE, IsDisabled() ? ODS_DISABLED : 0, window, dc, area, 0};
    SendMessage(GetParent(window), WM_DRAWITEM, id, reinterpret_cast<LPARAM>(&draw));
}

void Static::Draw(HDC dc, const RECT& area) {
    const DWORD style = GetStyle();
    const look::State state = IsDisabled() ? look::kDisabled : 0;
    UINT format = DT_EXPANDTABS | (style & SS_NOPREFIX ? DT_NOPREFIX : 0);
    switch (GetType()) {
    case SS_ICON:
    case SS_BITMAP:
    case SS_ENHMETAFILE: return DrawPicture(dc, area);
    case SS_OWNERDRAW: return DrawItself(dc, area);
    case SS_BLACKRECT: return look::Fill(dc, area, GetSysColor(COLOR_WINDOWFRAME));
    case SS_GRAYRECT: return look::Fill(dc, area, GetSysColor(COLOR_BACKGROUND));
    case SS_WHITERECT: return look::Fill(dc, area, GetSysColor(COLOR_WINDOW));
    case SS_BLACKFRAME: return look::Frame(dc, area, GetSysColor(COLOR_WINDOWFRAME));
    case SS_GRAYFRAME:
    case SS_ETCHEDFRAME: return look::Frame(dc, area, look::kFieldLine);
    case SS_WHITEFRAME: return look::Frame(dc, area, GetSysColor(COLOR_WINDOW));
    case SS_ETCHEDHORZ:
        return look::Fill(dc, {area.left, area.top, area.right, area.top + 1}, look::kFieldLine);
    case SS_ETCHEDVERT:
        return look::Fill(dc, {area.left, area.top, area.left + 1, area.bottom}, look::kFieldLine);
    case SS_CENTER: format |= DT_CENTER | DT_WORDBREAK; break;
    case SS_RIGHT: format |= DT_RIGHT | DT_WORDBREAK; break;
    case SS_SIMPLE:
    case SS_LEFTNOWORDWRAP: break;
    default: format |= DT_WORDBREAK;
    }
    if (style & SS_CENTERIMAGE)
        format = (format & ~DT_WORDBREAK) | DT_SINGLELINE | DT_VCENTER;
    look::DrawLabel(dc, GetText().c_str(), area, format, state);
}

LRESULT Static::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_CREATE: LoadPicture(*reinterpret_cast<const CREATESTRUCT*>(lParam)); return 0;
    case WM_NCHITTEST: return GetStyle() & SS_NOTIFY ? HTCLIENT : HTTRANSPARENT;
    case WM_GETDLGCODE: return DLGC_STATIC;
    case WM_SETTEXT: {
        const LRESULT result = DefWindowProc(window, message, wParam, lParam);
        Redraw();
        return result;
    }
    case WM_LBUTTONDOWN: return Notify(STN_CLICKED), 0;
    case WM_LBUTTONDBLCLK: return Notify(STN_DBLCLK), 0;
    case STM_SETICON:
    case STM_SETIMAGE:
        return reinterpret_cast<LRESULT>(SetPicture(reinterpret_cast<HANDLE>(
            message == STM_SETICON ? static_cast<LPARAM>(wParam) : lParam)));
    case STM_GETICON:
    case STM_GETIMAGE: return reinterpret_cast<LRESULT>(fPicture);
    default: return Control::Handle(message, wParam, lParam);
    }
}

}  // namespace

void RegisterStatic() {
    RegisterControl("STATIC", HandleControl<Static>);
}

}  // namespace platform
