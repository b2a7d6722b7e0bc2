#pragma once

#include <string_view>

#include "gdi/rectangle.h"
#include "screen/screen.h"

namespace platform {

// A PNG file with the colours; empty when there is no memory.
std::string EncodePicture(const PixelRows& rows);
// The colours of a PNG file, on white where it is transparent; empty when it makes no sense.
Picture DecodePicture(std::string_view file);

// The part of a rectangle that lies within the rows.
RECT Clipped(RECT rectangle, const PixelRows& rows);

}  // namespace platform
