#include "vstatic.h"

#include <gtest/gtest.h>

#include "events.h"
#include "on-system.h"
#include "testing.h"
#include "vform.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

// Where each click in a form's static goes.
struct StaticTest : testing::Test {
    StaticTest() {
        form.Create(nullptr, VRect(100, 80, 300, 250), "form");
        events.On(form, LeftButtonDownEvent, [this](auto&) { return clicked = &form; });
        HandleMessages();
    }
    VWindow* Click(const VWindow& window) {
        clicked = nullptr;
        const VRect place = window.GetClientRectangle(true);
        testing_platform::Click({place.x + 5, place.y + 5});
        HandleMessages();
        return clicked;
    }

    Events events;
    VForm form;
    VWindow* clicked = nullptr;
};

TEST_F(StaticTest, TakesTheMouseUnlessItsStyleLeavesIt) {
    VStatic text, other;
    VFrame frame;
    VGroupBox group;
    text.Create(&form, VRect(10, 10, 50, 20), "text");
    other.Create(&form, VRect(10, 40, 50, 20), "text", other.GetDefaultStyle() & ~SS_NOTIFY, 0);
    frame.Create(&form, VRect(10, 70, 50, 20));
    group.Create(&form, VRect(10, 100, 50, 40), "group");
    events.On(text, LeftButtonDownEvent, [&](auto&) { return clicked = &text; });
    EXPECT_EQ(Click(text), &text);
    for (const VWindow* each : std::initializer_list<VWindow*>{&other, &frame, &group})
        EXPECT_EQ(Click(*each), &form) << each->GetClassName();
}

TEST_F(StaticTest, TakesTheMouseOnOldSystemsWhenSomebodyListens) {
    ON_SYSTEM({.majorVersion = 3, .minorVersion = 51});
    VStatic text;
    text.Create(&form, VRect(10, 10, 50, 20), "text", text.GetDefaultStyle() & ~SS_NOTIFY, 0);
    EXPECT_EQ(Click(text), &form);
    text.SetToolTipText("a tip");
    EXPECT_EQ(Click(text), nullptr);
    text.SetToolTipText("");
    EXPECT_EQ(Click(text), &form);
    events.On(text, LeftButtonDownEvent, [&](auto&) { return clicked = &text; });
    EXPECT_EQ(Click(text), &text);
}

}  // namespace
