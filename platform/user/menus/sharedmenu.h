// A bar that a form shares with an object that is active in it.
#pragma once

#include "menus.h"

namespace platform {

// The window that hears of an entry of its bar and of all below it: the object, or the window
// itself.
HWND GetMenuListener(HWND window, const MenuItem& entry);

// The entry with a command that is the window's own: the object's may have the same numbers.
FoundItem FindOwnItem(HWND window, Menu& menu, UINT command);

}  // namespace platform
