// Screens whose pixels are too small for what is drawn for 96 of them per inch. The program sees a
// smaller desktop; its windows have more pixels than they know. The desktop begins where the
// person's primary monitor does.
#include <pixman.h>

#include <algorithm>
#include <cmath>
#include <mutex>

#include "gdi/rectangle.h"
#include "screen/picture.h"

namespace platform {
namespace {

// The same picture with twice as many pixels in each direction: its slanted edges get finer steps.
Picture Doubled(const Picture& picture) {
    const auto at = [&](int x, int y) {
        const bool isInside = x >= 0 && y >= 0 && x < picture.width && y < picture.height;
        return isInside ? picture.pixels[size_t(y) * picture.width + x] : 0;
    };
    Picture result(2 * picture.width, 2 * picture.height);
    for (int y = 0; y < result.height; y++)
        for (int x = 0; x < result.width; x++) {
            // The neighbours at the pixel's own corner, and the opposite ones.
            const int column = x / 2, row = y / 2, across = x % 2 ? 1 : -1, down = y % 2 ? 1 : -1;
            const uint32_t beside = at(column + across, row), below = at(column, row + down);
            const bool isEdge = beside == below && beside != at(column - across, row) &&
                                below != at(column, row - down);
            result.At(x, y) = isEdge ? beside : at(column, row);
        }
    return result;
}

// A picture in a smaller size, with the mean of the colours and opacities of its pixels.
Picture Reduced(const Picture& picture, double factor) {
    Picture result(static_cast<int>(picture.width * factor),
                   static_cast<int>(picture.height * factor));
    for (int y = 0; y < result.height; y++)
        for (int x = 0; x < result.width; x++) {
            uint32_t count = 0, opacity = 0, colors[3] = {};
            for (int row = static_cast<int>(y / factor); row < (y + 1) / factor; row++)
                for (int column = static_cast<int>(x / factor); column < (x + 1) / factor;
                     column++) {
                    const uint32_t pixel = picture.pixels[size_t(row) * picture.width + column];
                    count++;
                    opacity += pixel >> 24;
                    for (int i = 0; i < 3; i++)
                        colors[i] += (pixel >> 8 * i & 0xFF) * (pixel >> 24);
                }
            uint32_t& mean = result.At(x, y) = opacity / count << 24;
            for (int i = 0; opacity && i < 3; i++)
                mean |= colors[i] / opacity << 8 * i;
        }
    return result;
}

class Enlargement {
public:
    Enlargement(double factor, POINT origin)
        : fFactor(factor), fFineness(static_cast<int>(std::ceil(factor - 0.01))), fOrigin(origin) {}

    int GetFineness() const { return fFineness; }

    // The first of the screen's pixels that belong to a place.
    LONG Out(LONG place) const { return static_cast<LONG>(std::ceil(place * fFactor - 0.5)); }
    POINT Out(POINT place) const { return {Out(place.x) + fOrigin.x, Out(place.y) + fOrigin.y}; }
    RECT Out(const RECT& r) const {
        const POINT corner = Out(POINT{r.left, r.top}), end = Out(POINT{r.right, r.bottom});
        return {corner.x, corner.y, end.x, end.y};
    }
    SIZE Out(SIZE size) const { return {Out(size.cx), Out(size.cy)}; }

    LONG In(LONG place) const { return static_cast<LONG>(std::floor((place + 0.5) / fFactor)); }
    POINT In(POINT place) const { return {In(place.x - fOrigin.x), In(place.y - fOrigin.y)}; }
    // Sizes that the desktop chose are covered whole.
    LONG SizeIn(LONG size) const { return static_cast<LONG>(std::ceil(size / fFactor - 0.01)); }
    RECT In(const RECT& r) const {
        const auto [left, top] = In(POINT{r.left, r.top});
        return {left, top, left + SizeIn(r.right - r.left), top + SizeIn(r.bottom - r.top)};
    }

