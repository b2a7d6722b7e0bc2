#pragma once

#include "user/windows/window.h"

namespace platform {

// A context that paints what had been waiting for it: a region that counts from the corner of the
// window's contents. Nothing of the top-level window is shown until it is released.
HDC MakePaintContext(Window& window, Region area);

}  // namespace platform
