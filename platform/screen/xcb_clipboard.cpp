#include "screen/xcb_clipboard.h"

#include <xcb/xfixes.h>

#include <algorithm>
#include <chrono>

#include "screen/clipboard.h"

namespace platform {
namespace {

constexpr uint32_t kTypesTimeout = 1000;
constexpr uint32_t kManagerTimeout = 500;
constexpr std::chrono::seconds kLongestAnswer(5);

xcb_window_t MakeHiddenWindow(XcbConnection& connection) {
    xcb_window_t window = xcb_generate_id(connection.Get());
    const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(connection.Get(), XCB_COPY_FROM_PARENT, window, connection.Root(), 0, 0, 1, 1,
                      0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK,
                      &events);
    return window;
}

// Has the display tell whenever the selection gets another owner, and answers with which event; 0
// when it can't.
int WatchOwner(XcbConnection& connection, xcb_window_t window, xcb_atom_t selection) {
    const auto* extension = xcb_get_extension_data(connection.Get(), &xcb_xfixes_id);
    if (!extension || !extension->present)
        return 0;
    xcb_discard_reply(connection.Get(),
                      xcb_xfixes_query_version(connection.Get(), XCB_XFIXES_MAJOR_VERSION,
                                               XCB_XFIXES_MINOR_VERSION)
                          .sequence);
    xcb_xfixes_select_selection_input(connection.Get(), window, selection,
                                      XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER);
    return extension->first_event + XCB_XFIXES_SELECTION_NOTIFY;
}

}  // namespace

XcbClipboard::XcbClipboard(XcbConnection& connection, const char* selection)
    : fConnection(connection), fSelection(connection.Atom(selection)),
      fWindow(MakeHiddenWindow(connection)),
      fOwnerChanged(WatchOwner(connection, fWindow, fSelection)) {}

void XcbClipboard::Offer(std::shared_ptr<ClipboardSource> source) {
    std::lock_guard lock(fMutex);
    if (!source && !fSource)
        return;
    xcb_set_selection_owner(fConnection.Get(), source ? fWindow : XCB_NONE, fSelection,
                            XCB_CURRENT_TIME);
    // Answered when the offer counts, so that whoever offers after this call comes after it.
    fSource = OwnsSelection() ? std::move(source) : nullptr;
}

xcb_window_t XcbClipboard::GetOwner(xcb_atom_t selection) {
    XcbOwned<xcb_get_selection_owner_reply_t> reply(xcb_get_selection_owner_reply(
        fConnection.Get(), xcb_get_selection_owner(fConnection.Get(), selection), nullptr));
    return reply ? reply->owner : xcb_window_t{XCB_NONE};
}

std::shared_ptr<ClipboardSource> XcbClipboard::GetSource() {
    std::lock_guard lock(fMutex);
    return fSource;
}

// The event that another program has taken the clipboard may still be on its way.
std::shared_ptr<ClipboardSource> XcbClipboard::GetOwnSource() {
    std::lock_guard lock(fMutex);
    return fSource && OwnsSelection() ? fSource : nullptr;
}

std::vector<std::string> XcbClipboard::GetTypes() {
    if (auto source = GetOwnSource())
        return source->GetTypes();

    std::vector<std::string> types;
    const std::string data =
        Fetch(fSelection, fConnection.Atom("TARGETS"), kTypesTimeout).data.value_or("");
    for (size_t at = 0; at + sizeof(xcb_atom_t) <= data.size(); at += sizeof(xcb_atom_t)) {
        xcb_atom_t atom;
        data.copy(reinterpret_cast<char*>(&atom), sizeof atom, at);
        std::string type = TypeOf(atom);
        if (!type.empty() && std::ranges::find(types, type) == types.end())
            types.push_back(std::move(type));
    }
    return types;
}

std::optional<std::string> XcbClipboard::Read(const std::string& type, uint32_t milliseconds) {
    if (auto source = GetOwnSource())
        return WaitForSupply(*source, type, milliseconds);
    return Fetch(fSelection, AtomOf(type), milliseconds).data;
}

void XcbClipboard::Leave() {
    const xcb_atom_t manager = fConnection.Atom("CLIPBOARD_MANAGER");
    // Not every manager tells when it has all, but then it asks for nothing any more.
    if (GetOwnSource() && GetOwner(manager))
        Fetch(manager, fConnection.Atom("SAVE_TARGETS"), kManagerTimeout);
}

// Texts have had a name of their own for longer than there are MIME types.
xcb_atom_t XcbClipboard::AtomOf(const std::string& type) {
    return fConnection.Atom(type == kTextType ? "UTF8_STRING" : type);
}

std::string XcbClipboard::TypeOf(xcb_atom_t atom) {
    std::string name = fConnection.AtomName(atom);
    if (name == "UTF8_STRING")
        return kTextType;
    return name.find('/') == name.npos ? "" : name;
}

size_t XcbClipboard::PieceSize() const {
    return std::min<size_t>(xcb_get_maximum_request_length(fConnection.Get()) * 4 - 64, 256 * 1024);
}

// A window of its own for every transfer, so that what comes after a time-out meets nobody.
XcbClipboard::Arrival XcbClipboard::Fetch(xcb_atom_t selection, xcb_atom_t type,
                                          uint32_t milliseconds) {
    const xcb_window_t window = MakeHiddenWindow(fConnection);
    std::unique_lock lock(fMutex);
    Arrival& arrival = fArrivals[window];
    xcb_convert_selection(fConnection.Get(), window, selection, type,
                          fConnection.Atom("VANTREL_DATA"), XCB_CURRENT_TIME);
    xcb_flush(fConnection.Get());
    const std::chrono::milliseconds patience(milliseconds);
    fLastRequest = Clock::now();
    while (!arrival.isDone && Clock::now() < fLastRequest + patience)
        fArrived.wait_until(lock, fLastRequest + patience);
    Arrival result = arrival.isDone ? std::move(arrival) : Arrival();
    fArrivals.erase(window);
    xcb_destroy_window(fConnection.Get(), window);
    xcb_flush(fConnection.Get());
    return result;
}

// Takes what lies in the window's property; in a transfer of pieces an empty one is the last.
void XcbClipboard::Receive(xcb_window_t window, Arrival& arrival) {
    XcbOwned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        fConnection.Get(),
        xcb_get_property(fConnection.Get(), true, window, fConnection.Atom("VANTREL_DATA"),
                         XCB_GET_PROPERTY_TYPE_ANY, 0, UINT32_MAX / 4),
        nullptr));
    if (reply && reply->type == fConnection.Atom("INCR")) {
        arrival.inPieces = true;
        arrival.data.emplace();
        return;
    }

    const int length = reply ? xcb_get_property_value_length(reply.get()) : 0;
    if (reply && reply->type != XCB_ATOM_NONE) {
        if (!arrival.data)
            arrival.data.emplace();
        arrival.data->append(static_cast<const char*>(xcb_get_property_value(reply.get())), length);
    }
    arrival.isDone = !arrival.inPieces || length == 0;
    if (arrival.isDone)
        fArrived.notify_all();
}

