/*
 * Drives VColorWell, a grid of colour cells, on a visible form with simulated mouse and keyboard
 * input. The fixture writes each select and click event into one string, which Take returns and
 * empties after the pending messages are handled. The tests compare that string with the selected
 * cell, then check how colours follow a change of the grid, which pixels mark the selection, and
 * whether a handler may delete the well. Mouse tracking is off and the well has the focus unless a
 * test changes it.
 */
#include "vwell.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>

#include "events.h"
#include "testing.h"
#include "vcanvas.h"
#include "vform.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

struct WellTest : testing::Test {
    WellTest() {
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
        // Four columns of 22 pixels and 6 pixels of margin make 94, which matches the spacing that
        // At uses.
        EXPECT_EQ(well->CalculateIdealWidth(16), 94);
        well->Create(&form, VRect(10, 10, 94, 94));
        well->SetTrackMouse(false);
        well->SetFocus();
        events.On(*well, SelectEvent, [this](VEventData&) { return Hear("selected"); });
        events.On(*well, ClickEvent, [this](VEventData&) { return Hear("clicked"); });
    }
    bool Hear(const char* what) {
        heard += (heard.empty() ? "" : " ") + std::string(what);
        return false;
    }
    std::string Take() {
        // Input only reaches the handlers once the messages are handled, so without this the
        // string would lack the latest events.
        HandleMessages();
        return std::exchange(heard, {});
    }
    // Gives the middle of a cell in screen coordinates, as the simulated pointer needs them: cell
    // (2, 1) lies 56 right of and 34 below the client corner.
    POINT At(int column, int row) const {
        const VRect area = well->GetClientRectangle(true);
        return {area.x + 12 + 22 * column, area.y + 12 + 22 * row};
    }

    Events events;
    VForm form;
    std::unique_ptr<VColorWell> well = std::make_unique<VColorWell>();
    std::string heard;
};

TEST_F(WellTest, IsUsedByMouseAndKeys) {
    testing_platform::Click(At(2, 1));
    EXPECT_EQ(Take(), "selected clicked");
    EXPECT_EQ(well->GetSelected(), VPoint(2, 1));
    // Selecting by code raises the event too. A click on the cell that is already selected gives
    // only the click.
    well->SetSelected({0, 3});
    EXPECT_EQ(Take(), "selected");
    testing_platform::Click(At(0, 3));
    EXPECT_EQ(Take(), "clicked");
    well->SetSelected({2, 1});
    Take();
    // With tracking off, a pointer that merely passes over cells selects nothing.
    testing_platform::MovePointer(At(0, 0).x, At(0, 0).y);
    EXPECT_EQ(Take(), "");
    // Cells are given as column and row from 0. The keys stop at the edges: from (3, 1) another
    // right changes nothing and raises no event, and neither does Tab.
    struct {
        int key;
        VPoint cell;
    } const cases[] = {
        {VK_RIGHT, {3, 1}}, {VK_RIGHT, {3, 1}}, {VK_DOWN, {3, 2}}, {VK_LEFT, {2, 2}},
        {VK_UP, {2, 1}},    {VK_UP, {2, 0}},    {VK_UP, {2, 0}},   {VK_TAB, {2, 0}},
    };
    for (auto& each : cases) {
        // This has to be worked out before the key is pressed, as the selection changes with it.
        const bool isNew = well->GetSelected() != each.cell;
        testing_platform::PressKeys({each.key});
        EXPECT_EQ(Take(), isNew ? "selected" : "");
        EXPECT_EQ(well->GetSelected(), each.cell);
    }
    testing_platform::PressKeys({VK_RETURN});
    EXPECT_EQ(Take(), "clicked");

    well->SetTrackMouse(true);
    testing_platform::MovePointer(At(1, 3).x, At(1, 3).y);
    EXPECT_EQ(Take(), "selected");
    EXPECT_EQ(well->GetSelected(), VPoint(1, 3));
    // The columns run from 0 to 3, so column 4 is refused.
    EXPECT_FALSE(well->SetSelected({4, 0}));
}

