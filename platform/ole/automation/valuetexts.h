// Numbers and dates as people write them in a locale.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "oleauto.h"

namespace platform {

// A number as it was written: its digits, with a power of ten.
struct WrittenNumber {
    bool isNegative = false;
    std::string digits;  // without leading zeros
    int exponent = 0;

    double ToDouble() const;

    // The number times a power of ten, rounded to a whole one, halves to the even one. Nothing when
    // it has more than 20 digits.
    std::optional<__int128> ToWhole(int decimals) const;
};

// Takes signs before or behind, parentheses, separators, exponents, the currency's symbol, and &H
// and &O before hexadecimal and octal numbers. Nothing for other text.
std::optional<WrittenNumber> ReadNumber(std::u16string_view text, LCID locale);

// Takes what TextOfDate writes and the other usual ways: names of months, two digits for a year, a
// date or a time alone, and the order of another locale when the locale's own makes no sense.
std::optional<DATE> ReadDate(std::u16string_view text, LCID locale);

// With so many digits at most.
std::u16string TextOfNumber(double number, int digits, LCID locale);
std::u16string TextOfCurrency(CY amount, LCID locale);

// The date in its short form, or the time, or both, as far as the value has them. Empty for what is
// no date.
std::u16string TextOfDate(DATE date, LCID locale);

}  // namespace platform
