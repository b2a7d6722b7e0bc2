// An X display without a monitor, for tests that look at what a person would see.
#pragma once

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

class VirtualDisplay {
public:
    // Starts the display and names it in the environment, for this process and its children.
    explicit VirtualDisplay(const char* size = "1024x768x24") {
        int ends[2];
        if (pipe(ends))
            return;
        const std::string report = std::to_string(ends[1]);
        const char* arguments[] = {"Xvfb", "-displayfd", report.c_str(), "-screen",  "0",
                                   size,   "-nolisten",  "tcp",          "-noreset", nullptr};
        if (posix_spawnp(&fProcess, "Xvfb", nullptr, nullptr, const_cast<char**>(arguments),
                         environ))
            fProcess = 0;
        close(ends[1]);
        // It writes its number and a line end as soon as programs can connect.
        std::string number;
        for (char c; read(ends[0], &c, 1) == 1 && c != '\n';)
            number += c;
        close(ends[0]);
        if (number.empty())
            return;
        fName = ":" + number;
        setenv("DISPLAY", fName.c_str(), true);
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

private:
    pid_t fProcess = 0;
    std::string fName;
};
