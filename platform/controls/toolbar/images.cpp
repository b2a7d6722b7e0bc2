#include "images.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <sstream>
#include <string>
#include <vector>

#include "commctrl.h"
#include "gdi/objects.h"
#include "screen/screen.h"
#include "user/painting/dots.h"
#include "user/painting/look.h"

namespace platform {
namespace {

// Strokes in a square of 16 units. "k" and "a" begin one in the colour of glyphs or the accent, "m"
// in the same one as before; "o" is a circle with its centre and radius.
using Strokes = const char*;

#define FOLDER "k 1.5 13.5 1.5 3.5 6.5 3.5 7.5 5.5 13.5 5.5 13.5 13.5 1.5 13.5 "
#define DRIVE "k 1.5 9.5 14.5 9.5 14.5 13.5 1.5 13.5 1.5 9.5 m 11.5 11.5 12.5 11.5 "
#define DOWNWARDS "a 12.5 2.5 12.5 13.5 m 10 11 12.5 13.5 15 11 "

constexpr Strokes kStandard[] = {
    "k 5.7 10.3 10.5 1.5 m 10.3 10.3 5.5 1.5 a o 4.4 12.2 2 o 11.6 12.2 2",  // cut
    "k 5.5 11.5 2.5 11.5 2.5 1.5 10.5 1.5 10.5 4.5 "
    "a 5.5 4.5 13.5 4.5 13.5 14.5 5.5 14.5 5.5 4.5",  // copy
    "k 5.5 2.5 2.5 2.5 2.5 14.5 7.5 14.5 m 10.5 2.5 13.5 2.5 13.5 7.5 "
    "m 5.5 1.5 10.5 1.5 10.5 4.5 5.5 4.5 5.5 1.5 "
    "a 7.5 7.5 14.5 7.5 14.5 14.5 7.5 14.5 7.5 7.5",                              // paste
    "a 2.5 6 10 6 12.3 7 13.3 9.2 12.3 11.5 10 12.5 6 12.5 m 6 2.5 2.5 6 6 9.5",  // undo
    "a 13.5 6 6 6 3.7 7 2.7 9.2 3.7 11.5 6 12.5 10 12.5 m 10 2.5 13.5 6 10 9.5",  // redo
    "k 3.5 3.5 12.5 12.5 m 12.5 3.5 3.5 12.5",                                    // delete
    "k 3.5 1.5 9.5 1.5 12.5 4.5 12.5 14.5 3.5 14.5 3.5 1.5 "
    "a 5.5 6.5 10.5 6.5 m 5.5 9 10.5 9 m 5.5 11.5 10.5 11.5",  // new
    "k 2 13.5 1.5 3.5 6.5 3.5 7.5 5.5 12.5 5.5 12.5 7.5 "
    "a 1.8 13.5 4.5 7.5 15 7.5 12.2 13.5 1.8 13.5",  // open
    "k 2.5 2.5 11.5 2.5 13.5 4.5 13.5 13.5 2.5 13.5 2.5 2.5 "
    "a 5.5 2.5 5.5 5.5 10.5 5.5 10.5 2.5 m 4.5 13.5 4.5 8.5 11.5 8.5 11.5 13.5",  // save
    "k 7 14.5 3.5 14.5 3.5 1.5 9.5 1.5 12.5 4.5 12.5 5.5 "
    "a o 9.8 9.8 2.8 m 11.8 11.8 14.5 14.5",  // print preview
    "k 2.5 2.5 13.5 2.5 13.5 13.5 2.5 13.5 2.5 2.5 "
    "a 5 5.5 6 5.5 m 8 5.5 11 5.5 m 5 8 6 8 m 8 8 11 8 m 5 10.5 6 10.5 m 8 10.5 11 10.5",
    "k o 8 8 6.3 a 6 6.4 6.5 5 8 4.4 9.5 5 9.9 6.3 8.1 8 8 9.3 m 8 11.3 8 11.5",     // help
    "k o 6.5 6.5 4 m 9.5 9.5 13.8 13.8 m 10 9.8 13.8 13.5",                          // find
    "k o 5.5 5.5 3.2 m 7.9 7.9 10 10 a 4.5 13.5 13.5 13.5 m 11 11 13.5 13.5 11 16",  // replace
    "k 4.5 5.5 4.5 1.5 11.5 1.5 11.5 5.5 m 4.5 11.5 1.5 11.5 1.5 5.5 14.5 5.5 14.5 11.5 11.5 11.5 "
    "a 4.5 9.5 11.5 9.5 11.5 14.5 4.5 14.5 4.5 9.5",  // print
};

constexpr Strokes kView[] = {
    "k 2.5 2.5 6.5 2.5 6.5 6.5 2.5 6.5 2.5 2.5 m 9.5 2.5 13.5 2.5 13.5 6.5 9.5 6.5 9.5 2.5 "
    "m 2.5 9.5 6.5 9.5 6.5 13.5 2.5 13.5 2.5 9.5 "
    "a 9.5 9.5 13.5 9.5 13.5 13.5 9.5 13.5 9.5 9.5",  // large icons
    "a 2.5 4 3.5 4 m 9 4 10 4 m 2.5 8 3.5 8 m 9 8 10 8 m 2.5 12 3.5 12 m 9 12 10 12 "
    "k 5 4 7 4 m 11.5 4 13.5 4 m 5 8 7 8 m 11.5 8 13.5 8 m 5 12 7 12 m 11.5 12 13.5 12",
    "a 2.5 3.5 3.5 3.5 m 2.5 6.5 3.5 6.5 m 2.5 9.5 3.5 9.5 m 2.5 12.5 3.5 12.5 "
    "k 5.5 3.5 13.5 3.5 m 5.5 6.5 13.5 6.5 m 5.5 9.5 13.5 9.5 m 5.5 12.5 13.5 12.5",  // list
    "k 1.5 2.5 14.5 2.5 14.5 13.5 1.5 13.5 1.5 2.5 m 6.5 5.5 6.5 13.5 "
    "a 1.5 5.5 14.5 5.5 k 1.5 9.5 14.5 9.5",                                              // details
    DOWNWARDS "k 1.5 12.5 5 3.5 8.5 12.5 m 3 9.5 7 9.5",                                  // by name
    DOWNWARDS "k 1.5 3.5 3.5 3.5 m 1.5 6.5 5 6.5 m 1.5 9.5 6.5 9.5 m 1.5 12.5 8.5 12.5",  // size
    DOWNWARDS "k 1.5 4.5 8.5 4.5 8.5 12.5 1.5 12.5 1.5 4.5 m 1.5 7 8.5 7 m 3.5 2.5 3.5 4.5 "
              "m 6.5 2.5 6.5 4.5",                                            // by date
    DOWNWARDS "k o 4.8 4.6 2.2 m 2.5 9.5 7.5 9.5 7.5 13.5 2.5 13.5 2.5 9.5",  // by type
    FOLDER "a 7.5 12 7.5 7.5 m 5.3 9.5 7.5 7.3 9.7 9.5",                      // parent folder
    DRIVE "a 8 1.5 8 7 m 5.2 4.3 10.8 4.3",                                   // connect
    DRIVE "a 5.7 2 10.3 6.6 m 10.3 2 5.7 6.6",                                // disconnect
    FOLDER "a 7.5 7 7.5 12 m 5 9.5 10 9.5",                                   // new folder
};

struct Stroke {
    COLORREF color;
    std::vector<Dot> dots;
    double radius = 0;  // of a circle

