#include "vtabcontrol.h"

#include <gtest/gtest.h>

#include "commctrl.h"
#include "events.h"
#include "testing.h"
#include "vform.h"
#include "vimagelist.h"
#include "vtooltip.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

struct TabControlTest : testing::Test {
    TabControlTest() {
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
        tabs.Create(&form, VRect(20, 10, 300, 200));
        EXPECT_EQ(tabs.Add(0, "General"), 0);
        EXPECT_EQ(tabs.Add(1, "Printing", 3, false, &events), 1);
        events.Name(tabs, "tabs");
    }
    ~TabControlTest() override { HandleMessages(); }

    void MakePage(VWindow& page, VWindow& parent) const {
        page.Create(&parent, VRect(0, 0, 50, 40), "", WS_CHILD, 0);
    }
    void ClickTab(long index) {
        const VRect client = tabs.GetClientRectangle(true), tab = tabs.GetRectangle(index);
        testing_platform::Click({client.x + tab.x + 10, client.y + tab.y + 10});
        HandleMessages();
    }
    // Where the pages have to be.
    VRect GetDisplayArea() const {
        VRect area = tabs.GetRectangle(true);
        tabs.AdjustRect(true, area);
        return area;
    }

    Events events;
    VForm form;
    VTabControl tabs;
};

TEST_F(TabControlTest, KeepsWhatBelongsToItsTabs) {
    EXPECT_EQ(tabs.GetUserData(1), &events);
    EXPECT_EQ(tabs.Add(0, 2), 0);
    EXPECT_EQ(tabs.GetCount(), 3);
    EXPECT_STREQ(tabs.GetText(2).GetAnsiText(), "Printing") << "it has moved on";
    EXPECT_EQ(tabs.GetImageIndex(2), 3);
    EXPECT_EQ(tabs.GetImageIndex(1), 0);
    EXPECT_TRUE(tabs.SetText(2, "Paper"));
    EXPECT_TRUE(tabs.SetUserData(2, &form));
    auto* item = static_cast<VTabControlItem*>(tabs.GetRealUserData(2));
    EXPECT_EQ(item->position, 2);
    EXPECT_EQ(item->userData, &form);
    EXPECT_STREQ(item->text.GetAnsiText(), "Paper");
    EXPECT_EQ(tabs.GetUserData(), nullptr) << "the control's own";

    EXPECT_FALSE(tabs.SetText(3, "none"));
    EXPECT_EQ(tabs.GetImageIndex(3), -1);
    EXPECT_EQ(tabs.GetRectangle(3), VRect(-1, -1, -1, -1));
    EXPECT_TRUE(tabs.SetWindow(3, &form, true, true, true));
    EXPECT_FALSE(tabs.SetImageList(nullptr));

    const VRect place = tabs.GetRectangle(2);
    long flags = 0;
    EXPECT_EQ(tabs.Retrieve({place.x + 5, place.y + 5}, &flags), 2);
    EXPECT_EQ(flags, TCHT_ONITEM);
    EXPECT_EQ(tabs.Retrieve({5, 100}, &flags), -1);
    EXPECT_EQ(flags, TCHT_NOWHERE);
}

TEST_F(TabControlTest, TellsAndAsksWhatIsSelected) {
    long refuses = 0;
    int left = -1, previous = -1, selected = -1;
    events.On<VTabControlEventData>(tabs, SelectChangingEvent, [&](auto& data) {
        left = data.selected;
        data.result = refuses;
        return false;
    });
    events.On<VTabControlEventData>(tabs, SelectEvent, [&](auto& data) {
        previous = data.previous;
        selected = data.selected;
        return false;
    });
    events.Take();
    ClickTab(1);
    EXPECT_NE(events.Take().find("tabs.SelectChangingEvent tabs.SelectEvent"), std::string::npos);
    EXPECT_EQ(left, 0);
    EXPECT_EQ(previous, 0);
    EXPECT_EQ(selected, 1);

    refuses = 1;
    ClickTab(0);
    EXPECT_EQ(left, 1);
    EXPECT_EQ(tabs.GetSelected(), 1);
    EXPECT_TRUE(tabs.SetSelected(0)) << "the program isn't refused";
    EXPECT_EQ(selected, 0);
    EXPECT_FALSE(tabs.SetSelected(7));

    tabs.Delete(0);
    EXPECT_EQ(tabs.GetSelected(), -1);
    EXPECT_TRUE(tabs.SetSelected(0));
}

