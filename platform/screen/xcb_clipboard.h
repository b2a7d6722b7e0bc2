#pragma once

#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>

#include "screen/screen.h"
#include "screen/xcb_connection.h"

namespace platform {

// The display's clipboard, or what is dragged: programs hand their data to each other, in pieces
// when there is much.
// One thread reads the display's events and passes them on; any thread may call the rest.
class XcbClipboard {
public:
    explicit XcbClipboard(XcbConnection& connection, const char* selection = "CLIPBOARD");

    // That offers the data of this program.
    xcb_window_t GetWindow() const { return fWindow; }

    xcb_atom_t AtomOf(const std::string& type);
    std::string TypeOf(xcb_atom_t atom);  // empty for what is none

    void Offer(std::shared_ptr<ClipboardSource> source);
    std::vector<std::string> GetTypes();
    std::optional<std::string> Read(const std::string& type, uint32_t milliseconds);

    // Has the desktop's clipboard manager take what this program offers, and waits as long as that
    // asks for more.
    void Leave();

    // False when the event isn't the clipboard's. `wasTaken` tells that another program offers data
    // now.
    bool HandleEvent(const xcb_generic_event_t& event, bool& wasTaken);

private:
    using Clock = std::chrono::steady_clock;

    // Data on their way from another program, into a property of a window of their own.
    struct Arrival {
        bool isDone = false;
        bool inPieces = false;
        std::optional<std::string> data;
    };
    // Data on their way to another program.
    struct Delivery {
        xcb_atom_t type;
        std::string data;
        size_t sent = 0;
    };
    using Target = std::pair<xcb_window_t, xcb_atom_t>;  // a window and its property

    xcb_window_t GetOwner(xcb_atom_t selection);
    bool OwnsSelection() { return GetOwner(fSelection) == fWindow; }
    std::shared_ptr<ClipboardSource> GetSource();
    std::shared_ptr<ClipboardSource> GetOwnSource();
    // Gives up when nothing arrives, nor anybody asks this program for data, for so long.
    Arrival Fetch(xcb_atom_t selection, xcb_atom_t type, uint32_t milliseconds);
    void Receive(xcb_window_t window, Arrival& arrival);
    void NoteRequest(Clock::time_point time);
    void Answer(const xcb_selection_request_event_t& request);
    void AnswerAll(const xcb_selection_request_event_t& request);
    // Calls `tell` when the data are in the request's property, or there are none.
    void Supply(const xcb_selection_request_event_t& request, std::function<void(bool)> tell);
    void Deliver(const xcb_selection_request_event_t& request, const std::string& data);
    bool SendPiece(const Target& target);
    void Notify(const xcb_selection_request_event_t& request, xcb_atom_t property);
    size_t PieceSize() const;

    XcbConnection& fConnection;
    const xcb_atom_t fSelection;
    const xcb_window_t fWindow;
    const int fOwnerChanged;  // the number of that event
    std::mutex fMutex;        // guards the fields below
    std::condition_variable fArrived;
    std::shared_ptr<ClipboardSource> fSource;
    std::map<xcb_window_t, Arrival> fArrivals;
    std::map<Target, Delivery> fDeliveries;
    Clock::time_point fLastRequest;  // or when the answer to it will be there at the latest
};

}  // namespace platform
