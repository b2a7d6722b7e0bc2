
#include <algorithm>
#include <atomic>
#include <mutex>

#include "screen/clipboard.h"
#include "screen/picture.h"
#include "winbase.h"

namespace platform {
namespace {

constexpr uint32_t kDesktopColor = 0xCDD3DB;

class OffscreenDesktop;

class OffscreenWindow : public HostWindow {
public:
    OffscreenWindow(OffscreenDesktop& desktop, const HostWindowOptions& options)
        : fDesktop(desktop), fOptions(options), fPlacement{.bounds = options.bounds},
          fOwner(static_cast<OffscreenWindow*>(options.owner)) {}
    ~OffscreenWindow() override;

    void SetTitle(const std::string&) override {}
    void SetIcon(const PixelRows&) override {}
    void SetPlacement(const HostPlacement& wanted, const RECT& restored) override;
    HostPlacement GetPlacement() const override;
    void SetLimits(SIZE, SIZE) override {}
    void SetOwner(HostWindow* owner) override;
    void SetAboveAll(bool isAbove) override;
    void PlaceBelow(HostWindow* other) override;
    void TakeFocus() override;
    bool BeginMove(POINT) override { return false; }
    void Present(const PixelRows& rows, RECT changed) override;
    Picture GetPicture() const override;

private:
    friend OffscreenDesktop;
    OffscreenDesktop& fDesktop;
    const HostWindowOptions fOptions;

    // Guarded by the desktop's mutex.
    HostPlacement fPlacement;
    OffscreenWindow* fOwner;
    bool fIsAboveAll = false;
    Picture fPicture;
};

class OffscreenDesktop : public Screen {
public:
    explicit OffscreenDesktop(SIZE size) : fSize(size) {}

    void SetListener(ScreenListener* listener) override { fListener = listener; }
    SIZE GetSize() const override { return fSize; }
    RECT GetWorkArea() const override { return {0, 0, fSize.cx, fSize.cy}; }
    bool IsSeen() const override { return false; }

    // There are no other programs.
    std::vector<std::string> GetDraggedTypes() override { return {}; }
    std::optional<std::string> ReadDragged(const std::string&, uint32_t) override { return {}; }
    std::optional<DragAction> DragTo(POINT, DragAction,
                                     const std::shared_ptr<ClipboardSource>&) override {
        return {};
    }
    DragAction EndDrag(bool) override { return DragAction::None; }

    std::unique_ptr<HostWindow> MakeWindow(const HostWindowOptions& options) override {
        auto window = std::make_unique<OffscreenWindow>(*this, options);
        std::lock_guard lock(fMutex);
        Restack(window.get(), nullptr);
        return window;
    }

    POINT GetPointer() const override {
        std::lock_guard lock(fMutex);
        return fPointer;
    }

    void MovePointer(POINT position) override {
        HWND window;
        {
            std::lock_guard lock(fMutex);
            fPointer.x = std::clamp(position.x, fConfined.left, fConfined.right - 1);
            fPointer.y = std::clamp(position.y, fConfined.top, fConfined.bottom - 1);
            position = fPointer;
            window = FindWindowAt(position);
            if (!window && fCapturing)
                window = fCapturing->fOptions.window;
        }
        Tell([&](ScreenListener& listener) {
            listener.PointerMoved(window, position, ::GetTickCount());
        });
    }

    void SetPointerShape(const PointerShape&) override {}

    void ConfinePointer(const RECT* bounds) override {
        RECT all = {0, 0, fSize.cx, fSize.cy};
        POINT position;
        {
            std::lock_guard lock(fMutex);
            fConfined = bounds ? *bounds : all;
            position = fPointer;
        }
        if (bounds)
            MovePointer(position);
    }

    bool CapturePointer(HostWindow& window) override {
        std::lock_guard lock(fMutex);
        fCapturing = static_cast<OffscreenWindow*>(&window);
        return true;
    }

    void ReleasePointer() override {
        std::lock_guard lock(fMutex);
        fCapturing = nullptr;
    }

    void OfferClipboard(std::shared_ptr<ClipboardSource> source) override {
        std::lock_guard lock(fMutex);
        fClipboard = std::move(source);
    }

