// Menus as data. Showing them and choosing from them is the business of menudrawing and menuloop.
#pragma once

#include <string>
#include <vector>

#include "kernel/handles.h"
#include "winuser.h"

namespace platform {

class Menu;

struct MenuItem {
    bool IsSeparator() const { return type & MFT_SEPARATOR; }
    bool IsGrayed() const { return state & MFS_GRAYED; }

    UINT type = 0;   // MFT_
    UINT state = 0;  // MFS_
    UINT id = 0;
    Ref<Menu> submenu;
    std::string text;
    HBITMAP bitmap = nullptr;  // in the place of the text
    HBITMAP checkedMark = nullptr, uncheckedMark = nullptr;
    ULONG_PTR data = 0;
    RECT place{};  // when it was last shown, on the screen
};

// A bar, or what drops from it. Its thread alone uses it.
class Menu final : public Object {
public:
    static constexpr Kind kKind = Kind::Menu;

    explicit Menu(bool isPopup) : Object(kKind), isPopup(isPopup) {}

    const bool isPopup;
    HMENU handle = nullptr;
    std::vector<MenuItem> items;
    DWORD helpId = 0;
};

// A new menu with a handle; null when there is no room for one.
Ref<Menu> MakeMenu(bool isPopup);

// ERROR_INVALID_MENU_HANDLE when there is none.
Ref<Menu> FindMenu(HMENU handle);

// An entry by its position or, in submenus as well, by its command or its submenu's handle. Null
// when there is none.
struct FoundItem {
    Ref<Menu> menu;
    size_t index = 0;

    explicit operator bool() const { return static_cast<bool>(menu); }
    MenuItem* operator->() const { return &menu->items[index]; }
    MenuItem& operator*() const { return menu->items[index]; }
};
FoundItem FindMenuItem(Menu& menu, UINT_PTR entry, bool byPosition);

// The menu of a window's frame: its own copy of the system's, or the common one.
Ref<Menu> GetSystemMenuOf(HWND window);

}  // namespace platform
