#include "sending.h"

#include <cassert>

#include "user/input/aiming.h"
#include "user/painting/painting.h"
#include "watching.h"

namespace platform {

LRESULT CallProcedure(Window& window, WNDPROC procedure, UINT message, WPARAM wParam,
                      LPARAM lParam) {
    assert(!TreeLock::IsHeld());
    if (window.isGone)
        return 0;
    const Ref<Window> kept = &window;
    if (isWatched)
        TellWatcher({window.handle, message, wParam, lParam, GetTickCount(), GetPointerPosition()});
    return procedure(window.handle, message, wParam, lParam);
}

LRESULT Send(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (window.IsDesktop())
        return 0;
    if (window.IsOwn())
        return CallProcedure(window, window.procedure, message, wParam, lParam);
    return window.queue
        ->Send([window = Ref(&window), message, wParam, lParam] {
            return CallProcedure(*window, window->procedure, message, wParam, lParam);
        })
        .value_or(0);
}

}  // namespace platform

using namespace platform;

// To all top-level windows. A thread that fetches no messages doesn't keep the others waiting.
static LRESULT Broadcast(UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr DWORD kPatience = 5000;
    for (HWND handle : GetChildren(GetDesktop())) {
        Ref<Window> window = FindWindowOf(handle);
        if (window && window->IsOwn())
            Send(*window, message, wParam, lParam);
        else if (window)
            window->queue->Send(
                [window, message, wParam, lParam] {
                    return CallProcedure(*window, window->procedure, message, wParam, lParam);
                },
                Deadline(kPatience));
    }
    return 1;
}

LRESULT SendMessage(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    if (handle == HWND_BROADCAST)
        return Broadcast(message, wParam, lParam);
    Ref<Window> window = FindWindowOf(handle);
    return window ? Send(*window, message, wParam, lParam) : 0;
}

BOOL PostMessage(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    if (!handle)
        return CurrentQueue().Post(nullptr, message, wParam, lParam);
    if (handle == HWND_BROADCAST) {
        for (HWND each : GetChildren(GetDesktop()))
            if (Ref<Window> window = FindWindowOf(each))
                Post(*window, message, wParam, lParam);
        return TRUE;
    }
    Ref<Window> window = FindWindowOf(handle);
    return window && Post(*window, message, wParam, lParam);
}

LRESULT DispatchMessage(const MSG* message) {
    if (message->message == WM_TIMER && message->lParam) {
        auto procedure = reinterpret_cast<TIMERPROC>(message->lParam);
        procedure(message->hwnd, WM_TIMER, message->wParam, GetTickCount());
        return 0;
    }
    Ref<Window> window = message->hwnd ? FindWindowOf(message->hwnd) : nullptr;
    if (!window)
        return 0;
    const bool isHeld = IsStillHeld(message->message);
    const LRESULT result = Send(*window, message->message, message->wParam, message->lParam);
    // Who loses the focus may show a message. When the person has answered it, the button has been
    // released long since, and the window would wait for that and drag.
    if (isHeld && !IsStillHeld(message->message) && GetCapture() == message->hwnd)
        ReleaseCapture();
    return result;
}

LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return procedure ? procedure(window, message, wParam, lParam) : 0;
}
