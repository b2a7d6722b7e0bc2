// Property sheets and wizards: dialogs as pages of one window.
#pragma once

#include "winuser.h"

#pragma GCC visibility push(default)
extern "C" {

using HPROPSHEETPAGE = struct PropertySheetPageHandle*;

struct PROPSHEETPAGE {
    DWORD dwSize;
    DWORD dwFlags;
    HINSTANCE hInstance;
    union {
        const char* pszTemplate;
        const DLGTEMPLATE* pResource;  // with PSP_DLGINDIRECT
    };
    union {
        HICON hIcon;          // with PSP_USEHICON
        const char* pszIcon;  // with PSP_USEICONID
    };
    const char* pszTitle;  // with PSP_USETITLE; else the dialog's caption
    DLGPROC pfnDlgProc;
    LPARAM lParam;  // comes with the page's WM_INITDIALOG, in a copy of this structure
    UINT (*pfnCallback)(HWND, UINT message, PROPSHEETPAGE* description);  // with PSP_USECALLBACK
    UINT* pcRefParent;
};
constexpr DWORD PSP_DEFAULT = 0x00;
constexpr DWORD PSP_DLGINDIRECT = 0x01;
constexpr DWORD PSP_USEHICON = 0x02;
constexpr DWORD PSP_USEICONID = 0x04;
constexpr DWORD PSP_USETITLE = 0x08;
constexpr DWORD PSP_HASHELP = 0x20;
constexpr DWORD PSP_USECALLBACK = 0x80;

// To the page's function: it is about to be made, which only goes on if the answer isn't 0, or it
// is no longer needed.
constexpr UINT PSPCB_RELEASE = 1;
constexpr UINT PSPCB_CREATE = 2;

struct PROPSHEETHEADER {
    DWORD dwSize;
    DWORD dwFlags;
    HWND hwndParent;
    HINSTANCE hInstance;
    union {
        HICON hIcon;
        const char* pszIcon;
    };
    const char* pszCaption;
    UINT nPages;
    union {
        UINT nStartPage;
        const char* pStartPage;  // its title, with PSH_USEPSTARTPAGE
    };
    union {
        const PROPSHEETPAGE* ppsp;  // with PSH_PROPSHEETPAGE
        HPROPSHEETPAGE* phpage;
    };
    int (*pfnCallback)(HWND sheet, UINT message, LPARAM lParam);
};
constexpr DWORD PSH_DEFAULT = 0x0000;
constexpr DWORD PSH_PROPTITLE = 0x0001;
constexpr DWORD PSH_USEHICON = 0x0002;
constexpr DWORD PSH_USEICONID = 0x0004;
constexpr DWORD PSH_PROPSHEETPAGE = 0x0008;
constexpr DWORD PSH_WIZARD = 0x0020;
constexpr DWORD PSH_USEPSTARTPAGE = 0x0040;
constexpr DWORD PSH_NOAPPLYNOW = 0x0080;
constexpr DWORD PSH_HASHELP = 0x0200;
constexpr DWORD PSH_MODELESS = 0x0400;

// The page belongs to the sheet that it is given to.
HPROPSHEETPAGE CreatePropertySheetPage(const PROPSHEETPAGE* page);
BOOL DestroyPropertySheetPage(HPROPSHEETPAGE page);

// Shows a sheet. With PSH_MODELESS the answer is its window, else it comes at the end: positive
// when changes were saved, 0 when not, -1 on failure; or one of the two below.
INT_PTR PropertySheet(const PROPSHEETHEADER* sheet);
constexpr INT_PTR ID_PSRESTARTWINDOWS = 2;
constexpr INT_PTR ID_PSREBOOTSYSTEM = 3;

// To sheets.
constexpr UINT PSM_SETCURSEL = WM_USER + 101;
constexpr UINT PSM_REMOVEPAGE = WM_USER + 102;
constexpr UINT PSM_ADDPAGE = WM_USER + 103;
constexpr UINT PSM_CHANGED = WM_USER + 104;
constexpr UINT PSM_RESTARTWINDOWS = WM_USER + 105;
constexpr UINT PSM_REBOOTSYSTEM = WM_USER + 106;
constexpr UINT PSM_CANCELTOCLOSE = WM_USER + 107;
constexpr UINT PSM_QUERYSIBLINGS = WM_USER + 108;
constexpr UINT PSM_UNCHANGED = WM_USER + 109;
constexpr UINT PSM_APPLY = WM_USER + 110;
constexpr UINT PSM_SETTITLE = WM_USER + 111;
constexpr UINT PSM_SETWIZBUTTONS = WM_USER + 112;
constexpr UINT PSM_PRESSBUTTON = WM_USER + 113;
constexpr UINT PSM_SETCURSELID = WM_USER + 114;
constexpr UINT PSM_SETFINISHTEXT = WM_USER + 115;
constexpr UINT PSM_GETTABCONTROL = WM_USER + 116;
constexpr UINT PSM_ISDIALOGMESSAGE = WM_USER + 117;
constexpr UINT PSM_GETCURRENTPAGEHWND = WM_USER + 118;

constexpr WPARAM PSBTN_BACK = 0;
constexpr WPARAM PSBTN_NEXT = 1;
constexpr WPARAM PSBTN_FINISH = 2;
constexpr WPARAM PSBTN_OK = 3;
constexpr WPARAM PSBTN_APPLYNOW = 4;
constexpr WPARAM PSBTN_CANCEL = 5;
constexpr WPARAM PSBTN_HELP = 6;

constexpr LPARAM PSWIZB_BACK = 1;
constexpr LPARAM PSWIZB_NEXT = 2;
constexpr LPARAM PSWIZB_FINISH = 4;
constexpr LPARAM PSWIZB_DISABLEDFINISH = 8;

// To pages, by WM_NOTIFY.
struct PSHNOTIFY {
    NMHDR hdr;
    LPARAM lParam;
};
constexpr UINT PSN_SETACTIVE = 0U - 200;
constexpr UINT PSN_KILLACTIVE = 0U - 201;
constexpr UINT PSN_APPLY = 0U - 202;
constexpr UINT PSN_RESET = 0U - 203;
constexpr UINT PSN_HELP = 0U - 205;
constexpr UINT PSN_WIZBACK = 0U - 206;
constexpr UINT PSN_WIZNEXT = 0U - 207;
constexpr UINT PSN_WIZFINISH = 0U - 208;
constexpr UINT PSN_QUERYCANCEL = 0U - 209;

constexpr LONG_PTR PSNRET_NOERROR = 0;
constexpr LONG_PTR PSNRET_INVALID = 1;
}
#pragma GCC visibility pop