bool XcbClipboard::HandleEvent(const xcb_generic_event_t& event, bool& wasTaken) {
    wasTaken = false;
    const int type = event.response_type & 0x7F;
    if (type == fOwnerChanged) {
        std::lock_guard lock(fMutex);
        auto& change = reinterpret_cast<const xcb_xfixes_selection_notify_event_t&>(event);
        if (change.selection != fSelection)
            return false;
        wasTaken = change.owner && change.owner != fWindow && !(fSource && OwnsSelection());
        return true;
    }
    switch (type) {
    case XCB_SELECTION_CLEAR: {
        if (reinterpret_cast<const xcb_selection_clear_event_t&>(event).selection != fSelection)
            return false;
        std::lock_guard lock(fMutex);
        // The event may tell of an older offer, when there has been a new one since.
        if (fSource && !OwnsSelection()) {
            wasTaken = true;
            fSource = nullptr;
        }
        return true;
    }
    case XCB_SELECTION_REQUEST: {
        auto& request = reinterpret_cast<const xcb_selection_request_event_t&>(event);
        if (request.selection != fSelection)
            return false;
        NoteRequest(Clock::now() + kLongestAnswer);
        Answer(request);
        NoteRequest(Clock::now());
        return true;
    }
    case XCB_SELECTION_NOTIFY: {
        auto& notify = reinterpret_cast<const xcb_selection_notify_event_t&>(event);
        std::lock_guard lock(fMutex);
        auto found = fArrivals.find(notify.requestor);
        if (found == fArrivals.end())
            return notify.selection == fSelection;
        if (notify.property != XCB_ATOM_NONE) {
            Receive(notify.requestor, found->second);
        } else {
            found->second.isDone = true;
            fArrived.notify_all();
        }
        return true;
    }
    case XCB_PROPERTY_NOTIFY: {
        auto& notify = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        std::lock_guard lock(fMutex);
        auto arrival = fArrivals.find(notify.window);
        if (arrival != fArrivals.end()) {
            if (notify.state == XCB_PROPERTY_NEW_VALUE && arrival->second.inPieces)
                Receive(notify.window, arrival->second);
            return true;
        }
        const Target target(notify.window, notify.atom);
        if (!fDeliveries.contains(target))
            return false;
        if (notify.state == XCB_PROPERTY_DELETE && !SendPiece(target))
            fDeliveries.erase(target);
        return true;
    }
    }
    return false;
}

