#include "vcolor.h"

#include <gtest/gtest.h>

#include "winuser.h"

namespace {

TEST(VColor, ReadsAsRedGreenAndBlue) {
    struct {
        VColor color;
        unsigned long rgb;
    } cases[] = {
        {VColor(1, 2, 3), 0x030201},
        {VColorValue::Red, 0x0000FF},
        {VColorValue::DarkCyan, 0x808000},
        {VColorValue::MenuBackground, GetSysColor(COLOR_MENU)},
        {VColorValue::WindowText, GetSysColor(COLOR_WINDOWTEXT)},
        {VColorValue::InfoBackground, GetSysColor(COLOR_INFOBK)},
        {VColorValue::ButtonText, GetSysColor(COLOR_BTNTEXT)},
        {VColorValue::FieldFrame, GetSysColor(COLOR_FIELDFRAME)},
        {VColorValue::Inherited, 0xFFFFFF},
        {VColor(), 0xFFFFFF},
    };
    for (auto& c : cases)
        EXPECT_EQ(c.color.GetRGB(), c.rgb) << static_cast<int>(c.color.GetColorValue());
    EXPECT_EQ(cases[0].color.GetGreen(), 2);
}

TEST(VColor, BecomesExplicitWhenAComponentIsSet) {
    VColor color = VColorValue::InfoBackground;
    color.SetBlue(5);
    EXPECT_EQ(color, VColor(0xFF, 0xFF, 5));
}

TEST(VColor, IsComparedByName) {
    EXPECT_NE(VColor(VColorValue::Black), VColor(0, 0, 0));
    EXPECT_NE(VColor(VColorValue::Window), VColor(VColorValue::ControlBackground));
    VColor color(1, 2, 3);
    for (int value : {44, -1, -3}) {
        color.SetColorValue(static_cast<VColorValue>(value));
        EXPECT_EQ(color, VColor(VColorValue::None));
    }
}

}  // namespace
