/*
 * Assigns picture wrappers and draws through one, handing the device context over as an int and
 * the bounds as a plain RECT.
 */
#include "volepicture.h"
#include "vvalues.h"

VPictureDisp& VPictureDisp::operator=(const VPictureDisp& other) {
    if (this != &other && !Create(other.GetDispatchInterface(), true))
        Destroy();
    return *this;
}

bool VPictureDisp::Render(HDC dc, long x, long y, long cx, long cy, long xSrc, long ySrc,
                          long cxSrc, long cySrc, VRect& bounds) {
    RECT rect = bounds.GetRECT();
    if (!VPictureMembers::Render(static_cast<int>(reinterpret_cast<uintptr_t>(dc)), x, y, cx, cy,
                                 xSrc, ySrc, cxSrc, cySrc, &rect))
        return false;
    // The caller's bounds change after a successful call; a failed one leaves them as they were.
    bounds.SetRECT(rect);
    return true;
}

_Picture& _Picture::operator=(const IDispatch* picture) {
    Create(picture, true);
    return *this;
}

_Picture& _Picture::operator=(const VVariant& picture) {
    return *this = static_cast<IDispatch*>(picture);
}
