// What buttons and statics show in place of a text.
#pragma once

#include "windef.h"
#include "winuser.h"

namespace platform {

struct Image {
    // The system's size for icons and cursors; none for metafiles, which fill any.
    SIZE GetSize() const;
    void Draw(HDC dc, const RECT& place, bool isDisabled = false) const;

    HANDLE handle = nullptr;   // not owned
    UINT kind = IMAGE_BITMAP;  // an IMAGE_ number
};

}  // namespace platform
