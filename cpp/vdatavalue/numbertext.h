// Numbers as text and back, the same in every locale.
#pragma once

#include <charconv>

#include "vstring.h"

// As printf writes %d, %u and %f.
template <class Number>
void VDVWriteNumber(VString& text, Number number) {
    char digits[350];  // the longest double
    std::to_chars_result end;
    if constexpr (std::is_floating_point_v<Number>)
        end = std::to_chars(digits, digits + sizeof digits, double(number),
                            std::chars_format::fixed, 6);
    else
        end = std::to_chars(digits, digits + sizeof digits, number);
    text.CreateAnsi(digits, end.ptr - digits);
}

// Read a whole text, blanks around the number allowed; false when it is anything else or out of the
// number's range. The number is then what the text begins with, or the nearest one in range.
//
// Whole numbers may be hexadecimal with "0x" or octal with "0" before them; unsigned ones wrap
// below 0.
bool VDVReadNumber(const char* text, int32_t& number);
bool VDVReadNumber(const char* text, uint32_t& number);
bool VDVReadNumber(const char* text, long& number);
bool VDVReadNumber(const char* text, double& number);

// The stricter rule for what is put into a number: decimal, and nothing behind it. Whole numbers
// may have 64 bits.
bool VDVReadTypedNumber(const char* text, long& number);
bool VDVReadTypedNumber(const char* text, double& number);
