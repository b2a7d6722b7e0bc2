// Dialogs, and documents within a frame.
#pragma once

#include "winwindow.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Dialogs ---

// True when it has handled the message; a result then stands in the word DWL_MSGRESULT.
using DLGPROC = INT_PTR (*)(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Words of a dialog, for GetWindowLong.
constexpr int DWL_MSGRESULT = 0;
constexpr int DWL_DLGPROC = 4;
constexpr int DWL_USER = 8;

constexpr DWORD DS_ABSALIGN = 0x0001;
constexpr DWORD DS_SYSMODAL = 0x0002;
constexpr DWORD DS_3DLOOK = 0x0004;
constexpr DWORD DS_FIXEDSYS = 0x0008;
constexpr DWORD DS_NOFAILCREATE = 0x0010;
constexpr DWORD DS_LOCALEDIT = 0x0020;
constexpr DWORD DS_SETFONT = 0x0040;
constexpr DWORD DS_MODALFRAME = 0x0080;
constexpr DWORD DS_NOIDLEMSG = 0x0100;
constexpr DWORD DS_SETFOREGROUND = 0x0200;
constexpr DWORD DS_CONTROL = 0x0400;
constexpr DWORD DS_CENTER = 0x0800;
constexpr DWORD DS_CENTERMOUSE = 0x1000;
constexpr DWORD DS_CONTEXTHELP = 0x2000;

// The head of a template, on 2 bytes and without gaps; menu, class, title and font follow. Then
// come the controls, each at a multiple of 4 bytes from the start.
#pragma pack(push, 2)
struct DLGTEMPLATE {
    DWORD style;
    DWORD dwExtendedStyle;
    WORD cdit;
    SHORT x;
    SHORT y;
    SHORT cx;
    SHORT cy;
};
struct DLGITEMTEMPLATE {
    DWORD style;
    DWORD dwExtendedStyle;
    SHORT x;
    SHORT y;
    SHORT cx;
    SHORT cy;
    WORD id;
};
#pragma pack(pop)
static_assert(sizeof(DLGTEMPLATE) == 18 && sizeof(DLGITEMTEMPLATE) == 18);

// The value reaches the procedure with WM_INITDIALOG, which answers whether the system sets the
// focus.
HWND CreateDialogParam(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure,
                       LPARAM value);
HWND CreateDialogIndirectParam(HINSTANCE module, const DLGTEMPLATE* pattern, HWND owner,
                               DLGPROC procedure, LPARAM value);

// The same, waiting for EndDialog, whose result is theirs; -1 when the dialog can't be made.
INT_PTR DialogBoxParam(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure,
                       LPARAM value);
INT_PTR DialogBoxIndirectParam(HINSTANCE module, const DLGTEMPLATE* pattern, HWND owner,
                               DLGPROC procedure, LPARAM value);
BOOL EndDialog(HWND dialog, INT_PTR result);
LRESULT DefDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Moves the focus and presses buttons as the keys of a message say. A message that it returns true
// for isn't to be dispatched.
BOOL IsDialogMessage(HWND dialog, MSG* message);
HWND GetNextDlgTabItem(HWND dialog, HWND control, BOOL previous);
HWND GetNextDlgGroupItem(HWND dialog, HWND control, BOOL previous);

HWND GetDlgItem(HWND dialog, int id);
int GetDlgCtrlID(HWND control);
BOOL SetDlgItemText(HWND dialog, int id, const char* text);
LRESULT SendDlgItemMessage(HWND dialog, int id, UINT message, WPARAM wParam, LPARAM lParam);
BOOL CheckDlgButton(HWND dialog, int id, UINT state);
UINT IsDlgButtonChecked(HWND dialog, int id);
BOOL CheckRadioButton(HWND dialog, int first, int last, int checked);

// The size of a character of the system's font: a unit is a quarter of its width, in the low word,
// and an eighth of its height.
LONG GetDialogBaseUnits();

constexpr UINT DM_GETDEFID = WM_USER;  // the number in the low word, DC_HASDEFID in the high one
constexpr UINT DM_SETDEFID = WM_USER + 1;
constexpr WORD DC_HASDEFID = 0x534B;

// --- Documents ---

struct CLIENTCREATESTRUCT {
    HANDLE hWindowMenu;
    UINT idFirstChild;
};
constexpr DWORD MDIS_ALLCHILDSTYLES = 1;
constexpr UINT MDITILE_VERTICAL = 0;
constexpr UINT MDITILE_HORIZONTAL = 1;
constexpr UINT MDITILE_SKIPDISABLED = 2;

HWND CreateMDIWindow(const char* type, const char* title, DWORD style, int x, int y, int width,
                     int height, HWND client, HINSTANCE module, LPARAM value);
LRESULT DefFrameProc(HWND frame, HWND client, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT DefMDIChildProc(HWND child, UINT message, WPARAM wParam, LPARAM lParam);
BOOL TranslateMDISysAccel(HWND client, MSG* message);

}  // extern "C"
#pragma GCC visibility pop
