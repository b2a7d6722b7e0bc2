// Dragging from windows.
#pragma once

#include "vicon.h"
#include "vwindow.h"

// Lets the person drag from a window, as far as it or a window around it wants that: all of it, or
// an item that the drag's state then names.
bool DragFrom(VWindow& window, unsigned long button, long item = 0);

// What the pointer looks like while something is dragged: a copy carries a sign, and so does a
// link.
class DragCursors {
public:
    // From the pointer that is shown now, which comes back at the end.
    DragCursors();
    DragCursors(const DragCursors&) = delete;
    DragCursors& operator=(const DragCursors&) = delete;
    ~DragCursors();

    void Show(unsigned int effect) const;

private:
    VCursor fMove;
    VCursor fCopy;
    VCursor fLink;
};
