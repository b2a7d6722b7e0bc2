#include <cstdio>
#include <cstring>

#include "vstring.h"
#include "vstring/characters.h"
#include "vstring/formatted.h"

// Whether a format has something like "%10s" or "%.2s".
static bool MeasuresText(const char* format) {
    while ((format = std::strchr(format, '%'))) {
        ++format;
        const char* measure = format + std::strspn(format, "-+ #0");
        format = measure + std::strspn(measure, "0123456789.*");
        if (*format == 's' && format > measure)
            return true;
        format += *format != '\0';
    }
    return false;
}

void FormattedText::Format(const char* format, va_list arguments) {
    if (!fIsCut && VString::OSIsMultiByte() && MeasuresText(format)) {
        va_list list;
        va_copy(list, arguments);
        const bool isDone = FormatAnsi(fLong, format, &list);
        va_end(list);
        if (isDone) {
            fText = fLong.GetData();
            return;
        }
    }
    char* buffer = fIsCut ? fLong.GetData() : fShort;
    const unsigned long room = fIsCut ? fLong.GetRoom() + 1 : sizeof fShort;
    const int size = std::vsnprintf(buffer, room, format, arguments);
    fIsCut = size >= static_cast<long>(room) && fLong.Reserve(size);
    fText = size >= 0 && size < static_cast<long>(room) ? buffer : nullptr;
}

unsigned long VString::Sprintf(const char* format, ...) {
    if (!format) {
        Clear();
        return 0;
    }
    va_list arguments;
    FormattedText text;
    do {
        va_start(arguments, format);
        text.Format(format, arguments);
        va_end(arguments);
    } while (text.IsCut());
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
    FormattedText text;
    do {
        va_start(arguments, format);
        text.Format(format, arguments);
        va_end(arguments);
    } while (text.IsCut());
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
