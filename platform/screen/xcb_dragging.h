#pragma once

#include <condition_variable>
#include <mutex>

#include "screen/screen.h"
#include "screen/xcb_connection.h"

namespace platform {

class XcbScreen;

// Drags data of this program over the windows of others, which answer at some later time.
class XcbDragging {
public:
    explicit XcbDragging(XcbScreen& screen) : fScreen(screen) {}

    // As Screen::DragTo and Screen::EndDrag.
    std::optional<DragAction> Move(POINT position, DragAction proposed,
                                   const std::shared_ptr<ClipboardSource>& source);
    DragAction End(bool drops);

    // False when the event has to do with something else.
    bool HandleEvent(const xcb_generic_event_t& event);

private:
    struct Position {
        POINT place{};
        DragAction proposed = DragAction::None;
    };

    xcb_window_t FindTarget(POINT position, uint32_t& version) const;
    void Enter(xcb_window_t target, uint32_t version, const std::vector<std::string>& types);
    void SendPosition();
    void Leave();

    XcbScreen& fScreen;
    bool fIsOffered = false;

    std::mutex fMutex;  // guards the fields below
    std::condition_variable fAnswered;
    xcb_window_t fTarget = XCB_NONE;
    Position fNext, fSent;
    bool fIsAsked = false;  // about the position that was sent last
    DragAction fAnswer = DragAction::None;
    std::optional<DragAction> fDone;
};

}  // namespace platform
