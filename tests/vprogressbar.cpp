#include "vprogressbar.h"

#include <gtest/gtest.h>

#include <string>

#include "events.h"
#include "testing.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vform.h"
#include "windows.h"

namespace {

struct ProgressBarTest : testing::Test {
    ProgressBarTest() {
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
        bar.Create(&form, VRect(10, 10, 200, 20), "Copying");
    }

    // Where the colour changes in the bar's lowest row, which has no text.
    int FindEnd() {
        HandleMessages();
        VDisplayCanvas canvas(&bar);
        const VColor first = canvas.GetPixel({0, 18});
        int end = 1;
        while (end < 200 && canvas.GetPixel({end, 18}) == first)
            end++;
        return end;
    }

    VForm form;
    VProgressBar bar;
};

TEST_F(ProgressBarTest, StaysWithinItsRange) {
    EXPECT_EQ(bar.Increment(), 0);
    EXPECT_EQ(bar.GetPosition(), 10);
    EXPECT_FALSE(bar.SetPosition(150));
    EXPECT_EQ(bar.GetPosition(), 100);
    EXPECT_TRUE(bar.SetPosition(50));
    EXPECT_EQ(bar.Increment(65500), 50);
    EXPECT_EQ(bar.GetPosition(), 100);

    EXPECT_TRUE(bar.SetRange({100, 20}));
    EXPECT_EQ(bar.GetMinimum(), 20);
    EXPECT_EQ(bar.GetMaximum(), 100);
    EXPECT_TRUE(bar.SetMinimum(200));
    EXPECT_EQ(bar.GetMinimum(), 100);
    EXPECT_TRUE(bar.SetMaximum(7));
    EXPECT_EQ(bar.GetMaximum(), 100);
}

TEST_F(ProgressBarTest, DrawsAsFarAsItHasCome) {
    struct {
        VProgressBarStyle style;
        VRange range;
        unsigned short position;
        int end;
    } const cases[] = {
        {VProgressBarStyle::Percent, {0, 100}, 37, 74},
        {VProgressBarStyle::Position, {20, 120}, 37, 34},
        {VProgressBarStyle::Text, {0, 100}, 100, 200},
        {VProgressBarStyle::Text, {5, 5}, 5, 200},  // nothing to do
    };
    for (auto& each : cases) {
        bar.SetBarStyle(each.style);
        bar.SetRange(each.range);
        bar.SetPosition(each.position);
        EXPECT_EQ(FindEnd(), each.end);
    }
    bar.SetRange({0, 100});
    bar.SetPosition(50);
    EXPECT_EQ(FindEnd(), 100);
    const HWND before = bar.GetHandle();
    bar.ChangeExtendedStyle(WS_EX_TRANSPARENT, true, true);
    EXPECT_NE(bar.GetHandle(), before);
    EXPECT_EQ(FindEnd(), 100);
    bar.SetBarStyle(VProgressBarStyle::Standard);
    EXPECT_EQ(FindEnd(), 200) << "the system's bar is lower";
}

TEST_F(ProgressBarTest, ShowsVariables) {
    VProgressBarFDXDataStruct variables{30, {10, 50}};
    unsigned short position = 40;
    bool isModified = false;
    bar.SetFDXModifiedPointer(&isModified);
    bar.SetFDXDataSource(&variables);
    form.FDXInitializeControls();
    EXPECT_EQ(bar.GetPosition(), 30);
    EXPECT_EQ(bar.GetMaximum(), 50);
    form.FDXUpdateControls();
    EXPECT_FALSE(isModified);
    bar.SetFDXDataSource(&position);
    form.FDXInitializeControls();
    EXPECT_EQ(bar.GetPosition(), 40);
    bar.SetMaximum(60);
    form.FDXUpdateControls();
    EXPECT_TRUE(isModified);
    EXPECT_EQ(variables.range.max, 60);
    EXPECT_EQ(variables.position, 40);
}

}  // namespace
