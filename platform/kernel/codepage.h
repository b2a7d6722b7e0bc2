#pragma once

#include <cstddef>
#include <cstdint>

#include "windef.h"

namespace platform {

// A code page: what its characters are in UTF-16, and back. A character has a code: its byte, or
// lead byte * 256 + trail byte. Vietnamese letters with two accents are a letter and an accent
// there, with a code of the same kind. In UTF-8, which all ANSI text is in unless a test wants
// another page, a character has up to four bytes, and its code is its UTF-16 unit.
class CodePage {
public:
    // The code and UTF-16 unit that stand for what the other side cannot express.
    static constexpr char kUnknown = '?';

    // The page of all ANSI text.
    static const CodePage& Ansi();

    // Null for a code page that isn't known.
    static const CodePage* Find(UINT number);

    UINT GetNumber() const { return fNumber; }
    bool IsUtf8() const { return fNumber == kUtf8; }
    bool IsJapanese() const { return fNumber == 932; }
    // Of a character, and of one UTF-16 unit.
    size_t GetLongest() const { return IsUtf8() ? 4 : IsJapanese() ? 2 : 1; }
    size_t GetMostBytes() const { return IsUtf8() ? 3 : IsJapanese() || fHasAccents ? 2 : 1; }
    bool IsLead(uint8_t byte) const { return fIsLead[byte]; }

    // The code of the next character, which is stepped over. A lead byte at the end of the text, or
    // before its terminator, is a character by itself.
    uint16_t Next(const char*& text, const char* end) const {
        if (IsUtf8())
            return static_cast<signed char>(*text) >= 0 ? *text++ : NextOfUtf8(text, end);
        uint16_t code = static_cast<uint8_t>(*text++);
        if ((fIsLead[code] || fHasAccents) && text < end && *text) {
            const uint16_t both = code << 8 | static_cast<uint8_t>(*text);
            if (fIsLead[code] || fWide[both]) {
                code = both;
                ++text;
            }
        }
        return code;
    }

    // Both return the end of what they wrote: one unit for each character, two for those of four
    // bytes, and for each unit a character. The flag, when there is one, is set when a character
    // was unknown.
    char16_t* ToWide(const char* text, size_t length, char16_t* out, bool* failed = nullptr) const;
    char* ToAnsi(const char16_t* text, size_t length, char* out, uint16_t unknown = kUnknown,
                 bool* failed = nullptr) const;

private:
    static constexpr UINT kUtf8 = 65001;

    constexpr CodePage() = default;
    static uint16_t NextOfUtf8(const char*& text, const char* end);
    void Load(UINT number);
    void ReadTables(const char* name);
    void ReadAccents(const char* name);

    UINT fNumber = 0;
    bool fHasAccents = false;
    bool fIsLead[0x100] = {};
    char16_t fWide[0x10000] = {};  // by code; 0 for none
    uint16_t fCode[0x10000] = {};  // by UTF-16 unit; 0 for none
};

}  // namespace platform