    std::vector<std::string> GetClipboardTypes() override {
        auto source = GetClipboard();
        return source ? source->GetTypes() : std::vector<std::string>();
    }

    std::optional<std::string> ReadClipboard(const std::string& type,
                                             uint32_t milliseconds) override {
        auto source = GetClipboard();
        return source ? WaitForSupply(*source, type, milliseconds) : std::nullopt;
    }

    Picture GetPicture() override {
        Picture picture(fSize.cx, fSize.cy, kDesktopColor);
        std::lock_guard lock(fMutex);
        for (OffscreenWindow* window : fStack)
            if (IsShown(*window))
                Draw(*window, picture);
        return picture;
    }

    // --- For the windows, which lock the mutex themselves where they touch their own data ---

    void Remove(OffscreenWindow* window) {
        {
            std::lock_guard lock(fMutex);
            std::erase(fStack, window);
            if (fCapturing == window)
                fCapturing = nullptr;
            for (OffscreenWindow* each : fStack)
                if (each->fOwner == window)
                    each->fOwner = nullptr;
        }
        PassFocusOn(window);
    }

    // Moves the window, and those that it owns above it, below another one or to the top. What is
    // above all others stays there.
    void Restack(OffscreenWindow* window, OffscreenWindow* above) {
        std::vector<OffscreenWindow*> moved;
        for (OffscreenWindow* each : fStack)
            if (each != window && IsOwnedBy(each, window))
                moved.push_back(each);
        moved.insert(moved.begin(), window);
        auto isMoved = [&](auto* each) { return std::ranges::find(moved, each) != moved.end(); };
        if (above && isMoved(above))
            return;
        std::erase_if(fStack, isMoved);
        fStack.insert(above ? std::ranges::find(fStack, above) : fStack.end(), moved.begin(),
                      moved.end());
        std::stable_partition(fStack.begin(), fStack.end(),
                              [](auto* each) { return !IsAboveAll(*each); });
    }

    void SetFocus(OffscreenWindow* window) {
        {
            std::lock_guard lock(fMutex);
            if (fFocus == window || !IsShown(*window))
                return;
            fFocus = window;
        }
        Tell([&](ScreenListener& listener) { listener.FocusChanged(window->fOptions.window); });
    }

    // When the window that has the focus is gone or hidden, its owner gets it, or else the topmost.
    // Without any the program still counts as chosen: there is no other one to take the focus.
    void PassFocusOn(OffscreenWindow* window) {
        HWND next;
        {
            std::lock_guard lock(fMutex);
            if (fFocus != window)
                return;
            auto canHaveIt = [&](auto* each) {
                return each != window && !each->fOptions.popup && IsShown(*each) &&
                       each->fPlacement.state != HostWindowState::Minimised;
            };
            auto topmost = std::find_if(fStack.rbegin(), fStack.rend(), canHaveIt);
            fFocus = topmost == fStack.rend() ? nullptr : *topmost;
            if (window->fOwner && canHaveIt(window->fOwner))
                fFocus = window->fOwner;
            if (!fFocus)
                return;
            next = fFocus->fOptions.window;
        }
        Tell([&](ScreenListener& listener) { listener.FocusChanged(next); });
    }

    template <class Call>
    void Tell(Call call) {
        if (ScreenListener* listener = fListener)
            call(*listener);
    }

    mutable std::mutex fMutex;

private:
    static bool IsOwnedBy(const OffscreenWindow* window, const OffscreenWindow* owner) {
        while (window && window != owner)
            window = window->fOwner;
        return window;
    }

    static bool IsShown(const OffscreenWindow& window) {
        for (auto* each = &window; each; each = each->fOwner)
            if (each->fPlacement.state == HostWindowState::Minimised)
                return false;
        return window.fPlacement.state != HostWindowState::Hidden;
    }

    static bool IsAboveAll(const OffscreenWindow& window) {
        for (auto* each = &window; each; each = each->fOwner)
            if (each->fIsAboveAll)
                return true;
        return false;
    }

