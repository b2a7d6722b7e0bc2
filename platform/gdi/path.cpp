#include "gdi/path.h"

#include <algorithm>

#include "gdi/painter.h"
#include "wingdi.h"

namespace platform {
namespace {

constexpr int32_t kPixel = FixedPoint::kPixel;

// Rounds up, for any numerator and a positive divisor.
int64_t DivideUp(int64_t numerator, int64_t divisor) {
    int64_t quotient = numerator / divisor;
    return quotient + (numerator % divisor > 0);
}

// A side of a figure, from top to bottom.
struct Edge {
    int top;     // the first row that it crosses
    int bottom;  // the row after the last one
    int direction;
    FixedPoint start;
    int64_t width;
    int64_t height;

    Edge(FixedPoint from, FixedPoint to) : direction(from.y < to.y ? 1 : -1) {
        if (direction < 0)
            std::swap(from, to);
        top = static_cast<int>(DivideUp(from.y, kPixel));
        bottom = static_cast<int>(DivideUp(to.y, kPixel));
        start = from;
        width = int64_t{to.x} - from.x;
        height = int64_t{to.y} - from.y;
    }

    // The first pixel of a row whose centre isn't left of the edge.
    int Cross(int row) const {
        int64_t down = int64_t{row} * kPixel - start.y;
        return static_cast<int>(DivideUp(start.x * height + down * width, height * kPixel));
    }
};

struct Crossing {
    int x;
    int direction;
};

}  // namespace

void Figure::Add(std::span<const POINT> pixels) {
    points.reserve(points.size() + pixels.size());
    for (POINT pixel : pixels)
        points.push_back(FixedPoint::FromPixel(pixel));
}

RECT GetBounds(Path path) {
    RECT bounds{};
    for (const Figure& figure : path)
        for (FixedPoint point : figure.points) {
            const POINT pixel = point.GetPixel();
            bounds = Union(bounds, {pixel.x, pixel.y, pixel.x + 1, pixel.y + 1});
        }
    return bounds;
}

std::vector<Figure> Finer(Path path, int scale, int shift) {
    std::vector<Figure> finer(path.begin(), path.end());
    for (Figure& figure : finer)
        for (FixedPoint& point : figure.points)
            point = {point.x * scale + shift * kPixel, point.y * scale + shift * kPixel};
    return finer;
}

std::vector<RECT> FillPath(Path path, int mode, const RECT& within) {
    std::vector<Edge> edges;
    for (const Figure& figure : path)
        for (size_t i = 0; i < figure.points.size(); ++i) {
            const size_t next = i + 1 < figure.points.size() ? i + 1 : 0;
            Edge edge(figure.points[i], figure.points[next]);
            if (edge.top < std::min<int>(edge.bottom, within.bottom) && edge.bottom > within.top)
                edges.push_back(edge);
        }
    std::sort(edges.begin(), edges.end(),
              [](const Edge& a, const Edge& b) { return a.top < b.top; });

    std::vector<RECT> inside;
    std::vector<const Edge*> active;
    std::vector<Crossing> crossings;
    auto next = edges.begin();
    for (int y = within.top; next != edges.end() || !active.empty(); ++y) {
        if (active.empty() && next->top > y)
            y = next->top;
        if (y >= within.bottom)
            break;
        for (; next != edges.end() && next->top <= y; ++next)
            active.push_back(&*next);
        std::erase_if(active, [&](const Edge* edge) { return edge->bottom <= y; });

        crossings.clear();
        for (const Edge* edge : active)
            crossings.push_back({edge->Cross(y), edge->direction});
        std::sort(crossings.begin(), crossings.end(),
                  [](const Crossing& a, const Crossing& b) { return a.x < b.x; });
        int winding = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            winding += crossings[i].direction;
            const bool isInside = mode == WINDING ? winding != 0 : i % 2 == 0;
            const int left = crossings[i].x, right = crossings[i + 1].x;
            if (!isInside || left == right)
                continue;
            if (!inside.empty() && inside.back().top == y && inside.back().right == left)
                inside.back().right = right;
            else
                inside.push_back({left, y, right, y + 1});
        }
    }
    return inside;
}

}  // namespace platform
