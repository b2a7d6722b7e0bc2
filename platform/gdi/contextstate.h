// What a device context remembers between calls, and what SaveDC puts aside.
#pragma once

#include <optional>

#include "gdi/objects.h"

namespace platform {

// Scales and shifts coordinates. Results stay within kFarthest of the origin.
struct Transform {
    double scaleX = 1;
    double scaleY = 1;
    double shiftX = 0;
    double shiftY = 0;

    bool operator==(const Transform&) const = default;
    POINT Apply(POINT point) const;
    RECT Apply(const RECT& rectangle) const;  // with its edges in order
    Region Apply(const Region& region) const;
    Transform Then(const Transform& next) const;
    Transform Inverted() const;
};

// How logical coordinates lie on the device: the window's origin and extent are those of the
// viewport. The extents follow from the mode, except in the two that let callers choose.
struct Mapping {
    int mode = MM_TEXT;
    POINT windowOrigin{};
    SIZE windowExtent{1, 1};
    POINT viewportOrigin{};
    SIZE viewportExtent{1, 1};

    bool HasFreeExtents() const { return mode == MM_ISOTROPIC || mode == MM_ANISOTROPIC; }
    Transform ToDevice() const;
};

// A selected object. It lives as long as it is selected, whatever happens to its handle.
struct Selection {
    HGDIOBJ handle = nullptr;
    Ref<GdiObject> object;
};

struct ContextState {
    Selection pen;
    Selection brush;
    Selection font;
    Selection palette;
    Selection bitmap;  // with an object in memory contexts only

    COLORREF textColor = RGB(0, 0, 0);
    COLORREF backColor = RGB(255, 255, 255);
    int backMode = OPAQUE;
    int mixMode = R2_COPYPEN;
    int fillMode = ALTERNATE;
    int stretchMode = BLACKONWHITE;
    int arcDirection = AD_COUNTERCLOCKWISE;
    int textAlign = TA_LEFT;
    int textSpacing = 0;

    POINT position{};  // logical
    Mapping mapping;
    std::optional<Region> clip;
};

}  // namespace platform
