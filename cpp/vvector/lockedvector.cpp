#include <algorithm>

#include "vvector.h"

namespace {

// Locks two vectors in the order of their addresses, so that two threads with the same two never
// wait for each other.
class LockBoth {
public:
    LockBoth(const VMTVectorBase& a, const VMTVectorBase& b)
        : fFirst(std::min(&a, &b)), fSecond(std::max(&a, &b)) {
        fFirst->Lock();
        fSecond->Lock();
    }
    LockBoth(const LockBoth&) = delete;
    LockBoth& operator=(const LockBoth&) = delete;
    ~LockBoth() {
        fSecond->Unlock();
        fFirst->Unlock();
    }

private:
    const VMTVectorBase* fFirst;
    const VMTVectorBase* fSecond;
};

}  // namespace

VMTVectorBase::~VMTVectorBase() {
    VMTVectorBase::Clear(OwnsElements());
}

VObject* VMTVectorBase::AtIndex(int index) const {
    VSemaphoreLock lock(fLock);
    return VVectorBase::AtIndex(index);
}

void VMTVectorBase::Copy(const VVectorBase& other) {
    VSemaphoreLock lock(fLock);
    VVectorBase::Copy(other);
}

void VMTVectorBase::Copy(const VMTVectorBase& other) {
    if (this == &other)
        return;
    LockBoth lock(*this, other);
    VVectorBase::Copy(other);
}

bool VMTVectorBase::operator==(const VVectorBase& other) const {
    VSemaphoreLock lock(fLock);
    return VVectorBase::operator==(other);
}

bool VMTVectorBase::operator==(const VMTVectorBase& other) const {
    if (this == &other)
        return true;
    LockBoth lock(*this, other);
    return VVectorBase::operator==(other);
}

int VMTVectorBase::Append(VObject* object) {
    VSemaphoreLock lock(fLock);
    return VVectorBase::Append(object);
}

void VMTVectorBase::Clear(bool destroy) {
    VSemaphoreLock lock(fLock);
    VVectorBase::Clear(destroy);
}

int VMTVectorBase::Index(VObject* object) const {
    VSemaphoreLock lock(fLock);
    return VVectorBase::Index(object);
}

int VMTVectorBase::Insert(int index, VObject* object) {
    VSemaphoreLock lock(fLock);
    return VVectorBase::Insert(index, object);
}

VObject* VMTVectorBase::BaseRemove(VObject* object) {
    VSemaphoreLock lock(fLock);
    return VVectorBase::BaseRemove(object);
}

VObject* VMTVectorBase::BaseRemoveAt(int index) {
    VSemaphoreLock lock(fLock);
    return VVectorBase::BaseRemoveAt(index);
}
