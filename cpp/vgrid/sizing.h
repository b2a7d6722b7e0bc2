// A row or column whose edge the person drags.
#pragma once

#include "vgrid/axis.h"
#include "vwindow/outline.h"

struct VGrid::Sizing {
    Axis& axis;
    const uint32_t index;
    const int grip;  // from the pointer to the edge
    int edge = 0;
    Outline line = {};
};
