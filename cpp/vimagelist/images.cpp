#include "vimagelist.h"

#include "commctrl.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vicon.h"

static COLORREF ColorOf(const VColor& color) {
    return static_cast<COLORREF>(color.GetRGB());
}

int VImageList::Add(const VBitmap& image, const VBitmap& mask) {
    return ::ImageList_Add(GetHandle(), image.GetHandle(), mask.GetHandle());
}

int VImageList::Add(const VBitmap& image, const VColor& mask) {
    return ::ImageList_AddMasked(GetHandle(), image.GetHandle(), ColorOf(mask));
}

int VImageList::Add(const VIcon& icon) {
    return ::ImageList_ReplaceIcon(GetHandle(), -1, icon.GetHandle());
}

bool VImageList::Replace(int index, const VBitmap& image, const VBitmap& mask) {
    return ::ImageList_Replace(GetHandle(), index, image.GetHandle(), mask.GetHandle());
}

bool VImageList::Replace(int index, const VIcon& icon) {
    return ::ImageList_ReplaceIcon(GetHandle(), index, icon.GetHandle()) >= 0;
}

bool VImageList::Delete(int index) {
    return ::ImageList_Remove(GetHandle(), index);
}

bool VImageList::DeleteAll() {
    return Delete(-1);
}

bool VImageList::Overlay(int image, int overlay) {
    return ::ImageList_SetOverlayImage(GetHandle(), image, overlay);
}

VImageList VImageList::Merge(const VImageList& first, int firstIndex, const VImageList& second,
                             int secondIndex, int dx, int dy) const {
    return VImageList(
        ::ImageList_Merge(first.GetHandle(), firstIndex, second.GetHandle(), secondIndex, dx, dy),
        true);
}

int VImageList::GetCount() const {
    return ::ImageList_GetImageCount(GetHandle());
}

VSize VImageList::GetSize() const {
    VSize size;
    ::ImageList_GetIconSize(GetHandle(), &size.width, &size.height);
    return size;
}

bool VImageList::SetWidth(int width) {
    return ::ImageList_SetIconSize(GetHandle(), width, GetHeight());
}

bool VImageList::SetHeight(int height) {
    return ::ImageList_SetIconSize(GetHandle(), GetWidth(), height);
}

VColor VImageList::GetBackColor() const {
    VColor color;
    color.SetRGB(::ImageList_GetBkColor(GetHandle()));
    return color;
}

bool VImageList::SetBackColor(const VColor& color) {
    return ::ImageList_SetBkColor(GetHandle(), ColorOf(color)) != CLR_NONE;
}

VIcon VImageList::ExtractIcon(int index, VILDrawingStyle style) const {
    return VIcon(::ImageList_GetIcon(GetHandle(), index, style), true);
}

bool VImageList::ExtractImageInformation(int index, VImageInformation* information) const {
    if (!information)
        return false;
    IMAGEINFO found = {};
    const bool isFound = ::ImageList_GetImageInfo(GetHandle(), index, &found);
    information->image.Create(found.hbmImage, false);
    information->mask.Create(found.hbmMask, false);
    information->rect.SetRECT(found.rcImage);
    return isFound;
}

bool VImageList::Draw(int index, const VCanvas& canvas, const VPoint& point,
                      VILDrawingStyle style) const {
    return ::ImageList_Draw(GetHandle(), index, canvas.GetHandle(), point.x, point.y, style);
}

bool VImageList::Draw(int index, const VCanvas& canvas, const VPoint& point, const VSize& size,
                      const VColor& back, const VColor& fore, VILDrawingStyle style) const {
    return ::ImageList_DrawEx(GetHandle(), index, canvas.GetHandle(), point.x, point.y, size.width,
                              size.height, ColorOf(back), ColorOf(fore), style);
}
