#pragma once

#include "window.h"

namespace platform {

// Gives a window its place among those inside another one: behind the others, so that the order of
// creation is that of the keyboard. Top-level windows come before the others.
void Link(Window& window, Window& parent);

// Takes it out again; it belongs nowhere then.
void Unlink(Window& window);

}  // namespace platform
