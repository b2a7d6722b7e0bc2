// Places, sizes and visibility of windows.
#pragma once

#include "window.h"

namespace platform {

// Does what a WINDOWPOS asks for, after the window has been asked and before it is told. Its place
// counts from the parent's contents. False when the window or the one to follow is gone.
bool Place(Window& window, WINDOWPOS position);

// A rectangle of the screen as one that counts from the contents of the window's parent, and back.
RECT FromScreen(const Window& window, RECT area);
RECT ToScreen(const Window& window, RECT area);

// Asks the window where its contents lie within its frame, both on the screen.
RECT AskForClient(Window& window, const RECT& frame);

// The least and greatest sizes that the window wants, and its place when it is maximised.
MINMAXINFO AskForLimits(Window& window);

// Minimises, maximises or restores a window, as a command of ShowWindow says, without showing it.
void Arrange(Window& window, int command);

// What ShowWindow does.
bool Show(Window& window, int command);

// Moves all windows inside one, without their pixels, and tells them.
void MoveAllInside(Window& window, POINT distance);

// --- What the desktop did, for the windows' threads ---

void ArrangedByDesktop(HWND window);
void KeepInView(HWND window);  // since the screen has another size
void ScreenResized(SIZE size);

// Brings a top-level window above the program's others; what the desktop has done itself, it isn't
// told once more.
void Raise(Window& window, bool isDoneByDesktop);

}  // namespace platform
