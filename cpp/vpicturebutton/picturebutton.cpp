#include "vpicturebutton.h"

#include "vapplication/system.h"
#include "vbitmap/palettes.h"
#include "vwindowevent.h"
#include "winuser.h"

// On old systems the program draws all buttons that have pictures.
static VStyle MakeStyle(VStyle style) {
    constexpr VStyle kPictures = BS_ICON | BS_BITMAP;
    return System::ShowsPictures() || !(style & kPictures) ? style
                                                           : (style & ~kPictures) | BS_OWNERDRAW;
}

VPictureButton::VPictureButton() {
    if (System::ShowsPictures())
        SetEventHandler(EraseBackgroundEvent, this, &VPictureButton::PaintEventHandler);
    else
        SetEventHandler(DrawItemEvent, this, &VPictureButton::DrawItemEventHandler);
    SetEventHandler(QueryNewPaletteEvent, this, &VPictureButton::QueryNewPaletteEventHandler);
}

VStyle VPictureButton::GetDefaultStyle() const {
    return VCommandButton::GetDefaultStyle() | BS_BITMAP;
}

bool VPictureButton::SetStyle(VStyle style, bool recreate) {
    return VCommandButton::SetStyle(MakeStyle(style), recreate);
}

bool VPictureButton::SetStyle(VStyle style) {
    return VCommandButton::SetStyle(MakeStyle(style));
}

// Whether it was made, loaded with its dialog or made anew.
bool VPictureButton::AttachToWindow(HWND handle, bool ownsWindow, bool subclass) {
    return VCommandButton::AttachToWindow(handle, ownsWindow, subclass) && SetStyle(GetStyle()) &&
           ShowPicture();
}

// --- The picture ---

bool VPictureButton::SetBitmap(const VBitmap& bitmap) {
    fBitmap = bitmap;
    if (bitmap.GetValid())
        fShowsIcon = false;
    return ShowPicture();
}

bool VPictureButton::SetIcon(const VIcon& icon) {
    fIcon = icon;
    if (icon.GetValid())
        fShowsIcon = true;
    return ShowPicture();
}

bool VPictureButton::ShowPicture() {
    const HANDLE picture =
        fShowsIcon ? static_cast<HANDLE>(fIcon.GetHandle()) : fBitmap.GetHandle();
    if (System::ShowsPictures()) {
        if (picture)
            SetStyle((GetStyle() & ~(BS_ICON | BS_BITMAP)) | (fShowsIcon ? BS_ICON : BS_BITMAP));
        SendMessage(BM_SETIMAGE, fShowsIcon ? IMAGE_ICON : IMAGE_BITMAP, picture);
    }
    if (GetHandle())
        Invalidate(true);
    return true;
}

VSize VPictureButton::GetPictureSize() const {
    if (fShowsIcon)
        return {::GetSystemMetrics(SM_CXICON), ::GetSystemMetrics(SM_CYICON)};
    return {static_cast<int>(fBitmap.GetWidth()), static_cast<int>(fBitmap.GetHeight())};
}

bool VPictureButton::AutoSize() {
    const VRect place = GetRectangle();
    const VSize size = GetPictureSize() + VSize(4, 4);
    if (size != VSize(place.width, place.height))
        Move(VRect(place.x, place.y, size.width, size.height));
    return true;
}

// --- Drawing ---

// Where a length of `size` goes in one of `whole`: to its start for 1, to its end for 2.
static int Align(int whole, int size, VStyle where) {
    return where == 1 ? 2 : where == 2 ? whole - size - 4 : (whole - size) / 2;
}

bool VPictureButton::DrawItemEventHandler(VPictureButton*, VDrawItemEventData* data) {
    VCanvas& canvas = *data->canvas;
    const VRect area = GetClientRectangle();
    const bool isPressed = data->state & ODS_SELECTED;
    RECT face = area.GetRECT();
    ::DrawFrameControl(canvas.GetHandle(), &face, DFC_BUTTON,
                       DFCS_BUTTONPUSH | (isPressed ? DFCS_PUSHED : 0) |
                           (data->state & ODS_DISABLED ? DFCS_INACTIVE : 0));

    const VStyle style = GetStyle();
    const VSize size = GetPictureSize();
    VPoint corner(Align(area.width, size.width, (style & BS_CENTER) / BS_LEFT),
                  Align(area.height, size.height, (style & BS_VCENTER) / BS_TOP));
    const VSize seen(std::min(size.width, area.width - corner.x),
                     std::min(size.height, area.height - corner.y));
    if (isPressed)
        corner += VPoint(2, 2);
    if (fShowsIcon)
        canvas.DrawIcon(fIcon, corner);
    else if (fBitmap.GetValid())
        canvas.DrawBitmap(fBitmap, VRect(corner.x, corner.y, seen.width, seen.height), false,
                          SRCCOPY);
    if (data->state & ODS_FOCUS)
        canvas.DrawFocusRectangle(VRect(2, 2, area.width - 4, area.height - 4));
    return false;
}

// The system's button paints the rest.
bool VPictureButton::PaintEventHandler(VPictureButton*, VPaintEventData* data) {
    if (!fShowsIcon)
        RealizePalette(*data->canvas, fBitmap);
    return true;
}

bool VPictureButton::QueryNewPaletteEventHandler(VPictureButton*, VEventData*) {
    VDisplayCanvas canvas(this);
    if (!fShowsIcon && RealizePalette(canvas, fBitmap, true))
        Invalidate(true);
    return false;
}
