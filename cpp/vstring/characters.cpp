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
    if (size == 2)
        return (code & 0x1F) << 6 | (first[1] & 0x3F);
    if (size == 3)
        return code << 12 | (first[1] & 0x3F) << 6 | (first[2] & 0x3F);
    return 0xFFFD;  // what has no 16 bits
}

constexpr unsigned long kBlock = sizeof(uint64_t);

// Nearly all text is ASCII. The result is the size of what comes before anything else.
static unsigned long PassAscii(const char* text, unsigned long size) {
    unsigned long passed = 0;
    for (uint64_t block; passed + kBlock <= size; passed += kBlock) {
        std::memcpy(&block, text + passed, kBlock);
        if (block & 0x8080808080808080)
            break;
    }
    while (passed < size && static_cast<signed char>(text[passed]) >= 0)
        ++passed;
    return passed;
}

// Passes at most so many characters, and returns how many there were.
static unsigned long Pass(const char*& text, const char* end, unsigned long most) {
    unsigned long count = 0;
    while (text < end && count < most) {
        const unsigned long plain =
            PassAscii(text, std::min<unsigned long>(end - text, most - count));
        text += plain;
        count += plain;
        for (const unsigned long some = std::min(count + kBlock, most); text < end && count < some;
             ++count)
            text += SizeOfCharacter(text);
    }
    return count;
}

unsigned long CountCharacters(const char* text, unsigned long size) {
    const unsigned long plain = VString::OSIsMultiByte() ? PassAscii(text, size) : size;
    if (plain == size)
        return size;
    const char* rest = text + plain;
    return plain + Pass(rest, text + size, size);
}

unsigned long OffsetOfCharacter(const char* text, unsigned long size, unsigned long index) {
    if (!VString::OSIsMultiByte())
        return std::min(size, index);
    const char* character = text;
    Pass(character, text + size, index);
    return character - text;
}

TextMeasures::TextMeasures(const char* text) {
    constexpr unsigned long kShort = 32;
    for (; size < kShort && text[size]; ++characters)
        size += SizeOfCharacter(text + size);
    if (!text[size])
        return;
    const unsigned long rest = std::strlen(text + size);
    characters += CountCharacters(text + size, rest);
    size += rest;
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
