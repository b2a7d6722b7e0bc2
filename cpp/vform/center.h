#pragma once

#include "vwindow.h"

// Puts a window in the middle of another one, or of the screen for null, but not beyond its end.
void CenterWindow(VWindow& window, const VWindow* reference);
