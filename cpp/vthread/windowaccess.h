#pragma once

#include "vforward.h"
#include "windef.h"

// What the message loop wants to know of windows, whose own family fills this in when the library
// starts. Until then no window has an object.
struct VWindowAccess {
    // The object of a window of this thread; null when it has none.
    VWindow* (*find)(HWND window) = nullptr;

    // The window that a child window lies in; null for all others.
    HWND (*getParent)(HWND window) = nullptr;

    // VWindow's own operations of these names.
    bool (*wantsDragMessage)(const VWindow* window, unsigned long button) = nullptr;
    bool (*filterMessage)(VWindow* window, VMessage& message, bool& blank) = nullptr;
};

// Exported for tests.
[[gnu::visibility("default")]] extern VWindowAccess windowAccess;
