#include "gdi/surface.h"

#include "gdi/rectangle.h"

namespace platform {
namespace {

constexpr int kLargestSide = 1 << 16;

// Rows that lie a large power of two apart share their places in the processor's cache, which
// upright lines need: so their distance is an odd number of its lines.
ptrdiff_t PitchFor(int width) {
    constexpr int kCacheLine = 16;  // in pixels
    return ((ptrdiff_t{width} + kCacheLine - 1) & -kCacheLine) | kCacheLine;
}

}  // namespace

Surface::Surface(int width, int height, bool monochrome, int scale) : fScale(scale) {
    if (width < 1 || height < 1 || width > kLargestSide || height > kLargestSide)
        return;
    ptrdiff_t pitch = PitchFor(width);
    fPixels.reset(static_cast<uint32_t*>(std::calloc(pitch * height, sizeof(uint32_t))));
    if (!fPixels)
        return;
    fPitch = pitch;
    fWidth = width;
    fHeight = height;
    fMonochrome = monochrome;
}

void Surface::MakeMonochrome() {
    fMonochrome = true;
    for (int y = 0; y < fHeight; ++y)
        for (uint32_t& pixel : GetPixels(y))
            pixel = MonochromePixel(pixel);
}

Surface CopyPart(const Surface& source, const RECT& part, bool monochrome) {
    Surface copy(part.right - part.left, part.bottom - part.top, monochrome);
    const RECT common = Intersection(part, source.GetBounds());
    if (!copy || IsEmpty(common))
        return copy;
    for (int y = common.top; y < common.bottom; ++y)
        std::copy_n(source.GetRow(y) + common.left, common.right - common.left,
                    copy.GetRow(y - part.top) + (common.left - part.left));
    if (monochrome && !source.IsMonochrome())
        copy.MakeMonochrome();
    return copy;
}

}  // namespace platform
