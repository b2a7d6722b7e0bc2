#pragma once

#include "screen/screen.h"
#include "screen/xcb_connection.h"

namespace platform {

class XcbScreen;

// Takes the files that a program such as a file manager drops on one of this program's windows. All
// of it happens on the thread that reads the display's events.
class XcbDropping {
public:
    explicit XcbDropping(XcbScreen& screen) : fScreen(screen) {}

    // Tells other programs that the window may want files.
    static void Announce(XcbConnection& connection, xcb_window_t window);

    // False when the event has to do with something else.
    bool HandleEvent(const xcb_generic_event_t& event);

private:
    void Enter(const xcb_client_message_event_t& message);
    void Move(const xcb_client_message_event_t& message);
    void Drop(const xcb_client_message_event_t& message);
    void Receive(const xcb_selection_notify_event_t& event);
    void Finish(bool isDone);
    // The number of the field for what happens to the files differs between the messages.
    void Answer(const char* name, bool isAccepted, int actionField);

    XcbScreen& fScreen;
    xcb_window_t fSource = XCB_NONE;  // the window of the program that drags
    xcb_window_t fTarget = XCB_NONE;
    bool fHasFiles = false;
    bool fIsAccepted = false;  // where the pointer was last
    POINT fPlace{};
};

}  // namespace platform
