#include "richlooks.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "kernel/text.h"
#include "user/painting/look.h"

namespace platform {
namespace {

constexpr int kTwipsInInch = 1440;

int GetPixelsInInch() {
    static const int pixels = [] {
        const HDC dc = GetDC(nullptr);
        const int found = GetDeviceCaps(dc, LOGPIXELSY);
        ReleaseDC(nullptr, dc);
        return found;
    }();
    return pixels;
}

int ToPixels(LONG twips) {
    return static_cast<int>(std::lround(1.0 * twips * GetPixelsInInch() / kTwipsInInch));
}

// A size in whole points, if one of them has so many pixels.
LONG ToTwips(int pixels) {
    constexpr int kPoint = 20;
    const double twips = 1.0 * pixels * kTwipsInInch / GetPixelsInInch();
    const LONG whole = std::lround(twips / kPoint) * kPoint;
    return ToPixels(whole) == pixels ? whole : static_cast<LONG>(std::lround(twips));
}

// The height of whole lines is more than that of the characters.
int GetCharacterHeight(HFONT font) {
    const HDC dc = GetDC(nullptr);
    const HGDIOBJ before = SelectObject(dc, font);
    TEXTMETRIC metrics{};
    GetTextMetrics(dc, &metrics);
    SelectObject(dc, before);
    ReleaseDC(nullptr, dc);
    return metrics.tmHeight - metrics.tmInternalLeading;
}

}  // namespace

CharacterFormat RichLooks::Describe(HFONT font) {
    if (!font)
        font = look::GetFont();
    LOGFONT description{};
    GetObject(font, sizeof description, &description);
    const int pixels = description.lfHeight < 0 ? -description.lfHeight : GetCharacterHeight(font);
    CharacterFormat format;
    format.mask = CFM_BOLD | CFM_ITALIC | CFM_UNDERLINE | CFM_STRIKEOUT | CFM_PROTECTED | CFM_SIZE |
                  CFM_OFFSET | CFM_COLOR | CFM_FACE | CFM_CHARSET;
    format.effects = CFE_AUTOCOLOR | (description.lfWeight >= FW_BOLD ? CFE_BOLD : 0) |
                     (description.lfItalic ? CFE_ITALIC : 0) |
                     (description.lfUnderline ? CFE_UNDERLINE : 0) |
                     (description.lfStrikeOut ? CFE_STRIKEOUT : 0);
    format.height = ToTwips(pixels);
    format.charSet = description.lfCharSet;
    format.pitchAndFamily = description.lfPitchAndFamily;
    format.face = description.lfFaceName;
    return format;
}

void RichLooks::SetStandard(const CharacterFormat& standard) {
    fStandard = standard;
    fLooks.clear();
}

void RichLooks::SetFormats(RichFormats formats) {
    fFormats = std::move(formats);
    fLooks.clear();
    fParagraphLooks.clear();
}

CharacterFormat RichLooks::GetWhole(int number) const {
    CharacterFormat format = fStandard;
    format.Add(fFormats.characters[number]);
    return format;
}

RichLooks::Look::Look(const CharacterFormat& format) {
    LOGFONT description{};
    description.lfHeight = -std::max(ToPixels(format.height), 1);
    description.lfWeight = format.effects & CFE_BOLD ? FW_BOLD : FW_NORMAL;
    description.lfItalic = (format.effects & CFE_ITALIC) != 0;
    description.lfUnderline = (format.effects & CFE_UNDERLINE) != 0;
    description.lfStrikeOut = (format.effects & CFE_STRIKEOUT) != 0;
    description.lfCharSet = format.charSet;
    description.lfPitchAndFamily = format.pitchAndFamily;
    CopyWhatFits(format.face, description.lfFaceName, LF_FACESIZE);
    font = CreateFontIndirect(&description);
    sizes = FontSizes::Of(font);
    color = format.effects & CFE_AUTOCOLOR ? kFieldColor : format.color;
    raise = ToPixels(format.offset);
}

CharacterLook RichLooks::GetCharacterLook(int number) const {
    if (number >= static_cast<int>(fLooks.size()))
        fLooks.resize(fFormats.characters.GetCount());
    std::optional<Look>& look = fLooks[number];
    if (!look)
        look.emplace(GetWhole(number));
    return {look->sizes.get(), look->font, look->color, look->raise, 0};
}

const ParagraphLook& RichLooks::GetParagraphLook(int number) const {
    constexpr int kBulletRoom = 240;  // in twips, when the paragraph leaves none
    if (number >= static_cast<int>(fParagraphLooks.size()))
        fParagraphLooks.resize(fFormats.paragraphs.GetCount());
    std::optional<ParagraphLook>& look = fParagraphLooks[number];
    if (look)
        return *look;
    const ParagraphFormat& format = fFormats.paragraphs[number];
    look.emplace();
    look->alignment = format.alignment == PFA_RIGHT    ? Alignment::Right
                      : format.alignment == PFA_CENTER ? Alignment::Center
                                                       : Alignment::Left;
    LONG start = format.startIndent, others = format.startIndent + format.offset;
    if (format.hasBullet) {
        look->bullet = ToPixels(start);
        start = others = start + std::max<LONG>(format.offset, kBulletRoom);
    }
    look->firstIndent = ToPixels(start);
    look->indent = ToPixels(std::max<LONG>(others, 0));
    look->rightIndent = ToPixels(format.rightIndent);
    for (LONG tab : format.tabs)
        look->tabs.push_back(ToPixels(tab));
    std::ranges::sort(look->tabs);
    look->tabDistance = GetPixelsInInch() / 2;
    return *look;
}

}  // namespace platform
