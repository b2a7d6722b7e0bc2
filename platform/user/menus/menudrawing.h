// How menus look: bars within a frame, and popups in windows of their own.
#pragma once

#include "menus.h"
#include "user/windows/window.h"

namespace platform {

int HeightOfMenuBar(Window& window, int width);

// Gives the entries of a window's bar their places on the screen.
void LayOutMenuBar(Window& window, Menu& menu, const RECT& area);

// The context has the screen's coordinates.
void DrawMenuBarOf(HDC dc, Window& window, const RECT& area);

// Gives the entries of a popup their places, from the corner of its window, and returns its size.
// The owner measures what it draws itself.
SIZE LayOutPopup(HWND owner, Menu& menu);
void DrawPopup(HDC dc, HWND owner, const Menu& menu);

}  // namespace platform
