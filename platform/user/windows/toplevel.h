// A top-level window on the person's desktop. It owns the pixels of the whole frame and of all
// windows inside; the host window of the screen shows a copy of them.
#pragma once

#include <memory>
#include <mutex>

#include "gdi/surface.h"
#include "screen/screen.h"
#include "window.h"

namespace platform {

// Whether it is a menu, a list or a tool tip, which no desktop arranges.
bool IsPassing(const Window& window);

class TopLevel final : public Object {
public:
    explicit TopLevel(HWND window) : Object(Kind::TopLevel), fWindow(window) {}

    // Guards the pixels. It comes before the tree's lock.
    std::recursive_mutex mutex;
    Surface pixels;

    // Gives the pixels another size; what fits is kept.
    void Resize(int width, int height);

    // Copies pixels from a distance away to where the region lies.
    void MovePixels(const Region& target, POINT distance);

    // An area of the pixels has another content; the person sees it within 10 ms. While a window
    // inside is being painted, or waits to be, that takes 50 ms at most.
    void NoteChange(const RECT& area);
    void BeginPainting();
    void EndPainting();

    // Shows what has changed, if it is time; otherwise answers when to try again.
    std::optional<Clock::time_point> Present(Clock::time_point now);

    // The following are called without any lock, on the window's thread.

    // Brings the host window in line with the window: its place, state, text, icon, owner, limits,
    // and whether it is above all others.
    void Follow();

    // Between which sizes the person may choose.
    void SetLimits(SIZE least, SIZE greatest);

    // Has the desktop keep a dialog above the window that it interrupts, in place of its owner.
    void SetInterrupted(HWND window) { fInterrupted = window; }

    // Has the desktop move the window with the pointer until the button is released; false when it
    // doesn't do that.
    bool BeginMove(POINT pointer);

    // What the desktop has made of the window, which is then taken as told; nothing when that isn't
    // new.
    std::optional<HostPlacement> TakePlacement();

    // Right below another one; null: above all of the program's.
    void PlaceBelow(TopLevel* other);

    // Asks the desktop for the keys.
    void TakeFocus();

    // Has all pointer input come to this window, also from outside of it, until ReleasePointer.
    void CapturePointer();
    static void ReleasePointer();

private:
    const HWND fWindow;

    // Guarded by the mutex.
    RECT fChanged{};
    Clock::time_point fFirstChange;
    int fPaintings = 0;

    // Of the window's thread. What the desktop was told last is told again only when it changes.
    struct Traits {
        std::string title;
        HICON icon = nullptr;
        HostWindow* owner = nullptr;
        bool isAboveAll = false;
        SIZE least{}, greatest{};
    };
    void TellTraits(const Traits& traits);

    std::unique_ptr<HostWindow> fHost;  // from when it is first shown; set under the mutex
    Traits fTold;
    HostPlacement fPlacement;  // what the desktop was told last, or has told
    SIZE fLeast{}, fGreatest{};
    HWND fInterrupted = nullptr;
};

}  // namespace platform
