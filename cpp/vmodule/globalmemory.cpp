#include <cstring>

#include "vmodule.h"
#include "winbase.h"

VGlobalMemory* VGlobalMemory::KeepIfValid(VGlobalMemory* memory) {
    if (memory && memory->GetHandle())
        return memory;
    delete memory;
    return nullptr;
}

VGlobalMemory* VGlobalMemory::Allocate(unsigned long size, unsigned long flags) {
    return KeepIfValid(new VGlobalMemory(size, flags));
}

VGlobalMemory::VGlobalMemory(unsigned long size, unsigned long flags)
    : VGlobalMemory(::GlobalAlloc(static_cast<UINT>(flags), size), true) {}

VGlobalMemory::~VGlobalMemory() {
    while (fLockCount-- > 0)
        ::GlobalUnlock(fHandle);
    if (fOwns && fHandle)
        ::GlobalFree(fHandle);
}

VGlobalMemory* VGlobalMemory::MakeCopy() {
    if (!fHandle)
        return nullptr;
    const unsigned long size = GetSize();
    VGlobalMemory* copy = Allocate(size, ::GlobalFlags(fHandle) & ~GMEM_LOCKCOUNT);
    if (!copy)
        return nullptr;
    if (Lock() && copy->Lock())
        std::memcpy(copy->fData, fData, size);
    copy->Unlock();
    Unlock();
    return copy;
}

long VGlobalMemory::Lock() {
    fData = ::GlobalLock(fHandle);
    return fData ? ++fLockCount : 0;
}

long VGlobalMemory::Unlock() {
    if (fLockCount > 0) {
        ::GlobalUnlock(fHandle);
        if (--fLockCount == 0)
            fData = nullptr;
    }
    return fData ? fLockCount : 0;
}

unsigned long VGlobalMemory::GetSize() const {
    return fHandle ? ::GlobalSize(fHandle) : 0;
}
