// What places for objects in documents and forms are drawn and measured with.
#pragma once

#include "windef.h"

// Converts from hundredths of a millimetre to the device's pixels or back, by the screen for a null
// context. The y axis points up in the former, so all heights change their sign.
void VOleConvertRectHimetric(RECT* rect, HDC dc, bool toPixels);

void VOleDrawRectOutline(const RECT* rect, HDC dc, bool isDashed);

// The squares at corners and edges of what is selected, and the lines over what is open elsewhere.
void VOleDrawHandles(const RECT& rect, HDC dc);
void VOleDrawHatching(const RECT& rect, HDC dc);

// The buttons, and the Shift and Control keys, in the flags of a mouse message.
constexpr unsigned int VOleMaskKeyState(unsigned int flags) {
    return flags & 0x1F;
}

// Frees a block with a picture, as dialogs about objects give one; null is none.
void VOleFreePicture(HGLOBAL picture);

// A new block with the same bytes; null for null and without memory.
HGLOBAL VOleDuplicateGlobal(HGLOBAL source);
