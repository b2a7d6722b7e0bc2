// Text crosses the edge of the layer here: callers speak the ANSI code page and UTF-16, the screen,
// the file system and the database UTF-8. What the target cannot express becomes its default
// character.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// Whether the text is the same in every one of these.
bool IsAscii(std::string_view text);

std::string Utf8FromAnsi(std::string_view text);
std::string AnsiFromUtf8(std::string_view text);
std::u16string WideFromAnsi(std::string_view text);
std::string AnsiFromWide(std::u16string_view text);
std::u16string WideFromUtf8(std::string_view text);
std::string Utf8FromWide(std::u16string_view text);

// ANSI text in lower case, for names that are compared without regard to it.
std::u16string Folded(std::string_view text);

// The same text in upper case, unit by unit.
std::u16string UpperCase(std::u16string_view text);

// Copies an answer with its terminator into a caller's buffer and returns its length. When it
// doesn't fit, nothing is written and the result is the size that it needs.
inline uint32_t CopyToCaller(std::string_view text, char* buffer, uint32_t size) {
    if (text.size() >= size)
        return static_cast<uint32_t>(text.size() + 1);
    buffer[text.copy(buffer, size)] = '\0';
    return static_cast<uint32_t>(text.size());
}

}  // namespace platform
