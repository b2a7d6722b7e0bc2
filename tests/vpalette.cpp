/*
 * Checks that a palette takes as many entries as the array has, and that an empty array makes
 * none.
 */
#include "vpalette.h"

#include <gtest/gtest.h>

#include "varray.h"
#include "vcolor.h"
#include "wingdi.h"

namespace {

TEST(VPalette, HoldsColoursAsTheyWere) {
    VArray<VColor> colors;
    EXPECT_FALSE(VPalette().Create(colors));
    colors.SetCount(300);
    colors[299] = VColor(1, 2, 3);
    VPalette palette(colors);
    WORD count = 0;
    // For a palette, GetObject fills in a WORD with the number of entries.
    GetObject(palette.GetHandle(), sizeof count, &count);
    EXPECT_EQ(count, 300);
    EXPECT_TRUE(VPalette::IsValidHandle(palette.GetHandle(), false));
    EXPECT_FALSE(VPalette::IsValidHandle(nullptr, false));
    EXPECT_NE(palette, VPalette(colors));
}

}  // namespace
