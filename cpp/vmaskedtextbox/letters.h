// A text whose characters are read and changed one by one. VString gives them in 16 bits, which
// some don't have.
#pragma once

#include <algorithm>
#include <string>

#include "vstring.h"

class Letters {
public:
    Letters(const VString& text) {
        for (const char16_t* unit = text.GetUnicodeText(); *unit; ++unit) {
            const bool isPair = unit[0] >> 10 == 0xD800 >> 10 && unit[1] >> 10 == 0xDC00 >> 10;
            fText += isPair ? 0x10000 + ((unit[0] & 0x3FF) << 10 | (unit[1] & 0x3FF)) : *unit;
            unit += isPair;
        }
    }
    Letters(const char* text) : Letters(VString(text)) {}

    operator VString() const {
        std::u16string units;
        for (const char32_t letter : fText) {
            if (letter > 0xFFFF)
                units += static_cast<char16_t>(0xD7C0 + (letter >> 10));
            units += static_cast<char16_t>(letter > 0xFFFF ? 0xDC00 | (letter & 0x3FF) : letter);
        }
        return VString(units.c_str());
    }

    bool GetEmpty() const { return fText.empty(); }
    unsigned long GetLength() const { return fText.size(); }
    // 0 beyond the end.
    char32_t operator[](unsigned long index) const {
        return index < fText.size() ? fText[index] : 0;
    }
    Letters Left(unsigned long count) const { return Letters(fText.substr(0, count)); }
    Letters Substring(unsigned long start) const {
        return Letters(fText.substr(std::min(start, GetLength())));
    }

    void SetCharacter(unsigned long index, char32_t letter) {
        if (index < fText.size())
            fText[index] = letter;
    }
    Letters& operator+=(char32_t letter) {
        fText += letter;
        return *this;
    }
    Letters& operator+=(const Letters& other) {
        fText += other.fText;
        return *this;
    }

    bool operator==(const Letters&) const = default;
    bool operator==(const VString& text) const { return *this == Letters(text); }

private:
    explicit Letters(std::u32string text) : fText(std::move(text)) {}

    std::u32string fText;
};
