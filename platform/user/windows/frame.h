// What surrounds a window's contents: border, caption with its buttons, menu bar, scroll bars.
#pragma once

#include "window.h"

namespace platform {

// Where the parts lie on the screen; those that a window doesn't have are empty.
struct FrameLayout {
    RECT frame{};    // all of it
    RECT caption{};  // with the icon and the buttons
    RECT icon{};
    RECT minimise{}, maximise{}, close{};
    RECT menuBar{};
    RECT vertical{}, horizontal{};  // the scroll bars
    RECT corner{};                  // between them
    RECT contents{};
};

// For a frame at a place of the screen, which may not be the window's present one.
FrameLayout LayOutFrame(Window& window, const RECT& frame);
FrameLayout LayOutFrame(Window& window);

// Grows an area of contents by the frame that a window with these styles has around it.
void AddFrame(RECT& area, DWORD style, DWORD extendedStyle, bool hasMenu);

// A maximised document has its icon and buttons in the menu bar of the frame, at both ends.
void LeaveRoomForDocument(HWND frame, RECT& menuBar);

// Has the frame painted anew, soon.
void RedrawFrame(Window& window);

// --- Scroll bars ---

// Whether the person can move what a window shows by SB_HORZ or SB_VERT.
bool CanScroll(Window& window, int bar);

// Draws the bars of a window's frame. The context has the screen's coordinates.
void DrawScrollBars(HDC dc, Window& window, const FrameLayout& layout);

// The same for a window that is a bar itself; its contexts count from its corner.
void DrawScrollBarControl(HDC dc, Window& window);

// Has the bars of another window stand where these do. Nobody holds them there.
void CopyScrollBars(Window& from, Window& to);

// Lets the person scroll from a press on a bar until it is released. The bar is SB_HORZ, SB_VERT or
// SB_CTL.
void PressScrollBar(Window& window, int bar, LPARAM place);

// --- Moving ---

// Lets the person move a window, or one of its edges, by the pointer or by keys; the command is
// that of WM_SYSCOMMAND with its lowest bits.
void MoveOrSize(Window& window, WPARAM command, POINT from);

}  // namespace platform
