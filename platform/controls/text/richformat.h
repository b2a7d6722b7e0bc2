// The formats of a rich text: what is set for characters and paragraphs, and the numbers by which
// a text knows them.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "edittext.h"
#include "richedit.h"

namespace platform {

// What isn't set, by its CFM_ bit in the mask, is as the control's default says, and 0 here.
struct CharacterFormat {
    DWORD mask = 0;
    DWORD effects = 0;
    LONG height = 0, offset = 0;  // in twips
    COLORREF color = 0;
    BYTE charSet = 0, pitchAndFamily = 0;
    std::string face;

    // A character that no code page has: its UTF-16 unit, kept for whoever reads the text next. A
    // question mark stands for it.
    char16_t unit = 0;

    auto operator<=>(const CharacterFormat&) const = default;

    // Takes over what is set in another one.
    void Add(const CharacterFormat& other);
    // What is the same in both, as bits of the mask.
    DWORD Compare(const CharacterFormat& other) const;
    static CharacterFormat From(const CHARFORMAT& format);
    void CopyTo(CHARFORMAT& format) const;
};

struct ParagraphFormat {
    bool hasBullet = false;
    WORD alignment = PFA_LEFT;
    LONG startIndent = 0, rightIndent = 0;
    LONG offset = 0;  // of the lines behind the first
    std::vector<LONG> tabs;

    auto operator<=>(const ParagraphFormat&) const = default;

    void Add(const PARAFORMAT& format);
    void CopyTo(PARAFORMAT& format) const;
};

template <class Format>
class FormatTable {
public:
    // Number 0 is given; usually that is the format with nothing set.
    explicit FormatTable(const Format& first = {}) { GetNumber(first); }

    int GetNumber(const Format& format) {
        const auto [place, isNew] = fNumbers.try_emplace(format, GetCount());
        if (isNew)
            fFormats.push_back(&place->first);
        return place->second;
    }
    const Format& operator[](int number) const { return *fFormats[number]; }
    int GetCount() const { return static_cast<int>(fFormats.size()); }

private:
    std::map<Format, int> fNumbers;
    std::vector<const Format*> fFormats;
};

struct RichFormats {
    FormatTable<CharacterFormat> characters;
    FormatTable<ParagraphFormat> paragraphs;
};

}  // namespace platform
