#include <numeric>

#include "gdi/stroke.h"
#include "winuser.h"

namespace platform {
namespace {

// Draws the outline with the selected pen and fills the inside with the selected brush. Both are
// asked for by the painter, in its finer pixels.
template <class GetStroke, class GetInside>
bool PaintShape(DeviceContext& context, const RECT& bounds, GetStroke getStroke,
                GetInside getInside) {
    return context.Paint(bounds, [&](Painter& painter) {
        const Rop rop = RopFromMixMode(context.state.mixMode);
        Stroke stroke = getStroke(painter);
        const Brush& brush = context.GetBrush();
        std::vector<RECT> inside;
        if (!brush.IsNull())
            inside = getInside(painter);
        if (NeedsDestination(rop)) {
            // No pixel may change twice, not even where the sides of a thin shape meet.
            const Region line(stroke.line);
            Region gaps;
            if (context.state.backMode == OPAQUE)
                gaps = Region(stroke.gaps);
            gaps -= line;
            Region rest(inside);
            rest -= line;
            rest -= gaps;
            auto listOf = [](const Region& region) {
                const std::span<const RECT> pixels = region.GetRectangles();
                return std::vector(pixels.begin(), pixels.end());
            };
            stroke = {listOf(line), listOf(gaps)};
            inside = listOf(rest);
        }
        if (!brush.IsNull())
            painter.FillFine(inside, context.InkOf(brush), rop);
        PaintStroke(context, painter, stroke);
    });
}

template <class GetInside>
bool DrawShape(DeviceContext& context, Path outline, GetInside getInside) {
    if (context.DrawsFigures())
        return context.Draw(outline, true);
    auto getStroke = [&](const Painter& painter) { return StrokePath(context, outline, painter); };
    return PaintShape(context, GetStrokeBounds(context, outline), getStroke, getInside);
}

std::vector<RECT> FillFinely(Path path, int mode, const Painter& painter) {
    const int scale = painter.GetScale();
    return scale == 1 ? FillPath(path, mode, painter.GetBounds())
                      : FillPath(Finer(path, scale, 0), mode, Finer(painter.GetBounds(), scale));
}

std::vector<RECT> FillFinely(const RoundBox& box, const Painter& painter) {
    const int scale = painter.GetScale();
    return FillRoundBox({Finer(box.bounds, scale), {box.corner.cx * scale, box.corner.cy * scale}},
                        Finer(painter.GetBounds(), scale));
}

std::vector<RECT> FrameFinely(const RoundBox& box, const Painter& painter) {
    if (painter.GetScale() == 1)
        return FrameRoundBox(box, painter.GetBounds());
    RoundBox inner = box;
    ::InflateRect(&inner.bounds, -1, -1);
    inner.corner = {std::max(box.corner.cx - 2, 0), std::max(box.corner.cy - 2, 0)};
    Region ring(FillFinely(box, painter));
    if (!IsEmpty(inner.bounds))
        ring -= Region(FillFinely(inner, painter));
    return {ring.GetRectangles().begin(), ring.GetRectangles().end()};
}

bool IsRounded(const RoundBox& box) {
    return std::min(box.corner.cx, box.bounds.right - box.bounds.left) > 1 &&
           std::min(box.corner.cy, box.bounds.bottom - box.bounds.top) > 1;
}

// The rectangle on the device that a shape is drawn in. Without a pen it is a pixel smaller, and
// pens that stay inside the frame make room for their width.
RECT GetShapeBounds(const DeviceContext& context, const RECT& box) {
    RECT bounds = context.ToDevice().Apply(box);
    const int style = context.GetPen().GetStyle();
    const int width = GetPenWidth(context);
    if (style == PS_NULL) {
        --bounds.right;
        --bounds.bottom;
    } else if (style == PS_INSIDEFRAME && width > 1) {
        bounds.left += width / 2;
        bounds.top += width / 2;
        bounds.right -= (width - 1) / 2;
        bounds.bottom -= (width - 1) / 2;
    }
    return bounds;
}

// Callers may ask for any size.
LONG Sum(LONG a, LONG b) {
    LONG sum;
    return __builtin_add_overflow(a, b, &sum) ? (b < 0 ? INT32_MIN : INT32_MAX) : sum;
}

}  // namespace

bool call::Polygons::Perform(DeviceContext& context) const {
    const Transform toDevice = context.ToDevice();
    std::vector<Figure> path;
    auto next = points.begin();
    for (int count : counts) {
        Figure& figure = path.emplace_back();
        figure.isClosed = true;
        for (; count > 0; --count)
            figure.points.push_back(FixedPoint::FromPixel(toDevice.Apply(*next++)));
    }
    return DrawShape(context, path, [&](const Painter& painter) {
        return FillFinely(path, context.state.fillMode, painter);
    });
}

bool call::RoundRectangle::Perform(DeviceContext& context) const {
    const RECT corners = context.ToDevice().Apply(
        RECT{box.left, box.top, Sum(box.left, corner.cx), Sum(box.top, corner.cy)});
    const RoundBox shape{GetShapeBounds(context, box),
                         {corners.right - corners.left, corners.bottom - corners.top}};
    const bool followsPixels = GetPenWidth(context) <= 1 && !context.DrawsFigures();
    const int style = context.GetPen().GetStyle();
    auto fill = [&](const Painter& painter) { return FillFinely(shape, painter); };
    if (followsPixels && IsRounded(shape) && DashesOf(style).empty()) {
        // Without dashes nobody has to follow the outline, only to know its pixels.
        auto getStroke = [&](const Painter& painter) {
            return style == PS_NULL ? Stroke() : Stroke{FrameFinely(shape, painter), {}};
        };
        return PaintShape(context, shape.bounds, getStroke, fill);
    }
    const Figure outline = OutlineOf(shape, followsPixels);
    const Path path{&outline, 1};
    if (followsPixels)
        return DrawShape(context, path, fill);
    return DrawShape(context, path,
                     [&](const Painter& painter) { return FillFinely(path, ALTERNATE, painter); });
}

bool call::Arc::Perform(DeviceContext& context) const {
    const Transform toDevice = context.ToDevice();
    const RECT bounds = GetShapeBounds(context, box);
    POINT from = toDevice.Apply(start), to = toDevice.Apply(end);
    const bool isClockwise = context.state.arcDirection == AD_CLOCKWISE;
    if (isClockwise)
        std::swap(from, to);
    Figure figure = ArcOf(bounds, from, to, FollowsPixels(context));
    std::vector<FixedPoint>& points = figure.points;
    if (points.empty())
        return true;
    if (isClockwise)
        std::reverse(points.begin(), points.end());

    if (kind == kFromPosition) {
        const POINT last = points.back().GetPixel();
        points.insert(points.begin(),
                      FixedPoint::FromPixel(toDevice.Apply(context.state.position)));
        context.state.position = toDevice.Inverted().Apply(last);
    }
    const Path path{&figure, 1};
    if (kind == kOpen || kind == kFromPosition)
        return context.DrawsFigures()
                   ? DrawPath(context, path)
                   : DrawShape(context, path, [](const Painter&) { return std::vector<RECT>(); });

    figure.isClosed = true;
    if (kind == kPie)
        points.push_back({(bounds.left + bounds.right - 1) * FixedPoint::kPixel / 2,
                          (bounds.top + bounds.bottom - 1) * FixedPoint::kPixel / 2});
    return DrawShape(context, path,
                     [&](const Painter& painter) { return FillFinely(path, ALTERNATE, painter); });
}

}  // namespace platform

