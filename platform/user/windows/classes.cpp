#include "user/windows/creating.h"

#include <algorithm>
#include <cstring>
#include <mutex>

#include "controls/control.h"
#include "kernel/modules.h"
#include "kernel/text.h"

namespace platform {
namespace {

// Under the tree's lock.
std::vector<Ref<WindowClass>>& GetClasses() {
    static auto& classes = *new std::vector<Ref<WindowClass>>;
    return classes;
}

bool IsNumber(const char* name) {
    return reinterpret_cast<uintptr_t>(name) < 0x10000;
}

ATOM AtomOf(const char* name) {
    return IsNumber(name) ? static_cast<ATOM>(reinterpret_cast<uintptr_t>(name)) : AddAtom(name);
}

HINSTANCE ModuleOrProgram(HINSTANCE module) {
    return module ? module : GetModuleHandle(nullptr);
}

auto FindClass(ATOM atom, HINSTANCE module) {
    auto& classes = GetClasses();
    auto found = std::ranges::find_if(classes, [&](const Ref<WindowClass>& type) {
        return type->atom == atom && !type->isGlobal && type->module == module;
    });
    return found != classes.end()
               ? found
               : std::ranges::find_if(classes, [&](const Ref<WindowClass>& type) {
                     return type->atom == atom && type->isGlobal;
                 });
}

}  // namespace

Ref<WindowClass> FindWindowClass(const char* name, HINSTANCE module) {
    static std::once_flag hasControls;
    std::call_once(hasControls, RegisterControls);
    const ATOM atom = AtomOf(name);
    module = ModuleOrProgram(module);
    TreeLock lock;
    auto found = FindClass(atom, module);
    return atom && found != GetClasses().end() ? *found
                                               : Fail<Ref<WindowClass>>(ERROR_CLASS_DOES_NOT_EXIST);
}

}  // namespace platform

using namespace platform;

ATOM RegisterClass(const WNDCLASS* description) {
    const ATOM atom = AtomOf(description->lpszClassName);
    if (!atom || !description->lpfnWndProc)
        return Fail<ATOM>(ERROR_INVALID_PARAMETER);
    Ref type = new WindowClass;
    type->atom = atom;
    char name[256];
    // Numbers, as dialogs have one, aren't in the table.
    type->name = GetAtomName(atom, name, sizeof name) ? name : "#" + std::to_string(atom);
    type->style = description->style;
    type->procedure = description->lpfnWndProc;
    type->windowBytes = description->cbWndExtra;
    type->module = ModuleOrProgram(description->hInstance);
    type->icon = description->hIcon;
    type->cursor = description->hCursor;
    type->background = description->hbrBackground;
    type->isGlobal = description->style & CS_GLOBALCLASS;
    if (IsNumber(description->lpszMenuName))
        type->menuId = description->lpszMenuName;
    else
        type->menu = description->lpszMenuName;

    TreeLock lock;
    for (const Ref<WindowClass>& other : GetClasses())
        if (other->atom == atom && other->isGlobal == type->isGlobal &&
            (type->isGlobal || other->module == type->module))
            return Fail<ATOM>(ERROR_CLASS_ALREADY_EXISTS);
    GetClasses().push_back(std::move(type));
    return atom;
}

BOOL GetClassInfo(HINSTANCE module, const char* name, WNDCLASS* description) {
    Ref<WindowClass> type = FindWindowClass(name, module);
    if (!type)
        return FALSE;
    *description = {};
    description->style = type->style;
    description->lpfnWndProc = type->procedure;
    description->cbWndExtra = type->windowBytes;
    description->hInstance = type->module;
    description->hIcon = type->icon;
    description->hCursor = type->cursor;
    description->hbrBackground = type->background;
    description->lpszMenuName = type->menu.empty() ? type->menuId : type->menu.c_str();
    description->lpszClassName = name;
    return TRUE;
}

int GetClassName(HWND handle, char* buffer, int size) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window || size <= 0)
        return 0;
    return static_cast<int>(CopyWhatFits(window->type->name, buffer, size));
}

LONG_PTR SetClassLong(HWND handle, int index, LONG_PTR value) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return 0;
    TreeLock lock;
    WindowClass& type = *window->type;
    auto exchange = [&](auto& field) {
        const auto old = reinterpret_cast<LONG_PTR>(field);
        field = reinterpret_cast<std::remove_reference_t<decltype(field)>>(value);
        return old;
    };
    switch (index) {
    case GCL_HBRBACKGROUND: return exchange(type.background);
    case GCL_HCURSOR: return exchange(type.cursor);
    case GCL_HICON: return exchange(type.icon);
    case GCL_STYLE: return std::exchange(type.style, static_cast<UINT>(value));
    default: return Fail<LONG_PTR>(ERROR_INVALID_INDEX);
    }
}
