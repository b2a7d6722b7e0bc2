#include "richformat.h"
#include "kernel/text.h"

#include <algorithm>
#include <cstring>

namespace platform {
namespace {

constexpr DWORD kEffects = CFE_BOLD | CFE_ITALIC | CFE_UNDERLINE | CFE_STRIKEOUT | CFE_PROTECTED;

// Wider indents than any paper, and tabulators out of order, would only harm.
constexpr LONG kWidest = 22 * 1440;

}  // namespace

void CharacterFormat::Add(const CharacterFormat& other) {
    const DWORD set = other.mask;
    const DWORD changed = set & (kEffects | CFM_COLOR);
    effects = (effects & ~changed) | other.effects;
    if (set & CFM_SIZE)
        height = other.height;
    if (set & CFM_OFFSET)
        offset = other.offset;
    if (set & CFM_COLOR)
        color = other.color;
    if (set & CFM_CHARSET)
        charSet = other.charSet;
    if (set & CFM_FACE) {
        face = other.face;
        pitchAndFamily = other.pitchAndFamily;
    }
    mask |= set;
}

DWORD CharacterFormat::Compare(const CharacterFormat& other) const {
    DWORD different = effects ^ other.effects;
    different |= height == other.height ? 0 : CFM_SIZE;
    different |= offset == other.offset ? 0 : CFM_OFFSET;
    different |= color == other.color ? 0 : CFM_COLOR;
    different |= charSet == other.charSet ? 0 : CFM_CHARSET;
    different |= face == other.face ? 0 : CFM_FACE;
    return ~different;
}

CharacterFormat CharacterFormat::From(const CHARFORMAT& format) {
    CharacterFormat result;
    DWORD set =
        format.dwMask & (kEffects | CFM_SIZE | CFM_OFFSET | CFM_COLOR | CFM_CHARSET | CFM_FACE);
    // There are no such heights and fonts.
    if (format.yHeight <= 0)
        set &= ~CFM_SIZE;
    if (!format.szFaceName[0])
        set &= ~CFM_FACE;
    result.mask = set;
    result.effects = format.dwEffects & set & (kEffects | CFE_AUTOCOLOR);
    if (set & CFM_SIZE)
        result.height = std::clamp<LONG>(format.yHeight, 20, 1638 * 20);
    if (set & CFM_OFFSET)
        result.offset = std::clamp(format.yOffset, -kWidest, kWidest);
    if (set & CFM_COLOR && !(format.dwEffects & CFE_AUTOCOLOR))
        result.color = format.crTextColor & 0xFFFFFF;
    if (set & CFM_CHARSET)
        result.charSet = format.bCharSet;
    if (set & CFM_FACE) {
        result.face.assign(format.szFaceName, strnlen(format.szFaceName, LF_FACESIZE - 1));
        result.pitchAndFamily = format.bPitchAndFamily;
    }
    return result;
}

void CharacterFormat::CopyTo(CHARFORMAT& format) const {
    format.dwMask = mask;
    format.dwEffects = effects;
    format.yHeight = height;
    format.yOffset = offset;
    format.crTextColor = color;
    format.bCharSet = charSet;
    format.bPitchAndFamily = pitchAndFamily;
    CopyWhatFits(face, format.szFaceName, LF_FACESIZE);
}

void ParagraphFormat::Add(const PARAFORMAT& format) {
    const DWORD set = format.dwMask;
    if (set & PFM_NUMBERING)
        hasBullet = format.wNumbering & PFN_BULLET;
    if (set & PFM_STARTINDENT)
        startIndent = std::clamp<LONG>(format.dxStartIndent, 0, kWidest);
    if (set & PFM_RIGHTINDENT)
        rightIndent = std::clamp<LONG>(format.dxRightIndent, 0, kWidest);
    if (set & PFM_OFFSET)
        offset = std::clamp(format.dxOffset, -kWidest, kWidest);
    if (set & PFM_ALIGNMENT)
        alignment = format.wAlignment == PFA_RIGHT || format.wAlignment == PFA_CENTER
                        ? format.wAlignment
                        : PFA_LEFT;
    if (set & PFM_TABSTOPS) {
        const int count = std::clamp<int>(format.cTabCount, 0, std::size(format.rgxTabs));
        tabs.assign(format.rgxTabs, format.rgxTabs + count);
    }
}

void ParagraphFormat::CopyTo(PARAFORMAT& format) const {
    format.dwMask = PFM_NUMBERING | PFM_STARTINDENT | PFM_RIGHTINDENT | PFM_OFFSET | PFM_ALIGNMENT |
                    PFM_TABSTOPS;
    format.wNumbering = hasBullet ? PFN_BULLET : 0;
    format.wReserved = 0;
    format.dxStartIndent = startIndent;
    format.dxRightIndent = rightIndent;
    format.dxOffset = offset;
    format.wAlignment = alignment;
    format.cTabCount = static_cast<SHORT>(std::min(tabs.size(), std::size(format.rgxTabs)));
    std::copy_n(tabs.begin(), format.cTabCount, format.rgxTabs);
}

}  // namespace platform
