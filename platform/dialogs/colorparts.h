// Fields of the colour dialog.
#pragma once

#include "winuser.h"

namespace platform {

// Red, green or blue, from 0 to 2.
constexpr int PartOf(COLORREF color, int part) {
    return static_cast<int>(color >> 8 * part & 0xFF);
}

// A colour as people look for it; each part goes from 0 to 1.
struct Shade {
    double hue = 0, saturation = 0, lightness = 0;
};
Shade ShadeOf(COLORREF color);
COLORREF ColorOf(const Shade& shade);

// Cells with colours: rows of eight, or a single one. The parent hears of a chosen one by
// WM_COMMAND.
constexpr UINT kSetCellCount = WM_USER;  // wParam
constexpr UINT kSetCell = WM_USER + 1;   // wParam its number, lParam the colour
constexpr UINT kGetCell = WM_USER + 2;   // wParam its number, or -1 for the chosen one
constexpr UINT kGetChosenCell = WM_USER + 3;
constexpr UINT kMarkColor =
    WM_USER + 4;  // lParam: its cell, if there is one, becomes the chosen one

// All hues and saturations at one lightness, or all lightnesses of one hue.
constexpr UINT kSetShade = WM_USER;      // lParam a Shade
constexpr UINT kGetShade = WM_USER + 1;  // into lParam

void RegisterColorParts();

}  // namespace platform
