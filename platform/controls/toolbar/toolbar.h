// What a toolbar and the dialog in which people arrange it have in common.
#pragma once

#include "commctrl.h"

namespace platform {

// Runs the dialog to its end. It asks the toolbar's parent, as the toolbar itself does, and changes
// the toolbar at once.
void CustomizeToolbar(HWND toolbar, HWND parent);

// Sends the parent a notification about the button at an index, which may be its future one.
LRESULT AskAboutButton(HWND toolbar, HWND parent, UINT code, int index);

}  // namespace platform
