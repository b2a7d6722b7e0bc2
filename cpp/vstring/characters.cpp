#include "vstring/characters.h"

#include <algorithm>
#include <cstdint>
#include <string_view>

#include "mbstring.h"

char16_t NextLongCode(const char*& text) {
    const char* first = text;
    const unsigned long size = SizeOfCharacter(text);
    text += size;
    const char16_t code = static_cast<BYTE>(*first);
    if (!isAnsiUtf8)
        return size == 2 ? code << 8 | static_cast<BYTE>(first[1]) : code;
    if (size == 2 && code >= 0xC2)
        return (code & 0x1F) << 6 | (first[1] & 0x3F);
    if (size == 3 && code >= 0xE0)
        return code << 12 | (first[1] & 0x3F) << 6 | (first[2] & 0x3F);
    return 0xFFFD;  // what has no 16 bits
}

// Texts in UTF-8 are counted by blocks of eight bytes.
using Block = uint64_t;
constexpr unsigned long kBlock = sizeof(Block);

static Block ReadBlock(const char* text) {
    Block block;
    std::memcpy(&block, text, kBlock);
    return block;
}

// How many of its bytes go on with a character.
static unsigned long CountContinued(Block block) {
    constexpr Block kOnes = 0x0101010101010101;
    return (block >> 7 & ~(block >> 6) & kOnes) * kOnes >> 56;
}

unsigned long CountBeginnings(const char* text, unsigned long start, unsigned long end) {
    constexpr unsigned long kLong = 8 * kBlock;
    unsigned long count = end - start;
    for (; start + kLong <= end; start += kLong) {
        Block all = 0;
        for (unsigned long i = 0; i < kLong; i += kBlock)
            all |= ReadBlock(text + start + i);
        for (unsigned long i = 0; all & 0x8080808080808080 && i < kLong; i += kBlock)
            count -= CountContinued(ReadBlock(text + start + i));
    }
    for (; start + kBlock <= end; start += kBlock)
        count -= CountContinued(ReadBlock(text + start));
    for (; start < end; ++start)
        count -= ContinuesCharacter(text[start]);
    return count;
}

unsigned long CountCharacters(const char* text, unsigned long size) {
    if (!VString::OSIsMultiByte())
        return size;
    if (isAnsiUtf8)
        return (size && ContinuesCharacter(text[0])) + CountBeginnings(text, 0, size);
    unsigned long count = 0;
    for (const char* end = text + size; text < end; ++count)
        text += SizeOfCharacter(text);
    return count;
}

TextMeasures::TextMeasures(const char* text) {
    constexpr unsigned long kShort = 32;
    if (isAnsiUtf8 && !ContinuesCharacter(text[0]))
        for (; size < kShort && text[size]; ++size)
            characters += !ContinuesCharacter(text[size]);
    if (!text[size])
        return;
    size = std::strlen(text);
    characters = CountCharacters(text, size);
}

unsigned long OffsetOfCharacter(const char* text, unsigned long size, unsigned long index) {
    if (!VString::OSIsMultiByte())
        return std::min(size, index);
    unsigned long offset = 0;
    if (isAnsiUtf8 && index) {
        unsigned long begun = size && ContinuesCharacter(text[0]);
        for (unsigned long more; offset + kBlock <= size; offset += kBlock, begun += more)
            if (begun + (more = kBlock - CountContinued(ReadBlock(text + offset))) > index)
                break;
        while (offset < size && (ContinuesCharacter(text[offset]) || begun++ < index))
            ++offset;
        return offset;
    }
    while (index-- && offset < size)
        offset += SizeOfCharacter(text + offset);
    return offset;
}

unsigned long MeasureWholeCharacters(const char* text, unsigned long size, unsigned long room) {
    if (size <= room)
        return size;
    unsigned long fitting = 0;
    for (unsigned long next; (next = fitting + SizeOfCharacter(text + fitting)) <= room;)
        fitting = next;
    return fitting;
}

unsigned long MeasureCharacters(const char* text, unsigned long count) {
    if (IsToEnd(count))
        return std::strlen(text);
    if (!VString::OSIsMultiByte()) {
        // A text that was just written, such as a number, is read as it was written: byte by byte.
        constexpr unsigned long kShort = 16;
        if (count <= kShort)
            return std::find(text, text + count, 0) - text;
        const void* end = std::memchr(text, 0, count);
        return end ? static_cast<const char*>(end) - text : count;
    }
    const char* end = text;
    while (count-- && *end)
        end += SizeOfCharacter(end);
    return end - text;
}

int CompareAnsi(const char* a, const char* b, bool caseSensitive, unsigned long maxLength) {
    if (!caseSensitive)
        return ::_mbsnicmp(a, b, maxLength);
    // The order of bytes in UTF-8 is that of the characters.
    if (isAnsiUtf8 && IsToEnd(maxLength))
        return std::strcmp(a, b);
    return VString::OSIsMultiByte() ? ::_mbsncmp(a, b, maxLength) : std::strncmp(a, b, maxLength);
}

unsigned long FindAnsi(const char* text, unsigned long size, const char* pattern,
                       unsigned long patternSize, unsigned long start, bool caseSensitive) {
    const unsigned long first = OffsetOfCharacter(text, size, start);
    if (patternSize > size - first || first == size)
        return VString::kNotFound;
    const unsigned long last = size - patternSize;
    unsigned long found = first;
    if (caseSensitive && (isAnsiUtf8 || !VString::OSIsMultiByte()))
        found = std::string_view(text, size).find(pattern, first, patternSize);
    else
        while (found <= last && (caseSensitive ? std::memcmp(text + found, pattern, patternSize)
                                               : ::_mbsnbicmp(text + found, pattern, patternSize)))
            found += SizeOfCharacter(text + found);
    return found <= last ? start + CountCharacters(text + first, found - first)
                         : VString::kNotFound;
}
