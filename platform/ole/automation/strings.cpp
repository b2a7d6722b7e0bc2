#include <cstdlib>
#include <cstring>
#include <string>

#include "ole2.h"

// Before the text; so the text is aligned as well as any.
struct Header {
    uint32_t unused;
    uint32_t bytes;
};

static Header* HeaderOf(BSTR string) {
    return reinterpret_cast<Header*>(string) - 1;
}

BSTR SysAllocStringLen(const char16_t* text, UINT length) {
    const size_t bytes = length * sizeof(char16_t);
    auto* header =
        bytes > UINT32_MAX
            ? nullptr
            : static_cast<Header*>(std::malloc(sizeof(Header) + bytes + sizeof(char16_t)));
    if (!header)
        return nullptr;
    header->bytes = static_cast<uint32_t>(bytes);
    auto* string = reinterpret_cast<BSTR>(header + 1);
    if (text)
        std::memcpy(string, text, bytes);
    string[length] = 0;
    return string;
}

BSTR SysAllocString(const char16_t* text) {
    return text ? SysAllocStringLen(text, std::char_traits<char16_t>::length(text)) : nullptr;
}

void SysFreeString(BSTR string) {
    if (string)
        std::free(HeaderOf(string));
}

UINT SysStringLen(BSTR string) {
    return SysStringByteLen(string) / sizeof(char16_t);
}

UINT SysStringByteLen(BSTR string) {
    return string ? HeaderOf(string)->bytes : 0;
}
