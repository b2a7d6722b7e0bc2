#include "vgdi.h"
#include "vgdi/cache.h"
#include "winbase.h"
#include "wingdi.h"
#include "winuser.h"

class VGDIReference final : public VReferenceObject {
public:
    static constexpr VGDICache::Kind kKind = VGDICache::kHandle;

    HGDIOBJ handle = nullptr;
    VGDIHandle::Destroy destroy = nullptr;  // null for an object of somebody else

private:
    void DeleteSelf() override {
        if (destroy)
            destroy(handle);
        VGDICache::Store(kKind, this);
    }
};

VGDIHandle::VGDIHandle(HGDIOBJ handle, bool owns, Destroy destroy) {
    if (!handle)
        return;
    if (!owns)
        destroy = nullptr;
    else if (!destroy)
        destroy = ::DeleteObject;
    fReference = VGDICache::Allocate<VGDIReference>();
    if (fReference) {
        fReference->handle = handle;
        fReference->destroy = destroy;
    } else if (destroy) {
        destroy(handle);
    }
}

VGDIHandle::VGDIHandle(const VGDIHandle& other) : fReference(other.fReference) {
    if (fReference)
        fReference->Reference();
}

VGDIHandle::~VGDIHandle() {
    if (fReference)
        fReference->Unreference();
}

HGDIOBJ VGDIHandle::Get() const {
    return fReference ? fReference->handle : nullptr;
}

bool VGDIHandle::IsSelectable(HGDIOBJ handle, bool nullAllowed) {
    if (!handle)
        return nullAllowed;
    const HDC screen = ::GetDC(nullptr);
    const HGDIOBJ previous = screen ? ::SelectObject(screen, handle) : nullptr;
    if (previous)
        ::SelectObject(screen, previous);
    if (screen)
        ::ReleaseDC(nullptr, screen);
    ::SetLastError(0);
    return previous || !screen;
}
