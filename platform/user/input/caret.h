// Where text is typed: the caret, and what the input method composes there.
#pragma once

#include <vector>

#include "screen/screen.h"
#include "user/windows/window.h"

namespace platform {

// The caret ends when its window, or one around it, goes or is hidden.
void EndCaretIn(Window& window);

// Where the caret is on the pixels of a top-level window; empty when it is elsewhere, or has its
// invisible phase.
RECT FindCaretOn(const TopLevel& top);

// When the caret changes its phase next; none while there is none.
std::optional<Clock::time_point> BlinkCaret();

// The caret's lower left corner on the screen; nothing when it isn't in the window.
std::optional<POINT> FindCaretIn(HWND window);

// What the person's input method makes of a key that is meant for a window. It has the caret where
// text can be typed, and may have closed its context.
std::vector<KeyInput> Compose(const KeyInput& key, HWND window);

// Has it end in a window that is about to lose the focus, which gets what was composed.
void EndComposingIn(HWND window);

}  // namespace platform
