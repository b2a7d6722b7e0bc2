#include "ole/guidtext.h"

#include <cstdio>

namespace platform {

std::string TextOfGuid(REFGUID guid) {
    char text[39];
    const BYTE* data = guid.Data4;
    std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}",
                  guid.Data1, guid.Data2, guid.Data3, data[0], data[1], data[2], data[3], data[4],
                  data[5], data[6], data[7]);
    return text;
}

std::optional<GUID> GuidFromText(std::string_view text) {
    constexpr std::string_view kForm = "{00000000-0000-0000-0000-000000000000}";
    if (text.size() != kForm.size())
        return std::nullopt;
    std::string digits;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (kForm[i] != '0') {
            if (c != kForm[i])
                return std::nullopt;
        } else if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f')) {
            digits += c;
        } else {
            return std::nullopt;
        }
    }
    const auto number = [&](size_t place, size_t length) {
        return std::stoul(digits.substr(place, length), nullptr, 16);
    };
    GUID guid = {static_cast<DWORD>(number(0, 8)),
                 static_cast<WORD>(number(8, 4)),
                 static_cast<WORD>(number(12, 4)),
                 {}};
    for (int i = 0; i < 8; ++i)
        guid.Data4[i] = static_cast<BYTE>(number(16 + 2 * i, 2));
    return guid;
}

}  // namespace platform
