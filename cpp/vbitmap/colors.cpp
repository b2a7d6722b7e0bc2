#include "vbitmap.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "wingdi.h"

bool VBitmap::MapColor(const VColor& from, const VColor& to) {
    constexpr DWORD kBrushWhereSourceIsWhite = 0xE20746;
    BITMAP description = {};
    if (GetValid())
        ::GetObject(GetHandle(), sizeof description, &description);
    if (description.bmPlanes * description.bmBitsPixel <= 1)
        return false;

    const VRect all(0, 0, description.bmWidth, description.bmHeight);
    const VBitmap mask(all.width, all.height, 1, 1);
    VCanvas picture(VCanvas(), true);
    VCanvas matches(VCanvas(), true);
    if (!mask.GetValid() || !picture.SetBitmap(*this) || !matches.SetBitmap(mask))
        return false;
    picture.SetBackColor(from);
    matches.DrawFromCanvas(all, picture, SRCCOPY);

    // The brush of a colour with a name may be one that only comes near it.
    VColor exact;
    exact.SetRGB(to.GetRGB());
    picture.SetBackColor(VColorValue::White);
    picture.SetBrush(VBrush(exact));
    return picture.DrawFromCanvas(all, matches, kBrushWhereSourceIsWhite);
}
