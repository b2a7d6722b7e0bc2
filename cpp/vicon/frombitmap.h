#pragma once

#include "vicon.h"

// An icon or a cursor in a size of its own, with the bitmap stretched to it; null on failure.
HICON MakeIcon(const VBitmap& bitmap, VSize size, VPoint hotSpot, VCursorColor color, bool isIcon);
