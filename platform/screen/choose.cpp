#include <cstdlib>

#include "screen/screen.h"
#include "testing.h"

namespace platform {

constexpr SIZE kOffscreenSize = {1024, 768};

static Screen* Choose() {
    const char* display = std::getenv("DISPLAY");
    std::unique_ptr<Screen> screen;
    if (display && *display)
        screen = Screen::OpenDisplay();
    if (!screen)
        screen = Screen::MakeOffscreen(kOffscreenSize);
    if (const double factor = screen->GetWantedFactor(); factor > 1)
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
