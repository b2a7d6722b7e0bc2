// Message queues, input, message boxes; cursors, icons and the system's colours and sizes. Windows,
// menus, dialogs and controls have headers of their own, which come with this one.
#pragma once

#include "winctl.h"
#include "windlg.h"
#include "winmenu.h"
#include "winmsg.h"
#include "winwindow.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Messages ---

// The number for a name, 0xC000 to 0xFFFF, the same for all who ask.
UINT RegisterWindowMessage(const char* name);

// Both take a message off the thread's queue, and serve those that other threads send meanwhile.
// Messages come in this order: posted ones, then what the person did. A window, or a range of
// numbers unless both are 0, leaves the others waiting. GetMessage waits for one and answers 0 for
// WM_QUIT and -1 on failure; PeekMessage answers whether there was one, and with PM_NOREMOVE leaves
// it there.
BOOL GetMessage(MSG* message, HWND window, UINT first, UINT last);
BOOL PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove);
constexpr UINT PM_NOREMOVE = 0;
constexpr UINT PM_REMOVE = 1;

// Waits until something comes that no call has looked at yet.
BOOL WaitMessage();

// What may come, for MsgWaitForMultipleObjects.
constexpr DWORD QS_KEY = 0x01;
constexpr DWORD QS_MOUSEMOVE = 0x02;
constexpr DWORD QS_MOUSEBUTTON = 0x04;
constexpr DWORD QS_POSTMESSAGE = 0x08;
constexpr DWORD QS_TIMER = 0x10;
constexpr DWORD QS_PAINT = 0x20;
constexpr DWORD QS_SENDMESSAGE = 0x40;
constexpr DWORD QS_INPUT = QS_KEY | QS_MOUSEMOVE | QS_MOUSEBUTTON;
constexpr DWORD QS_ALLINPUT = 0x7F;

// Waits as WaitForSingleObject does, for one of the objects or for input as WaitMessage does; the
// answer for input is WAIT_OBJECT_0 + count. Objects go first. It can't wait for all of them.
DWORD MsgWaitForMultipleObjects(DWORD count, const HANDLE* objects, BOOL all, DWORD milliseconds,
                                DWORD wakeMask);

// Posts a message without a window, also to a thread that has fetched none yet.
BOOL PostThreadMessage(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam);

// For a pressed key: posts what it types as WM_CHAR or WM_SYSCHAR. True for all messages of keys.
BOOL TranslateMessage(const MSG* message);

// Has the window's procedure, or the timer's, handle it.
LRESULT DispatchMessage(const MSG* message);

// Has the procedure of a window handle a message, and waits for that, also when it belongs to
// another thread. HWND_BROADCAST means all top-level windows.
LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
BOOL PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
#define HWND_BROADCAST (reinterpret_cast<HWND>(0xFFFFl))

// GetMessage answers WM_QUIT when nothing else has been posted any more.
void PostQuitMessage(int code);

// When the message was posted that the thread took last, by the clock of GetTickCount.
LONG GetMessageTime();

// Whether the thread is handling a message that another one sent and waits for.
BOOL InSendMessage();

// Lets that thread go on at once; false when nobody waits.
BOOL ReplyMessage(LRESULT result);

// --- Hooks ---

constexpr int WH_GETMESSAGE = 3;
constexpr int HC_ACTION = 0;

using HOOKPROC = LRESULT (*)(int code, WPARAM wParam, LPARAM lParam);

// Calls the procedure for every message that the thread takes off its queue, in whichever loop.
// wParam is PM_REMOVE or PM_NOREMOVE, lParam a MSG that may be changed. Newer hooks come first and
// call the others by CallNextHookEx. Only WH_GETMESSAGE exists, and only for the calling thread.
HHOOK SetWindowsHookEx(int type, HOOKPROC procedure, HINSTANCE module, DWORD thread);
BOOL UnhookWindowsHookEx(HHOOK hook);
LRESULT CallNextHookEx(HHOOK hook, int code, WPARAM wParam, LPARAM lParam);

