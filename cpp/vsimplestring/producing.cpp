// Texts that are not copied but made: numbers, items, formats, resources.
#include "vsimplestring.h"
#include "vstring/formatted.h"
#include "vstring/numbers.h"
#include "vstring/parsing.h"

long VSimpleString::GetLong(bool* ok) const {
    return ReadNumber(GetAnsiText(), ReadLong, ok);
}

unsigned long VSimpleString::GetULong(bool* ok) const {
    return ReadNumber(GetAnsiText(), ReadULong, ok);
}

double VSimpleString::GetDouble(bool* ok) const {
    return ReadNumber(GetAnsiText(), ReadDouble, ok);
}

int VSimpleString::ConvertToInteger() const {
    return static_cast<int>(GetLong());
}

long VSimpleString::ConvertToLong() const {
    return GetLong();
}

VArray<VSimpleString> VSimpleString::Parse(const char* delimiters, bool skipEmpty,
                                           const char* quotes, bool stripQuotes,
                                           unsigned long start, unsigned long last,
                                           bool escapes) const {
    const ParseRules rules{delimiters, skipEmpty, quotes, stripQuotes, start, last, escapes, false};
    return MakeStrings<VSimpleString>(ParseItems(GetAnsiText(), GetSize(), rules));
}

unsigned long VSimpleString::Sprintf(const char* format, ...) {
    if (!format) {
        Clear();
        return 0;
    }
    va_list arguments;
    va_start(arguments, format);
    const FormattedText text(format, arguments);
    va_end(arguments);
    return text.GetText() && CreateAnsi(text.GetText()) ? GetLength() : 0;
}

bool VSimpleString::Concatf(const char* format, ...) {
    if (!format)
        return true;
    va_list arguments;
    va_start(arguments, format);
    const FormattedText text(format, arguments);
    va_end(arguments);
    return text.GetText() && Concat(text.GetText());
}
