#include "gdi/stroke.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace platform {
namespace {

// Draws lines one pixel wide.
class Tracer {
public:
    Tracer(Stroke& stroke, int style, const RECT& within)
        : fStroke(stroke), fDashes(DashesOf(style)), fWithin(within) {
        for (int dash : fDashes)
            fPeriod += dash;
    }

    void Trace(const Figure& figure) {
        fPhase = 0;
        const std::vector<FixedPoint>& points = figure.points;
        for (size_t i = 0; i + 1 < points.size(); ++i)
            Trace(points[i].GetPixel(), points[i + 1].GetPixel());
        if (figure.isClosed && !points.empty())
            Trace(points.back().GetPixel(), points.front().GetPixel());
    }

private:
    // Leaves out the pixel at the end.
    void Trace(POINT from, POINT to) {
        const int dx = to.x - from.x, dy = to.y - from.y;
        const int64_t steps = std::max(std::abs(dx), std::abs(dy));
        if (fDashes.empty() && (!dx || !dy))
            TraceStraight(from, dx, dy);
        else if (std::abs(dx) >= std::abs(dy))
            TraceSlanted(from, dx, dy, steps, fWithin.left, fWithin.right,
                         [](int first, int end, int across) {
                             return RECT{first, across, end, across + 1};
                         });
        else
            TraceSlanted({from.y, from.x}, dy, dx, steps, fWithin.top, fWithin.bottom,
                         [](int first, int end, int across) {
                             return RECT{across, first, across + 1, end};
                         });
        if (fPeriod)
            fPhase = static_cast<int>((fPhase + steps) % fPeriod);
    }

    void TraceStraight(POINT from, int dx, int dy) {
        if (!dx && !dy)
            return;
        fStroke.line.push_back(
            {std::min(from.x, from.x + dx + 1), std::min(from.y, from.y + dy + 1),
             std::max(from.x + 1, from.x + dx), std::max(from.y + 1, from.y + dy)});
    }

    // `x` is the direction of the larger distance. Only pixels between the two limits count.
    template <class MakeRun>
    void TraceSlanted(POINT from, int64_t dx, int64_t dy, int64_t steps, int first, int end,
                      MakeRun makeRun) {
        const int forward = dx < 0 ? -1 : 1;
        int64_t start = forward > 0 ? int64_t{first} - from.x : int64_t{from.x} - end + 1;
        int64_t stop = forward > 0 ? int64_t{end} - from.x : int64_t{from.x} - first + 1;
        start = std::max<int64_t>(start, 0);
        stop = std::min(stop, steps);
        if (start >= stop)
            return;

        // The distance across is dy * i / steps, rounded; halves go to the smaller coordinate.
        const int64_t doubled = 2 * steps;
        const int64_t numerator = 2 * dy * start + steps - 1;
        int64_t across = numerator / doubled;
        int64_t rest = numerator % doubled;
        if (rest < 0) {
            rest += doubled;
            --across;
        }
        for (int64_t i = start; i < stop;) {
            const int64_t begin = from.x + forward * i;
            const bool isOn = IsOn(i);
            do
                rest += 2 * dy;
            while (++i < stop && rest >= 0 && rest < doubled && IsOn(i) == isOn);
            const int64_t last = from.x + forward * (i - 1);
            (isOn ? fStroke.line : fStroke.gaps)
                .push_back(makeRun(static_cast<int>(std::min(begin, last)),
                                   static_cast<int>(std::max(begin, last) + 1),
                                   static_cast<int>(from.y + across)));
            if (rest >= doubled) {
                rest -= doubled;
                ++across;
            } else if (rest < 0) {
                rest += doubled;
                --across;
            }
        }
    }

    bool IsOn(int64_t step) const {
        if (fDashes.empty())
            return true;
        int place = static_cast<int>((fPhase + step) % fPeriod);
        size_t dash = 0;
        while (place >= fDashes[dash])
            place -= fDashes[dash++];
        return dash % 2 == 0;
    }

    Stroke& fStroke;
    const std::span<const int> fDashes;
    const RECT& fWithin;
    int fPeriod = 0;
    int fPhase = 0;
};

// Adds a convex figure, turned clockwise as all others are, so that together they cover the area of
// all of them.
void AddConvex(std::vector<Figure>& path, std::vector<FixedPoint> points) {
    int64_t area = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const FixedPoint& a = points[i];
        const FixedPoint& b = points[(i + 1) % points.size()];
        area += int64_t{a.x} * b.y - int64_t{b.x} * a.y;
    }
    if (area < 0)
        std::reverse(points.begin(), points.end());
    path.push_back({std::move(points), true});
}

