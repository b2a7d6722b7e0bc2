#include "screen/xcb_dropping.h"

#include <algorithm>
#include <span>

#include "screen/xcb_screen.h"

namespace platform {
namespace {

constexpr std::pair<DragAction, const char*> kActions[] = {{DragAction::Copy, "XdndActionCopy"},
                                                           {DragAction::Move, "XdndActionMove"},
                                                           {DragAction::Link, "XdndActionLink"}};

}  // namespace

xcb_atom_t AtomOf(XcbConnection& connection, DragAction action) {
    for (const auto& [each, name] : kActions)
        if (each == action)
            return connection.Atom(name);
    return XCB_NONE;
}

DragAction ActionOf(XcbConnection& connection, xcb_atom_t atom) {
    for (const auto& [action, name] : kActions)
        if (connection.Atom(name) == atom)
            return action;
    return DragAction::Copy;  // what everybody can do
}

void SendDragMessage(XcbConnection& connection, xcb_window_t window, const char* name,
                     const uint32_t (&data)[5]) {
    xcb_client_message_event_t message = {};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = window;
    message.type = connection.Atom(name);
    std::ranges::copy(data, message.data.data32);
    xcb_send_event(connection.Get(), false, window, 0, reinterpret_cast<const char*>(&message));
    xcb_flush(connection.Get());
}

void XcbDropping::Announce(XcbConnection& connection, xcb_window_t window) {
    xcb_change_property(connection.Get(), XCB_PROP_MODE_REPLACE, window,
                        connection.Atom("XdndAware"), XCB_ATOM_ATOM, 32, 1, &kVersion);
}

bool XcbDropping::HandleEvent(const xcb_generic_event_t& event) {
    if ((event.response_type & 0x7F) != XCB_CLIENT_MESSAGE)
        return false;
    auto& message = reinterpret_cast<const xcb_client_message_event_t&>(event);
    const struct {
        const char* name;
        void (XcbDropping::*handle)(const xcb_client_message_event_t&);
    } kMessages[] = {{"XdndEnter", &XcbDropping::Enter},
                     {"XdndPosition", &XcbDropping::Move},
                     {"XdndLeave", &XcbDropping::Leave},
                     {"XdndDrop", &XcbDropping::Drop}};
    for (const auto& known : kMessages)
        if (message.type == fScreen.GetConnection().Atom(known.name)) {
            (this->*known.handle)(message);
            return true;
        }
    return false;
}

std::vector<std::string> XcbDropping::GetTypes() {
    std::lock_guard lock(fMutex);
    return fTypes;
}

void XcbDropping::Enter(const xcb_client_message_event_t& message) {
    constexpr uint32_t kMostTypes = 1024;
    XcbConnection& connection = fScreen.GetConnection();
    const uint32_t* data = message.data.data32;
    if (fSource)  // it has ended without a word
        TellLeaving();
    fSource = data[0];
    fTarget = message.window;
    std::vector<xcb_atom_t> atoms(data + 2, data + 5);
    const bool hasMoreTypes = data[1] & 1;
    if (hasMoreTypes) {
        XcbOwned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
            connection.Get(),
            xcb_get_property(connection.Get(), false, fSource, connection.Atom("XdndTypeList"),
                             XCB_ATOM_ATOM, 0, kMostTypes),
            nullptr));
        if (reply) {
            auto* first = static_cast<const xcb_atom_t*>(xcb_get_property_value(reply.get()));
            atoms.assign(first, first + xcb_get_property_value_length(reply.get()) / sizeof *first);
        }
    }
    std::lock_guard lock(fMutex);
    fTypes.clear();
    for (const xcb_atom_t atom : atoms)
        if (atom)
            fTypes.push_back(fScreen.GetDragged().TypeOf(atom));
}

void XcbDropping::Move(const xcb_client_message_event_t& message) {
    const uint32_t* data = message.data.data32;
    if (data[0] != fSource)
        return;
    fPlace = {static_cast<int16_t>(data[2] >> 16), static_cast<int16_t>(data[2])};
    fProposed = ActionOf(fScreen.GetConnection(), data[4]);
    Tell(false);
}

void XcbDropping::Leave(const xcb_client_message_event_t& message) {
    if (message.data.data32[0] != fSource)
        return;
    TellLeaving();
}

void XcbDropping::TellLeaving() {
    fSource = XCB_NONE;
    fScreen.Tell([&](ScreenListener& listener) { listener.DragLeft(fScreen.GetWindow(fTarget)); });
}

void XcbDropping::Drop(const xcb_client_message_event_t& message) {
    if (message.data.data32[0] != fSource)
        return;
    Tell(true);
    fSource = XCB_NONE;
}

void XcbDropping::Tell(bool isDropped) {
    auto answer = [&connection = fScreen.GetConnection(), source = fSource, target = fTarget,
                   isDropped](DragAction action) {
        const uint32_t isDone = action != DragAction::None;
        const xcb_atom_t name = AtomOf(connection, action);
        if (isDropped)
            SendDragMessage(connection, source, "XdndFinished", {target, isDone, name});
        else
            SendDragMessage(connection, source, "XdndStatus", {target, isDone, 0, 0, name});
    };
    fScreen.Tell([&](ScreenListener& listener) {
        listener.Dragged(fScreen.GetWindow(fTarget), fPlace, fProposed, isDropped, answer);
    });
}

}  // namespace platform
