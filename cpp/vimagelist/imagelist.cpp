#include "vimagelist.h"

#include "commctrl.h"
#include "vapplication.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vimagelist/reference.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "winuser.h"

// Replaces what the image list was.
bool VImageList::Take(VImageListReference* reference) {
    if (reference)
        reference->Reference();
    if (VImageListReference* previous = std::exchange(fReference, reference))
        previous->Unreference();
    return fReference;
}

bool VImageList::Take(HIMAGELIST handle, bool owns, unsigned int flags, int grow) {
    auto* reference = new VImageListReference(handle, owns, flags, grow);
    if (!reference && owns)
        ::ImageList_Destroy(handle);
    return Take(reference);
}

bool VImageList::Create(HIMAGELIST handle, bool owns) {
    constexpr int kUsualGrowth = 10;
    return Take(handle, owns, 0, kUsualGrowth);
}

bool VImageList::Create(int width, int height, unsigned long flags, int initial, int grow) {
    const auto bits = static_cast<unsigned int>(flags);
    return Take(::ImageList_Create(width, height, bits, initial, grow), true, bits, grow);
}

bool VImageList::Create(const VResourceID& id, int width, int grow, const VColor& mask,
                        HINSTANCE module) {
    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    const auto transparent = static_cast<COLORREF>(mask.GetRGB());
    return Take(
        ::ImageList_LoadImage(module, id.GetName(), width, grow, transparent, IMAGE_BITMAP, 0),
        true, transparent == CLR_NONE ? ILC_COLOR : ILC_MASK, grow);
}

bool VImageList::Create(const VImageList& other, bool duplicate) {
    if (!duplicate || !other.fReference)
        return &other != this && Take(other.fReference);
    const VImageListReference& source = *other.fReference;
    if (!source.handle)
        return Create(nullptr, true);
    IMAGEINFO images = {};
    ::ImageList_GetImageInfo(source.handle, 0, &images);
    const int count = other.GetCount();
    const unsigned int flags = source.flags | (images.hbmMask ? ILC_MASK : 0);
    const HIMAGELIST copy =
        ::ImageList_Create(other.GetWidth(), other.GetHeight(), flags, count, source.grow);
    if (copy && images.hbmImage)
        ::ImageList_Add(copy, images.hbmImage, images.hbmMask);
    return Take(copy, true, flags, source.grow);
}

bool VImageList::Clear(bool destroy) {
    if (fReference)
        fReference->owns = destroy;
    Take(nullptr);
    return true;
}

HIMAGELIST VImageList::GetHandle() const {
    return fReference ? fReference->handle : nullptr;
}
