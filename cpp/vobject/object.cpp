#include <functional>
#include <memory>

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

// The object begins somewhere within a larger block, whose address stands before it.
static void* AllocateAligned(std::size_t size, std::align_val_t alignment, bool array) {
    const auto step = static_cast<std::size_t>(alignment);
    std::size_t room = size + step;
    void* const block = VMemory::Allocate(room + sizeof block, array);
    if (!block)
        return nullptr;
    void* object = static_cast<char*>(block) + sizeof block;
    std::align(step, size, object, room);
    static_cast<void**>(object)[-1] = block;
    return object;
}

static void DeallocateAligned(void* object, bool array) {
    if (object)
        VMemory::Deallocate(static_cast<void**>(object)[-1], array);
}

void* VObject::operator new(std::size_t size, std::align_val_t alignment) noexcept {
    return AllocateAligned(size, alignment, false);
}

void* VObject::operator new[](std::size_t size, std::align_val_t alignment) noexcept {
    return AllocateAligned(size, alignment, true);
}

void VObject::operator delete(void* object, std::align_val_t) noexcept {
    DeallocateAligned(object, false);
}

void VObject::operator delete[](void* objects, std::align_val_t) noexcept {
    DeallocateAligned(objects, true);
}
