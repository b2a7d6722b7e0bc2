#include "user/painting/look.h"

namespace look = platform::look;

// By the numbers of winuser.h.
static constexpr COLORREF kSystemColors[COLOR_COUNT] = {
    RGB(0xF0, 0xF1, 0xF3),  // scroll bars
    RGB(0xCD, 0xD3, 0xDB),  // the desktop
    RGB(0xFF, 0xFF, 0xFF),  // the active caption
    RGB(0xF0, 0xF1, 0xF3),  // other captions
    RGB(0xFF, 0xFF, 0xFF),  // menus
    RGB(0xFF, 0xFF, 0xFF),  // fields
    RGB(0x8A, 0x91, 0x9C),  // frames
    RGB(0x18, 0x1A, 0x1E),  // text of menus
    RGB(0x18, 0x1A, 0x1E),  // text of fields
    RGB(0x18, 0x1A, 0x1E),  // text of the active caption
    RGB(0xF0, 0xF1, 0xF3),  // the active frame
    RGB(0xF0, 0xF1, 0xF3),  // other frames
    RGB(0xA0, 0xA8, 0xB3),  // behind documents
    look::kAccent,          // selection
    RGB(0xFF, 0xFF, 0xFF),  // selected text
    RGB(0xF0, 0xF1, 0xF3),  // faces
    RGB(0x8C, 0x92, 0x9B),  // shadows
    RGB(0x8C, 0x92, 0x9B),  // disabled text
    RGB(0x18, 0x1A, 0x1E),  // text of buttons
    RGB(0x8C, 0x92, 0x9B),  // text of other captions
    RGB(0xFF, 0xFF, 0xFF),  // highlights
    RGB(0x8A, 0x91, 0x9C),  // dark shadows
    look::kSeparator,       // light shadows
    RGB(0x18, 0x1A, 0x1E),  // text of tool tips
    RGB(0xFF, 0xFF, 0xFF),  // tool tips
    look::kQuiet,           // selection without the focus
    look::kSecondaryText,   // headings, notes
    look::kFieldLine,       // the lines around fields and headings
};

COLORREF GetSysColor(int index) {
    return index >= 0 && index < COLOR_COUNT ? kSystemColors[index] : 0;
}
