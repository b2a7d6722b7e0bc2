#include "gdi/painter.h"

#include <array>

namespace platform {
namespace {

constexpr int kChunk = 512;  // pixels of a pattern that are laid out at once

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

Ink MonochromeInk(Ink ink) {
    ink.color = MonochromePixel(ink.color);
    ink.background = MonochromePixel(ink.background);
    return ink;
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
    : fSurface(surface), fOrigin(origin), fVisible(visible), fClip(clip),
      fBounds(visible.GetBounds()) {
    if (clip)
        fBounds = Intersection(fBounds, clip->GetBounds());
}

void Painter::Fill(std::span<const RECT> rectangles, const Ink& anyInk, Rop rop) const {
    const Ink ink = IsMonochrome() ? MonochromeInk(anyInk) : anyInk;
    for (const RECT& rectangle : rectangles)
        ForEachVisible(rectangle, [&](const RECT& part) { FillPart(part, ink, rop); });
}

void Painter::FillPart(const RECT& part, const Ink& ink, Rop rop) const {
    const int width = part.right - part.left;
    if (!ink.pattern && rop == kPaintPattern) {
        for (int y = part.top; y < part.bottom; ++y)
            std::fill_n(At(part.left, y), width, ink.color);
        return;
    }

    RowOperation combine = GetRowOperation(rop);
    std::array<uint32_t, kChunk> pattern;
    if (!ink.pattern || ink.transparent)
        std::fill_n(pattern.begin(), std::min(width, kChunk), ink.color);
    auto combineRun = [&](int x, int y, int count) {
        for (; count > 0; x += kChunk, count -= kChunk) {
            auto pixels = std::span(pattern).first(std::min(count, kChunk));
            if (ink.pattern && !ink.transparent)
                LayOut(ink, IsMonochrome(), x, y, pixels);
            combine(At(x, y), pattern.data(), pattern.data(), pixels.size());
        }
    };
    for (int y = part.top; y < part.bottom; ++y) {
        if (ink.transparent)
            ForEachBlackRun(ink, y, part.left, part.right,
                            [&](int x, int count) { combineRun(x, y, count); });
        else
            combineRun(part.left, y, width);
    }
}

}  // namespace platform
