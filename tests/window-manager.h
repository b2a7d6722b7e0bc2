// A window manager on the display that the environment names, as nearly everybody has one.
#pragma once

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <cstdlib>
#include <string_view>

class WindowManager {
public:
    explicit WindowManager(const char* name = "openbox") {
        const char* arguments[] = {name, nullptr};
        if (posix_spawnp(&fProcess, name, nullptr, nullptr, const_cast<char**>(arguments), environ))
            fProcess = 0;
        xcb_connection_t* display = xcb_connect(nullptr, nullptr);
        const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(display)).data;
        const xcb_window_t sample = xcb_generate_id(display);
        xcb_create_window(display, XCB_COPY_FROM_PARENT, sample, screen.root, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
        for (int tries = 0; fProcess && !fIsThere && tries < 500; tries++) {
            fIsThere = Manages(display, screen.root, sample);
            usleep(fIsThere ? 0 : 10000);
        }
        xcb_disconnect(display);
    }
    WindowManager(const WindowManager&) = delete;
    WindowManager& operator=(const WindowManager&) = delete;
    ~WindowManager() {
        if (!fProcess)
            return;
        kill(fProcess, SIGTERM);
        waitpid(fProcess, nullptr, 0);
    }

    bool IsThere() const { return fIsThere; }

    bool HasCrashed() {
        if (!fProcess || !waitpid(fProcess, nullptr, WNOHANG))
            return false;
        fProcess = 0;
        return true;
    }

private:
    // It lists the windows that it manages as soon as it has begun to. What it was asked for before
    // may wait until it is asked again.
    static bool Manages(xcb_connection_t* display, xcb_window_t root, xcb_window_t sample) {
        constexpr std::string_view kName = "_NET_CLIENT_LIST";
        auto* atom = xcb_intern_atom_reply(
            display, xcb_intern_atom(display, false, kName.size(), kName.data()), nullptr);
        if (!atom)
            return false;
        auto* property = xcb_get_property_reply(
            display, xcb_get_property(display, false, root, atom->atom, XCB_ATOM_WINDOW, 0, 1),
            nullptr);
        xcb_map_window(display, sample);
        const bool manages = property && property->value_len;
        std::free(atom);
        std::free(property);
        return manages;
    }

    pid_t fProcess = 0;
    bool fIsThere = false;
};
