// Pixels in memory, 32 bits each: 0x00RRGGBB, with a top byte of any value. A monochrome surface
// holds nothing but black and white ones, so that every operation has a single form and only copies
// between the two kinds convert.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>

#include "windef.h"

namespace platform {

constexpr uint32_t kColorMask = 0xFFFFFF;
constexpr uint32_t kBlack = 0;
constexpr uint32_t kWhite = 0xFFFFFF;

// The pixel for a colour as callers write it, red in the lowest byte, and the reverse.
constexpr uint32_t PixelFromColor(COLORREF color) {
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr COLORREF ColorFromPixel(uint32_t pixel) {
    return PixelFromColor(pixel);
}

// The nearer one of black and white.
constexpr uint32_t MonochromePixel(uint32_t pixel) {
    uint32_t light = (pixel >> 16 & 0xFF) * 299 + (pixel >> 8 & 0xFF) * 587 + (pixel & 0xFF) * 114;
    return light >= 127500 ? kWhite : kBlack;
}

class Surface {
public:
    Surface() = default;

    // All black. It stays empty, with a size of 0, when there is no memory or a side is below 1.
    Surface(int width, int height, bool monochrome = false, int scale = 1);

    explicit operator bool() const { return fPixels != nullptr; }
    int GetWidth() const { return fWidth; }
    int GetHeight() const { return fHeight; }
    RECT GetBounds() const { return {0, 0, fWidth, fHeight}; }
    bool IsMonochrome() const { return fMonochrome; }

    // How many pixels a device's pixel has in each direction. The size and the rows are those of
    // the finer ones.
    int GetScale() const { return fScale; }

    // Makes every pixel black or white, whichever is nearer.
    void MakeMonochrome();

    uint32_t* GetRow(int y) { return fPixels.get() + y * fPitch; }
    const uint32_t* GetRow(int y) const { return fPixels.get() + y * fPitch; }
    ptrdiff_t GetPitch() const { return fPitch; }  // from row to row
    std::span<uint32_t> GetPixels(int y) { return {GetRow(y), static_cast<size_t>(fWidth)}; }
    std::span<const uint32_t> GetPixels(int y) const {
        return {GetRow(y), static_cast<size_t>(fWidth)};
    }

private:
    struct Free {
        void operator()(uint32_t* pixels) const { std::free(pixels); }
    };

    std::unique_ptr<uint32_t[], Free> fPixels;
    ptrdiff_t fPitch = 0;  // pixels from row to row
    int fWidth = 0;
    int fHeight = 0;
    bool fMonochrome = false;
    int fScale = 1;
};

// A part of a picture, in colours or in black and white. What lies outside of it is black.
Surface CopyPart(const Surface& source, const RECT& part, bool monochrome);
inline Surface Copy(const Surface& source) {
    return CopyPart(source, source.GetBounds(), source.IsMonochrome());
}

}  // namespace platform
