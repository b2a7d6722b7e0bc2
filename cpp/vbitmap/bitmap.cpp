#include "vbitmap.h"

#include <iterator>

#include "vbitmap/reference.h"
#include "vcolor.h"
#include "winbase.h"
#include "wingdi.h"
#include "winuser.h"

void VBitmapReference::Release() {
    if (owns)
        ::DeleteObject(handle);
    handle = nullptr;
    owns = false;
    width = height = originalBitCount = 0;
    palette.Clear();
}

void VBitmapReference::DeleteSelf() {
    Release();
    VGDICache::Store(kKind, this);
}

bool VBitmap::Clear() {
    if (VBitmapReference* previous = std::exchange(fReference, nullptr))
        previous->Unreference();
    return true;
}

VBitmapReference* VBitmap::Renew(HBITMAP handle, bool owns) {
    Clear();
    fReference = VGDICache::Allocate<VBitmapReference>();
    if (!fReference) {
        if (owns)
            ::DeleteObject(handle);
        return nullptr;
    }
    fReference->handle = handle;
    fReference->owns = owns;
    GetWidthHeight();
    return fReference;
}

bool VBitmap::Create(const VBitmap& source, unsigned int width, unsigned int height, bool copy) {
    const bool isResized =
        width && height && (width != source.GetWidth() || height != source.GetHeight());
    if (!copy && !isResized) {
        VBitmapReference* const shared = source.fReference;  // which may be this one's
        if (shared)
            shared->Reference();
        Clear();
        fReference = shared;
        return GetValid();
    }
    const VBitmap original = source;  // which may be this bitmap
    const HANDLE image = original.GetValid() ? ::CopyImage(original.GetHandle(), IMAGE_BITMAP,
                                                           width, height, LR_COLOR)
                                             : nullptr;
    if (!Renew(static_cast<HBITMAP>(image), true))
        return false;
    fReference->originalBitCount = original.GetOriginalBitCount();
    fReference->palette = original.GetPalette();
    return GetValid();
}

bool VBitmap::Create(VStockBitmap stock) {
    const char* const names[] = {
        OBM_CLOSE,      OBM_UPARROW,    OBM_DNARROW, OBM_LFARROW,  OBM_RGARROW,  OBM_REDUCE,
        OBM_ZOOM,       OBM_RESTORE,    OBM_COMBO,   OBM_MNARROW,  OBM_SIZE,     OBM_CHECK,
        OBM_CHECKBOXES, OBM_BTNCORNERS, OBM_BTSIZE,  OBM_UPARROWD, OBM_DNARROWD, OBM_LFARROWD,
        OBM_RGARROWD,   OBM_REDUCED,    OBM_ZOOMD,   OBM_RESTORED, OBM_UPARROWI, OBM_DNARROWI,
        OBM_LFARROWI,   OBM_RGARROWI,
    };
    const auto index = static_cast<size_t>(stock);
    return Create(index < std::size(names) ? ::LoadBitmap(nullptr, names[index]) : nullptr, true);
}

bool VBitmap::Create(HBITMAP handle, bool owns) {
    return Renew(handle, owns) && GetValid();
}

bool VBitmap::Create(HDC dc, unsigned int width, unsigned int height) {
    return Create(::CreateCompatibleBitmap(dc, width, height), true);
}

bool VBitmap::Create(unsigned int width, unsigned int height, unsigned int planes,
                     unsigned int bitsPerPixel) {
    return Create(::CreateBitmap(width, height, planes, bitsPerPixel, nullptr), true);
}

HBITMAP VBitmap::GetHandle() const {
    return fReference ? fReference->handle : nullptr;
}

unsigned int VBitmap::GetWidth() const {
    return fReference ? fReference->width : 0;
}

unsigned int VBitmap::GetHeight() const {
    return fReference ? fReference->height : 0;
}

bool VBitmap::GetWidthHeight() {
    if (!fReference)
        return true;
    BITMAP description = {};
    if (GetValid())
        ::GetObject(GetHandle(), sizeof description, &description);
    fReference->width = description.bmWidth;
    fReference->height = description.bmHeight;
    return GetValid();
}

VPalette VBitmap::GetPalette() const {
    return fReference ? fReference->palette : VPalette();
}

unsigned int VBitmap::GetOriginalBitCount() const {
    return fReference ? fReference->originalBitCount : 0;
}

bool VBitmap::DetachHandle() {
    if (!fReference || (fReference->IsShared() && !Create(*this, 0, 0, true)))
        return false;
    fReference->owns = false;
    return true;
}

bool VBitmap::GetHandleDetached() const {
    return fReference && !fReference->owns;
}

bool VBitmap::IsValidHandle(HBITMAP handle, bool nullAllowed) {
    if (!handle)
        return nullAllowed;
    BITMAP description;
    const bool isBitmap =
        ::GetObject(handle, sizeof description, &description) == sizeof description;
    ::SetLastError(0);
    return isBitmap;
}

const VBitmap& VBitmap::GetNullBitmap() {
    static const VBitmap& bitmap = *new VBitmap;
    return bitmap;
}
