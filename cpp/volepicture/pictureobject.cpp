/*
 * Builds OLE pictures from handles, bitmaps, icons, metafiles and streams, and passes their
 * properties, drawing and saving on to the IPicture in fPicture. Pictures that aren't loaded from
 * a stream or given ready-made come from MakePicture. The constructors for VBitmap, VIcon and
 * VMetafile copy the GDI handle first, so that the picture can own the copy while the source keeps
 * its own. Creation can leave fPicture empty, and the methods that use it then answer zero, null
 * or false.
 */
#include <cstddef>
#include <cstdlib>
#include <new>
#include <vector>

#include "ole2.h"
#include "oleobject.h"
#include "vbitmap.h"
#include "vicon.h"
#include "vmetafile.h"
#include "vole/tools.h"
#include "volepicture.h"
#include "vpalette.h"
#include "vvalues.h"
#include "winuser.h"

using platform::Held;

// --- Making ---

static Held<IPicture> MakePicture(const PICTDESC* description, bool own) {
    // The HRESULT isn't kept: a failure shows as an empty Held, which callers have to allow for.
    Held<IPicture> picture;
    ::OleCreatePictureIndirect(description, IID_IPicture, own, picture.ReceiveAny());
    return picture;
}

static Held<IPicture> MakePicture(const VPictDesc& description, bool own) {
    // The type is cast straight across, so the values of VPictureType must equal the PICTYPE
    // constants of OLE.
    PICTDESC made = {.cbSizeofstruct = sizeof(PICTDESC),
                     .picType = static_cast<UINT>(description.type)};
    switch (description.type) {
    case VPictureType::Bitmap:
        made.bmp = {static_cast<HBITMAP>(description.handle), description.palette};
        break;
    case VPictureType::Metafile:
        made.wmf = {static_cast<HMETAFILE>(description.handle), description.width,
                    description.height};
        break;
    case VPictureType::Icon: made.icon.hicon = static_cast<HICON>(description.handle); break;
    case VPictureType::EnhancedMetafile:
        made.emf.hemf = static_cast<HENHMETAFILE>(description.handle);
        break;
    // A type that isn't listed gives an empty picture instead of an error, and its handle is
    // ignored.
    default: made.picType = PICTYPE_NONE;
    }
    return MakePicture(&made, own);
}

// --- Copies of what the picture is to own ---

static HPALETTE CopyOf(HPALETTE palette) {
    // Without a buffer, GetPaletteEntries answers the number of entries. A null palette, or one
    // that can't be read, gives 0 and so no copy.
    const UINT count = palette ? ::GetPaletteEntries(palette, 0, 0, nullptr) : 0;
    if (!count)
        return nullptr;
    // LOGPALETTE declares room for a single entry, so the block is measured from where the entries
    // start: 256 colours take 4 + 256 * 4 = 1028 bytes.
    std::vector<std::byte> block(offsetof(LOGPALETTE, palPalEntry) + count * sizeof(PALETTEENTRY));
    auto* copy = new (block.data())
        LOGPALETTE{.palVersion = 0x300, .palNumEntries = static_cast<WORD>(count)};
    ::GetPaletteEntries(palette, 0, count, copy->palPalEntry);
    return ::CreatePalette(copy);
}

static HICON CopyOf(HICON icon) {
    ICONINFO parts = {};
    if (!::GetIconInfo(icon, &parts))
        return nullptr;
    // GetIconInfo makes new bitmaps that the caller must delete, and CreateIconIndirect copies
    // them, so they can go once the icon is made.
    const HICON copy = ::CreateIconIndirect(&parts);
    ::DeleteObject(parts.hbmMask);
    // A monochrome icon has both its masks in hbmMask and no colour bitmap.
    if (parts.hbmColor)
        ::DeleteObject(parts.hbmColor);
    return copy;
}

// The size of an enhanced metafile is that of its frame, so one of another size is recorded anew.
static HENHMETAFILE CopyOf(HENHMETAFILE metafile, int width, int height) {
    if (!metafile)
        return nullptr;
    // The place is in pixels, for playing; the frame is the same area in hundredths of a
    // millimetre, for recording. At 96 dots per inch, 96 pixels become 2540.
    const RECT place = {0, 0, width, height};
    RECT frame = place;
    VOleConvertRectHimetric(&frame, nullptr, false);
    // The vertical axis points up in himetric units, so the height may come out negative, while a
    // frame needs it positive.
    frame.bottom = std::abs(frame.bottom);
    const HDC dc = ::CreateEnhMetaFile(nullptr, nullptr, &frame, nullptr);
    ::PlayEnhMetaFile(dc, metafile, &place);
    // Closing ends the recording and frees the device context; the metafile returned belongs to
    // the caller.
    return ::CloseEnhMetaFile(dc);
}

// Without a description OLE makes an uninitialized picture. It has no handle, so there is nothing
// to own.
VIPicture::VIPicture() : fPicture(MakePicture(nullptr, false).Get()) {}

VIPicture::VIPicture(const IPicture* picture) : fPicture(const_cast<IPicture*>(picture)) {}

// The Held is a temporary that releases its reference at the end of the initializer, so fPicture
// has to take one of its own.
VIPicture::VIPicture(const VPictDesc& description, bool own)
    : fPicture(MakePicture(description, own).Get()) {}