// --- Input ---

// Makes two threads share keys, focus and capture, or ends that.
BOOL AttachThreadInput(DWORD thread, DWORD to, BOOL attach);

// Negative while the key is down, as of the last message that the thread took; odd when it is
// toggled.
SHORT GetKeyState(int key);

// The same as of now.
SHORT GetAsyncKeyState(int key);

// Eight digits: the locale that the keyboard is made for. The buffer holds 9 characters.
BOOL GetKeyboardLayoutName(char* name);

// Keys have the codes of their letters and digits, or one of these. VK_LBUTTON, VK_RBUTTON and
// VK_MBUTTON stand for the buttons of the mouse.
constexpr int VK_LBUTTON = 0x01;
constexpr int VK_RBUTTON = 0x02;
constexpr int VK_CANCEL = 0x03;
constexpr int VK_MBUTTON = 0x04;
constexpr int VK_BACK = 0x08;
constexpr int VK_TAB = 0x09;
constexpr int VK_CLEAR = 0x0C;
constexpr int VK_RETURN = 0x0D;
constexpr int VK_SHIFT = 0x10;
constexpr int VK_CONTROL = 0x11;
constexpr int VK_MENU = 0x12;
constexpr int VK_PAUSE = 0x13;
constexpr int VK_CAPITAL = 0x14;
constexpr int VK_ESCAPE = 0x1B;
constexpr int VK_SPACE = 0x20;
constexpr int VK_PRIOR = 0x21;
constexpr int VK_NEXT = 0x22;
constexpr int VK_END = 0x23;
constexpr int VK_HOME = 0x24;
constexpr int VK_LEFT = 0x25;
constexpr int VK_UP = 0x26;
constexpr int VK_RIGHT = 0x27;
constexpr int VK_DOWN = 0x28;
constexpr int VK_SELECT = 0x29;
constexpr int VK_PRINT = 0x2A;
constexpr int VK_SNAPSHOT = 0x2C;
constexpr int VK_INSERT = 0x2D;
constexpr int VK_DELETE = 0x2E;
constexpr int VK_HELP = 0x2F;
constexpr int VK_LWIN = 0x5B;
constexpr int VK_RWIN = 0x5C;
constexpr int VK_APPS = 0x5D;
constexpr int VK_NUMPAD0 = 0x60;
constexpr int VK_NUMPAD1 = 0x61;
constexpr int VK_NUMPAD2 = 0x62;
constexpr int VK_NUMPAD3 = 0x63;
constexpr int VK_NUMPAD4 = 0x64;
constexpr int VK_NUMPAD5 = 0x65;
constexpr int VK_NUMPAD6 = 0x66;
constexpr int VK_NUMPAD7 = 0x67;
constexpr int VK_NUMPAD8 = 0x68;
constexpr int VK_NUMPAD9 = 0x69;
constexpr int VK_MULTIPLY = 0x6A;
constexpr int VK_ADD = 0x6B;
constexpr int VK_SEPARATOR = 0x6C;
constexpr int VK_SUBTRACT = 0x6D;
constexpr int VK_DECIMAL = 0x6E;
constexpr int VK_DIVIDE = 0x6F;
constexpr int VK_F1 = 0x70;
constexpr int VK_F2 = 0x71;
constexpr int VK_F3 = 0x72;
constexpr int VK_F4 = 0x73;
constexpr int VK_F5 = 0x74;
constexpr int VK_F6 = 0x75;
constexpr int VK_F7 = 0x76;
constexpr int VK_F8 = 0x77;
constexpr int VK_F9 = 0x78;
constexpr int VK_F10 = 0x79;
constexpr int VK_F11 = 0x7A;
constexpr int VK_F12 = 0x7B;
constexpr int VK_F24 = 0x87;
constexpr int VK_NUMLOCK = 0x90;
constexpr int VK_SCROLL = 0x91;
constexpr int VK_OEM_1 = 0xBA;
constexpr int VK_OEM_PLUS = 0xBB;
constexpr int VK_OEM_COMMA = 0xBC;
constexpr int VK_OEM_MINUS = 0xBD;
constexpr int VK_OEM_PERIOD = 0xBE;
constexpr int VK_OEM_2 = 0xBF;
constexpr int VK_OEM_3 = 0xC0;
constexpr int VK_OEM_4 = 0xDB;
constexpr int VK_OEM_5 = 0xDC;
constexpr int VK_OEM_6 = 0xDD;
constexpr int VK_OEM_7 = 0xDE;
constexpr int VK_OEM_102 = 0xE2;

