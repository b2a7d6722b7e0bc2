// Menus: as data, on the screen, and while somebody chooses from them.
#pragma once

#include <string>
#include <vector>

#include "kernel/handles.h"
#include "user/windows/window.h"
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

// --- How they look: bars within a frame, and popups in windows of their own ---

int HeightOfMenuBar(Window& window, int width);

// Gives the entries of a window's bar their places on the screen.
void LayOutMenuBar(Window& window, Menu& menu, const RECT& area);

// The context has the screen's coordinates.
void DrawMenuBarOf(HDC dc, Window& window, const RECT& area);

// Gives the entries of a popup their places, from the corner of its window, and returns its size.
// The owner measures what it draws itself.
SIZE LayOutPopup(HWND owner, Menu& menu);
void DrawPopup(HDC dc, HWND owner, const Menu& menu);

// --- Choosing ---

// Opens a menu of a window's frame, as the commands SC_MOUSEMENU and SC_KEYMENU ask: by a place on
// the screen, or by a letter, or just so that arrow keys can go on.
void OpenMenu(Window& window, WPARAM command, LPARAM where);

// Whether the calling thread has a menu open, which then gets all keys.
bool IsMenuOpen();

// --- A bar that a form shares with an object that is active in it ---

// The window that hears of an entry of its bar and of all below it: the object, or the window
// itself.
HWND GetMenuListener(HWND window, const MenuItem& entry);

// The entry with a command that is the window's own: the object's may have the same numbers.
FoundItem FindOwnItem(HWND window, Menu& menu, UINT command);

}  // namespace platform
