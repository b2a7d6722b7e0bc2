#include "vdragdrop.h"

#include <gtest/gtest.h>
#include <string>

#include "events.h"
#include "testing.h"
#include "vdebug.h"
#include "vform.h"
#include "windows.h"

namespace {

struct DragTest : testing::Test {
    DragTest() {
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
        int x = 0;
        for (VWindow* window : {&source, &target}) {
            window->Create(&form, VRect(x, 0, 100, 100), window == &source ? "apples" : "pears",
                           WS_CHILD | WS_VISIBLE, 0);
            window->SetDragMode(VDragMode::Window);
            x += 200;
        }
        source.SetDragSourceTag("fruit");
        target.SetDragTargetTag("bread;Fruit");
        HandleMessages();
        events.Name(source, "source");
        events.Name(target, "target");
        events.Take();
    }

    static POINT In(const VWindow& window) {
        const VRect place = window.GetClientRectangle(true);
        return {place.x + 50, place.y + 50};
    }

    Events events;
    VForm form;
    VWindow source, target;
};

TEST_F(DragTest, BringsATextToAWindow) {
    testing_platform::Drag(In(source), In(target));
    HandleMessages();
    EXPECT_EQ(target.GetText(), "apples");
    EXPECT_TRUE(events.Take().ends_with(
        "source.DragStartEvent source.DragFillEvent target.DragEnterEvent "
        "source.DragFeedbackEvent source.DragContinueEvent target.DragDropEvent "
        "source.DragEndEvent"));
}

TEST_F(DragTest, DropsNothingWhereItIsNotWanted) {
    target.SetDragTargetTag("bread");
    testing_platform::Drag(In(source), In(target));
    HandleMessages();
    EXPECT_EQ(target.GetText(), "pears");
    target.SetDragTargetTag("*");
    target.SetEnabled(false);
    testing_platform::Drag(In(source), In(target));
    HandleMessages();
    EXPECT_EQ(target.GetText(), "pears");
}

TEST_F(DragTest, NeedsNoPerson) {
    EXPECT_TRUE(source.StartFakeDrag(&target));
    EXPECT_EQ(target.GetText(), "apples");
    EXPECT_FALSE(source.StartFakeDrag(nullptr));
    EXPECT_EQ(VError::GetLastError(), VError::kInvalidTargetWindow);
}

TEST_F(DragTest, AnOutlineFollowsThePointerOverTheDesktop) {
    source.SetDragMode(VDragMode::LeftButton);
    const POINT corner{600, 500}, edge{600, 510}, inside{650, 550};
    const COLORREF empty = testing_platform::GetSeenPixel(edge);
    COLORREF atEdge = empty, within = 1;
    events.On(source, DragContinueEvent, [&](VEventData&) {
        atEdge = testing_platform::GetSeenPixel(edge);
        within = testing_platform::GetSeenPixel(inside);
        return false;
    });
    testing_platform::MovePointer(corner.x, corner.y);
    testing_platform::PressButton(VK_LBUTTON);
    testing_platform::ReleaseButton(VK_LBUTTON);
    EXPECT_TRUE(source.StartDrag(1));
    EXPECT_NE(atEdge, empty);
    EXPECT_EQ(within, empty);
    EXPECT_EQ(testing_platform::GetSeenPixel(edge), empty) << "it goes with the drag";
}

}  // namespace