// --- Message boxes ---

constexpr UINT MB_OK = 0;
constexpr UINT MB_OKCANCEL = 1;
constexpr UINT MB_ABORTRETRYIGNORE = 2;
constexpr UINT MB_YESNOCANCEL = 3;
constexpr UINT MB_YESNO = 4;
constexpr UINT MB_RETRYCANCEL = 5;
constexpr UINT MB_ICONHAND = 0x10;
constexpr UINT MB_ICONQUESTION = 0x20;
constexpr UINT MB_ICONEXCLAMATION = 0x30;
constexpr UINT MB_ICONASTERISK = 0x40;
constexpr UINT MB_ICONERROR = MB_ICONHAND;
constexpr UINT MB_ICONSTOP = MB_ICONHAND;
constexpr UINT MB_ICONWARNING = MB_ICONEXCLAMATION;
constexpr UINT MB_ICONINFORMATION = MB_ICONASTERISK;
constexpr UINT MB_DEFBUTTON1 = 0;
constexpr UINT MB_DEFBUTTON2 = 0x100;
constexpr UINT MB_DEFBUTTON3 = 0x200;
constexpr UINT MB_DEFBUTTON4 = 0x300;
constexpr UINT MB_APPLMODAL = 0;
constexpr UINT MB_SYSTEMMODAL = 0x1000;
constexpr UINT MB_TASKMODAL = 0x2000;
constexpr UINT MB_SETFOREGROUND = 0x10000;

constexpr int IDOK = 1;
constexpr int IDCANCEL = 2;
constexpr int IDABORT = 3;
constexpr int IDRETRY = 4;
constexpr int IDIGNORE = 5;
constexpr int IDYES = 6;
constexpr int IDNO = 7;
constexpr int IDCLOSE = 8;
constexpr int IDHELP = 9;

// Asks on the terminal and returns the number of the chosen button. Without a terminal the default
// button is chosen, and the error stream tells so. 0 for a style without such buttons.
int MessageBox(HWND owner, const char* text, const char* caption, UINT style);

// A short sound, whatever the style.
BOOL MessageBeep(UINT style);

// --- Strings and other resources ---

#define RT_CURSOR MAKEINTRESOURCE(1)
#define RT_BITMAP MAKEINTRESOURCE(2)
#define RT_ICON MAKEINTRESOURCE(3)
#define RT_MENU MAKEINTRESOURCE(4)
#define RT_DIALOG MAKEINTRESOURCE(5)
#define RT_STRING MAKEINTRESOURCE(6)
#define RT_ACCELERATOR MAKEINTRESOURCE(9)
#define RT_RCDATA MAKEINTRESOURCE(10)
#define RT_MESSAGETABLE MAKEINTRESOURCE(11)
#define RT_GROUP_CURSOR MAKEINTRESOURCE(12)
#define RT_GROUP_ICON MAKEINTRESOURCE(14)
#define RT_VERSION MAKEINTRESOURCE(16)

// Copies a text of the module's string table, cut at size - 1, and returns its length; 0 and an
// empty text when there is none.
int LoadString(HINSTANCE module, UINT id, char* buffer, int size);

// --- Icons and cursors ---

// Both are the same thing: any function takes either.
struct ICONINFO {
    BOOL fIcon;  // false for a cursor
    DWORD xHotspot;
    DWORD yHotspot;
    HBITMAP hbmMask;   // white where the icon is transparent; see below
    HBITMAP hbmColor;  // black there, since other colours invert what is under the icon
};

