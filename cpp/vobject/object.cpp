#include <functional>

#include "vmemory.h"
#include "vobject.h"
#include "winbase.h"

unsigned long VGetClassID(const char* name) {
    return ::AddAtom(name);
}

unsigned long VObject::ClassID() {
    static std::atomic<unsigned long> id;
    return id ? id.load() : id = VGetClassID("VObject");
}

const char* VObject::GetClassName() const {
    return "VObject";
}

unsigned long VObject::GetClassID() const {
    return ClassID();
}

bool VObject::IsInstanceOf(unsigned long id) const {
    return id == ClassID();
}

bool VObject::IsInstanceOf(const char* name) const {
    return IsInstanceOf(VGetClassID(name));
}

bool VObject::IsDerivedFrom(unsigned long id) const {
    return id == ClassID();
}

bool VObject::IsDerivedFrom(const char* name) const {
    return IsDerivedFrom(VGetClassID(name));
}

void* VObject::GetInterface(const char*) const {
    return const_cast<VObject*>(this);
}

int VObject::CompareToSelf(const VObject& other) const {
    if (this == &other)
        return 0;
    return std::less<const VObject*>()(this, &other) ? -1 : 1;
}

void* VObject::operator new(std::size_t size) noexcept {
    return VMemory::Allocate(size, false);
}

void* VObject::operator new(std::size_t size, const char* file, const char* function,
                            unsigned long line) noexcept {
    return VMemory::Allocate(size, false, file, function, line);
}

void* VObject::operator new[](std::size_t size) noexcept {
    return VMemory::Allocate(size, true);
}

void* VObject::operator new[](std::size_t size, const char* file, const char* function,
                              unsigned long line) noexcept {
    return VMemory::Allocate(size, true, file, function, line);
}

void VObject::operator delete(void* object) noexcept {
    VMemory::Deallocate(object, false);
}

void VObject::operator delete[](void* objects) noexcept {
    VMemory::Deallocate(objects, true);
}
