#pragma once

#include <utility>
#include <vector>

#include "vdialog.h"
#include "winbase.h"
#include "winuser.h"

// The windows that the person can't use while a dialog is open. A dialog may be ended while others
// are open that were opened after it: its windows then wait for those.
class VDialog::DisabledWindows {
public:
    DisabledWindows() : fOuter(std::exchange(innermost, this)) {}
    DisabledWindows(const DisabledWindows&) = delete;
    DisabledWindows& operator=(const DisabledWindows&) = delete;
    ~DisabledWindows() {
        Enable();
        innermost = fOuter;
    }

    // Disables all windows of the thread that can be used.
    void DisableAll() {
        ::EnumThreadWindows(
            ::GetCurrentThreadId(),
            [](HWND window, LPARAM lParam) -> BOOL {
                if (::IsWindowEnabled(window))
                    reinterpret_cast<DisabledWindows*>(lParam)->fWindows.push_back(window);
                return true;
            },
            reinterpret_cast<LPARAM>(this));
        for (HWND window : std::vector(fWindows))
            ::EnableWindow(window, false);
    }

    void Enable() {
        for (HWND window : std::exchange(fWindows, {})) {
            if (innermost == this)
                ::EnableWindow(window, true);
            else
                innermost->fWindows.push_back(window);
        }
    }

private:
    inline static thread_local DisabledWindows* innermost = nullptr;

    DisabledWindows* const fOuter;
    std::vector<HWND> fWindows;
};
