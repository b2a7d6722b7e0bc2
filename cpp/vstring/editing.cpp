#include "mbstring.h"
#include "vstring.h"
#include "vstring/characters.h"

bool VString::ConcatString(const VString& text) {
    if (text.GetEmpty())
        return true;
    if (!text.fReference)
        return Concat(text.GetAnsiText());
    if (GetEmpty())
        return Create(text, true);
    // What this string appends to itself must not grow with it.
    const VString source = text;
    const Text added = source.GetText(GetType());
    if (!added.size || !CopyOnWrite(added.type) ||
        !fReference->Change().Append(added.data, added.size))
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

bool VString::ConcatByte(char byte) {
    const char text[] = {byte, 0};
    return Concat(text);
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
    const Text text = GetText(VStringType::Ansi);
    const unsigned long end = Skip(text, 0, count);
    return end == text.size || Store(text.type, text.data, end);
}

bool VString::Chop(long count) {
    const Text text = GetText(VStringType::Ansi);
    const unsigned long length = GetLength();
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
