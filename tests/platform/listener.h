// The parent of a control of the layer. It writes down what the control tells it, and may answer:
//
//     struct TabTest : Listener {};
//     Make("SysTabControl32", 0, 200, 100);
//     Click({20, 20});
//     EXPECT_EQ(Take(), "notify-552 notify-551");
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <utility>

#include "testing.h"
#include "windows.h"

// Makes a parent window with one control in it and turns the commands, notifications and scroll
// messages that reach the parent into one line of text. The window's user data holds the pointer
// to the test; until it is set, the window procedure leaves messages to DefWindowProc. A test
// calls Make first, as Send addresses the control made there, and then reads and empties the text
// with Take. An answer, if set, gives the result of the noted messages; without one it is 0.
struct Listener : testing::Test {
    Listener() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "listener";
        type.hbrBackground = GetSysColorBrush(COLOR_BTNFACE);
        RegisterClass(&type);
        parent = CreateWindowEx(0, "listener", "", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, nullptr,
                                nullptr, nullptr, nullptr);
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
    }
    ~Listener() override {
        // The control goes with its parent. The members still live here, and the window procedure
        // may write to them until the window is gone.
        DestroyWindow(parent);
        testing_platform::Settle();
    }

    // The control lies at (10, 10).
    HWND Make(const char* className, DWORD style, int width, int height) {
        control = CreateWindowEx(0, className, "", WS_CHILD | WS_VISIBLE | style, 10, 10, width,
                                 height, parent, reinterpret_cast<HMENU>(7), nullptr, nullptr);
        testing_platform::Settle();
        return control;
    }
    LRESULT Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(control, message, wParam, lParam);
    }
    LRESULT Send(UINT message, WPARAM wParam, const void* data) const {
        return Send(message, wParam, reinterpret_cast<LPARAM>(data));
    }

    std::string Take() {
        testing_platform::Settle();
        return std::exchange(heard, {});
    }

    HWND parent, control = nullptr;
    std::string heard;
    std::function<LRESULT(UINT message, WPARAM, LPARAM)> answer;  // to what is written down

private:
    // A code is shown as a signed number, 0xFFFFFDD9 as notify-551. For scrolling, the low word
    // stands before the colon and the high word after it: SB_THUMBPOSITION at 30 gives across4:30.
    // An empty text means that the message isn't noted.
    static std::string Describe(UINT message, WPARAM wParam, LPARAM lParam) {
        const std::string place = ":" + std::to_string(static_cast<SHORT>(HIWORD(wParam)));
        switch (message) {
        case WM_COMMAND: return "command" + place;
        case WM_NOTIFY:
            return "notify" +
                   std::to_string(static_cast<int>(reinterpret_cast<const NMHDR*>(lParam)->code));
        case WM_HSCROLL: return "across" + std::to_string(LOWORD(wParam)) + place;
        case WM_VSCROLL: return "down" + std::to_string(LOWORD(wParam)) + place;
        default: return "";
        }
    }
    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<Listener*>(GetWindowLong(window, GWL_USERDATA));
        const std::string description = test ? Describe(message, wParam, lParam) : "";
        if (description.empty())
            return DefWindowProc(window, message, wParam, lParam);
        test->heard += (test->heard.empty() ? "" : " ") + description;
        return test->answer ? test->answer(message, wParam, lParam) : 0;
    }
};
