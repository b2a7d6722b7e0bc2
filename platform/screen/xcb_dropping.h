#pragma once

#include <mutex>

#include "screen/screen.h"
#include "screen/xcb_connection.h"

namespace platform {

class XcbScreen;

// How the protocol of dragging names what becomes of the data.
xcb_atom_t AtomOf(XcbConnection& connection, DragAction action);
DragAction ActionOf(XcbConnection& connection, xcb_atom_t atom);

// Sends one of the messages between the programs of a drag.
void SendDragMessage(XcbConnection& connection, xcb_window_t window, const char* name,
                     const uint32_t (&data)[5]);

// Takes what other programs drag over this one's windows. Their messages come on the thread that
// reads the display's events.
class XcbDropping {
public:
    static constexpr uint32_t kVersion = 5;  // of the protocol

    explicit XcbDropping(XcbScreen& screen) : fScreen(screen) {}

    // Tells other programs that the window may want something.
    static void Announce(XcbConnection& connection, xcb_window_t window);

    // False when the event has to do with something else.
    bool HandleEvent(const xcb_generic_event_t& event);

    std::vector<std::string> GetTypes();

private:
    void Enter(const xcb_client_message_event_t& message);
    void Move(const xcb_client_message_event_t& message);
    void Leave(const xcb_client_message_event_t& message);
    void Drop(const xcb_client_message_event_t& message);
    void Tell(bool isDropped);
    void TellLeaving();

    XcbScreen& fScreen;
    xcb_window_t fSource = XCB_NONE;  // the window of the program that drags
    xcb_window_t fTarget = XCB_NONE;
    POINT fPlace{};
    DragAction fProposed = DragAction::Copy;

    std::mutex fMutex;  // guards the types
    std::vector<std::string> fTypes;
};

}  // namespace platform