TEST_F(TabControlTest, ShowsThePageOfTheSelectedTab) {
    VForm inside, beside, former;
    MakePage(inside, tabs);
    MakePage(beside, form);
    MakePage(former, form);
    EXPECT_TRUE(tabs.SetWindow(0, &former, true, true, false));
    EXPECT_TRUE(tabs.SetWindow(0, &inside, true, true, false));
    EXPECT_FALSE(former.GetVisible());
    EXPECT_TRUE(tabs.SetWindow(1, &beside, true, false, false));
    EXPECT_TRUE(inside.IsVisible());
    EXPECT_FALSE(beside.GetVisible());
    EXPECT_EQ(inside.GetRectangle(true), GetDisplayArea());

    ClickTab(1);
    EXPECT_FALSE(inside.GetVisible());
    EXPECT_TRUE(beside.GetVisible());
    tabs.Move(VRect(40, 30, 200, 150));
    const VRect area = GetDisplayArea();
    EXPECT_EQ(beside.GetRectangle(true), VRect(area.x, area.y, 50, 40));
    tabs.SetSelected(0);
    EXPECT_EQ(inside.GetRectangle(true), GetDisplayArea());

    events.On(tabs, SelectEvent, [](VEventData&) { return true; });
    tabs.SetSelected(1);
    EXPECT_TRUE(inside.GetVisible());
    EXPECT_FALSE(beside.GetVisible());
}

TEST_F(TabControlTest, PagesEndWithTheirTabOrStay) {
    VForm inside;
    VLink<VForm> owned = new VForm;
    MakePage(inside, tabs);
    MakePage(*owned, form);
    tabs.SetWindow(0, &inside, true, true, false);
    tabs.SetWindow(1, owned, true, true, true);
    EXPECT_TRUE(tabs.Delete(0));
    EXPECT_TRUE(inside.GetValid());
    EXPECT_EQ(inside.GetParent(), nullptr);
    EXPECT_FALSE(inside.GetVisible());
    form.Destroy();
    EXPECT_EQ(owned, nullptr);
    EXPECT_TRUE(inside.GetValid());
}

TEST_F(TabControlTest, GetsANewWindowWithAllThatItHas) {
    VForm inside, beside;
    MakePage(inside, tabs);
    MakePage(beside, form);
    tabs.SetWindow(0, &inside, true, true, false);
    tabs.SetWindow(1, &beside, true, true, false);
    tabs.SetSelected(1);
    tabs.SetTabHeight(30);
    VImageList images;
    tabs.SetImageList(&images);
    const HWND before = tabs.GetHandle();
    EXPECT_TRUE(tabs.ChangeStyle(TCS_FIXEDWIDTH, true, true));
    EXPECT_NE(tabs.GetHandle(), before);
    EXPECT_EQ(tabs.GetCount(), 2);
    EXPECT_EQ(tabs.GetSelected(), 1);
    EXPECT_STREQ(tabs.GetText(1).GetAnsiText(), "Printing");
    EXPECT_EQ(tabs.GetTabHeight(), 30);
    EXPECT_TRUE(beside.GetVisible());
    EXPECT_FALSE(inside.GetVisible());
    EXPECT_EQ(beside.GetRectangle(true), GetDisplayArea());
    tabs.SetSelected(0);
    EXPECT_TRUE(inside.IsVisible());
    EXPECT_TRUE(tabs.SetTabWidth(70));
    EXPECT_EQ(tabs.GetRectangle(1).x, 70);
    EXPECT_EQ(tabs.GetTabSize(), VSize(70, 30));
}

TEST_F(TabControlTest, AsksForTheTipOfATab) {
    EXPECT_EQ(tabs.GetToolTip(), nullptr);
    unsigned long asked = 99;
    events.On<VToolTipTextEventData>(form, NeedToolTipTextEvent, [&](auto& data) {
        asked = data.toolID;
        data.text = "All about it";
        return true;
    });
    auto rest = [&](long index) {
        const VRect client = tabs.GetClientRectangle(true), tab = tabs.GetRectangle(index);
        testing_platform::MovePointer(client.x + tab.x + 10, client.y + tab.y + 10);
        for (int i = 0; i < 200 && asked == 99; i++) {
            Sleep(10);
            HandleMessages();
        }
        return std::exchange(asked, 99);
    };
    EXPECT_TRUE(tabs.ChangeStyle(TCS_TOOLTIPS, true, true));
    ASSERT_TRUE(tabs.GetToolTip());
    EXPECT_EQ(rest(1), 1u);
    EXPECT_TRUE(tabs.ChangeStyle(TCS_FIXEDWIDTH, true, true));
    EXPECT_EQ(rest(0), 0u);
}

TEST_F(TabControlTest, MayBeDeletedWhileItTells) {
    for (VEventID event : {SelectChangingEvent, SelectEvent, HideEvent, ShowEvent}) {
        auto* doomed = new VTabControl;
        VForm first, second;
        doomed->Create(&form, VRect(0, 0, 200, 100));
        doomed->Add(0, "One");
        doomed->Add(1, "Two");
        MakePage(first, form);
        MakePage(second, form);
        doomed->SetWindow(0, &first, true, true, false);
        doomed->SetWindow(1, &second, true, true, false);
        VEventGenerator& source = event == HideEvent   ? first
                                  : event == ShowEvent ? second
                                                       : static_cast<VEventGenerator&>(*doomed);
        events.On(source, event, [&](VEventData&) {
            delete std::exchange(doomed, nullptr);
            return false;
        });
        doomed->SetSelected(1);
        EXPECT_EQ(doomed, nullptr) << event;
    }
}

}  // namespace
