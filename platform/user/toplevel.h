// A top-level window on the person's desktop. It owns the pixels of the whole frame and of all
// windows inside; the host window of the screen shows a copy of them.
#pragma once

#include <memory>
#include <mutex>

#include "gdi/surface.h"
#include "user/window.h"

namespace platform {

class TopLevel final : public Object {
public:
    explicit TopLevel(Window& window);
    ~TopLevel() override;

    // Guards the pixels, and everything below but for Follow. It comes before the tree's lock.
    std::recursive_mutex mutex;
    Surface pixels;

    // Gives the pixels another size; what fits is kept.
    void Resize(int width, int height);

    // An area of the pixels has another content; the person sees it within 10 ms. While a window
    // inside is being painted, or waits to be, that takes 50 ms at most.
    void NoteChange(const RECT& area);
    void BeginPainting();
    void EndPainting();

    // Shows all that has changed at once.
    void Present();

    // The following are called without any lock, on the window's thread.

    // Brings the host window in line with the window: its place, state, text, icon, owner, limits,
    // and whether it is above all others.
    void Follow();

    // Right below another one; null: above all of the program's.
    void PlaceBelow(TopLevel* other);

    // Asks the desktop for the keys.
    void TakeFocus();

    // Has all pointer input come to this window, also from outside of it, until ReleasePointer.
    void CapturePointer();
    static void ReleasePointer();

private:
    class Host;
    const std::unique_ptr<Host> fHost;
};

}  // namespace platform