    double GetDistance(Dot p) const {
        if (radius)
            return std::abs(std::hypot(p.x - dots[0].x, p.y - dots[0].y) - radius);
        double nearest = 100;
        for (size_t i = 1; i < dots.size(); i++)
            nearest = std::min(nearest, ToLine(p, dots[i - 1], dots[i]));
        return nearest;
    }
};

std::vector<Stroke> Read(Strokes text) {
    std::vector<Stroke> strokes;
    std::istringstream words(text);
    COLORREF color = look::kGlyph;
    for (std::string word; words >> word;) {
        if (word == "k" || word == "a")
            color = word == "k" ? look::kGlyph : look::kAccent;
        if (word == "o") {
            Stroke circle{color, {{}}};
            words >> circle.dots[0].x >> circle.dots[0].y >> circle.radius;
            strokes.push_back(circle);
        } else if (std::isalpha(word[0])) {
            strokes.push_back({color, {}});
        } else {
            Dot dot{std::stod(word), 0};
            words >> dot.y;
            strokes.back().dots.push_back(dot);
        }
    }
    return strokes;
}

// A pixel of a bitmap, part of which is covered.
uint32_t Mix(uint32_t under, COLORREF over, int covered, int whole) {
    uint32_t result = 0;
    for (int i = 0; i < 3; i++) {
        const int before = under >> 8 * i & 0xFF;
        const int after = over >> (16 - 8 * i) & 0xFF;  // red and blue change places
        result |= static_cast<uint32_t>(before + (after - before) * covered / whole) << 8 * i;
    }
    return result;
}

uint32_t GetPixelOf(const std::vector<Stroke>& strokes, double x, double y, double unit,
                    uint32_t background) {
    constexpr int kParts = 4;
    constexpr double kHalfWidth = 0.6;
    uint32_t color = background;
    for (const Stroke& stroke : strokes) {
        if (stroke.GetDistance({(x + 0.5) * unit, (y + 0.5) * unit}) > kHalfWidth + unit)
            continue;  // it touches no part of the pixel
        int covered = 0;
        for (int part = 0; part < kParts * kParts; part++)
            covered +=
                stroke.GetDistance({(x + (part % kParts + 0.5) / kParts) * unit,
                                    (y + (part / kParts + 0.5) / kParts) * unit}) <= kHalfWidth;
        color = Mix(color, stroke.color, covered, kParts * kParts);
    }
    return color;
}

}  // namespace

HBITMAP MakeToolbarImages(UINT_PTR strip, SIZE cell) {
    constexpr int kSmall = 16, kLarge = 24;
    const bool isStandard = strip == IDB_STD_SMALL_COLOR || strip == IDB_STD_LARGE_COLOR;
    if (!isStandard && strip != IDB_VIEW_SMALL_COLOR && strip != IDB_VIEW_LARGE_COLOR)
        return nullptr;
    // As fine as the screen shows them.
    const int scale = Screen::Get().GetFineness();
    cell = {cell.cx * scale, cell.cy * scale};
    const int size = (strip & 1 ? kLarge : kSmall) * scale;
    const int count = static_cast<int>(isStandard ? std::size(kStandard) : std::size(kView));
    const int left = (static_cast<int>(cell.cx) - size) / 2;
    const int top = (static_cast<int>(cell.cy) - size) / 2;
    const uint32_t face = Mix(0, GetSysColor(COLOR_BTNFACE), 1, 1);
    Surface pixels(cell.cx * count, cell.cy, false, scale);
    if (!pixels)
        return nullptr;
    for (int i = 0; i < count; i++) {
        const std::vector<Stroke> strokes = Read(isStandard ? kStandard[i] : kView[i]);
        for (int y = 0; y < cell.cy; y++)
            for (int x = 0; x < cell.cx; x++)
                pixels.GetRow(y)[i * cell.cx + x] = GetPixelOf(
                    strokes, x - left, y - top, static_cast<double>(kSmall) / size, face);
    }
    return static_cast<HBITMAP>(MakeHandle(new Bitmap(std::move(pixels), 32)));
}

}  // namespace platform
