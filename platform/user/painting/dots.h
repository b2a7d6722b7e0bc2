// For marks and pictures that are drawn as strokes, smoothly: how far each pixel lies from them.
#pragma once

#include <algorithm>
#include <cmath>

namespace platform {

struct Dot {
    double x, y;
};

inline double ToLine(Dot p, Dot a, Dot b) {
    const double dx = b.x - a.x, dy = b.y - a.y, length = dx * dx + dy * dy;
    const double t =
        length ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length, 0., 1.) : 0;
    return std::hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}

}  // namespace platform
