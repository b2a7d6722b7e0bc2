#pragma once

#include "windef.h"

namespace platform {

// What bars of the desktop leave for windows on the monitor with most of an area, or on the nearest
// one: whatever pops up beside the area stays there.
RECT GetWorkAreaAt(const RECT& area);

// Around all monitors.
RECT GetDesktopBounds();

}  // namespace platform
