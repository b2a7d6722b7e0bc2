/*
 * Drives tool tips through windows: one that a button makes from a text, one whose tools are
 * reached by index, one that asks for its texts by an event, and one that gets a font. Tests that
 * need a visible tip point at a window of the fixture and let Await run messages until the tip
 * appears or goes. A tip that is a local ends before the fixture's windows, which is why two tests
 * take it off them at the end.
 */
#include "vtooltip.h"

#include <gtest/gtest.h>

#include "commctrl.h"
#include "events.h"
#include "testing.h"
#include "vbutton.h"
#include "vfont.h"
#include "vform.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "windows.h"

using namespace testing_platform;

namespace {

using Type = VToolTipIdentifierType;

struct VToolTipTest : testing::Test {
    VToolTipTest() {
        form.Create(nullptr, VRect(100, 100, 400, 300));
        button.Create(&form, VRect(10, 10, 80, 23), "Save");
        other.Create(&form, VRect(110, 10, 80, 23), "Print");
        HandleMessages();
    }

    static void PointAt(const VWindow& window) {
        const VRect place = window.GetRectangle(true);
        MovePointer(place.x + place.width / 2, place.y + place.height / 2);
    }
    // What a tool tip shows soon; its text stays when it hides.
    static std::string Await(VToolTip& toolTip, bool isShown = true) {
        // The short delay keeps the wait small. Up to 200 rounds of 10 ms give the tip about two
        // seconds to reach the wanted state; after that the result shows the failure: an empty
        // text for a tip that didn't come, its text for one that stayed.
        toolTip.SetDelayTime(10, VToolTipDuration::Initial);
        for (int tries = 0; tries < 200 && toolTip.GetVisible() != isShown; tries++) {
            HandleMessages();
            ::Sleep(10);
        }
        return toolTip.GetVisible() ? toolTip.GetText().GetAnsiText() : "";
    }

