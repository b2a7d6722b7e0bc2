// Tool tips: when they come and go, where, and whom they ask.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "commctrl.h"
#include "testing.h"
#include "virtual-display.h"
#include "window-manager.h"
#include "windows.h"

using namespace testing_platform;

namespace {

// A window at (100, 100) that relays its mouse messages. Its tools are the rectangles 1 and 2, side
// by side, and a button, whose text is asked for.
struct ToolTipTest : testing::Test {
    ToolTipTest() {
        // The pointer goes to a place outside the window first, so that the window isn't created
        // under it and no tool is hovered before a test asks for it.
        MovePointer(0, 0);  // from where the last test has left it
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "tools";
        RegisterClass(&type);
        window = CreateWindowEx(0, "tools", "", WS_POPUP | WS_VISIBLE, 100, 100, 300, 200, nullptr,
                                nullptr, nullptr, nullptr);
        // Messages sent while CreateWindowEx runs come before this pointer is stored. Handle then
        // finds null and leaves them to DefWindowProc.
        SetWindowLong(window, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
        child = CreateWindowEx(0, "tools", "", WS_CHILD | WS_VISIBLE, 0, 100, 100, 50, window,
                               nullptr, nullptr, nullptr);
        // The button has the same window class and so the same Handle. Without a pointer of its
        // own, its mouse messages would not be relayed and its tip could not come.
        SetWindowLong(child, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
        tip = CreateWindowEx(0, "tooltips_class32", "", TTS_ALWAYSTIP, CW_USEDEFAULT, CW_USEDEFAULT,
                             CW_USEDEFAULT, CW_USEDEFAULT, window, nullptr, nullptr, nullptr);
        // The rectangles are in client coordinates. The two tools meet at x = 50, which is 150 on
        // the screen, with no gap between them.
        Add(0, 1, {0, 0, 50, 50}, "First");
        Add(0, 2, {50, 0, 100, 50}, "Second");
        // With TTF_IDISHWND the id is the button's handle and its whole area counts, so the
        // rectangle stays empty. LPSTR_TEXTCALLBACK makes the tip ask by TTN_NEEDTEXT, which
        // Handle answers with asked.
        Add(TTF_IDISHWND, reinterpret_cast<UINT_PTR>(child), {}, LPSTR_TEXTCALLBACK);
        SendMessage(tip, TTM_SETDELAYTIME, TTDT_AUTOMATIC, kWait);
        // TTDT_AUTOMATIC sets all the delays in proportion to kWait, this one included, so the
        // longer time to stay must be set after it.
        SendMessage(tip, TTM_SETDELAYTIME, TTDT_AUTOPOP, 10000);
        SetActiveWindow(window);
        Settle();
    }
    ~ToolTipTest() override {
        // The button is a child and the tip is owned by the window, so both go with it. What they
        // still send reaches a fixture that is alive.
        DestroyWindow(window);
        Settle();
    }

    static LRESULT Handle(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<ToolTipTest*>(GetWindowLong(handle, GWL_USERDATA));
        if (test && message >= WM_MOUSEFIRST && message <= WM_MOUSELAST) {
            // Counts the presses that reach the window or the button, which shows that a click on
            // the tip has gone through to what is beneath.
            test->presses += message == WM_LBUTTONDOWN;
            // The handle must go along, since the position in lParam is relative to it: (20, 20)
            // in the button is (20, 120) in the window.
            const MSG relayed{handle, message, wParam, lParam, 0, {}};
            SendMessage(test->tip, TTM_RELAYEVENT, 0, reinterpret_cast<LPARAM>(&relayed));
            return 0;
        }
        if (!test || message != WM_NOTIFY)
            return DefWindowProc(handle, message, wParam, lParam);
        // Each notification begins with an NMHDR, so hdr can be read for any code. The field
        // lpszText is touched for TTN_NEEDTEXT alone, whose record has it.
        auto& info = *reinterpret_cast<NMTTDISPINFO*>(lParam);
        switch (info.hdr.code) {
        case TTN_NEEDTEXT: info.lpszText = test->asked.data(); break;
        // A tip that comes adds "+" and its text, one that goes adds "-". So "-+Second" means that
        // one tip has gone and then that of the second tool has come.
        case TTN_SHOW: test->told += "+" + test->GetText(); break;
        case TTN_POP: test->told += "-"; break;
        default: break;
        }
        // This comes after told has been updated, because the callback may destroy the tip, from
        // which GetText reads.
        if (test->whenTold)
            test->whenTold(info.hdr.code);
        return 0;
    }

    void Add(UINT flags, UINT_PTR id, RECT place, const char* text) const {
        TOOLINFO tool{sizeof tool, flags, window, id, place, nullptr, const_cast<char*>(text)};
        EXPECT_TRUE(SendMessage(tip, TTM_ADDTOOL, 0, reinterpret_cast<LPARAM>(&tool)));
    }
    std::string GetText() const {
        char text[200];
        GetWindowText(tip, text, sizeof text);
        return text;
    }
    // What has been shown and hidden: when that is as expected, or after some time.
    std::string Await(const std::string& expected, int milliseconds = 3000) {
        const DWORD start = GetTickCount();
        // The body runs at least once, so even After(0) handles waiting messages and empties told.
        // The unsigned difference of the tick counts stays right when the counter wraps.
        do {
            Settle();
            Sleep(2);
        } while (told != expected && GetTickCount() - start < static_cast<DWORD>(milliseconds));
        // Returns what has really come, also after a timeout, so that a failed comparison shows
        // it. Emptying told makes the next call start afresh.
        return std::exchange(told, {});
    }
    // What is told starts with "+" or "-" and so never equals "later". The whole time therefore
    // passes, which is how tests check that nothing happens.
    std::string After(int milliseconds) { return Await("later", milliseconds); }
    // Takes coordinates within the window as the constructor has placed it. A test that moves the
    // window must call MovePointer itself.
    void PointAt(int x, int y) const { MovePointer(100 + x, 100 + y); }

    static constexpr int kWait = 50;
    HWND window, child, tip;
    int presses = 0;
    std::string told, asked = "Button";
    std::function<void(UINT)> whenTold;
};

TEST_F(ToolTipTest, ShowWhereThePointerRestsAndLeaveWithIt) {
    constexpr int kLong = 1000, kMoves = 40;  // a busy machine makes pauses, too
    SendMessage(tip, TTM_SETDELAYTIME, TTDT_INITIAL, kLong);
    // The 40 steps take at least 40 * 33 = 1320 ms, longer than the delay of 1000, and x stays
    // between 10 and 49, within the first tool. A delay counted from the first move would show the
    // tip too early.
    for (int i = 0; i < kMoves; i++) {
        PointAt(10 + i, 10);
        EXPECT_EQ(After(kLong / 30), "") << "it still moves";
    }
    EXPECT_EQ(Await("+First"), "+First");
    EXPECT_TRUE(IsWindowVisible(tip));
    EXPECT_NE(GetActiveWindow(), tip);

    // Each row starts from what the row before has left: the first one expects "-" because the tip
    // of the first tool is still shown.
    const struct {
        int x, y;
        const char* told;
    } places[] = {
        {60, 20, "-+Second"}, {20, 120, "-+Button"}, {150, 20, "-"},
        {20, 20, "+First"},   {500, 20, "-"},  // outside of the window, which nothing tells of
        {20, 20, "+First"},
    };
    for (auto& [x, y, expected] : places) {
        PointAt(x, y);
        EXPECT_EQ(Await(expected), expected);
    }
    PointAt(25, 20);
    EXPECT_EQ(After(2 * kWait), "") << "the same tool";
    EnableWindow(window, false);
    EXPECT_EQ(Await("-"), "-") << "a key has opened a dialog";
    EnableWindow(window, true);
    PointAt(20, 20);
    // The position in the message, x = 160, is on no tool, while the pointer itself rests on the
    // first one. The tip must go by the pointer.
    SendMessage(window, WM_MOUSEMOVE, 0, MAKELONG(160, 20));  // late news of where it was before
    EXPECT_EQ(Await("+First"), "+First");
    // The new time is set while the tip is shown and must hold for that tip, too.
    SendMessage(tip, TTM_SETDELAYTIME, TTDT_AUTOPOP, 0);
    EXPECT_EQ(Await("-"), "-") << "there was enough time to read it";
}

TEST_F(ToolTipTest, AreInNobodysWay) {
    PointAt(30, 45);
    EXPECT_EQ(Await("+First"), "+First");
    RECT place;
    GetWindowRect(tip, &place);
    // The tool ends at 100 + 50 = 150 on the screen, so the tip stands beneath the whole tool and
    // not just beneath the pointer.
    EXPECT_GT(place.top, 150);
    // The tip lets the mouse through: the window beneath is found at a point inside it, and the
    // click below hides the tip and still counts as a press.
    EXPECT_EQ(WindowFromPoint({place.left + 2, place.top + 2}), window);
    EXPECT_EQ(GetLastActivePopup(window), window);
    EXPECT_EQ(SetActiveWindow(tip), nullptr);
    EXPECT_NE(GetActiveWindow(), tip);
    Click({place.left + 2, place.top + 2});
    EXPECT_EQ(Await("-"), "-");
    EXPECT_EQ(presses, 1);

    // The text of a pressed tool doesn't come again at once, but after a while.
    PointAt(30, 11);
    EXPECT_EQ(Await("+First"), "+First");
    // On the window this is (30, 12), still the first tool. Resting there for 150 ms brings
    // nothing, and only the move to (31, 13) makes the tip come again.
    Click({130, 112});
    EXPECT_EQ(Await("-"), "-");
    EXPECT_EQ(After(3 * kWait), "");
    PointAt(31, 13);
    EXPECT_EQ(Await("+First"), "+First");
}

TEST_F(ToolTipTest, StayOnTheScreen) {
    const int width = GetSystemMetrics(SM_CXSCREEN), height = GetSystemMetrics(SM_CYSCREEN);
    asked = std::string(50, 'W') + " " + std::string(50, 'W');
    // The window of 300 by 200 hangs over the right and bottom, the left and bottom, and the right
    // edge. The pointer is on the button at (60, 140), so in the first two cases it is 10 pixels
    // above the lower edge, with little room beneath it.
    const POINT corners[] = {{width - 100, height - 150}, {-50, height - 150}, {width - 100, 0}};
    for (const POINT& corner : corners) {
        MoveWindow(window, corner.x, corner.y, 300, 200, true);
        MovePointer(corner.x + 60, corner.y + 140);
        EXPECT_EQ(Await("+" + asked), "+" + asked);
        RECT place;
        GetWindowRect(tip, &place);
        EXPECT_GE(place.left, 0);
        EXPECT_GE(place.top, 0);
        EXPECT_LE(place.right, width);
        EXPECT_LE(place.bottom, height);
        const POINT pointer{corner.x + 60, corner.y + 140};
        EXPECT_FALSE(PtInRect(&place, pointer));
        // At y = 50 the pointer is below the rectangles and above the button, so the tip goes and
        // the next round starts without one.
        MovePointer(corner.x + 60, corner.y + 50);
        EXPECT_EQ(Await("-"), "-");
    }
}

TEST_F(ToolTipTest, AreSilentWhenToldToOrWithoutAText) {
    asked = "";
    PointAt(20, 120);
    EXPECT_EQ(After(3 * kWait), "");
    SendMessage(tip, TTM_ACTIVATE, false, 0);
    PointAt(20, 20);
    EXPECT_EQ(After(3 * kWait), "");
    SendMessage(tip, TTM_ACTIVATE, true, 0);
    PointAt(21, 20);
    EXPECT_EQ(Await("+First"), "+First");
    SendMessage(tip, TTM_ACTIVATE, false, 0);
    // Compared without waiting: the tip must be hidden, and have told so, before SendMessage
    // returns.
    EXPECT_EQ(told, "-");
}

TEST_F(ToolTipTest, MarksOfMenusDontShow) {
    // A tab ends the text, "&&" becomes one "&", and a single "&" falls away, even as the last
    // character.
    const std::pair<const char*, const char*> texts[] = {
        {"&Save\tCtrl+S", "+Save"}, {"Nuts && &bolts", "+Nuts & bolts"}, {"End&", "+End"}};
    for (auto& [text, shown] : texts) {
        asked = text;
        PointAt(20, 120);
        EXPECT_EQ(Await(shown), shown);
        PointAt(20, 80);
        EXPECT_EQ(Await("-"), "-");
    }
}

// A tool or the tool tip itself may go in any of its reports.
TEST_F(ToolTipTest, HandlersMayTakeThingsAway) {
    // The handle of the window and the id are enough to name the tool to be deleted.
    TOOLINFO first{sizeof first, 0, window, 1, {}, nullptr, nullptr};
    whenTold = [&](UINT code) {
        if (code == TTN_SHOW)
            SendMessage(tip, TTM_DELTOOL, 0, reinterpret_cast<LPARAM>(&first));
    };
    PointAt(20, 20);
    EXPECT_EQ(Await("+First"), "+First");
    EXPECT_FALSE(IsWindowVisible(tip));
    EXPECT_EQ(SendMessage(tip, TTM_GETTOOLCOUNT, 0, 0), 2);
    // Throws away what the deletion may have told, so that it doesn't mix with the rounds below.
    After(0);
    for (UINT when : {TTN_NEEDTEXT, TTN_SHOW, TTN_POP}) {
        whenTold = [&](UINT code) {
            if (code == when)
                DestroyWindow(tip);
        };
        PointAt(20, 120);
        // For TTN_POP the tip must be shown first and then left. The other two codes come while it
        // is about to show.
        if (when == TTN_POP) {
            Await("+Button");
            PointAt(150, 120);
        }
        for (int tries = 0; IsWindow(tip) && tries < 100; tries++)
            After(10);
        EXPECT_FALSE(IsWindow(tip)) << when;
        PointAt(150, 120);
        tip = CreateWindowEx(0, "tooltips_class32", "", TTS_ALWAYSTIP, 0, 0, 0, 0, window, nullptr,
                             nullptr, nullptr);
        // The callback refers to when, which ends with this round, so it must be gone before the
        // next one begins.
        whenTold = nullptr;
        Add(TTF_IDISHWND, reinterpret_cast<UINT_PTR>(child), {}, LPSTR_TEXTCALLBACK);
        SendMessage(tip, TTM_SETDELAYTIME, TTDT_AUTOMATIC, kWait);
    }
}

// Where the pointer's news come late, and another program may manage the windows.
TEST(ToolTipsOnADisplay, WorkAlike) {
    // Read here because /proc/self/exe would name the shell in the command below. The filter
    // ToolTipTest.* doesn't match this test, so the program doesn't start itself again and again.
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").string();
    for (bool isManaged : {false, true}) {
        VirtualDisplay display;
        ASSERT_TRUE(display.IsThere());
        // Declared after the display and so destroyed before it: the manager never outlives the
        // display it works on.
        std::optional<WindowManager> manager;
        if (isManaged) {
            ASSERT_TRUE(manager.emplace().IsThere());
        }
        EXPECT_EQ(std::system((program + " --gtest_brief=1 --gtest_filter=ToolTipTest.*").c_str()),
                  0)
            << isManaged;
    }
}

}  // namespace
