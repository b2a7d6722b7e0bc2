// The one loop inside the layer: of menus, dialogs, message boxes, moving, sizing and dragging.
#pragma once

#include <functional>

#include "user/windows/window.h"

namespace platform {

struct ModalLoop {
    // Whether to go on; asked before each message.
    std::function<bool()> goesOn;

    // Takes a message, so that it isn't dispatched. May be empty.
    std::function<bool(MSG&)> takes;

    // The window that gets WM_ENTERIDLE each time the queue runs empty, with the reason and the
    // window that is up. May be null.
    HWND idle = nullptr;
    WPARAM reason = MSGF_DIALOGBOX;
    HWND shown = nullptr;

    // Runs until it no longer goes on. False for WM_QUIT, which is put back for the loop around.
    bool Run() const;
};

}  // namespace platform
