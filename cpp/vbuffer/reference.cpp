#include <new>

#include "vbuffer.h"

VBufferReference::VBufferReference(unsigned long size, unsigned char* data, bool owns)
    : fSize(size), fRoom(size), fData(data), fOwns(owns) {
    Reference();
}

VBufferReference::~VBufferReference() {
    if (fOwns)
        delete[] fData;
}

VBufferReference* VBufferReference::Allocate(unsigned long size) {
    auto* data = new (std::nothrow) unsigned char[size];
    VBufferReference* made = data ? Allocate(size, data, true) : nullptr;
    if (!made)
        delete[] data;
    return made;
}

VBufferReference* VBufferReference::Allocate(unsigned long size, unsigned char* data, bool owns) {
    return new VBufferReference(size, data, owns);
}
