#pragma once

#include "windef.h"

namespace platform {

// Whether an input method may compose text of a window's keys: unless its context is closed.
bool IsComposingIn(HWND window);

}  // namespace platform
