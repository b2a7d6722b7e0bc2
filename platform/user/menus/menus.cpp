#include "menus.h"

#include <algorithm>
#include <cstring>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "res/texts.h"
#include "user/dialogs/templates.h"
#include "user/messages/sending.h"
#include "user/windows/frame.h"

namespace platform {

Ref<Menu> MakeMenu(bool isPopup) {
    Ref menu = new Menu(isPopup);
    menu->handle = static_cast<HMENU>(MakeHandle(menu));
    return menu->handle ? menu : nullptr;
}

Ref<Menu> FindMenu(HMENU handle) {
    Ref<Object> object = handle ? ObjectFromHandle(handle) : nullptr;
    return object && object->GetKind() == Kind::Menu ? std::move(object).As<Menu>()
                                                     : Fail<Ref<Menu>>(ERROR_INVALID_MENU_HANDLE);
}

namespace {

template <class Condition>
FoundItem FindInTree(Menu& menu, const Condition& isWanted) {
    for (size_t i = 0; i < menu.items.size(); i++) {
        const MenuItem& item = menu.items[i];
        if (isWanted(item))
            return {&menu, i};
        if (item.submenu)
            if (FoundItem inside = FindInTree(*item.submenu, isWanted))
                return inside;
    }
    return {};
}

}  // namespace

// Extended templates number entries with submenus, too. Commands with the same number go first.
FoundItem FindMenuItem(Menu& menu, UINT_PTR entry, bool byPosition) {
    if (byPosition)
        return entry < menu.items.size() ? FoundItem{&menu, entry} : FoundItem();
    FoundItem found = FindInTree(menu, [&](const MenuItem& item) {
        return item.submenu ? reinterpret_cast<UINT_PTR>(item.submenu->handle) == entry
                            : item.id == static_cast<UINT>(entry) && !item.IsSeparator();
    });
    if (found || !entry)
        return found;
    return FindInTree(menu, [&](const MenuItem& item) {
        return item.submenu && item.id == static_cast<UINT>(entry);
    });
}

namespace {

// An entry can be disabled without being gray, but not the other way round.
UINT AvailabilityOf(UINT flags) {
    return flags & MF_GRAYED ? MFS_GRAYED : flags & MF_DISABLED;
}

// Menus are a tree in the resource; this deep nobody nests them.
constexpr int kDeepest = 32;
constexpr WORD kLast = 0x80;

bool ReadItems(Reader& reader, Menu& menu, int depth) {
    for (WORD flags = 0; !(flags & kLast);) {
        flags = reader.ReadWord();
        MenuItem item;
        item.type = flags & (MFT_MENUBARBREAK | MFT_MENUBREAK | MFT_RIGHTJUSTIFY);
        item.state = AvailabilityOf(flags) | (flags & MFS_CHECKED);
        if (!(flags & MF_POPUP))
            item.id = reader.ReadWord();
        item.text = ReadText(reader);
        if (reader.HasFailed() || depth == kDeepest)
            return Fail<bool>(ERROR_INVALID_DATA);
        const Ref<Menu> submenu = flags & MF_POPUP ? MakeMenu(true) : nullptr;
        if (!(flags & MF_POPUP) && item.text.empty() && !item.id)
            item.type |= MFT_SEPARATOR;
        item.submenu = submenu;
        menu.items.push_back(std::move(item));
        if (flags & MF_POPUP && (!submenu || !ReadItems(reader, *submenu, depth + 1)))
            return false;
    }
    return true;
}

bool ReadExtendedItems(Reader& reader, Menu& menu, int depth) {
    constexpr WORD kPopup = 1;
    for (WORD flags = 0; !(flags & kLast);) {
        reader.Align();
        MenuItem item;
        item.type = reader.ReadDword();
        item.state = reader.ReadDword();
        item.id = reader.ReadDword();
        flags = reader.ReadWord();
        item.text = ReadText(reader);
        if (reader.HasFailed() || depth == kDeepest)
            return Fail<bool>(ERROR_INVALID_DATA);
        const Ref<Menu> submenu = flags & kPopup ? MakeMenu(true) : nullptr;
        item.submenu = submenu;
        menu.items.push_back(std::move(item));
        if (!(flags & kPopup))
            continue;
        reader.Align();
        const DWORD helpId = reader.ReadDword();
        if (!submenu || !ReadExtendedItems(reader, *submenu, depth + 1))
            return false;
        submenu->helpId = helpId;
    }
    return true;
}

HMENU ReadMenu(Bytes bytes) {
    Reader reader(bytes);
    const WORD version = reader.ReadWord();
    Reader header(reader.Read(reader.ReadWord()));
    Ref<Menu> menu = MakeMenu(false);
    if (menu && version)
        menu->helpId = header.ReadDword();
    const bool isRead =
        menu && (version ? ReadExtendedItems(reader, *menu, 0) : ReadItems(reader, *menu, 0));
    if (isRead)
        return menu->handle;
    if (menu)
        DestroyMenu(menu->handle);
    return nullptr;
}

// What an MF_ flag word and its item say.
MenuItem MakeItem(UINT flags, UINT_PTR id, const char* what) {
    MenuItem item;
    item.type = flags & (MFT_BITMAP | MFT_MENUBARBREAK | MFT_MENUBREAK | MFT_OWNERDRAW |
                         MFT_RADIOCHECK | MFT_SEPARATOR | MFT_RIGHTORDER | MFT_RIGHTJUSTIFY);
    item.state = AvailabilityOf(flags) | (flags & (MFS_CHECKED | MFS_DEFAULT));
    if (flags & MF_POPUP)
        item.submenu = FindMenu(reinterpret_cast<HMENU>(id));
    else
        item.id = static_cast<UINT>(id);
    if (item.type & MFT_BITMAP)
        item.bitmap = reinterpret_cast<HBITMAP>(const_cast<char*>(what));
    else if (item.type & MFT_OWNERDRAW)
        item.data = reinterpret_cast<ULONG_PTR>(what);
    else if (what && !item.IsSeparator())
        item.text = what;
    return item;
}

// Windows that show the menu as their bar paint it anew when they are asked to (DrawMenuBar).
FoundItem Find(HMENU handle, UINT_PTR entry, bool byPosition) {
    Ref<Menu> menu = FindMenu(handle);
    return menu ? FindMenuItem(*menu, entry, byPosition) : FoundItem();
}

// Whether a menu would contain itself with the other one in it.
bool WouldCircle(const Menu& menu, const Menu& added) {
    return &menu == &added || std::ranges::any_of(added.items, [&](const MenuItem& item) {
        return item.submenu && WouldCircle(menu, *item.submenu);
    });
}

Ref<Menu> MakeSystemMenu(bool isDocument) {
    Ref<Menu> menu = MakeMenu(true);
    struct {
        WPARAM command;
        UINT text;
    } constexpr kItems[] = {
        {SC_RESTORE, kRestoreText},   {SC_MOVE, kMoveText},         {SC_SIZE, kSizeText},
        {SC_MINIMIZE, kMinimizeText}, {SC_MAXIMIZE, kMaximizeText},
    };
    const auto add = [&](WPARAM command, UINT text) {
        menu->items.push_back(MakeItem(0, command, SystemText(text).c_str()));
    };
    for (auto& [command, text] : kItems)
        add(command, text);
    menu->items.push_back(MakeItem(MF_SEPARATOR, 0, nullptr));
    add(SC_CLOSE, isDocument ? kCloseDocumentText : kCloseWindowText);
    menu->items.back().state |= MFS_DEFAULT;
    if (isDocument) {
        menu->items.push_back(MakeItem(MF_SEPARATOR, 0, nullptr));
        add(SC_NEXTWINDOW, kNextDocumentText);
    }
    return menu;
}

}  // namespace

Ref<Menu> GetSystemMenuOf(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return {};
    if (!window->systemMenu)
        window->systemMenu = MakeSystemMenu(window->extendedStyle & WS_EX_MDICHILD);
    return static_cast<Menu*>(window->systemMenu.Get());
}

}  // namespace platform