    HWND FindWindowAt(POINT position) const {
        for (auto window = fStack.rbegin(); window != fStack.rend(); ++window) {
            const RECT bounds = (*window)->fPlacement.bounds;
            if (IsShown(**window) && !(*window)->fOptions.passed && position.x >= bounds.left &&
                position.x < bounds.right && position.y >= bounds.top && position.y < bounds.bottom)
                return (*window)->fOptions.window;
        }
        return nullptr;
    }

    void Draw(const OffscreenWindow& window, Picture& picture) const {
        RECT bounds = window.fPlacement.bounds;
        int width = std::min<int>(window.fPicture.width, bounds.right - bounds.left);
        int height = std::min<int>(window.fPicture.height, bounds.bottom - bounds.top);
        int left = std::max<int>(0, -bounds.left);
        int right = std::min<int>(width, fSize.cx - bounds.left);
        for (int y = std::max<int>(0, -bounds.top); y < height && bounds.top + y < fSize.cy; y++) {
            if (left >= right)
                break;
            const uint32_t* row = &window.fPicture.pixels[size_t(y) * window.fPicture.width];
            for (int x = left; x < right; x++)
                if (!window.fOptions.shaped || row[x] >> 24)
                    picture.At(bounds.left + x, bounds.top + y) = row[x];
        }
    }

    std::shared_ptr<ClipboardSource> GetClipboard() {
        std::lock_guard lock(fMutex);
        return fClipboard;
    }

    const SIZE fSize;
    std::atomic<ScreenListener*> fListener = nullptr;

    // Guarded by the mutex.
    std::vector<OffscreenWindow*> fStack;  // from the lowest
    OffscreenWindow* fFocus = nullptr;
    OffscreenWindow* fCapturing = nullptr;
    POINT fPointer = {fSize.cx / 2, fSize.cy / 2};
    RECT fConfined = {0, 0, fSize.cx, fSize.cy};
    std::shared_ptr<ClipboardSource> fClipboard;
};

OffscreenWindow::~OffscreenWindow() {
    fDesktop.Remove(this);
}

void OffscreenWindow::SetPlacement(const HostPlacement& wanted, const RECT&) {
    {
        std::lock_guard lock(fDesktop.fMutex);
        fPlacement = wanted;
    }
    if (wanted.state == HostWindowState::Hidden || wanted.state == HostWindowState::Minimised)
        fDesktop.PassFocusOn(this);
}

HostPlacement OffscreenWindow::GetPlacement() const {
    std::lock_guard lock(fDesktop.fMutex);
    return fPlacement;
}

void OffscreenWindow::SetOwner(HostWindow* owner) {
    std::lock_guard lock(fDesktop.fMutex);
    fOwner = static_cast<OffscreenWindow*>(owner);
}

void OffscreenWindow::SetAboveAll(bool isAbove) {
    std::lock_guard lock(fDesktop.fMutex);
    fIsAboveAll = isAbove;
    fDesktop.Restack(this, nullptr);
}

void OffscreenWindow::PlaceBelow(HostWindow* other) {
    std::lock_guard lock(fDesktop.fMutex);
    fDesktop.Restack(this, static_cast<OffscreenWindow*>(other));
}

void OffscreenWindow::TakeFocus() {
    fDesktop.SetFocus(this);
}

void OffscreenWindow::Present(const PixelRows& rows, RECT changed) {
    std::lock_guard lock(fDesktop.fMutex);
    if (fPicture.width != rows.width || fPicture.height != rows.height) {
        fPicture = Picture(rows.width, rows.height);
        changed = {0, 0, rows.width, rows.height};
    }
    changed = Clipped(changed, rows);
    for (int y = changed.top; y < changed.bottom; y++) {
        const uint32_t* row = rows.pixels + size_t(y) * rows.stride;
        std::copy(row + changed.left, row + changed.right, &fPicture.At(changed.left, y));
    }
}

Picture OffscreenWindow::GetPicture() const {
    std::lock_guard lock(fDesktop.fMutex);
    return fPicture;
}

}  // namespace

std::unique_ptr<Screen> Screen::MakeOffscreen(SIZE size) {
    return std::make_unique<OffscreenDesktop>(size);
}

}  // namespace platform
