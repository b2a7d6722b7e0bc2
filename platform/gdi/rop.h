// Raster operations: how the pixels of a source and a pattern are combined with those that are
// there already.
#pragma once

#include <cstddef>
#include <cstdint>

#include "windef.h"

namespace platform {

// An operation is its own truth table: bit 4 * pattern + 2 * source + destination is the result.
// Callers write it into bits 16 to 23 of a code.
using Rop = uint8_t;

constexpr Rop kPaintPattern = 0xF0;
constexpr Rop kCopySource = 0xCC;

constexpr Rop RopFromCode(DWORD code) {
    return static_cast<Rop>(code >> 16);
}

// The operation for one of the 16 mix modes, which pens and brushes are drawn with.
constexpr Rop RopFromMixMode(int mode) {
    const unsigned table = static_cast<unsigned>(mode) - 1;  // bit 2 * pattern + destination
    return static_cast<Rop>((table & 3) * 0x05 | (table >> 2) * 0x50);
}

constexpr bool NeedsSource(Rop rop) {
    return (rop >> 2 & 0x33) != (rop & 0x33);
}
constexpr bool NeedsPattern(Rop rop) {
    return (rop >> 4) != (rop & 0x0F);
}
constexpr bool NeedsDestination(Rop rop) {
    return (rop >> 1 & 0x55) != (rop & 0x55);
}

// Combines a row of pixels in place. The other rows must not overlap it; those that the operation
// doesn't need may be any `count` pixels.
using RowOperation = void (*)(uint32_t* __restrict destination, const uint32_t* __restrict source,
                              const uint32_t* __restrict pattern, size_t count);
RowOperation GetRowOperation(Rop rop);

}  // namespace platform
