#include <algorithm>
#include <cmath>
#include <numbers>

#include "gdi/path.h"

namespace platform {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kTolerance = 1 / 8.0;  // how far, in pixels, lines may stray from a curve

FixedPoint Fixed(double x, double y) {
    return {static_cast<int32_t>(std::lround(x * FixedPoint::kPixel)),
            static_cast<int32_t>(std::lround(y * FixedPoint::kPixel))};
}

// Larger outlines are made of lines: a damaged picture may ask for millions of pixels.
constexpr int kLargestByPixels = 1 << 15;

// Appends a pixel to a row of pixels that touch one another, and takes out the one before when the
// new one touches its predecessor, too.
void AddTouching(std::vector<POINT>& pixels, POINT pixel) {
    auto isNear = [&](const POINT& other) {
        return std::abs(other.x - pixel.x) <= 1 && std::abs(other.y - pixel.y) <= 1;
    };
    const size_t count = pixels.size();
    if (count > 0 && pixels.back().x == pixel.x && pixels.back().y == pixel.y)
        return;
    if (count > 1 && isNear(pixels[count - 2]))
        pixels.pop_back();
    pixels.push_back(pixel);
}

// How many pixels a box leaves free at each side, for the rows of its upper corners, or down to the
// middle when these meet the lower ones.
//
// An ellipse runs through the centres of its outermost pixels. A pixel belongs to it when the curve
// passes its centre by no more than half a pixel across or down, whichever is less. All terms are
// doubled, so that the centre may lie between pixels, and mirrored pixels get equal results.
std::vector<int> GetInsets(SIZE size, SIZE corner) {
    const double a = std::min(corner.cx, size.cx) - 1;
    const double b = std::min(corner.cy, size.cy) - 1;
    auto isInside = [&](int x, int y) {
        const double across = a - 2 * x, down = b - 2 * y;
        auto isWithin = [&](double p, double q) {
            p = std::max(p, 0.0) * b;
            q = std::max(q, 0.0) * a;
            return p * p + q * q <= a * b * a * b;
        };
        return isWithin(across - 1, down) || isWithin(across, down - 1);
    };

    std::vector<int> insets;
    insets.reserve(static_cast<size_t>(std::max(b, 0.0) / 2) + 1);
    int x = std::max(static_cast<int>(a / 2), 0);
    for (int y = 0; 2 * y <= b; ++y) {
        while (x > 0 && isInside(x - 1, y))
            --x;
        insets.push_back(x);
    }
    return insets;
}

SIZE SizeOf(const RECT& r) {
    return {r.right - r.left, r.bottom - r.top};
}

// The pixels all around a box, each once.
std::vector<POINT> GetOutlinePixels(const RoundBox& box) {
    const RECT& bounds = box.bounds;
    const SIZE size = SizeOf(bounds);
    std::vector<POINT> pixels;

    // A quarter, from the middle of the left side up to that of the upper one.
    std::vector<POINT> quarter;
    std::vector<int> insets = GetInsets(size, box.corner);
    insets.resize((size.cy + 1) / 2);
    for (int y = (size.cy - 1) / 2; y >= 0; --y) {
        const int last = y ? std::max(insets[y], insets[y - 1] - 1) : (size.cx - 1) / 2;
        for (int x = insets[y]; x <= last; ++x)
            quarter.push_back({x, y});
    }

    auto add = [&](POINT offset, bool fromRight, bool fromBottom) {
        POINT pixel{fromRight ? bounds.right - 1 - offset.x : bounds.left + offset.x,
                    fromBottom ? bounds.bottom - 1 - offset.y : bounds.top + offset.y};
        const bool isNew =
            pixels.empty() || pixels.back().x != pixel.x || pixels.back().y != pixel.y;
        if (isNew)
            pixels.push_back(pixel);
    };
    for (POINT offset : quarter)
        add(offset, true, false);
    for (size_t i = quarter.size(); i-- > 0;)
        add(quarter[i], false, false);
    for (POINT offset : quarter)
        add(offset, false, true);
    for (size_t i = quarter.size(); i-- > 0;)
        add(quarter[i], true, true);
    if (pixels.size() > 1 && pixels.front().x == pixels.back().x &&
        pixels.front().y == pixels.back().y)
        pixels.pop_back();
    return pixels;
}

POINT CentreTwice(const RECT& r) {
    return {r.left + r.right - 1, r.top + r.bottom - 1};
}

// Of a direction from the centre, counterclockwise from the right: 0 up to a whole turn.
double AngleOf(const RECT& ellipse, POINT point) {
    const POINT centre = CentreTwice(ellipse);
    double angle = std::atan2(centre.y - 2.0 * point.y, 2.0 * point.x - centre.x);
    return angle < 0 ? angle + 2 * kPi : angle;
}

// Lines along an ellipse between two angles of its parameter.
void AddSmoothArc(Figure& figure, const RECT& ellipse, double from, double to) {
    const double a = (ellipse.right - ellipse.left - 1) / 2.0;
    const double b = (ellipse.bottom - ellipse.top - 1) / 2.0;
    const double x = ellipse.left + a, y = ellipse.top + b;
    const double radius = std::max({a, b, 1.0});
    const double step = 2 * std::acos(1 - std::min(kTolerance / radius, 1.0));
    const int count = std::max(1, static_cast<int>(std::ceil((to - from) / step)));
    for (int i = 0; i <= count; ++i) {
        const double angle = from + (to - from) * i / count;
        figure.points.push_back(Fixed(x + a * std::cos(angle), y - b * std::sin(angle)));
    }
}

}  // namespace

