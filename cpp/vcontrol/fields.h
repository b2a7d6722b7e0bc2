// What the controls with a field of their own have in common.
#pragma once

#include "vapplication/system.h"
#include "vcolor.h"
#include "vwindow.h"
#include "winuser.h"

// The extended style of fields: an edge, where the system draws one.
inline VStyle GetFieldEdge() {
    return System::Draws3D() ? WS_EX_CLIENTEDGE : 0;
}

// The background of fields, which isn't the parent's.
inline VColor GetFieldColor(const VColor& own, bool resolve) {
    return resolve && own == VColorValue::None ? VColor(VColorValue::Window) : own;
}