// The area that a round pen passes over. One whose width is even reaches a pixel further to the
// left and up; it is moved by half a pixel, so that its corners look alike.
std::vector<Figure> Widen(Path path, int width) {
    const double radius = width * FixedPoint::kPixel / 2.0;
    const int32_t shift = width % 2 ? 0 : -FixedPoint::kPixel / 2;
    const int sides = 4 * (2 + static_cast<int>(std::sqrt(width)));
    std::vector<FixedPoint> nib;
    for (int i = 0; i < sides; ++i) {
        const double angle = 2 * std::numbers::pi * i / sides;
        nib.push_back({static_cast<int32_t>(std::lround(radius * std::cos(angle))),
                       static_cast<int32_t>(std::lround(radius * std::sin(angle)))});
    }

    std::vector<Figure> wide;
    for (Figure figure : path) {
        for (FixedPoint& point : figure.points)
            point = {point.x + shift, point.y + shift};
        const size_t count = figure.points.size();
        for (size_t i = 0; i < count; ++i) {
            const FixedPoint from = figure.points[i];
            std::vector<FixedPoint> end = nib;
            for (FixedPoint& point : end)
                point = {point.x + from.x, point.y + from.y};
            AddConvex(wide, std::move(end));

            if (i + 1 == count && !figure.isClosed)
                break;
            const FixedPoint to = figure.points[(i + 1) % count];
            const double length = std::hypot(to.x - from.x, to.y - from.y);
            if (length == 0)
                continue;
            const int32_t x = static_cast<int32_t>(std::lround((from.y - to.y) * radius / length));
            const int32_t y = static_cast<int32_t>(std::lround((to.x - from.x) * radius / length));
            AddConvex(wide, {{from.x + x, from.y + y},
                             {to.x + x, to.y + y},
                             {to.x - x, to.y - y},
                             {from.x - x, from.y - y}});
        }
    }
    return wide;
}

bool IsStraight(const Figure& figure) {
    auto isSlanted = [](FixedPoint a, FixedPoint b) { return a.x != b.x && a.y != b.y; };
    return std::ranges::adjacent_find(figure.points, isSlanted) == figure.points.end();
}

// What a solid pen covers of finer pixels: as many of them as it has on the device.
std::vector<RECT> StrokeFinely(Path path, int width, const Painter& painter) {
    constexpr int kPixel = FixedPoint::kPixel;
    const int scale = painter.GetScale();
    std::vector<Figure> figures(path.begin(), path.end());
    for (Figure& figure : figures)
        if (const size_t count = figure.points.size(); !width && !figure.isClosed && count > 1) {
            const FixedPoint from = figure.points[count - 2];
            FixedPoint& end = figure.points[count - 1];
            const int dx = end.x - from.x, dy = end.y - from.y;
            if (const int length = std::max(std::abs(dx), std::abs(dy)); length > kPixel)
                end = {end.x - dx * kPixel / length, end.y - dy * kPixel / length};
        }
    width = std::max(width, 1);
    const int shift = width * scale / 2 - width / 2 * scale;
    return FillPath(Widen(Finer(figures, scale, shift), width * scale), WINDING,
                    Finer(painter.GetBounds(), scale));
}

}  // namespace

std::span<const int> DashesOf(int style) {
    static constexpr int kDash[] = {18, 6};
    static constexpr int kDot[] = {3, 3};
    static constexpr int kDashDot[] = {9, 6, 3, 6};
    static constexpr int kDashDotDot[] = {9, 3, 3, 3, 3, 3};
    switch (style) {
    case PS_DASH: return kDash;
    case PS_DOT: return kDot;
    case PS_DASHDOT: return kDashDot;
    case PS_DASHDOTDOT: return kDashDotDot;
    default: return {};
    }
}

int GetPenWidth(const DeviceContext& context) {
    const double width = context.GetPen().GetWidth() * std::abs(context.ToDevice().scaleX);
    return static_cast<int>(std::lround(std::min<double>(width, kFarthest)));
}

Stroke StrokePath(const DeviceContext& context, Path path, const Painter& painter) {
    const RECT& within = painter.GetBounds();
    const int scale = painter.GetScale();
    Stroke stroke;
    const int style = context.GetPen().GetStyle();
    if (style == PS_NULL)
        return stroke;
    const int width = GetPenWidth(context);
    if (scale > 1 &&
        (width > 1 || (DashesOf(style).empty() && !std::ranges::all_of(path, IsStraight)))) {
        stroke.line = StrokeFinely(path, width > 1 ? width : 0, painter);
        return stroke;
    }
    if (width > 1) {
        stroke.line = FillPath(Widen(path, width), WINDING, within);
        return stroke;
    }
    Tracer tracer(stroke, style, within);
    for (const Figure& figure : path)
        tracer.Trace(figure);
    if (scale > 1)
        for (auto* pixels : {&stroke.line, &stroke.gaps})
            for (RECT& r : *pixels)
                r = Finer(r, scale);
    return stroke;
}

void PaintStroke(const DeviceContext& context, const Painter& painter, const Stroke& stroke) {
    const Rop rop = RopFromMixMode(context.state.mixMode);
    painter.FillFine(stroke.line, {PixelFromColor(context.GetPen().GetColor())}, rop);
    if (context.state.backMode == OPAQUE)
        painter.FillFine(stroke.gaps, {PixelFromColor(context.state.backColor)}, rop);
}

RECT GetStrokeBounds(const DeviceContext& context, Path path) {
    const RECT bounds = GetBounds(path);
    const int reach = GetPenWidth(context) / 2 + 1;
    return {bounds.left - reach, bounds.top - reach, bounds.right + reach, bounds.bottom + reach};
}

bool FollowsPixels(const DeviceContext& context) {
    return GetPenWidth(context) <= 1 && !context.DrawsFigures() &&
           (context.GetFineness() == 1 || !DashesOf(context.GetPen().GetStyle()).empty());
}

bool DrawPath(DeviceContext& context, Path path) {
    if (context.DrawsFigures())
        return context.Draw(path, false);
    return context.Paint(GetStrokeBounds(context, path), [&](Painter& painter) {
        PaintStroke(context, painter, StrokePath(context, path, painter));
    });
}

}  // namespace platform
