// Colours.
#pragma once

#include "vobject.h"

#pragma GCC visibility push(default)

// The colours that have names, and two codes that aren't colours. Those from MenuBackground on are
// the system's, which the user chooses.
enum class VColorValue : int {
    Inherited = -2,  // a window takes its parent's colour
    Explicit = -1,   // given by red, green and blue
    None = 0,

    Red = 1,
    Green,
    Blue,
    DarkRed,
    DarkGreen,
    DarkBlue,
    Black,
    White,
    Gray,
    LightGray,
    Magenta,
    DarkMagenta,
    Yellow,
    DarkYellow,
    Cyan,
    DarkCyan,

    MenuBackground = 17,
    MenuText,
    Window,
    WindowText,
    WindowFrame,
    ButtonHighlight,
    ButtonFace,
    ButtonShadow,
    ControlBackground,  // the colour of Window
    DialogBackground,   // the colour of ButtonFace
    Desktop,
    ScrollBar,
    GrayText,
    ActiveBorder,
    InactiveBorder,
    Workspace,
    ActiveCaption,
    InactiveCaption,
    ActiveCaptionText,
    InactiveCaptionText,
    Highlight,
    HighlightText,
    InfoText,
    InfoBackground,
    ButtonDarkShadow,
    ButtonLight,
    ButtonText = 43,

    QuietHighlight = 64,  // selection without the focus
    SecondaryText,        // headings, notes
    FieldFrame,           // the lines around fields and headings
};

// A colour with a name, or one mixed of red, green and blue. A system colour is looked up whenever
// it is read, so what keeps one follows the user's choice.
class VColor : public VObject {
    VCLASS(VColor, VObject)
public:
    VColor(VColorValue value = VColorValue::None) { SetColorValue(value); }
    VColor(unsigned char red, unsigned char green, unsigned char blue) { SetRGB(red, green, blue); }

    bool Create(const VColor& other) {
        *this = other;
        return true;
    }
    bool Create(VColorValue value) { return SetColorValue(value); }
    bool Create(unsigned char red, unsigned char green, unsigned char blue) {
        return SetRGB(red, green, blue);
    }

    // Red in the lowest byte, then green and blue. What is no colour is white.
    unsigned long GetRGB() const;
    unsigned char GetRed() const { return static_cast<unsigned char>(GetRGB()); }
    unsigned char GetGreen() const { return static_cast<unsigned char>(GetRGB() >> 8); }
    unsigned char GetBlue() const { return static_cast<unsigned char>(GetRGB() >> 16); }

    // These make the colour an explicit one.
    bool SetRGB(unsigned long rgb);
    bool SetRGB(unsigned char red, unsigned char green, unsigned char blue) {
        return SetRGB(red | green << 8 | blue << 16);
    }
    bool SetRed(unsigned char red) { return SetRGB(red, GetGreen(), GetBlue()); }
    bool SetGreen(unsigned char green) { return SetRGB(GetRed(), green, GetBlue()); }
    bool SetBlue(unsigned char blue) { return SetRGB(GetRed(), GetGreen(), blue); }

    VColorValue GetColorValue() const { return fValue; }

    // Explicit, and whatever is not listed above, becomes None.
    bool SetColorValue(VColorValue value);

    // Whether both have the same name, or none and the same components.
    bool operator==(const VColor& other) const {
        return fValue == other.fValue && (fValue != VColorValue::Explicit || fRGB == other.fRGB);
    }

    // Called when the user has chosen other system colours.
    static void ResetSystemColors() {}

private:
    VColorValue fValue = VColorValue::None;
    unsigned int fRGB = 0;
};

#pragma GCC visibility pop
