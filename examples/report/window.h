#pragma once

#include "vbitmap.h"

// Shows a picture in a window until the person closes it or presses a key; false when there is no
// display.
bool ShowPicture(const VBitmap& picture, const char* title);
