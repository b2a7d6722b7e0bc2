// Dialogs about objects.
#pragma once

#include "objbase.h"

constexpr DWORD BZ_DISABLECANCELBUTTON = 1;
constexpr DWORD BZ_DISABLESWITCHTOBUTTON = 2;
constexpr DWORD BZ_DISABLERETRYBUTTON = 4;
constexpr DWORD BZ_NOTRESPONDINGDIALOG = 8;

constexpr UINT OLEUI_OK = 1;
constexpr UINT OLEUI_CANCEL = 2;
constexpr UINT OLEUI_BZERR_HTASKINVALID = 116;
constexpr UINT OLEUI_BZ_SWITCHTOSELECTED = 117;
constexpr UINT OLEUI_BZ_RETRYSELECTED = 118;
constexpr UINT OLEUI_BZ_CALLUNBLOCKED = 119;

struct OLEUIBUSY {
    DWORD cbStruct;
    DWORD dwFlags;
    HWND hWndOwner;
    const char* lpszCaption;
    UINT (*lpfnHook)(HWND, UINT, WPARAM, LPARAM);
    LPARAM lCustData;
    HINSTANCE hInstance;
    const char* lpszTemplate;
    HRSRC hResource;
    HTASK hTask;
    HWND* lphWndDialog;  // gets the dialog's window while it is shown
};

#pragma GCC visibility push(default)
extern "C" {

// Tells that another program is busy, or doesn't respond, and asks what to do:
// OLEUI_BZ_RETRYSELECTED or OLEUI_CANCEL. OLEUI_BZ_CALLUNBLOCKED when the call that a message
// filter is asked about has returned meanwhile, and OLEUI_BZERR_HTASKINVALID when the program has
// ended. Nobody can be sent to another program's windows, and hooks and templates aren't asked.
UINT OleUIBusy(OLEUIBUSY* busy);
}
#pragma GCC visibility pop
