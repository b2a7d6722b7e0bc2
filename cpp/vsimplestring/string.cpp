#include <algorithm>
#include <new>

#include "mbstring.h"
#include "vmemory.h"
#include "vsimplestring.h"
#include "vstring/characters.h"

// An empty text with room for so many bytes, for its first holder; null without memory.
static VStringHeader* Allocate(unsigned long size) {
    const unsigned long capacity = size + 1;
    if (capacity > UINT32_MAX)
        return nullptr;
    void* storage = VMemory::Allocate(sizeof(VStringHeader) + capacity, true);
    return storage ? new (storage) VStringHeader{0, 0, static_cast<uint32_t>(capacity), 1}
                   : nullptr;
}

bool VSimpleString::Create(const VSimpleString& other, bool copy) {
    if (copy && other.fText)
        return Store(other.fText, other.GetSize());
    char* text = other.fText;
    if (text)
        ++other.GetHeader()->references;
    Clear();
    fText = text;
    return true;
}

bool VSimpleString::Create(const VString& text, bool) {
    return CreateAnsi(text.GetAnsiText());
}

bool VSimpleString::CreateAnsi(const char* text, unsigned long length) {
    if (text)
        return Store(text, MeasureCharacters(text, length));
    Clear();
    return IsToEnd(length) || !length || GrowTo(length);
}

bool VSimpleString::SetAnsiText(const char* text, bool) {
    return CreateAnsi(text);
}

void VSimpleString::Clear() {
    if (fText && !--GetHeader()->references)
        VMemory::Deallocate(GetHeader(), true);
    fText = nullptr;
}

char16_t VSimpleString::GetCharacter(unsigned long index) const {
    const char* character = GetAnsiText() + OffsetOfCharacter(GetAnsiText(), GetSize(), index);
    return NextCode(character);
}

VSimpleString VSimpleString::Left(unsigned long count) const {
    return Piece(0, OffsetOfCharacter(GetAnsiText(), GetSize(), count));
}

VSimpleString VSimpleString::Right(unsigned long count) const {
    const unsigned long skipped = GetLength() - std::min(GetLength(), count);
    return Piece(OffsetOfCharacter(GetAnsiText(), GetSize(), skipped), GetSize());
}

VSimpleString VSimpleString::Substring(unsigned long start, unsigned long count) const {
    if (start >= GetLength())
        return {};
    const unsigned long begin = OffsetOfCharacter(fText, GetSize(), start);
    return Piece(begin, begin + OffsetOfCharacter(fText + begin, GetSize() - begin, count));
}

VSimpleString VSimpleString::Strip(bool leading, bool trailing) const {
    unsigned long start = 0;
    unsigned long end = GetSize();
    while (leading && start < end && fText[start] == ' ')
        ++start;
    while (trailing && end > std::max(start, 1ul) && fText[end - 1] == ' ')
        --end;
    return Piece(start, end);
}

int VSimpleString::Compare(const VSimpleString& a, const VSimpleString& b, bool caseSensitive,
                           unsigned long maxLength) {
    return a.fText == b.fText ? 0
                              : CompareAnsi(a.GetAnsiText(), b.GetAnsiText(), caseSensitive,
                                            maxLength ? maxLength : kToEnd);
}

int VSimpleString::Compare(const VSimpleString& a, const char* b) {
    return CompareAnsi(a.GetAnsiText(), b ? b : "", true, kToEnd);
}

int VSimpleString::Compare(const VSimpleString& a, const char16_t* b) {
    const bool isEmpty = !b || !*b;
    return isEmpty ? !a.GetEmpty() : -1;
}

unsigned long VSimpleString::SearchFor(const char* pattern, unsigned long patternSize,
                                       unsigned long start, bool ignoreCase) const {
    return FindAnsi(GetAnsiText(), GetSize(), pattern,
                    IsToEnd(patternSize) ? std::strlen(pattern) : patternSize, start, !ignoreCase);
}

unsigned long VSimpleString::Position(char16_t code, unsigned long start, bool ignoreCase) const {
    const CharacterText character(code);
    return code ? SearchFor(character.data, character.size, start, ignoreCase) : kNotFound;
}

unsigned long VSimpleString::Position(const char* text, unsigned long start,
                                      bool ignoreCase) const {
    return text ? SearchFor(text, kToEnd, start, ignoreCase) : kNotFound;
}

