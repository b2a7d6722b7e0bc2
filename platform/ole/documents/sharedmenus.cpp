#include <algorithm>
#include <span>

#include "kernel/blocks.h"
#include "oleidl.h"
#include "user/menus/menus.h"

using namespace platform;

namespace {

constexpr const char* kDescriptor = "Vantrel shared menu";
constexpr const char* kObject = "Vantrel object of menu";

// Bars of forms may get other entries later, so positions tell nothing.
UINT_PTR NameOf(const MenuItem& entry) {
    return entry.submenu ? reinterpret_cast<UINT_PTR>(entry.submenu->handle) : entry.id;
}

}  // namespace

HWND platform::GetMenuListener(HWND window, const MenuItem& entry) {
    const HWND object = static_cast<HWND>(GetProp(window, kObject));
    const HANDLE descriptor = object ? GetProp(window, kDescriptor) : nullptr;
    const auto* names = static_cast<const UINT_PTR*>(GlobalLock(descriptor));
    if (!names)
        return window;
    const std::span objects(names, GlobalSize(descriptor) / sizeof *names);
    const bool isObjects = std::ranges::find(objects, NameOf(entry)) != objects.end();
    GlobalUnlock(descriptor);
    return isObjects && IsWindow(object) ? object : window;
}

FoundItem platform::FindOwnItem(HWND window, Menu& menu, UINT command) {
    for (size_t i = 0; i < menu.items.size(); ++i) {
        const MenuItem& item = menu.items[i];
        if (GetMenuListener(window, item) != window)
            continue;
        if (!item.submenu && item.id == command && !item.IsSeparator())
            return {&menu, i};
        if (const FoundItem inside =
                item.submenu ? FindMenuItem(*item.submenu, command, false) : FoundItem())
            return inside;
    }
    return {};
}

// The form's groups and the object's take turns, beginning with the form's.
HOLEMENU OleCreateMenuDescriptor(HMENU shared, OLEMENUGROUPWIDTHS* widths) {
    const Ref<Menu> menu = FindMenu(shared);
    if (!menu || !widths)
        return nullptr;
    std::vector<UINT_PTR> names;
    size_t position = 0;
    for (int group = 0; group < 6; ++group)
        for (LONG i = 0; i < widths->width[group] && position < menu->items.size(); ++i, ++position)
            if (group % 2)
                names.push_back(NameOf(menu->items[position]));
    return MakeBlock(
        {reinterpret_cast<const char*>(names.data()), names.size() * sizeof(UINT_PTR)});
}

HRESULT OleDestroyMenuDescriptor(HOLEMENU descriptor) {
    return GlobalFree(descriptor) ? E_INVALIDARG : S_OK;
}

HRESULT OleSetMenuDescriptor(HOLEMENU descriptor, HWND frame, HWND object, IOleInPlaceFrame*,
                             IOleInPlaceActiveObject*) {
    RemoveProp(frame, kDescriptor);
    RemoveProp(frame, kObject);
    if (!descriptor)
        return S_OK;
    return SetProp(frame, kDescriptor, descriptor) && SetProp(frame, kObject, object) ? S_OK
                                                                                      : E_FAIL;
}
