// Colours of bitmaps on screens that have a palette.
#pragma once

#include "vbitmap.h"
#include "vcanvas.h"
#include "vpalette.h"

// Gets the screen the colours of a bitmap that is about to be drawn; false when it needs none.
inline bool RealizePalette(VCanvas& canvas, const VBitmap& bitmap, bool forceBackground = false) {
    const VPalette palette = bitmap.GetPalette();
    if (!palette.GetHandle())
        return false;
    canvas.SetPalette(palette, forceBackground);
    canvas.RealizePalette();
    return true;
}
