#include "vwindow/dragging.h"

#include "resourceids.h"
#include "vapplication.h"
#include "vbitmap.h"
#include "vdragdrop.h"
#include "vresourceid.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

// Selects a bitmap into a context of its own.
class Picture {
public:
    explicit Picture(HBITMAP bitmap) : fPrevious(::SelectObject(fContext, bitmap)) {
        ::GetObject(bitmap, sizeof fInfo, &fInfo);
    }
    ~Picture() {
        ::SelectObject(fContext, fPrevious);
        ::DeleteDC(fContext);
    }
    int GetWidth() const { return fInfo.bmWidth; }
    int GetHeight() const { return fInfo.bmHeight; }

    // Puts a sign into the lower right corner above a height; black without a sign.
    void Stamp(const Picture& sign, int bottom, DWORD operation) {
        ::BitBlt(fContext, GetWidth() - sign.GetWidth(), bottom - sign.GetHeight(), sign.GetWidth(),
                 sign.GetHeight(), sign.fContext, 0, 0, operation);
    }

private:
    const HDC fContext = ::CreateCompatibleDC(nullptr);
    const HGDIOBJ fPrevious;
    BITMAP fInfo = {};
};

VCursor MakeCursor(HCURSOR base, int signID) {
    const VBitmap signBitmap(VResourceID(signID), VApplication::GetLibraryModule().GetHandle());
    ICONINFO icon;
    if (!signBitmap.GetValid() || !::GetIconInfo(base, &icon))
        return {};
    {
        const Picture sign(signBitmap.GetHandle());
        Picture mask(icon.hbmMask);
        if (icon.hbmColor) {
            mask.Stamp(sign, mask.GetHeight(), BLACKNESS);
            Picture(icon.hbmColor).Stamp(sign, mask.GetHeight(), SRCCOPY);
        } else {
            // The mask's upper half tells what is opaque, and the lower one holds the picture.
            mask.Stamp(sign, mask.GetHeight() / 2, BLACKNESS);
            mask.Stamp(sign, mask.GetHeight(), SRCCOPY);
        }
    }
    VCursor made(::CreateIconIndirect(&icon), true);
    ::DeleteObject(icon.hbmMask);
    if (icon.hbmColor)
        ::DeleteObject(icon.hbmColor);
    return made;
}

HCURSOR GetUsualCursor(unsigned int effect) {
    const char* name = effect & kDragMove   ? "CURMOVE"
                       : effect & kDragLink ? "CURLINK"
                       : effect & kDragCopy ? "CURCOPY"
                                            : "CURNONE";
    return ::LoadCursor(VApplication::GetLibraryModule().GetHandle(), name);
}

}  // namespace

DragCursors::DragCursors() {
    const HCURSOR now = ::GetCursor();
    fMove.Create(now ? now : ::LoadCursor(nullptr, IDC_ARROW), false);
    fCopy = MakeCursor(fMove.GetHandle(), kDragCopySign);
    fLink = MakeCursor(fMove.GetHandle(), kDragLinkSign);
}

DragCursors::~DragCursors() {
    ::SetCursor(fMove.GetHandle());
}

void DragCursors::Show(unsigned int effect) const {
    const VCursor none;
    const VCursor& cursor = effect & kDragMove   ? fMove
                            : effect & kDragLink ? fLink
                            : effect & kDragCopy ? fCopy
                                                 : none;
    ::SetCursor(cursor.GetValid() ? cursor.GetHandle() : GetUsualCursor(effect));
}
