#pragma once

#include "window.h"

namespace platform {

// Makes and shows a window, as CreateWindowEx does; a null procedure is that of the class. Dialogs
// have a part in place before the first message.
struct Creation {
    CREATESTRUCT record;
    std::unique_ptr<WindowPart> dialog;
    std::vector<std::pair<int, LONG_PTR>> words;
};
Ref<Window> CreateWindowFrom(Creation creation);

// Destroys a window of the calling thread with all inside, and those that it owns.
void Destroy(Window& window);

// The thread has ended, and its windows with it. Their procedures hear nothing of that.
void DropWindowsOf(const Queue& queue);

}  // namespace platform
