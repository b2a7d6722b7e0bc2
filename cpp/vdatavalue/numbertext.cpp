/*
 * Reads numbers from text with std::from_chars, which knows no locale, and adds what it leaves
 * out: leading blanks, a plus sign, prefixes for hexadecimal and octal, and a nearest value on
 * overflow. The lenient functions for whole numbers share ReadMagnitude, which keeps the sign
 * apart, and then limit the result to their own type. The typed ones take decimal digits and
 * refuse what follows them. The number is written even when the answer is false.
 */
#include "vdatavalue/numbertext.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <cmath>
#include <cstdint>
#include <limits>

namespace {

const char* SkipSpace(const char* text) {
    while (*text == ' ' || (*text >= '\t' && *text <= '\r'))
        text++;
    return text;
}

// Only blanks may follow: "12 " passes and "12\n" doesn't, though SkipSpace accepts a newline in
// front.
bool IsRest(const char* text) {
    while (*text == ' ')
        text++;
    return !*text;
}

struct Magnitude {
    // Kept without the sign, so that 9223372036854775808, the magnitude of the lowest long, has
    // room.
    uint64_t number = 0;
    bool isNegative = false;
    bool isRead = false;  // the whole text, and not too long a number
};

Magnitude ReadMagnitude(const char* text) {
    Magnitude result;
    text = SkipSpace(text);
    result.isNegative = *text == '-';
    text += *text == '-' || *text == '+';

    int base = 10;
    if (text[0] == '0') {
        // "0x" without a digit behind it is read as an octal 0 with a wrong rest. In octal "010"
        // is 8, and "08" stops after the 0.
        const bool isHex = (text[1] | 0x20) == 'x' && std::isxdigit((unsigned char)text[2]);
        base = isHex ? 16 : 8;
        text += isHex ? 2 : 0;
    }
    const char* end = text + std::strlen(text);
    const auto [rest, error] = std::from_chars(text, end, result.number, base);
    // from_chars leaves the number alone on overflow; the maximum lets the callers' limits take
    // effect.
    if (error == std::errc::result_out_of_range)
        result.number = UINT64_MAX;
    result.isRead = error == std::errc() && IsRest(rest);
    return result;
}

template <class Signed>
bool ReadSigned(const char* text, Signed& number) {
    const Magnitude read = ReadMagnitude(text);
    // Negative numbers reach one further: 2147483648 for an int32_t, against 2147483647.
    const uint64_t most = uint64_t{std::numeric_limits<Signed>::max()} + read.isNegative;
    const uint64_t magnitude = std::min(read.number, most);
    number = static_cast<Signed>(read.isNegative ? -magnitude : magnitude);
    return read.isRead && read.number <= most;
}

}  // namespace

bool VDVReadNumber(const char* text, int32_t& number) {
    return ReadSigned(text, number);
}

bool VDVReadNumber(const char* text, long& number) {
    return ReadSigned(text, number);
}

bool VDVReadNumber(const char* text, uint32_t& number) {
    const Magnitude read = ReadMagnitude(text);
    const bool fits = read.number <= UINT32_MAX;
    const auto magnitude = static_cast<uint32_t>(fits ? read.number : UINT32_MAX);
    // "-1" becomes 4294967295 and counts as read. Beyond 32 bits the sign is dropped and the
    // maximum stays.
    number = read.isNegative && fits ? -magnitude : magnitude;
    return read.isRead && fits;
}

bool VDVReadTypedNumber(const char* text, long& number) {
    text = SkipSpace(text);
    // from_chars refuses a plus, so it is skipped, but not in "+-5", which has to stay unreadable.
    const bool hasPlus = *text == '+' && text[1] != '-';
    number = 0;
    const char* end = text + std::strlen(text);
    const auto [rest, error] = std::from_chars(text + hasPlus, end, number);
    if (error == std::errc::result_out_of_range)
        number = *text == '-' ? LONG_MIN : LONG_MAX;
    return error == std::errc() && rest == end;
}

bool VDVReadTypedNumber(const char* text, double& number) {
    const bool isRead = VDVReadNumber(text, number);
    // VDVReadNumber lets blanks follow, so the last character is checked here; isRead ensures that
    // there is one.
    return isRead && text[std::strlen(text) - 1] != ' ';
}

bool VDVReadNumber(const char* text, double& number) {
    text = SkipSpace(text);
    const bool hasPlus = *text == '+' && text[1] != '-';
    const char* end = text + std::strlen(text);
    number = 0;
    const auto [rest, error] = std::from_chars(text + hasPlus, end, number);
    if (error == std::errc::result_out_of_range) {
        // Too large, or too close to 0 when the exponent is negative.
        const bool isTiny = std::memchr(text + 1, '-', rest - text - 1);
        // The search starts behind the sign: "-1e400" gives -HUGE_VAL and "1e-400" gives 0. Both
        // answer false.
        number = isTiny ? 0 : *text == '-' ? -HUGE_VAL : HUGE_VAL;
    } else if (!std::isfinite(number)) {
        number = 0;  // words such as "nan" are no numbers
        return false;
    }
    return error == std::errc() && IsRest(rest);
}
