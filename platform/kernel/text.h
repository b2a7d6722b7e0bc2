// Text crosses the edge of the layer here: callers speak the ANSI code page and UTF-16, the screen,
// the file system and the database UTF-8. What the target cannot express becomes its default
// character.
#pragma once

#include <string>
#include <string_view>

namespace platform {

std::string Utf8FromAnsi(std::string_view text);
std::string AnsiFromUtf8(std::string_view text);
std::u16string WideFromAnsi(std::string_view text);
std::string AnsiFromWide(std::u16string_view text);
std::u16string WideFromUtf8(std::string_view text);
std::string Utf8FromWide(std::u16string_view text);

}  // namespace platform
