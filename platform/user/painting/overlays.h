// What floats above all windows while something is dragged: outlines of where it may go, and an
// image of it. The tree of windows doesn't know them, so the pointer finds what lies beneath.
#pragma once

#include "gdi/icon.h"

namespace platform {

// Shows a dotted outline on the screen, or takes it away when it is there.
void ToggleOutline(const RECT& outline);

// Shows an image with its corner at a place of the screen, instead of the one before; null: none.
void FloatImage(const Icon* image, POINT corner = {});

// Has the person see them as they are now.
void PresentOverlays();

}  // namespace platform
