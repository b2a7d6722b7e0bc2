#include "vstring/characters.h"

#include <algorithm>
#include <string_view>

#include "mbstring.h"

unsigned long CountCharacters(const char* text, unsigned long size) {
    if (!VString::OSIsMultiByte())
        return size;
    unsigned long count = 0;
    for (const char* end = text + size; text < end; ++count)
        text += SizeOfCharacter(text);
    return count;
}

unsigned long OffsetOfCharacter(const char* text, unsigned long size, unsigned long index) {
    if (!VString::OSIsMultiByte())
        return std::min(size, index);
    unsigned long offset = 0;
    while (index-- && offset < size)
        offset += SizeOfCharacter(text + offset);
    return offset;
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
    return VString::OSIsMultiByte() ? ::_mbsncmp(a, b, maxLength) : std::strncmp(a, b, maxLength);
}

unsigned long FindAnsi(const char* text, unsigned long size, const char* pattern,
                       unsigned long patternSize, unsigned long start, bool caseSensitive) {
    unsigned long offset = OffsetOfCharacter(text, size, start);
    if (offset == size)
        return VString::kNotFound;
    if (caseSensitive && !VString::OSIsMultiByte())
        return std::string_view(text, size).find(pattern, start, patternSize);
    for (unsigned long index = start; patternSize <= size - offset; ++index) {
        const char* place = text + offset;
        if (caseSensitive ? !std::memcmp(place, pattern, patternSize)
                          : !::_mbsnbicmp(place, pattern, patternSize))
            return index;
        offset += SizeOfCharacter(place);
    }
    return VString::kNotFound;
}
