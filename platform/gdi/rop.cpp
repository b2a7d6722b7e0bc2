#include "gdi/rop.h"

#include <array>
#include <utility>

namespace platform {
namespace {

// A function of two bits, given as its truth table, for all bits of two words.
template <unsigned kTable>
uint32_t Combine(uint32_t a, uint32_t b) {
    switch (kTable) {
    case 0b0000: return 0;
    case 0b0001: return ~(a | b);
    case 0b0010: return ~a & b;
    case 0b0011: return ~a;
    case 0b0100: return a & ~b;
    case 0b0101: return ~b;
    case 0b0110: return a ^ b;
    case 0b0111: return ~(a & b);
    case 0b1000: return a & b;
    case 0b1001: return ~(a ^ b);
    case 0b1010: return b;
    case 0b1011: return ~a | b;
    case 0b1100: return a;
    case 0b1101: return a | ~b;
    case 0b1110: return a | b;
    default: return ~0u;
    }
}

// One loop for each operation, so that the compiler finds the few instructions that it takes and
// does them for several pixels at once.
template <unsigned kRop>
void CombineRow(uint32_t* __restrict destination, const uint32_t* __restrict source,
                const uint32_t* __restrict pattern, size_t count) {
    constexpr unsigned kOffPattern = kRop & 15;
    constexpr unsigned kOnPattern = kRop >> 4;
    for (size_t i = 0; i < count; ++i) {
        uint32_t s = source[i], d = destination[i];
        destination[i] =
            Combine<kOffPattern>(s, d) ^ (pattern[i] & Combine<kOffPattern ^ kOnPattern>(s, d));
    }
}

template <size_t... kRops>
constexpr std::array<RowOperation, 256> MakeTable(std::index_sequence<kRops...>) {
    return {CombineRow<kRops>...};
}

constexpr std::array<RowOperation, 256> kRowOperations = MakeTable(std::make_index_sequence<256>());

}  // namespace

RowOperation GetRowOperation(Rop rop) {
    return kRowOperations[rop];
}

}  // namespace platform
