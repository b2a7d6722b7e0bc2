// The sizes of a font's characters, which texts need far too often to ask the font each time.
#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <unordered_map>

#include "winuser.h"

namespace platform {

class FontSizes {
public:
    // Null stands for the font that everything has.
    static std::shared_ptr<const FontSizes> Of(HFONT font);

    explicit FontSizes(const LOGFONT& font);

    // Of a character of one or two bytes. A text is as wide as all of its characters.
    int GetWidth(std::string_view character) const {
        const int width =
            character.size() == 1 ? fWidths[static_cast<BYTE>(character[0])] : kUnknown;
        return width == kUnknown ? Measure(character) : width;
    }
    int GetAscent() const { return fAscent; }
    int GetDescent() const { return fDescent; }
    int GetHeight() const { return fAscent + fDescent; }
    int GetAverageWidth() const { return fAverageWidth; }

private:
    static constexpr int kUnknown = -1;

    int Measure(std::string_view character) const;

    LOGFONT fFont;
    int fAscent, fDescent, fAverageWidth;
    // Of those that were asked for: the others may be many fonts' worth of work.
    mutable std::array<int, 256> fWidths;
    mutable std::unordered_map<uint32_t, int> fLongWidths;  // of characters with several bytes
};

}  // namespace platform