// Sizes of 0 make CopyImage keep those of the bitmap. The palette is copied as well, because an
// owning picture destroys both.
VIPicture::VIPicture(const VBitmap& bitmap)
    : VIPicture(VPictDesc{.type = VPictureType::Bitmap,
                          .handle = ::CopyImage(bitmap.GetHandle(), IMAGE_BITMAP, 0, 0, 0),
                          .palette = CopyOf(bitmap.GetPalette().GetHandle())},
                true) {}

VIPicture::VIPicture(const VIcon& icon)
    : VIPicture(VPictDesc{.type = VPictureType::Icon, .handle = CopyOf(icon.GetHandle())}, true) {}

VIPicture::VIPicture(const VMetafile& metafile, int width, int height)
    : VIPicture(VPictDesc{.type = VPictureType::EnhancedMetafile,
                          .handle = CopyOf(metafile.GetHandle(), width, height)},
                true) {}

VIPicture::VIPicture(const VIPicture& other) = default;

VIPicture::~VIPicture() = default;

VIPicture& VIPicture::operator=(const VIPicture& other) = default;

// An empty picture becomes null instead of a wrapper around nothing. The caller owns the new
// wrapper.
static VIPicture* Wrap(const Held<IPicture>& picture) {
    return picture ? new VIPicture(picture.Get()) : nullptr;
}

VIPicture* VIPicture::CreatePicture() {
    return Wrap(MakePicture(nullptr, false));
}

VIPicture* VIPicture::CreatePictureIndirect(const VPictDesc& description, bool own) {
    return Wrap(MakePicture(description, own));
}

VIPicture* VIPicture::LoadPicture(const IStream* stream, long size, bool runMode) {
    Held<IPicture> picture;
    ::OleLoadPicture(const_cast<IStream*>(stream), size, runMode, IID_IPicture,
                     picture.ReceiveAny());
    return Wrap(picture);
}

// --- Properties ---

template <class T>
static T Get(const VOlePointer<IPicture>& picture, HRESULT (IPicture::*get)(T*)) {
    // A getter that writes something and then fails doesn't get its value through: the answer is
    // T{} again.
    T value{};
    return picture && SUCCEEDED((picture.Get()->*get)(&value)) ? value : T{};
}

unsigned int VIPicture::GetHandle() const {
    return Get(fPicture, &IPicture::get_Handle);
}

unsigned int VIPicture::GetHPal() const {
    return Get(fPicture, &IPicture::get_hPal);
}

bool VIPicture::SetHPal(unsigned int palette) {
    return fPicture && SUCCEEDED(fPicture->set_hPal(palette));
}

short VIPicture::GetType() const {
    return Get(fPicture, &IPicture::get_Type);
}

long VIPicture::GetWidth() const {
    return Get(fPicture, &IPicture::get_Width);
}

long VIPicture::GetHeight() const {
    return Get(fPicture, &IPicture::get_Height);
}

unsigned long VIPicture::GetAttributes() const {
    return Get(fPicture, &IPicture::get_Attributes);
}

HDC VIPicture::GetCurDC() const {
    return Get(fPicture, &IPicture::get_CurDC);
}

bool VIPicture::GetKeepOriginalFormat() const {
    return Get(fPicture, &IPicture::get_KeepOriginalFormat);
}

bool VIPicture::SetKeepOriginalFormat(bool keep) {
    return fPicture && SUCCEEDED(fPicture->put_KeepOriginalFormat(keep));
}

// --- Drawing and saving ---

bool VIPicture::Render(HDC dc, long x, long y, long cx, long cy, long xSrc, long ySrc, long cxSrc,
                       long cySrc, VRect& bounds) {
    // Here the bounds are input alone: Render gets a constant copy, and the caller's rectangle
    // stays as it is.
    const RECT rect = bounds.GetRECT();
    return fPicture &&
           SUCCEEDED(fPicture->Render(dc, x, y, cx, cy, xSrc, ySrc, cxSrc, cySrc, &rect));
}

bool VIPicture::SelectPicture(HDC in, HDC& previous, unsigned int& bitmap) {
    // The results go to locals first, so the caller's variables are untouched when the selection
    // fails.
    HDC oldDC = nullptr;
    UINT oldBitmap = 0;
    if (!fPicture || FAILED(fPicture->SelectPicture(in, &oldDC, &oldBitmap)))
        return false;
    previous = oldDC;
    bitmap = oldBitmap;
    return true;
}

bool VIPicture::PictureChanged() {
    return fPicture && SUCCEEDED(fPicture->PictureChanged());
}

bool VIPicture::SaveAsFile(const IStream* stream, bool saveMemoryCopy, long& size) {
    // Starts from the caller's size and is written back on success, so a failed save doesn't
    // change it.
    LONG written = size;
    if (!fPicture ||
        FAILED(fPicture->SaveAsFile(const_cast<IStream*>(stream), saveMemoryCopy, &written)))
        return false;
    size = written;
    return true;
}

// --- The object ---

const IPicture* VIPicture::GetIPicture() const {
    // The Held adds a reference and Detach gives it away, so the caller must release what it gets.
    return Held(fPicture.Get()).Detach();
}

const IDispatch* VIPicture::GetIDispatch() const {
    // Here the reference comes from asking the picture for IDispatch; it is the caller's to
    // release, too.
    return Held<IDispatch>::From(fPicture.Get()).Detach();
}

VPictureDisp VIPicture::GetPictureDisp() const {
    return VPictureDisp(GetIDispatch(), true, true);
}
