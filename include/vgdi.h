// How the wrappers of drawing objects hold their handles.
#pragma once

#include <utility>

#include "vobject.h"

#pragma GCC visibility push(default)

class VGDIReference;

// A handle that all copies share. With the last of them the object is deleted, if it was given to
// them to own. Copies may be held by different threads.
class VGDIHandle {
public:
    // How an owned object is deleted.
    using Destroy = BOOL (*)(HGDIOBJ);

    VGDIHandle() = default;
    // Stays null when there is no memory; an owned object is deleted then. That is done by
    // DeleteObject, unless another function is given.
    VGDIHandle(HGDIOBJ handle, bool owns, Destroy destroy = nullptr);
    VGDIHandle(const VGDIHandle& other);
    VGDIHandle(VGDIHandle&& other) noexcept
        : fReference(std::exchange(other.fReference, nullptr)) {}
    ~VGDIHandle();
    VGDIHandle& operator=(VGDIHandle other) noexcept {
        std::swap(fReference, other.fReference);
        return *this;
    }

    HGDIOBJ Get() const;
    bool operator==(const VGDIHandle& other) const { return Get() == other.Get(); }

    // Whether a pen, brush or font can be selected into a context, or may be null when it is. The
    // thread's error code is 0 afterwards.
    static bool IsSelectable(HGDIOBJ handle, bool nullAllowed);

private:
    VGDIReference* fReference = nullptr;
};

#pragma GCC visibility pop
