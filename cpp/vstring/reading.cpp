#include <algorithm>
#include <string>

#include "vstring.h"
#include "vstring/characters.h"

// For a text that isn't there, is only pointed to, or still has to be loaded.
VString::Text VString::GetUnownedText(VStringType type) const {
    if (fReference || !Load())
        return {type};
    if (!fReference && fText && type == VStringType::Ansi)
        return {type, fText, std::strlen(fText)};
    if (!fReference && (!fText || !Own(VStringType::Ansi)))
        return {type};
    return GetText(type);
}

unsigned long VString::GetUnownedLength(VStringType type) const {
    const Text text = GetUnownedText(type);
    return fReference ? fReference->GetLength(type) : CountCharacters(text.data, text.size);
}

bool VString::GetNull() const {
    Load();
    return !fReference && !fText;
}

bool VString::GetEmpty() const {
    Load();
    if (!fReference)
        return !fText || !*fText;
    return !fReference->GetText(fReference->GetType())->GetSize();
}

const char* VString::GetAnsiText() const {
    return GetText(VStringType::Ansi).data;
}

const char16_t* VString::GetUnicodeText() const {
    const Text text = GetText(VStringType::Unicode);
    return text.size ? reinterpret_cast<const char16_t*>(text.data) : _EmptyUnicodeCString;
}

unsigned long VString::GetAnsiSize() const {
    return GetText(VStringType::Ansi).size;
}

unsigned long VString::GetUnicodeSize() const {
    return GetText(VStringType::Unicode).size;
}

unsigned long VString::StringLength(const char* text) {
    return CountCharacters(text, std::strlen(text));
}

unsigned long VString::StringLength(const char16_t* text) {
    return std::char_traits<char16_t>::length(text);
}

unsigned long VString::StringSize(const char* text) {
    return std::strlen(text);
}

unsigned long VString::StringSize(const char16_t* text) {
    return StringLength(text) * sizeof(char16_t);
}

// Where so many characters after a place in an ANSI text end; at its end at the latest.
unsigned long VString::Skip(const Text& text, unsigned long start, unsigned long count) {
    return start + OffsetOfCharacter(text.data + start, text.size - start, count);
}

VString VString::Piece(const Text& text, unsigned long start, unsigned long end) const {
    if (start == 0 && end == text.size)
        return *this;
    VString piece("");
    if (start < end)
        piece.Store(text.type, text.data + start, end - start);
    return piece;
}

char16_t VString::GetCharacter(unsigned long index) const {
    const Text text = GetText(VStringType::Ansi);
    if (OSIsMultiByte() && !(fReference && fReference->IsAscii(text.size)))
        return ReadOn(text, index);
    return index < text.size ? static_cast<BYTE>(text.data[index]) : 0;
}

char16_t VString::ReadOn(const Text& text, unsigned long index) const {
    const bool isBehind = fLastIndex && fLastIndex <= index && !fLocked;
    fLastOffset = isBehind ? Skip(text, fLastOffset, index - fLastIndex) : Skip(text, 0, index);
    fLastIndex = index;
    const char* character = text.data + fLastOffset;
    return NextCode(character);
}

VString VString::Left(unsigned long count) const {
    const Text text = GetText(VStringType::Ansi);
    return Piece(text, 0, Skip(text, 0, count));
}

VString VString::Right(unsigned long count) const {
    const Text text = GetText(VStringType::Ansi);
    const unsigned long length = GetLength();
    return Piece(text, Skip(text, 0, length - std::min(length, count)), text.size);
}

VString VString::Substring(unsigned long start, unsigned long count) const {
    const Text text = GetText(VStringType::Ansi);
    const unsigned long begin = Skip(text, 0, start);
    return begin < text.size ? Piece(text, begin, Skip(text, begin, count)) : VString();
}

VString VString::Strip(bool leading, bool trailing) const {
    const Text text = GetText(VStringType::Ansi);
    unsigned long start = 0;
    unsigned long end = text.size;
    while (leading && start < end && text.data[start] == ' ')
        ++start;
    while (trailing && start < end && text.data[end - 1] == ' ')
        --end;
    return Piece(text, start, end);
}

int VString::Compare(const VString& a, const VString& b, bool caseSensitive,
                     unsigned long maxLength) {
    if (a.fReference && a.fReference == b.fReference)
        return 0;
    return CompareAnsi(a.GetAnsiText(), b.GetAnsiText(), caseSensitive,
                       maxLength ? maxLength : kToEnd);
}

int VString::Compare(const VString& a, const char* b) {
    return CompareAnsi(a.GetAnsiText(), b ? b : "", true, kToEnd);
}

int VString::Compare(const VString& a, const char16_t* b) {
    return Compare(a, VString(b));
}

unsigned long VString::SearchFor(const char* pattern, unsigned long patternSize,
                                 unsigned long start, bool caseSensitive) const {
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
