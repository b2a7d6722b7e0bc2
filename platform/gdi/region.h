// Sets of pixels.
#pragma once

#include <pixman.h>
#include <span>
#include <utility>

#include "windef.h"

namespace platform {

// A set of pixels, kept as rectangles that don't overlap, in order from top to bottom and from left
// to right.
class Region {
public:
    Region() { pixman_region32_init(&fRegion); }
    explicit Region(const RECT& rectangle) : Region(std::span(&rectangle, 1)) {}
    // Of rectangles in any order, which may overlap; empty ones count for nothing.
    explicit Region(std::span<const RECT> rectangles);
    Region(const Region& other) : Region() { *this = other; }
    Region(Region&& other) noexcept : Region() { std::swap(fRegion, other.fRegion); }
    ~Region() { pixman_region32_fini(&fRegion); }
    Region& operator=(const Region& other);
    Region& operator=(Region&& other) noexcept;

    bool IsEmpty() const { return GetRectangles().empty(); }
    int GetComplexity() const;  // NULLREGION, SIMPLEREGION or COMPLEXREGION
    std::span<const RECT> GetRectangles() const;
    // The smallest rectangle around it; all zero when it is empty.
    RECT GetBounds() const;
    bool Contains(POINT point) const;
    bool Intersects(const RECT& rectangle) const;

    void Move(int dx, int dy) { pixman_region32_translate(&fRegion, dx, dy); }
    Region& operator&=(const Region& other);
    Region& operator|=(const Region& other);
    Region& operator-=(const Region& other);
    bool operator==(const Region& other) const;

private:
    pixman_region32_t fRegion;
};

}  // namespace platform
