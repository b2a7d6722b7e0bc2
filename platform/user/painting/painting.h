// What waits to be painted.
#pragma once

#include "user/windows/window.h"

namespace platform {

// Has an area of the screen painted anew, as far as it lies in the window, frame included, and
// shows. The flags are RDW_INVALIDATE's: RDW_ERASE, RDW_FRAME, RDW_ALLCHILDREN, RDW_NOCHILDREN.
void Invalidate(Window& window, const Region& area, UINT flags);

// Has painted anew what a window covers that was painted itself: the windows inside that aren't cut
// out of it, and those above it and above the ones around it.
void InvalidateCovered(Window& window, const Region& area);

// The opposite of Invalidate.
void Validate(Window& window, const Region& area, UINT flags);

// Nothing waits to be painted any more, inside the window either.
void ForgetUpdates(Window& window);

// Sets what waits to be painted and keeps the counts around the window; under the tree's lock.
void SetUpdate(Window& window, Region update);

// A window of the queue's thread that wants WM_PAINT; null when there is none. Frames are painted
// meanwhile.
Ref<Window> FindWindowToPaint(Queue& queue, HWND within);

// Paints the window now, and with RDW_ALLCHILDREN those inside too.
void PaintNow(Window& window, UINT flags);

// Moves pixels of the screen within a window, and has painted what they uncover and what can't be
// moved. The result is that last area.
Region ScrollPixels(Window& window, POINT distance, const RECT& area, const RECT& clip,
                    bool withChildren);

// A context that paints what had been waiting for it: a region that counts from the corner of the
// window's contents. Nothing of the top-level window is shown until it is released.
HDC MakePaintContext(Window& window, Region area);

}  // namespace platform
