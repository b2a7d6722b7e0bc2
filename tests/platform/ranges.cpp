// Controls that show or set a number: progress bars, sliders, up-down buttons.
#include "commctrl.h"
#include "listener.h"

using namespace testing_platform;

namespace {

using RangeTest = Listener;

TEST_F(RangeTest, ProgressBarsAnswerWhatWasBefore) {
    Make("msctls_progress32", 0, 200, 20);
    struct {
        UINT message;
        WPARAM value;
        LRESULT before;
    } const steps[] = {
        {PBM_SETPOS, 30, 0}, {PBM_DELTAPOS, 5, 30}, {PBM_STEPIT, 0, 35},   {PBM_SETSTEP, 50, 10},
        {PBM_STEPIT, 0, 45}, {PBM_STEPIT, 0, 95},   {PBM_SETPOS, 2000, 0}, {PBM_SETPOS, 10, 100},
    };
    for (auto& step : steps)
        EXPECT_EQ(Send(step.message, step.value), step.before) << step.message;
    EXPECT_EQ(Send(PBM_SETRANGE, 0, MAKELONG(20, 60)), MAKELONG(0, 100));
    EXPECT_EQ(Send(PBM_SETPOS, 30), 20);
}

// A slider whose knob moves by two pixels for each number.
struct SliderTest : Listener {
    void MakeSlider(DWORD style = 0) {
        const bool isUpright = style & TBS_VERT;
        Make("msctls_trackbar32", style, isUpright ? 30 : 213, isUpright ? 213 : 30);
    }
    POINT GetKnob() const {
        RECT knob;
        Send(TBM_GETTHUMBRECT, 0, &knob);
        return {10 + (knob.left + knob.right) / 2, 10 + (knob.top + knob.bottom) / 2};
    }
    LRESULT GetPosition() const { return Send(TBM_GETPOS); }
};

TEST_F(SliderTest, IsMovedByKeys) {
    MakeSlider();
    SetFocus(control);
    struct {
        int key;
        const char* heard;
        int position;
    } const cases[] = {
        {VK_RIGHT, "across1:0 across8:0", 1},
        {VK_DOWN, "across1:0 across8:0", 2},
        {VK_LEFT, "across0:0 across8:0", 1},
        {VK_NEXT, "across3:0 across8:0", 21},
        {VK_PRIOR, "across2:0 across8:0", 1},
        {VK_END, "across7:0 across8:0", 100},
        {VK_RIGHT, "across1:0 across8:0", 100},
        {VK_HOME, "across6:0 across8:0", 0},
        {'A', "", 0},
    };
    for (auto& each : cases) {
        PressKeys({each.key});
        EXPECT_EQ(Take(), each.heard) << each.key;
        EXPECT_EQ(GetPosition(), each.position) << each.key;
    }
}

TEST_F(SliderTest, IsDraggedAndPaged) {
    for (DWORD style : {TBS_HORZ, TBS_VERT}) {
        MakeSlider(style);
        const std::string word = style ? "down" : "across";
        const POINT knob = GetKnob();
        auto at = [&](int distance) {
            return style ? POINT{knob.x, knob.y + distance} : POINT{knob.x + distance, knob.y};
        };
        MovePointer(knob.x, knob.y);
        PressButton(VK_LBUTTON);
        EXPECT_EQ(Take(), "");
        MovePointer(at(60).x, at(60).y);
        EXPECT_EQ(Take(), word + "5:30");
        ReleaseButton(VK_LBUTTON);
        EXPECT_EQ(Take(), word + "4:30 " + word + "8:0");

        // A page at a time, and no further than to the pointer.
        Click(at(160));
        EXPECT_EQ(Take(), word + "3:0 " + word + "8:0");
        EXPECT_EQ(GetPosition(), 50);
        Click(at(90));
        EXPECT_EQ(Take(), word + "2:0 " + word + "8:0");
        EXPECT_EQ(GetPosition(), 45);
        DestroyWindow(control);
    }
}

TEST_F(SliderTest, HasTicksAndASelection) {
    MakeSlider(TBS_AUTOTICKS);
    EXPECT_EQ(Send(TBM_GETNUMTICS), 101);
    Send(TBM_SETTICFREQ, 25);
    EXPECT_TRUE(Send(TBM_SETTIC, 0, 60));
    EXPECT_FALSE(Send(TBM_SETTIC, 0, 101));
    EXPECT_EQ(Send(TBM_GETNUMTICS), 6);
    EXPECT_EQ(Send(TBM_GETTIC, 0), 25);
    EXPECT_EQ(Send(TBM_GETTIC, 3), 60);
    EXPECT_EQ(Send(TBM_GETTIC, 4), -1);
    EXPECT_EQ(Send(TBM_GETTICPOS, 3), 126);
    Send(TBM_CLEARTICS);
    EXPECT_EQ(Send(TBM_GETNUMTICS), 2) << "the ends stay";

    Send(TBM_SETSELSTART, true, 40);
    Send(TBM_SETSELEND, true, 400);
    EXPECT_EQ(Send(TBM_GETSELSTART), 40);
    EXPECT_EQ(Send(TBM_GETSELEND), 100);
    Send(TBM_SETRANGEMAX, true, 20);
    EXPECT_EQ(Send(TBM_GETSELSTART), 20);

    // No range is too wide for it.
    Send(TBM_SETRANGEMIN, true, -2147483647 - 1);
    Send(TBM_SETRANGEMAX, true, 2147483647);
    Send(TBM_SETTICFREQ, 1);
    Send(TBM_SETPOS, true, 2147483647);
    SetFocus(control);
    PressKeys({VK_NEXT});
    Settle();
    EXPECT_EQ(GetPosition(), 2147483647);
}

TEST_F(SliderTest, MayEndWhileItTells) {
    answer = [&](UINT, WPARAM, LPARAM) { return DestroyWindow(control) - 1; };
    MakeSlider();
    Click({100, 25});
    Take();
    EXPECT_FALSE(IsWindow(control));
    MakeSlider();
    Drag(GetKnob(), {100, 25});
    Take();
    EXPECT_FALSE(IsWindow(control));
}

}  // namespace
