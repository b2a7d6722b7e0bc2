#include <cstdio>
#include <cstdlib>

#include "screen/screen.h"
#include "testing.h"

namespace platform {

constexpr SIZE kOffscreenSize = {1024, 768};

static Screen* Choose() {
    const char* display = std::getenv("DISPLAY");
    std::unique_ptr<Screen> screen;
    if (display && *display) {
        screen = Screen::OpenDisplay();
        // On a desktop in memory the program would wait for somebody who can't see it.
        if (!screen) {
            std::fprintf(stderr, "The display %s can't be opened.\n", display);
            std::_Exit(EXIT_FAILURE);
        }
    }
    double factor = screen ? screen->GetWantedFactor() : 1;
    if (!screen) {
        const int percent = static_cast<int>(testing_platform::GetSystem().percent);
        factor = percent / 100.0;
        screen = Screen::MakeOffscreen(
            {kOffscreenSize.cx * percent / 100, kOffscreenSize.cy * percent / 100});
    }
    const RECT primary = screen->GetMonitors().front().bounds;
    if (factor > 1 || primary.left || primary.top)
        screen = Screen::Enlarge(std::move(screen), factor);
    return screen.release();
}

// Never destroyed: static objects of the program use it to the very end.
Screen& Screen::Get() {
    static Screen& screen = *Choose();
    return screen;
}

}  // namespace platform

bool testing_platform::SaveDesktop(const std::string& path) {
    return platform::SavePicture(platform::Screen::Get().GetPicture().Rows(), path);
}
