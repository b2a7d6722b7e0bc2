// What is dragged over the program's windows, by itself or by another program.
#pragma once

#include "oleidl.h"
#include "oleobject.h"
#include "user/windows/window.h"

namespace platform {

// Tells the targets below the pointer of it, each on the thread of its window. All effects are
// among those that the source allows.
class Hovering {
public:
    Hovering(IDataObject* data, DWORD allowed) : fData(data), fAllowed(allowed) {}
    ~Hovering() { Leave(); }
    Hovering(const Hovering&) = delete;
    Hovering& operator=(const Hovering&) = delete;

    // The effect that a drop would have at a place of the screen, with these MK_ keys held. The
    // display may name the top-level window there, since it knows those of other programs.
    DWORD Move(POINT place, DWORD keys, HWND root = nullptr);

    // The effect that it had; DROPEFFECT_NONE where nothing was taken.
    DWORD Drop(POINT place, DWORD keys, HWND root = nullptr);

    void Leave();

private:
    template <class Call>
    DWORD Ask(Call call) const;

    const Held<IDataObject> fData;
    const DWORD fAllowed;
    Ref<Window> fWindow;
    Held<IDropTarget> fTarget;
};

}  // namespace platform
