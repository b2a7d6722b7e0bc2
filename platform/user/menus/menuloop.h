#pragma once

#include "user/windows/window.h"

namespace platform {

// Opens a menu of a window's frame, as the commands SC_MOUSEMENU and SC_KEYMENU ask: by a place on
// the screen, or by a letter, or just so that arrow keys can go on.
void OpenMenu(Window& window, WPARAM command, LPARAM where);

// Whether the calling thread has a menu open, which then gets all keys.
bool IsMenuOpen();

}  // namespace platform
