// Formats as values of the library, and as records of the control.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

#include "richedit.h"
#include "vrichtextbox.h"
#include "vstring/characters.h"

constexpr float kTwipsInInch = 1440;
constexpr int kTwipsInPoint = 20;

static LONG ToTwips(float inches) {
    return static_cast<LONG>(std::lround(inches * kTwipsInInch));
}

VCharacterFormat::VCharacterFormat(const VFont& font, bool autoColor, bool isProtected, long offset)
    : color(VColorValue::Black) {
    SetFont(font, autoColor, isProtected, offset);
}

bool VCharacterFormat::SetFont(const VFont& font, bool isAutoColor, bool protects, long raise) {
    autoColor = isAutoColor;
    bold = font.GetBold();
    italic = font.GetItalic();
    strikeOut = font.GetStrikeOut();
    underline = font.GetUnderline();
    isProtected = protects;
    height = font.GetPointSize() * kTwipsInPoint;
    offset = raise;
    characterSet = font.GetCharacterSet();
    pitch = font.GetPitch();
    family = font.GetFamily();
    faceName = font.GetFaceName();
    return true;
}

VFont VCharacterFormat::GetFont() const {
    VFont font("10.MS Sans Serif");
    font.SetFaceName(faceName);
    font.SetPitch(pitch);
    font.SetPointSize(static_cast<int>(height / kTwipsInPoint));
    font.SetBold(bold);
    font.SetItalic(italic);
    font.SetUnderline(underline);
    font.SetStrikeOut(strikeOut);
    return font;
}

VCharacterFormat VRichTextBox::GetCharacterFormat(VCharacterFormatType type) const {
    CHARFORMAT record{};
    record.cbSize = sizeof record;
    record.dwMask = kWholeFormat;
    record.bCharSet = DEFAULT_CHARSET;
    SendMessage(EM_GETCHARFORMAT,
                type == VCharacterFormatType::Selection ? SCF_SELECTION : SCF_DEFAULT, &record);
    VCharacterFormat format;
    format.autoColor = record.dwEffects & CFE_AUTOCOLOR;
    format.bold = record.dwEffects & CFE_BOLD;
    format.italic = record.dwEffects & CFE_ITALIC;
    format.strikeOut = record.dwEffects & CFE_STRIKEOUT;
    format.underline = record.dwEffects & CFE_UNDERLINE;
    format.isProtected = record.dwEffects & CFE_PROTECTED;
    format.height = record.yHeight;
    format.offset = record.yOffset;
    format.color.SetRGB(record.crTextColor);
    format.characterSet = record.bCharSet;
    format.pitch = record.bPitchAndFamily & VARIABLE_PITCH ? VARIABLE_PITCH
                                                           : record.bPitchAndFamily & FIXED_PITCH;
    format.family = record.bPitchAndFamily & 0xF0;
    format.faceName = record.szFaceName;
    return format;
}

bool VRichTextBox::SetCharacterFormat(const VCharacterFormat& format, VCharacterFormatType type,
                                      unsigned long mask) {
    CHARFORMAT record{};
    record.cbSize = sizeof record;
    record.dwMask = static_cast<DWORD>(mask);
    const bool isAutoColor = format.autoColor || format.color == VColorValue::None;
    const std::pair<bool, DWORD> effects[] = {
        {isAutoColor, CFE_AUTOCOLOR},      {format.bold, CFE_BOLD},
        {format.italic, CFE_ITALIC},       {format.strikeOut, CFE_STRIKEOUT},
        {format.underline, CFE_UNDERLINE}, {format.isProtected, CFE_PROTECTED}};
    for (auto& [isSet, effect] : effects)
        record.dwEffects |= isSet ? effect : 0;
    record.yHeight = static_cast<LONG>(format.height);
    record.yOffset = static_cast<LONG>(format.offset);
    record.crTextColor = static_cast<COLORREF>(format.color.GetRGB());
    record.bCharSet = static_cast<BYTE>(format.characterSet);
    record.bPitchAndFamily = static_cast<BYTE>(format.pitch | format.family);
    const char* const face = format.faceName.GetAnsiText();
    std::memcpy(record.szFaceName, face,
                MeasureWholeCharacters(face, format.faceName.GetAnsiSize(), LF_FACESIZE - 1));

    const WPARAM scope = type == VCharacterFormatType::Default     ? SCF_DEFAULT
                         : type == VCharacterFormatType::Selection ? SCF_SELECTION
                                                                   : SCF_SELECTION | SCF_WORD;
    return SendMessage(EM_SETCHARFORMAT, scope, &record);
}

VParagraphFormat VRichTextBox::GetParagraphFormat() const {
    PARAFORMAT record{};
    record.cbSize = sizeof record;
    record.wAlignment = PFA_LEFT;
    SendMessage(EM_GETPARAFORMAT, 0, &record);
    VParagraphFormat format;
    format.alignment = record.wAlignment == PFA_RIGHT    ? VParagraphAlignment::Right
                       : record.wAlignment == PFA_CENTER ? VParagraphAlignment::Center
                                                         : VParagraphAlignment::Left;
    format.startIndent = record.dxStartIndent / kTwipsInInch;
    format.offset = record.dxOffset / kTwipsInInch;
    format.rightIndent = record.dxRightIndent / kTwipsInInch;
    format.bullet = record.wNumbering & PFN_BULLET;
    format.tabStops.SetCount(record.cTabCount);
    for (int i = 0; i < record.cTabCount; i++)
        format.tabStops[i] = record.rgxTabs[i];
    return format;
}

bool VRichTextBox::SetParagraphFormat(const VParagraphFormat& format) {
    PARAFORMAT record{};
    record.cbSize = sizeof record;
    record.dwMask = PFM_STARTINDENT | PFM_RIGHTINDENT | PFM_OFFSET | PFM_ALIGNMENT | PFM_TABSTOPS |
                    PFM_NUMBERING;
    record.wNumbering = format.bullet ? PFN_BULLET : 0;
    record.wAlignment = format.alignment == VParagraphAlignment::Right    ? PFA_RIGHT
                        : format.alignment == VParagraphAlignment::Center ? PFA_CENTER
                                                                          : PFA_LEFT;
    record.dxStartIndent = ToTwips(format.startIndent);
    record.dxOffset = ToTwips(format.offset);
    record.dxRightIndent = ToTwips(format.rightIndent);
    record.cTabCount =
        static_cast<SHORT>(std::min<int>(format.tabStops.GetCount(), std::size(record.rgxTabs)));
    for (int i = 0; i < record.cTabCount; i++)
        record.rgxTabs[i] = static_cast<LONG>(format.tabStops[i]);
    return SendMessage(EM_SETPARAFORMAT, 0, &record);
}
