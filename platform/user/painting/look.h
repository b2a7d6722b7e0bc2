// The look of everything: colours, and the shapes that more than one place draws. All of it is
// drawn on a context of the platform, whatever the context shows.
#pragma once

#include "winuser.h"

namespace platform::look {

// Beside the system's colours.
constexpr COLORREF kAccent = RGB(0x1F, 0x54, 0x96);   // selection, focus, what is switched on
constexpr COLORREF kPointed = RGB(0xE0, 0xEA, 0xF6);  // under the pointer
constexpr COLORREF kPointedLine = RGB(0x96, 0xB5, 0xDB);
constexpr COLORREF kPressedFace = RGB(0xCC, 0xDC, 0xF0);
constexpr COLORREF kFieldLine = RGB(0xBC, 0xC1, 0xC9);  // around fields and buttons
constexpr COLORREF kFrameLine = RGB(0x70, 0x78, 0x84);  // around windows
constexpr COLORREF kQuiet = RGB(0xD9, 0xDD, 0xE3);      // selection without the focus
constexpr COLORREF kSeparator = RGB(0xE4, 0xE6, 0xEA);
constexpr COLORREF kThumb = RGB(0xB8, 0xBE, 0xC7);
constexpr COLORREF kSecondaryText = RGB(0x50, 0x56, 0x60);
constexpr COLORREF kGlyph = RGB(0x3C, 0x41, 0x4A);

// How a part is; or-ed.
using State = UINT;
constexpr State kPointedAt = 0x01;
constexpr State kPressed = 0x02;
constexpr State kDisabled = 0x04;
constexpr State kFocused = 0x08;
constexpr State kDefault = 0x10;
constexpr State kChecked = 0x20;
constexpr State kMixed = 0x40;

enum class Mark {
    Check,
    Dash,
    Dot,
    Up,
    Down,
    Left,
    Right,
    Minimise,
    Maximise,
    Restore,
    Close,
    Help
};

constexpr int kBoxSize = 13;  // of check boxes and options

void Fill(HDC dc, const RECT& area, COLORREF color);
void Frame(HDC dc, const RECT& area, COLORREF color);  // one pixel wide

// A smooth mark in the middle of an area, on a background of one colour.
void DrawMark(HDC dc, const RECT& area, Mark mark, COLORREF color, COLORREF background);

// The face of a push button; the corners take the background's colour.
void DrawButton(HDC dc, const RECT& area, State state, COLORREF background);

// What a button's text has to be drawn in.
COLORREF ButtonText(State state);

// Boxes with their marks, at the left of an area and in the middle of its height.
void DrawCheckBox(HDC dc, const RECT& area, State state, COLORREF background);
void DrawOption(HDC dc, const RECT& area, State state, COLORREF background);

// What a slider is held by, in the middle of an area.
void DrawKnob(HDC dc, const RECT& area, State state, COLORREF background);

// The line around a field, a list, a combo box.
void DrawFieldFrame(HDC dc, const RECT& area, State state);

// The moving part of a scroll bar, as wide as the bar.
void DrawThumb(HDC dc, const RECT& area, bool isUpright, State state);

// What a window can be sized by, in the lower right corner of an area.
void DrawSizeGrip(HDC dc, const RECT& area);

// A line of text in the middle of an area's height, in the colour that the context has or, when it
// is disabled, in that of disabled texts. The format is DrawText's.
void DrawLabel(HDC dc, const char* text, RECT area, UINT format, State state);

// The font that everything has which isn't given another one, and the same in bold.
HFONT GetFont();
HFONT GetBoldFont();

}  // namespace platform::look
