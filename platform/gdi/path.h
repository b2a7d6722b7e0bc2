// Figures of lines and curves on a device, and the pixels inside them.
#pragma once

#include <span>
#include <vector>

#include "gdi/rectangle.h"

namespace platform {

// A place on a device, in sixteenths of a pixel. Whole pixels are the pixels' centres.
struct FixedPoint {
    int32_t x;
    int32_t y;

    static constexpr int32_t kPixel = 16;

    static FixedPoint FromPixel(POINT pixel) {
        return {std::clamp(pixel.x, -kFarthest, kFarthest) * kPixel,
                std::clamp(pixel.y, -kFarthest, kFarthest) * kPixel};
    }
    POINT GetPixel() const { return {(x + kPixel / 2) >> 4, (y + kPixel / 2) >> 4}; }
    bool operator==(const FixedPoint&) const = default;
};

struct Figure {
    std::vector<FixedPoint> points;
    bool isClosed = false;

    void Add(std::span<const POINT> pixels);
};

// Figures that are drawn together.
using Path = std::span<const Figure>;

RECT GetBounds(Path path);  // in pixels, around all points

// The same figures in pixels that are so many times finer, moved by some of these.
std::vector<Figure> Finer(Path path, int scale, int shift);

// The pixels whose centres lie inside the figures, closed or not: those on a left or upper edge do,
// those on a right or lower one don't. The mode is ALTERNATE or WINDING. Rows outside of `within`
// are left out.
std::vector<RECT> FillPath(Path path, int mode, const RECT& within);

// The curve from the first of four points to the last, without the first one: as smooth lines, or
// as pixels that touch one another.
void AddBezier(Figure& figure, const POINT (&points)[4], bool asPixels);

// A rectangle, without its right and bottom edges, whose corners are quarters of an ellipse. With
// corners as large as the rectangle it is an ellipse itself.
struct RoundBox {
    RECT bounds;
    SIZE corner;
};

// A round box's pixels, and the outermost ones, each of them once. Rows outside of `within` are
// left out.
std::vector<RECT> FillRoundBox(const RoundBox& box, const RECT& within);
std::vector<RECT> FrameRoundBox(const RoundBox& box, const RECT& within);

// A round box's outermost pixels, counterclockwise from the middle of the right side; or smooth
// lines through the same places.
Figure OutlineOf(const RoundBox& box, bool asPixels);

// The part of an ellipse's outline between two directions from its centre, counterclockwise, with
// both ends. The whole of it when they are the same.
Figure ArcOf(const RECT& ellipse, POINT start, POINT end, bool asPixels);

}  // namespace platform
