#include "user/painting/presenting.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace platform {
namespace {

constexpr uint32_t kOpaque = 0xFF000000;

struct Overlays {
    std::mutex mutex;
    Picture image;
    int imageScale = 1;  // of its pixels
    POINT imageCorner{};
    std::vector<RECT> outlines;
    std::vector<std::unique_ptr<HostWindow>> windows;  // of what the person sees
};

Overlays& GetOverlays() {
    static Overlays& overlays = *new Overlays;
    return overlays;
}

// Black and white pixels in turn, so that it is seen on everything.
Picture MakeLine(const RECT& place) {
    Picture line(place.right - place.left, place.bottom - place.top);
    for (int y = 0; y < line.height; y++)
        for (int x = 0; x < line.width; x++)
            line.At(x, y) = kOpaque | ((place.left + x + place.top + y) % 2 ? kWhite : kBlack);
    return line;
}

// Shows a picture in the window at an index. Windows are used again, as moving one flickers less
// than taking it away and making another one.
void ShowIn(Overlays& overlays, size_t index, const RECT& place, const Picture& picture,
            int scale = 1) {
    if (index == overlays.windows.size()) {
        overlays.windows.push_back(Screen::Get().MakeWindow(
            {.bounds = place, .popup = true, .passed = true, .shaped = true}));
        overlays.windows.back()->SetAboveAll(true);
    }
    HostWindow& window = *overlays.windows[index];
    PixelRows rows = picture.Rows();
    rows.scale = scale;
    window.Present(rows, {0, 0, picture.width, picture.height});
    window.SetPlacement({HostWindowState::Normal, place}, place);
}

}  // namespace

void ToggleOutline(const RECT& outline) {
    Overlays& overlays = GetOverlays();
    {
        std::lock_guard lock(overlays.mutex);
        auto isSame = [&](const RECT& each) { return AreEqual(each, outline); };
        if (!std::erase_if(overlays.outlines, isSame))
            overlays.outlines.push_back(outline);
    }
    PresentOverlaysSoon();
}

void FloatImage(const Icon* image, POINT corner) {
    const int scale = Screen::Get().GetFineness();
    const Icon* finer = image && scale > 1 ? image->GetFiner(scale) : nullptr;
    Overlays& overlays = GetOverlays();
    {
        std::lock_guard lock(overlays.mutex);
        overlays.image = image ? PictureOf((finer ? finer : image)->GetDescription()) : Picture();
        overlays.imageScale = finer ? scale : 1;
        overlays.imageCorner = corner;
    }
    PresentOverlaysSoon();
}

void PresentOverlays() {
    Overlays& overlays = GetOverlays();
    std::lock_guard lock(overlays.mutex);
    size_t count = 0;
    if (const Picture& image = overlays.image; image.width) {
        const POINT corner = overlays.imageCorner;
        const int scale = overlays.imageScale;
        ShowIn(
            overlays, count++,
            {corner.x, corner.y, corner.x + image.width / scale, corner.y + image.height / scale},
            image, scale);
    }
    for (const RECT& r : overlays.outlines)
        for (const RECT& side : GetSides(r))
            if (!IsEmpty(side))
                ShowIn(overlays, count++, side, MakeLine(side));
    overlays.windows.resize(std::min(count, overlays.windows.size()));
}

}  // namespace platform
