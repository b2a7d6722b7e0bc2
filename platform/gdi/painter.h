// The lower level of drawing: device coordinates, the pixels of one surface, and the region within
// which they may change.
#pragma once

#include <algorithm>
#include <span>

#include "gdi/rectangle.h"
#include "gdi/region.h"
#include "gdi/rop.h"
#include "gdi/surface.h"

namespace platform {

// Calls visit with the parts of the area that lie in a region's rectangles.
template <class Visit>
void ForEachPart(std::span<const RECT> parts, const RECT& area, Visit visit) {
    auto part = std::partition_point(parts.begin(), parts.end(),
                                     [&](const RECT& r) { return r.bottom <= area.top; });
    for (; part != parts.end() && part->top < area.bottom; ++part)
        if (RECT common = Intersection(*part, area); !IsEmpty(common))
            visit(common);
}

// What areas are filled with: one colour, or a pattern that repeats over the whole device.
struct Ink {
    uint32_t color = 0;
    const Surface* pattern = nullptr;  // black and white in it stand for the two colours here when
    uint32_t background = 0;           // it is monochrome
    bool transparent = false;          // leaves the destination alone where such a pattern is white
    POINT origin{};                    // of the pattern, from the corner of the surface: what one
                                       // context inverts another one can put back
};

// Pixels to copy, as fine as those of the surface that they go to. Where only one side is
// monochrome, black and white stand for the two colours: of coloured pixels, those in the
// background colour become white and all others black.
struct PixelSource {
    const Surface& pixels;
    POINT origin;  // where they go, in these pixels
    uint32_t color = kBlack;
    uint32_t background = kWhite;
};

class Painter {
public:
    // Device coordinates start at a pixel of the surface. Only what is visible may change and, when
    // there is a clip region, only within that.
    Painter(Surface& surface, POINT origin, const Region& visible, const Region* clip);

    bool IsMonochrome() const { return fSurface.IsMonochrome(); }

    // Nothing shows outside of it.
    const RECT& GetBounds() const { return fBounds; }

    // The pixel at a place that is visible, and those to its right.
    uint32_t* At(int x, int y) const { return FineAt(x * fScale, y * fScale); }

    // The surface may have more pixels than the device (surface.h), so many in each direction for
    // one of it. Text, slanted lines and curves use them.
    int GetScale() const { return fScale; }
    uint32_t* FineAt(int x, int y) const {
        return fSurface.GetRow(y + fFineOrigin.y) + (x + fFineOrigin.x);
    }

    // Calls visit with the parts of the area that may change.
    template <class Visit>
    void ForEachVisible(const RECT& area, Visit visit) const {
        RECT within = Intersection(area, fBounds);
        if (IsEmpty(within))
            return;
        if (fIsRectangle)
            return visit(within);
        ForEachPart(fVisible, within, [&](const RECT& part) {
            if (fHasClip)
                ForEachPart(fClip, part, visit);
            else
                visit(part);
        });
    }

    // Combines the ink with every pixel of the rectangles.
    void Fill(std::span<const RECT> rectangles, const Ink& ink, Rop rop) const;
    void Fill(const RECT& rectangle, const Ink& ink, Rop rop) const {
        Fill(std::span(&rectangle, 1), ink, rop);
    }

    // The same for rectangles of the surface's own pixels.
    void FillFine(std::span<const RECT> rectangles, const Ink& ink, Rop rop) const;

    // Combines the source's pixels, and the ink if the operation needs one, with those of an area.
    void Copy(const RECT& area, const PixelSource& source, const Ink& ink, Rop rop) const;

private:
    // Ink for this surface, with the pattern's origin in the painter's coordinates. In finer ones
    // it refers to the pattern made larger.
    Ink Adapt(Ink ink) const;
    Ink Adapt(const Ink& ink, Surface& larger) const;
    void FillPart(const RECT& part, const Ink& ink, Rop rop) const;
    void CombinePart(const RECT& part, const PixelSource* source, const Ink& ink, Rop rop) const;

    Surface& fSurface;
    const POINT fOrigin;
    const int fScale;
    const POINT fFineOrigin;
    const std::span<const RECT> fVisible;
    const std::span<const RECT> fClip;
    const bool fHasClip;
    const bool fIsRectangle;  // all that may change, mostly; then the bounds tell everything
    RECT fBounds;
};

}  // namespace platform
