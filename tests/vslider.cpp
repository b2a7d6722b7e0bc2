/*
 * Moves a slider with keys and with WM_HSCROLL messages sent to its form, and lets handlers of
 * ScrollEvent watch or correct the new position. It also checks that a change of style keeps every
 * setting, and that position and range pass between the slider and a program's variables. Key
 * presses go to the window with the focus, so the fixture sets the focus before any test starts.
 */
#include "vslider.h"

#include <gtest/gtest.h>

#include <memory>

#include "commctrl.h"
#include "events.h"
#include "testing.h"
#include "vform.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

struct SliderTest : testing::Test {
    SliderTest() {
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
        slider->Create(&form, VRect(10, 10, 213, 30));
        slider->SetFocus();
    }
    void Press(int key) {
        testing_platform::PressKeys({key});
        HandleMessages();
    }

    Events events;
    VForm form;
    std::unique_ptr<VSlider> slider = std::make_unique<VSlider>();
};

TEST_F(SliderTest, TellsWhereItIsMoved) {
    int code = -1;
    long position = -1;
    events.On<VScrollBarEventData>(*slider, ScrollEvent, [&](auto& data) {
        code = data.code;
        position = data.scrollPosition;
        return false;
    });
    auto tell = [&](int told, int place) {
        // The message has only 16 bits for the position.
        form.SendMessage(VMessage(WM_HSCROLL, static_cast<DWORD>(MAKELONG(told, place)),
                                  reinterpret_cast<long>(slider->GetHandle())));
    };
    EXPECT_TRUE(slider->SetRange({0, 50000}));
    EXPECT_TRUE(slider->SetPosition(40000));
    tell(SB_THUMBTRACK, 40000);
    // Read as a signed 16-bit number, 40000 becomes 40000 - 65536 = -25536. That must not move a
    // slider which already stands at 40000.
    EXPECT_EQ(position, -25536);
    EXPECT_EQ(slider->GetPosition(), 40000) << "it is there already";
    tell(SB_THUMBTRACK, 700);
    EXPECT_EQ(slider->GetPosition(), 700);
    // An unknown code is reported as SB_THUMBPOSITION, with the slider's own position of 700 and
    // not the 3 from the message.
    tell(77, 3);
    EXPECT_EQ(code, SB_THUMBPOSITION);
    EXPECT_EQ(position, 700);

    // Only every tenth is wanted.
    events.On<VScrollBarEventData>(*slider, ScrollEvent, [&](auto& data) {
        data.scrollPosition = data.scrollPosition / 10 * 10;
        return false;
    });
    slider->SetLineSize(12);
    // One line to the right of 700 is 712, which the handler cuts to 710.
    Press(VK_RIGHT);
    EXPECT_EQ(slider->GetPosition(), 710);
    // Deletes the slider while it is still handling the key, so the slider may not use its members
    // after the event.
    events.On(*slider, ScrollEvent, [&](VEventData&) {
        slider.reset();
        return false;
    });
    Press(VK_RIGHT);
    EXPECT_FALSE(slider);
}

TEST_F(SliderTest, GetsANewWindowWithAllThatItHas) {
    slider->SetRange({10, 60});
    slider->SetSelectedRange({20, 30});
    slider->SetPosition(25);
    slider->SetTickFrequency(10);
    slider->SetLineSize(2);
    slider->SetPageSize(7);
    EXPECT_TRUE(slider->ChangeStyle(TBS_ENABLESELRANGE, true, true));
    EXPECT_TRUE(slider->GetVisible());
    EXPECT_EQ(slider->GetRange().min, 10);
    EXPECT_EQ(slider->GetRange().max, 60);
    EXPECT_EQ(slider->GetSelectedRange().min, 20);
    EXPECT_EQ(slider->GetSelectedRange().max, 30);
    EXPECT_EQ(slider->GetPosition(), 25);
    // Ticks stand at 10, 20 and so on up to 60, both ends included.
    EXPECT_EQ(slider->GetNumTicks(), 6);
    EXPECT_EQ(slider->GetLineSize(), 2);
    EXPECT_EQ(slider->GetPageSize(), 7);
    EXPECT_EQ(slider->GetTickPosition(-1), -1);
    // Index 0 is the first tick after the minimum, at 20, and so lies 40 pixels into the channel
    // and not at its start.
    EXPECT_EQ(slider->GetTickPosition(0), slider->GetChannelRectangle().x + 40);
}

TEST_F(SliderTest, ShowsVariables) {
    VSliderFDXDataStruct variables{30, {10, 50}};
    bool isModified = false;
    slider->SetFDXModifiedPointer(&isModified);
    slider->SetFDXDataSource(&variables);
    form.FDXInitializeControls();
    EXPECT_EQ(slider->GetPosition(), 30);
    form.FDXUpdateControls();
    EXPECT_FALSE(isModified);
    // Nothing has moved until now, so the first update left the flag false. End goes to 50, the
    // upper limit from the variables, and the next update writes it back.
    Press(VK_END);
    form.FDXUpdateControls();
    EXPECT_TRUE(isModified);
    EXPECT_EQ(variables.position, 50);
}

}  // namespace
