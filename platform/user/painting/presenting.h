#pragma once

#include "gdi/icon.h"
#include "user/windows/toplevel.h"

namespace platform {

// Has a top-level window's changes shown by a thread of their own, so that the person sees them
// also while the program is busy.
void PresentSoon(TopLevel& top);

// The same for what floats above the windows (overlays.h).
void PresentOverlaysSoon();

// Shows all that has changed at once, whatever still waits to be painted.
void PresentAll();

// An icon as the screen takes it.
Picture PictureOf(const Icon::Description& icon);

}  // namespace platform