void XcbClipboard::NoteRequest(Clock::time_point time) {
    std::lock_guard lock(fMutex);
    fLastRequest = time;
    fArrived.notify_all();
}

void XcbClipboard::Answer(const xcb_selection_request_event_t& request) {
    if (request.target == fConnection.Atom("MULTIPLE"))
        return AnswerAll(request);
    Supply(request, [this, request](bool isThere) {
        Notify(request, isThere ? request.property : xcb_atom_t{XCB_ATOM_NONE});
    });
}

// The request's property holds types of data, each with the property that it goes to. Those that
// aren't there lose theirs.
void XcbClipboard::AnswerAll(const xcb_selection_request_event_t& request) {
    constexpr uint32_t kMost = 2048;
    XcbOwned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        fConnection.Get(),
        xcb_get_property(fConnection.Get(), false, request.requestor, request.property,
                         XCB_GET_PROPERTY_TYPE_ANY, 0, kMost),
        nullptr));
    if (!reply || reply->format != 32)
        return Notify(request, XCB_ATOM_NONE);
    auto* first = static_cast<const xcb_atom_t*>(xcb_get_property_value(reply.get()));
    auto answer = [this, request, type = reply->type](std::vector<xcb_atom_t>* pairs) {
        xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, request.requestor,
                            request.property, type, 32, pairs->size(), pairs->data());
        Notify(request, request.property);
        delete pairs;
    };
    // The last one that is supplied lets go of the list, which answers the request.
    const std::shared_ptr<std::vector<xcb_atom_t>> pairs(
        new std::vector<xcb_atom_t>(first, first + reply->value_len), answer);
    for (size_t i = 0; i + 1 < pairs->size(); i += 2) {
        xcb_selection_request_event_t each = request;
        each.target = (*pairs)[i];
        each.property = (*pairs)[i + 1];
        Supply(each, [pairs, i](bool isThere) {
            if (!isThere)
                (*pairs)[i + 1] = XCB_ATOM_NONE;
        });
    }
}

void XcbClipboard::Supply(const xcb_selection_request_event_t& request,
                          std::function<void(bool)> tell) {
    auto source = GetSource();
    if (!source)
        return tell(false);

    if (request.target == fConnection.Atom("TARGETS")) {
        std::vector<xcb_atom_t> atoms = {request.target, fConnection.Atom("MULTIPLE")};
        // Of texts the name comes last that most programs ask for: a manager in use drops the
        // first.
        for (const std::string& type : source->GetTypes()) {
            if (type == kTextType)
                atoms.push_back(fConnection.Atom(type));
            atoms.push_back(AtomOf(type));
        }
        xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, request.requestor,
                            request.property, XCB_ATOM_ATOM, 32, atoms.size(), atoms.data());
        return tell(true);
    }

    const std::string type = TypeOf(request.target);
    if (type.empty())
        return tell(false);
    source->Supply(type, [this, request, tell](const std::optional<std::string>& data) {
        if (data)
            Deliver(request, *data);
        tell(data.has_value());
    });
}

void XcbClipboard::Deliver(const xcb_selection_request_event_t& request, const std::string& data) {
    xcb_connection_t* connection = fConnection.Get();
    if (data.size() <= PieceSize()) {
        xcb_change_property(connection, XCB_PROP_MODE_REPLACE, request.requestor, request.property,
                            request.target, 8, data.size(), data.data());
        return;
    }

    // The other program deletes the property when it has taken a piece, and that asks for more.
    std::lock_guard lock(fMutex);
    fDeliveries[{request.requestor, request.property}] = {request.target, data};
    const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(connection, request.requestor, XCB_CW_EVENT_MASK, &events);
    const uint32_t size = data.size();
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, request.requestor, request.property,
                        fConnection.Atom("INCR"), 32, 1, &size);
}

// False after the last piece, which is empty.
bool XcbClipboard::SendPiece(const Target& target) {
    Delivery& delivery = fDeliveries[target];
    const size_t size = std::min(PieceSize(), delivery.data.size() - delivery.sent);
    xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, target.first, target.second,
                        delivery.type, 8, size, delivery.data.data() + delivery.sent);
    xcb_flush(fConnection.Get());
    delivery.sent += size;
    fLastRequest = Clock::now();
    return size > 0;
}

void XcbClipboard::Notify(const xcb_selection_request_event_t& request, xcb_atom_t property) {
    xcb_selection_notify_event_t event = {};
    event.response_type = XCB_SELECTION_NOTIFY;
    event.time = request.time;
    event.requestor = request.requestor;
    event.selection = request.selection;
    event.target = request.target;
    event.property = property;
    xcb_send_event(fConnection.Get(), false, request.requestor, 0,
                   reinterpret_cast<const char*>(&event));
    xcb_flush(fConnection.Get());
}

}  // namespace platform
