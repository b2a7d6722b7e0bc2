#include "vbitmap.h"
#include "vcanvas.h"
#include "vpalette.h"
#include "wingdi.h"

static bool HasColors(HDC dc) {
    BITMAP bitmap = {};
    ::GetObject(::GetCurrentObject(dc, OBJ_BITMAP), sizeof bitmap, &bitmap);
    return bitmap.bmPlanes * bitmap.bmBitsPixel > 1;
}

bool VCanvas::DrawFromCanvas(const VRect& dest, const VRect& source, const VCanvas& from,
                             unsigned long rop, bool stretch) {
    const HDC dc = GetHandle();
    if (!dc || !from.GetHandle())
        return false;
    if (!stretch)
        return ::BitBlt(dc, dest.x, dest.y, dest.width, dest.height, from.GetHandle(), source.x,
                        source.y, rop);
    // The mode that contexts begin with combines the bits of neighbours. That keeps the lines of
    // black and white drawings, but makes colours that no photograph has.
    const int mode = ::GetStretchBltMode(dc);
    const bool isAveraged = mode == BLACKONWHITE && rop == SRCCOPY && HasColors(from.GetHandle());
    if (isAveraged)
        ::SetStretchBltMode(dc, HALFTONE);
    const bool isDrawn = ::StretchBlt(dc, dest.x, dest.y, dest.width, dest.height, from.GetHandle(),
                                      source.x, source.y, source.width, source.height, rop);
    if (isAveraged)
        ::SetStretchBltMode(dc, mode);
    return isDrawn;
}

bool VCanvas::DrawFromCanvas(const VRect& dest, const VPoint& sourceCorner, const VCanvas& from,
                             unsigned long rop) {
    return DrawFromCanvas(dest, VRect(sourceCorner.x, sourceCorner.y, 0, 0), from, rop, false);
}

bool VCanvas::DrawFromCanvas(const VRect& dest, const VCanvas& from, unsigned long rop) {
    return DrawFromCanvas(dest, VRect(), from, rop, false);
}

bool VCanvas::DrawBitmap(const VBitmap& bitmap, const VRect& dest, const VRect& source,
                         bool stretch, unsigned long rop, HDC sourceDC) {
    if (!GetHandle())
        return false;
    const auto orWhole = [](int part, unsigned int whole) {
        return part ? part : static_cast<int>(whole);
    };
    const VRect to(dest.x, dest.y, orWhole(dest.width, bitmap.GetWidth()),
                   orWhole(dest.height, bitmap.GetHeight()));
    const VRect from(source.x, source.y, orWhole(source.width, bitmap.GetWidth()),
                     orWhole(source.height, bitmap.GetHeight()));

    const VCanvas memory(sourceDC ? sourceDC : ::CreateCompatibleDC(GetHandle()), !sourceDC);
    if (!memory.GetHandle())
        return false;
    const HGDIOBJ previous = ::SelectObject(memory.GetHandle(), bitmap.GetHandle());
    const VPalette palette = bitmap.GetPalette();
    const HPALETTE previousPalette =
        palette.GetHandle() ? ::SelectPalette(GetHandle(), palette.GetHandle(), true) : nullptr;
    const bool isDrawn = previous && DrawFromCanvas(to, from, memory, rop, stretch);
    if (previousPalette)
        ::SelectPalette(GetHandle(), previousPalette, true);
    if (previous)
        ::SelectObject(memory.GetHandle(), previous);
    return isDrawn;
}

bool VCanvas::DrawBitmap(const VBitmap& bitmap, const VRect& dest, bool stretch, unsigned long rop,
                         HDC sourceDC) {
    return DrawBitmap(bitmap, dest, VRect(), stretch, rop, sourceDC);
}
