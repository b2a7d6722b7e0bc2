#include "vregion.h"

#include <cstdint>

#include "varray.h"
#include "vvalues/points.h"
#include "wingdi.h"

VRegion::~VRegion() {
    Take(nullptr);
}

bool VRegion::Create(const VRect& rect, bool elliptic) {
    const auto [left, top, right, bottom] = rect.GetRECT();
    const auto create = elliptic ? ::CreateEllipticRgn : ::CreateRectRgn;
    return Take(create(left, top, right, bottom));
}

bool VRegion::Create(const VRect& rect, int ellipseWidth, int ellipseHeight) {
    const auto [left, top, right, bottom] = rect.GetRECT();
    return Take(::CreateRoundRectRgn(left, top, right, bottom, ellipseWidth, ellipseHeight));
}

bool VRegion::Create(const VArray<VPoint>& points, VPolygonFillMode mode) {
    return Take(::CreatePolygonRgn(VGetPOINTs(points.begin()), points.GetCount(), mode));
}

bool VRegion::Create(const VArray<VPoint>& points, const VArray<int>& counts,
                     VPolygonFillMode mode) {
    int64_t needed = 0;
    for (int count : counts)
        needed += count < 0 ? INT32_MAX : count;
    if (needed > points.GetCount())
        return Take(nullptr);
    return Take(::CreatePolyPolygonRgn(VGetPOINTs(points.begin()), counts.begin(),
                                       counts.GetCount(), mode));
}

VRect VRegion::GetBoundingRectangle(bool* complex) const {
    RECT box = {};
    const int kind = fHandle ? ::GetRgnBox(fHandle, &box) : ERROR;
    if (kind == ERROR || kind == NULLREGION)
        return VRect();
    if (complex)
        *complex = kind == COMPLEXREGION;
    return box;
}

bool VRegion::Combine(const VRegion& first, const VRegion& second, VRegionCombineMode mode) {
    return fHandle && ::CombineRgn(fHandle, first.fHandle, second.fHandle, mode) != ERROR;
}

bool VRegion::Offset(const VPoint& delta, bool* complex) {
    const int kind = fHandle ? ::OffsetRgn(fHandle, delta.x, delta.y) : ERROR;
    if (kind == ERROR || kind == NULLREGION)
        return false;
    if (complex)
        *complex = kind == COMPLEXREGION;
    return true;
}

bool VRegion::Intersects(const VRect& rect) const {
    const RECT area = rect.GetRECT();
    return fHandle && ::RectInRegion(fHandle, &area);
}

bool VRegion::Intersects(const VPoint& point) const {
    return fHandle && ::PtInRegion(fHandle, point.x, point.y);
}

bool VRegion::operator==(const VRegion& other) const {
    return fHandle && ::EqualRgn(fHandle, other.fHandle);
}

bool VRegion::IsValidHandle(VRegionHandle handle, bool nullAllowed) {
    if (!handle)
        return nullAllowed;
    const VRegion probe(VRect(0, 0, 1, 1));
    return !probe.fHandle || ::CombineRgn(probe.fHandle, probe.fHandle, handle, RGN_OR) != ERROR;
}

bool VRegion::Take(VRegionHandle handle) {
    if (fHandle)
        ::DeleteObject(fHandle);
    fHandle = handle;
    return handle;
}
