#pragma once

#include "vmessage.h"

// Where the thumb of a bar was dragged to, SB_HORZ, SB_VERT or SB_CTL. Messages have 16 bits for
// it, and ranges may be larger.
int GetThumbPosition(HWND bar, int direction, const VMessage& message);
