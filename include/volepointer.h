// A counted pointer to an interface.
#pragma once

#include <utility>

// Adds a reference of its own and releases it at the end; the caller keeps theirs.
template <class I>
class VOlePointer {
public:
    VOlePointer(I* object = nullptr) : fObject(object) {
        if (fObject)
            fObject->AddRef();
    }
    VOlePointer(const VOlePointer& other) : VOlePointer(other.fObject) {}
    ~VOlePointer() {
        if (fObject)
            fObject->Release();
    }
    // The parameter already counts the new object, and releases the old one when it ends.
    VOlePointer& operator=(VOlePointer other) noexcept {
        std::swap(fObject, other.fObject);
        return *this;
    }

    // Adds no reference for the caller.
    I* Get() const { return fObject; }
    I* operator->() const { return fObject; }
    explicit operator bool() const { return fObject; }

private:
    I* fObject;
};