void AddBezier(Figure& figure, const POINT (&p)[4], bool asPixels) {
    // The distance between a curve and its chords shrinks with the square of their number.
    const double bend =
        std::max(std::hypot(p[0].x - 2.0 * p[1].x + p[2].x, p[0].y - 2.0 * p[1].y + p[2].y),
                 std::hypot(p[1].x - 2.0 * p[2].x + p[3].x, p[1].y - 2.0 * p[2].y + p[3].y));
    int count = 1 + static_cast<int>(std::sqrt(0.75 * bend / kTolerance));
    if (asPixels) {
        // Steps of less than a pixel: the curve is nowhere faster than three times its polygon.
        double longest = 0;
        for (int i = 0; i < 3; ++i)
            longest = std::max(longest, std::hypot(p[i + 1].x - p[i].x, p[i + 1].y - p[i].y));
        asPixels = longest <= kLargestByPixels;
        if (asPixels)
            count = 1 + static_cast<int>(3 * longest);
    }

    // Worked out from the start, so that the curve is the same wherever it lies.
    const FixedPoint start = FixedPoint::FromPixel(p[0]);
    std::vector<POINT> pixels{p[0]};
    for (int i = 1; i <= count; ++i) {
        const double t = static_cast<double>(i) / count, s = 1 - t;
        const double weights[] = {3 * s * s * t, 3 * s * t * t, t * t * t};
        double x = 0, y = 0;
        for (int k = 0; k < 3; ++k) {
            x += weights[k] * (p[k + 1].x - p[0].x);
            y += weights[k] * (p[k + 1].y - p[0].y);
        }
        const FixedPoint way = Fixed(x, y);
        const FixedPoint point{start.x + way.x, start.y + way.y};
        if (asPixels)
            AddTouching(pixels, point.GetPixel());
        else
            figure.points.push_back(point);
    }
    if (asPixels)
        figure.Add(std::span(pixels).subspan(1));
}

std::vector<RECT> FillRoundBox(const RoundBox& box, const RECT& within) {
    const RECT& bounds = box.bounds;
    const SIZE size = SizeOf(bounds);
    if (size.cx <= 0 || size.cy <= 0)
        return {};
    const std::vector<int> insets = GetInsets(size, box.corner);
    const int count = static_cast<int>(insets.size());
    std::vector<RECT> rows;
    auto add = [&](int inset, LONG top, LONG bottom) {
        if (top < bottom && top < within.bottom && bottom > within.top)
            rows.push_back({bounds.left + inset, top, bounds.right - inset, bottom});
    };
    for (int y = 0; y < count; ++y)
        add(insets[y], bounds.top + y, bounds.top + y + 1);
    add(0, bounds.top + count, bounds.bottom - count);
    for (int y = std::min(count, size.cy - count); y-- > 0;)
        add(insets[y], bounds.bottom - 1 - y, bounds.bottom - y);
    return rows;
}

std::vector<RECT> FrameRoundBox(const RoundBox& box, const RECT& within) {
    const RECT& bounds = box.bounds;
    const SIZE size = SizeOf(bounds);
    if (size.cx <= 0 || size.cy <= 0)
        return {};
    const std::vector<int> insets = GetInsets(size, box.corner);
    const int curved = std::min(static_cast<int>(insets.size()), (size.cy + 1) / 2);
    std::vector<RECT> pixels;
    pixels.reserve(4 * size_t(std::clamp(SizeOf(within).cy, 0, curved)) + 2);
    // From one inset to another on the left, and the same on the right. Where they meet they are
    // one.
    auto add = [&](int first, int last, LONG top, LONG bottom) {
        if (top >= bottom || top >= within.bottom || bottom <= within.top)
            return;
        if (2 * last + 2 >= size.cx) {
            pixels.push_back({bounds.left + first, top, bounds.right - first, bottom});
            return;
        }
        pixels.push_back({bounds.left + first, top, bounds.left + last + 1, bottom});
        pixels.push_back({bounds.right - last - 1, top, bounds.right - first, bottom});
    };
    for (int y = 0; y < curved; ++y) {
        const int last = y ? std::max(insets[y], insets[y - 1] - 1) : (size.cx - 1) / 2;
        const LONG upper = bounds.top + y, lower = bounds.bottom - 1 - y;
        add(insets[y], last, upper, upper + 1);
        if (lower != upper)
            add(insets[y], last, lower, lower + 1);
    }
    add(0, 0, bounds.top + curved, bounds.bottom - curved);
    return pixels;
}

