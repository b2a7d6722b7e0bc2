// Files that another program drops on windows.
#pragma once

#include <string>
#include <vector>

#include "winuser.h"

namespace platform {

// Whether a window at a place of the screen, inside a top-level one, wants dropped files. It is
// asked all the time while the person drags them.
bool AcceptsFiles(HWND root, POINT place);

// Posts WM_DROPFILES with the file system's names to that window.
void DropFiles(HWND root, POINT place, const std::vector<std::string>& files);

}  // namespace platform
