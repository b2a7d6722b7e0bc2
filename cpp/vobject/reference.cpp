#include "vobject.h"

VReferenceObject::~VReferenceObject() {
    fReferenceCount.store(0, std::memory_order_relaxed);
}

long VReferenceObject::GetReferenceCount() const {
    return fReferenceCount;
}

void VReferenceObject::ReinitSelf() {
    fReferenceCount = 0;
}

void VReferenceObject::DeleteSelf() {
    delete this;
}