// Without hbmColor the icon is black and white: the mask has twice its height, and holds the
// picture in its lower half. Both calls copy the bitmaps: GetIconInfo's belong to the caller.
HICON CreateIconIndirect(const ICONINFO* info);
BOOL GetIconInfo(HICON icon, ICONINFO* info);

// Those that are shared, because they belong to the system or a module, stay.
BOOL DestroyIcon(HICON icon);
BOOL DestroyCursor(HCURSOR cursor);

// In the size of the system's icons, whatever the icon's own is.
BOOL DrawIcon(HDC dc, int x, int y, HICON icon);

// A width or height of 0 stands for the icon's own, or with DI_DEFAULTSIZE for that of the system's
// icons. A brush fills the background first, without a flicker. No icon has steps.
BOOL DrawIconEx(HDC dc, int x, int y, HICON icon, int width, int height, UINT step,
                HBRUSH background, UINT flags);
constexpr UINT DI_MASK = 1;
constexpr UINT DI_IMAGE = 2;
constexpr UINT DI_NORMAL = DI_MASK | DI_IMAGE;
constexpr UINT DI_DEFAULTSIZE = 8;

// From a module's resources, or the system's own without a module. Bitmaps belong to the caller;
// icons and cursors have the system's size, and everybody who asks shares them.
HBITMAP LoadBitmap(HINSTANCE module, const char* name);
HICON LoadIcon(HINSTANCE module, const char* name);
HCURSOR LoadCursor(HINSTANCE module, const char* name);

// The same in any size and always for the caller alone; also icons and cursors from files. Of
// several images the nearest one is taken, and stretched. A width or height of 0 stands for the
// image's own.
HANDLE LoadImage(HINSTANCE module, const char* name, UINT type, int width, int height, UINT flags);
constexpr UINT IMAGE_BITMAP = 0;
constexpr UINT IMAGE_ICON = 1;
constexpr UINT IMAGE_CURSOR = 2;
constexpr UINT LR_MONOCHROME = 0x0001;
constexpr UINT LR_COLOR = 0x0002;
constexpr UINT LR_LOADFROMFILE = 0x0010;
constexpr UINT LR_DEFAULTSIZE = 0x0040;      // icons and cursors: 0 stands for the system's size
constexpr UINT LR_LOADMAP3DCOLORS = 0x1000;  // three grays become the colours of buttons
constexpr UINT LR_SHARED =
    0x8000;  // icons and cursors of modules: one for all, which stays for ever

// An icon of a program, a library or an ICO file, whose images all count as icons; null when there
// are fewer. The index -1 asks for their number instead.
HICON ExtractIcon(HINSTANCE module, const char* file, UINT index);

#define IDI_APPLICATION MAKEINTRESOURCE(32512)
#define IDI_HAND MAKEINTRESOURCE(32513)
#define IDI_QUESTION MAKEINTRESOURCE(32514)
#define IDI_EXCLAMATION MAKEINTRESOURCE(32515)
#define IDI_ASTERISK MAKEINTRESOURCE(32516)

#define IDC_ARROW MAKEINTRESOURCE(32512)
#define IDC_IBEAM MAKEINTRESOURCE(32513)
#define IDC_WAIT MAKEINTRESOURCE(32514)
#define IDC_CROSS MAKEINTRESOURCE(32515)
#define IDC_SIZENWSE MAKEINTRESOURCE(32642)
#define IDC_SIZENESW MAKEINTRESOURCE(32643)
#define IDC_SIZEWE MAKEINTRESOURCE(32644)
#define IDC_SIZENS MAKEINTRESOURCE(32645)
#define IDC_SIZEALL MAKEINTRESOURCE(32646)
#define IDC_NO MAKEINTRESOURCE(32648)
#define IDC_APPSTARTING MAKEINTRESOURCE(32650)
#define IDC_HELP MAKEINTRESOURCE(32651)

