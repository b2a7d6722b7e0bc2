#include <gtest/gtest.h>

#include "pictures.h"

namespace {

TEST(Edges, TakeTheirSidesOffTheArea) {
    const struct {
        UINT edge, flags;
        RECT inside;
    } kCases[] = {{EDGE_SUNKEN, BF_RECT, {2, 2, 18, 8}},
                  {BDR_SUNKENOUTER, BF_RECT, {1, 1, 19, 9}},
                  {EDGE_ETCHED, BF_TOP, {0, 2, 20, 10}},
                  {EDGE_RAISED, BF_RIGHT | BF_BOTTOM, {0, 0, 18, 8}}};
    for (const auto& each : kCases) {
        Drawing drawing(20, 10);
        RECT area{0, 0, 20, 10};
        EXPECT_TRUE(DrawEdge(drawing, &area, each.edge, each.flags));
        EXPECT_EQ(area.right, 20);
        EXPECT_TRUE(DrawEdge(drawing, &area, each.edge, each.flags | BF_ADJUST));
        EXPECT_TRUE(EqualRect(&area, &each.inside));
    }
}

TEST(Edges, LookAsThoseOfWindows) {
    Drawing sheet(360, 130);
    RECT all{0, 0, 360, 130};
    FillRect(sheet, &all, GetSysColorBrush(COLOR_BTNFACE));
    int x = 8;
    for (UINT edge : {EDGE_RAISED, EDGE_SUNKEN, EDGE_ETCHED, EDGE_BUMP, BDR_SUNKENOUTER}) {
        RECT area{x, 8, x + 40, 28};
        DrawEdge(sheet, &area, edge, BF_RECT | (edge == EDGE_BUMP ? BF_MIDDLE | BF_MONO : 0));
        x += 48;
    }
    const std::vector<std::vector<UINT>> kKinds = {
        {DFCS_CAPTIONCLOSE, DFCS_CAPTIONMIN, DFCS_CAPTIONMAX, DFCS_CAPTIONRESTORE,
         DFCS_CAPTIONHELP},
        {DFCS_MENUARROW, DFCS_MENUCHECK, DFCS_MENUBULLET},
        {DFCS_SCROLLUP, DFCS_SCROLLDOWN, DFCS_SCROLLLEFT, DFCS_SCROLLRIGHT, DFCS_SCROLLCOMBOBOX,
         DFCS_SCROLLSIZEGRIP},
        {DFCS_BUTTONCHECK, DFCS_BUTTONRADIO, DFCS_BUTTON3STATE, DFCS_BUTTONPUSH}};
    int y = 36;
    for (UINT how : {UINT{0}, DFCS_CHECKED, DFCS_PUSHED, DFCS_INACTIVE}) {
        x = 8;
        for (UINT type = 0; type < kKinds.size(); type++)
            for (UINT kind : kKinds[type]) {
                RECT area{x, y, x + 16, y + 16};
                EXPECT_TRUE(DrawFrameControl(sheet, &area, type + 1, kind | how));
                x += 19;
            }
        y += 22;
    }
    RECT none{};
    EXPECT_FALSE(DrawFrameControl(sheet, &none, 9, 0));
    EXPECT_TRUE(sheet.IsStoredAs("edges"));
}

}  // namespace
