#include "gdi/stroke.h"

namespace platform {
namespace {

// The given points on the device, after the current position if that is where the line starts.
std::vector<POINT> ToPixels(const DeviceContext& context, std::span<const POINT> points,
                            bool fromPosition) {
    const Transform toDevice = context.ToDevice();
    std::vector<POINT> pixels;
    pixels.reserve(points.size() + 1);
    if (fromPosition)
        pixels.push_back(toDevice.Apply(context.state.position));
    for (POINT point : points)
        pixels.push_back(toDevice.Apply(point));
    return pixels;
}

}  // namespace

bool call::Lines::Perform(DeviceContext& context) const {
    if (points.empty())
        return Fail<bool>(ERROR_INVALID_PARAMETER);
    Figure figure;
    figure.Add(ToPixels(context, points, fromPosition));
    if (fromPosition)
        context.state.position = points.back();
    return DrawPath(context, {&figure, 1});
}

bool call::Beziers::Perform(DeviceContext& context) const {
    const std::vector<POINT> pixels = ToPixels(context, points, fromPosition);
    if (pixels.size() < 4 || pixels.size() % 3 != 1)
        return Fail<bool>(ERROR_INVALID_PARAMETER);
    Figure figure;
    figure.Add(std::span(pixels).first(1));
    for (size_t i = 0; i + 3 < pixels.size(); i += 3)
        AddBezier(figure, {pixels[i], pixels[i + 1], pixels[i + 2], pixels[i + 3]},
                  FollowsPixels(context));
    if (fromPosition)
        context.state.position = points.back();
    return DrawPath(context, {&figure, 1});
}

}  // namespace platform

using namespace platform;

static BOOL DrawLines(HDC dc, const POINT* points, DWORD count, bool fromPosition) {
    return Do(dc, call::Lines{{points, count}, fromPosition});
}

BOOL LineTo(HDC dc, int x, int y) {
    const POINT to{x, y};
    return DrawLines(dc, &to, 1, true);
}

BOOL Polyline(HDC dc, const POINT* points, int count) {
    return count > 1 ? DrawLines(dc, points, count, false) : Fail(ERROR_INVALID_PARAMETER);
}

BOOL PolylineTo(HDC dc, const POINT* points, DWORD count) {
    return DrawLines(dc, points, count, true);
}

BOOL PolyBezier(HDC dc, const POINT* points, DWORD count) {
    return Do(dc, call::Beziers{{points, count}, false});
}

BOOL PolyBezierTo(HDC dc, const POINT* points, DWORD count) {
    return Do(dc, call::Beziers{{points, count}, true});
}
