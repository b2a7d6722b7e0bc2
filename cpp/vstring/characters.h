// ANSI text character by character: a character has one byte, or a lead byte and its trail byte.
#pragma once

#include <cstring>

#include "vstring.h"
#include "winnls.h"

// Callers with 32-bit numbers mean the end of the text with all ones, too.
constexpr bool IsToEnd(unsigned long length) {
    return length >= 0xFFFFFFFF;
}

inline unsigned long SizeOfCharacter(const char* character) {
    return VString::OSIsMultiByte() && ::IsDBCSLeadByte(character[0]) && character[1] ? 2 : 1;
}

// The code of a character, after which the pointer stands at the next one.
inline char16_t NextCode(const char*& text) {
    const bool isDouble = SizeOfCharacter(text) == 2;
    const char16_t code = static_cast<BYTE>(*text++);
    return isDouble ? code << 8 | static_cast<BYTE>(*text++) : code;
}

// The bytes of the character that a code stands for; none for 0.
struct CharacterText {
    explicit CharacterText(char16_t code) {
        // A char above 127 comes with its sign extended. 0xFF is a lead byte on no code page.
        const bool isDouble = code > 0xFF && code < 0xFF80;
        data[0] = static_cast<char>(isDouble ? code >> 8 : code);
        data[1] = static_cast<char>(isDouble ? code : 0);
        size = std::strlen(data);
    }

    char data[3] = {};
    unsigned long size;
};

unsigned long CountCharacters(const char* text, unsigned long size);

// Where the character at an index begins; the size of the text when there is none.
unsigned long OffsetOfCharacter(const char* text, unsigned long size, unsigned long index);

// The size of at most so many characters of a text that may, but need not, end in a NUL.
unsigned long MeasureCharacters(const char* text, unsigned long count);

// Both at most for so many characters: negative, 0 or positive.
int CompareAnsi(const char* a, const char* b, bool caseSensitive, unsigned long maxLength);

// The index of the first character, from a certain one on, where the pattern occurs.
unsigned long FindAnsi(const char* text, unsigned long size, const char* pattern,
                       unsigned long patternSize, unsigned long start, bool caseSensitive);
