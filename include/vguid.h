// The 16 bytes that name a class or an interface to all programs.
#pragma once

#include <cstdint>
#include <cstring>

#include "vforward.h"

struct ITypeInfo;
struct ITypeLib;

// Like the platform's own, and compared with it.
struct VGUID {
    uint32_t Data1;
    uint16_t Data2;
    uint16_t Data3;
    uint8_t Data4[8];

    operator GUID() const {
        GUID id;
        std::memcpy(&id, this, sizeof id);
        return id;
    }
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

// Both forms of an ID, its text in braces, and a class's ProgID, such as "Orders.Application". When
// one of these returns false, the result is unchanged.
class __attribute__((visibility("default"))) VOleWGUIDManager {
public:
    static void VGUIDToGUID(const VGUID& from, GUID& to) { std::memcpy(&to, &from, sizeof to); }
    static void GUIDToVGUID(const GUID& from, VGUID& to) { std::memcpy(&to, &from, sizeof to); }

    static bool GUIDToVString(const GUID& id, VString& text);
    static bool VGUIDToVString(const VGUID& id, VString& text);
    static bool VStringToGUID(const VString& text, GUID& id);
    static bool VStringToVGUID(const VString& text, VGUID& id);

    // False for a class that has none, and for a name that isn't registered.
    static bool GUIDToProgID(const GUID& id, VString& progID);
    static bool VGUIDToProgID(const VGUID& id, VString& progID);
    static bool ProgIDToGUID(const VString& progID, GUID& id);
    static bool ProgIDToVGUID(const VString& progID, VGUID& id);

    // An ID that nobody has.
    static bool GenerateGUID(GUID& id);
    static bool GenerateVGUID(VGUID& id);

    static bool IsNull(const GUID& id) { return VGUID{} == id; }
    static bool IsNull(const VGUID& id) { return VGUID{} == id; }
};

inline bool VOleIsEqualGUID(const GUID& a, const GUID& b) {
    return std::memcmp(&a, &b, sizeof a) == 0;
}

#pragma GCC visibility push(default)

// A registered type library, and the numbers of a type's members by their names. Both answer the
// system's HRESULT.
long VOleLoadRegTypeLib(const GUID& id, unsigned short major, unsigned short minor,
                        unsigned long locale, ITypeLib** library);
long VOleDispGetIDsOfNames(ITypeInfo* type, char16_t** names, unsigned int count, long* dispids);

#pragma GCC visibility pop
