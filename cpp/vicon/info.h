#pragma once

#include "vvalues.h"
#include "wingdi.h"
#include "winuser.h"

// What the system tells about an icon or a cursor, with the bitmaps that it makes for that. All
// zero when there is none.
class VIconInfo : public ICONINFO {
public:
    explicit VIconInfo(HICON icon) : ICONINFO{} { ::GetIconInfo(icon, this); }
    VIconInfo(const VIconInfo&) = delete;
    VIconInfo& operator=(const VIconInfo&) = delete;
    ~VIconInfo() {
        ::DeleteObject(hbmMask);
        ::DeleteObject(hbmColor);
    }

    explicit operator bool() const { return hbmMask; }

    // A mask without colours has the picture below it.
    VSize GetSize() const {
        const BITMAP mask = Describe(hbmMask);
        return {mask.bmWidth, hbmColor ? mask.bmHeight : mask.bmHeight / 2};
    }

    unsigned int GetBitCount() const { return hbmColor ? Describe(hbmColor).bmBitsPixel : 1; }

private:
    static BITMAP Describe(HBITMAP bitmap) {
        BITMAP description{};
        ::GetObject(bitmap, sizeof description, &description);
        return description;
    }
};
