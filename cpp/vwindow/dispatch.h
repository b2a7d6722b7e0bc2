#pragma once

#include "vstring.h"
#include "vwindow.h"

// Fires an event of a window with the window as its source. True when a handler has taken it, and
// when one has deleted the object: then there is nobody left to do anything else.
inline bool FireEvent(VWindow* window, VEventID id, VEventData* data = nullptr) {
    const VEventGenerator::Guard self(*window);
    return window->CallEventHandler(id, window, data) || !self;
}

// The library's own message, by which it asks windows for what follows.
unsigned int GetPrivateMessage();
enum PrivateRequest : unsigned long {
    kForgetPopup = 1,
    kFireUserEvent = 2,  // with a value
    kStartDrag = 3,      // with the button
    kLoadSpyDLL = 4,     // with the global atom of its name
};

// The property by which a window knows the dialog for finding that it has opened, by the address of
// the dialog's structure.
VString GetFindDialogProperty(long structure);
