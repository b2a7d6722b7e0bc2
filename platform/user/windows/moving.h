#pragma once

#include "window.h"

namespace platform {

// Lets the person move a window, or one of its edges, by the pointer or by keys; the command is
// that of WM_SYSCOMMAND with its lowest bits.
void MoveOrSize(Window& window, WPARAM command, POINT from);

}  // namespace platform
