// How windows are made, where they stand among the others, and how they end.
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

// Gives a window its place among those inside another one: behind the others, so that the order of
// creation is that of the keyboard. Top-level windows come before the others.
void Link(Window& window, Window& parent);

// Takes it out again; it belongs nowhere then.
void Unlink(Window& window);

// A class by its name or atom, as a module's programs and templates find it: the module's own, then
// those for all, the system's among them. Null with ERROR_CLASS_DOES_NOT_EXIST.
Ref<WindowClass> FindWindowClass(const char* name, HINSTANCE module);

}  // namespace platform
