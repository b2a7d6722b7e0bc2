// Texts, pictures, lines and frames.
#include "controls/control.h"
#include "controls/image.h"

namespace platform {
namespace {

// The type bits of the style decide what Draw shows: a picture, a filled or framed area, a line or
// a text. Pictures come from the name given at creation or from later messages, and both ways lead
// through SetImage, which also fits the size of the control.
class Static : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawImage(HDC dc, const RECT& area) const;
    void LoadImage(const CREATESTRUCT& record);
    // Returns the handle shown before and deletes nothing, so a picture set by message stays with
    // the one who sent it.
    HANDLE SetImage(Image image);

    DWORD GetType() const { return GetStyle() & SS_TYPEMASK; }
    // Whether the style is that of the picture; no other one is drawn.
    bool ShowsImage() const {
        // A kind that is neither bitmap nor metafile counts as an icon, so a cursor also shows
        // under SS_ICON.
        return GetType() == (fImage.kind == IMAGE_BITMAP        ? SS_BITMAP
                             : fImage.kind == IMAGE_ENHMETAFILE ? SS_ENHMETAFILE
                                                                : SS_ICON);
    }

    Image fImage;
    // Kept apart from fImage, since a message may replace the picture while this bitmap still has
    // to be deleted at WM_DESTROY. Icons from LoadIcon are shared and need no such care.
    HBITMAP fLoaded = nullptr;  // that a template has named
};

// The control takes the picture's size, unless the picture goes to its middle.
HANDLE Static::SetImage(Image image) {
    const HANDLE before = std::exchange(fImage, image).handle;
    const SIZE size = image.GetSize();
    if (size.cx && ShowsImage() && !(GetStyle() & SS_CENTERIMAGE)) {
        RECT frame, client;
        GetWindowRect(window, &frame);
        GetClientRect(window, &client);
        // Frame less client is what the borders take: with a frame 104 wide, a client area of 100
        // and a picture of 32, the window becomes 36 wide.
        SetWindowPos(window, nullptr, 0, 0, frame.right - frame.left - client.right + size.cx,
                     frame.bottom - frame.top - client.bottom + size.cy,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    Redraw();
    return before;
}

void Static::LoadImage(const CREATESTRUCT& record) {
    // A value below 0x10000 is a resource number and no address, so it must be ruled out before
    // the first character is read.
    if (!record.lpszName ||
        (reinterpret_cast<uintptr_t>(record.lpszName) >= 0x10000 && !record.lpszName[0]))
        return;
    // Other types ignore the name here; for a text control it is the text.
    if (GetType() == SS_ICON)
        SetImage({LoadIcon(record.hInstance, record.lpszName), IMAGE_ICON});
    else if (GetType() == SS_BITMAP)
        SetImage({fLoaded = LoadBitmap(record.hInstance, record.lpszName)});
}

void Static::DrawImage(HDC dc, const RECT& area) const {
    // A picture of the wrong kind is stored and can be asked for, but isn't drawn: an icon set
    // under SS_BITMAP leaves the area without it.
    if (!ShowsImage())
        return;
    const SIZE size = fImage.GetSize();
    RECT place = area;
    // If the picture reports no width, it is given the whole area instead.
    if (size.cx) {
        const bool isCentered = GetStyle() & SS_CENTERIMAGE;
        // A picture of 32 in a width of 100 starts at 34; in a width of 20 it starts at -6 and is
        // cut on both sides.
        place.left = isCentered ? (area.right - size.cx) / 2 : 0;
        place.top = isCentered ? (area.bottom - size.cy) / 2 : 0;
        place.right = place.left + size.cx;
        place.bottom = place.top + size.cy;
    }
    fImage.Draw(dc, place);
}

void Static::Draw(HDC dc, const RECT& area) {
    const DWORD style = GetStyle();
    const look::State state = IsDisabled() ? look::kDisabled : 0;
    // Unless SS_NOPREFIX is set, an & in the text underlines the next character and isn't shown
    // itself.
    UINT format = DT_EXPANDTABS | (style & SS_NOPREFIX ? DT_NOPREFIX : 0);
    switch (GetType()) {
    case SS_ICON:
    case SS_BITMAP:
    case SS_ENHMETAFILE: return DrawImage(dc, area);
    case SS_OWNERDRAW: return HaveDrawn(dc, ODT_STATIC, 0, 0, area, 0);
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
    // Without DT_WORDBREAK long lines are cut at the edge and not wrapped.
    case SS_LEFTNOWORDWRAP: break;
    default: format |= DT_WORDBREAK;
    }
    // DT_VCENTER works only together with DT_SINGLELINE, so wrapping has to go. For a text this
    // style means the middle of the height alone.
    if (style & SS_CENTERIMAGE)
        format = (format & ~DT_WORDBREAK) | DT_SINGLELINE | DT_VCENTER;
    look::DrawLabel(dc, GetText().c_str(), area, format, state);
}

LRESULT Static::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_CREATE: LoadImage(*reinterpret_cast<const CREATESTRUCT*>(lParam)); return 0;
    // HTTRANSPARENT lets the mouse reach the window beneath, so without SS_NOTIFY the control gets
    // no clicks from it.
    case WM_NCHITTEST: return GetStyle() & SS_NOTIFY ? HTCLIENT : HTTRANSPARENT;
    case WM_GETDLGCODE: return DLGC_STATIC;
    case WM_SETTEXT: {
        // The default procedure stores the text, so it has to run before the redraw.
        const LRESULT result = DefWindowProc(window, message, wParam, lParam);
        Redraw();
        return result;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        // Tested again because a program can send the click message directly, past the hit test.
        if (GetStyle() & SS_NOTIFY)
            Notify(message == WM_LBUTTONDOWN ? STN_CLICKED : STN_DBLCLK);
        return 0;
    case WM_DESTROY: DeleteObject(fLoaded); return 0;
    case STM_SETICON:
        return reinterpret_cast<LRESULT>(SetImage({reinterpret_cast<HANDLE>(wParam), IMAGE_ICON}));
    case STM_SETIMAGE:
        return reinterpret_cast<LRESULT>(
            SetImage({reinterpret_cast<HANDLE>(lParam), static_cast<UINT>(wParam)}));
    // Asks as STM_GETIMAGE would with IMAGE_ICON; a picture of a different kind than the one asked
    // for gives null.
    case STM_GETICON: wParam = IMAGE_ICON; [[fallthrough]];
    case STM_GETIMAGE:
        return reinterpret_cast<LRESULT>(fImage.kind == wParam ? fImage.handle : nullptr);
    default: return Control::Handle(message, wParam, lParam);
    }
}

}  // namespace

void RegisterStatic() {
    RegisterControl("STATIC", HandleControl<Static>);
}

}  // namespace platform
