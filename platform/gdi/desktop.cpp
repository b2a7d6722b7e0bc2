#include "gdi/desktop.h"

#include <mutex>
#include <strings.h>

#include "gdi/printing.h"
#include "screen/screen.h"
#include "winuser.h"

namespace platform {

const Device& GetScreenDevice() {
    static const auto& device = *[] {
        constexpr SIZE kPixelsPerInch{96, 96};
        const SIZE size = Screen::Get().GetSize();
        return new Device{DT_RASDISPLAY, size, kPixelsPerInch, size, {}};
    }();
    return device;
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
