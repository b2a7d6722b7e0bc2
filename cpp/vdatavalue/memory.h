#pragma once

#include "vobject.h"

// The bytes of a value without a fixed size: its own, or those of its caller that it is bound to.
class VDVMemory {
public:
    VDVMemory() = default;
    VDVMemory(const VDVMemory&) = delete;
    VDVMemory& operator=(const VDVMemory&) = delete;
    ~VDVMemory() { delete[] fOwn; }

    char* GetData() const { return fData; }
    unsigned long GetSize() const { return fSize; }
    bool IsBound() const { return fData != fOwn; }

    // New bytes of the value's own, of no particular value; none when there is no memory.
    bool Allocate(unsigned long size);

    // Tells how many bytes the value is bound to.
    void SetBoundSize(unsigned long size) { fSize = size; }
    void Bind(void* data);

    // Makes the caller's bytes the value's own.
    bool Acquire();

private:
    char* fOwn = nullptr;
    char* fData = nullptr;
    unsigned long fSize = 0;
};
