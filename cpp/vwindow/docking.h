#pragma once

#include "vwindow.h"

// Whether rows lie there, and don't stand.
inline bool IsLevel(VDockPosition position) {
    return position == VDockTop || position == VDockBottom;
}

// What windows are offered in rows whose end they needn't know.
constexpr int kEndlessRow = 10000;

// Moves something that doesn't reach the pointer, so that it lies beneath it.
VRect Towards(const VPoint& mouse, const VRect& place);

// The frame in which a docked window floats. It is made when there is none, and hidden until the
// window floats; null when that fails.
VDockFloatingForm* NeedDockedFrame(VWindow& window);
