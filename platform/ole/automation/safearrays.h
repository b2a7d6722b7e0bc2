#pragma once

#include "oleauto.h"

namespace platform {

// The size of a value in an array; 0 for what arrays can't hold.
ULONG ElementSize(VARTYPE type);

// How many elements all dimensions have together.
size_t CountElements(const SAFEARRAY& array);

}  // namespace platform
