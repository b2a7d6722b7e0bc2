// Files that another program drops on windows.
#pragma once

#include <string_view>

#include "winuser.h"

namespace platform {

// Whether a window at a place of the screen, inside a top-level one, wants dropped files. It is
// asked all the time while the person drags them.
bool AcceptsFiles(HWND root, POINT place);

// Posts WM_DROPFILES to that window, with the files of a list as other programs have it. False when
// there are none of this machine.
constexpr const char* kFileList = "text/uri-list";
bool DropFiles(HWND root, POINT place, std::string_view list);

}  // namespace platform
