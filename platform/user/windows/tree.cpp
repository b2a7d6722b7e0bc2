#include "user/windows/creating.h"

#include <algorithm>

#include "geometry.h"
#include "mdi.h"
#include "toplevel.h"
#include "user/input/focus.h"

namespace platform {

void Link(Window& window, Window& parent) {
    TreeLock lock;
    window.parent = &parent;
    auto& siblings = parent.children;
    auto place = siblings.end();
    if (parent.IsDesktop())
        place = std::ranges::find_if(siblings, [&](const Ref<Window>& sibling) {
            return window.extendedStyle & WS_EX_TOPMOST ||
                   !(sibling->extendedStyle & WS_EX_TOPMOST);
        });
    siblings.insert(place, &window);
    for (Window* each = &parent; each; each = each->parent)
        each->waiting += window.waiting;
    CountTreeChange();
}

void Unlink(Window& window) {
    TreeLock lock;
    const Ref<Window> kept = &window;
    for (Window* each = window.parent; each; each = each->parent)
        each->waiting -= window.waiting;
    if (window.parent)
        std::erase(window.parent->children, kept);
    window.parent = nullptr;
    window.owner = nullptr;
    CountTreeChange();
}

}  // namespace platform

using namespace platform;

HWND SetParent(HWND handle, HWND newParent) {
    Ref<Window> window = FindWindowOf(handle);
    Ref<Window> parent = newParent ? FindWindowOf(newParent) : Ref(&GetDesktop());
    if (!window || !parent || window->IsDesktop())
        return nullptr;
    if (parent == window || IsInside(*parent, *window))
        return Fail<HWND>(ERROR_INVALID_PARAMETER);

    const bool isVisible = window->style & WS_VISIBLE;
    if (isVisible)
        Show(*window, SW_HIDE);
    HWND before;
    RECT place;
    {
        Change change(*window);  // since a handler may have shown it again
        // Handlers may have ended one of the two, or moved them. A window that has heard of its end
        // stays where that finds it.
        if (!window->parent || window->isDestroyed || (!parent->parent && !parent->IsDesktop()) ||
            IsInside(*parent, *window))
            return Fail<HWND>(ERROR_INVALID_PARAMETER);
        before = window->parent->handle;
        place = FromScreen(*window, window->frame);
        Ref<Window> owner = window->owner;
        const bool hasFocus = HoldsFocus(*window);
        if (hasFocus)
            RedrawBordersAround(*window->parent);
        Unlink(*window);
        Link(*window, *parent);
        if (hasFocus)
            RedrawBordersAround(*parent);
        if (parent->IsDesktop())
            window->owner = owner;
    }
    // Pixels and host window come and go with the place among the top-level windows.
    const Ref<TopLevel> old = std::exchange(
        window->top, parent->IsDesktop() ? Ref(new TopLevel(handle)) : Ref<TopLevel>());
    if (window->top)
        window->top->Resize(place.right - place.left, place.bottom - place.top);
    Place(*window, {handle, nullptr, place.left, place.top, 0, 0,
                    SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOCOPYBITS});
    if (isVisible)
        Show(*window, SW_SHOWNA);
    DocumentMoved(*window, before);
    return before;
}
