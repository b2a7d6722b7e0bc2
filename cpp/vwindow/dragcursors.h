#pragma once

#include "vicon.h"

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
