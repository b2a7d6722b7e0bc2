#include "vobject.h"

long VReferenceObject::GetReferenceCount() const {
    return fReferenceCount;
}

void VReferenceObject::ReinitSelf() {
    fReferenceCount = 0;
}

void VReferenceObject::DeleteSelf() {
    delete this;
}
