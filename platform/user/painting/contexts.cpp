// Device contexts of windows and of the screen.
#include "user/painting/painting.h"

#include <strings.h>

#include "gdi/desktop.h"
#include "gdi/printing.h"
#include "user/painting/presenting.h"
#include "user/windows/toplevel.h"

namespace platform {
namespace {

// Names its window and never its pixels, which change their place and size.
class WindowTarget : public DrawingTarget {
public:
    WindowTarget(Window& window, DWORD flags, std::optional<Region> area)
        : fWindow(&window), fArea(std::move(area)), fFlags(flags) {}

    void Paint(const RECT& area, const Region* clip,
               const std::function<void(Painter&)>& paint) override {
        const Ref<TopLevel> top = GetPixels(*fWindow);
        if (!top)
            return;
        std::lock_guard pixels(top->mutex);
        Renew();
        Painter painter(top->pixels, fOffset, fVisible, clip);
        const RECT changed = Intersection(area, painter.GetBounds());
        if (IsEmpty(changed))
            return;
        paint(painter);
        top->NoteChange({changed.left + fOffset.x, changed.top + fOffset.y,
                         changed.right + fOffset.x, changed.bottom + fOffset.y});
    }

    Region GetVisibleRegion() override {
        Renew();
        return fVisible;
    }

protected:
    const Ref<Window> fWindow;
    const std::optional<Region> fArea;

private:
    // Finds out anew what shows when something in the tree has changed.
    void Renew() {
        TreeLock lock;
        if (fVersion == GetTreeVersion())
            return;
        fVersion = GetTreeVersion();
        const Ref<Window> root = GetRoot(*fWindow);
        if (!root) {
            fVisible = {};
            return;
        }
        const RECT& corner = fFlags & DCX_WINDOW ? fWindow->frame : fWindow->client;
        fOffset = {corner.left - root->frame.left, corner.top - root->frame.top};
        fVisible = platform::GetVisibleRegion(*fWindow, fFlags);
        fVisible.Move(-corner.left, -corner.top);
        if (fArea)
            fVisible &= *fArea;
    }

    const DWORD fFlags;
    std::optional<uint32_t> fVersion;
    POINT fOffset{};  // from the context's corner to that of the pixels
    Region fVisible;
};

// Holds back what has been drawn until the window is painted.
class PaintTarget : public WindowTarget {
public:
    PaintTarget(Window& window, DWORD flags, Region area)
        : WindowTarget(window, flags, std::move(area)), fTop(GetPixels(window)) {
        if (fTop)
            fTop->BeginPainting();
    }
    // Windows inside may have been painted meanwhile, and drawn over after that.
    ~PaintTarget() override {
        {
            TreeLock lock;
            Region area = *fArea;
            area.Move(fWindow->client.left, fWindow->client.top);
            InvalidateCovered(*fWindow, area);
        }
        if (fTop)
            fTop->EndPainting();
    }

private:
    const Ref<TopLevel> fTop;
};

// Draws on all windows of the program that a place of the screen shows.
class ScreenTarget : public DrawingTarget {
public:
    void Paint(const RECT& area, const Region* clip,
               const std::function<void(Painter&)>& paint) override {
        Region rest(area);
        for (HWND handle : GetChildren(GetDesktop())) {
            Ref<Window> window = FindWindowOf(handle);
            const Ref<TopLevel> top = window ? GetPixels(*window) : nullptr;
            if (!top || !(window->style & WS_VISIBLE) || window->style & WS_MINIMIZE)
                continue;
            std::lock_guard pixels(top->mutex);
            RECT frame;
            {
                TreeLock lock;
                frame = window->frame;
            }
            Region visible = rest;
            visible &= Region(frame);
            if (visible.IsEmpty())
                continue;
            rest -= visible;
            Painter painter(top->pixels, {-frame.left, -frame.top}, visible, clip);
            const RECT changed = Intersection(area, painter.GetBounds());
            if (IsEmpty(changed))
                continue;
            paint(painter);
            top->NoteChange({changed.left - frame.left, changed.top - frame.top,
                             changed.right - frame.left, changed.bottom - frame.top});
        }
    }

    Region GetVisibleRegion() override {
        TreeLock lock;
        return Region(GetDesktop().frame);
    }

    bool ToggleOutline(const RECT& outline) override {
        platform::ToggleOutline(outline);
        return true;
    }
};

HDC MakeContext(std::unique_ptr<DrawingTarget> target) {
    return static_cast<HDC>(MakeHandle(new DeviceContext(GetScreenDevice(), std::move(target))));
}

DWORD ClippingOf(const Window& window) {
    return window.style & WS_CLIPCHILDREN ? DCX_CLIPCHILDREN : 0;
}

}  // namespace

HDC MakePaintContext(Window& window, Region area) {
    return MakeContext(std::make_unique<PaintTarget>(window, ClippingOf(window), std::move(area)));
}

}  // namespace platform

using namespace platform;

HDC GetDCEx(HWND handle, HRGN clip, DWORD flags) {
    Ref<Window> window = handle ? FindWindowOf(handle) : Ref(&GetDesktop());
    if (!window)
        return nullptr;
    if (window->IsDesktop())
        return MakeContext(std::make_unique<ScreenTarget>());
    std::optional<Region> area;
    if (clip && flags & DCX_INTERSECTRGN)
        if (Ref<RegionObject> region = FromHandle<RegionObject>(clip))
            area = region->region;
    return MakeContext(std::make_unique<WindowTarget>(*window, flags, std::move(area)));
}

HDC GetDC(HWND handle) {
    Ref<Window> window = handle ? FindWindowOf(handle) : nullptr;
    return handle && !window ? nullptr : GetDCEx(handle, nullptr, window ? ClippingOf(*window) : 0);
}

HDC GetWindowDC(HWND window) {
    return GetDCEx(window, nullptr, DCX_WINDOW | DCX_CLIPCHILDREN);
}

int ReleaseDC(HWND, HDC dc) {
    return DeleteDC(dc);
}
