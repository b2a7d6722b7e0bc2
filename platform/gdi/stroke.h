// What a pen leaves along a path.
#pragma once

#include <vector>

#include "gdi/dc.h"
#include "gdi/path.h"

namespace platform {

// In pixels; 0 and 1 are the narrow pens, which alone have styles.
int GetPenWidth(const DeviceContext& context);

// Whether outlines go from pixel to pixel, as narrow pens want it, and not along smooth lines.
bool FollowsPixels(const DeviceContext& context);

// Lengths of dashes and gaps in turn, in pixels, by the style of a pen; none for a solid one.
std::span<const int> DashesOf(int style);

struct Stroke {
    std::vector<RECT> line;
    std::vector<RECT> gaps;  // between dashes and dots
};

// The selected pen's pixels, the finer ones when there are any. Narrow lines leave out the last one
// of open figures; a line that passes right between two pixels takes the upper or left one,
// whichever way it is drawn. Wide lines have round ends and corners.
Stroke StrokePath(const DeviceContext& context, Path path, const Painter& painter);

// Paints them: the gaps in the background colour, unless the background mode is TRANSPARENT.
void PaintStroke(const DeviceContext& context, const Painter& painter, const Stroke& stroke);

// Both for a figure without an inside.
bool DrawPath(DeviceContext& context, Path path);

// The rectangle around everything that the pen paints along a path.
RECT GetStrokeBounds(const DeviceContext& context, Path path);

}  // namespace platform