// Buttons of captions and scroll bars, also pressed and inactive, and other pieces of windows.
#define OBM_LFARROWI MAKEINTRESOURCE(32734)
#define OBM_RGARROWI MAKEINTRESOURCE(32735)
#define OBM_DNARROWI MAKEINTRESOURCE(32736)
#define OBM_UPARROWI MAKEINTRESOURCE(32737)
#define OBM_COMBO MAKEINTRESOURCE(32738)
#define OBM_MNARROW MAKEINTRESOURCE(32739)
#define OBM_LFARROWD MAKEINTRESOURCE(32740)
#define OBM_RGARROWD MAKEINTRESOURCE(32741)
#define OBM_DNARROWD MAKEINTRESOURCE(32742)
#define OBM_UPARROWD MAKEINTRESOURCE(32743)
#define OBM_RESTORED MAKEINTRESOURCE(32744)
#define OBM_ZOOMD MAKEINTRESOURCE(32745)
#define OBM_REDUCED MAKEINTRESOURCE(32746)
#define OBM_RESTORE MAKEINTRESOURCE(32747)
#define OBM_ZOOM MAKEINTRESOURCE(32748)
#define OBM_REDUCE MAKEINTRESOURCE(32749)
#define OBM_LFARROW MAKEINTRESOURCE(32750)
#define OBM_RGARROW MAKEINTRESOURCE(32751)
#define OBM_DNARROW MAKEINTRESOURCE(32752)
#define OBM_UPARROW MAKEINTRESOURCE(32753)
#define OBM_CLOSE MAKEINTRESOURCE(32754)
#define OBM_BTNCORNERS MAKEINTRESOURCE(32758)
#define OBM_CHECKBOXES MAKEINTRESOURCE(32759)  // 4 columns of 3 kinds
#define OBM_CHECK MAKEINTRESOURCE(32760)
#define OBM_BTSIZE MAKEINTRESOURCE(32761)
#define OBM_SIZE MAKEINTRESOURCE(32766)

// A bitmap like another one, stretched to a size; a width or height of 0 keeps its own.
HANDLE CopyImage(HANDLE image, UINT type, int width, int height, UINT flags);

// --- The pointer ---

// The process has one pointer. Its shape is the cursor, or nothing when that is null; the previous
// one comes back.
HCURSOR SetCursor(HCURSOR cursor);
HCURSOR GetCursor();

// Shows the pointer as long as it was shown no less often than it was hidden; returns the
// difference.
int ShowCursor(BOOL show);

BOOL GetCursorPos(POINT* position);
BOOL SetCursorPos(int x, int y);

// Keeps the pointer inside a rectangle of the screen; null lets it go.
BOOL ClipCursor(const RECT* area);
BOOL GetClipCursor(RECT* area);

// --- System colours and sizes ---

constexpr int COLOR_SCROLLBAR = 0;
constexpr int COLOR_BACKGROUND = 1;
constexpr int COLOR_ACTIVECAPTION = 2;
constexpr int COLOR_INACTIVECAPTION = 3;
constexpr int COLOR_MENU = 4;
constexpr int COLOR_WINDOW = 5;
constexpr int COLOR_WINDOWFRAME = 6;
constexpr int COLOR_MENUTEXT = 7;
constexpr int COLOR_WINDOWTEXT = 8;
constexpr int COLOR_CAPTIONTEXT = 9;
constexpr int COLOR_ACTIVEBORDER = 10;
constexpr int COLOR_INACTIVEBORDER = 11;
constexpr int COLOR_APPWORKSPACE = 12;
constexpr int COLOR_HIGHLIGHT = 13;
constexpr int COLOR_HIGHLIGHTTEXT = 14;
constexpr int COLOR_BTNFACE = 15;
constexpr int COLOR_BTNSHADOW = 16;
constexpr int COLOR_GRAYTEXT = 17;
constexpr int COLOR_BTNTEXT = 18;
constexpr int COLOR_INACTIVECAPTIONTEXT = 19;
constexpr int COLOR_BTNHIGHLIGHT = 20;
constexpr int COLOR_3DDKSHADOW = 21;
constexpr int COLOR_3DLIGHT = 22;
constexpr int COLOR_INFOTEXT = 23;
constexpr int COLOR_INFOBK = 24;
constexpr int COLOR_QUIETHIGHLIGHT = 25;  // selection without the focus
constexpr int COLOR_SECONDARYTEXT = 26;   // headings, notes
constexpr int COLOR_FIELDFRAME = 27;      // the lines around fields and headings
constexpr int COLOR_COUNT = 28;

