// A message as the library passes it on.
#pragma once

#include "vforward.h"
#include "windef.h"

#pragma GCC visibility push(default)

struct VMessage {
    VMessage() = default;
    explicit VMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0)
        : message(message), wParam(wParam), lParam(lParam) {}
    explicit VMessage(const MSG& message);
    MSG GetMSG() const;

    // Of WM_COMMAND and WM_NOTIFY: who reports, and what. The handle is null for menus and
    // accelerators, whose codes are 0 and 1.
    unsigned short GetControlID() const { return LOWORD(wParam); }
    HWND GetControlHandle() const;
    VNotify GetCommandCode() const;

    // Of mouse messages: where in the window's client area. Of WM_MOVE: where that is now.
    VPoint GetPoint() const;

    // Of WM_MENUSELECT: the menu, and its entry by ID, or by position when the flags contain
    // MF_POPUP.
    HMENU GetMenuHandle() const { return reinterpret_cast<HMENU>(lParam); }
    unsigned short GetMenuID() const { return LOWORD(wParam); }
    unsigned short GetMenuFlags() const { return HIWORD(wParam); }
    bool GetMenuClosed() const { return HIWORD(wParam) == 0xFFFF && !lParam; }

    HWND window = nullptr;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;

    // When it was posted, and where the pointer was on the screen; 0 for messages that were sent.
    DWORD time = 0;
    int x = 0;
    int y = 0;
};

struct VMessageFilter;

// What a message filter gets: the message, which it may change, and what it was installed with.
struct VMessageFilterData : VMessage {
    unsigned long data = 0;  // from whoever had the filters called, 0 for fetched messages
    void* userData = nullptr;
    VMessageFilter* filter = nullptr;
    VClassPerThreadData* threadData = nullptr;
};

#pragma GCC visibility pop