using namespace platform;

HMENU CreateMenu() {
    Ref<Menu> menu = MakeMenu(false);
    return menu ? menu->handle : nullptr;
}

HMENU CreatePopupMenu() {
    Ref<Menu> menu = MakeMenu(true);
    return menu ? menu->handle : nullptr;
}

HMENU LoadMenu(HINSTANCE module, const char* name) {
    const Bytes data = FindResourceBytes(module, name, RT_MENU);
    return data.empty() ? nullptr : ReadMenu(data);
}

BOOL DestroyMenu(HMENU handle) {
    Ref<Menu> menu = FindMenu(handle);
    if (!menu)
        return FALSE;
    TakeHandle(handle);
    for (const MenuItem& item : std::exchange(menu->items, {}))
        if (item.submenu)
            DestroyMenu(item.submenu->handle);
    return TRUE;
}

HMENU GetMenu(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window && !window->IsChild() ? reinterpret_cast<HMENU>(window->id.load()) : nullptr;
}

BOOL SetMenu(HWND handle, HMENU menu) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window || window->IsChild() || (menu && !FindMenu(menu)))
        return FALSE;
    window->id = reinterpret_cast<LONG_PTR>(menu);
    return DrawMenuBar(handle);
}

// The bar may need another number of rows, which changes the place of the contents.
BOOL DrawMenuBar(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    SetWindowPos(handle, nullptr, 0, 0, 0, 0,
                 SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
    RedrawFrame(*window);
    return TRUE;
}

HMENU GetSystemMenu(HWND handle, BOOL revert) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window || !(window->style & WS_SYSMENU))
        return nullptr;
    if (revert) {
        if (Ref<Object> menu = std::exchange(window->systemMenu, nullptr))
            DestroyMenu(static_cast<Menu&>(*menu).handle);
        return nullptr;
    }
    return GetSystemMenuOf(handle)->handle;
}

