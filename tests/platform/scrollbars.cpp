// Scroll bars of windows and in windows of their own.
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

constexpr int kLargest = 0x7FFFFFFF;

// A window with a vertical bar from (284, 0) to (300, 200): 168 pixels between the arrows.
struct ScrollBars : testing::Test {
    ScrollBars() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "scrolled";
        RegisterClass(&type);
        window = CreateWindowEx(0, "scrolled", "", WS_POPUP | WS_VISIBLE | WS_VSCROLL, 0, 0, 300,
                                200, nullptr, nullptr, nullptr, nullptr);
        SetWindowLong(window, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
        Settle();
    }
    ~ScrollBars() override {
        DestroyWindow(window);
        Settle();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<ScrollBars*>(GetWindowLong(window, GWL_USERDATA));
        if (!test || (message != WM_VSCROLL && message != WM_HSCROLL))
            return DefWindowProc(window, message, wParam, lParam);
        test->bar = reinterpret_cast<HWND>(lParam);
        test->codes.push_back(LOWORD(wParam));
        if (test->answers)
            test->answers(LOWORD(wParam));
        return 0;
    }

    SCROLLINFO Get(int which = SB_VERT) const {
        SCROLLINFO info{sizeof info, SIF_ALL, 0, 0, 0, 0, 0};
        GetScrollInfo(bar ? bar : window, which, &info);
        return info;
    }
    void Set(int least, int greatest, UINT page, int position) const {
        const SCROLLINFO info{sizeof info, SIF_ALL, least, greatest, page, position, 0};
        SetScrollInfo(window, SB_VERT, &info, true);
    }
    std::vector<int> Take() {
        Settle();
        return std::exchange(codes, {});
    }

    HWND window, bar = nullptr;
    std::vector<int> codes;
    std::function<void(int)> answers;
};

using Codes = std::vector<int>;

TEST_F(ScrollBars, TellWhereTheyAreClicked) {
    Set(0, 99, 25, 30);  // the thumb has 42 of the 168 pixels
    const struct {
        int y;
        int code;
    } cases[] = {
        {5, SB_LINEUP},
        {20, SB_PAGEUP},
        {180, SB_PAGEDOWN},
        {195, SB_LINEDOWN},
    };
    for (auto [y, code] : cases) {
        Click({290, y});
        EXPECT_EQ(Take(), (Codes{code, SB_ENDSCROLL})) << y;
    }
    EXPECT_EQ(Get().nPos, 30) << "only the program moves the thumb";

    EnableScrollBar(window, SB_VERT, ESB_DISABLE_LTUP);
    Click({290, 5});
    EXPECT_EQ(Take(), Codes());
    Click({290, 195});
    EXPECT_EQ(Take(), (Codes{SB_LINEDOWN, SB_ENDSCROLL}));
    EnableScrollBar(window, SB_VERT, ESB_DISABLE_BOTH);
    Click({290, 195});
    EXPECT_EQ(Take(), Codes());
}

TEST_F(ScrollBars, RepeatWhileTheyAreHeld) {
    Set(0, 99, 10, 0);
    int count = 0;
    answers = [&](int code) {
        if (code == SB_ENDSCROLL)
            return;
        SetScrollPos(window, SB_VERT, GetScrollPos(window, SB_VERT) + 10, true);
        if (++count == 3)
            ReleaseButton(VK_LBUTTON);
    };
    MovePointer(290, 195);
    PressButton(VK_LBUTTON);
    EXPECT_EQ(Take(), (Codes{SB_LINEDOWN, SB_LINEDOWN, SB_LINEDOWN, SB_ENDSCROLL}));

    // Pages end where the thumb has reached the pointer.
    Set(0, 99, 10, 0);
    count = -100;
    MovePointer(290, 60);
    PressButton(VK_LBUTTON);
    const UINT_PTR timer =
        SetTimer(nullptr, 0, 700, [](HWND, UINT, UINT_PTR, DWORD) { ReleaseButton(VK_LBUTTON); });
    while (GetAsyncKeyState(VK_LBUTTON) < 0)
        Settle();
    KillTimer(nullptr, timer);
    const Codes all = Take();
    EXPECT_EQ(all.back(), SB_ENDSCROLL);
    EXPECT_LE(all.size(), 5u);
    EXPECT_GE(all.size(), 3u);
}

TEST_F(ScrollBars, TrackAnyPosition) {
    for (int greatest : {1000, 100000, kLargest}) {
        Set(0, greatest, 0, 0);
        int last = -1;
        answers = [&](int code) {
            EXPECT_EQ(GetScrollPos(window, SB_VERT), 0);
            if (code == SB_THUMBTRACK || code == SB_THUMBPOSITION)
                last = Get().nTrackPos;
        };
        Drag({290, 20}, {290, 210});
        EXPECT_EQ(Take(), (Codes{SB_THUMBTRACK, SB_THUMBPOSITION, SB_ENDSCROLL}));
        EXPECT_EQ(last, greatest);
        EXPECT_EQ(Get().nPos, 0) << "the thumb returns when nobody keeps it";
        Drag({290, 20}, {290, 96});
        Take();
        EXPECT_NEAR(last, greatest / 2, greatest / 100.);
        // Far away from the bar it returns already while it is held.
        Drag({290, 20}, {20, 96});
        Take();
        EXPECT_EQ(last, 0);
    }
}