    // How many of the screen's pixels a picture covers, wherever it begins.
    SIZE GetSize(const PixelRows& rows) const {
        const double step = fFactor / rows.scale;
        return {static_cast<LONG>(std::ceil(rows.width * step)),
                static_cast<LONG>(std::ceil(rows.height * step))};
    }

    bool IsExact(int scale) const { return scale == fFactor; }

    // The part of the screen's pixels that some of a picture's belong to.
    RECT PartOf(const RECT& r, int scale) const {
        const double step = fFactor / scale;
        return {static_cast<LONG>(r.left * step) - 1, static_cast<LONG>(r.top * step) - 1,
                static_cast<LONG>(r.right * step) + 2, static_cast<LONG>(r.bottom * step) + 2};
    }

    // Draws a part of the result, which has the screen's pixels: smoothly, unless some of them are
    // transparent.
    void Resize(const PixelRows& rows, Picture& result, const RECT& part, bool isOpaque) const {
        const double step = rows.scale / fFactor;
        auto imageOf = [](const PixelRows& r) {
            return pixman_image_create_bits_no_clear(PIXMAN_a8r8g8b8, r.width, r.height,
                                                     const_cast<uint32_t*>(r.pixels),
                                                     r.stride * static_cast<int>(sizeof(uint32_t)));
        };
        pixman_image_t *from = imageOf(rows), *to = imageOf(result.Rows());
        const pixman_fixed_t fixed = pixman_double_to_fixed(step);
        pixman_transform_t transform;
        pixman_transform_init_scale(&transform, fixed, fixed);
        pixman_image_set_transform(from, &transform);
        pixman_image_set_repeat(from, PIXMAN_REPEAT_PAD);
        // Each pixel gets a mixture of the four nearest ones, which are about those that it covers.
        if (step > 1 && isOpaque)
            pixman_image_set_filter(from, PIXMAN_FILTER_BILINEAR, nullptr, 0);
        pixman_image_composite32(PIXMAN_OP_SRC, from, nullptr, to, part.left, part.top, 0, 0,
                                 part.left, part.top, part.right - part.left,
                                 part.bottom - part.top);
        pixman_image_unref(from);
        pixman_image_unref(to);
    }
    // For pointers, which are drawn with few pixels.
    Picture Resize(const Picture& picture) const {
        return fFactor == 1 ? picture : Reduced(Doubled(Doubled(picture)), fFactor / 4);
    }

private:
    const double fFactor;
    const int fFineness;
    const POINT fOrigin;  // of the program's desktop on the screen
};

class EnlargedWindow : public HostWindow {
public:
    EnlargedWindow(const Enlargement& enlargement, std::unique_ptr<HostWindow> window,
                   const HostWindowOptions& options)
        : fEnlargement(enlargement), fWindow(std::move(window)), fIsShaped(options.shaped),
          fAsked(options.bounds) {}

    HostWindow& GetWindow() { return *fWindow; }

    void SetTitle(const std::string& title) override { fWindow->SetTitle(title); }
    void SetIcon(const PixelRows& icon) override { fWindow->SetIcon(icon); }
    void SetPlacement(const HostPlacement& wanted, const RECT& restored) override {
        {
            std::lock_guard lock(fMutex);
            fAsked = wanted.bounds;
        }
        fWindow->SetPlacement({wanted.state, fEnlargement.Out(wanted.bounds)},
                              fEnlargement.Out(restored));
    }
    // What was asked for is told as it was, whatever rounding made of it.
    HostPlacement GetPlacement() const override {
        const auto [state, bounds] = fWindow->GetPlacement();
        std::lock_guard lock(fMutex);
        return {state,
                AreEqual(fEnlargement.Out(fAsked), bounds) ? fAsked : fEnlargement.In(bounds)};
    }
    void SetLimits(SIZE least, SIZE greatest) override {
        fWindow->SetLimits(fEnlargement.Out(least), fEnlargement.Out(greatest));
    }
    void SetOwner(HostWindow* owner) override { fWindow->SetOwner(Unwrap(owner)); }
    void SetAboveAll(bool isAbove) override { fWindow->SetAboveAll(isAbove); }
    void PlaceBelow(HostWindow* other) override { fWindow->PlaceBelow(Unwrap(other)); }
    void TakeFocus() override { fWindow->TakeFocus(); }
    bool BeginMove(POINT pointer) override { return fWindow->BeginMove(fEnlargement.Out(pointer)); }

