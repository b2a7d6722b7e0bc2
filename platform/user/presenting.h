#pragma once

#include "user/toplevel.h"

namespace platform {

// Has a top-level window's changes shown by a thread of their own, so that the person sees them
// also while the program is busy.
void PresentSoon(TopLevel& top);

// Shows all that has changed at once, whatever still waits to be painted.
void PresentAll();

}  // namespace platform