TEST_F(ScrollBars, KeepPositionsWithinTheirPages) {
    struct Case {
        SCROLLINFO set, found;
    };
    constexpr UINT kSize = sizeof(SCROLLINFO);
    const Case cases[] = {
        {{kSize, SIF_ALL, 0, 99, 10, 95, 0}, {kSize, SIF_ALL, 0, 99, 10, 90, 90}},
        {{kSize, SIF_PAGE, 5, 5, 20, 5, 0}, {kSize, SIF_ALL, 0, 99, 20, 80, 80}},
        {{kSize, SIF_POS, 5, 5, 5, -7, 0}, {kSize, SIF_ALL, 0, 99, 20, 0, 0}},
        {{kSize, SIF_RANGE, 50, 60, 0, 0, 0}, {kSize, SIF_ALL, 50, 60, 11, 50, 50}},
        {{kSize, SIF_ALL, -kLargest - 1, kLargest, 1, kLargest, 0},
         {kSize, SIF_ALL, -kLargest - 1, kLargest, 1, kLargest, kLargest}},
    };
    for (auto& [set, expected] : cases) {
        SetScrollInfo(window, SB_VERT, &set, true);
        const SCROLLINFO found = Get();
        EXPECT_EQ(found.nMin, expected.nMin);
        EXPECT_EQ(found.nMax, expected.nMax);
        EXPECT_EQ(found.nPage, expected.nPage);
        EXPECT_EQ(found.nPos, expected.nPos);
        EXPECT_EQ(found.nTrackPos, expected.nTrackPos);
    }
}

TEST_F(ScrollBars, HideWhenThereIsNothingToScroll) {
    RECT client;
    auto width = [&] {
        GetClientRect(window, &client);
        return client.right;
    };
    EXPECT_EQ(width(), 284);
    SetScrollRange(window, SB_VERT, 0, 0, true);
    EXPECT_EQ(width(), 300);
    SetScrollPos(window, SB_VERT, 0, true);
    EXPECT_EQ(width(), 300);
    SetScrollRange(window, SB_VERT, 0, 1, true);
    EXPECT_EQ(width(), 284);
    Set(0, 9, 10, 0);
    EXPECT_EQ(width(), 300) << "a page shows all";
    const SCROLLINFO stays{sizeof stays, SIF_ALL | SIF_DISABLENOSCROLL, 0, 9, 10, 0, 0};
    SetScrollInfo(window, SB_VERT, &stays, true);
    EXPECT_EQ(width(), 284);
}

TEST_F(ScrollBars, WorkInWindowsOfTheirOwn) {
    bar = CreateWindowEx(0, "SCROLLBAR", "", WS_CHILD | WS_VISIBLE | WS_TABSTOP | SBS_HORZ, 10, 10,
                         200, 16, window, nullptr, nullptr, nullptr);
    const HWND made = bar;
    SetScrollRange(bar, SB_CTL, 0, 100, true);
    EXPECT_EQ(SetScrollPos(bar, SB_CTL, 50, true), 0);
    EXPECT_EQ(SetScrollPos(bar, SB_CTL, 40, true), 50);
    Click({205, 18});
    EXPECT_EQ(Take(), (Codes{SB_LINEDOWN, SB_ENDSCROLL}));
    EXPECT_EQ(bar, made);
    EXPECT_EQ(GetFocus(), bar);
    const struct {
        int key, code;
    } keys[] = {{VK_LEFT, SB_LINEUP}, {VK_NEXT, SB_PAGEDOWN}, {VK_END, SB_BOTTOM}};
    for (auto [key, code] : keys) {
        PressKey(key);
        ReleaseKey(key);
        EXPECT_EQ(Take(), (Codes{code, SB_ENDSCROLL}));
    }
    EXPECT_EQ(Get(SB_CTL).nPos, 40);
}

TEST_F(ScrollBars, MayBeDestroyedByWhoeverLosesTheFocusOrIsAskedForColors) {
    for (UINT fatal : {WM_KILLFOCUS, WM_CTLCOLORSCROLLBAR}) {
        static HWND form;
        static UINT awaited;
        awaited = 0;
        WNDCLASS type{};
        type.lpfnWndProc = [](HWND handle, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
            if (message == awaited)
                DestroyWindow(form);
            return DefWindowProc(handle, message, wParam, lParam);
        };
        type.lpszClassName = "fatal";
        RegisterClass(&type);
        form = CreateWindowEx(0, "fatal", "", WS_POPUP | WS_VISIBLE, 0, 0, 300, 200, nullptr,
                              nullptr, nullptr, nullptr);
        SetFocus(form);
        CreateWindowEx(0, "SCROLLBAR", "", WS_CHILD | WS_VISIBLE | WS_TABSTOP | SBS_HORZ, 10, 10,
                       200, 16, form, nullptr, nullptr, nullptr);
        Settle();
        awaited = fatal;
        InvalidateRect(form, nullptr, true);
        Click({205, 18});
        Settle();
        EXPECT_FALSE(IsWindow(form)) << fatal;
    }
}

TEST_F(ScrollBars, MayBeDestroyedByWhatTheyTell) {
    for (int fatal : {SB_LINEDOWN, SB_THUMBTRACK, SB_THUMBPOSITION, SB_ENDSCROLL}) {
        answers = [&](int code) {
            if (code == fatal)
                DestroyWindow(window);
        };
        Set(0, 100, 0, 0);
        if (fatal == SB_LINEDOWN)
            Click({290, 195});
        else
            Drag({290, 20}, {290, 90});
        Take();
        EXPECT_FALSE(IsWindow(window));
        window = CreateWindowEx(0, "scrolled", "", WS_POPUP | WS_VISIBLE | WS_VSCROLL, 0, 0, 300,
                                200, nullptr, nullptr, nullptr, nullptr);
        SetWindowLong(window, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
    }
}

}  // namespace
