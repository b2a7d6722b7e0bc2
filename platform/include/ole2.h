// Components and automation.
#pragma once

#include "windef.h"

// UTF-16 text with the number of its bytes, 32 bits, directly before it, and a terminator behind.
using BSTR = char16_t*;

#pragma GCC visibility push(default)
extern "C" {

// --- Strings ---

// A new string for SysFreeString; null when there is no memory. Without a text, the characters are
// the caller's to fill in.
BSTR SysAllocStringLen(const char16_t* text, UINT length);

// The same for text up to its terminator; null for null.
BSTR SysAllocString(const char16_t* text);

// All three take null, as the empty string.
void SysFreeString(BSTR string);
UINT SysStringLen(BSTR string);
UINT SysStringByteLen(BSTR string);

// --- Dates ---

// An automation date counts days since 30 December 1899; its fraction is the time of day, counted
// forwards also before that date. Both calls answer 0 for what is no date of the years 100 to 9999.
INT VariantTimeToSystemTime(double date, SYSTEMTIME* time);
INT SystemTimeToVariantTime(const SYSTEMTIME* time, double* date);
}
#pragma GCC visibility pop
