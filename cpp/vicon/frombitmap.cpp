#include "vicon/handle.h"

#include "vbitmap.h"
#include "vcanvas.h"
#include "winbase.h"
#include "wingdi.h"
#include "winuser.h"

static bool Stretch(const VBitmap& source, const VBitmap& target, const VRect& place,
                    unsigned long operation) {
    VCanvas canvas(VCanvas(), true);
    if (!canvas.SetBitmap(target))
        return false;
    ::SetStretchBltMode(canvas.GetHandle(), HALFTONE);
    return canvas.DrawBitmap(source, place, true, operation);
}

HICON MakeIcon(const VBitmap& bitmap, VSize size, VPoint hotSpot, VCursorColor color, bool isIcon) {
    if (hotSpot.x < 0 || hotSpot.x > size.width)
        hotSpot.x = 0;
    if (hotSpot.y < 0 || hotSpot.y > size.height)
        hotSpot.y = 0;

    // New bitmaps are black, and what is black in a mask is opaque.
    const int width = size.width, height = size.height;
    const VRect upper(0, 0, width, height), lower(0, height, width, height);
    const bool isFull = color == VCursorColor::Full;
    const VBitmap mask(width, isFull ? height : 2 * height, 1, 1);
    const VBitmap colors = isFull ? VBitmap(width, height, 1, 32) : VBitmap();
    bool isMade;
    switch (color) {
    case VCursorColor::Full: isMade = Stretch(bitmap, colors, upper, SRCCOPY); break;
    case VCursorColor::White:
        isMade = Stretch(bitmap, mask, upper, NOTSRCCOPY) && Stretch(bitmap, mask, lower, SRCCOPY);
        break;
    default: isMade = Stretch(bitmap, mask, upper, SRCCOPY);
    }
    const ICONINFO info{isIcon, static_cast<DWORD>(hotSpot.x), static_cast<DWORD>(hotSpot.y),
                        mask.GetHandle(), colors.GetHandle()};
    const HICON icon = isMade ? ::CreateIconIndirect(&info) : nullptr;
    ::SetLastError(0);
    return icon;
}
