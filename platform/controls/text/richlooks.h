// What the formats of a rich text look like on the screen.
#pragma once

#include <deque>
#include <optional>

#include "richformat.h"
#include "textlayout.h"

namespace platform {

class RichLooks {
public:
    RichLooks() : fStandard(Describe(nullptr)) {}

    // Everything that a font tells of characters; null stands for the font that everything has.
    static CharacterFormat Describe(HFONT font);

    // What holds where a format says nothing. All looks change with it.
    const CharacterFormat& GetStandard() const { return fStandard; }
    void SetStandard(const CharacterFormat& standard);

    const RichFormats& GetFormats() const { return fFormats; }
    RichFormats& GetFormats() { return fFormats; }
    void SetFormats(RichFormats formats);  // in place of all others

    // A format with all that it leaves to the standard.
    CharacterFormat GetWhole(int number) const;

    // The end is left to the caller.
    CharacterLook GetCharacterLook(int number) const;
    const ParagraphLook& GetParagraphLook(int number) const;

private:
    struct Look {
        explicit Look(const CharacterFormat& format);
        ~Look() { DeleteObject(font); }
        Look(const Look&) = delete;
        Look& operator=(const Look&) = delete;

        HFONT font;
        std::shared_ptr<const FontSizes> sizes;
        COLORREF color;
        int raise;
    };

    RichFormats fFormats;
    CharacterFormat fStandard;
    // By the numbers of their formats, made when they are first seen.
    mutable std::deque<std::optional<Look>> fLooks;
    mutable std::deque<std::optional<ParagraphLook>> fParagraphLooks;
};

}  // namespace platform
