// Two monitors beside each other, the right one of which is the primary one.
#include <gtest/gtest.h>
#include <xcb/randr.h>
#include <xcb/xcbext.h>
#include <xcb/xtest.h>

#include "multimon.h"
#include "testing.h"
#include "vform.h"
#include "virtual-display.h"
#include "windows.h"

namespace {

using namespace testing_platform;

constexpr int kWidth = 800, kHeight = 600;

class Monitors : public testing::Test {
protected:
    static void SetUpTestSuite() {
        static VirtualDisplay display("1600x600x24");
        ASSERT_TRUE(display.IsThere());
        person = xcb_connect(nullptr, nullptr);
        SetMonitor("left", 0);
        SetMonitor("main", kWidth);
    }

    static xcb_window_t GetRoot() {
        return xcb_setup_roots_iterator(xcb_get_setup(person)).data->root;
    }

    static void SetMonitor(const std::string& name, int16_t x) {
        // The library's own function for this request sends a wrong length.
        struct {
            uint8_t major = 0, minor = 0;
            uint16_t length = 0;
            xcb_window_t window;
            xcb_randr_monitor_info_t monitor;
        } request{.window = GetRoot(),
                  .monitor = {GetAtom(person, name), x > 0, false, 0, x, 0, kWidth, kHeight}};
        iovec parts[4] = {{}, {}, {&request, sizeof request}, {}};
        const xcb_protocol_request_t protocol{2, &xcb_randr_id, XCB_RANDR_SET_MONITOR, 1};
        const xcb_void_cookie_t cookie{
            xcb_send_request(person, XCB_REQUEST_CHECKED, parts + 2, &protocol)};
        EXPECT_FALSE(xcb_request_check(person, cookie));
    }

    static inline xcb_connection_t* person;
};

TEST_F(Monitors, CountFromThePrimaryOne) {
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), kWidth);
    EXPECT_EQ(GetSystemMetrics(SM_XVIRTUALSCREEN), -kWidth);
    EXPECT_EQ(GetSystemMetrics(SM_CXVIRTUALSCREEN), 2 * kWidth);
    xcb_test_fake_input(person, XCB_MOTION_NOTIFY, 0, 0, XCB_NONE, kWidth + 30, 40, 0);
    xcb_flush(person);
    POINT place{};
    for (int tries = 0; tries < 200 && place.x != 30; tries++) {
        usleep(10000);
        GetCursorPos(&place);
    }
    EXPECT_EQ(place.x, 30);
    EXPECT_EQ(place.y, 40);
}

TEST_F(Monitors, KeepWhatBelongsToAWindow) {
    VForm form;
    ASSERT_TRUE(form.Create(nullptr, VRect(-300, 400, 280, 180)));
    form.Show(SW_SHOW);
    Settle();
    VForm wide;
    ASSERT_TRUE(wide.Create(nullptr, VRect(0, 0, 500, 100)));
    EXPECT_TRUE(wide.Center(&form));
    EXPECT_EQ(wide.GetRectangle().x, -500);

    const HMENU menu = CreatePopupMenu();
    InsertMenu(menu, 0, MF_BYPOSITION, 7, "A rather long entry of a menu");
    RECT popup{};
    WatchMessages([&](const MSG& message) {
        if (message.message == WM_CREATE)
            GetWindowRect(message.hwnd, &popup);
    });
    PressKeys({VK_ESCAPE});
    TrackPopupMenu(menu, 0, -20, 500, 0, form.GetHandle(), nullptr);
    WatchMessages({});
    EXPECT_LT(popup.left, -20);
    EXPECT_EQ(popup.right, 0);
    DestroyMenu(menu);
}

TEST_F(Monitors, LeaveRoomForDocks) {
    const auto getEnd = [] {
        const RECT left{-500, 10, -400, 20};
        MONITORINFO info{.cbSize = sizeof info};
        EXPECT_TRUE(GetMonitorInfo(MonitorFromRect(&left, MONITOR_DEFAULTTONULL), &info));
        return info.rcWork.bottom;
    };
    EXPECT_EQ(getEnd(), kHeight);
    const uint32_t area[] = {0, 0, 2 * kWidth, 500};
    xcb_change_property(person, XCB_PROP_MODE_REPLACE, GetRoot(), GetAtom(person, "_NET_WORKAREA"),
                        XCB_ATOM_CARDINAL, 32, 4, area);
    xcb_flush(person);
    for (int tries = 0; tries < 200 && getEnd() != 500; tries++)
        usleep(10000);
    EXPECT_EQ(getEnd(), 500);
}

}  // namespace