Figure OutlineOf(const RoundBox& box, bool asPixels) {
    Figure figure;
    figure.isClosed = true;
    const RECT& r = box.bounds;
    const SIZE size = SizeOf(r);
    if (size.cx <= 0 || size.cy <= 0)
        return figure;
    if (asPixels && (size.cx == 1 || size.cy == 1)) {
        // Two sides of the box are one line, which ends in front of its last point.
        const POINT ends[] = {{r.left, r.top},
                              {size.cx == 1 ? r.left : r.right, size.cx == 1 ? r.bottom : r.top}};
        figure.isClosed = false;
        figure.Add(ends);
        return figure;
    }
    const int width = std::clamp(box.corner.cx, 1, size.cx);
    const int height = std::clamp(box.corner.cy, 1, size.cy);
    if (width == 1 || height == 1) {
        const POINT corners[] = {{r.right - 1, r.top},
                                 {r.left, r.top},
                                 {r.left, r.bottom - 1},
                                 {r.right - 1, r.bottom - 1}};
        figure.Add(corners);
    } else if (asPixels && std::max(size.cx, size.cy) <= kLargestByPixels) {
        figure.Add(GetOutlinePixels(box));
    } else {
        AddSmoothArc(figure, {r.right - width, r.top, r.right, r.top + height}, 0, kPi / 2);
        AddSmoothArc(figure, {r.left, r.top, r.left + width, r.top + height}, kPi / 2, kPi);
        AddSmoothArc(figure, {r.left, r.bottom - height, r.left + width, r.bottom}, kPi, 1.5 * kPi);
        AddSmoothArc(figure, {r.right - width, r.bottom - height, r.right, r.bottom}, 1.5 * kPi,
                     2 * kPi);
    }
    return figure;
}

Figure ArcOf(const RECT& ellipse, POINT start, POINT end, bool asPixels) {
    Figure figure;
    const SIZE size = SizeOf(ellipse);
    if (size.cx <= 0 || size.cy <= 0)
        return figure;
    const double from = AngleOf(ellipse, start);
    double to = AngleOf(ellipse, end);
    if (to <= from)
        to += 2 * kPi;

    if (!asPixels || std::max(size.cx, size.cy) > kLargestByPixels) {
        // The parameter's angle is that of the circle which the ellipse is a picture of.
        auto parameter = [&](double angle) {
            double turns = std::floor(angle / (2 * kPi)) * 2 * kPi;
            double circle =
                std::atan2(std::sin(angle) * (size.cx - 1), std::cos(angle) * (size.cy - 1));
            return turns + (circle < 0 ? circle + 2 * kPi : circle);
        };
        AddSmoothArc(figure, ellipse, parameter(from), parameter(to));
        // The ends of wide lines are round where they lie in the middle of a pixel.
        for (FixedPoint* end : {&figure.points.front(), &figure.points.back()})
            *end = FixedPoint::FromPixel(end->GetPixel());
        return figure;
    }

    const std::vector<POINT> outline = GetOutlinePixels({ellipse, size});
    const int count = static_cast<int>(outline.size());
    auto nearest = [&](double angle) {
        auto distance = [&](const POINT& pixel) {
            double difference = std::abs(AngleOf(ellipse, pixel) - angle);
            return std::min(difference, std::abs(2 * kPi - difference));
        };
        auto found = std::min_element(outline.begin(), outline.end(),
                                      [&](auto& a, auto& b) { return distance(a) < distance(b); });
        return static_cast<int>(found - outline.begin());
    };
    const int first = nearest(from);
    int last = nearest(to >= 2 * kPi ? to - 2 * kPi : to);
    if (last < first || (last == first && to - from > kPi))
        last += count;
    for (int i = first; i <= last; ++i)
        figure.points.push_back(FixedPoint::FromPixel(outline[i % count]));
    return figure;
}

}  // namespace platform
