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
        {PBM_SETPOS, 30, 0},   {PBM_DELTAPOS, 5, 30},
        {PBM_STEPIT, 0, 35},   {PBM_SETSTEP, 50, 10},
        {PBM_STEPIT, 0, 45},   {PBM_STEPIT, 0, 95},
        {PBM_SETPOS, 2000, 0}, {PBM_DELTAPOS, 0x7FFFFFFF, 100},
        {PBM_SETPOS, 10, 100},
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
        RECT knob{};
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

// Its value doesn't change when somebody only scrolls the form.
TEST_F(SliderTest, TheWheelMovesTheOneThatIsUsed) {
    MakeSlider();
    MovePointer(GetKnob().x, GetKnob().y);
    TurnWheel(-1);
    EXPECT_EQ(Take(), "");
    SetFocus(control);
    TurnWheel(-1);
    EXPECT_EQ(Take(), "across1:0 across8:0");
    TurnWheel(1);
    EXPECT_EQ(Take(), "across0:0 across8:0");
    EXPECT_EQ(GetPosition(), 0);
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

// A field, with buttons that take 17 pixels of its 100.
struct UpDownTest : Listener {
    void MakeButtons(DWORD style) {
        field = CreateWindowEx(0, "EDIT", "", WS_CHILD | WS_VISIBLE, 10, 10, 100, 21, parent,
                               nullptr, nullptr, nullptr);
        control = CreateUpDownControl(WS_CHILD | WS_VISIBLE | UDS_SETBUDDYINT | style, 150, 10, 16,
                                      21, parent, 7, nullptr, field, 9, 0, 5);
        Take();
    }
    std::string GetText() const {
        char text[40];
        GetWindowText(field, text, sizeof text);
        return text;
    }
    POINT At(bool isUp) const {
        RECT place;
        GetWindowRect(control, &place);
        return {place.left + 8, isUp ? place.top + 5 : place.bottom - 5};
    }

    HWND field = nullptr;
};

TEST_F(UpDownTest, CountsByMouseAndKeys) {
    MakeButtons(UDS_ALIGNRIGHT | UDS_ARROWKEYS);
    EXPECT_EQ(GetText(), "5");
    Click(At(true));
    EXPECT_EQ(Take(), "command:256 notify-722 command:1024 command:768 down4:6 down8:0");
    EXPECT_EQ(GetText(), "6");
    EXPECT_EQ(GetFocus(), field);
    PressKeys({VK_DOWN});
    Settle();
    EXPECT_EQ(GetText(), "5");
    Type("8");
    PressKeys({VK_UP});
    PressKeys({VK_UP});
    Settle();
    EXPECT_EQ(GetText(), "9") << "what was typed counts, and the range";
    Type("70");
    Settle();
    EXPECT_EQ(Send(UDM_GETPOS), MAKELONG(9, 1)) << "that is no number of the range";
}

TEST_F(UpDownTest, StepsAreAskedFor) {
    MakeButtons(UDS_WRAP);
    int delta = 0;
    LRESULT refuses = 0;
    answer = [&](UINT message, WPARAM, LPARAM record) -> LRESULT {
        if (message != WM_NOTIFY)
            return 0;
        reinterpret_cast<NMUPDOWN*>(record)->iDelta += delta;
        return refuses;
    };
    struct {
        bool isUp;
        int delta;
        LRESULT refuses;
        const char* text;
    } const cases[] = {
        {true, 2, 0, "8"},  {true, 0, 1, "8"},  {true, 3, 0, "0"},
        {false, 0, 0, "9"}, {false, 0, 0, "8"},
    };
    for (auto& each : cases) {
        delta = each.delta;
        refuses = each.refuses;
        Click(At(each.isUp));
        Settle();
        EXPECT_EQ(GetText(), each.text) << &each - cases;
    }
    answer = [&](UINT message, WPARAM, LPARAM) {
        return message == WM_NOTIFY && DestroyWindow(control) ? 0 : 0;
    };
    Click(At(true));
    Settle();
    EXPECT_FALSE(IsWindow(control));
    EXPECT_EQ(GetText(), "8");
}

TEST_F(UpDownTest, WritesNumbersAsTheyAreWanted) {
    MakeButtons(0);
    Send(UDM_SETRANGE, 0, MAKELONG(30000, -30000));
    struct {
        int base, position;
        const char* text;
    } const cases[] = {
        {10, 12345, "12,345"}, {10, -1002, "-1,002"}, {10, 999, "999"},
        {16, 255, "0x00FF"},   {10, 255, "255"},
    };
    for (auto& each : cases) {
        EXPECT_TRUE(Send(UDM_SETBASE, each.base));
        Send(UDM_SETPOS, 0, MAKELONG(each.position, 0));
        EXPECT_EQ(GetText(), each.text);
        EXPECT_EQ(Send(UDM_GETPOS), static_cast<WORD>(each.position));
    }
    EXPECT_FALSE(Send(UDM_SETBASE, 8));
}

TEST_F(UpDownTest, GivesRoomAndKeysBack) {
    MakeButtons(UDS_ALIGNLEFT | UDS_ARROWKEYS);
    const LONG_PTR procedure = GetWindowLong(field, GWL_WNDPROC);
    RECT narrow, whole;
    GetWindowRect(field, &narrow);
    DestroyWindow(control);
    GetWindowRect(field, &whole);
    EXPECT_EQ(narrow.left, 27);
    EXPECT_EQ(whole.left, 10);
    EXPECT_EQ(whole.right, 110);
    EXPECT_NE(GetWindowLong(field, GWL_WNDPROC), procedure);
    SetFocus(field);
    Type("a");
    PressKeys({VK_UP});
    Settle();
    EXPECT_EQ(GetText(), "a5") << "an ordinary field";
}

}  // namespace
