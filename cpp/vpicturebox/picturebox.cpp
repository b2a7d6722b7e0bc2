#include "vpicturebox.h"

#include "vapplication/system.h"
#include "vbitmap/palettes.h"
#include "vbrush.h"
#include "vcolor.h"
#include "vcontrol/databinding.h"
#include "vmessage.h"
#include "vwindowevent.h"
#include "winuser.h"

static VStyle MakeStyle(VStyle style) {
    constexpr VStyle kTypes = 0x0F;
    return System::HasPictureStatics() ? style : (style & ~kTypes) | SS_OWNERDRAW;
}

VPictureBox::VPictureBox() {
    SetEventHandler(PaintEvent, this, &VPictureBox::PaintEventHandler);
    SetEventHandler(QueryNewPaletteEvent, this, &VPictureBox::QueryNewPaletteEventHandler);
}

VPictureBox::~VPictureBox() = default;

VStyle VPictureBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | SS_NOTIFY | SS_ICON;
}

VStyle VPictureBox::GetDefaultExtendedStyle() const {
    return 0;
}

bool VPictureBox::SetStyle(VStyle style, bool recreate) {
    return VStatic::SetStyle(MakeStyle(style), recreate);
}

bool VPictureBox::SetStyle(VStyle style) {
    return VStatic::SetStyle(MakeStyle(style));
}

bool VPictureBox::AttachToWindow(HWND handle, bool ownsWindow, bool subclass) {
    if (!VStatic::AttachToWindow(handle, ownsWindow, subclass))
        return false;
    SetStyle(GetStyle());
    HandOver(fKind, GetPicture());
    return true;
}

bool VPictureBox::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    TakeFromWindow();
    if (!VStatic::CloneWindow(style, extendedStyle, data))
        return false;
    HandOver(fKind, GetPicture());  // once more, since it got the old size
    return true;
}

// --- The picture ---

// A picture that was never set is the window's, if that has one.
template <class Picture>
static Picture& Find(Picture& own, const VPictureBox& box, UINT kind) {
    if (!own.GetValid())
        own.Create(reinterpret_cast<decltype(own.GetHandle())>(box.SendMessage(STM_GETIMAGE, kind)),
                   false);
    return own;
}

VIcon VPictureBox::GetIcon() {
    return Find(fIcon, *this, IMAGE_ICON);
}

VBitmap VPictureBox::GetBitmap() {
    return Find(fBitmap, *this, IMAGE_BITMAP);
}

VCursor VPictureBox::GetCursor() {
    return Find(fCursor, *this, IMAGE_CURSOR);
}

VMetafile VPictureBox::GetMetafile() {
    return Find(fMetafile, *this, IMAGE_ENHMETAFILE);
}

// What a template has named lives as long as the window.
void VPictureBox::TakeFromWindow() {
    if (fKind != Kind::None)
        return;
    if (GetIcon().GetValid()) {
        fKind = Kind::Icon;
    } else if (GetBitmap().GetValid()) {
        fBitmap = VBitmap(fBitmap, 0, 0, true);
        fKind = Kind::Bitmap;
    }
}

bool VPictureBox::SetIcon(const VIcon& icon) {
    fIcon = icon;
    return Show(Kind::Icon, icon.GetHandle());
}

bool VPictureBox::SetCursor(const VCursor& cursor) {
    fCursor = cursor;
    return Show(Kind::Cursor, cursor.GetHandle());
}

bool VPictureBox::SetMetafile(const VMetafile& metafile) {
    fMetafile = metafile;
    return Show(Kind::Metafile, metafile.GetHandle());
}

bool VPictureBox::SetBitmap(const VBitmap& bitmap) {
    fBitmap = bitmap;
    const Guard self(*this);
    Show(Kind::Bitmap, bitmap.GetHandle());
    if (self && fBinding)
        fBinding->NoteEdit();
    return true;
}

HANDLE VPictureBox::GetPicture() const {
    switch (fKind) {
    case Kind::Icon: return fIcon.GetHandle();
    case Kind::Bitmap: return fBitmap.GetHandle();
    case Kind::Cursor: return fCursor.GetHandle();
    case Kind::Metafile: return fMetafile.GetHandle();
    default: return nullptr;
    }
}

