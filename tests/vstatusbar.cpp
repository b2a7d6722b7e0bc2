#include "vstatusbar.h"

#include <gtest/gtest.h>

#include "commctrl.h"
#include "events.h"
#include "varray.h"
#include "vform.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

struct VStatusBarTest : testing::Test {
    VStatusBarTest() {
        form.Create(nullptr, VRect(100, 100, 400, 300));
        form.SetHintText("Ready");
        form.CreateStatusBar();
        HandleMessages();
    }

    VForm form;
};

TEST_F(VStatusBarTest, ShowsTheHintsOfItsForm) {
    VStatusBar& bar = *form.GetStatusBar();
    EXPECT_EQ(bar.GetText(), "Ready");
    form.SetHintText("Saves the order");
    EXPECT_EQ(bar.GetText(0), "Saves the order");

    VWindow contents;
    contents.Create(&form, VRect(), "", WS_CHILD | WS_VISIBLE, 0);
    form.SetClientWindow(&contents);
    auto expectBelow = [&] {
        const VRect all = form.GetClientRectangle(), strip = bar.GetRectangle();
        EXPECT_EQ(strip.y + strip.height, all.height);
        EXPECT_EQ(strip.width, all.width);
        EXPECT_EQ(contents.GetRectangle(), VRect(0, 0, all.width, strip.y));
    };
    expectBelow();
    form.Move(VRect(100, 100, 500, 200));
    HandleMessages();
    expectBelow();
}

TEST_F(VStatusBarTest, KeepsItsPartsInANewWindow) {
    VStatusBar& bar = *form.GetStatusBar();
    VArray<long> edges;
    edges.SetCount(3);
    edges[0] = 100;
    edges[1] = 200;
    edges[2] = -1;
    EXPECT_TRUE(bar.SetItemEdges(edges));
    EXPECT_TRUE(bar.SetText(1, "x", SBT_POPOUT));
    EXPECT_FALSE(bar.SetText(3, "x"));
    EXPECT_TRUE(bar.SetText(255, "All"));
    EXPECT_TRUE(bar.SetSimpleMode(true));
    const HWND before = bar.GetHandle();
    EXPECT_TRUE(bar.SetStyle(bar.GetStyle() & ~SBARS_SIZEGRIP, true));
    EXPECT_NE(bar.GetHandle(), before);

    const VArray<long> found = bar.GetItemEdges();
    ASSERT_EQ(found.GetCount(), 3);
    for (int i = 0; i < 3; i++)
        EXPECT_EQ(found[i], edges[i]);
    EXPECT_EQ(bar.GetText(0), "Ready");
    EXPECT_EQ(bar.GetText(1), "x");
    EXPECT_EQ(bar.GetType(1), SBT_POPOUT);
    EXPECT_EQ(bar.GetLength(2), 0u);
    EXPECT_TRUE(bar.GetSimpleMode());
    EXPECT_EQ(bar.GetText(255), "All");
    EXPECT_EQ(bar.GetRectangle(1).x, 100);
    EXPECT_EQ(bar.GetRectangle(3), VRect(-1, -1, -1, -1));
}

TEST_F(VStatusBarTest, HasTheSizeThatAHandlerWants) {
    Events events;
    VStatusBar& bar = *form.GetStatusBar();
    EXPECT_EQ(bar.CalculateSize(VRect(1, 2, 3, 4), false), bar.GetRectangle());
    events.On<VCalculateSizeEventData>(bar, CalculateSizeEvent, [](auto& data) {
        data.rectangle.height = 50;
        return true;
    });
    EXPECT_EQ(bar.CalculateSize(VRect(1, 2, 3, 4), false), VRect(1, 2, 3, 50));
    bar.SetMinimumHeight(40);
    EXPECT_EQ(bar.GetHeight(), 40);
}

}  // namespace
