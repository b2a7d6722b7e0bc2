// How messages reach the objects of windows, and become events.
#pragma once

#include "vapplication/watchers.h"
#include "vmessage.h"
#include "vstring.h"
#include "vwindow.h"
#include "vwindowevent.h"
#include "winuser.h"

// Fires an event of a window with the window as its source. True when a handler has taken it, and
// when one has deleted the object: then there is nobody left to do anything else.
inline bool FireEvent(VWindow* window, VEventID id, VEventData* data = nullptr) {
    const VEventGenerator::Guard self(*window);
    return window->CallEventHandler(id, window, data) || !self;
}

// Whether a message is of the mouse or the keyboard.
inline bool IsInput(UINT message) {
    return (message >= WM_MOUSEFIRST && message <= WM_MBUTTONDBLCLK) ||
           (message >= WM_KEYFIRST && message <= WM_KEYLAST);
}

// The window that a child window lies in; null for all others.
inline HWND GetParentOfChild(HWND window) {
    return ::GetWindowLong(window, GWL_STYLE) & WS_CHILD ? ::GetParent(window) : nullptr;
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

// Has the object of a window process a message, with the events before and after it, which may
// change the message, its result and, for a dialog, whether it was processed.
void ProcessWatched(VWindow* window, VMessage& message, long& result, bool* isProcessed);
inline void Process(VWindow* window, VMessage& message, long& result, bool* isProcessed = nullptr) {
    if (messageWatchers.load(std::memory_order_relaxed)) [[unlikely]]
        return ProcessWatched(window, message, result, isProcessed);
    const bool processed = window->ProcessMessage(message, result);
    if (isProcessed)
        *isProcessed = processed;
}

// What the flags of a key's message tell, and which other keys and buttons are held.
template <class Record>
void FillKeyPressEventData(const VMessage& message, Record& data);

extern template void FillKeyPressEventData(const VMessage&, VKeyPressEventData&);
extern template void FillKeyPressEventData(const VMessage&, VCharacterPressEventData&);

// Where the thumb of a bar was dragged to, SB_HORZ, SB_VERT or SB_CTL. Messages have 16 bits for
// it, and ranges may be larger.
int GetThumbPosition(HWND bar, int direction, const VMessage& message);
