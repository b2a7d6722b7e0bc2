#pragma once

#include <vector>

#include "screen/screen.h"

namespace platform {

// What the person's input method makes of a key that is meant for a window. It has the caret where
// text can be typed, and may have closed its context.
std::vector<KeyInput> Compose(const KeyInput& key, HWND window);

// Has it end in a window that is about to lose the focus, which gets what was composed.
void EndComposingIn(HWND window);

}  // namespace platform
