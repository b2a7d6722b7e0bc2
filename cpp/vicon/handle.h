#pragma once

#include "vgdi.h"
#include "winuser.h"

// What icons and cursors hold: the system destroys both in the same way.
inline VGDIHandle HoldIcon(HICON handle, bool owns) {
    return VGDIHandle(handle, owns,
                      [](HGDIOBJ icon) { return ::DestroyIcon(static_cast<HICON>(icon)); });
}
