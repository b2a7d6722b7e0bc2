#include "gdi/desktop.h"

#include <map>
#include <mutex>
#include <strings.h>

#include "gdi/printing.h"
#include "screen/screen.h"
#include "winuser.h"

namespace platform {

const Device& GetScreenDevice() {
    constexpr SIZE kPixelsPerInch{96, 96};
    const SIZE size = Screen::Get().GetSize();
    // The person may change the size. Contexts keep the device that they were made for.
    static std::mutex& mutex = *new std::mutex;
    static auto& devices = *new std::map<std::pair<int, int>, Device>;
    std::lock_guard lock(mutex);
    return devices
        .try_emplace(
            {size.cx, size.cy},
            Device{DT_RASDISPLAY, size, kPixelsPerInch, size, {}, Screen::Get().GetFineness()})
        .first->second;
}

}  // namespace platform

using namespace platform;

static bool IsScreen(const char* driver) {
    return driver && strcasecmp(driver, "DISPLAY") == 0;
}

HDC CreateDC(const char* driver, const char* device, const char* output, const DEVMODE* mode) {
    return IsScreen(driver) ? GetDC(nullptr) : OpenPrinter(driver, device, output, mode);
}

HDC CreateIC(const char* driver, const char* device, const char* output, const DEVMODE* mode) {
    return IsScreen(driver) ? static_cast<HDC>(MakeHandle(new DeviceContext(GetScreenDevice())))
                            : OpenPrinter(driver, device, output, mode);
}