    VForm form;
    VCommandButton button, other;
};

TEST_F(VToolTipTest, ATextIsEnough) {
    Events events;
    button.SetToolTipText("Saves the order");
    VToolTip* toolTip = button.GetToolTip();
    ASSERT_TRUE(toolTip);
    std::string heard;
    for (VEventID id : {ShowEvent, HideEvent})
        events.On(*toolTip, id, [&, id](VEventData&) {
            heard += id == ShowEvent ? "+" : "-";
            return false;
        });
    PointAt(button);
    EXPECT_EQ(Await(*toolTip), "Saves the order");
    EXPECT_EQ(form.GetHandle(), ::GetActiveWindow());
    Click({150, 160});
    EXPECT_EQ(Await(*toolTip, false), "");
    EXPECT_EQ(heard, "+-");

    // Handlers of the application know better.
    events.On<VToolTipTextEventData>(button, NeedToolTipTextEvent, [](auto& data) {
        data.text = "Nothing to save";
        return true;
    });
    button.SetToolTipText("Saves");
    PointAt(button);
    EXPECT_EQ(Await(*button.GetToolTip()), "Nothing to save");
    button.SetToolTipText("");
    EXPECT_FALSE(button.GetToolTip());
}

TEST_F(VToolTipTest, HasToolsByTheirIndex) {
    VToolTip toolTip;
    EXPECT_TRUE(toolTip.DeleteAll());
    ASSERT_TRUE(toolTip.Create(&form));
    // The count grows with each tool, so the rectangles begin at x = 0, 50 and 100, all at y =
    // 100. The point (60, 110) lies in the second, index 1, and (60, 90) above all three.
    for (const char* text : {"a", "b", "c"})
        EXPECT_TRUE(toolTip.Add(&form, Type::Rectangle, VRect(50 * toolTip.GetCount(), 100, 50, 50),
                                text, nullptr, 0, false));
    for (int i = 0; i < 3; i++)
        EXPECT_EQ(toolTip.GetID(i), i + 1);
    EXPECT_EQ(toolTip.Retrieve(VPoint(60, 110), &form), 1);
    EXPECT_EQ(toolTip.Retrieve(VPoint(60, 90), &form), -1);
    EXPECT_EQ(toolTip.GetWindow(1), nullptr);
    toolTip.SetWindow(1, &button);
    EXPECT_EQ(toolTip.GetWindow(1), nullptr) << "it is a rectangle";
    toolTip.SetText(1, "changed");
    toolTip.SetRectangle(1, VRect(0, 0, 5, 5));

    // A tool that goes to another owner keeps its place.
    EXPECT_TRUE(toolTip.SetParent(1, &button));
    EXPECT_EQ(toolTip.GetParent(1), &button);
    // Coordinates count from the owner: (2, 2) lies in the moved tool for the button and in none
    // for the form.
    EXPECT_EQ(toolTip.Retrieve(VPoint(2, 2), &button), 1);
    EXPECT_EQ(toolTip.Retrieve(VPoint(2, 2), &form), -1);
    EXPECT_EQ(button.GetToolTip(), &toolTip);
    toolTip.SetID(1, 40);
    EXPECT_EQ(toolTip.GetID(1), 40);

    EXPECT_TRUE(toolTip.CloneWindow(TTS_ALWAYSTIP | TTS_NOPREFIX, 0));
    std::string texts;
    for (int i = 0; i < toolTip.GetCount(); i++)
        texts += toolTip.GetText(i).GetAnsiText() + std::string(" ");
    EXPECT_EQ(texts, "a changed c ");

    // The tools behind a deleted one move down: "changed" goes from index 1 to 0, and with two
    // left index 2 is out of range.
    EXPECT_TRUE(toolTip.Delete(0));
    EXPECT_FALSE(toolTip.Delete(2));
    EXPECT_EQ(toolTip.GetText(0), "changed");
    EXPECT_EQ(toolTip.GetText(7), "");
    EXPECT_EQ(toolTip.GetID(7), -1);
    EXPECT_TRUE(toolTip.DeleteAll());
    EXPECT_EQ(toolTip.GetCount(), 0);
    button.SetToolTip(nullptr);
    form.SetToolTip(nullptr);
}

TEST_F(VToolTipTest, ServesWindowsOnDemand) {
    Events events;
    VToolTip toolTip;
    toolTip.Create(&form);
    // Without a text the tip asks the form, the tool's owner, by NeedToolTipTextEvent; the tool's
    // ID is then the handle of the window it serves.
    EXPECT_TRUE(toolTip.Add(&form, Type::Window, VRect(), nullptr, &button, 0, true));
    EXPECT_EQ(toolTip.GetType(0), Type::Window);
    events.On<VToolTipTextEventData>(form, NeedToolTipTextEvent, [&](auto& data) {
        data.text =
            data.toolID == reinterpret_cast<unsigned long>(button.GetHandle()) ? "button" : "other";
        return true;
    });
    EXPECT_EQ(toolTip.GetText(0), "button");
    PointAt(button);
    EXPECT_EQ(Await(toolTip), "button");
    toolTip.SetWindow(0, &other);
    EXPECT_EQ(toolTip.GetWindow(0), &other);
    PointAt(other);
    // The tip of the button may still be showing. Without waiting for it to go, the next Await
    // could return at once with the old text.
    Await(toolTip, false);
    EXPECT_EQ(Await(toolTip), "other");
    for (VWindow* window : {static_cast<VWindow*>(&form), static_cast<VWindow*>(&button),
                            static_cast<VWindow*>(&other)})
        window->SetToolTip(nullptr);
}

TEST_F(VToolTipTest, HasAFontOfItsOwn) {
    VToolTip toolTip;
    form.SetFont(VFont("Sans", nullptr));
    toolTip.Create(&form);
    // WM_GETFONT gives 0 while no font is set, so the tip doesn't take over the form's font by
    // itself.
    const VMessage ask(WM_GETFONT);
    EXPECT_EQ(toolTip.SendMessage(ask), 0);
    EXPECT_TRUE(toolTip.SetFont(form.GetFont()));
    EXPECT_NE(toolTip.SendMessage(ask), 0);
}

}  // namespace
