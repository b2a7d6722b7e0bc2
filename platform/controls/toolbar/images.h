// The pictures that every program can put on its toolbars.
#pragma once

#include "winuser.h"

namespace platform {

// One of the strips that commctrl.h numbers, in cells of a size; null for an unknown one. What lies
// around the pictures has the colour of faces.
HBITMAP MakeToolbarImages(UINT_PTR strip, SIZE cell);

}  // namespace platform
