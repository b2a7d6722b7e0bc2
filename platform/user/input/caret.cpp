#include "caret.h"

#include <mutex>

#include "user/windows/toplevel.h"

namespace platform {
namespace {

constexpr std::chrono::milliseconds kBlinkTime(500);

// There is one, since one window of the program has the focus. It is drawn only on what the person
// sees, never on the window's own pixels.
struct Caret {
    std::mutex mutex;
    Ref<Window> window;
    Ref<TopLevel> top;
    RECT area{};  // counts from the corner of the window's contents
    bool isHidden = true;
    bool isOn = false;
    Clock::time_point nextPhase;
};

Caret& GetCaret() {
    static Caret& caret = *new Caret;
    return caret;
}

// Where the caret is on the pixels; empty where it doesn't show.
RECT FindOnPixels(Window& window, const RECT& area) {
    TreeLock lock;
    const Ref<Window> root = GetRoot(window);
    if (!root || !IsShown(window))
        return {};
    const RECT& client = window.client;
    RECT place = {area.left + client.left, area.top + client.top, area.right + client.left,
                  area.bottom + client.top};
    place = Intersection(place, client);
    for (const Window* each = window.parent; each && each != &GetDesktop(); each = each->parent)
        place = Intersection(place, each->client);
    return {place.left - root->frame.left, place.top - root->frame.top,
            place.right - root->frame.left, place.bottom - root->frame.top};
}

// Changes something, and has what it was before and is then shown.
template <class Edit>
void Alter(Edit edit) {
    Caret& caret = GetCaret();
    auto note = [&] {
        Ref<Window> window;
        Ref<TopLevel> top;
        RECT area;
        {
            std::lock_guard lock(caret.mutex);
            window = caret.window;
            top = caret.top;
            area = caret.area;
        }
        if (window && top)
            top->NoteChange(FindOnPixels(*window, area));
    };
    note();
    {
        std::lock_guard lock(caret.mutex);
        edit(caret);
        // A caret that has just come or moved is seen at once.
        caret.isOn = true;
        caret.nextPhase = Clock::now() + kBlinkTime;
    }
    note();
}

}  // namespace

void EndCaretIn(Window& window) {
    Ref<Window> holder;
    {
        std::lock_guard lock(GetCaret().mutex);
        holder = GetCaret().window;
    }
    if (holder && (holder.Get() == &window || IsInside(*holder, window)))
        ::DestroyCaret();
}

RECT FindCaretOn(const TopLevel& top) {
    Caret& caret = GetCaret();
    Ref<Window> window;
    RECT area;
    {
        std::lock_guard lock(caret.mutex);
        if (caret.top.Get() != &top || caret.isHidden || !caret.isOn)
            return {};
        window = caret.window;
        area = caret.area;
    }
    return Intersection(Finer(FindOnPixels(*window, area), top.pixels.GetScale()),
                        top.pixels.GetBounds());
}

std::optional<Clock::time_point> BlinkCaret() {
    Caret& caret = GetCaret();
    Ref<Window> window;
    Ref<TopLevel> top;
    RECT area;
    Clock::time_point next;
    {
        std::lock_guard lock(caret.mutex);
        if (!caret.window || caret.isHidden)
            return {};
        const Clock::time_point now = Clock::now();
        if (now < caret.nextPhase)
            return caret.nextPhase;
        caret.isOn = !caret.isOn;
        next = caret.nextPhase = now + kBlinkTime;
        window = caret.window;
        top = caret.top;
        area = caret.area;
    }
    top->NoteChange(FindOnPixels(*window, area));
    return next;
}

std::optional<POINT> FindCaretIn(HWND handle) {
    Ref<Window> window;
    RECT area;
    {
        std::lock_guard lock(GetCaret().mutex);
        window = GetCaret().window;
        area = GetCaret().area;
    }
    if (!window || window->handle != handle)
        return {};
    TreeLock lock;
    return POINT{window->client.left + area.left, window->client.top + area.bottom};
}

}  // namespace platform

using namespace platform;

BOOL CreateCaret(HWND handle, HBITMAP, int width, int height) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    const Ref<TopLevel> top = GetPixels(*window);
    const RECT area{0, 0, std::max(width, 1), std::max(height, 1)};
    Alter([&](Caret& caret) {
        caret.window = window;
        caret.top = top;
        caret.area = area;
        caret.isHidden = true;
    });
    return TRUE;
}

BOOL DestroyCaret() {
    Alter([](Caret& caret) {
        caret.window = nullptr;
        caret.top = nullptr;
        caret.isHidden = true;
    });
    return TRUE;
}

BOOL SetCaretPos(int x, int y) {
    Alter([&](Caret& caret) {
        RECT& area = caret.area;
        area = {x, y, x + area.right - area.left, y + area.bottom - area.top};
    });
    return TRUE;
}

BOOL ShowCaret(HWND) {
    Alter([](Caret& caret) { caret.isHidden = false; });
    return TRUE;
}
