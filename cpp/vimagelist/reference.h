#pragma once

#include "commctrl.h"
#include "vobject.h"

// What copies of an image list share: the list, and the drag that was started with it.
class VImageListReference final : public VReferenceObject {
public:
    VImageListReference(HIMAGELIST handle, bool owns, unsigned int flags, int grow)
        : handle(handle), owns(owns), flags(flags), grow(grow) {}
    ~VImageListReference() override {
        if (isDragging)
            ::ImageList_EndDrag();
        if (owns)
            ::ImageList_Destroy(handle);
    }

    const HIMAGELIST handle;
    bool owns;
    const unsigned int flags;  // these two are for duplicates
    const int grow;

    bool isDragging = false;
    HWND dragWindow = nullptr;  // that was entered
};
