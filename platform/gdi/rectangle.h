#pragma once

#include <algorithm>
#include <array>

#include "windef.h"

namespace platform {

// Coordinates on a device stay this close to its origin, so that differences and products of them
// can't overflow, and curves don't take more memory than there is.
constexpr LONG kFarthest = 1 << 22;

inline RECT Limited(const RECT& r) {
    auto limit = [](LONG coordinate) { return std::clamp(coordinate, -kFarthest, kFarthest); };
    return {limit(r.left), limit(r.top), limit(r.right), limit(r.bottom)};
}

// As messages carry it in one parameter.
inline POINT PlaceFrom(LPARAM packed) {
    return {static_cast<SHORT>(LOWORD(packed)), static_cast<SHORT>(HIWORD(packed))};
}

// In pixels that are so many times finer.
inline RECT Finer(const RECT& r, int scale) {
    return {r.left * scale, r.top * scale, r.right * scale, r.bottom * scale};
}

inline POINT Finer(POINT p, int scale) {
    return {p.x * scale, p.y * scale};
}

inline bool IsEmpty(const RECT& r) {
    return r.left >= r.right || r.top >= r.bottom;
}

inline bool AreEqual(const RECT& a, const RECT& b) {
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

// The same rectangle with its left before its right and its top above its bottom.
inline RECT Ordered(const RECT& r) {
    return {std::min(r.left, r.right), std::min(r.top, r.bottom), std::max(r.left, r.right),
            std::max(r.top, r.bottom)};
}

inline RECT Intersection(const RECT& a, const RECT& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
            std::min(a.bottom, b.bottom)};
}

// The same size where all of it is in an area, or its upper left part when it is too large.
inline RECT MovedInto(const RECT& r, const RECT& area) {
    const LONG width = r.right - r.left, height = r.bottom - r.top;
    const LONG left = std::max(std::min(r.left, area.right - width), area.left);
    const LONG top = std::max(std::min(r.top, area.bottom - height), area.top);
    return {left, top, left + width, top + height};
}

// The lines along the edges, one pixel wide. Each corner belongs to one of them only.
inline std::array<RECT, 4> GetSides(const RECT& r) {
    return {{{r.left, r.top, r.right, r.top + 1},
             {r.left, r.bottom - 1, r.right, r.bottom},
             {r.left, r.top + 1, r.left + 1, r.bottom - 1},
             {r.right - 1, r.top + 1, r.right, r.bottom - 1}}};
}

// The smallest rectangle around both; empty ones don't count.
inline RECT Union(const RECT& a, const RECT& b) {
    if (IsEmpty(a))
        return b;
    if (IsEmpty(b))
        return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom)};
}

}  // namespace platform
