// Finding windows.
#include <algorithm>
#include <strings.h>

#include "user/messages/sending.h"

using namespace platform;

namespace {

// Lists the windows depth first, a parent before what it holds: children A, holding A1, and B give
// A, A1, B. The recursion takes TreeLock again while holding it, so the lock must allow that.
std::vector<HWND> GetAllInside(Window& window) {
    std::vector<HWND> all;
    TreeLock lock;
    for (const Ref<Window>& child : window.children) {
        all.push_back(child->handle);
        std::vector<HWND> inside = GetAllInside(*child);
        all.insert(all.end(), inside.begin(), inside.end());
    }
    return all;
}

// Windows that callbacks destroy aren't reported any more.
BOOL Enumerate(const std::vector<HWND>& handles, WNDENUMPROC callback, LPARAM value) {
    // The list was made beforehand and no lock is taken here, so callbacks may change the tree.
    // Windows created meanwhile aren't reported.
    for (HWND handle : handles)
        if (IsWindow(handle) && !callback(handle, value))
            return FALSE;
    return TRUE;
}

// A null type matches any class. A value below 0x10000 is an atom and is compared as a number,
// since it points at no text; names are compared without regard to case.
bool IsOfClass(const Window& window, const char* type) {
    const auto number = reinterpret_cast<uintptr_t>(type);
    return !type || (number < 0x10000 ? window.type->atom == number
                                      : strcasecmp(window.type->name.c_str(), type) == 0);
}

}  // namespace

HWND GetDesktopWindow() {
    return GetDesktop().handle;
}

// A popup window answers its owner.
HWND GetParent(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return nullptr;
    TreeLock lock;
    // A child of the desktop answers null, not the desktop.
    if (window->IsChild())
        return window->parent && !window->parent->IsDesktop() ? window->parent->handle : nullptr;
    return window->owner ? window->owner->handle : nullptr;
}

HWND GetWindow(HWND handle, UINT relation) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return nullptr;
    TreeLock lock;
    // An index outside the list gives null. The first sibling has index 0, so the one before it is
    // 0 - 1, which wraps to the largest size_t and fails the same test.
    auto handleAt = [](const std::vector<Ref<Window>>& list, size_t index) {
        return index < list.size() ? list[index]->handle : nullptr;
    };
    if (relation == GW_CHILD)
        return handleAt(window->children, 0);
    if (relation == GW_OWNER)
        return window->owner ? window->owner->handle : nullptr;
    if (!window->parent)
        return nullptr;
    const auto& siblings = window->parent->children;
    const size_t index = std::ranges::find(siblings, window) - siblings.begin();
    switch (relation) {
    case GW_HWNDFIRST: return handleAt(siblings, 0);
    case GW_HWNDLAST: return handleAt(siblings, siblings.size() - 1);
    case GW_HWNDNEXT: return handleAt(siblings, index + 1);
    case GW_HWNDPREV: return handleAt(siblings, index - 1);
    default: return Fail<HWND>(ERROR_INVALID_PARAMETER);
    }
}

BOOL IsChild(HWND outer, HWND inner) {
    Ref<Window> parent = FindWindowOf(outer), window = FindWindowOf(inner);
    // The desktop doesn't count as an outer window.
    return parent && window && !parent->IsDesktop() && IsInside(*window, *parent);
}

HWND FindWindowEx(HWND parent, HWND after, const char* type, const char* text) {
    Ref<Window> start = parent ? FindWindowOf(parent) : Ref(&GetDesktop());
    if (!start)
        return nullptr;
    std::vector<HWND> children = GetChildren(*start);
    // The search begins behind the given window. If that isn't among the children, find returns
    // the end and the answer is null.
    auto first = after ? std::ranges::find(children, after) : children.begin();
    if (after && first != children.end())
        ++first;
    for (; first != children.end(); ++first) {
        Ref<Window> window = FindWindowOf(*first);
        // Texts are compared as the windows keep them, without asking other threads.
        if (window && IsOfClass(*window, type) && (!text || window->text == text))
            return *first;
    }
    return nullptr;
}

HWND FindWindow(const char* type, const char* text) {
    return FindWindowEx(nullptr, nullptr, type, text);
}

HWND ChildWindowFromPoint(HWND parent, POINT point) {
    Ref<Window> window = FindWindowOf(parent);
    RECT client;
    if (!window || !GetClientRect(parent, &client) || !PtInRect(&client, point))
        return nullptr;
    TreeLock lock;
    // Frames are in screen coordinates, so the point is moved there first: with the client area at
    // x = 100, 10 becomes 110. The first child hit wins, and a point on none gives the parent
    // itself.
    point.x += window->client.left;
    point.y += window->client.top;
    for (const Ref<Window>& child : window->children)
        if (PtInRect(&child->frame, point))
            return child->handle;
    return parent;
}

BOOL EnumWindows(WNDENUMPROC callback, LPARAM value) {
    return Enumerate(GetChildren(GetDesktop()), callback, value);
}

BOOL EnumChildWindows(HWND handle, WNDENUMPROC callback, LPARAM value) {
    // A null handle starts at the desktop and so reports nested windows too, not just top-level
    // ones.
    Ref<Window> window = handle ? FindWindowOf(handle) : Ref(&GetDesktop());
    return window && Enumerate(GetAllInside(*window), callback, value);
}

BOOL EnumThreadWindows(DWORD thread, WNDENUMPROC callback, LPARAM value) {
    std::vector<HWND> windows;
    // Windows are picked before the first callback runs. A thread without any gives TRUE.
    for (HWND handle : GetChildren(GetDesktop()))
        if (Ref<Window> window = FindWindowOf(handle); window && window->thread == thread)
            windows.push_back(handle);
    return Enumerate(windows, callback, value);
}
