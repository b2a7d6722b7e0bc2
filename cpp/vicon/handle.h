// The system's icons and cursors: how they are held, described and made.
#pragma once

#include "vgdi.h"
#include "vicon.h"
#include "vvalues.h"
#include "windef.h"
#include "wingdi.h"
#include "winuser.h"

// What icons and cursors hold: the system destroys both in the same way.
inline VGDIHandle HoldIcon(HICON handle, bool owns) {
    return VGDIHandle(handle, owns,
                      [](HGDIOBJ icon) { return ::DestroyIcon(static_cast<HICON>(icon)); });
}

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

// An icon or a cursor in a size of its own, with the bitmap stretched to it; null on failure.
HICON MakeIcon(const VBitmap& bitmap, VSize size, VPoint hotSpot, VCursorColor color, bool isIcon);

// The image of an ICO file with the most colours up to 16 or, when all have more, with the fewest;
// in its own size. Null unless all images are sound. For systems that can't load such files
// themselves.
HICON ReadIconFile(const char* path);
