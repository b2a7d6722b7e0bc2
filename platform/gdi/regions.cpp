#include <algorithm>

#include "gdi/dc.h"

using namespace platform;

namespace {

HRGN MakeRegion(Region region) {
    return static_cast<HRGN>(MakeHandle(new RegionObject(std::move(region))));
}

RECT Ordered(const RECT& r) {
    return {std::min(r.left, r.right), std::min(r.top, r.bottom), std::max(r.left, r.right),
            std::max(r.top, r.bottom)};
}

}  // namespace

HRGN CreateRectRgn(int left, int top, int right, int bottom) {
    return MakeRegion(Region(Ordered({left, top, right, bottom})));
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
