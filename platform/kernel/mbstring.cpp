#include "mbstring.h"

#include <cstdint>
#include <cstring>
#include <string_view>

#include "kernel/codepage.h"
#include "kernel/text.h"

using platform::CodePage;

namespace {

// Letters whose lower case lies a fixed distance above them.
struct Capitals {
    uint16_t first, last, distance;
};

// Those of code page 932: ASCII, wide Latin, Greek, and Cyrillic around a gap.
constexpr Capitals kCapitals[] = {
    {'A', 'Z', 0x20},       {0x8260, 0x8279, 0x21}, {0x839F, 0x83B6, 0x20},
    {0x8440, 0x844E, 0x30}, {0x844F, 0x8460, 0x31},
};

uint16_t Lower(uint16_t code) {
    for (const Capitals& range : kCapitals)
        if (code >= range.first && code <= range.last)
            return code + range.distance;
    return code;
}

uint16_t Upper(uint16_t code) {
    for (const Capitals& range : kCapitals)
        if (code >= range.first + range.distance && code <= range.last + range.distance)
            return code - range.distance;
    return code;
}

char* Map(char* text, bool isCapital) {
    const CodePage& ansi = CodePage::Ansi();
    if (ansi.IsUtf8()) {
        platform::ChangeCase(text, strlen(text), isCapital);
        return text;
    }
    const auto map = isCapital ? Upper : Lower;
    const char* end = text + strlen(text);
    for (const char* next = text; next < end;) {
        auto* character = const_cast<char*>(next);
        uint16_t code = map(ansi.Next(next, end));
        if (next - character == 2)
            *character++ = static_cast<char>(code >> 8);
        *character = static_cast<char>(code);
    }
    return text;
}

// In the order of their characters, which that of their bytes is as well.
int CompareUtf8(std::string_view a, std::string_view b, size_t characters, bool ignoreCase) {
    for (; characters && !a.empty() && !b.empty(); --characters) {
        const bool isAscii = !((a[0] | b[0]) & 0x80);
        char32_t codeA, codeB;
        if (isAscii) {
            codeA = static_cast<uint8_t>(a[0]);
            codeB = static_cast<uint8_t>(b[0]);
            a.remove_prefix(1);
            b.remove_prefix(1);
        } else {
            const uint8_t firstA = a[0], firstB = b[0];
            codeA = platform::NextCharacter(a);
            codeB = platform::NextCharacter(b);
            // Bytes that are no characters differ as such.
            if (codeA == platform::kReplacement && codeB == codeA) {
                codeA = firstA;
                codeB = firstB;
            }
        }
        if (codeA == codeB)
            continue;
        if (ignoreCase && isAscii) {
            codeA = Lower(codeA);
            codeB = Lower(codeB);
        } else if (ignoreCase) {
            codeA = platform::Folded(codeA);
            codeB = platform::Folded(codeB);
        }
        if (codeA != codeB)
            return codeA < codeB ? -1 : 1;
    }
    return characters ? !a.empty() - !b.empty() : 0;
}

int Compare(std::string_view textA, std::string_view textB, size_t characters, bool ignoreCase) {
    const CodePage& ansi = CodePage::Ansi();
    if (ansi.IsUtf8())
        return CompareUtf8(textA, textB, characters, ignoreCase);
    const char *a = textA.data(), *endA = a + textA.size();
    const char *b = textB.data(), *endB = b + textB.size();
    for (; characters && a < endA && b < endB; --characters) {
        uint16_t codeA = ansi.Next(a, endA);
        uint16_t codeB = ansi.Next(b, endB);
        if (ignoreCase) {
            codeA = Lower(codeA);
            codeB = Lower(codeB);
        }
        if (codeA != codeB)
            return codeA < codeB ? -1 : 1;
    }
    return characters ? (a < endA) - (b < endB) : 0;
}

std::string_view Head(const char* text, size_t bytes) {
    return {text, strnlen(text, bytes)};
}

int CompareHeads(const char* a, const char* b, size_t characters, bool ignoreCase) {
    size_t bytes = characters > SIZE_MAX / 4 ? SIZE_MAX : 4 * characters;
    return Compare(Head(a, bytes), Head(b, bytes), characters, ignoreCase);
}

}  // namespace

char* _mbslwr(char* text) {
    return Map(text, false);
}

char* _mbsupr(char* text) {
    return Map(text, true);
}

int _mbsncmp(const char* a, const char* b, size_t characters) {
    return CompareHeads(a, b, characters, false);
}

int _mbsnicmp(const char* a, const char* b, size_t characters) {
    return CompareHeads(a, b, characters, true);
}

int _mbsnbicmp(const char* a, const char* b, size_t bytes) {
    return Compare(Head(a, bytes), Head(b, bytes), SIZE_MAX, true);
}
