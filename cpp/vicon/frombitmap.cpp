#include "vicon/frombitmap.h"

#include "vbitmap.h"
#include "vcanvas.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

bool Stretch(const VBitmap& source, const VBitmap& target, const VRect& place,
             unsigned long operation) {
    VCanvas canvas(VCanvas(), true);
    if (!canvas.SetBitmap(target))
        return false;
    ::SetStretchBltMode(canvas.GetHandle(), HALFTONE);
    return canvas.DrawBitmap(source, place, true, operation);
}

VBitmap MakeColors(const VSize& size) {
    const HDC screen = ::GetDC(nullptr);
    const VBitmap colors(screen, size.width, size.height);
    ::ReleaseDC(nullptr, screen);
    return colors;
}

}  // namespace

HICON MakeIcon(const VBitmap& bitmap, VSize size, VPoint hotSpot, VCursorColor color, bool isIcon) {
    if (hotSpot.x < 0 || hotSpot.x > size.width)
        hotSpot.x = 0;
    if (hotSpot.y < 0 || hotSpot.y > size.height)
        hotSpot.y = 0;

    // New bitmaps are black, and what is black in a mask is opaque.
    const VRect upper(0, 0, size.width, size.height),
        lower(0, size.height, size.width, size.height);
    const bool isFull = color == VCursorColor::Full;
    const VBitmap mask(size.width, isFull ? size.height : 2 * size.height, 1, 1);
    VBitmap colors;
    bool isMade;
    if (isFull) {
        colors = MakeColors(size);
        isMade = Stretch(bitmap, colors, upper, SRCCOPY);
    } else if (color == VCursorColor::White) {
        isMade = Stretch(bitmap, mask, upper, NOTSRCCOPY) && Stretch(bitmap, mask, lower, SRCCOPY);
    } else {
        isMade = Stretch(bitmap, mask, upper, SRCCOPY);
    }
    const ICONINFO info{isIcon, static_cast<DWORD>(hotSpot.x), static_cast<DWORD>(hotSpot.y),
                        mask.GetHandle(), colors.GetHandle()};
    return isMade ? ::CreateIconIndirect(&info) : nullptr;
}
