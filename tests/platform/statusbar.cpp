// Status bars: their parts, their place, and the corner that sizes the window.
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "commctrl.h"
#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

struct StatusBarTest : testing::Test {
    StatusBarTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "forms";
        RegisterClass(&type);
        form = CreateWindowEx(0, "forms", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 400, 300,
                              nullptr, nullptr, nullptr, nullptr);
        SetWindowLong(form, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
        bar = CreateWindowEx(0, "msctls_statusbar32", "Ready",
                             WS_CHILD | WS_VISIBLE | SBARS_SIZEGRIP | CCS_BOTTOM, 0, 0, 0, 0, form,
                             nullptr, nullptr, nullptr);
        Settle();
    }
    ~StatusBarTest() override {
        DestroyWindow(form);
        Settle();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<StatusBarTest*>(GetWindowLong(window, GWL_USERDATA));
        if (test && message == WM_DRAWITEM && test->whenDrawn)
            return test->whenDrawn(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)), TRUE;
        if (test && message == WM_SIZE)
            SendMessage(test->bar, WM_SIZE, 0, 0);
        return DefWindowProc(window, message, wParam, lParam);
    }

    LRESULT Send(UINT message, WPARAM wParam = 0, const void* data = nullptr) const {
        return SendMessage(bar, message, wParam, reinterpret_cast<LPARAM>(data));
    }
    std::string GetText(WPARAM part) const {
        std::string text(LOWORD(Send(SB_GETTEXTLENGTH, part)), 0);
        Send(SB_GETTEXT, part, text.data());
        return text;
    }
    RECT GetPlace(HWND window) const {
        RECT place;
        GetWindowRect(window, &place);
        return place;
    }

    HWND form, bar = nullptr;
    std::function<void(const DRAWITEMSTRUCT&)> whenDrawn;
};

TEST_F(StatusBarTest, HasPartsWithTexts) {
    EXPECT_EQ(GetText(0), "Ready");
    EXPECT_EQ(Send(SB_GETPARTS), 1);
    const std::vector<int> edges{100, 200, -1};
    EXPECT_TRUE(Send(SB_SETPARTS, 3, edges.data()));
    std::vector<int> found(3);
    EXPECT_EQ(Send(SB_GETPARTS, 3, found.data()), 3);
    EXPECT_EQ(found, edges);
    EXPECT_TRUE(Send(SB_SETTEXT, 1 | SBT_POPOUT, "x"));
    EXPECT_EQ(Send(SB_GETTEXTLENGTH, 1), MAKELONG(1, SBT_POPOUT));
    EXPECT_FALSE(Send(SB_SETTEXT, 3, "nowhere"));
    EXPECT_FALSE(Send(SB_SETPARTS, 0, edges.data()));

    RECT client, part;
    GetClientRect(bar, &client);
    EXPECT_TRUE(Send(SB_GETRECT, 2, &part));
    EXPECT_EQ(part.left, 200);
    EXPECT_EQ(part.right, client.right);
    EXPECT_FALSE(Send(SB_GETRECT, 3, &part));

    // The text of the simple mode lives apart, and the window's is that of the first part.
    EXPECT_TRUE(Send(SB_SETTEXT, SB_SIMPLEID, "All at once"));
    EXPECT_TRUE(Send(SB_SIMPLE, true));
    SetWindowText(bar, "Changed");
    EXPECT_EQ(GetText(0), "Changed");
    EXPECT_EQ(GetText(SB_SIMPLEID), "All at once");
    char text[20];
    EXPECT_EQ(GetWindowText(bar, text, 4), 3);
    EXPECT_STREQ(text, "Cha");
}

TEST_F(StatusBarTest, LiesAtTheBottomAndSizesTheWindow) {
    auto expectAtBottom = [&] {
        RECT client;
        GetClientRect(form, &client);
        MapWindowPoints(form, nullptr, reinterpret_cast<POINT*>(&client), 2);
        const RECT place = GetPlace(bar);
        EXPECT_EQ(place.left, client.left);
        EXPECT_EQ(place.right, client.right);
        EXPECT_EQ(place.bottom, client.bottom);
        EXPECT_LT(place.bottom - place.top, 50);
    };
    expectAtBottom();
    const RECT before = GetPlace(form);
    const POINT grip{GetPlace(bar).right - 5, GetPlace(bar).bottom - 5};
    Drag(grip, {grip.x + 40, grip.y + 30});
    Settle();
    EXPECT_EQ(GetPlace(form).right, before.right + 40);
    EXPECT_EQ(GetPlace(form).bottom, before.bottom + 30);
    expectAtBottom();
    Send(SB_SETMINHEIGHT, 40);
    EXPECT_EQ(GetPlace(bar).bottom - GetPlace(bar).top, 40);
    expectAtBottom();

    ShowWindow(form, SW_SHOWMAXIMIZED);
    Settle();
    expectAtBottom();
    const RECT whole = GetPlace(bar);
    EXPECT_EQ(
        Send(WM_NCHITTEST, 0, reinterpret_cast<void*>(MAKELONG(whole.right - 5, whole.bottom - 5))),
        HTCLIENT);
}

TEST_F(StatusBarTest, LetsTheParentDrawParts) {
    const int edges[] = {100, 200, -1};
    Send(SB_SETPARTS, 3, edges);
    std::string drawn;
    whenDrawn = [&](const DRAWITEMSTRUCT& item) {
        drawn += std::to_string(item.itemID) + reinterpret_cast<const char*>(item.itemData);
        Send(SB_SETPARTS, 1, edges);
    };
    Send(SB_SETTEXT, 1 | SBT_OWNERDRAW, std::string("45 %").c_str());
    Settle();
    EXPECT_EQ(drawn, "145 %");
}

}  // namespace
