#include "vquerycursor/bookmark.h"

#include <bit>
#include <cstring>

Bookmark Bookmark::From(const void* bytes, ULONG size) {
    if (!bytes || (size != 1 && size != kLongest))
        return {};
    uint32_t parts[2]{};
    std::memcpy(parts, bytes, size);
    const auto kind = static_cast<BYTE>(parts[0]);
    const bool isRight = size == 1 ? kind >= Current && kind <= AfterLast : kind >= Column;
    if (!isRight)
        return {};
    return {static_cast<Kind>(kind), parts[1]};
}

Bookmark Bookmark::FromNumber(const void* bytes, ULONG size) {
    const Bookmark bookmark = From(bytes, size);
    if (bookmark.kind != None || !bytes || !std::has_single_bit(size) || size > kLongest)
        return bookmark;
    uint32_t parts[2]{};
    std::memcpy(parts, bytes, size);
    const uint32_t number = parts[0] ? parts[0] : parts[1];
    return {number <= AfterLast ? static_cast<Kind>(number) : None};
}

ULONG Bookmark::CopyTo(void* bytes) const {
    const uint32_t parts[]{kind, value};
    const ULONG size = kind < Column ? 1 : kLongest;
    std::memcpy(bytes, parts, size);
    return size;
}