unsigned long VSimpleString::Position(const VSimpleString& text, unsigned long start,
                                      bool ignoreCase) const {
    return text.GetEmpty() ? kNotFound : SearchFor(text.fText, text.GetSize(), start, ignoreCase);
}

bool VSimpleString::Concat(const VSimpleString& text) {
    return text.GetEmpty() || Append(text.fText, text.GetSize());
}

bool VSimpleString::Concat(const char* text) {
    return !text || Append(text, std::strlen(text));
}

bool VSimpleString::Concat(char16_t code) {
    const CharacterText character(code);
    return Append(character.data, character.size);
}

bool VSimpleString::Truncate(unsigned long count) {
    return count >= GetLength() || Store(fText, OffsetOfCharacter(fText, GetSize(), count));
}

bool VSimpleString::Chop(long count) {
    const unsigned long length = GetLength();
    const unsigned long kept = count > 0 ? 0 : length + count;
    if (!length || kept > length)
        return false;
    if (IsShared()) {
        *this = count > 0 ? Substring(count) : Left(kept);
        return true;
    }
    if (count <= 0)
        return Truncate(kept);
    const unsigned long start = OffsetOfCharacter(fText, GetSize(), count);
    return Store(fText + start, GetSize() - start);
}

bool VSimpleString::ToLowercase() {
    return GetEmpty() || (CopyOnWrite() && ::_mbslwr(fText));
}

bool VSimpleString::ToUppercase() {
    return GetEmpty() || (CopyOnWrite() && ::_mbsupr(fText));
}

char* VSimpleString::Lock(unsigned long size, VStringType) {
    return GrowTo(std::max(size, 32ul)) ? fText : nullptr;
}

bool VSimpleString::Unlock() {
    if (!fText)
        return false;
    SetSize(std::find(fText, fText + GetHeader()->capacity - 1, '\0') - fText);
    return true;
}

bool VSimpleString::CopyOnWrite() {
    return !fText || Append("", 0);
}

VStringHeader* VSimpleString::GrowTo(unsigned long size) {
    return Append("", 0, size) ? GetHeader() : nullptr;
}

bool VSimpleString::CreateUnicode(const char16_t* text, unsigned long) {
    Clear();
    return !text;
}

bool VSimpleString::SetUnicodeText(const char16_t* text, bool) {
    return CreateUnicode(text);
}

unsigned long VSimpleString::Sprintf(const char16_t*, ...) {
    Clear();
    return 0;
}

// The text may be a part of the one that is replaced.
bool VSimpleString::Store(const char* text, unsigned long size) {
    if (fText && !IsShared() && size < GetHeader()->capacity) {
        std::memmove(fText, text, size);
        SetSize(size);
        return true;
    }
    VSimpleString stored;
    const bool done = stored.Append(text, size);
    std::swap(fText, stored.fText);
    return done;
}

// Leaves the string with a text of its own and at least so much room. What is appended may be a
// part of the text that is there.
bool VSimpleString::Append(const char* text, unsigned long size, unsigned long room) {
    const unsigned long oldSize = GetSize();
    const unsigned long newSize = oldSize + size;
    if (!fText || IsShared() || std::max(room, newSize) >= GetHeader()->capacity) {
        VSimpleString grown;
        VStringHeader* header = Allocate(std::max({room, newSize, size ? 2 * oldSize : 0}));
        if (!header)
            return false;
        grown.fText = header->GetText();
        std::memcpy(grown.fText, GetAnsiText(), oldSize);
        std::memcpy(grown.fText + oldSize, text, size);
        std::swap(fText, grown.fText);
    } else {
        std::memcpy(fText + oldSize, text, size);
    }
    SetSize(newSize);
    return true;
}

VSimpleString VSimpleString::Piece(unsigned long start, unsigned long end) const {
    if (start == 0 && end == GetSize())
        return *this;
    VSimpleString piece;
    piece.Store(fText + start, end - start);
    return piece;
}

void VSimpleString::SetSize(unsigned long size) {
    fText[size] = 0;
    GetHeader()->size = static_cast<uint32_t>(size);
    GetHeader()->length = static_cast<uint32_t>(CountCharacters(fText, size));
}
