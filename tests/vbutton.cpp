#include "vbutton.h"

#include <gtest/gtest.h>
#include <memory>

#include "events.h"
#include "testing.h"
#include "vdialog.h"
#include "vfont.h"
#include "vform.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

struct ButtonTest : testing::Test {
    ButtonTest() {
        form.Create(nullptr, VRect(10, 10, 300, 200), "form");
        button.Create(&form, VRect(10, 10, 75, 23), "&Save");
        HandleMessages();
        events.On(button, ClickEvent, [this](VEventData&) { return ++clicks > 0; });
    }

    Events events;
    VForm form;
    VCommandButton button;
    int clicks = 0;
};

TEST_F(ButtonTest, IsClicked) {
    const VRect place = button.GetClientRectangle(true);
    testing_platform::Click({place.x + 5, place.y + 5});
    HandleMessages();
    EXPECT_EQ(clicks, 1);
    button.SetFocus();
    testing_platform::PressKeys({VK_SPACE});
    HandleMessages();
    EXPECT_EQ(clicks, 2);
    button.SetEnabled(false);
    testing_platform::Click({place.x + 5, place.y + 5});
    HandleMessages();
    EXPECT_EQ(clicks, 2);
}

TEST_F(ButtonTest, TellsItsFormFirst) {
    bool takes = true;
    events.On<VMessageEventData>(form, CommandEvent, [&](auto& data) {
        EXPECT_EQ(data.message.GetControlHandle(), button.GetHandle());
        return takes;
    });
    button.SendMessage(VMessage(BM_CLICK));
    EXPECT_EQ(clicks, 0);
    takes = false;
    button.SendMessage(VMessage(BM_CLICK));
    EXPECT_EQ(clicks, 1);
}

TEST_F(ButtonTest, FitsItsTextInTheFontOfItsForm) {
    button.SetFocus();
    EXPECT_TRUE(button.SetAutoSize(true));
    EXPECT_EQ(button.GetLeft(), 10);
    const VRect small = button.GetRectangle();
    button.SetText("&Save all orders");
    EXPECT_GT(button.GetWidth(), small.width);
    EXPECT_EQ(button.GetHeight(), small.height);
    EXPECT_TRUE(button.GetFocus());
    form.SetFont(VFont("14.Arial"));
    EXPECT_EQ(button.GetFont(true).GetFaceName(), "Arial");
    EXPECT_GT(button.GetHeight(), small.height);

    bool wasSeen = true;
    form.SetFocus();
    events.On(button, ResizeEvent, [&](auto&) {
        wasSeen = button.GetVisible();
        return false;
    });
    button.SetText("&Save");
    EXPECT_FALSE(wasSeen);
    EXPECT_TRUE(button.GetVisible());
    button.SetAutoSize(false);
    const int width = button.GetWidth();
    button.SetText("&Save all orders");
    EXPECT_EQ(button.GetWidth(), width);
}

TEST_F(ButtonTest, ShowsWhetherItIsPressed) {
    bool pressed = true;
    button.SetFDXDataSource(&pressed);
    form.FDXInitializeControls();
    EXPECT_TRUE(button.GetPressed());
    button.SetPressed(false);
    form.FDXUpdateControls();
    EXPECT_FALSE(pressed);

    button.SetPressed(true);
    ASSERT_TRUE(button.ChangeStyle(BS_LEFT, true, true));
    EXPECT_TRUE(button.GetPressed());
    EXPECT_EQ(button.GetText(), "&Save");
}

TEST_F(ButtonTest, MayBeDeletedByItsHandlers) {
    for (const VEventID id : {ClickEvent, ResizeEvent, LostFocusEvent}) {
        auto other = std::make_unique<VCommandButton>();
        other->Create(&form, VRect(10, 50, 75, 23), "other");
        events.On(*other, id, [&](auto&) {
            other.reset();
            return false;
        });
        const VRect place = other->GetClientRectangle(true);
        testing_platform::Click({place.x + 5, place.y + 5});
        HandleMessages();
        if (other)
            other->SetAutoSize(true);
        if (other)
            button.SetFocus();
        EXPECT_FALSE(other);
    }
}

TEST_F(ButtonTest, HasARoleInItsDialog) {
    VModelessDialog dialog;
    dialog.Create(&form, VRect(50, 50, 200, 100), "dialog");
    VCommandButton save, leave;
    save.Create(&dialog, VRect(5, 5, 75, 23), "Save", save.GetDefaultStyle() | BS_BITMAP, 0);
    leave.Create(&dialog, VRect(85, 5, 75, 23), "Leave");
    EXPECT_FALSE(save.GetDefault());
    EXPECT_FALSE(leave.GetCancel());
    save.SetDefault(true);
    leave.SetCancel(true);
    EXPECT_TRUE(save.GetDefault());
    EXPECT_TRUE(save.GetStyle() & BS_BITMAP);
    EXPECT_TRUE(leave.GetCancel());
    save.SetCancel(false);
    EXPECT_TRUE(leave.GetCancel()) << "another one's role stays";

    std::string clicked;
    for (VCommandButton* each : {&save, &leave})
        events.On(*each, ClickEvent, [&, each](auto&) {
            clicked += each->GetText().GetAnsiText();
            return true;
        });
    dialog.SetFocus();
    testing_platform::PressKeys({VK_RETURN});
    testing_platform::PressKeys({VK_ESCAPE});
    HandleMessages();
    EXPECT_EQ(clicked, "SaveLeave");
    leave.SetCancel(false);
    EXPECT_FALSE(leave.GetCancel());
}

}  // namespace
