#include "vgdi.h"

#include <gtest/gtest.h>

#include "varray.h"
#include "vbitmap.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vfont.h"
#include "vicon.h"
#include "vimagelist.h"
#include "vmetafile.h"
#include "vpalette.h"

namespace {

template <class T>
void AssignToItself(T object) {
    const auto handle = object.GetHandle();
    ASSERT_NE(handle, nullptr) << object.GetClassName();
    const T& same = object;
    object = same;
    EXPECT_EQ(object.GetHandle(), handle) << object.GetClassName();
}

TEST(DrawingClasses, KeepTheirHandlesWhenTheyAreAssignedToThemselves) {
    const VColor red(255, 0, 0);
    VArray<VColor> colors;
    colors.SetCount(1);
    colors[0] = red;
    AssignToItself(VBitmap(2, 2, 1, 32));
    AssignToItself(VBrush(red));
    AssignToItself(VPen(red));
    AssignToItself(VFont("Arial"));
    AssignToItself(VPalette(colors));
    AssignToItself(VIcon(VStockIcon::Hand));
    AssignToItself(VCursor(VStockCursor::Arrow));
    AssignToItself(VImageList(16, 16, 0, 1, 1));
    AssignToItself(VInfoCanvas("DISPLAY", nullptr, nullptr));
    AssignToItself(VCanvas("DISPLAY", nullptr, nullptr));
    AssignToItself(VDisplayCanvas("DISPLAY", nullptr, nullptr));
    VMetafile metafile;
    metafile.Close(true);
    AssignToItself(metafile);
}

}  // namespace
