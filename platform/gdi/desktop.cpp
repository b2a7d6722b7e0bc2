#include "gdi/desktop.h"

#include <mutex>
#include <strings.h>

#include "gdi/printing.h"
#include "screen/screen.h"
#include "winuser.h"

namespace platform {
namespace {

// What screen contexts draw on.
struct Desktop {
    std::recursive_mutex mutex;
    Surface surface{GetScreenDevice().pixels.cx, GetScreenDevice().pixels.cy};
    const Region area{surface.GetBounds()};
};

Desktop& GetDesktop() {
    static Desktop& desktop = *new Desktop;
    return desktop;
}

class ScreenTarget : public Target {
public:
    void Paint(const RECT&, const Region* clip,
               const std::function<void(Painter&)>& paint) override {
        Desktop& desktop = GetDesktop();
        std::lock_guard lock(desktop.mutex);
        Painter painter(desktop.surface, {}, desktop.area, clip);
        paint(painter);
    }
    Region GetVisibleRegion() override { return GetDesktop().area; }
};

// Stands for the desktop in calls that take a window.
class DesktopWindow : public Object {
public:
    DesktopWindow() : Object(Kind::Window) {}
};

}  // namespace

const Device& GetScreenDevice() {
    static const auto& device = *[] {
        constexpr SIZE kPixelsPerInch{96, 96};
        const SIZE size = Screen::Get().GetSize();
        return new Device{DT_RASDISPLAY, size, kPixelsPerInch, size, {}};
    }();
    return device;
}

std::unique_ptr<Target> MakeScreenTarget() {
    return std::make_unique<ScreenTarget>();
}

}  // namespace platform

using namespace platform;

HWND GetDesktopWindow() {
    static const HWND window = static_cast<HWND>(MakeHandle(new DesktopWindow));
    return window;
}

static bool IsDesktop(HWND window) {
    return !window || window == GetDesktopWindow();
}

int MapWindowPoints(HWND from, HWND to, POINT*, UINT) {
    return IsDesktop(from) && IsDesktop(to) ? 0 : Fail<int>(ERROR_INVALID_WINDOW_HANDLE);
}

HDC GetDC(HWND window) {
    if (!IsDesktop(window))
        return Fail<HDC>(ERROR_INVALID_WINDOW_HANDLE);
    Ref<DeviceContext> context = new DeviceContext(GetScreenDevice(), MakeScreenTarget());
    return static_cast<HDC>(MakeHandle(context));
}

HDC GetWindowDC(HWND window) {
    return GetDC(window);
}

HDC GetDCEx(HWND window, HRGN, DWORD) {
    return GetDC(window);
}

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

int ReleaseDC(HWND, HDC dc) {
    return DeleteDC(dc);
}
