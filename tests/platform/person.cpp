// What tests do in the place of a person, as windows hear of it.
#include <algorithm>
#include <gtest/gtest.h>
#include <png.h>

#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

struct Person : testing::Test {
    Person() {
        WNDCLASS type{};
        type.style = CS_DBLCLKS;
        type.lpfnWndProc = DefWindowProc;
        type.lpszClassName = "listener";
        RegisterClass(&type);
        WatchMessages([this](const MSG& message) { heard.push_back(message); });
        window = CreateWindowEx(0, "listener", "", WS_POPUP | WS_VISIBLE, 100, 100, 200, 100,
                                nullptr, nullptr, nullptr, nullptr);
        SetFocus(window);
    }
    ~Person() override {
        DestroyWindow(window);
        WatchMessages({});
    }

    // Of the messages heard since the last call, those that lie in a range.
    std::vector<MSG> Hear(UINT first, UINT last) {
        Settle();
        std::erase_if(heard, [&](const MSG& message) {
            return message.message < first || message.message > last;
        });
        return std::exchange(heard, {});
    }

    std::vector<MSG> heard;
    HWND window;
};

TEST_F(Person, IsWatchedFromTheFirstMessageOn) {
    ASSERT_FALSE(heard.empty());
    EXPECT_EQ(heard[0].message, WM_NCCREATE);
    EXPECT_EQ(heard[0].hwnd, window);
}

TEST_F(Person, TypesTextOfAnyLanguage) {
    const std::string text = "Grüße, 5 * \"x\"\r";
    Type(text);
    std::string typed;
    for (const MSG& message : Hear(WM_CHAR, WM_CHAR))
        typed += static_cast<char>(message.wParam);
    EXPECT_EQ(typed, text);
}

TEST_F(Person, ClicksDragsAndTurnsTheWheel) {
    DoubleClick({110, 120});
    Drag({150, 150}, {160, 170});
    TurnWheel(-2);
    struct {
        UINT message;
        int x, y;
    } constexpr kExpected[] = {
        {WM_MOUSEMOVE, 10, 20},     {WM_LBUTTONDOWN, 10, 20}, {WM_LBUTTONUP, 10, 20},
        {WM_LBUTTONDBLCLK, 10, 20}, {WM_LBUTTONUP, 10, 20},   {WM_MOUSEMOVE, 50, 50},
        {WM_LBUTTONDOWN, 50, 50},   {WM_MOUSEMOVE, 60, 70},   {WM_LBUTTONUP, 60, 70},
        {WM_MOUSEWHEEL, 160, 170},
    };
    std::vector<MSG> messages = Hear(WM_MOUSEFIRST, WM_MOUSELAST);
    // Moves that lead nowhere may be told twice.
    messages.erase(std::unique(messages.begin(), messages.end(),
                               [](const MSG& a, const MSG& b) {
                                   return a.message == WM_MOUSEMOVE && b.message == WM_MOUSEMOVE &&
                                          a.lParam == b.lParam;
                               }),
                   messages.end());
    ASSERT_EQ(messages.size(), std::size(kExpected));
    for (size_t i = 0; i < messages.size(); i++) {
        EXPECT_EQ(messages[i].message, kExpected[i].message) << i;
        EXPECT_EQ(messages[i].lParam, MAKELONG(kExpected[i].x, kExpected[i].y)) << i;
    }
    EXPECT_EQ(static_cast<SHORT>(HIWORD(messages.back().wParam)), -2 * WHEEL_DELTA);
}

TEST_F(Person, LooksAtOneWindow) {
    HWND inner = CreateWindowEx(0, "listener", "", WS_CHILD | WS_VISIBLE, 20, 10, 30, 15, window,
                                nullptr, nullptr, nullptr);
    const RECT all{0, 0, 30, 15};
    HBRUSH brush = CreateSolidBrush(RGB(10, 20, 30));
    HDC dc = GetDC(inner);
    FillRect(dc, &all, brush);
    ReleaseDC(inner, dc);
    DeleteObject(brush);
    ASSERT_TRUE(SaveWindow(inner, "inner.png"));

    png_image image{.version = PNG_IMAGE_VERSION};
    ASSERT_TRUE(png_image_begin_read_from_file(&image, "inner.png"));
    EXPECT_EQ(image.width, 30u);
    EXPECT_EQ(image.height, 15u);
    image.format = PNG_FORMAT_RGB;
    std::vector<png_byte> components(PNG_IMAGE_SIZE(image));
    png_image_finish_read(&image, nullptr, components.data(), 0, nullptr);
    for (size_t i = 0; i < components.size(); i++)
        ASSERT_EQ(components[i], 10 * (i % 3 + 1));
    EXPECT_FALSE(SaveWindow(nullptr, "none.png"));
}

}  // namespace
