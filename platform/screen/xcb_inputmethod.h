#pragma once

#include <xcb-imdkit/imclient.h>

#include <condition_variable>
#include <mutex>
#include <string>
#include <vector>

#include "screen/screen.h"
#include "screen/xcb_connection.h"

namespace platform {

class XcbKeyboard;
class XcbScreen;

// Lets the person's input method compose text of the keys, as Japanese and Chinese need it. It is a
// program of its own that gets each key first, and answers with the key or with text. The answers
// are among the events of the display, so that whoever asks waits for the thread that reads them.
class XcbInputMethod {
public:
    XcbInputMethod(XcbScreen& screen, XcbConnection& connection, XcbKeyboard& keyboard)
        : fScreen(screen), fConnection(connection), fKeyboard(keyboard) {}
    ~XcbInputMethod();

    // --- For the thread that reads the events ---

    bool HandleEvent(xcb_generic_event_t& event);
    // While one of the program's windows has the focus.
    void SetFocus(bool hasFocus);
    bool IsOpen();
    static uint32_t RawOf(const xcb_key_press_event_t& key) { return key.state << 8 | key.detail; }

    // --- For all other threads ---

    std::vector<KeyInput> Compose(const KeyInput& key, POINT place);
    std::u16string End();

private:
    void Open();
    void Opened();
    void Returned(const xcb_key_press_event_t& event);
    void Composed(const char* text, size_t length);
    void Take(const std::vector<KeyInput>& keys);
    void TellPlace();
    std::vector<KeyInput> Offer(const KeyInput& key, std::unique_lock<std::mutex>& lock);

    XcbScreen& fScreen;
    XcbConnection& fConnection;
    XcbKeyboard& fKeyboard;

    std::mutex fMutex;  // guards the fields below, and the calls of the protocol's library
    std::condition_variable fAnswered;
    xcb_xim_t* fMethod = nullptr;     // once a window had the focus
    xcb_window_t fOrigin = XCB_NONE;  // an invisible window from which places count
    xcb_xic_t fContext = 0;           // 0 while there is no input method
    bool fHasFocus = false;
    xcb_point_t fPlace{};
    bool fIsWaiting = false;        // somebody waits for what comes of a key
    bool fIsAnswered = false;       // the last place
    bool fHasNews = false;          // since that was told
    KeyInput fOffered;              // the key
    std::vector<KeyInput> fAnswer;  // what has come of it so far
    bool fIsComposing = false;      // it has kept a key since it was last told to end
    bool fHasPressedEnter = false;  // to end it: the program never hears of that key
};

}  // namespace platform
