#include "screen/xcb_dropping.h"

#include <unistd.h>

#include <algorithm>
#include <climits>
#include <span>

#include "screen/xcb_screen.h"

namespace platform {
namespace {

constexpr uint32_t kVersion = 5;
constexpr const char* kFileList = "text/uri-list";
constexpr const char* kProperty = "VANTREL_DROP";

int FromHex(char c) {
    return c >= '0' && c <= '9'                     ? c - '0'
           : (c | 0x20) >= 'a' && (c | 0x20) <= 'f' ? (c | 0x20) - 'a' + 10
                                                    : -1;
}

// The file's name in the file system; empty when it is none, or one of another machine.
std::string PathFromAddress(std::string_view address) {
    constexpr std::string_view kStart = "file://";
    if (!address.starts_with(kStart))
        return {};
    address.remove_prefix(kStart.size());
    char host[HOST_NAME_MAX + 1] = "";
    gethostname(host, sizeof host);
    const std::string_view machine = address.substr(0, address.find('/'));
    if (!machine.empty() && machine != "localhost" && machine != host)
        return {};
    address.remove_prefix(machine.size());

    std::string path;
    for (size_t i = 0; i < address.size(); i++) {
        const bool isCoded = address[i] == '%' && i + 2 < address.size() &&
                             FromHex(address[i + 1]) >= 0 && FromHex(address[i + 2]) >= 0;
        path += isCoded ? static_cast<char>(FromHex(address[i + 1]) << 4 | FromHex(address[i + 2]))
                        : address[i];
        i += isCoded ? 2 : 0;
    }
    return path.find('\0') == path.npos ? path : std::string();
}

std::vector<std::string> PathsFromList(std::string_view list) {
    std::vector<std::string> paths;
    while (!list.empty()) {
        const size_t end = std::min(list.find_first_of("\r\n"), list.size());
        if (std::string path = PathFromAddress(list.substr(0, end)); !path.empty())
            paths.push_back(std::move(path));
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return paths;
}

}  // namespace

void XcbDropping::Announce(XcbConnection& connection, xcb_window_t window) {
    xcb_change_property(connection.Get(), XCB_PROP_MODE_REPLACE, window,
                        connection.Atom("XdndAware"), XCB_ATOM_ATOM, 32, 1, &kVersion);
}

bool XcbDropping::HandleEvent(const xcb_generic_event_t& event) {
    XcbConnection& connection = fScreen.GetConnection();
    const int type = event.response_type & 0x7F;
    if (type == XCB_SELECTION_NOTIFY) {
        auto& notify = reinterpret_cast<const xcb_selection_notify_event_t&>(event);
        if (notify.selection != connection.Atom("XdndSelection"))
            return false;
        Receive(notify);
        return true;
    }
    if (type != XCB_CLIENT_MESSAGE)
        return false;
    auto& message = reinterpret_cast<const xcb_client_message_event_t&>(event);
    const struct {
        const char* name;
        void (XcbDropping::*handle)(const xcb_client_message_event_t&);
    } kMessages[] = {{"XdndEnter", &XcbDropping::Enter},
                     {"XdndPosition", &XcbDropping::Move},
                     {"XdndDrop", &XcbDropping::Drop}};
    for (const auto& known : kMessages)
        if (message.type == connection.Atom(known.name)) {
            (this->*known.handle)(message);
            return true;
        }
    if (message.type != connection.Atom("XdndLeave"))
        return false;
    fSource = XCB_NONE;
    return true;
}

void XcbDropping::Enter(const xcb_client_message_event_t& message) {
    XcbConnection& connection = fScreen.GetConnection();
    const uint32_t* data = message.data.data32;
    fSource = data[0];
    fTarget = message.window;
    fIsAccepted = false;
    const xcb_atom_t wanted = connection.Atom(kFileList);
    fHasFiles = std::find(data + 2, data + 5, wanted) != data + 5;
    const bool hasMoreTypes = data[1] & 1;
    if (fHasFiles || !hasMoreTypes)
        return;
    XcbOwned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        connection.Get(),
        xcb_get_property(connection.Get(), false, fSource, connection.Atom("XdndTypeList"),
                         XCB_ATOM_ATOM, 0, 1024),
        nullptr));
    if (!reply)
        return;
    const std::span types(static_cast<const xcb_atom_t*>(xcb_get_property_value(reply.get())),
                          xcb_get_property_value_length(reply.get()) / sizeof(xcb_atom_t));
    fHasFiles = std::ranges::find(types, wanted) != types.end();
}

void XcbDropping::Move(const xcb_client_message_event_t& message) {
    if (message.data.data32[0] != fSource)
        return;
    const uint32_t place = message.data.data32[2];
    fPlace = {static_cast<int16_t>(place >> 16), static_cast<int16_t>(place)};
    fIsAccepted = false;
    if (fHasFiles)
        fScreen.Tell([&](ScreenListener& listener) {
            fIsAccepted = listener.AcceptsFiles(fScreen.GetWindow(fTarget), fPlace);
        });
    Answer("XdndStatus", fIsAccepted, 4);
}

void XcbDropping::Drop(const xcb_client_message_event_t& message) {
    if (message.data.data32[0] != fSource)
        return;
    if (!fIsAccepted)
        return Finish(false);
    XcbConnection& connection = fScreen.GetConnection();
    xcb_convert_selection(connection.Get(), fTarget, connection.Atom("XdndSelection"),
                          connection.Atom(kFileList), connection.Atom(kProperty),
                          message.data.data32[2]);
    xcb_flush(connection.Get());
}

void XcbDropping::Receive(const xcb_selection_notify_event_t& event) {
    if (!fSource || event.requestor != fTarget)
        return;
    XcbConnection& connection = fScreen.GetConnection();
    XcbOwned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        connection.Get(),
        xcb_get_property(connection.Get(), true, fTarget, connection.Atom(kProperty),
                         XCB_GET_PROPERTY_TYPE_ANY, 0, UINT32_MAX / 4),
        nullptr));
    std::vector<std::string> files;
    // Lists too long for one property come in another way, which isn't offered here.
    if (event.property && reply && reply->type != connection.Atom("INCR"))
        files = PathsFromList({static_cast<const char*>(xcb_get_property_value(reply.get())),
                               size_t(xcb_get_property_value_length(reply.get()))});
    if (!files.empty())
        fScreen.Tell([&](ScreenListener& listener) {
            listener.FilesDropped(fScreen.GetWindow(fTarget), fPlace, files);
        });
    Finish(!files.empty());
}

void XcbDropping::Finish(bool isDone) {
    Answer("XdndFinished", isDone, 2);
    fSource = XCB_NONE;
}

void XcbDropping::Answer(const char* name, bool isAccepted, int actionField) {
    XcbConnection& connection = fScreen.GetConnection();
    xcb_client_message_event_t message = {};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = fSource;
    message.type = connection.Atom(name);
    message.data.data32[0] = fTarget;
    message.data.data32[1] = isAccepted;
    if (isAccepted)
        message.data.data32[actionField] = connection.Atom("XdndActionCopy");
    xcb_send_event(connection.Get(), false, fSource, 0, reinterpret_cast<const char*>(&message));
    xcb_flush(connection.Get());
}

}  // namespace platform
