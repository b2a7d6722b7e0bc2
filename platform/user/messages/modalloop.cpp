#include "modalloop.h"

#include "sending.h"

namespace platform {

bool ModalLoop::Run() const {
    Queue& queue = CurrentQueue();
    bool isIdleTold = false;
    while (goesOn()) {
        MSG message;
        if (!queue.Fetch({}, true, message)) {
            // Another thread may have ended it with a message that was sent.
            if (!goesOn())
                break;
            Ref<Window> told = idle && !isIdleTold ? FindWindowOf(idle) : nullptr;
            isIdleTold = true;
            if (told)
                Send(*told, WM_ENTERIDLE, reason, reinterpret_cast<LPARAM>(shown));
            else
                WaitMessage();
            continue;
        }
        isIdleTold = false;
        if (message.message == WM_QUIT) {
            PostQuitMessage(static_cast<int>(message.wParam));
            return false;
        }
        if (takes && takes(message))
            continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
    return true;
}

}  // namespace platform
