#include <iterator>

#include "winuser.h"

// As 0xBBGGRR, by the numbers of winuser.h.
static constexpr COLORREF kSystemColors[] = {
    0xC0C0C0, 0x808000, 0x800000, 0x808080, 0xC0C0C0, 0xFFFFFF, 0x000000, 0x000000, 0x000000,
    0xFFFFFF, 0xC0C0C0, 0xC0C0C0, 0x808080, 0x800000, 0xFFFFFF, 0xC0C0C0, 0x808080, 0x808080,
    0x000000, 0xC0C0C0, 0xFFFFFF, 0x000000, 0xDFDFDF, 0x000000, 0xE1FFFF,
};

COLORREF GetSysColor(int index) {
    return index >= 0 && index < static_cast<int>(std::size(kSystemColors)) ? kSystemColors[index]
                                                                            : 0;
}
