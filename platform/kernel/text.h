// Text crosses the edge of the layer here: callers speak the ANSI code page and UTF-16, the screen,
// the file system and the database UTF-8. What the target cannot express becomes its default
// character.
#pragma once

#include <clocale>
#include <cstdint>
#include <cwctype>
#include <string>
#include <string_view>
#include <utility>

#include "winnls.h"

namespace platform {

// Whether the text is the same in every one of these.
bool IsAscii(std::string_view text);

// What stands for bytes that aren't UTF-8 and for halves of surrogate pairs.
constexpr char32_t kReplacement = 0xFFFD;

// Both step over the next character, of UTF-8 or UTF-16. What begins none is replaced unit by unit.
char32_t NextCharacter(std::string_view& text);
char32_t NextCharacter(std::u16string_view& text);

// Writes UTF-8 and returns its end.
char* WriteCharacter(char* out, char32_t character);

// What is a letter, regardless of language.
locale_t GetLetters();

// Makes the letters of a text in UTF-8 capital or small, where that takes the same room.
void ChangeCase(char* text, size_t length, bool isCapital);

std::string Utf8FromAnsi(std::string_view text);
std::string AnsiFromUtf8(std::string_view text);
std::u16string WideFromAnsi(std::string_view text);
std::string AnsiFromWide(std::u16string_view text);
std::u16string WideFromUtf8(std::string_view text);
std::string Utf8FromWide(std::u16string_view text);

// ANSI text from a file or the registry. What isn't in UTF-8 was written earlier, in the page that
// programs in the person's language had then.
std::string AnsiFromStored(std::string_view text);

// Puts ANSI characters together whose bytes come one by one, each in a message of its own.
class CharacterBytes {
public:
    // The character when it is whole, and nothing before.
    std::string Add(char byte);
    void Clear() { fBytes.clear(); }

private:
    std::string fBytes;
    size_t fSize = 0;
};

// ANSI text whose letters have lost their case, for names that are compared without regard to it.
std::u16string Folded(std::string_view text);
// A letter without its case: that of all three sigmas is the same.
char32_t Folded(char32_t letter);

// The same text in upper or lower case, unit by unit, as files hold names that are looked up.
std::u16string UpperCase(std::u16string_view text);
std::u16string LowerCase(std::u16string_view text);

// As much of an ANSI text as has room, in whole characters.
std::string_view WhatFits(std::string_view text, size_t room);

// Copies that with its terminator into a caller's buffer and returns its length.
size_t CopyWhatFits(std::string_view text, char* buffer, size_t size);

// Copies an answer with its terminator into a caller's buffer and returns its length. When it
// doesn't fit, nothing is written and the result is the size that it needs.
inline uint32_t CopyToCaller(std::string_view text, char* buffer, uint32_t size) {
    if (text.size() >= size)
        return static_cast<uint32_t>(text.size() + 1);
    buffer[text.copy(buffer, size)] = '\0';
    return static_cast<uint32_t>(text.size());
}

}  // namespace platform
