// A field for text within a parent that notes what it hears.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "testing.h"
#include "windows.h"

using Numbers = std::vector<int>;

// The field lies at (10, 10) and is of any class that takes the messages of "EDIT".
struct FieldTest : testing::Test {
    explicit FieldTest(const char* type = "EDIT") : type(type) {
        WNDCLASS frame{};
        frame.lpfnWndProc = Handle;
        frame.lpszClassName = "fields";
        RegisterClass(&frame);
        parent = CreateWindowEx(0, "fields", "", WS_POPUP | WS_VISIBLE, 0, 0, 500, 300, nullptr,
                                nullptr, nullptr, nullptr);
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
    }
    ~FieldTest() override {
        DestroyWindow(parent);
        testing_platform::Settle();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<FieldTest*>(GetWindowLong(window, GWL_USERDATA));
        if (!test || message != WM_COMMAND)
            return DefWindowProc(window, message, wParam, lParam);
        test->codes.push_back(HIWORD(wParam));
        if (test->whenTold)
            test->whenTold();
        return 0;
    }

    HWND Make(DWORD style, const std::string& text = "", int width = 300, int height = 100) {
        edit = CreateWindowEx(0, type, text.c_str(), WS_CHILD | WS_VISIBLE | style, 10, 10, width,
                              height, parent, reinterpret_cast<HMENU>(7), nullptr, nullptr);
        SetFocus(edit);
        Take();
        return edit;
    }
    LRESULT Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(edit, message, wParam, lParam);
    }
    LRESULT Send(UINT message, WPARAM wParam, const void* data) const {
        return Send(message, wParam, reinterpret_cast<LPARAM>(data));
    }

    // The text, with the selection in brackets or the caret as a bar.
    std::string Show() const {
        std::string text(Send(WM_GETTEXTLENGTH), 0);
        Send(WM_GETTEXT, text.size() + 1, text.data());
        DWORD start = 0, end = 0;
        Send(EM_GETSEL, reinterpret_cast<WPARAM>(&start), &end);
        if (start == end)
            return text.insert(start, "|");
        return text.insert(end, "]").insert(start, "[");
    }
    std::string Press(const Numbers& keys) {
        testing_platform::PressKeys(keys);
        testing_platform::Settle();
        return Show();
    }
    std::string TypeText(const std::string& text) {
        testing_platform::Type(text);
        testing_platform::Settle();
        return Show();
    }
    Numbers Take() {
        testing_platform::Settle();
        return std::exchange(codes, {});
    }
    POINT At(int place) const {
        const LRESULT packed = Send(EM_POSFROMCHAR, place);
        POINT point{static_cast<SHORT>(LOWORD(packed)), static_cast<SHORT>(HIWORD(packed))};
        ClientToScreen(edit, &point);
        return {point.x, point.y + 5};
    }

    const char* const type;
    HWND parent, edit = nullptr;
    Numbers codes;
    std::function<void()> whenTold;
};
