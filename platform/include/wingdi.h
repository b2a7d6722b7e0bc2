// Drawing: device contexts, what is selected into them, and everything that they draw.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Device contexts ---

// --- Objects: pens, brushes, palettes ---

// --- Bitmaps ---

// --- Lines and shapes ---

// --- Regions and clipping ---

// --- Fonts and text ---

// --- Metafiles ---

// --- Printing ---

}
#pragma GCC visibility pop
