#include <cstdio>
#include <cstdlib>

#include "screen/screen.h"
#include "testing.h"

namespace platform {

constexpr SIZE kOffscreenSize = {1024, 768};

// Null when the display that is named can't be opened. On a desktop in memory the program would
// wait for somebody who can't see it.
static Screen* Choose() {
    const char* display = std::getenv("DISPLAY");
    const bool isNamed = display && *display;
    const int percent = static_cast<int>(testing_platform::GetSystem().percent);
    const SIZE size{kOffscreenSize.cx * percent / 100, kOffscreenSize.cy * percent / 100};
    std::unique_ptr<Screen> screen = isNamed ? Screen::OpenDisplay() : Screen::MakeOffscreen(size);
    if (!screen)
        return nullptr;
    const double factor = isNamed ? screen->GetWantedFactor() : percent / 100.0;
    const RECT primary = screen->GetMonitors().front().bounds;
    if (factor > 1 || primary.left || primary.top)
        screen = Screen::Enlarge(std::move(screen), factor);
    return screen.release();
}

// Never destroyed: static objects of the program use it to the very end.
Screen* Screen::Find() {
    static Screen* const screen = Choose();
    return screen;
}

Screen& Screen::Get() {
    if (Screen* screen = Find())
        return *screen;
    std::fprintf(stderr, "The display %s can't be opened.\n", std::getenv("DISPLAY"));
    std::_Exit(EXIT_FAILURE);
}

}  // namespace platform

bool testing_platform::SaveDesktop(const std::string& path) {
    return platform::SavePicture(platform::Screen::Get().GetPicture().Rows(), path);
}
