#include <algorithm>

#include "mbstring.h"
#include "vstring.h"
#include "vstring/characters.h"

// Where so many characters after a place in the text end; at the end of the text at the latest.
unsigned long VString::Skip(const Text& text, unsigned long start, unsigned long count) {
    const unsigned long rest = text.size - start;
    if (text.type == VStringType::Ansi)
        return start + OffsetOfCharacter(text.data + start, rest, count);
    return start + std::min(rest / sizeof(char16_t), count) * sizeof(char16_t);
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
    if (!SetType(VStringType::Ansi))
        return 0;
    const Text text = GetText(VStringType::Ansi);
    const bool readOn = !fLocked && fLastIndex && fLastIndex <= index;
    const unsigned long offset =
        readOn ? Skip(text, fLastOffset, index - fLastIndex) : Skip(text, 0, index);
    fLastIndex = index;
    fLastOffset = offset;
    const char* character = text.data + offset;
    return NextCode(character);
}

VString VString::Left(unsigned long count) const {
    const Text text = GetText(GetType());
    return Piece(text, 0, Skip(text, 0, count));
}

VString VString::Right(unsigned long count) const {
    const Text text = GetText(GetType());
    const unsigned long length = GetLength(text.type);
    return Piece(text, Skip(text, 0, length - std::min(length, count)), text.size);
}

VString VString::Substring(unsigned long start, unsigned long count) const {
    const Text text = GetText(GetType());
    const unsigned long begin = Skip(text, 0, start);
    return begin < text.size ? Piece(text, begin, Skip(text, begin, count)) : VString();
}

VString VString::Strip(bool leading, bool trailing) const {
    const Text text = GetText(GetType());
    const unsigned long unit = text.type == VStringType::Unicode ? sizeof(char16_t) : 1;
    auto isBlank = [&](unsigned long place) {
        return text.data[place] == ' ' && (unit == 1 || !text.data[place + 1]);
    };
    unsigned long start = 0;
    unsigned long end = text.size;
    while (leading && start < end && isBlank(start))
        start += unit;
    while (trailing && start < end && isBlank(end - unit))
        end -= unit;
    return Piece(text, start, end);
}

bool VString::Concat(const VString& text) {
    if (!text.fReference)
        return text.GetNull() || Concat(text.GetAnsiText());
    if (GetEmpty())
        return text.GetEmpty() || Create(text, true);
    // What this string appends to itself must not grow with it.
    const VString source = text;
    const Text added = source.GetText(GetType());
    if (!CopyOnWrite(added.type) || !fReference->Change().Append(added.data, added.size))
        return false;
    Changed();
    return true;
}

bool VString::Concat(const char16_t* text) {
    return !text || (GetEmpty() ? CreateUnicode(text) : Concat(VString(text)));
}

bool VString::ConcatAnsi(const char* text) {
    return !text || (GetEmpty() ? CreateAnsi(text) : Concat(VString(text)));
}

bool VString::ConcatCode(char16_t code) {
    return Concat(CharacterText(code).data);
}

bool VString::SetCharacter(unsigned long index, char16_t code) {
    if (index >= GetLength() || !CopyOnWrite(VStringType::Ansi))
        return false;
    VStringBuffer& text = fReference->Change();
    const unsigned long offset = OffsetOfCharacter(text.GetData(), text.GetSize(), index);
    const CharacterText character(code);
    if (!code)
        text.SetSize(offset);
    else if (!text.Replace(offset, SizeOfCharacter(text.GetData() + offset), character.data,
                           character.size))
        return false;
    Changed();
    return true;
}

bool VString::Truncate(unsigned long count) {
    const Text text = GetText(GetType());
    const unsigned long end = Skip(text, 0, count);
    return end == text.size || Store(text.type, text.data, end);
}

bool VString::Chop(long count) {
    const Text text = GetText(GetType());
    const unsigned long length = GetLength(text.type);
    const unsigned long kept = count > 0 ? 0 : length + count;
    if (!length || kept > length)
        return false;
    if (fReference && fReference->IsShared())
        return Create(count > 0 ? Substring(count) : Left(kept));
    if (count > 0) {
        const unsigned long start = Skip(text, 0, count);
        return Store(text.type, text.data + start, text.size - start);
    }
    return Truncate(kept);
}

bool VString::Trim(bool leading, bool trailing) {
    return Create(Strip(leading, trailing));
}

bool VString::ToLowercase() {
    return MapCase(::_mbslwr);
}

bool VString::ToUppercase() {
    return MapCase(::_mbsupr);
}

bool VString::MapCase(char* (*map)(char*)) {
    if (GetEmpty())
        return true;
    if (!CopyOnWrite(VStringType::Ansi))
        return false;
    map(fReference->Change().GetData());
    Changed();
    return true;
}
