// A text whose characters are read and changed one by one. VString gives them in 16 bits, which
// some don't have.
#pragma once

#include <string>

#include "vstring.h"

using Letters = std::u32string;

inline Letters ToLetters(const VString& text) {
    Letters letters;
    for (const char16_t* unit = text.GetUnicodeText(); *unit; ++unit) {
        const bool isPair = unit[0] >> 10 == 0xD800 >> 10 && unit[1] >> 10 == 0xDC00 >> 10;
        letters += isPair ? 0x10000 + ((unit[0] & 0x3FF) << 10 | (unit[1] & 0x3FF)) : *unit;
        unit += isPair;
    }
    return letters;
}

inline VString ToText(const Letters& letters) {
    std::u16string units;
    for (const char32_t letter : letters) {
        if (letter > 0xFFFF)
            units += static_cast<char16_t>(0xD7C0 + (letter >> 10));
        units += static_cast<char16_t>(letter > 0xFFFF ? 0xDC00 | (letter & 0x3FF) : letter);
    }
    return VString(units.c_str());
}

// These know the letters of ASCII alone, whatever the locale.
constexpr bool IsDigit(char32_t c) {
    return c >= '0' && c <= '9';
}
constexpr bool IsSmall(char32_t c) {
    return c >= 'a' && c <= 'z';
}
constexpr bool IsCapital(char32_t c) {
    return c >= 'A' && c <= 'Z';
}
constexpr bool IsLetter(char32_t c) {
    return IsSmall(c) || IsCapital(c);
}
constexpr bool IsInWord(char32_t c) {  // of any language
    return IsLetter(c) || c > 0xA0;
}
constexpr char32_t ToSmall(char32_t c) {
    return IsCapital(c) ? c - 'A' + 'a' : c;
}

// Appends a character of any size.
inline VString& operator+=(VString& text, char32_t letter) {
    text.Concat(ToText({letter}));
    return text;
}