bool VPictureBox::Show(Kind kind, HANDLE picture) {
    fKind = picture ? kind : Kind::None;
    const Guard self(*this);
    HandOver(kind, picture);
    if (self && !System::ShowsPictures() && fAutoSize)
        AutoSize();
    if (self)
        Update(true);
    return true;
}

// Where the system's statics show pictures, they take their size as well.
void VPictureBox::HandOver(Kind kind, HANDLE picture) {
    if (!System::ShowsPictures() || kind == Kind::None)
        return;
    const struct {
        VStyle type;
        UINT image;
    } ways[] = {
        {SS_ICON, IMAGE_ICON},
        {SS_ENHMETAFILE, IMAGE_ENHMETAFILE},
        {SS_BITMAP, IMAGE_BITMAP},
        {SS_ICON, IMAGE_CURSOR},
    };
    const auto& [type, image] = ways[static_cast<int>(kind)];
    SetStyle((GetStyle() & ~SS_TYPEMASK) | type);
    SendMessage(STM_SETIMAGE, image, picture);
}

// --- Its size ---

bool VPictureBox::SetAutoSize(bool on) {
    if (System::ShowsPictures())
        return on;
    const bool wasOn = std::exchange(fAutoSize, on);
    if (on && !wasOn)
        AutoSize();
    return true;
}

bool VPictureBox::GetAutoSize() const {
    return fAutoSize;
}

VSize VPictureBox::GetPictureSize() const {
    if (fKind == Kind::Bitmap)
        return {static_cast<int>(fBitmap.GetWidth()), static_cast<int>(fBitmap.GetHeight())};
    if (fKind == Kind::Icon || fKind == Kind::Cursor)
        return {::GetSystemMetrics(SM_CXICON), ::GetSystemMetrics(SM_CYICON)};
    return {};
}

bool VPictureBox::AutoSize() {
    if (!GetHandle())
        return false;
    if (GetStyle() & SS_CENTERIMAGE || fKind == Kind::Metafile)
        return true;
    const VRect place = GetRectangle();
    const VSize size = GetPictureSize() + VSize(4, 4);
    if (size != VSize(place.width, place.height))
        Move(VRect(place.x, place.y, size.width, size.height));
    return true;
}

// --- Painting ---

bool VPictureBox::PaintEventHandler(VPictureBox*, VPaintEventData* data) {
    if (!System::ShowsPictures()) {
        Paint(*data->canvas);
        return true;
    }
    if (fKind == Kind::Bitmap)
        RealizePalette(*data->canvas, fBitmap);
    const auto dc = reinterpret_cast<WPARAM>(data->canvas->GetHandle());
    return DefaultProcess(VMessage(WM_PAINT, dc), data->result);
}

void VPictureBox::Paint(VCanvas& canvas) const {
    const VRect area = GetClientRectangle();
    const VBrush background(GetBackColor(true));
    canvas.FillRectangle(area, &background);
    if (fKind == Kind::Metafile) {
        fMetafile.Play(canvas, area);
        return;
    }
    // What is larger than the box shows its upper left part.
    const VSize size = GetPictureSize();
    const bool isCentered = GetStyle() & SS_CENTERIMAGE;
    const VPoint corner(isCentered ? std::max((area.width - size.width) / 2, 0) : 0,
                        isCentered ? std::max((area.height - size.height) / 2, 0) : 0);
    const VRect shown(corner.x, corner.y, std::min(size.width, area.width),
                      std::min(size.height, area.height));
    if (fKind == Kind::Icon)
        canvas.DrawIcon(fIcon, corner);
    else if (fKind == Kind::Cursor)
        canvas.DrawCursor(fCursor, corner);
    else if (fKind == Kind::Bitmap && isCentered)
        canvas.DrawBitmap(fBitmap, shown, false, SRCCOPY);
    else if (fKind == Kind::Bitmap)
        canvas.DrawBitmap(fBitmap, area, true, SRCCOPY);
}

bool VPictureBox::QueryNewPaletteEventHandler(VPictureBox*, VEventData*) {
    VDisplayCanvas canvas(this);
    return fKind == Kind::Bitmap && RealizePalette(canvas, fBitmap) && Invalidate(true);
}
