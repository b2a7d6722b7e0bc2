#include "rc/encoding.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <iconv.h>
#include <iterator>

namespace rc {

// Characters need at most three bytes for each unit that they had.
template <class To, class From>
static std::optional<To> Convert(const std::string& to, const std::string& from, From text) {
    iconv_t converter = iconv_open(to.c_str(), from.c_str());
    if (converter == reinterpret_cast<iconv_t>(-1))
        return std::nullopt;
    To result(3 * text.size(), 0);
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

static std::string NameOf(unsigned codePage) {
    return codePage == kUtf8 ? "UTF-8" : "CP" + std::to_string(codePage);
}

std::optional<std::u16string> WideFromUtf8(std::string_view text) {
    return Convert<std::u16string>("UTF-16LE", "UTF-8", text);
}

std::optional<std::string> AnsiFromWide(std::u16string_view text, unsigned codePage) {
    return Convert<std::string>(NameOf(codePage), "UTF-16LE", text);
}

std::optional<std::string> Utf8FromAnsi(std::string_view text, unsigned codePage) {
    return Convert<std::string>("UTF-8", NameOf(codePage), text);
}

std::optional<std::string> Utf8FromUtf16(std::string_view text) {
    return Convert<std::string>("UTF-8", "UTF-16", text);
}

std::optional<unsigned> ReadCodePage(std::string_view line) {
    std::string words;
    std::copy_if(line.begin(), line.end(), std::back_inserter(words),
                 [](unsigned char c) { return !std::isspace(c); });
    constexpr std::string_view kPragma = "#pragmacode_page(";
    if (!words.starts_with(kPragma))
        return std::nullopt;
    const int number = std::atoi(&words[kPragma.size()]);
    return number ? number : kUtf8;
}

}  // namespace rc
