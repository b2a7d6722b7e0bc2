#include "vbrush.h"

#include <gtest/gtest.h>

#include "wingdi.h"
#include "winuser.h"

namespace {

TEST(VBrush, SharesTheHandlesOfColoursWithNames) {
    EXPECT_EQ(VBrush(VColorValue::Red), VBrush(VColorValue::Red));
    EXPECT_NE(VBrush(VColorValue::Red), VBrush(VColorValue::Green));
    EXPECT_NE(VBrush(VColor(1, 2, 3)), VBrush(VColor(1, 2, 3)));
    EXPECT_EQ(VBrush(VColorValue::Window).GetHandle(), GetSysColorBrush(COLOR_WINDOW));
    EXPECT_EQ(VBrush(VColorValue::None), VBrush::GetInvisibleBrush());
    EXPECT_NE(VBrush(VColorValue::Red, VBrushPattern::Cross), VBrush(VColorValue::Red));
}

TEST(VBrush, DeletesItsHandleWithTheLastCopy) {
    const HBRUSH handle = CreateSolidBrush(0x123456);
    VBrush brush(handle, true);
    VBrush copy = brush;
    {
        VBrush guest(handle, false);
        EXPECT_EQ(guest, brush);
    }
    brush.Clear();
    EXPECT_TRUE(VBrush::IsValidHandle(handle, false));
    copy = VBrush::GetNullBrush();
    EXPECT_FALSE(VBrush::IsValidHandle(handle, false));
    EXPECT_TRUE(VBrush::IsValidHandle(nullptr, true));
}

TEST(VBrush, RefusesUnknownStockObjects) {
    VBrush brush(VBStockBrush::White);
    EXPECT_FALSE(brush.Create(static_cast<VBStockBrush>(6)));
    EXPECT_EQ(brush, VBrush::GetNullBrush());
    VPen pen(VPStockPen::White);
    EXPECT_FALSE(pen.Create(static_cast<VPStockPen>(5)));
    EXPECT_EQ(pen, VPen::GetNullPen());
}

TEST(VPen, HasAStyle) {
    struct {
        VPStyle style;
        UINT expected;
    } cases[] = {{VPStyle::Dot, PS_DOT}, {static_cast<VPStyle>(9), PS_SOLID}};
    for (auto& c : cases) {
        LOGPEN pen;
        GetObject(VPen(VColorValue::Blue, 3, c.style).GetHandle(), sizeof pen, &pen);
        EXPECT_EQ(pen.lopnStyle, c.expected);
        EXPECT_EQ(pen.lopnWidth.x, 3);
        EXPECT_EQ(pen.lopnColor, RGB(0, 0, 255));
    }
}

}  // namespace
