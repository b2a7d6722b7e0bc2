#include <algorithm>

#include "gdi/dc.h"
#include "gdi/path.h"

using namespace platform;

namespace {

HRGN MakeRegion(Region region) {
    return static_cast<HRGN>(MakeHandle(new RegionObject(std::move(region))));
}

}  // namespace

HRGN CreateRectRgn(int left, int top, int right, int bottom) {
    return MakeRegion(Region(Ordered({left, top, right, bottom})));
}

HRGN CreateRoundRectRgn(int left, int top, int right, int bottom, int width, int height) {
    const RECT box = Limited(Ordered({left, top, right, bottom}));
    return MakeRegion(Region(FillRoundBox({box, {std::abs(width), std::abs(height)}}, box)));
}

HRGN CreateEllipticRgn(int left, int top, int right, int bottom) {
    const RECT box = Limited(Ordered({left, top, right, bottom}));
    return MakeRegion(
        Region(FillRoundBox({box, {box.right - box.left, box.bottom - box.top}}, box)));
}

HRGN CreatePolygonRgn(const POINT* points, int count, int mode) {
    return CreatePolyPolygonRgn(points, &count, 1, mode);
}

HRGN CreatePolyPolygonRgn(const POINT* points, const int* counts, int polygons, int mode) {
    if (mode != ALTERNATE && mode != WINDING)
        return Fail<HRGN>(ERROR_INVALID_PARAMETER);
    std::vector<Figure> path;
    for (int i = 0; i < polygons; ++i) {
        if (counts[i] < 2)
            return Fail<HRGN>(ERROR_INVALID_PARAMETER);
        path.emplace_back().Add({points, static_cast<size_t>(counts[i])});
        points += counts[i];
    }
    return MakeRegion(Region(FillPath(path, mode, GetBounds(path))));
}

int CombineRgn(HRGN target, HRGN first, HRGN second, int mode) {
    Ref<RegionObject> to = FromHandle<RegionObject>(target);
    Ref<RegionObject> a = FromHandle<RegionObject>(first);
    Ref<RegionObject> b = mode == RGN_COPY ? a : FromHandle<RegionObject>(second);
    if (!to || !a || !b)
        return ERROR;
    Region result = a->region;
    switch (mode) {
    case RGN_AND: result &= b->region; break;
    case RGN_OR: result |= b->region; break;
    case RGN_XOR: {
        Region common = result;
        common &= b->region;
        result |= b->region;
        result -= common;
        break;
    }
    case RGN_DIFF: result -= b->region; break;
    case RGN_COPY: break;
    default: return Fail<int>(ERROR_INVALID_PARAMETER, ERROR);
    }
    to->region = std::move(result);
    return to->region.GetComplexity();
}

int OffsetRgn(HRGN handle, int x, int y) {
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    if (!object)
        return ERROR;
    object->region.Move(x, y);
    return object->region.GetComplexity();
}

int GetRgnBox(HRGN handle, RECT* box) {
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    if (!object)
        return ERROR;
    *box = object->region.GetBounds();
    return object->region.GetComplexity();
}

static BOOL Fill(HDC dc, const Region& region, const Brush* brush, std::optional<Rop> rop = {}) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    return context->Do(
        call::FillRegion{&region, brush, rop.value_or(RopFromMixMode(context->state.mixMode))});
}

BOOL FillRgn(HDC dc, HRGN handle, HBRUSH fill) {
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    Ref<Brush> brush = FromHandle<Brush>(fill);
    return object && brush && Fill(dc, object->region, brush.Get());
}

BOOL PaintRgn(HDC dc, HRGN handle) {
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    return object && Fill(dc, object->region, nullptr);
}

BOOL InvertRgn(HDC dc, HRGN handle) {
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    return object && Fill(dc, object->region, nullptr, RopFromCode(DSTINVERT));
}

BOOL FrameRgn(HDC dc, HRGN handle, HBRUSH fill, int width, int height) {
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    Ref<Brush> brush = FromHandle<Brush>(fill);
    if (!object || !brush)
        return FALSE;
    // The inside is what stays within the region when it is moved by the frame's size to any side.
    Region inside = object->region;
    for (int x : {-width, 0, width})
        for (int y : {-height, 0, height}) {
            Region moved = object->region;
            moved.Move(x, y);
            inside &= moved;
        }
    Region frame = object->region;
    frame -= inside;
    return Fill(dc, frame, brush.Get());
}

BOOL EqualRgn(HRGN first, HRGN second) {
    Ref<RegionObject> a = FromHandle<RegionObject>(first);
    Ref<RegionObject> b = FromHandle<RegionObject>(second);
    return a && b && a->region == b->region;
}

BOOL PtInRegion(HRGN handle, int x, int y) {
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    return object && object->region.Contains({x, y});
}

BOOL RectInRegion(HRGN handle, const RECT* rectangle) {
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    return object && object->region.Intersects(Ordered(*rectangle));
}
