#include "gdi/contextstate.h"

#include <algorithm>
#include <cmath>

#include "gdi/rectangle.h"

namespace platform {
namespace {

LONG Round(double coordinate) {
    constexpr double kMost = kFarthest;
    return static_cast<LONG>(std::floor(std::clamp(coordinate, -kMost, kMost) + 0.5));
}

}  // namespace

POINT Transform::Apply(POINT point) const {
    return {Round(point.x * scaleX + shiftX), Round(point.y * scaleY + shiftY)};
}

RECT Transform::Apply(const RECT& rectangle) const {
    POINT a = Apply(POINT{rectangle.left, rectangle.top});
    POINT b = Apply(POINT{rectangle.right, rectangle.bottom});
    return Ordered({a.x, a.y, b.x, b.y});
}

Region Transform::Apply(const Region& region) const {
    if (*this == Transform())
        return region;
    std::vector<RECT> parts;
    for (const RECT& part : region.GetRectangles())
        parts.push_back(Apply(part));
    return Region(parts);
}

Transform Transform::Then(const Transform& next) const {
    return {scaleX * next.scaleX, scaleY * next.scaleY, shiftX * next.scaleX + next.shiftX,
            shiftY * next.scaleY + next.shiftY};
}

Transform Transform::Inverted() const {
    return {1 / scaleX, 1 / scaleY, -shiftX / scaleX, -shiftY / scaleY};
}

Transform Mapping::ToDevice() const {
    double scaleX = static_cast<double>(viewportExtent.cx) / windowExtent.cx;
    double scaleY = static_cast<double>(viewportExtent.cy) / windowExtent.cy;
    if (mode == MM_ISOTROPIC) {
        double scale = std::min(std::abs(scaleX), std::abs(scaleY));
        scaleX = std::copysign(scale, scaleX);
        scaleY = std::copysign(scale, scaleY);
    }
    return {scaleX, scaleY, viewportOrigin.x - windowOrigin.x * scaleX,
            viewportOrigin.y - windowOrigin.y * scaleY};
}

}  // namespace platform
