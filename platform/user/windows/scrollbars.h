#pragma once

#include "frame.h"

namespace platform {

// Draws the bars of a window's frame. The context has the screen's coordinates.
void DrawScrollBars(HDC dc, Window& window, const FrameLayout& layout);

// The same for a window that is a bar itself; its contexts count from its corner.
void DrawScrollBarControl(HDC dc, Window& window);

// Lets the person scroll from a press on a bar until it is released. The bar is SB_HORZ, SB_VERT or
// SB_CTL.
void PressScrollBar(Window& window, int bar, LPARAM place);

}  // namespace platform
