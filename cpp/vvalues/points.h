#pragma once

#include <type_traits>

#include "vvalues.h"

// The same points as the system takes them.
inline const POINT* VGetPOINTs(const VPoint* points) {
    static_assert(std::is_standard_layout_v<VPoint> && sizeof(VPoint) == sizeof(POINT));
    return reinterpret_cast<const POINT*>(points);
}
