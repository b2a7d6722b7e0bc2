#pragma once

#include "windef.h"

// The image of an ICO file with the most colours up to 16 or, when all have more, with the fewest;
// in its own size. Null unless all images are sound. For systems that can't load such files
// themselves.
HICON ReadIconFile(const char* path);
