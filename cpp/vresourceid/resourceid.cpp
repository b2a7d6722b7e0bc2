#include "vresourceid.h"

#include <cstring>

#include "vmemory.h"

static bool IsNumber(const char* name) {
    return reinterpret_cast<uintptr_t>(name) < 0x10000;
}

VResourceID& VResourceID::operator=(const VResourceID& other) {
    Create(other);
    return *this;
}

bool VResourceID::Create(int number) {
    Clear();
    fName = reinterpret_cast<const char*>(uintptr_t{static_cast<uint16_t>(number)});
    return true;
}

bool VResourceID::Create(const char* name) {
    if (!name) {
        Clear();
        return fName;
    }
    if (IsNumber(name))
        return Create(static_cast<int>(reinterpret_cast<uintptr_t>(name)));
    // The name may be the one that this identifier has.
    unsigned long size = std::strlen(name) + 1;
    void* copy = VMemory::Allocate(size, true);
    if (copy)
        std::memcpy(copy, name, size);
    Clear();
    fName = static_cast<const char*>(copy);
    return fName;
}

bool VResourceID::Create(const VResourceID& other) {
    return IsNumber(other.fName) ? Create(static_cast<int>(other.GetNumber()))
                                 : Create(other.fName);
}

void VResourceID::Clear() {
    if (IsNumber(fName))
        return;
    VMemory::Deallocate(const_cast<char*>(fName), true);
    fName = nullptr;
}

unsigned int VResourceID::GetNumber() const {
    return IsNumber(fName) ? static_cast<unsigned int>(reinterpret_cast<uintptr_t>(fName)) : 0;
}
