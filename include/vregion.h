// Regions: sets of pixels, to be filled, drawn around and asked about.
#pragma once

#include "vforward.h"
#include "vobject.h"

#pragma GCC visibility push(default)

using VRegionHandle = HRGN;

// How regions are combined: RGN_AND, RGN_OR, RGN_XOR, RGN_DIFF or RGN_COPY.
using VRegionCombineMode = int;

// Which parts of overlapping polygons lie inside: ALTERNATE or WINDING.
using VPolygonFillMode = int;

// Each Create replaces the region and answers whether there is one now. Rectangles leave out their
// right and bottom edge.
class VRegion : public VObject {
    VCLASS(VRegion, VObject)
public:
    VRegion() = default;
    explicit VRegion(const VRect& rect, bool elliptic = false) { Create(rect, elliptic); }
    VRegion(const VRect& rect, int ellipseWidth, int ellipseHeight) {
        Create(rect, ellipseWidth, ellipseHeight);
    }
    VRegion(const VArray<VPoint>& points, VPolygonFillMode mode) { Create(points, mode); }
    VRegion(const VArray<VPoint>& points, const VArray<int>& counts, VPolygonFillMode mode) {
        Create(points, counts, mode);
    }
    VRegion(const VRegion&) = delete;
    VRegion& operator=(const VRegion&) = delete;
    ~VRegion() override;

    bool Create(const VRect& rect, bool elliptic = false);
    // A rectangle with round corners.
    bool Create(const VRect& rect, int ellipseWidth, int ellipseHeight);
    bool Create(const VArray<VPoint>& points, VPolygonFillMode mode);
    // Polygons of so many points each; false, without a region, when there are fewer in all.
    bool Create(const VArray<VPoint>& points, const VArray<int>& counts, VPolygonFillMode mode);

    VRegionHandle GetHandle() const { return fHandle; }

    // Empty for an empty region. Tells, unless it is, whether the region is more than a rectangle.
    VRect GetBoundingRectangle(bool* complex = nullptr) const;

    // Makes this region, which has to exist and may be one of the others, a combination of two.
    bool Combine(const VRegion& first, const VRegion& second, VRegionCombineMode mode);

    // Also false for an empty region.
    bool Offset(const VPoint& delta, bool* complex = nullptr);

    bool Intersects(const VRect& rect) const;
    bool Intersects(const VPoint& point) const;
    bool operator==(const VRegion& other) const;

    static bool IsValidHandle(VRegionHandle handle, bool nullAllowed);

private:
    bool Take(VRegionHandle handle);

    VRegionHandle fHandle = nullptr;
};

#pragma GCC visibility pop
