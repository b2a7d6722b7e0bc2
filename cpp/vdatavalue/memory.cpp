#include "vdatavalue/memory.h"

#include <new>

bool VDVMemory::Allocate(unsigned long size) {
    delete[] fOwn;
    fData = fOwn = size ? new (std::nothrow) char[size] : nullptr;
    fSize = fOwn ? size : 0;
    return fSize == size;
}

void VDVMemory::Bind(void* data) {
    delete[] fOwn;
    fOwn = nullptr;
    fData = static_cast<char*>(data);
}

bool VDVMemory::Acquire() {
    if (!IsBound())
        return false;
    fOwn = fData;
    return true;
}
