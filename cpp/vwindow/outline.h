#pragma once

#include "vforward.h"

// Shows a dotted outline on the screen, above all windows, or takes it away again.
void ToggleScreenOutline(const VRect& outline);
