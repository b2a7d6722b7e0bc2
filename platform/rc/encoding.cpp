#include "rc/encoding.h"

#include <algorithm>
#include <iconv.h>

namespace rc {

// Characters need as many units as before, or fewer.
template <class To, class From>
static std::optional<To> Convert(const char* to, const char* from, From text) {
    iconv_t converter = iconv_open(to, from);
    To result(text.size(), 0);
    auto* in = reinterpret_cast<char*>(const_cast<typename From::value_type*>(text.data()));
    auto* out = reinterpret_cast<char*>(result.data());
    size_t inSize = text.size() * sizeof text[0];
    size_t outSize = result.size() * sizeof result[0];
    bool converted = iconv(converter, &in, &inSize, &out, &outSize) != static_cast<size_t>(-1);
    iconv_close(converter);
    if (!converted)
        return std::nullopt;
    result.resize(result.size() - outSize / sizeof result[0]);
    return result;
}

std::optional<std::u16string> WideFromUtf8(std::string_view text) {
    return Convert<std::u16string>("UTF-16LE", "UTF-8", text);
}

std::optional<std::string> AnsiFromWide(std::u16string_view text) {
    // Texts may have been written as bytes, which need not be characters.
    if (std::all_of(text.begin(), text.end(), [](char16_t unit) { return unit < 0x100; }))
        return std::string(text.begin(), text.end());
    return Convert<std::string>("CP1252", "UTF-16LE", text);
}

}  // namespace rc
