// Where the person's input belongs.
#pragma once

#include "user/windows/window.h"

namespace platform {

// The window of the calling thread at a place of the screen, inside a top-level one or anywhere,
// that takes the pointer there, with its answer to WM_NCHITTEST. Null when there is none, or when
// it belongs to another thread.
struct Aim {
    Ref<Window> window;
    LRESULT part = HTNOWHERE;
};
Aim FindAim(HWND root, POINT position);

// Gives a raw message its window, which stays null where there is none, and what depends on that.
// The result is the part of the window that the pointer is in.
LRESULT AimMessage(InputState& input, HWND root, MSG& message);

// What happens before a message of the pointer is handed out: activation and the cursor. False when
// a window has swallowed it.
bool PrepareForPointer(InputState& input, MSG& message, LRESULT part);

// Has the pointer leave a window of the calling thread that takes no more input, and all inside.
void LeaveWithPointer(const Window& window);

// Whether the button is down that a message tells to be pressed; false for other messages.
bool IsStillHeld(UINT press);

}  // namespace platform
