#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace rc {

// Resource text is UTF-8, resources are UTF-16 or have the bytes of code page 1252. Nothing when
// the text is invalid or cannot be expressed.
std::optional<std::u16string> WideFromUtf8(std::string_view text);
std::optional<std::string> AnsiFromWide(std::u16string_view text);

}  // namespace rc
