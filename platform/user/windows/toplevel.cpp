#include "toplevel.h"

#include <algorithm>
#include <cstring>

#include "kernel/text.h"
#include "user/desktop/listening.h"
#include "user/input/caret.h"
#include "user/painting/presenting.h"

namespace platform {
namespace {

constexpr std::chrono::milliseconds kLongestPainting(50);

HostWindowState StateOf(const Window& window) {
    return !(window.style & WS_VISIBLE) ? HostWindowState::Hidden
           : window.style & WS_MINIMIZE ? HostWindowState::Minimised
           : window.style & WS_MAXIMIZE ? HostWindowState::Maximised
                                        : HostWindowState::Normal;
}

// Desktops hold the program to the limits as well, and would refuse it sizes beyond them.
void Admit(SIZE size, SIZE& least, SIZE& greatest) {
    least = {std::min(least.cx, size.cx), std::min(least.cy, size.cy)};
    if (greatest.cx)
        greatest.cx = std::max(greatest.cx, size.cx);
    if (greatest.cy)
        greatest.cy = std::max(greatest.cy, size.cy);
}

void Invert(Surface& pixels, const RECT& area) {
    for (int y = area.top; y < area.bottom; y++)
        for (int x = area.left; x < area.right; x++)
            pixels.GetRow(y)[x] ^= kColorMask;
}

}  // namespace

Ref<TopLevel> GetPixels(Window& window) {
    TreeLock lock;
    const Ref<Window> root = GetRoot(window);
    return root ? root->top : nullptr;
}

void TopLevel::Resize(int width, int height) {
    std::lock_guard lock(mutex);
    const int scale = Screen::Get().GetFineness();
    Surface resized(std::max(width, 1) * scale, std::max(height, 1) * scale, false, scale);
    // The person may see it before a busy program has painted it.
    const uint32_t face = PixelFromColor(GetSysColor(COLOR_BTNFACE));
    for (int y = 0; y < resized.GetHeight(); y++)
        std::ranges::fill(resized.GetPixels(y), face);
    const int rows = std::min(resized.GetHeight(), pixels.GetHeight());
    const int columns = std::min(resized.GetWidth(), pixels.GetWidth());
    for (int y = 0; y < rows; y++)
        std::copy_n(pixels.GetRow(y), columns, resized.GetRow(y));
    pixels = std::move(resized);
    NoteChange({0, 0, std::max(width, 1), std::max(height, 1)});
}

void TopLevel::MovePixels(const Region& target, POINT distance) {
    std::lock_guard lock(mutex);
    if (!distance.x && !distance.y)
        return;
    const int scale = pixels.GetScale();
    distance = Finer(distance, scale);
    // Each part is read before another one is written over it.
    std::span<const RECT> parts = target.GetRectangles();
    std::vector<RECT> order(parts.begin(), parts.end());
    std::ranges::sort(order, [&](const RECT& a, const RECT& b) {
        if (a.top != b.top)
            return distance.y > 0 ? a.top > b.top : a.top < b.top;
        return distance.x > 0 ? a.left > b.left : a.left < b.left;
    });
    for (RECT part : order) {
        part = Intersection(Finer(part, scale), pixels.GetBounds());
        for (int i = 0, height = part.bottom - part.top; i < height; i++) {
            const int y = distance.y > 0 ? part.bottom - 1 - i : part.top + i;
            const int from = y - distance.y;
            if (from < 0 || from >= pixels.GetHeight() || part.left < distance.x ||
                part.right - distance.x > pixels.GetWidth())
                continue;
            std::memmove(pixels.GetRow(y) + part.left, pixels.GetRow(from) + part.left - distance.x,
                         (part.right - part.left) * sizeof(uint32_t));
        }
    }
    NoteChange(target.GetBounds());
}

void TopLevel::NoteChange(const RECT& area) {
    std::lock_guard lock(mutex);
    if (IsEmpty(area))
        return;
    const bool isFirst = IsEmpty(fChanged);
    fChanged = Union(fChanged, area);
    if (isFirst) {
        fFirstChange = Clock::now();
        PresentSoon(*this);
    }
}

void TopLevel::BeginPainting() {
    std::lock_guard lock(mutex);
    ++fPaintings;
}

void TopLevel::EndPainting() {
    std::lock_guard lock(mutex);
    --fPaintings;
}

std::optional<Clock::time_point> TopLevel::Present(Clock::time_point now) {
    constexpr std::chrono::milliseconds kPause(4);
    std::lock_guard lock(mutex);
    HostWindow* host = fHost.get();
    if (!host || IsEmpty(fChanged)) {
        fChanged = {};
        return {};
    }
    if (now < fFirstChange + kLongestPainting) {
        bool isWaiting = fPaintings;
        if (!isWaiting) {
            TreeLock tree;
            Ref<Window> window = FindWindowOf(fWindow);
            isWaiting = window && window->waiting;
        }
        if (isWaiting)
            return now + kPause;
    }
    const RECT changed =
        Intersection(Finer(std::exchange(fChanged, {}), pixels.GetScale()), pixels.GetBounds());
    if (IsEmpty(changed))
        return {};
    const RECT caret = FindCaretOn(*this);  // its thread may move it meanwhile
    Invert(pixels, caret);
    host->Present({pixels.GetRow(0), pixels.GetWidth(), pixels.GetHeight(),
                   static_cast<int>(pixels.GetRow(1) - pixels.GetRow(0)), pixels.GetScale()},
                  changed);
    Invert(pixels, caret);
    return {};
}

bool IsPassing(const Window& window) {
    return window.style & WS_POPUP && (window.style & WS_CAPTION) != WS_CAPTION &&
           window.extendedStyle & WS_EX_TOOLWINDOW;
}

void TopLevel::Follow() {
    Ref<Window> window = FindWindowOf(fWindow);
    if (!window || (!fHost && !(window->style & WS_VISIBLE)))
        return;
    const DWORD style = window->style;
    Traits traits{.icon = window->icon, .least = fLeast, .greatest = fGreatest};
    RECT bounds, restored;
    bool isAwaited;  // by its owner, which takes no input until it is gone
    {
        TreeLock lock;
        const Ref<Window> owner = fInterrupted ? FindWindowOf(fInterrupted) : window->owner;
        isAwaited = owner && owner->style & WS_DISABLED;
        restored = window->restored;
        bounds = style & WS_MINIMIZE ? restored : window->frame;
        traits.title = Utf8FromAnsi(window->text);
        if (owner && owner->top)
            traits.owner = owner->top->fHost.get();
    }
    traits.isAboveAll = window->extendedStyle & WS_EX_TOPMOST;
    const SIZE size{restored.right - restored.left, restored.bottom - restored.top};
    if (!(style & (WS_THICKFRAME | WS_MAXIMIZEBOX)))
        traits.least = traits.greatest = size;
    Admit(size, traits.least, traits.greatest);

    const HostWindowState state = StateOf(*window);
    if (!fHost) {
        ListenToScreen();
        std::unique_ptr<HostWindow> host = Screen::Get().MakeWindow(
            {.window = fWindow,
             .bounds = restored,
             .owner = fTold.owner = traits.owner,
             .popup = IsPassing(*window),
             .passed = static_cast<bool>(window->extendedStyle & WS_EX_TRANSPARENT),
             .dialog = isAwaited,
             .tool = traits.owner && window->extendedStyle & WS_EX_TOOLWINDOW});
        std::lock_guard lock(mutex);
        fHost = std::move(host);
    }
    TellTraits(traits);
    const HostPlacement before = std::exchange(fPlacement, {state, bounds});
    if (state == before.state && AreEqual(bounds, before.bounds))
        return;
    fHost->SetPlacement(fPlacement, restored);
    if (state != before.state) {
        std::lock_guard lock(mutex);
        NoteChange({0, 0, pixels.GetWidth(), pixels.GetHeight()});
    }
}

void TopLevel::TellTraits(const Traits& traits) {
    const Traits before = std::exchange(fTold, traits);
    if (traits.title != before.title)
        fHost->SetTitle(traits.title);
    if (traits.icon != before.icon)
        if (Ref<Icon> icon = traits.icon ? FromHandle<Icon>(traits.icon) : nullptr)
            fHost->SetIcon(PictureOf(icon->GetDescription()).Rows());
    if (traits.owner != before.owner)
        fHost->SetOwner(traits.owner);
    if (traits.isAboveAll != before.isAboveAll)
        fHost->SetAboveAll(traits.isAboveAll);
    auto differ = [](SIZE a, SIZE b) { return a.cx != b.cx || a.cy != b.cy; };
    if (differ(traits.least, before.least) || differ(traits.greatest, before.greatest))
        fHost->SetLimits(traits.least, traits.greatest);
}

void TopLevel::SetLimits(SIZE least, SIZE greatest) {
    fLeast = least;
    fGreatest = greatest;
}

bool TopLevel::BeginMove(POINT pointer) {
    return fHost && fHost->BeginMove(pointer);
}

std::optional<HostPlacement> TopLevel::TakePlacement() {
    const HostPlacement now = fHost ? fHost->GetPlacement() : HostPlacement();
    if (now.state == HostWindowState::Hidden ||
        (now.state == fPlacement.state && AreEqual(now.bounds, fPlacement.bounds)))
        return {};
    return fPlacement = now;
}

void TopLevel::PlaceBelow(TopLevel* other) {
    if (fHost)
        fHost->PlaceBelow(other ? other->fHost.get() : nullptr);
}

void TopLevel::TakeFocus() {
    if (fHost)
        fHost->TakeFocus();
}

void TopLevel::CapturePointer() {
    if (fHost)
        Screen::Get().CapturePointer(*fHost);
}

void TopLevel::ReleasePointer() {
    Screen::Get().ReleasePointer();
}

}  // namespace platform
