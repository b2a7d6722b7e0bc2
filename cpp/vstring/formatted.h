// What printf makes of a format and its arguments, for all kinds of strings.
#pragma once

#include <cstdarg>

#include "vstringreference.h"

class FormattedText {
public:
    FormattedText(const char* format, va_list arguments);

    // Null when the format is wrong or there is no memory.
    const char* GetText() const { return fText; }

private:
    char fShort[512];
    VStringBuffer fLong;
    const char* fText = nullptr;
};

// Append the same for UTF-16, which the C library doesn't offer, and for ANSI formats such as
// "%10s" and "%.2s", where it counts bytes and may cut a character. False without memory, and when
// the format has something that isn't known here.
bool FormatAnsi(VStringBuffer& out, const char* format, va_list* arguments);
bool FormatUnicode(VStringBuffer& out, const char16_t* format, va_list* arguments);