// Black for what is no system colour.
COLORREF GetSysColor(int index);

// A brush that follows the system colour and lasts for ever.
HBRUSH GetSysColorBrush(int index);

// A size in pixels; 0 for what is unknown.
int GetSystemMetrics(int index);
constexpr int SM_CXSCREEN = 0;
constexpr int SM_CYSCREEN = 1;
constexpr int SM_CXVSCROLL = 2;
constexpr int SM_CYHSCROLL = 3;
constexpr int SM_CYCAPTION = 4;
constexpr int SM_CXBORDER = 5;
constexpr int SM_CYBORDER = 6;
constexpr int SM_CXDLGFRAME = 7;
constexpr int SM_CYDLGFRAME = 8;
constexpr int SM_CYVTHUMB = 9;
constexpr int SM_CXHTHUMB = 10;
constexpr int SM_CXICON = 11;
constexpr int SM_CYICON = 12;
constexpr int SM_CXCURSOR = 13;
constexpr int SM_CYCURSOR = 14;
constexpr int SM_CYMENU = 15;
constexpr int SM_CXFULLSCREEN = 16;
constexpr int SM_CYFULLSCREEN = 17;
constexpr int SM_MOUSEPRESENT = 19;
constexpr int SM_CYVSCROLL = 20;
constexpr int SM_CXHSCROLL = 21;
constexpr int SM_SWAPBUTTON = 23;
constexpr int SM_CXMIN = 28;
constexpr int SM_CYMIN = 29;
constexpr int SM_CXSIZE = 30;
constexpr int SM_CYSIZE = 31;
constexpr int SM_CXFRAME = 32;
constexpr int SM_CYFRAME = 33;
constexpr int SM_CXMINTRACK = 34;
constexpr int SM_CYMINTRACK = 35;
constexpr int SM_CXDOUBLECLK = 36;
constexpr int SM_CYDOUBLECLK = 37;
constexpr int SM_DBCSENABLED = 42;
constexpr int SM_CMOUSEBUTTONS = 43;
constexpr int SM_CXEDGE = 45;
constexpr int SM_CYEDGE = 46;
constexpr int SM_CXSMICON = 49;
constexpr int SM_CYSMICON = 50;
constexpr int SM_CYSMCAPTION = 51;
constexpr int SM_CXSMSIZE = 52;
constexpr int SM_CYSMSIZE = 53;
constexpr int SM_CXMENUSIZE = 54;
constexpr int SM_CYMENUSIZE = 55;
constexpr int SM_CXMINIMIZED = 57;
constexpr int SM_CYMINIMIZED = 58;
constexpr int SM_CXMAXTRACK = 59;
constexpr int SM_CYMAXTRACK = 60;
constexpr int SM_CXMAXIMIZED = 61;
constexpr int SM_CYMAXIMIZED = 62;
constexpr int SM_CXDRAG = 68;
constexpr int SM_CYDRAG = 69;
constexpr int SM_CXMENUCHECK = 71;
constexpr int SM_CYMENUCHECK = 72;
constexpr int SM_MIDEASTENABLED = 74;
constexpr int SM_MOUSEWHEELPRESENT = 75;

// What the desktop leaves for windows, as a RECT.
BOOL SystemParametersInfo(UINT action, UINT number, void* data, UINT changed);

