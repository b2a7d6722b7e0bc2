// What the person sees: the pixels of windows, and what floats above them.
#pragma once

#include "gdi/icon.h"
#include "user/windows/toplevel.h"

namespace platform {

// Has a top-level window's changes shown by a thread of their own, so that the person sees them
// also while the program is busy.
void PresentSoon(TopLevel& top);

// The same for what floats above all windows.
void PresentOverlaysSoon();

// Shows all that has changed at once, whatever still waits to be painted.
void PresentAll();

// An icon as the screen takes it.
Picture PictureOf(const Icon::Description& icon);

// --- Above all windows ---

// Outlines of where something dragged may go, and an image of it. The tree of windows doesn't know
// them, so the pointer finds what lies beneath.

// Shows a dotted outline on the screen, or takes it away when it is there.
void ToggleOutline(const RECT& outline);

// Shows an image with its corner at a place of the screen, instead of the one before; null: none.
void FloatImage(const Icon* image, POINT corner = {});

// Has the person see them as they are now.
void PresentOverlays();

}  // namespace platform
