#pragma once

#include "screen/screen.h"

namespace platform {

// The part of a rectangle that lies within the rows.
RECT Clipped(RECT rectangle, const PixelRows& rows);

inline bool IsEmpty(RECT rectangle) {
    return rectangle.left >= rectangle.right || rectangle.top >= rectangle.bottom;
}

inline bool AreEqual(RECT a, RECT b) {
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

}  // namespace platform
