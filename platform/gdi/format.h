// How pixels lie in memory that callers pass, whatever their depth.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "wingdi.h"

namespace platform {

constexpr bool IsDepth(int bits) {
    return bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
}

// The bytes that a row takes when rows start at multiples of some bytes.
constexpr size_t GetRowSize(int width, int bits, int alignment) {
    const size_t unit = 8 * static_cast<size_t>(alignment);
    return (static_cast<size_t>(width) * bits + unit - 1) / unit * alignment;
}

struct PixelFormat {
    int bits;
    std::vector<uint32_t> colors;  // with 8 bits or fewer, the colour of each number
    uint32_t masks[3] = {0xFF0000, 0xFF00, 0xFF};  // with 16 and 32, where red, green, blue are

    // Black and white, the usual 16 or 256 colours, or 5 bits for each component.
    explicit PixelFormat(int bits);

    // Whether colours lie in numbers of 24 bits or more as they do in pixels of surfaces.
    bool IsPlain() const { return masks[0] == 0xFF0000 && masks[1] == 0xFF00 && masks[2] == 0xFF; }
};

// Turns a row into pixels of a surface. What has no colour is black.
void ReadRow(const PixelFormat& format, const uint8_t* row, std::span<uint32_t> pixels);

// Turns pixels of surfaces into rows, with the nearest colours that the format has.
class RowWriter {
public:
    explicit RowWriter(const PixelFormat& format) : fFormat(format), fKnown(kKnown) {}

    // The row has to be zero.
    void Write(std::span<const uint32_t> pixels, uint8_t* row);

private:
    static constexpr size_t kKnown = 1024;

    struct Match {
        uint32_t pixel = 0xFFFFFFFF;
        uint8_t number = 0;
    };

    uint8_t FindNearest(uint32_t pixel);

    const PixelFormat& fFormat;
    std::vector<Match> fKnown;  // what was found for the last pixels
};

}  // namespace platform
