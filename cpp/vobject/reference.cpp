#include "vobject.h"

VReferenceObject::~VReferenceObject() {
    fReferenceCount = 0;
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
