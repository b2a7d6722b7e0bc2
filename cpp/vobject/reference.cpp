#include "vobject.h"

VReferenceObject::~VReferenceObject() {
    fReferenceCount = 0;
}

long VReferenceObject::GetReferenceCount() const {
    return fReferenceCount;
}

long VReferenceObject::Reference() {
    return ++fReferenceCount;
}

long VReferenceObject::Unreference() {
    long count = --fReferenceCount;
    if (count <= 0)
        DeleteSelf();
    return count;
}

void VReferenceObject::ReinitSelf() {
    fReferenceCount = 0;
}

void VReferenceObject::DeleteSelf() {
    delete this;
}
