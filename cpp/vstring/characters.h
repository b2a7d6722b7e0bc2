// ANSI text character by character: in UTF-8 a character has up to four bytes; on a double-byte
// code page it has one, or a lead byte and its trail byte.
#pragma once

#include <cstring>

#include "vstring.h"
#include "winnls.h"

// Callers with 32-bit numbers mean the end of the text with all ones, too.
constexpr bool IsToEnd(unsigned long length) {
    return length >= 0xFFFFFFFF;
}

extern bool isAnsiUtf8;  // set before the first string

inline bool ContinuesCharacter(char byte) {
    return (byte & 0xC0) == 0x80;
}

// Bytes that are no UTF-8 are characters by themselves. Looks at no byte behind the character,
// since there may be none.
inline unsigned long SizeOfCharacter(const char* character) {
    const auto first = static_cast<unsigned char>(character[0]);
    if (first < 0x80)
        return 1;
    if (isAnsiUtf8) {
        const unsigned long size = first < 0xC2 || first > 0xF4 ? 1
                                   : first < 0xE0               ? 2
                                   : first < 0xF0               ? 3
                                                                : 4;
        for (unsigned long i = 1; i < size; ++i)
            if (!ContinuesCharacter(character[i]))
                return 1;
        return size;
    }
    return VString::OSIsMultiByte() && ::IsDBCSLeadByte(character[0]) && character[1] ? 2 : 1;
}

// The code of a character, after which the pointer stands at the next one.
char16_t NextLongCode(const char*& text);
inline char16_t NextCode(const char*& text) {
    return static_cast<signed char>(*text) >= 0 ? *text++ : NextLongCode(text);
}

// The bytes of the character that a code stands for; none for 0.
struct CharacterText {
    explicit CharacterText(char16_t code) {
        if (isAnsiUtf8) {
            size = code ? ::WideCharToMultiByte(CP_ACP, 0, &code, 1, data, 3, nullptr, nullptr) : 0;
            return;
        }
        // A char above 127 comes with its sign extended. 0xFF is a lead byte on no code page.
        const bool isDouble = code > 0xFF && code < 0xFF80;
        data[0] = static_cast<char>(isDouble ? code >> 8 : code);
        data[1] = static_cast<char>(isDouble ? code : 0);
        size = std::strlen(data);
    }

    char data[4] = {};
    unsigned long size;
};

// How much of a text has room, in whole characters.
unsigned long MeasureWholeCharacters(const char* text, unsigned long size, unsigned long room);

// Whether a text that the system copied into a buffer may lack characters that didn't fit.
constexpr bool MayBeCut(unsigned long size, unsigned long room) {
    constexpr unsigned long kLongest = 4;
    return size + kLongest >= room;
}

unsigned long CountCharacters(const char* text, unsigned long size);

// Both numbers of a text that ends in a NUL. Most are short and have just been written: these are
// read only once, and as they were written, byte by byte.
struct TextMeasures {
    explicit TextMeasures(const char* text);

    unsigned long size = 0;
    unsigned long characters = 0;
};

// Where the character at an index begins; the size of the text when there is none.
unsigned long OffsetOfCharacter(const char* text, unsigned long size, unsigned long index);

// The size of at most so many characters of a text that may, but need not, end in a NUL.
unsigned long MeasureCharacters(const char* text, unsigned long count);

// Both at most for so many characters: negative, 0 or positive.
int CompareAnsi(const char* a, const char* b, bool caseSensitive, unsigned long maxLength);

// The index of the first character, from a certain one on, where the pattern occurs.
unsigned long FindAnsi(const char* text, unsigned long size, const char* pattern,
                       unsigned long patternSize, unsigned long start, bool caseSensitive);
