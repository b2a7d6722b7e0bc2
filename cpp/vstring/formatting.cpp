#include <cstdio>

#include "vstring.h"
#include "vstring/characters.h"
#include "vstring/formatted.h"

void FormattedText::Format(const char* format, va_list arguments) {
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
