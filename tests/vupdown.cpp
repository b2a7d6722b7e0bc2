/*
 * Checks a pair of arrows that makes its own text field as a buddy and counts in it. Create lays
 * both out within the one rectangle it is given; from then on the field follows when the arrows
 * are moved, disabled or hidden. Clicks on the upper arrow change the value, and handlers of
 * DeltaPositionEvent can alter such a step, refuse it or delete the arrows in the midst of it.
 */
#include "vupdown.h"

#include <gtest/gtest.h>

#include <memory>

#include "deletions.h"
#include "events.h"
#include "testing.h"
#include "vform.h"
#include "vtextbox.h"
#include "windows.h"

namespace {

struct UpDownTest : testing::Test {
    UpDownTest() { form.Create(nullptr, VRect(10, 10, 400, 300), "form"); }

    void ClickUp() {
        const VRect place = arrows->GetRectangle(true);
        testing_platform::Click({place.x + 8, place.y + 5});
        HandleMessages();
    }

    Events events;
    VForm form;
    std::unique_ptr<VUpDown> arrows = std::make_unique<VUpDown>(true);
};

TEST_F(UpDownTest, CountsInItsField) {
    arrows->Create(&form, VRect(10, 10, 80, 21));
    VWindow* field = arrows->GetBuddy();
    ASSERT_TRUE(field);
    // The width of 80 is shared out as 63 for the field, 1 between and 16 for the arrows, which so
    // begin at 10 + 63 + 1 = 74.
    EXPECT_EQ(field->GetRectangle(), VRect(10, 10, 63, 21));
    EXPECT_EQ(arrows->GetRectangle(), VRect(74, 10, 16, 21));
    EXPECT_TRUE(field->GetVisible());
    EXPECT_FALSE(arrows->CreateAutoEdit());
    arrows->SetValue(9);
    ClickUp();
    EXPECT_STREQ(field->GetText().GetAnsiText(), "0") << "round from 9";
    EXPECT_TRUE(arrows->SetRange({0, 70000}));
    // Limits keep just their low 16 bits: 70000 - 65536 = 4464.
    EXPECT_EQ(arrows->GetRange().max, 4464);
    EXPECT_TRUE(arrows->SetRange({-20, 20}));
    EXPECT_TRUE(arrows->SetIncrement(7));
    arrows->SetValue(-10);
    ClickUp();
    EXPECT_EQ(arrows->GetValue(), -3);

    const HWND before = arrows->GetHandle();
    EXPECT_TRUE(arrows->ChangeStyle(0x80, true, true));
    EXPECT_NE(arrows->GetHandle(), before);
    EXPECT_EQ(arrows->GetBuddy(), field);
    EXPECT_EQ(field->GetWidth(), 63);
    EXPECT_EQ(arrows->GetRange().min, -20);
    // The result -3 + 7 = 4 shows that value and increment came over to the new window.
    ClickUp();
    EXPECT_EQ(arrows->GetValue(), 4);
}

TEST_F(UpDownTest, TakesItsFieldAlong) {
    arrows->Create(&form, VRect(10, 10, 80, 21));
    const VWindow* field = arrows->GetBuddy();
    arrows->Move(VPoint(174, 40));
    EXPECT_EQ(field->GetRectangle(), VRect(110, 40, 63, 21));
    arrows->SetEnabled(false);
    EXPECT_FALSE(field->IsEnabled());
    arrows->SetVisible(false);
    EXPECT_FALSE(field->GetVisible());
}

// Destroying the form ends both windows, but the object lives on and must make them again in the
// second round.
TEST_F(UpDownTest, HasAFieldAlsoInAFormThatOpensAgain) {
    for (int i = 0; i < 2; i++) {
        arrows->Create(&form, VRect(10, 10, 80, 21));
        ASSERT_TRUE(arrows->GetBuddy());
        EXPECT_TRUE(arrows->GetBuddy()->GetVisible());
        form.Destroy();
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
    }
}

TEST_F(UpDownTest, MayBeDeletedWhileItMakesItsField) {
    DeleteInEachMessage<VUpDown>([&](VUpDown& each) { each.Create(&form, VRect(10, 10, 80, 21)); },
                                 [](VUpDown& each) { each.CreateAutoEdit(); });
}

TEST_F(UpDownTest, FieldsHaveTheStyleThatIsWanted) {
    struct {
        VStyle style, found;
    } const cases[] = {
        {kUpDownEditCenter, ES_CENTER},
        {kUpDownEditRight | kUpDownEditReadOnly, ES_RIGHT | ES_READONLY},
        {kUpDownEditCenter | kUpDownEditLeft, ES_LEFT},
    };
    // ES_LEFT is 0, so left shows as none of the masked bits; asked for together with center, left
    // wins.
    for (auto& each : cases) {
        VUpDown made(true);
        made.Create(&form, VRect(10, 40, 80, 21), "", made.GetDefaultStyle() | each.style, 0);
        EXPECT_EQ(made.GetBuddy()->GetStyle() & (ES_CENTER | ES_RIGHT | ES_READONLY), each.found);
    }
}

TEST_F(UpDownTest, HandlersChangeAndRefuseSteps) {
    arrows->Create(&form, VRect(10, 10, 80, 21));
    arrows->SetValue(3);
    long position = 0, refuses = 0;
    bool takes = true;
    events.On<VDeltaPositionEventData>(*arrows, DeltaPositionEvent, [&](auto& data) {
        position = data.position;
        // A step of 1 is doubled, so 3 becomes 5. A result other than 0 then refuses the step,
        // whether the handler returns true or false.
        data.delta *= 2;
        data.result = refuses;
        return takes;
    });
    ClickUp();
    EXPECT_EQ(position, 3);
    EXPECT_EQ(arrows->GetValue(), 5);
    refuses = 1;
    ClickUp();
    takes = false;
    ClickUp();
    EXPECT_EQ(arrows->GetValue(), 5);
    events.On(*arrows, DeltaPositionEvent, [&](VEventData&) {
        // ClickUp has read the rectangle by now and doesn't touch the arrows after the click, so
        // it can outlive them.
        arrows.reset();
        return false;
    });
    ClickUp();
    EXPECT_FALSE(arrows);
}

}  // namespace
