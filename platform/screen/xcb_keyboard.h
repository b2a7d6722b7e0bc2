#pragma once

#include <xcb/xcb.h>
#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon.h>

#include <map>
#include <vector>

#include "screen/screen.h"

namespace platform {

// Turns the display's key events into keys and the text that they type, in the layout that the
// person has chosen. Used by the thread that reads the events.
class XcbKeyboard {
public:
    explicit XcbKeyboard(xcb_connection_t* connection);
    XcbKeyboard(const XcbKeyboard&) = delete;
    XcbKeyboard& operator=(const XcbKeyboard&) = delete;
    ~XcbKeyboard();

    // The number of the extension's events; they all go to HandleEvent.
    uint8_t GetEventType() const { return fEventType; }
    void HandleEvent(const xcb_generic_event_t& event);

    // What a key does: AltGr is two keys.
    std::vector<KeyInput> Translate(const xcb_key_press_event_t& event, bool pressed);

    // Whether a key has been pressed that its release hasn't been told of.
    bool IsHeld(const xcb_key_press_event_t& event) const { return fHeld.contains(event.detail); }

    // The releases that nobody has told of, since the window manager had the keyboard for a while.
    std::vector<KeyInput> FindReleased(const xcb_keymap_notify_event_t& event);

private:
    KeyInput Describe(const xcb_key_press_event_t& event, bool pressed);
    void LoadLayout();
    void LoadDeadKeys();
    std::u16string TextOf(xkb_keycode_t code, xkb_keysym_t symbol);
    // Whatever has been typed before it.
    std::u16string TextAlone(xkb_keycode_t code, xkb_keysym_t symbol);

    xcb_connection_t* const fConnection;
    uint8_t fEventType = 0;
    int32_t fDevice = -1;
    std::map<xcb_keycode_t, std::vector<KeyInput>> fHeld;  // as they will be released
    xkb_context* fContext;
    bool fHasLayout = false;  // as it is now
    xkb_keymap* fKeymap = nullptr;
    xkb_state* fState = nullptr;
    bool fHasDeadKeys = false;
    xkb_compose_state* fCompose = nullptr;  // dead keys that wait for a letter
    std::u16string fUnfinished;             // what they type when none comes that takes them
};

}  // namespace platform
