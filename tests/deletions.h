// Objects that somebody deletes while they do something.
#pragma once

#include <algorithm>
#include <gtest/gtest.h>
#include <utility>

#include "events.h"
#include "windows.h"

// Lets new objects act again and again, and deletes each in a later message: one of those of which
// events are made.
template <class Kind, class Make, class Act>
void DeleteInEachMessage(Make make, Act act) {
    constexpr UINT kTold[] = {WM_DESTROY, WM_SHOWWINDOW, WM_SIZE,     WM_MOVE,
                              WM_COMMAND, WM_NOTIFY,     WM_SETFOCUS, WM_KILLFOCUS,
                              WM_PAINT,   WM_ERASEBKGND, WM_ACTIVATE, WM_WINDOWPOSCHANGING};
    constexpr int kMost = 1000;
    for (int number = 0; number < kMost; number++) {
        auto* object = new Kind;
        make(*object);
        HandleMessages();
        int count = 0;
        testing_platform::WatchMessages([&](const MSG& message) {
            if (std::ranges::count(kTold, message.message) && count++ == number)
                delete std::exchange(object, nullptr);
        });
        act(*object);
        testing_platform::WatchMessages({});
        if (object) {
            delete object;
            EXPECT_GT(number, 0) << "it hears of nothing";
            return;
        }
    }
    FAIL() << "it never ends";
}
