#include "vcanvas.h"
#include "vcanvas/reference.h"
#include "vwindow.h"

VDisplayCanvas::VDisplayCanvas(const VDisplayCanvas& other) : VCanvas() {
    VDisplayCanvas::Create(other);
}

VDisplayCanvas::VDisplayCanvas(HDC dc, bool owns, const VWindow* window)
    : VCanvas(dc, owns), fWindow(window) {}

VDisplayCanvas::VDisplayCanvas(const VWindow* window, bool paint, bool wholeWindow) {
    VDisplayCanvas::Create(window, paint, wholeWindow);
}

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

bool VDisplayCanvas::Create(const VWindow* window, bool paint, bool wholeWindow) {
    Clear();
    fReference = window ? VGDICache::Allocate<VCanvasReference>() : nullptr;
    if (!fReference)
        return false;
    fWindow = window;
    const HWND handle = window->GetHandle();
    fReference->window = handle;
    fReference->isPainting = paint;
    fReference->dc = paint         ? ::BeginPaint(handle, &fReference->paint)
                     : wholeWindow ? ::GetWindowDC(handle)
                                   : ::GetDC(handle);
    fReference->StoreDefaults();
    return fReference->dc;
}
