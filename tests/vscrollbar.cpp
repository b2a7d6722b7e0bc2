/*
 * Drives a vertical scroll bar in a real form, with mouse clicks and with WM_VSCROLL messages sent
 * to the form, which passes them on to the bar. Handlers of ScrollEvent can change or stop a move
 * before the bar makes it. The fixture creates the form first, as the bar needs it for a parent,
 * and sets 3 for a line and 20 for a page.
 */
#include "vscrollbar.h"

#include <gtest/gtest.h>

#include <memory>

#include "events.h"
#include "testing.h"
#include "vform.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

// As long as it has to be for one pixel of its track to be one position.
struct ScrollBarTest : testing::Test {
    ScrollBarTest() {
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
        bar->Create(&form, VRect(10, 10, 16, 150));
        bar->SetScrollRange({100, 0});
        bar->SetIncrement(3);
        bar->SetStep(20);
    }
    void Tell(int code, int position = 0) const {
        form.SendMessage(VMessage(WM_VSCROLL, static_cast<DWORD>(MAKELONG(code, position)),
                                  reinterpret_cast<long>(bar->GetHandle())));
    }
    void ClickAt(int y) const {
        const VRect place = bar->GetRectangle(true);
        testing_platform::Click({place.x + 8, place.y + y});
        HandleMessages();
    }

    Events events;
    VForm form;
    std::unique_ptr<VVScrollBar> bar = std::make_unique<VVScrollBar>();
};

// The bar is 150 high, so 145 hits the lower arrow and 5 the upper one, while 125 lies on the
// track below the thumb: 0 + 3 + 20 - 3 = 20. The table goes on from there, each row from the
// result before it.
TEST_F(ScrollBarTest, GoesByLinesAndPages) {
    ClickAt(145);
    EXPECT_EQ(bar->GetScrollPosition(), 3);
    ClickAt(125);
    EXPECT_EQ(bar->GetScrollPosition(), 23);
    ClickAt(5);
    EXPECT_EQ(bar->GetScrollPosition(), 20);
    struct {
        int code, position, result;
    } const cases[] = {
        {SB_BOTTOM, 0, 100},     {SB_LINEDOWN, 0, 100},  {SB_PAGEUP, 0, 80},
        {SB_THUMBTRACK, 33, 33}, {SB_ENDSCROLL, 70, 33}, {SB_TOP, 0, 0},
    };
    for (auto& each : cases) {
        Tell(each.code, each.position);
        EXPECT_EQ(bar->GetScrollPosition(), each.result) << each.code;
    }
}

TEST_F(ScrollBarTest, HandlersDecideWhereItGoes) {
    long change = 0;
    bool moves = true, takes = false;
    int heard = 0;
    events.On<VScrollBarEventData>(*bar, ScrollEvent, [&](auto& data) {
        heard = data.scrollPosition;
        data.scrollPosition += change;
        data.setPosition = moves;
        return takes;
    });
    Tell(SB_THUMBTRACK, 40000);
    EXPECT_EQ(heard, 40000);
    change = 5;
    Tell(SB_THUMBPOSITION, 50);
    EXPECT_EQ(bar->GetScrollPosition(), 55);
    moves = false;
    Tell(SB_THUMBPOSITION, 70);
    EXPECT_EQ(bar->GetScrollPosition(), 55);
    // Returning true takes the event over, so the bar stays at 55 although setPosition is true.
    moves = takes = true;
    Tell(SB_THUMBPOSITION, 70);
    EXPECT_EQ(bar->GetScrollPosition(), 55);

    // The bar is deleted inside its own event, so nothing may touch it once the handler has
    // returned.
    events.On(*bar, ScrollEvent, [&](VEventData&) {
        bar.reset();
        return false;
    });
    ClickAt(145);
    EXPECT_FALSE(bar);
}

TEST_F(ScrollBarTest, ShowsHowMuchCanBeSeen) {
    // From 0 to 100 there are 101 positions, which is the largest page allowed. Refused sizes
    // leave the old one in place.
    EXPECT_TRUE(bar->SetPageSize(101));
    EXPECT_FALSE(bar->SetPageSize(102));
    EXPECT_FALSE(bar->SetPageSize(-1));
    EXPECT_EQ(bar->GetPageSize(), 101);
    bar->SetPageSize(10);
    bar->SetScrollPosition(50);
    bar->ChangeStyle(SBS_VERT, false, true);
    EXPECT_EQ(bar->GetPageSize(), 10);
    EXPECT_EQ(bar->GetScrollPosition(), 50);
    EXPECT_EQ(bar->GetScrollRange().max, 100);
}

}  // namespace
