// Menus and shortcuts.
#pragma once

#include "winmsg.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Menus ---

constexpr UINT MF_BYCOMMAND = 0x0000;  // an entry is named by its command
constexpr UINT MF_BYPOSITION = 0x0400;

constexpr UINT MF_ENABLED = 0x0000;
constexpr UINT MF_GRAYED = 0x0001;
constexpr UINT MF_DISABLED = 0x0002;
constexpr UINT MF_UNCHECKED = 0x0000;
constexpr UINT MF_CHECKED = 0x0008;
constexpr UINT MF_STRING = 0x0000;
constexpr UINT MF_BITMAP = 0x0004;
constexpr UINT MF_OWNERDRAW = 0x0100;
constexpr UINT MF_POPUP = 0x0010;
constexpr UINT MF_MENUBARBREAK = 0x0020;  // begins a new column, with a line before it
constexpr UINT MF_MENUBREAK = 0x0040;
constexpr UINT MF_HILITE = 0x0080;
constexpr UINT MF_SEPARATOR = 0x0800;
constexpr UINT MF_DEFAULT = 0x1000;
constexpr UINT MF_SYSMENU = 0x2000;
constexpr UINT MF_MOUSESELECT = 0x8000;

constexpr UINT MFT_STRING = MF_STRING;
constexpr UINT MFT_BITMAP = MF_BITMAP;
constexpr UINT MFT_OWNERDRAW = MF_OWNERDRAW;
constexpr UINT MFT_MENUBARBREAK = MF_MENUBARBREAK;
constexpr UINT MFT_MENUBREAK = MF_MENUBREAK;
constexpr UINT MFT_RADIOCHECK = 0x0200;
constexpr UINT MFT_SEPARATOR = MF_SEPARATOR;
constexpr UINT MFT_RIGHTORDER = 0x2000;
constexpr UINT MFT_RIGHTJUSTIFY = 0x4000;

constexpr UINT MFS_ENABLED = MF_ENABLED;
constexpr UINT MFS_GRAYED = 0x0003;
constexpr UINT MFS_DISABLED = MFS_GRAYED;
constexpr UINT MFS_CHECKED = MF_CHECKED;
constexpr UINT MFS_HILITE = MF_HILITE;
constexpr UINT MFS_DEFAULT = MF_DEFAULT;

struct MENUITEMINFO {
    UINT cbSize;
    UINT fMask;
    UINT fType;
    UINT fState;
    UINT wID;
    HMENU hSubMenu;
    HBITMAP hbmpChecked;
    HBITMAP hbmpUnchecked;
    ULONG_PTR dwItemData;
    char* dwTypeData;  // text, or a bitmap's handle
    UINT cch;          // of the text; with a null text, the answer is its length
};
constexpr UINT MIIM_STATE = 0x01;
constexpr UINT MIIM_ID = 0x02;
constexpr UINT MIIM_SUBMENU = 0x04;
constexpr UINT MIIM_CHECKMARKS = 0x08;
constexpr UINT MIIM_TYPE = 0x10;
constexpr UINT MIIM_DATA = 0x20;

HMENU CreateMenu();       // a bar
HMENU CreatePopupMenu();  // what drops from it
HMENU LoadMenu(HINSTANCE module, const char* name);
BOOL DestroyMenu(HMENU menu);  // with its submenus

HMENU GetMenu(HWND window);
BOOL SetMenu(HWND window, HMENU menu);  // the old one stays, and belongs to the caller
BOOL DrawMenuBar(HWND window);

// The window's own copy, which may be changed; `revert` gives it up again.
HMENU GetSystemMenu(HWND window, BOOL revert);

// `id` is a command, or the submenu of an MF_POPUP entry; `item` what its flags say, or a bitmap.
// An entry to insert before that isn't there means the end.
BOOL InsertMenu(HMENU menu, UINT_PTR before, UINT flags, UINT_PTR id, const char* item);
BOOL AppendMenu(HMENU menu, UINT flags, UINT_PTR id, const char* item);
BOOL ModifyMenu(HMENU menu, UINT_PTR entry, UINT flags, UINT_PTR id, const char* item);
BOOL RemoveMenu(HMENU menu, UINT_PTR entry, UINT flags);  // its submenu lives on
BOOL DeleteMenu(HMENU menu, UINT_PTR entry, UINT flags);

// -1 when there is no such entry.
int GetMenuItemCount(HMENU menu);
UINT GetMenuItemID(HMENU menu, int position);
HMENU GetSubMenu(HMENU menu, int position);
int GetMenuString(HMENU menu, UINT entry, char* buffer, int size, UINT flags);
UINT GetMenuState(HMENU menu, UINT entry, UINT flags);

// Both return the state before.
int EnableMenuItem(HMENU menu, UINT entry, UINT flags);
DWORD CheckMenuItem(HMENU menu, UINT entry, UINT flags);

BOOL SetMenuItemBitmaps(HMENU menu, UINT entry, UINT flags, HBITMAP unchecked, HBITMAP checked);
LONG GetMenuCheckMarkDimensions();  // the width in the low word
BOOL GetMenuItemInfo(HMENU menu, UINT_PTR entry, BOOL byPosition, MENUITEMINFO* info);
BOOL SetMenuItemInfo(HMENU menu, UINT_PTR entry, BOOL byPosition, const MENUITEMINFO* info);
BOOL SetMenuContextHelpId(HMENU menu, DWORD id);
DWORD GetMenuContextHelpId(HMENU menu);

// Shows a popup menu at a place of the screen and waits until something is chosen. That is posted
// to the window as WM_COMMAND or, with TPM_RETURNCMD, is the result. The rectangle isn't used.
int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int reserved, HWND window,
                   const RECT* area);
constexpr UINT TPM_LEFTBUTTON = 0x0000;
constexpr UINT TPM_RIGHTBUTTON = 0x0002;
constexpr UINT TPM_LEFTALIGN = 0x0000;
constexpr UINT TPM_CENTERALIGN = 0x0004;
constexpr UINT TPM_RIGHTALIGN = 0x0008;
constexpr UINT TPM_TOPALIGN = 0x0000;
constexpr UINT TPM_VCENTERALIGN = 0x0010;
constexpr UINT TPM_BOTTOMALIGN = 0x0020;
constexpr UINT TPM_RETURNCMD = 0x0100;

// --- Shortcuts ---

struct ACCEL {
    BYTE fVirt;
    WORD key;  // a virtual key with FVIRTKEY, otherwise a character
    WORD cmd;
};
static_assert(sizeof(ACCEL) == 6);
constexpr BYTE FVIRTKEY = 0x01;
constexpr BYTE FNOINVERT = 0x02;
constexpr BYTE FSHIFT = 0x04;
constexpr BYTE FCONTROL = 0x08;
constexpr BYTE FALT = 0x10;

HACCEL LoadAccelerators(HINSTANCE module, const char* name);
HACCEL CreateAcceleratorTable(const ACCEL* entries, int count);
int CopyAcceleratorTable(HACCEL table, ACCEL* entries, int count);  // without entries: their number
BOOL DestroyAcceleratorTable(HACCEL table);

// Sends the command of a key to the window, and answers whether there was one.
int TranslateAccelerator(HWND window, HACCEL table, const MSG* message);

}  // extern "C"
#pragma GCC visibility pop
