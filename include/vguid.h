// The 16 bytes that name a class or an interface to all programs.
#pragma once

#include <cstdint>
#include <cstring>

#include "windef.h"

// Like the platform's own, and compared with it.
struct VGUID {
    uint32_t Data1;
    uint16_t Data2;
    uint16_t Data3;
    uint8_t Data4[8];
};
static_assert(sizeof(VGUID) == sizeof(GUID));

inline bool VIsEqualVGUID(const VGUID& a, const VGUID& b) {
    return std::memcmp(&a, &b, sizeof a) == 0;
}

// The compiler makes the other order of arguments, and !=, from these.
inline bool operator==(const VGUID& a, const VGUID& b) {
    return VIsEqualVGUID(a, b);
}
inline bool operator==(const VGUID& a, const GUID& b) {
    return std::memcmp(&a, &b, sizeof a) == 0;
}
