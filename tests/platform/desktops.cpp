// What a person does and sees of a whole program, which comes out alike on the desktop in memory,
// on a bare display, and on one with a window manager.
#include <gtest/gtest.h>
#include <unistd.h>
#include <xcb/xtest.h>

#include <functional>

#include "child-test.h"
#include "commctrl.h"
#include "testing.h"
#include "virtual-display.h"
#include "window-manager.h"

namespace {

using namespace testing_platform;

// Runs all scenarios in a process of its own, since a program has one desktop from its start on.
void RunScenarios() {
    EXPECT_EQ(std::system(ChildCommand("*").c_str()), 0);
}

TEST(Desktops, InMemory) {
    RunScenarios();
}

TEST(Desktops, OnABareDisplay) {
    VirtualDisplay display;
    ASSERT_TRUE(display.IsThere());
    RunScenarios();
}

TEST(Desktops, UnderAWindowManager) {
    VirtualDisplay display;
    WindowManager manager;
    ASSERT_TRUE(manager.IsThere());
    RunScenarios();
}

// --- For the scenarios ---

// Displays take their time.
bool Comes(const std::function<bool()>& condition) {
    for (int tries = 0; tries < 200; tries++) {
        Settle();
        if (condition())
            return true;
        usleep(10000);
    }
    return false;
}

bool Shows(POINT place, COLORREF color) {
    return Comes([&] { return GetSeenPixel(place) == color; });
}

constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

HWND MakeRedWindow(DWORD style, RECT place, HWND owner = nullptr) {
    WNDCLASS type{};
    type.lpfnWndProc = DefWindowProc;
    type.lpszClassName = "red";
    static const HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
    type.hbrBackground = red;
    RegisterClass(&type);
    return CreateWindowEx(0, "red", "", style | WS_VISIBLE, place.left, place.top,
                          place.right - place.left, place.bottom - place.top, owner, nullptr,
                          nullptr, nullptr);
}

// --- The scenarios ---

TEST(Scenario, DISABLED_OutlinesFloatOverEverything) {
    const HWND sheet = MakeRedWindow(WS_POPUP, {100, 100, 300, 300});
    ASSERT_TRUE(Shows({150, 150}, kRed));
    const COLORREF around = GetSeenPixel({50, 150});
    auto toggle = [](RECT outline) {
        const HDC screen = GetDCEx(GetDesktopWindow(), nullptr, DCX_WINDOW | DCX_LOCKWINDOWUPDATE);
        EXPECT_TRUE(DrawFocusRect(screen, &outline));
        ReleaseDC(nullptr, screen);
    };
    ASSERT_TRUE(LockWindowUpdate(GetDesktopWindow()));
    const RECT first{50, 140, 251, 200};
    toggle(first);
    EXPECT_TRUE(Comes([&] {
        return GetSeenPixel({50, 150}) == 0 && GetSeenPixel({50, 151}) == 0xFFFFFF;
    }));
    EXPECT_TRUE(Comes([&] {
        return GetSeenPixel({150, 140}) == 0 && GetSeenPixel({151, 140}) == 0xFFFFFF;
    }));
    EXPECT_TRUE(Comes([&] {
        return GetSeenPixel({250, 150}) == 0 && GetSeenPixel({150, 199}) == 0xFFFFFF;
    }));
    EXPECT_EQ(GetSeenPixel({150, 150}), kRed) << "there is nothing inside";
    EXPECT_EQ(WindowFromPoint({150, 140}), sheet);

    toggle(first);
    toggle({60, 150, 261, 210});
    EXPECT_TRUE(Comes([&] {
        return GetSeenPixel({60, 160}) == 0 && GetSeenPixel({150, 150}) == 0;
    }));
    EXPECT_TRUE(Shows({50, 150}, around));
    EXPECT_TRUE(Shows({151, 140}, kRed));
    toggle({60, 150, 261, 210});
    EXPECT_TRUE(Shows({60, 160}, around));
    EXPECT_TRUE(Shows({150, 150}, kRed));
    EXPECT_TRUE(LockWindowUpdate(nullptr));
    DestroyWindow(sheet);
}

TEST(Scenario, DISABLED_DraggedImagesFloatOverEverything) {
    const HWND sheet = MakeRedWindow(WS_POPUP, {100, 100, 300, 300});
    ASSERT_TRUE(Shows({150, 150}, kRed));
    const COLORREF around = GetSeenPixel({99, 150});
    const HIMAGELIST list = ImageList_Create(8, 8, ILC_MASK, 1, 1);
    const HDC memory = CreateCompatibleDC(nullptr);
    const HBITMAP picture = CreateBitmap(8, 8, 1, 32, nullptr);
    const HGDIOBJ first = SelectObject(memory, picture);
    for (int x = 0; x < 8; x++)
        for (int y = 0; y < 8; y++)
            SetPixel(memory, x, y, x == 3 ? RGB(255, 255, 255) : RGB(0, 0, 255));
    SelectObject(memory, first);
    DeleteDC(memory);
    ImageList_AddMasked(list, picture, RGB(255, 255, 255));
    DeleteObject(picture);

    ASSERT_TRUE(ImageList_BeginDrag(list, 0, 4, 0));
    EXPECT_TRUE(ImageList_DragEnter(sheet, 0, 50));
    EXPECT_TRUE(Shows({96, 150}, kBlue));
    EXPECT_TRUE(Shows({99, 150}, around)) << "where it is transparent";
    EXPECT_TRUE(Shows({103, 157}, kBlue));
    EXPECT_EQ(WindowFromPoint({101, 151}), sheet);
    EXPECT_TRUE(ImageList_DragMove(60, 60));
    EXPECT_TRUE(Shows({160, 160}, kBlue));
    EXPECT_TRUE(Shows({159, 160}, kRed));
    EXPECT_TRUE(Shows({96, 150}, around));
    InvalidateRect(sheet, nullptr, true);
    UpdateWindow(sheet);
    EXPECT_TRUE(Shows({160, 160}, kBlue)) << "who paints leaves it alone";
    ImageList_EndDrag();
    EXPECT_TRUE(Shows({160, 160}, kRed));
    ImageList_Destroy(list);
    DestroyWindow(sheet);
}

}  // namespace
