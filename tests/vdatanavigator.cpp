#include "vdatanavigator.h"

#include <gtest/gtest.h>

#include "events.h"
#include "memorysource.h"
#include "testing.h"
#include "vcombobox.h"
#include "vform.h"
#include "vgrid.h"
#include "vmaskedtextbox.h"
#include "vtextbox.h"
#include "vtooltip.h"
#include "windows.h"

namespace {

struct VDataNavigatorTest : testing::Test {
    VDataNavigatorTest() {
        for (const char* text : {"one", "two", "three"})
            rows.AppendRow({text});
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 500, 200), "form"));
        EXPECT_TRUE(navigator.Create(&form, VRect(10, 10, 300, 24)));
        EXPECT_TRUE(name.Create(&form, VRect(10, 50, 100, 21)));
        name.SetDataColumns("Name");
        name.SetDataSource(&rows);
        navigator.SetDataSource(&rows);
        rows.Open();
        rows.MoveFirst();
        HandleMessages();
    }
    POINT PlaceOf(int button) const {
        POINT place{10 + 30 * button, 12};
        ::ClientToScreen(navigator.GetHandle(), &place);
        return place;
    }
    std::string Click(int button) {
        testing_platform::Click(PlaceOf(button));
        HandleMessages();
        return name.GetText().GetAnsiText();
    }

    MemorySource rows{{"Name"}};
    VForm form;
    VDataNavigator navigator;
    VTextBox name;
};

TEST_F(VDataNavigatorTest, MovesAndEditsByMouse) {
    EXPECT_EQ(Click(VDataNavigator::kMoveNext), "two");
    EXPECT_EQ(Click(VDataNavigator::kMoveLast), "three");
    EXPECT_EQ(Click(VDataNavigator::kMovePrevious), "two");
    name.SetFocus();
    name.SetEditSelection(VRange(0, -1));
    testing_platform::Type("typed");
    EXPECT_EQ(Click(VDataNavigator::kCancel), "two");
    EXPECT_TRUE(name.GetFocus()) << "one goes on typing";
    EXPECT_EQ(Click(VDataNavigator::kMovePrevious), "one");
    testing_platform::Type("new");
    EXPECT_EQ(Click(VDataNavigator::kMoveNext), "two");
    EXPECT_EQ(rows.GetRows()[0].values[0].GetCHAR(), "new");

    // What is typed beside the rows goes on.
    VTextBox search;
    VMaskedTextBox code;
    VComboBox list;
    VGrid grid;
    search.Create(&form, VRect(120, 50, 100, 21));
    code.Create(&form, VRect(340, 50, 100, 21));
    code.SetInputMask("LLL#");
    list.Create(&form, VRect(230, 50, 100, 100), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWN, 0);
    list.SetDataColumns("Name");
    list.SetDataSource(&rows);
    grid.Create(&form, VRect(10, 80, 200, 90));
    grid.SetMultipleSelection(false);
    grid.SetDataTrackRow(true);
    grid.SetDataColumns("Name");
    grid.SetDataSource(&rows);
    rows.Close();
    rows.Open();
    const std::pair<VWindow&, const char*> fields[] = {
        {search, "two6"}, {code, "two6"}, {list, "6"}, {grid, "6"}};
    for (const auto& [field, text] : fields) {
        rows.MoveFirst();
        field.SetFocus();
        testing_platform::PressKeys({VK_F2});
        testing_platform::Type("two");
        EXPECT_EQ(Click(VDataNavigator::kMoveNext), "two");
        testing_platform::Type("6");
        HandleMessages();
        char shown[10] = "";
        ::GetWindowText(::GetFocus(), shown, sizeof shown);
        EXPECT_STREQ(shown, text);
        rows.CancelUpdate();
    }
    EXPECT_EQ(Click(VDataNavigator::kDelete), "three");
    EXPECT_EQ(Click(VDataNavigator::kAdd), "");
    EXPECT_EQ(Click(VDataNavigator::kDelete), "");  // which isn't enabled
    rows.CancelUpdate();

    Events events;
    events.On(navigator, ClickEvent, [](auto&) { return true; });
    name.SetFocus();
    EXPECT_EQ(Click(VDataNavigator::kMoveFirst), "three");
    testing_platform::Type("3 ");
    HandleMessages();
    EXPECT_EQ(name.GetText(), "3 three");
}

TEST_F(VDataNavigatorTest, IsNotClickedBesideThePressedButton) {
    testing_platform::Drag(PlaceOf(VDataNavigator::kMoveNext), PlaceOf(VDataNavigator::kMoveLast));
    HandleMessages();
    EXPECT_EQ(name.GetText(), "one");
    // Nor is it stuck when something else takes the mouse.
    testing_platform::MovePointer(PlaceOf(VDataNavigator::kMoveNext).x, PlaceOf(0).y);
    testing_platform::PressButton(VK_LBUTTON);
    HandleMessages();
    ::ReleaseCapture();
    testing_platform::ReleaseButton(VK_LBUTTON);
    HandleMessages();
    EXPECT_EQ(name.GetText(), "one");
    EXPECT_EQ(Click(VDataNavigator::kMoveNext), "two");
}

TEST_F(VDataNavigatorTest, IsAlsoClickedWhereItCanBeDraggedElsewhere) {
    navigator.SetDockedParent(&form);
    navigator.SetDockedPosition(VDockTop);
    HandleMessages();
    EXPECT_EQ(Click(VDataNavigator::kMoveNext), "two");
    const POINT from = PlaceOf(VDataNavigator::kMoveNext);
    testing_platform::Drag(from, {from.x + 8, from.y});
    HandleMessages();
    EXPECT_EQ(name.GetText(), "three");
    EXPECT_EQ(navigator.GetDockedPosition(), VDockTop);
    const POINT outside{from.x + 30, from.y + 80};
    testing_platform::MovePointer(from.x, from.y);
    testing_platform::PressButton(VK_LBUTTON);
    for (const POINT& to : {outside, POINT{outside.x, outside.y + 10}}) {
        testing_platform::MovePointer(to.x, to.y);
        HandleMessages();
    }
    testing_platform::ReleaseButton(VK_LBUTTON);
    HandleMessages();
    EXPECT_EQ(navigator.GetDockedPosition(), VDockFloating);
}

TEST_F(VDataNavigatorTest, IsUsedByKeys) {
    navigator.SetFocus();
    for (int key : {VK_RIGHT, VK_RIGHT, VK_SPACE})
        testing_platform::PressKeys({key});
    HandleMessages();
    EXPECT_EQ(name.GetText(), "two");
}

TEST_F(VDataNavigatorTest, HasRoomForItsButtons) {
    EXPECT_TRUE(navigator.SetShowDelete(false));
    EXPECT_EQ(navigator.GetWidth(), 270);
    EXPECT_FALSE(navigator.SetShowState(11, true));
    navigator.SetRectangle(VRect(10, 10, 100, 24));
    EXPECT_EQ(navigator.GetWidth(), 198);
    navigator.SetRectangle(VRect(10, 10, 30, 250));
    EXPECT_EQ(navigator.WhichButton(VPoint(5, 30)), VDataNavigator::kMovePrevious);
    HandleMessages();
    ASSERT_TRUE(navigator.GetToolTip());
    EXPECT_EQ(navigator.GetToolTip()->GetText(0), "Move to the first row");
}

}  // namespace
