// A connection to an X display, and what the protocol's users here share.
#pragma once

#include <xcb/xcb.h>

#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <unistd.h>
#include <vector>

namespace platform {

struct XcbFree {
    void operator()(void* memory) const { std::free(memory); }
};

// What the protocol library hands out for its caller to free.
template <class T>
using XcbOwned = std::unique_ptr<T, XcbFree>;

class XcbConnection {
public:
    // Null when there is no display, or none whose pixels are 0xRRGGBB.
    static std::unique_ptr<XcbConnection> Open();
    ~XcbConnection();

    xcb_connection_t* Get() const;
    const xcb_screen_t& Screen() const { return *fScreen; }
    xcb_window_t Root() const { return fScreen->root; }
    xcb_gcontext_t Context() const { return fContext; }

    xcb_atom_t Atom(const std::string& name);
    std::string AtomName(xcb_atom_t atom);

    // Asks the window manager, or whoever listens at the root window, for something.
    void AskRoot(xcb_window_t window, const char* message, std::vector<uint32_t> data);
    bool HasWindowManager();
    // Whether an atom is among those of a window's property.
    bool HasAtom(xcb_window_t window, const char* property, const char* name);

    // Whether a request made with a _checked function succeeded.
    bool Succeeded(xcb_void_cookie_t cookie) {
        return !XcbOwned<xcb_generic_error_t>(xcb_request_check(Get(), cookie));
    }

private:
    XcbConnection(xcb_connection_t* connection, xcb_screen_t* screen);

    xcb_connection_t* fConnection;
    const pid_t fOwner = getpid();
    xcb_screen_t* fScreen;
    xcb_gcontext_t fContext;
    std::mutex fMutex;  // guards the atoms
    std::map<std::string, xcb_atom_t> fAtoms;
};

}  // namespace platform