TEST_F(WellTest, ColoursFollowItsSize) {
    using enum VColorValue;
    // Indexes run along the rows. Four by four cells end at 15, and any index beyond gives None.
    struct {
        unsigned int index;
        VColor color;
    } const cases[] = {{0, White}, {8, Green}, {15, DarkMagenta}, {16, None}};
    for (auto& each : cases)
        EXPECT_EQ(well->GetColor(each.index), each.color) << each.index;
    well->SetSelected({3, 3});
    well->SetColumnCount(5);
    EXPECT_EQ(well->GetColor(15), VColor(DarkMagenta));
    // Five columns and four rows make 20 cells, and the last four hold greys. 255 / 64 is 3, so
    // the lightest is at 16; 63 / 64 is 0, so the darkest is at 19.
    for (int grey : {255, 191, 127, 63})
        EXPECT_EQ(well->GetColor(19 - grey / 64).GetRed(), grey);

    well->SetResetColorsOnSizeChange(false);
    well->SetColumnCount(3);
    EXPECT_EQ(well->GetColor(11), VColor(DarkCyan)) << "they move between the rows";
    EXPECT_EQ(well->GetColor(12), VColor(None));
    EXPECT_EQ(well->GetSelected(), VPoint(0, 0));
    // Five rows of three cells add the indexes 12 to 14. The old cells keep their colours, and the
    // new ones start with the lightest grey.
    well->SetRowCount(5);
    EXPECT_EQ(well->GetColor(11), VColor(DarkCyan));
    EXPECT_EQ(well->GetColor(12).GetRed(), 255);
    well->ResetMonochromeColors();
    EXPECT_FALSE(well->SetColor(15, Red));
    // A row count of 0 is accepted but raised to 1.
    EXPECT_TRUE(well->SetRowCount(0));
    EXPECT_EQ(well->GetRowCount(), 1u);
}

TEST_F(WellTest, ShowsColoursAndWhatIsSelected) {
    auto look = [&](int x, int y) {
        HandleMessages();
        HandleMessages();
        return VDisplayCanvas(well.get()).GetPixel({x, y}).GetRGB();
    };
    EXPECT_EQ(look(30, 30), VColor(VColorValue::DarkRed).GetRGB());
    // The frame of a cell runs along its left edge, at x = 3 for the first column and 22 further,
    // at 25, for the second.
    EXPECT_EQ(look(3, 10), VColor(VColorValue::Highlight).GetRGB()) << "around the first cell";
    const unsigned long background = look(25, 10);
    well->SetSelected({1, 0});
    EXPECT_EQ(look(3, 10), background);
    EXPECT_EQ(look(25, 10), VColor(VColorValue::Highlight).GetRGB());
    VWindow::SetFocusWindowHandle(form.GetHandle());
    // Without the focus the selection stays visible, but in the shadow colour.
    EXPECT_EQ(look(25, 10), VColor(VColorValue::ButtonShadow).GetRGB());
}

TEST_F(WellTest, MayBeEmptyOrDeletedByHandlers) {
    // With no cells to hit, neither the click nor the key may lead to a selection.
    VColorWell none(0, 0);
    none.Create(&form, VRect(200, 10, 0, 0));
    none.Move(VRect(200, 10, 50, 50));
    testing_platform::Click({240, 60});
    none.SetFocus();
    testing_platform::PressKeys({VK_RIGHT});
    HandleMessages();
    EXPECT_EQ(none.GetSelected(), VPoint());

    for (VEventID event : {SelectEvent, ClickEvent, DrawItemEvent}) {
        well = std::make_unique<VColorWell>();
        well->Create(&form, VRect(10, 10, 94, 94));
        events.On(*well, event, [&](VEventData&) {
            // This ends the well inside its own event, so the code that raised it must not touch
            // the object afterwards. The check at the end also proves that the event came at all.
            well.reset();
            return false;
        });
        testing_platform::Click(At(2, 2));
        HandleMessages();
        HandleMessages();
        EXPECT_FALSE(well) << event;
    }
}

}  // namespace