BOOL InsertMenu(HMENU handle, UINT_PTR before, UINT flags, UINT_PTR id, const char* what) {
    Ref<Menu> menu = FindMenu(handle);
    if (!menu)
        return FALSE;
    MenuItem item = MakeItem(flags, id, what);
    if (flags & MF_POPUP && !item.submenu)
        return FALSE;
    FoundItem place = FindMenuItem(*menu, before, flags & MF_BYPOSITION);
    if (!place)
        place = {menu, menu->items.size()};
    if (item.submenu && WouldCircle(*place.menu, *item.submenu))
        return Fail<BOOL>(ERROR_INVALID_PARAMETER);
    auto& items = place.menu->items;
    items.insert(items.begin() + static_cast<ptrdiff_t>(place.index), std::move(item));
    return TRUE;
}

BOOL AppendMenu(HMENU menu, UINT flags, UINT_PTR id, const char* what) {
    return InsertMenu(menu, static_cast<UINT_PTR>(-1), flags | MF_BYPOSITION, id, what);
}

BOOL ModifyMenu(HMENU menu, UINT_PTR entry, UINT flags, UINT_PTR id, const char* what) {
    FoundItem item = Find(menu, entry, flags & MF_BYPOSITION);
    MenuItem changed = MakeItem(flags, id, what);
    if (!item || (flags & MF_POPUP && !changed.submenu))
        return FALSE;
    if (changed.submenu && WouldCircle(*item.menu, *changed.submenu))
        return Fail<BOOL>(ERROR_INVALID_PARAMETER);
    if (item->submenu && item->submenu != changed.submenu)
        DestroyMenu(item->submenu->handle);
    changed.checkedMark = item->checkedMark;
    changed.uncheckedMark = item->uncheckedMark;
    if (!(changed.type & MFT_OWNERDRAW))
        changed.data = item->data;
    *item = std::move(changed);
    return TRUE;
}

BOOL RemoveMenu(HMENU menu, UINT_PTR entry, UINT flags) {
    FoundItem item = Find(menu, entry, flags & MF_BYPOSITION);
    if (!item)
        return FALSE;
    item.menu->items.erase(item.menu->items.begin() + static_cast<ptrdiff_t>(item.index));
    return TRUE;
}

BOOL DeleteMenu(HMENU menu, UINT_PTR entry, UINT flags) {
    FoundItem item = Find(menu, entry, flags & MF_BYPOSITION);
    const HMENU submenu = item && item->submenu ? item->submenu->handle : nullptr;
    return RemoveMenu(menu, entry, flags) && (!submenu || DestroyMenu(submenu));
}

int GetMenuItemCount(HMENU handle) {
    Ref<Menu> menu = FindMenu(handle);
    return menu ? static_cast<int>(menu->items.size()) : -1;
}

UINT GetMenuItemID(HMENU menu, int position) {
    FoundItem item = Find(menu, position, true);
    return item && !item->submenu ? item->id : static_cast<UINT>(-1);
}

HMENU GetSubMenu(HMENU menu, int position) {
    FoundItem item = Find(menu, position, true);
    return item && item->submenu ? item->submenu->handle : nullptr;
}

int GetMenuString(HMENU menu, UINT entry, char* buffer, int size, UINT flags) {
    FoundItem item = Find(menu, entry, flags & MF_BYPOSITION);
    if (!item)
        return 0;
    const int length = static_cast<int>(item->text.size());
    if (!buffer || size <= 0)
        return length;
    return static_cast<int>(CopyWhatFits(item->text, buffer, size));
}

// A popup entry tells the number of its own entries in the high byte.
UINT GetMenuState(HMENU menu, UINT entry, UINT flags) {
    FoundItem item = Find(menu, entry, flags & MF_BYPOSITION);
    if (!item)
        return static_cast<UINT>(-1);
    const UINT state = item->type | item->state;
    return item->submenu
               ? (state & 0xFF) | MF_POPUP | static_cast<UINT>(item->submenu->items.size()) << 8
               : state;
}

