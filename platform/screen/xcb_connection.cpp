#include "screen/xcb_connection.h"

#include <algorithm>
#include <csignal>
#include <unistd.h>

namespace platform {
namespace {

// Writing to a display that is lost would end the program before anybody hears of that. A program
// that handles the signal itself goes on to do so.
void IgnoreBrokenPipes() {
    struct sigaction action {};
    if (sigaction(SIGPIPE, nullptr, &action) == 0 && action.sa_handler == SIG_DFL)
        std::signal(SIGPIPE, SIG_IGN);
}

bool HasPlainPixels(const xcb_connection_t* connection, const xcb_screen_t& screen) {
    const xcb_setup_t* setup = xcb_get_setup(const_cast<xcb_connection_t*>(connection));
    if (setup->image_byte_order != XCB_IMAGE_ORDER_LSB_FIRST || screen.root_depth != 24)
        return false;
    auto formats = xcb_setup_pixmap_formats(setup);
    if (std::none_of(formats, formats + xcb_setup_pixmap_formats_length(setup), [](auto& format) {
            return format.depth == 24 && format.bits_per_pixel == 32;
        }))
        return false;

    for (auto depth = xcb_screen_allowed_depths_iterator(&screen); depth.rem;
         xcb_depth_next(&depth))
        for (auto visual = xcb_depth_visuals_iterator(depth.data); visual.rem;
             xcb_visualtype_next(&visual))
            if (visual.data->visual_id == screen.root_visual)
                return visual.data->red_mask == 0xFF0000 && visual.data->blue_mask == 0xFF;
    return false;
}

}  // namespace

std::unique_ptr<XcbConnection> XcbConnection::Open() {
    IgnoreBrokenPipes();
    int number;
    xcb_connection_t* connection = xcb_connect(nullptr, &number);
    if (!xcb_connection_has_error(connection)) {
        auto screen = xcb_setup_roots_iterator(xcb_get_setup(connection));
        while (number-- && screen.rem > 1)
            xcb_screen_next(&screen);
        if (HasPlainPixels(connection, *screen.data))
            return std::unique_ptr<XcbConnection>(new XcbConnection(connection, screen.data));
    }
    xcb_disconnect(connection);
    return nullptr;
}

XcbConnection::XcbConnection(xcb_connection_t* connection, xcb_screen_t* screen)
    : fConnection(connection), fScreen(screen), fContext(xcb_generate_id(connection)) {
    const uint32_t noExposures = 0;
    xcb_create_gc(connection, fContext, screen->root, XCB_GC_GRAPHICS_EXPOSURES, &noExposures);
}

XcbConnection::~XcbConnection() {
    xcb_disconnect(Get());
}

// A forked child shares the connection, but what it sent would come between its parent's requests.
// It has one that is broken instead.
xcb_connection_t* XcbConnection::Get() const {
    static xcb_connection_t* const broken = xcb_connect("none", nullptr);
    return getpid() == fOwner ? fConnection : broken;
}

xcb_atom_t XcbConnection::Atom(const std::string& name) {
    std::lock_guard lock(fMutex);
    if (auto found = fAtoms.find(name); found != fAtoms.end())
        return found->second;
    XcbOwned<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(
        Get(), xcb_intern_atom(Get(), false, name.size(), name.data()), nullptr));
    if (!reply)
        return XCB_ATOM_NONE;
    return fAtoms[name] = reply->atom;
}

std::string XcbConnection::AtomName(xcb_atom_t atom) {
    XcbOwned<xcb_get_atom_name_reply_t> reply(
        xcb_get_atom_name_reply(Get(), xcb_get_atom_name(Get(), atom), nullptr));
    if (!reply)
        return {};
    return {xcb_get_atom_name_name(reply.get()),
            size_t(xcb_get_atom_name_name_length(reply.get()))};
}

void XcbConnection::AskRoot(xcb_window_t window, const char* message, std::vector<uint32_t> data) {
    xcb_client_message_event_t event = {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = Atom(message);
    std::copy(data.begin(), data.end(), event.data.data32);
    xcb_send_event(Get(), false, Root(),
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&event));
}

bool XcbConnection::HasWindowManager() {
    XcbOwned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        Get(),
        xcb_get_property(Get(), false, Root(), Atom("_NET_SUPPORTING_WM_CHECK"), XCB_ATOM_WINDOW, 0,
                         1),
        nullptr));
    return reply && reply->type == XCB_ATOM_WINDOW;
}

bool XcbConnection::HasAtom(xcb_window_t window, const char* property, const char* name) {
    constexpr uint32_t kMost = 1024;
    XcbOwned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        Get(), xcb_get_property(Get(), false, window, Atom(property), XCB_ATOM_ATOM, 0, kMost),
        nullptr));
    if (!reply)
        return false;
    auto* atoms = static_cast<const xcb_atom_t*>(xcb_get_property_value(reply.get()));
    auto* end = atoms + xcb_get_property_value_length(reply.get()) / sizeof(xcb_atom_t);
    return std::find(atoms, end, Atom(name)) != end;
}

}  // namespace platform
