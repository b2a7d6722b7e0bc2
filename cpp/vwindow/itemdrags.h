#pragma once

#include "vwindow.h"

// Lets the person drag from a window, as far as it or a window around it wants that: all of it, or
// an item that the drag's state then names.
bool DragFrom(VWindow& window, unsigned long button, long item = 0);
