#pragma once

#include <xcb-imdkit/imclient.h>

#include <vector>

#include "screen/screen.h"
#include "screen/xcb_connection.h"

namespace platform {

class XcbScreen;

// Lets the person's input method compose text of the keys, as Japanese and Chinese need it. It is a
// program of its own that gets each key first, and answers with the key or with text, at any later
// time: nothing here waits for it. Used by the thread that reads the events.
class XcbInputMethod {
public:
    XcbInputMethod(XcbScreen& screen, XcbConnection& connection)
        : fScreen(screen), fConnection(connection) {}
    ~XcbInputMethod();

    bool HandleEvent(xcb_generic_event_t& event);
    // While one of the program's windows has the focus.
    void SetFocus(bool hasFocus);
    // False when nobody composes, and the key is to be taken as it is.
    bool Offer(const xcb_key_press_event_t& key, POINT place);

private:
    void Open();
    void Opened();
    void LookForHang();
    void TellPlace(POINT place);

    XcbScreen& fScreen;
    XcbConnection& fConnection;
    xcb_xim_t* fMethod = nullptr;     // once a window had the focus
    xcb_window_t fOrigin = XCB_NONE;  // an invisible window from which places count
    xcb_xic_t fContext = 0;           // 0 while there is no input method
    bool fHasFocus = false;
    std::vector<xcb_key_press_event_t> fOffered;  // since its last answer
    uint32_t fOfferTime = 0;                      // of the first of them
};

}  // namespace platform
