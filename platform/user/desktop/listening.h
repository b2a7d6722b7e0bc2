#pragma once

#include "screen/screen.h"

namespace platform {

// From now on the layer hears what the person and the desktop do.
void ListenToScreen();

// Whether the desktop waits for the program's word on the end of the session.
bool IsAskedToEnd();

// What the folders above make of data that another program drags over a top-level window of the
// calling thread, or drops there: what is done with it. They are written in
// ole/exchange/foreigndrags.cpp.
DragAction TakeDragged(HWND window, POINT place, DragAction proposed, bool isDropped);

// The data isn't over the thread's windows any more.
void ForgetDragged();

}  // namespace platform
