#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace rc {

constexpr unsigned kUtf8 = 65001;

// Resource text is UTF-8, resources are UTF-16 or have the bytes of a code page. Nothing when the
// text is invalid or cannot be expressed.
std::optional<std::u16string> WideFromUtf8(std::string_view text);
std::optional<std::string> AnsiFromWide(std::u16string_view text, unsigned codePage);
std::optional<std::string> Utf8FromAnsi(std::string_view text, unsigned codePage);

// Of a text that begins with a mark of its byte order.
std::optional<std::string> Utf8FromUtf16(std::string_view text);

// What a line such as "#pragma code_page(1252)" says; UTF-8 for DEFAULT.
std::optional<unsigned> ReadCodePage(std::string_view line);

}  // namespace rc
