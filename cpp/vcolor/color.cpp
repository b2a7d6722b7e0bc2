#include "vcolor/systemcolor.h"
#include "winuser.h"

static constexpr unsigned long kWhite = 0xFFFFFF;

// As 0xBBGGRR, from Red to DarkCyan.
static constexpr unsigned long kNamedColors[] = {
    0x0000FF, 0x00FF00, 0xFF0000, 0x000080, 0x008000, 0x800000, 0x000000, 0xFFFFFF,
    0x808080, 0xC0C0C0, 0xFF00FF, 0x800080, 0x00FFFF, 0x008080, 0xFFFF00, 0x808000,
};

// From MenuBackground to ButtonText.
static constexpr int kSystemColors[] = {
    COLOR_MENU,          COLOR_MENUTEXT,        COLOR_WINDOW,         COLOR_WINDOWTEXT,
    COLOR_WINDOWFRAME,   COLOR_BTNHIGHLIGHT,    COLOR_BTNFACE,        COLOR_BTNSHADOW,
    COLOR_WINDOW,        COLOR_BTNFACE,         COLOR_BACKGROUND,     COLOR_SCROLLBAR,
    COLOR_GRAYTEXT,      COLOR_ACTIVEBORDER,    COLOR_INACTIVEBORDER, COLOR_APPWORKSPACE,
    COLOR_ACTIVECAPTION, COLOR_INACTIVECAPTION, COLOR_CAPTIONTEXT,    COLOR_INACTIVECAPTIONTEXT,
    COLOR_HIGHLIGHT,     COLOR_HIGHLIGHTTEXT,   COLOR_INFOTEXT,       COLOR_INFOBK,
    COLOR_3DDKSHADOW,    COLOR_3DLIGHT,         COLOR_BTNTEXT,
};

int VGetSystemColorIndex(VColorValue value) {
    if (value >= VColorValue::QuietHighlight)
        return COLOR_QUIETHIGHLIGHT + static_cast<int>(value) -
               static_cast<int>(VColorValue::QuietHighlight);
    return value >= VColorValue::MenuBackground
               ? kSystemColors[static_cast<int>(value) -
                               static_cast<int>(VColorValue::MenuBackground)]
               : -1;
}

unsigned long VColor::GetRGB() const {
    if (fValue == VColorValue::Explicit)
        return fRGB;
    if (const int index = VGetSystemColorIndex(fValue); index >= 0)
        return ::GetSysColor(index);
    if (fValue >= VColorValue::Red)
        return kNamedColors[static_cast<int>(fValue) - static_cast<int>(VColorValue::Red)];
    return kWhite;
}

bool VColor::SetRGB(unsigned long rgb) {
    fValue = VColorValue::Explicit;
    fRGB = static_cast<unsigned int>(rgb);
    return true;
}

bool VColor::SetColorValue(VColorValue value) {
    const bool isListed =
        value == VColorValue::Inherited ||
        (value >= VColorValue::Red && value <= VColorValue::ButtonText) ||
        (value >= VColorValue::QuietHighlight && value <= VColorValue::FieldFrame);
    fValue = isListed ? value : VColorValue::None;
    return true;
}
