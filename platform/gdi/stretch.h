#pragma once

#include "gdi/surface.h"

namespace platform {

// A part of a picture as it looks when `from` is stretched to the size of `to`: the part within
// `wanted`, which lies in `to`. Rectangles whose edges are not in order turn it over. Pixels that
// fall together are combined as the mode of SetStretchBltMode tells.
Surface Stretch(const Surface& source, const RECT& from, const RECT& to, const RECT& wanted,
                int mode);

// The whole picture in another size. Pixels that fall together are those of the first one.
Surface Resized(const Surface& source, SIZE size);

// A picture with a single pixel for each of the device's (surface.h).
Surface Coarse(const Surface& source);

}  // namespace platform