    void Present(const PixelRows& rows, RECT changed) override {
        if (fEnlargement.IsExact(rows.scale))
            return fWindow->Present(rows, changed);
        std::lock_guard lock(fMutex);
        if (const SIZE size = fEnlargement.GetSize(rows);
            fPicture.width != size.cx || fPicture.height != size.cy) {
            fPicture = Picture(size.cx, size.cy);
            changed = {0, 0, rows.width, rows.height};
        }
        const RECT part = Clipped(fEnlargement.PartOf(changed, rows.scale), fPicture.Rows());
        fEnlargement.Resize(rows, fPicture, part, !fIsShaped);
        fWindow->Present(fPicture.Rows(), part);
    }
    Picture GetPicture() const override { return fWindow->GetPicture(); }

    static HostWindow* Unwrap(HostWindow* window) {
        return window ? static_cast<EnlargedWindow*>(window)->fWindow.get() : nullptr;
    }

private:
    const Enlargement& fEnlargement;
    const std::unique_ptr<HostWindow> fWindow;
    const bool fIsShaped;
    mutable std::mutex fMutex;
    RECT fAsked;
    Picture fPicture;  // what is shown, when the screen's pixels are others
};

class EnlargedScreen : public Screen, ScreenListener {
public:
    EnlargedScreen(std::unique_ptr<Screen> screen, double factor)
        : fEnlargement(factor, OriginOf(*screen)), fScreen(std::move(screen)) {}

