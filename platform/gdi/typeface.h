// The fonts of the machine, and the choice among them.
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "wingdi.h"

using FT_Face = struct FT_FaceRec_*;

namespace platform {

// One font of the machine. It is opened when it is first chosen, and stays.
struct Typeface {
    FT_Face face = nullptr;  // null only on a machine without fonts, where no text shows
    std::string family;      // in the ANSI code page
    bool bold = false;
    bool italic = false;
    bool fixedPitch = false;
    BYTE style = FF_DONTCARE;
    bool fitted = false;  // its outlines carry instructions that fit them to pixels

    // In units of its design, counted upwards from the base line.
    int unitsPerEm = 2;
    int ascent = 2;
    int descent = 0;  // positive
    int lineGap = 0;
    int averageWidth = 1;
    int maximumWidth = 0;
    int underline = 0;  // the upper edge
    int underlineThickness = 0;
    int strikeOut = 0;
    int strikeOutThickness = 0;
};

// What a description leads to, and what has to be made since the typeface lacks it.
struct FontMatch {
    const Typeface* typeface = nullptr;
    bool embolden = false;
    bool slant = false;
};

// Names that programs are used to lead to the fonts that the library is installed with, so that
// text has the same widths on every machine; other names lead to the installed font of that name;
// and unknown ones, by character set, pitch and family, to the former again.
FontMatch MatchFont(const LOGFONT& description);

// The installed families whose names fit a description, in their order.
struct FontFamily {
    std::string name;
    bool isFixedPitch = false;
};
std::vector<FontFamily> ListFontFamilies();

// The typeface that has a character when another one lacks it; that one itself when none does. The
// caller holds the mutex of the faces.
const Typeface& FindTypefaceFor(const Typeface& wanted, char32_t character);

// Held while a typeface's face is used: it has one size and one glyph at a time.
std::mutex& GetFaceMutex();

}  // namespace platform
