// What programs keep with a window and change of it: words, properties, text.
#include <algorithm>
#include <cstring>

#include "toplevel.h"
#include "user/messages/sending.h"

using namespace platform;

namespace {

// A change of style bits, which the window hears of first and may alter.
LONG_PTR SetStyle(Window& window, int index, DWORD style) {
    std::atomic<DWORD>& field = index == GWL_STYLE ? window.style : window.extendedStyle;
    STYLESTRUCT change{field, style};
    Send(window, WM_STYLECHANGING, index, &change);
    const DWORD before = field.exchange(change.styleNew);
    Send(window, WM_STYLECHANGED, index, &change);
    if (window.top)
        window.top->Follow();
    return static_cast<LONG_PTR>(before);
}

LONG_PTR& FindWord(Window& window, int index) {
    auto found = std::ranges::find(window.words, index, &std::pair<int, LONG_PTR>::first);
    return found != window.words.end() ? found->second : window.words.emplace_back(index, 0).second;
}

bool IsWord(const Window& window, int index) {
    return index >= 0 && (index < window.type->windowBytes || window.dialog);
}

LONG_PTR GetOwner(const Window& window) {
    TreeLock lock;
    const Window* above = window.IsTopLevel() ? window.owner.Get() : window.parent;
    return above ? reinterpret_cast<LONG_PTR>(above->handle) : 0;
}

ATOM PropertyAtom(const char* name) {
    const auto number = reinterpret_cast<uintptr_t>(name);
    return number < 0x10000 ? static_cast<ATOM>(number) : AddAtom(name);
}

auto FindProperty(Window& window, ATOM atom) {
    return std::ranges::find(window.properties, atom, &std::pair<ATOM, HANDLE>::first);
}

}  // namespace

LONG_PTR GetWindowLong(HWND handle, int index) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    switch (index) {
    case GWL_WNDPROC: return reinterpret_cast<LONG_PTR>(window->procedure.load());
    case GWL_HINSTANCE: return reinterpret_cast<LONG_PTR>(window->module);
    case GWL_HWNDPARENT: return GetOwner(*window);
    case GWL_ID: return window->id;
    case GWL_STYLE: return static_cast<LONG_PTR>(window->style);
    case GWL_EXSTYLE: return static_cast<LONG_PTR>(window->extendedStyle);
    case GWL_USERDATA: return window->userData;
    default: break;
    }
    if (!IsWord(*window, index))
        return Fail<LONG_PTR>(ERROR_INVALID_INDEX);
    TreeLock lock;
    return FindWord(*window, index);
}

LONG_PTR SetWindowLong(HWND handle, int index, LONG_PTR value) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    switch (index) {
    case GWL_WNDPROC:
        return reinterpret_cast<LONG_PTR>(
            window->procedure.exchange(reinterpret_cast<WNDPROC>(value)));
    case GWL_HINSTANCE:
        return reinterpret_cast<LONG_PTR>(
            std::exchange(window->module, reinterpret_cast<HINSTANCE>(value)));
    case GWL_ID: return window->id.exchange(value);
    case GWL_STYLE:
    case GWL_EXSTYLE: return SetStyle(*window, index, static_cast<DWORD>(value));
    case GWL_USERDATA: return window->userData.exchange(value);
    case GWL_HWNDPARENT: {
        Ref<Window> owner = value ? FindWindowOf(reinterpret_cast<HWND>(value)) : nullptr;
        const LONG_PTR before = GetOwner(*window);
        {
            TreeLock lock;
            owner = owner ? GetRoot(*owner) : nullptr;
            // Nobody belongs to a window that belongs to it.
            for (const Window* each = owner.Get(); each; each = each->owner.Get())
                if (each == window.Get()) {
                    owner = nullptr;
                    break;
                }
            window->owner = owner;
        }
        if (window->top)
            window->top->Follow();
        return before;
    }
    default: break;
    }
    if (!IsWord(*window, index))
        return Fail<LONG_PTR>(ERROR_INVALID_INDEX);
    TreeLock lock;
    return std::exchange(FindWord(*window, index), value);
}

BOOL SetProp(HWND handle, const char* name, HANDLE value) {
    const ATOM atom = PropertyAtom(name);
    Ref<Window> window = FindWindowOf(handle);
    if (!window || !atom)
        return FALSE;
    TreeLock lock;
    if (auto found = FindProperty(*window, atom); found != window->properties.end())
        found->second = value;
    else
        window->properties.emplace_back(atom, value);
    return TRUE;
}

HANDLE GetProp(HWND handle, const char* name) {
    const ATOM atom = PropertyAtom(name);
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return nullptr;
    TreeLock lock;
    auto found = FindProperty(*window, atom);
    return found != window->properties.end() ? found->second : nullptr;
}

HANDLE RemoveProp(HWND handle, const char* name) {
    const ATOM atom = PropertyAtom(name);
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return nullptr;
    TreeLock lock;
    auto found = FindProperty(*window, atom);
    if (found == window->properties.end())
        return nullptr;
    const HANDLE value = found->second;
    window->properties.erase(found);
    return value;
}

int GetWindowText(HWND handle, char* buffer, int size) {
    if (!buffer || size <= 0)
        return 0;
    buffer[0] = 0;
    Ref<Window> window = FindWindowOf(handle);
    return window ? static_cast<int>(Send(*window, WM_GETTEXT, size, buffer)) : 0;
}

int GetWindowTextLength(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window ? static_cast<int>(Send(*window, WM_GETTEXTLENGTH)) : 0;
}

BOOL SetWindowText(HWND handle, const char* text) {
    Ref<Window> window = FindWindowOf(handle);
    return window && Send(*window, WM_SETTEXT, 0, text) != 0;
}

HWND GetDlgItem(HWND handle, int id) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return nullptr;
    TreeLock lock;
    for (const Ref<Window>& child : window->children)
        if (static_cast<int>(child->id) == id)
            return child->handle;
    return Fail<HWND>(ERROR_CONTROL_ID_NOT_FOUND);
}

int GetDlgCtrlID(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window && window->IsChild() ? static_cast<int>(window->id) : 0;
}

DWORD GetWindowThreadProcessId(HWND handle, DWORD* process) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    if (process)
        *process = GetCurrentProcessId();
    return window->thread;
}

BOOL IsWindow(HWND handle) {
    const DWORD error = GetLastError();
    const bool isWindow = FindWindowOf(handle).Get();
    SetLastError(error);
    return isWindow;
}

BOOL SetWindowContextHelpId(HWND handle, DWORD id) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    window->helpId = id;
    return TRUE;
}

DWORD GetWindowContextHelpId(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window ? window->helpId : 0;
}