    void SetListener(ScreenListener* listener) override {
        fListener = listener;
        fScreen->SetListener(listener ? this : nullptr);
    }
    int GetFineness() const override { return fEnlargement.GetFineness(); }
    SIZE GetSize() const override { return SizeIn(fScreen->GetSize()); }
    RECT GetWorkArea() const override { return fEnlargement.In(fScreen->GetWorkArea()); }
    std::vector<Monitor> GetMonitors() const override {
        std::vector<Monitor> monitors = fScreen->GetMonitors();
        for (Monitor& monitor : monitors)
            monitor = {fEnlargement.In(monitor.bounds), fEnlargement.In(monitor.workArea)};
        return monitors;
    }
    std::unique_ptr<HostWindow> MakeWindow(const HostWindowOptions& options) override {
        HostWindowOptions larger = options;
        larger.bounds = fEnlargement.Out(options.bounds);
        larger.owner = EnlargedWindow::Unwrap(options.owner);
        return std::make_unique<EnlargedWindow>(fEnlargement, fScreen->MakeWindow(larger), options);
    }
    POINT GetPointer() const override { return fEnlargement.In(fScreen->GetPointer()); }
    void MovePointer(POINT position) override { fScreen->MovePointer(fEnlargement.Out(position)); }
    void SetPointerShape(const PointerShape& shape) override {
        const Picture& picture = shape.picture;
        if (picture.pixels.empty())
            return fScreen->SetPointerShape(shape);
        fScreen->SetPointerShape(
            {fEnlargement.Resize(picture),
             {fEnlargement.Out(shape.hotSpot.x), fEnlargement.Out(shape.hotSpot.y)}});
    }
    void ConfinePointer(const RECT* bounds) override {
        const RECT larger = bounds ? fEnlargement.Out(*bounds) : RECT();
        fScreen->ConfinePointer(bounds ? &larger : nullptr);
    }
    bool CapturePointer(HostWindow& window) override {
        return fScreen->CapturePointer(*EnlargedWindow::Unwrap(&window));
    }
    void ReleasePointer() override { fScreen->ReleasePointer(); }
    std::vector<KeyInput> Compose(const KeyInput& key, POINT place) override {
        return fScreen->Compose(key, fEnlargement.Out(place));
    }
    std::u16string EndComposing() override { return fScreen->EndComposing(); }
    void OfferClipboard(std::shared_ptr<ClipboardSource> source) override {
        fScreen->OfferClipboard(std::move(source));
    }
    std::vector<std::string> GetClipboardTypes() override { return fScreen->GetClipboardTypes(); }
    std::optional<std::string> ReadClipboard(const std::string& type,
                                             uint32_t milliseconds) override {
        return fScreen->ReadClipboard(type, milliseconds);
    }
    void LeaveClipboard() override { fScreen->LeaveClipboard(); }
    std::vector<std::string> GetDraggedTypes() override { return fScreen->GetDraggedTypes(); }
    std::optional<std::string> ReadDragged(const std::string& type,
                                           uint32_t milliseconds) override {
        return fScreen->ReadDragged(type, milliseconds);
    }
    std::optional<DragAction> DragTo(POINT position, DragAction proposed,
                                     const std::shared_ptr<ClipboardSource>& source) override {
        return fScreen->DragTo(fEnlargement.Out(position), proposed, source);
    }
    DragAction EndDrag(bool drops) override { return fScreen->EndDrag(drops); }
    void Ring() override { fScreen->Ring(); }
    bool IsSeen() const override { return fScreen->IsSeen(); }
    Picture GetPicture() override { return fScreen->GetPicture(); }

private:
    static POINT OriginOf(const Screen& screen) {
        const RECT primary = screen.GetMonitors().front().bounds;
        return {primary.left, primary.top};
    }
    SIZE SizeIn(SIZE size) const {
        return {fEnlargement.SizeIn(size.cx), fEnlargement.SizeIn(size.cy)};
    }
    POINT In(POINT place) const { return fEnlargement.In(place); }

    void KeyChanged(const KeyInput& key, uint32_t time) override {
        fListener->KeyChanged(key, time);
    }
    void PointerMoved(HWND window, POINT position, uint32_t time) override {
        fListener->PointerMoved(window, In(position), time);
    }
    void ButtonChanged(HWND window, PointerButton button, bool pressed, POINT position,
                       uint32_t time) override {
        fListener->ButtonChanged(window, button, pressed, In(position), time);
    }
    void WheelTurned(HWND window, int steps, bool sideways, POINT position,
                     uint32_t time) override {
        fListener->WheelTurned(window, steps, sideways, In(position), time);
    }
    void FocusChanged(HWND window) override { fListener->FocusChanged(window); }
    void Arranged(HWND window) override { fListener->Arranged(window); }
    void CloseRequested(HWND window) override { fListener->CloseRequested(window); }
    void Dragged(HWND window, POINT position, DragAction proposed, bool isDropped,
                 std::function<void(DragAction)> answer) override {
        fListener->Dragged(window, In(position), proposed, isDropped, std::move(answer));
    }
    void DragLeft(HWND window) override { fListener->DragLeft(window); }
    void ScreenResized(SIZE size) override { fListener->ScreenResized(SizeIn(size)); }
    void ClipboardTaken() override { fListener->ClipboardTaken(); }
    void ScreenLost() override { fListener->ScreenLost(); }

    const Enlargement fEnlargement;
    const std::unique_ptr<Screen> fScreen;
    ScreenListener* fListener = nullptr;
};

}  // namespace

std::unique_ptr<Screen> Screen::Enlarge(std::unique_ptr<Screen> screen, double factor) {
    return std::make_unique<EnlargedScreen>(std::move(screen), factor);
}

}  // namespace platform