int EnableMenuItem(HMENU menu, UINT entry, UINT flags) {
    FoundItem item = Find(menu, entry, flags & MF_BYPOSITION);
    if (!item)
        return -1;
    const UINT before = item->state & MFS_GRAYED;
    item->state = (item->state & ~MFS_GRAYED) | AvailabilityOf(flags);
    return static_cast<int>(before);
}

DWORD CheckMenuItem(HMENU menu, UINT entry, UINT flags) {
    FoundItem item = Find(menu, entry, flags & MF_BYPOSITION);
    if (!item)
        return static_cast<DWORD>(-1);
    const UINT before = item->state & MFS_CHECKED;
    item->state = (item->state & ~MFS_CHECKED) | (flags & MFS_CHECKED);
    return before;
}

BOOL SetMenuItemBitmaps(HMENU menu, UINT entry, UINT flags, HBITMAP unchecked, HBITMAP checked) {
    FoundItem item = Find(menu, entry, flags & MF_BYPOSITION);
    if (!item)
        return FALSE;
    item->uncheckedMark = unchecked;
    item->checkedMark = checked;
    return TRUE;
}

LONG GetMenuCheckMarkDimensions() {
    return MAKELONG(GetSystemMetrics(SM_CXMENUCHECK), GetSystemMetrics(SM_CYMENUCHECK));
}

BOOL GetMenuItemInfo(HMENU menu, UINT_PTR entry, BOOL byPosition, MENUITEMINFO* info) {
    FoundItem item = Find(menu, entry, byPosition);
    if (!item)
        return FALSE;
    if (info->fMask & MIIM_STATE)
        info->fState = item->state;
    if (info->fMask & MIIM_ID)
        info->wID = item->id;
    if (info->fMask & MIIM_SUBMENU)
        info->hSubMenu = item->submenu ? item->submenu->handle : nullptr;
    if (info->fMask & MIIM_CHECKMARKS) {
        info->hbmpChecked = item->checkedMark;
        info->hbmpUnchecked = item->uncheckedMark;
    }
    if (info->fMask & MIIM_DATA)
        info->dwItemData = item->data;
    if (info->fMask & MIIM_TYPE) {
        info->fType = item->type;
        if (item->type & MFT_BITMAP) {
            info->dwTypeData = reinterpret_cast<char*>(item->bitmap);
        } else if (info->dwTypeData && info->cch) {
            info->cch = static_cast<UINT>(CopyWhatFits(item->text, info->dwTypeData, info->cch));
        } else {
            info->cch = static_cast<UINT>(item->text.size());
        }
    }
    return TRUE;
}

BOOL SetMenuItemInfo(HMENU menu, UINT_PTR entry, BOOL byPosition, const MENUITEMINFO* info) {
    FoundItem item = Find(menu, entry, byPosition);
    Ref<Menu> submenu;
    if (item && info->fMask & MIIM_SUBMENU && info->hSubMenu)
        submenu = FindMenu(info->hSubMenu);
    if (!item || (info->fMask & MIIM_SUBMENU && info->hSubMenu && !submenu))
        return FALSE;
    if (submenu && WouldCircle(*item.menu, *submenu))
        return Fail<BOOL>(ERROR_INVALID_PARAMETER);
    if (info->fMask & MIIM_STATE)
        item->state = info->fState;
    if (info->fMask & MIIM_ID)
        item->id = info->wID;
    if (info->fMask & MIIM_SUBMENU)
        item->submenu = submenu;
    if (info->fMask & MIIM_CHECKMARKS) {
        item->checkedMark = info->hbmpChecked;
        item->uncheckedMark = info->hbmpUnchecked;
    }
    if (info->fMask & MIIM_DATA)
        item->data = info->dwItemData;
    if (info->fMask & MIIM_TYPE) {
        item->type = info->fType;
        if (item->type & MFT_BITMAP)
            item->bitmap = reinterpret_cast<HBITMAP>(info->dwTypeData);
        else if (!(item->type & (MFT_OWNERDRAW | MFT_SEPARATOR)) && info->dwTypeData)
            item->text = info->dwTypeData;
    }
    return TRUE;
}

BOOL SetMenuContextHelpId(HMENU handle, DWORD id) {
    Ref<Menu> menu = FindMenu(handle);
    if (!menu)
        return FALSE;
    menu->helpId = id;
    return TRUE;
}

DWORD GetMenuContextHelpId(HMENU handle) {
    Ref<Menu> menu = FindMenu(handle);
    return menu ? menu->helpId : 0;
}