using namespace platform;

BOOL Polygon(HDC dc, const POINT* points, int count) {
    return PolyPolygon(dc, points, &count, 1);
}

BOOL PolyPolygon(HDC dc, const POINT* points, const int* counts, int polygons) {
    if (polygons < 1 || std::any_of(counts, counts + polygons, [](int n) { return n < 2; }))
        return Fail(ERROR_INVALID_PARAMETER);
    const size_t total = std::accumulate(counts, counts + polygons, size_t{0});
    return Do(dc, call::Polygons{{points, total}, {counts, static_cast<size_t>(polygons)}});
}

BOOL RoundRect(HDC dc, int left, int top, int right, int bottom, int width, int height) {
    return Do(dc, call::RoundRectangle{{left, top, right, bottom}, {width, height}});
}

BOOL Rectangle(HDC dc, int left, int top, int right, int bottom) {
    return RoundRect(dc, left, top, right, bottom, 0, 0);
}

BOOL Ellipse(HDC dc, int left, int top, int right, int bottom) {
    return RoundRect(dc, left, top, right, bottom, right - left, bottom - top);
}

static BOOL DrawArc(HDC dc, call::Arc::Kind kind, const RECT& box, POINT start, POINT end) {
    return Do(dc, call::Arc{kind, box, start, end});
}

BOOL Arc(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX,
         int endY) {
    return DrawArc(dc, call::Arc::kOpen, {left, top, right, bottom}, {startX, startY},
                   {endX, endY});
}

BOOL ArcTo(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX,
           int endY) {
    return DrawArc(dc, call::Arc::kFromPosition, {left, top, right, bottom}, {startX, startY},
                   {endX, endY});
}

BOOL Chord(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX,
           int endY) {
    return DrawArc(dc, call::Arc::kChord, {left, top, right, bottom}, {startX, startY},
                   {endX, endY});
}

BOOL Pie(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX,
         int endY) {
    return DrawArc(dc, call::Arc::kPie, {left, top, right, bottom}, {startX, startY}, {endX, endY});
}
