#include <cstdio>

#include "vstring.h"
#include "vstring/characters.h"
#include "vstring/formatted.h"

// Whether a format has something like "%10s" or "%.2s"; true for "2s", too.
static bool MayMeasureText(const char* format) {
    for (char before = 0; *format; before = *format++)
        if (*format == 's' && ((before >= '0' && before <= '9') || before == '.' || before == '*'))
            return true;
    return false;
}

FormattedText::FormattedText(const char* format, va_list arguments) {
    va_list again;
    va_copy(again, arguments);
    if (VString::OSIsMultiByte() && MayMeasureText(format) && FormatAnsi(fLong, format, &again))
        fText = fLong.GetData();
    va_end(again);
    if (fText)
        return;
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
    if (!text.GetText())
        return 0;
    const TextMeasures measures(text.GetText());
    return Store(VStringType::Ansi, text.GetText(), measures.size) ? measures.characters : 0;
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
