// An X display without a monitor, for tests that look at what a person would see.
#pragma once

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <cstdlib>
#include <string>
#include <string_view>

// The number by which a display knows a name.
inline xcb_atom_t GetAtom(xcb_connection_t* display, std::string_view name) {
    auto* reply = xcb_intern_atom_reply(
        display, xcb_intern_atom(display, false, name.size(), name.data()), nullptr);
    const xcb_atom_t atom = reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
    std::free(reply);
    return atom;
}

class VirtualDisplay {
public:
    // Starts the display and names it in the environment, for this process and its children.
    explicit VirtualDisplay(const char* size = "1024x768x24") {
        // Servers that look for a free number themselves take it from one another when several
        // start at once, and their tests then share a display.
        constexpr int kFirst = 100, kNumbers = 50000;
        for (int tries = 0; tries < 10 && !IsThere(); tries++)
            Start(":" + std::to_string(kFirst + (getpid() + tries) % kNumbers), size);
    }
    VirtualDisplay(const VirtualDisplay&) = delete;
    VirtualDisplay& operator=(const VirtualDisplay&) = delete;
    ~VirtualDisplay() { Stop(); }

    void Stop() {
        unsetenv("DISPLAY");
        if (!fProcess)
            return;
        // Asked to end while it starts, the server may not listen.
        for (int tries = 0; waitpid(fProcess, nullptr, WNOHANG) == 0; tries++) {
            kill(fProcess, tries < 100 ? SIGTERM : SIGKILL);
            usleep(20000);
        }
        fProcess = 0;
    }

    bool IsThere() const { return !fName.empty(); }

    // Tells programs how many pixels there are in an inch.
    void SetResolution(int dpi) const {
        const std::string resources = "Xft.dpi:\t" + std::to_string(dpi) + "\n";
        xcb_connection_t* display = xcb_connect(fName.c_str(), nullptr);
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(display)).data->root;
        xcb_change_property(display, XCB_PROP_MODE_REPLACE, root, XCB_ATOM_RESOURCE_MANAGER,
                            XCB_ATOM_STRING, 8, resources.size(), resources.data());
        std::free(xcb_get_input_focus_reply(display, xcb_get_input_focus(display), nullptr));
        xcb_disconnect(display);
    }

private:
    void Start(const std::string& name, const char* size) {
        int ends[2];
        if (pipe(ends))
            return;
        const std::string report = std::to_string(ends[1]);
        const char* arguments[] = {"Xvfb",    name.c_str(), "-displayfd", report.c_str(),
                                   "-screen", "0",          size,         "-nolisten",
                                   "tcp",     "-noreset",   nullptr};
        if (posix_spawnp(&fProcess, "Xvfb", nullptr, nullptr, const_cast<char**>(arguments),
                         environ))
            fProcess = 0;
        close(ends[1]);
        // It writes its number and a line end as soon as programs can connect.
        char c = 0;
        while (c != '\n' && read(ends[0], &c, 1) == 1)
            continue;
        close(ends[0]);
        if (c != '\n')
            return Stop();
        fName = name;
        setenv("DISPLAY", fName.c_str(), true);
    }

    pid_t fProcess = 0;
    std::string fName;
};
