#include "vbutton.h"

#include <gtest/gtest.h>

#include "events.h"
#include "testing.h"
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

TEST_F(ButtonTest, LooksLikeItsForm) {
    form.SetFont(VFont("14.Arial"));
    EXPECT_EQ(button.GetFont(true).GetFaceName(), "Arial");
    EXPECT_TRUE(button.SetAutoSize(true));
    const int width = button.GetWidth();
    button.SetText("&Save all orders");
    EXPECT_GT(button.GetWidth(), width);
}

TEST_F(ButtonTest, ShowsWhetherItIsPressed) {
    bool pressed = true;
    button.SetFDXDataSource(&pressed);
    form.FDXInitializeControls();
    EXPECT_TRUE(button.GetPressed());
    button.SetPressed(false);
    form.FDXUpdateControls();
    EXPECT_FALSE(pressed);
}

}  // namespace
