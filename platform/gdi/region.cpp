#include "gdi/region.h"

#include <cstddef>

#include "gdi/rectangle.h"
#include "wingdi.h"

namespace platform {
namespace {

static_assert(sizeof(RECT) == sizeof(pixman_box32_t));
static_assert(offsetof(RECT, left) == offsetof(pixman_box32_t, x1));
static_assert(offsetof(RECT, bottom) == offsetof(pixman_box32_t, y2));

const pixman_box32_t* BoxesOf(const RECT* rectangles) {
    return reinterpret_cast<const pixman_box32_t*>(rectangles);
}

}  // namespace

Region::Region(std::span<const RECT> rectangles) {
    // A single one whose edges are out of order is reported as a fault, while many aren't.
    const bool isNothing = rectangles.size() == 1 && platform::IsEmpty(rectangles.front());
    pixman_region32_init_rects(&fRegion, BoxesOf(rectangles.data()),
                               isNothing ? 0 : static_cast<int>(rectangles.size()));
}

Region& Region::operator=(const Region& other) {
    pixman_region32_copy(&fRegion, &other.fRegion);
    return *this;
}

Region& Region::operator=(Region&& other) noexcept {
    std::swap(fRegion, other.fRegion);
    return *this;
}

std::span<const RECT> Region::GetRectangles() const {
    int count;
    auto* boxes = pixman_region32_rectangles(&fRegion, &count);
    return {reinterpret_cast<const RECT*>(boxes), static_cast<size_t>(count)};
}

int Region::GetComplexity() const {
    const size_t count = GetRectangles().size();
    return count == 0 ? NULLREGION : count == 1 ? SIMPLEREGION : COMPLEXREGION;
}

RECT Region::GetBounds() const {
    if (IsEmpty())
        return {};
    const pixman_box32_t& box = *pixman_region32_extents(&fRegion);
    return {box.x1, box.y1, box.x2, box.y2};
}

bool Region::Contains(POINT point) const {
    return pixman_region32_contains_point(&fRegion, point.x, point.y, nullptr);
}

bool Region::Intersects(const RECT& rectangle) const {
    return pixman_region32_contains_rectangle(&fRegion, BoxesOf(&rectangle)) != PIXMAN_REGION_OUT;
}

Region& Region::operator&=(const Region& other) {
    pixman_region32_intersect(&fRegion, &fRegion, &other.fRegion);
    return *this;
}

Region& Region::operator|=(const Region& other) {
    pixman_region32_union(&fRegion, &fRegion, &other.fRegion);
    return *this;
}

Region& Region::operator-=(const Region& other) {
    pixman_region32_subtract(&fRegion, &fRegion, &other.fRegion);
    return *this;
}

bool Region::operator==(const Region& other) const {
    return pixman_region32_equal(&fRegion, &other.fRegion);
}

}  // namespace platform
