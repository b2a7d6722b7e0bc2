#include "vstring.h"
#include "vstring/characters.h"

static int CompareUnicode(const char16_t* a, const char16_t* b, bool caseSensitive,
                          unsigned long maxLength) {
    auto fold = [=](char16_t unit) {
        return !caseSensitive && unit >= u'A' && unit <= u'Z' ? unit + (u'a' - u'A') : unit;
    };
    while (maxLength && *a && fold(*a) == fold(*b)) {
        ++a;
        ++b;
        --maxLength;
    }
    return maxLength ? fold(*a) - fold(*b) : 0;
}

int VString::Compare(const VString& a, const VString& b, bool caseSensitive,
                     unsigned long maxLength) {
    const bool isEmpty = a.GetEmpty();
    if (isEmpty || b.GetEmpty())
        return b.GetEmpty() - isEmpty;
    if (a.fReference && a.fReference == b.fReference)
        return 0;
    if (!maxLength)
        maxLength = kToEnd;
    if (a.GetType() == VStringType::Ansi && b.GetType() == VStringType::Ansi)
        return CompareAnsi(a.GetAnsiText(), b.GetAnsiText(), caseSensitive, maxLength);
    return CompareUnicode(a.GetUnicodeText(), b.GetUnicodeText(), caseSensitive, maxLength);
}

int VString::Compare(const VString& a, const char* b) {
    return CompareAnsi(a.GetAnsiText(), b ? b : "", true, kToEnd);
}

int VString::Compare(const VString& a, const char16_t* b) {
    return CompareUnicode(a.GetUnicodeText(), b ? b : u"", true, kToEnd);
}

unsigned long VString::SearchFor(const char* pattern, unsigned long patternSize,
                                 unsigned long start, bool caseSensitive) const {
    if (!SetType(VStringType::Ansi))
        return kNotFound;
    const Text text = GetText(VStringType::Ansi);
    return FindAnsi(text.data, text.size, pattern,
                    IsToEnd(patternSize) ? std::strlen(pattern) : patternSize, start,
                    caseSensitive);
}

unsigned long VString::Position(char16_t code, unsigned long start, bool caseSensitive) const {
    const CharacterText character(code);
    return code ? SearchFor(character.data, character.size, start, caseSensitive) : kNotFound;
}

unsigned long VString::Position(const char* text, unsigned long start, bool caseSensitive) const {
    return text ? SearchFor(text, kToEnd, start, caseSensitive) : kNotFound;
}

unsigned long VString::Position(const VString& text, unsigned long start,
                                bool caseSensitive) const {
    return text.GetEmpty() ? kNotFound : Position(text.GetAnsiText(), start, caseSensitive);
}
