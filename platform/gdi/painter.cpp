#include "gdi/painter.h"

#include <array>
#include <cwchar>
#include <vector>

#include "gdi/stretch.h"

namespace platform {
namespace {

constexpr int kChunk = 512;  // pixels of a pattern that are laid out at once

// The C library's function for wide characters, which are as large as pixels, uses the widest
// registers that the processor has; the compiler can't count on them.
void FillRow(uint32_t* pixels, uint32_t color, int count) {
    static_assert(sizeof(wchar_t) == sizeof(uint32_t));
    if (count == 1)
        *pixels = color;
    else
        std::wmemset(reinterpret_cast<wchar_t*>(pixels), static_cast<wchar_t>(color), count);
}

int Modulo(int value, int divisor) {
    int rest = value % divisor;
    return rest < 0 ? rest + divisor : rest;
}

// The pixels that a pattern has for a row of the device.
void LayOut(const Ink& ink, bool monochrome, int x, int y, std::span<uint32_t> pixels) {
    const Surface& pattern = *ink.pattern;
    const uint32_t* row = pattern.GetRow(Modulo(y - ink.origin.y, pattern.GetHeight()));
    int column = Modulo(x - ink.origin.x, pattern.GetWidth());
    for (uint32_t& pixel : pixels) {
        pixel = row[column];
        if (pattern.IsMonochrome())
            pixel = pixel & kColorMask ? ink.background : ink.color;
        else if (monochrome)
            pixel = MonochromePixel(pixel);
        if (++column == pattern.GetWidth())
            column = 0;
    }
}

const uint32_t* Convert(const PixelSource& source, std::span<const uint32_t> pixels,
                        uint32_t* converted) {
    if (source.pixels.IsMonochrome())
        std::transform(pixels.begin(), pixels.end(), converted, [&](uint32_t pixel) {
            return pixel & kColorMask ? source.background : source.color;
        });
    else
        std::transform(pixels.begin(), pixels.end(), converted, [&](uint32_t pixel) {
            return (pixel & kColorMask) == source.background ? kWhite : kBlack;
        });
    return converted;
}

// Calls visit with the start and the length of each run of black pixels in a monochrome pattern.
template <class Visit>
void ForEachBlackRun(const Ink& ink, int y, int left, int right, Visit visit) {
    const Surface& pattern = *ink.pattern;
    const uint32_t* row = pattern.GetRow(Modulo(y - ink.origin.y, pattern.GetHeight()));
    auto isBlack = [&](int x) {
        return !(row[Modulo(x - ink.origin.x, pattern.GetWidth())] & kColorMask);
    };
    for (int x = left; x < right;) {
        int start = x;
        while (x < right && isBlack(x))
            ++x;
        if (x > start)
            visit(start, x - start);
        else
            ++x;
    }
}

}  // namespace

Painter::Painter(Surface& surface, POINT origin, const Region& visible, const Region* clip)
    : fSurface(surface), fOrigin(origin),
      fScale(surface.GetScale()), fFineOrigin{origin.x * fScale, origin.y * fScale},
      fVisible(visible.GetRectangles()),
      fClip(clip ? clip->GetRectangles() : std::span<const RECT>()), fHasClip(clip),
      fIsRectangle(fVisible.size() == 1 && (!clip || fClip.size() == 1)),
      fBounds(visible.GetBounds()) {
    if (clip)
        fBounds = Intersection(fBounds, clip->GetBounds());
}

inline void Painter::FillPart(const RECT& part, const Ink& ink, Rop rop) const {
    if (!ink.pattern && rop == kPaintPattern) {
        const int width = part.right - part.left, height = part.bottom - part.top;
        const ptrdiff_t pitch = fSurface.GetPitch();
        const uint32_t color = ink.color;
        uint32_t* row = FineAt(part.left, part.top);
        for (int y = 0; y < height; ++y, row += pitch)
            FillRow(row, color, width);
    } else {
        CombinePart(part, nullptr, ink, rop);
    }
}

Ink Painter::Adapt(Ink ink) const {
    ink.origin.x -= fOrigin.x;
    ink.origin.y -= fOrigin.y;
    if (IsMonochrome()) {
        ink.color = MonochromePixel(ink.color);
        ink.background = MonochromePixel(ink.background);
    }
    return ink;
}

Ink Painter::Adapt(const Ink& anyInk, Surface& larger) const {
    Ink ink = Adapt(anyInk);
    if (ink.pattern && fScale > 1) {
        ink.origin = Finer(ink.origin, fScale);
        larger = Resized(*ink.pattern,
                         {ink.pattern->GetWidth() * fScale, ink.pattern->GetHeight() * fScale});
        ink.pattern = &larger;
    }
    return ink;
}

void Painter::Fill(std::span<const RECT> rectangles, const Ink& anyInk, Rop rop) const {
    if (fScale > 1) {
        std::vector<RECT> finer;
        for (const RECT& rectangle : rectangles)
            finer.push_back(Finer(rectangle, fScale));
        return FillFine(finer, anyInk, rop);
    }
    const Ink ink = Adapt(anyInk);
    for (const RECT& rectangle : rectangles)
        ForEachVisible(rectangle, [&](const RECT& part) { FillPart(part, ink, rop); });
}

void Painter::FillFine(std::span<const RECT> rectangles, const Ink& anyInk, Rop rop) const {
    if (fScale == 1)
        return Fill(rectangles, anyInk, rop);
    Surface larger;
    const Ink ink = Adapt(anyInk, larger);
    auto down = [&](int place) { return (place - Modulo(place, fScale)) / fScale; };
    for (const RECT& r : rectangles)
        if (!IsEmpty(r))
            ForEachVisible(
                {down(r.left), down(r.top), down(r.right - 1) + 1, down(r.bottom - 1) + 1},
                [&](const RECT& part) {
                    FillPart(Intersection(Finer(part, fScale), r), ink, rop);
                });
}

void Painter::Copy(const RECT& area, const PixelSource& source, const Ink& anyInk, Rop rop) const {
    Surface larger;
    const Ink ink = Adapt(anyInk, larger);
    const Surface& pixels = source.pixels;
    const POINT origin = source.origin;
    const RECT there{origin.x, origin.y, origin.x + pixels.GetWidth(),
                     origin.y + pixels.GetHeight()};
    ForEachVisible(fScale == 1 ? Intersection(area, there) : area, [&](RECT part) {
        if (fScale > 1) {
            part = Intersection(Finer(part, fScale), there);
            if (IsEmpty(part))
                return;
        }
        if (rop == kCopySource && pixels.IsMonochrome() == IsMonochrome()) {
            const uint32_t* from = pixels.GetRow(part.top - origin.y) + (part.left - origin.x);
            uint32_t* to = FineAt(part.left, part.top);
            for (int y = part.top; y < part.bottom; ++y) {
                std::copy_n(from, part.right - part.left, to);
                from += pixels.GetPitch();
                to += fSurface.GetPitch();
            }
        } else {
            CombinePart(part, &source, ink, rop);
        }
    });
}

void Painter::CombinePart(const RECT& part, const PixelSource* source, const Ink& ink,
                          Rop rop) const {
    const int width = part.right - part.left;
    const bool hasPattern = ink.pattern && !ink.transparent;
    std::array<uint32_t, kChunk> patternPixels, sourcePixels;
    if (!hasPattern)
        std::fill_n(patternPixels.begin(), std::min(width, kChunk), ink.color);

    const RowOperation combine = GetRowOperation(rop);
    auto combineRun = [&](int x, int y, int count) {
        for (; count > 0; x += kChunk, count -= kChunk) {
            const auto length = static_cast<size_t>(std::min(count, kChunk));
            if (hasPattern)
                LayOut(ink, IsMonochrome(), x, y, std::span(patternPixels).first(length));
            const uint32_t* from = patternPixels.data();
            if (source) {
                from = source->pixels.GetRow(y - source->origin.y) + (x - source->origin.x);
                if (source->pixels.IsMonochrome() != IsMonochrome())
                    from = Convert(*source, {from, length}, sourcePixels.data());
            }
            combine(FineAt(x, y), from, patternPixels.data(), length);
        }
    };
    for (int y = part.top; y < part.bottom; ++y) {
        if (ink.transparent && NeedsPattern(rop))
            ForEachBlackRun(ink, y, part.left, part.right,
                            [&](int x, int count) { combineRun(x, y, count); });
        else
            combineRun(part.left, y, width);
    }
}

}  // namespace platform
