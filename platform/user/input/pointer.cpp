#include <algorithm>
#include <mutex>

#include "gdi/icon.h"
#include "screen/screen.h"
#include "user/desktop/monitors.h"
#include "winuser.h"

namespace platform {
namespace {

struct Pointer {
    std::mutex mutex;
    HCURSOR cursor = ::LoadCursor(nullptr, IDC_ARROW);
    int showCount = 0;
    std::optional<RECT> clip;

    // With the mutex locked, so that the last change is what shows.
    void Show() const {
        const Ref<Icon> icon = cursor && showCount >= 0 ? FromHandle<Icon>(cursor) : Ref<Icon>();
        Screen::Get().SetPointerShape(icon ? MakeShape(icon->GetDescription()) : PointerShape());
    }

    // Desktops don't let pointers invert what is under them: such pixels are black.
    static PointerShape MakeShape(const Icon::Description& icon) {
        constexpr uint32_t kOpaque = 0xFF000000;
        const int width = icon.mask.GetWidth(), height = icon.mask.GetHeight();
        PointerShape shape{
            {width, height},
            {std::clamp(icon.hotSpot.x, 0, width - 1), std::clamp(icon.hotSpot.y, 0, height - 1)}};
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const uint32_t color = icon.picture.GetRow(y)[x] & kColorMask;
                const bool isSolid = (icon.mask.GetRow(y)[x] & kColorMask) == kBlack;
                if (isSolid || color)
                    shape.picture.At(x, y) = kOpaque | (isSolid ? color : kBlack);
            }
        return shape;
    }
};

Pointer& GetPointer() {
    static Pointer& pointer = *new Pointer;
    return pointer;
}

}  // namespace
}  // namespace platform

using namespace platform;

HCURSOR SetCursor(HCURSOR cursor) {
    if (cursor && !FromHandle<Icon>(cursor))
        return nullptr;
    Pointer& pointer = GetPointer();
    std::lock_guard lock(pointer.mutex);
    const HCURSOR previous = std::exchange(pointer.cursor, cursor);
    if (previous != cursor)
        pointer.Show();
    return previous;
}

HCURSOR GetCursor() {
    Pointer& pointer = GetPointer();
    std::lock_guard lock(pointer.mutex);
    return pointer.cursor;
}

int ShowCursor(BOOL show) {
    Pointer& pointer = GetPointer();
    std::lock_guard lock(pointer.mutex);
    pointer.showCount += show ? 1 : -1;
    pointer.Show();
    return pointer.showCount;
}

BOOL GetCursorPos(POINT* position) {
    *position = Screen::Get().GetPointer();
    return TRUE;
}

BOOL SetCursorPos(int x, int y) {
    Screen::Get().MovePointer({x, y});
    return TRUE;
}

BOOL ClipCursor(const RECT* area) {
    const RECT all = GetDesktopBounds();
    const RECT bounds = area ? Intersection(*area, all) : all;
    if (IsEmpty(bounds))
        return Fail(ERROR_INVALID_PARAMETER);
    {
        Pointer& pointer = GetPointer();
        std::lock_guard lock(pointer.mutex);
        pointer.clip = area ? std::optional(bounds) : std::nullopt;
    }
    Screen::Get().ConfinePointer(area ? &bounds : nullptr);
    return TRUE;
}

BOOL GetClipCursor(RECT* area) {
    Pointer& pointer = GetPointer();
    std::lock_guard lock(pointer.mutex);
    *area = pointer.clip.value_or(GetDesktopBounds());
    return TRUE;
}
