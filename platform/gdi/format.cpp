#include "gdi/format.h"

#include <bit>
#include <limits>

#include "gdi/surface.h"

namespace platform {
namespace {

constexpr uint32_t kSixteenColors[] = {
    0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080, 0x008080, 0xC0C0C0,
    0x808080, 0xFF0000, 0x00FF00, 0xFFFF00, 0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF,
};

// The 16 colours above, six steps of each component, and grays.
std::vector<uint32_t> MakeManyColors() {
    std::vector<uint32_t> colors(std::begin(kSixteenColors), std::end(kSixteenColors));
    for (uint32_t red = 0; red < 6; ++red)
        for (uint32_t green = 0; green < 6; ++green)
            for (uint32_t blue = 0; blue < 6; ++blue)
                colors.push_back((red << 16 | green << 8 | blue) * 0x33);
    for (uint32_t gray = 1; colors.size() < 256; ++gray)
        colors.push_back(gray * 0x0A0A0A);
    return colors;
}

uint32_t ReadComponent(uint32_t pixel, uint32_t mask) {
    if (!mask)
        return 0;
    const int shift = std::countr_zero(mask);
    const uint64_t most = mask >> shift;
    return static_cast<uint32_t>(((pixel & mask) >> shift) * uint64_t{255} / most);
}

uint32_t WriteComponent(uint32_t value, uint32_t mask) {
    if (!mask)
        return 0;
    const int shift = std::countr_zero(mask);
    const uint64_t most = mask >> shift;
    return static_cast<uint32_t>((value * most + 127) / 255) << shift;
}

int Distance(uint32_t a, uint32_t b) {
    int distance = 0;
    for (int shift : {0, 8, 16}) {
        const int difference =
            static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF);
        distance += difference * difference;
    }
    return distance;
}

}  // namespace

PixelFormat::PixelFormat(int bits) : bits(bits) {
    if (bits == 1)
        colors = {kBlack, kWhite};
    else if (bits == 4)
        colors.assign(std::begin(kSixteenColors), std::end(kSixteenColors));
    else if (bits == 8)
        colors = MakeManyColors();
    else if (bits == 16)
        masks[0] = 0x7C00, masks[1] = 0x03E0, masks[2] = 0x001F;
}

void ReadRow(const PixelFormat& format, const uint8_t* row, std::span<uint32_t> pixels) {
    const int bits = format.bits;
    const bool isPlain = format.IsPlain();
    for (size_t i = 0; i < pixels.size(); ++i) {
        if (bits <= 8) {
            const size_t place = i * bits;
            const size_t number = row[place / 8] >> (8 - bits - place % 8) & ((1 << bits) - 1);
            pixels[i] = number < format.colors.size() ? format.colors[number] : kBlack;
            continue;
        }
        const uint8_t* bytes = row + i * bits / 8;
        uint32_t pixel = bytes[0] | bytes[1] << 8;
        if (bits >= 24)
            pixel |= bytes[2] << 16;
        if (bits == 32)
            pixel |= uint32_t{bytes[3]} << 24;
        pixels[i] = isPlain ? pixel & kColorMask
                            : ReadComponent(pixel, format.masks[0]) << 16 |
                                  ReadComponent(pixel, format.masks[1]) << 8 |
                                  ReadComponent(pixel, format.masks[2]);
    }
}

void RowWriter::Write(std::span<const uint32_t> pixels, uint8_t* row) {
    const int bits = fFormat.bits;
    const bool isPlain = fFormat.IsPlain();
    for (size_t i = 0; i < pixels.size(); ++i) {
        const uint32_t pixel = pixels[i] & kColorMask;
        if (bits <= 8) {
            const size_t place = i * bits;
            row[place / 8] |= FindNearest(pixel) << (8 - bits - place % 8);
            continue;
        }
        const uint32_t value = isPlain ? pixel
                                       : WriteComponent(pixel >> 16, fFormat.masks[0]) |
                                             WriteComponent(pixel >> 8 & 0xFF, fFormat.masks[1]) |
                                             WriteComponent(pixel & 0xFF, fFormat.masks[2]);
        for (int byte = 0; byte < bits / 8; ++byte)
            row[i * bits / 8 + byte] = static_cast<uint8_t>(value >> 8 * byte);
    }
}

uint8_t RowWriter::FindNearest(uint32_t pixel) {
    Match& known = fKnown[(pixel ^ pixel >> 9 ^ pixel >> 17) % kKnown];
    if (known.pixel == pixel)
        return known.number;
    int best = std::numeric_limits<int>::max();
    for (size_t i = 0; i < fFormat.colors.size() && best > 0; ++i)
        if (int distance = Distance(pixel, fFormat.colors[i]); distance < best) {
            best = distance;
            known = {pixel, static_cast<uint8_t>(i)};
        }
    return known.number;
}

}  // namespace platform
