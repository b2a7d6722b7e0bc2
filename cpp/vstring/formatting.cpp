#include <cstdio>

#include "vstring.h"
#include "vstring/formatted.h"

FormattedText::FormattedText(const char* format, va_list arguments) {
    va_list again;
    va_copy(again, arguments);
    const int size = std::vsnprintf(fShort, sizeof fShort, format, arguments);
    if (size >= 0 && size < static_cast<int>(sizeof fShort)) {
        fText = fShort;
    } else if (size >= 0 && fLong.Reserve(size)) {
        std::vsnprintf(fLong.GetData(), size + 1, format, again);
        fText = fLong.GetData();
    }
    va_end(again);
}

unsigned long VString::Sprintf(const char* format, ...) {
    if (!format) {
        Clear();
        return 0;
    }
    va_list arguments;
    va_start(arguments, format);
    const FormattedText text(format, arguments);
    va_end(arguments);
    if (!text.GetText() || !CreateAnsi(text.GetText()))
        return 0;
    return GetAnsiLength();
}

unsigned long VString::Sprintf(const char16_t* format, ...) {
    if (!format) {
        Clear();
        return 0;
    }
    VStringBuffer text;
    va_list arguments;
    va_start(arguments, format);
    const bool formatted = FormatUnicode(text, format, &arguments);
    va_end(arguments);
    if (!formatted || !Store(VStringType::Unicode, text.GetData(), text.GetSize()))
        return 0;
    return GetUnicodeLength();
}

bool VString::Concatf(const char* format, ...) {
    if (!format)
        return true;
    va_list arguments;
    va_start(arguments, format);
    const FormattedText text(format, arguments);
    va_end(arguments);
    return text.GetText() && Concat(text.GetText());
}

bool VString::Concatf(const char16_t* format, ...) {
    if (!format)
        return true;
    VStringBuffer text;
    va_list arguments;
    va_start(arguments, format);
    const bool formatted = FormatUnicode(text, format, &arguments);
    va_end(arguments);
    return formatted && Concat(reinterpret_cast<const char16_t*>(text.GetData()));
}
