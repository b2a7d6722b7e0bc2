// Messages that windows are sent.
#pragma once

#include <optional>

#include "user/windows/window.h"

namespace platform {

// Has the window's procedure handle a message: at once on the window's own thread, otherwise when
// that thread fetches or waits for an answer itself. 0 when the window's thread has ended.
LRESULT Send(Window& window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);

template <class Record>
LRESULT Send(Window& window, UINT message, WPARAM wParam, Record* record) {
    return Send(window, message, wParam, reinterpret_cast<LPARAM>(record));
}

inline bool Post(Window& window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) {
    return window.queue && window.queue->Post(window.handle, message, wParam, lParam);
}

// Calls a procedure, and keeps the window until it returns. 0 when the window is gone.
LRESULT CallProcedure(Window& window, WNDPROC procedure, UINT message, WPARAM wParam,
                      LPARAM lParam);

}  // namespace platform