// The desktop that the process shows its windows on. Only its flags can be asked for: visible when
// somebody sees the windows and can answer them.
HANDLE GetProcessWindowStation();
BOOL GetUserObjectInformation(HANDLE object, int what, void* data, DWORD size, DWORD* needed);
constexpr int UOI_FLAGS = 1;
struct USEROBJECTFLAGS {
    BOOL fInherit;
    BOOL fReserved;
    DWORD dwFlags;
};
constexpr DWORD WSF_VISIBLE = 1;
constexpr UINT SPI_GETWORKAREA = 48;

// --- Rectangles ---

BOOL SetRect(RECT* area, int left, int top, int right, int bottom);
BOOL EqualRect(const RECT* a, const RECT* b);
BOOL PtInRect(const RECT* area, POINT point);
BOOL OffsetRect(RECT* area, int dx, int dy);
BOOL InflateRect(RECT* area, int dx, int dy);

// What both have in common, or the smallest rectangle around both; false when it is empty.
BOOL IntersectRect(RECT* common, const RECT* a, const RECT* b);
BOOL UnionRect(RECT* around, const RECT* a, const RECT* b);

// --- Drawing with system colours, text in rectangles ---

// Brushes may be COLOR_... + 1 here. The mix mode doesn't matter, nor does the selected brush.
int FillRect(HDC dc, const RECT* rectangle, HBRUSH brush);
int FrameRect(HDC dc, const RECT* rectangle, HBRUSH brush);  // one unit wide
BOOL InvertRect(HDC dc, const RECT* rectangle);

// A dotted frame; drawn once more it is gone.
BOOL DrawFocusRect(HDC dc, const RECT* rectangle);

constexpr UINT DT_TOP = 0x0;
constexpr UINT DT_LEFT = 0x0;
constexpr UINT DT_CENTER = 0x1;
constexpr UINT DT_RIGHT = 0x2;
constexpr UINT DT_VCENTER = 0x4;  // this and DT_BOTTOM need DT_SINGLELINE
constexpr UINT DT_BOTTOM = 0x8;
constexpr UINT DT_WORDBREAK = 0x10;
constexpr UINT DT_SINGLELINE = 0x20;
constexpr UINT DT_EXPANDTABS = 0x40;
constexpr UINT DT_TABSTOP = 0x80;  // bits 8 to 15 hold the distance of the tab stops in characters
constexpr UINT DT_NOCLIP = 0x100;
constexpr UINT DT_EXTERNALLEADING = 0x200;
constexpr UINT DT_CALCRECT = 0x400;
constexpr UINT DT_NOPREFIX = 0x800;
constexpr UINT DT_PATH_ELLIPSIS = 0x4000;
constexpr UINT DT_END_ELLIPSIS = 0x8000;
constexpr UINT DT_WORD_ELLIPSIS = 0x40000;

// Draws text into a rectangle, or with DT_CALCRECT moves the rectangle's right and bottom edge to
// where the text would end. '&' underlines the character after it, unless DT_NOPREFIX is given. A
// length of -1 reaches to the terminator. The result is the height of the text; 0 on failure.
int DrawText(HDC dc, const char* text, int length, RECT* rectangle, UINT format);

struct DRAWTEXTPARAMS {
    UINT cbSize;
    int iTabLength;  // in characters, for DT_TABSTOP; all other flags can go with it then
    int iLeftMargin, iRightMargin;  // 0
    UINT uiLengthDrawn;
};

// The same with parameters, which may be null.
int DrawTextEx(HDC dc, const char* text, int length, RECT* rectangle, UINT format,
               DRAWTEXTPARAMS* parameters);

