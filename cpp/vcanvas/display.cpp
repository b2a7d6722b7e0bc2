#include "vcanvas.h"

VDisplayCanvas::VDisplayCanvas(const VDisplayCanvas& other) : VCanvas() {
    VDisplayCanvas::Create(other);
}

VDisplayCanvas::VDisplayCanvas(HDC dc, bool owns, const VWindow* window)
    : VCanvas(dc, owns), fWindow(window) {}

VDisplayCanvas::VDisplayCanvas(const char* driver, const char* device, const void* data)
    : VCanvas(driver, device, data) {}

void VDisplayCanvas::Clear() {
    VCanvas::Clear();
    fWindow = nullptr;
}

bool VDisplayCanvas::Create(const VDisplayCanvas& other) {
    if (&other == this)
        return false;
    fWindow = other.fWindow;
    return VCanvas::Create(other, false);
}

bool VDisplayCanvas::Create(HDC dc, bool owns, const VWindow* window) {
    const bool hasContext = VCanvas::Create(dc, owns);
    fWindow = window;
    return hasContext;
}