// The edges of windows and controls, on the sides that the flags name. With BF_MIDDLE the inside is
// filled, with BF_ADJUST the rectangle becomes it.
BOOL DrawEdge(HDC dc, RECT* rectangle, UINT edge, UINT flags);
constexpr UINT BDR_RAISEDOUTER = 0x1;
constexpr UINT BDR_SUNKENOUTER = 0x2;
constexpr UINT BDR_RAISEDINNER = 0x4;
constexpr UINT BDR_SUNKENINNER = 0x8;
constexpr UINT EDGE_RAISED = BDR_RAISEDOUTER | BDR_RAISEDINNER;
constexpr UINT EDGE_SUNKEN = BDR_SUNKENOUTER | BDR_SUNKENINNER;
constexpr UINT EDGE_ETCHED = BDR_SUNKENOUTER | BDR_RAISEDINNER;
constexpr UINT EDGE_BUMP = BDR_RAISEDOUTER | BDR_SUNKENINNER;
constexpr UINT BF_LEFT = 0x0001;
constexpr UINT BF_TOP = 0x0002;
constexpr UINT BF_RIGHT = 0x0004;
constexpr UINT BF_BOTTOM = 0x0008;
constexpr UINT BF_RECT = BF_LEFT | BF_TOP | BF_RIGHT | BF_BOTTOM;
constexpr UINT BF_MIDDLE = 0x0800;
constexpr UINT BF_ADJUST = 0x2000;
constexpr UINT BF_MONO = 0x8000;

// Buttons, check marks and arrows as windows have them.
BOOL DrawFrameControl(HDC dc, RECT* rectangle, UINT type, UINT state);
constexpr UINT DFC_CAPTION = 1;
constexpr UINT DFC_MENU = 2;
constexpr UINT DFC_SCROLL = 3;
constexpr UINT DFC_BUTTON = 4;
constexpr UINT DFCS_CAPTIONCLOSE = 0x0000;
constexpr UINT DFCS_CAPTIONMIN = 0x0001;
constexpr UINT DFCS_CAPTIONMAX = 0x0002;
constexpr UINT DFCS_CAPTIONRESTORE = 0x0003;
constexpr UINT DFCS_CAPTIONHELP = 0x0004;
constexpr UINT DFCS_MENUARROW = 0x0000;
constexpr UINT DFCS_MENUCHECK = 0x0001;
constexpr UINT DFCS_MENUBULLET = 0x0002;
constexpr UINT DFCS_SCROLLUP = 0x0000;
constexpr UINT DFCS_SCROLLDOWN = 0x0001;
constexpr UINT DFCS_SCROLLLEFT = 0x0002;
constexpr UINT DFCS_SCROLLRIGHT = 0x0003;
constexpr UINT DFCS_SCROLLCOMBOBOX = 0x0005;
constexpr UINT DFCS_SCROLLSIZEGRIP = 0x0008;
constexpr UINT DFCS_BUTTONCHECK = 0x0000;
constexpr UINT DFCS_BUTTONRADIO = 0x0004;
constexpr UINT DFCS_BUTTON3STATE = 0x0008;
constexpr UINT DFCS_BUTTONPUSH = 0x0010;
constexpr UINT DFCS_INACTIVE = 0x0100;
constexpr UINT DFCS_PUSHED = 0x0200;
constexpr UINT DFCS_CHECKED = 0x0400;
constexpr UINT DFCS_FLAT = 0x4000;

// --- Help ---

// Asks the help program for a page. There is none, so the answer is false; tests can look at what
// was asked for.
BOOL WinHelp(HWND window, const char* file, UINT command, ULONG_PTR data);
constexpr UINT HELP_CONTEXT = 0x0001;
constexpr UINT HELP_QUIT = 0x0002;
constexpr UINT HELP_CONTENTS = 0x0003;
constexpr UINT HELP_HELPONHELP = 0x0004;
constexpr UINT HELP_SETCONTENTS = 0x0005;
constexpr UINT HELP_CONTEXTPOPUP = 0x0008;
constexpr UINT HELP_FORCEFILE = 0x0009;
constexpr UINT HELP_CONTEXTMENU =
    0x000A;  // data: pairs of a control's ID and a page, ending with 0
constexpr UINT HELP_FINDER = 0x000B;
constexpr UINT HELP_WM_HELP = 0x000C;  // as HELP_CONTEXTMENU
constexpr UINT HELP_KEY = 0x0101;
constexpr UINT HELP_COMMAND = 0x0102;
constexpr UINT HELP_PARTIALKEY = 0x0105;
}
#pragma GCC visibility pop
