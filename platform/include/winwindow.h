// Windows: classes, places, order, painting, scroll bars, timers, the caret, the clipboard.
#pragma once

#include "winmsg.h"

// --- Styles ---

constexpr DWORD WS_OVERLAPPED = 0x00000000;
constexpr DWORD WS_POPUP = 0x80000000;
constexpr DWORD WS_CHILD = 0x40000000;
constexpr DWORD WS_MINIMIZE = 0x20000000;
constexpr DWORD WS_VISIBLE = 0x10000000;
constexpr DWORD WS_DISABLED = 0x08000000;
constexpr DWORD WS_CLIPSIBLINGS = 0x04000000;  // doesn't draw on the windows above it
constexpr DWORD WS_CLIPCHILDREN = 0x02000000;  // nor on those inside it
constexpr DWORD WS_MAXIMIZE = 0x01000000;
constexpr DWORD WS_CAPTION = 0x00C00000;
constexpr DWORD WS_BORDER = 0x00800000;
constexpr DWORD WS_DLGFRAME = 0x00400000;
constexpr DWORD WS_VSCROLL = 0x00200000;
constexpr DWORD WS_HSCROLL = 0x00100000;
constexpr DWORD WS_SYSMENU = 0x00080000;
constexpr DWORD WS_THICKFRAME = 0x00040000;
constexpr DWORD WS_GROUP = 0x00020000;    // of controls: begins a group of arrow keys
constexpr DWORD WS_TABSTOP = 0x00010000;  // of controls
constexpr DWORD WS_MINIMIZEBOX = 0x00020000;
constexpr DWORD WS_MAXIMIZEBOX = 0x00010000;
constexpr DWORD WS_OVERLAPPEDWINDOW =
    WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
constexpr DWORD WS_POPUPWINDOW = WS_POPUP | WS_BORDER | WS_SYSMENU;

constexpr DWORD WS_EX_DLGMODALFRAME = 0x00000001;
constexpr DWORD WS_EX_NOPARENTNOTIFY = 0x00000004;
constexpr DWORD WS_EX_TOPMOST = 0x00000008;
constexpr DWORD WS_EX_ACCEPTFILES = 0x00000010;
constexpr DWORD WS_EX_TRANSPARENT = 0x00000020;  // of top-level windows: the pointer passes them
constexpr DWORD WS_EX_MDICHILD = 0x00000040;
constexpr DWORD WS_EX_TOOLWINDOW = 0x00000080;
constexpr DWORD WS_EX_WINDOWEDGE = 0x00000100;
constexpr DWORD WS_EX_CLIENTEDGE = 0x00000200;
constexpr DWORD WS_EX_CONTEXTHELP = 0x00000400;
constexpr DWORD WS_EX_RIGHT = 0x00001000;
constexpr DWORD WS_EX_RTLREADING = 0x00002000;
constexpr DWORD WS_EX_LEFTSCROLLBAR = 0x00004000;
constexpr DWORD WS_EX_CONTROLPARENT = 0x00010000;
constexpr DWORD WS_EX_STATICEDGE = 0x00020000;
constexpr DWORD WS_EX_APPWINDOW = 0x00040000;

#pragma GCC visibility push(default)
extern "C" {

// --- Classes ---

constexpr UINT CS_VREDRAW = 0x0001;  // all is painted anew when the height changes
constexpr UINT CS_HREDRAW = 0x0002;
constexpr UINT CS_DBLCLKS = 0x0008;  // wants double clicks
constexpr UINT CS_OWNDC = 0x0020;    // these three make no difference: contexts are cheap
constexpr UINT CS_CLASSDC = 0x0040;
constexpr UINT CS_PARENTDC = 0x0080;
constexpr UINT CS_NOCLOSE = 0x0200;
constexpr UINT CS_SAVEBITS = 0x0800;
constexpr UINT CS_GLOBALCLASS = 0x4000;  // found by every module

using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

struct WNDCLASS {
    UINT style;
    WNDPROC lpfnWndProc;
    int cbClsExtra;
    int cbWndExtra;
    HINSTANCE hInstance;
    HICON hIcon;
    HCURSOR hCursor;
    HBRUSH hbrBackground;  // or COLOR_... + 1; without one nothing is erased
    const char* lpszMenuName;
    const char* lpszClassName;
};

// The class's number, which can stand for its name; 0 with ERROR_CLASS_ALREADY_EXISTS.
ATOM RegisterClass(const WNDCLASS* type);
BOOL GetClassInfo(HINSTANCE module, const char* name, WNDCLASS* type);
int GetClassName(HWND window, char* buffer, int size);
LONG_PTR SetClassLong(HWND window, int index, LONG_PTR value);
constexpr int GCL_HBRBACKGROUND = -10;
constexpr int GCL_HCURSOR = -12;
constexpr int GCL_HICON = -14;
constexpr int GCL_STYLE = -26;

// --- Making and ending windows ---

constexpr int CW_USEDEFAULT = static_cast<int>(0x80000000);

// `menu` is the number of a child window. Null when the class is unknown or a handler refuses.
HWND CreateWindowEx(DWORD extendedStyle, const char* type, const char* text, DWORD style, int x,
                    int y, int width, int height, HWND parent, HMENU menu, HINSTANCE module,
                    void* data);

// With all windows inside it, and those that it owns. Only for the window's own thread.
BOOL DestroyWindow(HWND window);
BOOL IsWindow(HWND window);

LRESULT DefWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// --- What is kept with a window ---

// The numbers are keys: what they stand for is as wide as a pointer.
LONG_PTR GetWindowLong(HWND window, int index);
LONG_PTR SetWindowLong(HWND window, int index, LONG_PTR value);
constexpr int GWL_WNDPROC = -4;
constexpr int GWL_HINSTANCE = -6;
constexpr int GWL_HWNDPARENT = -8;
constexpr int GWL_ID = -12;
constexpr int GWL_STYLE = -16;
constexpr int GWL_EXSTYLE = -20;
constexpr int GWL_USERDATA = -21;

// Names may be atoms, which are found sooner.
BOOL SetProp(HWND window, const char* name, HANDLE value);
HANDLE GetProp(HWND window, const char* name);
HANDLE RemoveProp(HWND window, const char* name);

BOOL SetWindowText(HWND window, const char* text);
int GetWindowText(HWND window, char* buffer, int size);
int GetWindowTextLength(HWND window);
DWORD GetWindowThreadProcessId(HWND window, DWORD* process);
BOOL SetWindowContextHelpId(HWND window, DWORD id);
DWORD GetWindowContextHelpId(HWND window);

// --- Finding windows ---

// Stands for the whole screen, as a null window does in many functions.
HWND GetDesktopWindow();

// The window around a child; the owner of any other.
HWND GetParent(HWND window);
HWND SetParent(HWND window, HWND parent);

// Gives a control, with all that it shows and the windows inside it, to another window of its
// class, which may have other styles. What that has shown goes to the old one. FALSE for combo
// boxes and tabs, whose style decides of which windows they consist, and for what is no control.
BOOL MoveControl(HWND from, HWND to);
BOOL IsChild(HWND outer, HWND inner);

HWND GetWindow(HWND window, UINT relation);
constexpr UINT GW_HWNDFIRST = 0;  // the topmost
constexpr UINT GW_HWNDLAST = 1;
constexpr UINT GW_HWNDNEXT = 2;
constexpr UINT GW_HWNDPREV = 3;
constexpr UINT GW_OWNER = 4;
constexpr UINT GW_CHILD = 5;

// Null for class or text accepts any.
HWND FindWindow(const char* type, const char* text);
HWND FindWindowEx(HWND parent, HWND after, const char* type, const char* text);
HWND WindowFromPoint(POINT point);
HWND ChildWindowFromPoint(HWND parent, POINT point);

// Until the function answers false. Windows may be made and destroyed meanwhile.
using WNDENUMPROC = BOOL (*)(HWND window, LPARAM value);
BOOL EnumWindows(WNDENUMPROC function, LPARAM value);
BOOL EnumChildWindows(HWND parent, WNDENUMPROC function, LPARAM value);  // those inside them, too
BOOL EnumThreadWindows(DWORD thread, WNDENUMPROC function, LPARAM value);

// --- Place, size and order ---

#define HWND_TOP (reinterpret_cast<HWND>(0l))
#define HWND_BOTTOM (reinterpret_cast<HWND>(1l))
#define HWND_TOPMOST (reinterpret_cast<HWND>(-1l))
#define HWND_NOTOPMOST (reinterpret_cast<HWND>(-2l))

constexpr UINT SWP_NOSIZE = 0x0001;
constexpr UINT SWP_NOMOVE = 0x0002;
constexpr UINT SWP_NOZORDER = 0x0004;
constexpr UINT SWP_NOREDRAW = 0x0008;
constexpr UINT SWP_NOACTIVATE = 0x0010;
constexpr UINT SWP_FRAMECHANGED = 0x0020;  // asks for the contents' place again
constexpr UINT SWP_SHOWWINDOW = 0x0040;
constexpr UINT SWP_HIDEWINDOW = 0x0080;
constexpr UINT SWP_NOCOPYBITS = 0x0100;
constexpr UINT SWP_NOOWNERZORDER = 0x0200;
constexpr UINT SWP_NOSENDCHANGING = 0x0400;
constexpr UINT SWP_NOCLIENTSIZE = 0x0800;  // these two tell WM_WINDOWPOSCHANGED what stayed
constexpr UINT SWP_NOCLIENTMOVE = 0x1000;

BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);
BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);
BOOL BringWindowToTop(HWND window);

// Several moves at once. Each call returns the handle for the next one.
using HDWP = struct DeferredMovesHandle*;
HDWP BeginDeferWindowPos(int count);
HDWP DeferWindowPos(HDWP moves, HWND window, HWND after, int x, int y, int width, int height,
                    UINT flags);
BOOL EndDeferWindowPos(HDWP moves);

// Returns whether the window was visible before.
BOOL ShowWindow(HWND window, int command);
constexpr int SW_HIDE = 0;
constexpr int SW_SHOWNORMAL = 1;
constexpr int SW_SHOWMINIMIZED = 2;
constexpr int SW_SHOWMAXIMIZED = 3;
constexpr int SW_SHOWNOACTIVATE = 4;
constexpr int SW_SHOW = 5;
constexpr int SW_MINIMIZE = 6;
constexpr int SW_SHOWMINNOACTIVE = 7;
constexpr int SW_SHOWNA = 8;
constexpr int SW_RESTORE = 9;
constexpr int SW_SHOWDEFAULT = 10;
BOOL IsWindowVisible(HWND window);
BOOL IsIconic(HWND window);
BOOL IsZoomed(HWND window);

struct WINDOWPLACEMENT {
    UINT length;
    UINT flags;
    UINT showCmd;
    POINT ptMinPosition;
    POINT ptMaxPosition;
    RECT rcNormalPosition;
};
static_assert(sizeof(WINDOWPLACEMENT) == 44);
constexpr UINT WPF_SETMINPOSITION = 1;
constexpr UINT WPF_RESTORETOMAXIMIZED = 2;
BOOL GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement);
BOOL SetWindowPlacement(HWND window, const WINDOWPLACEMENT* placement);

BOOL GetWindowRect(HWND window, RECT* area);  // on the screen
BOOL GetClientRect(HWND window, RECT* area);  // from (0, 0)
BOOL ClientToScreen(HWND window, POINT* point);
BOOL ScreenToClient(HWND window, POINT* point);

// Turns points that count from the corner of one window's contents into those of another one, and
// returns the distance, its x in the low word.
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);

// --- Focus, activation, capture ---

// They never take the keys from another program, but say who gets them when the person comes back.
HWND SetFocus(HWND window);
HWND GetFocus();
HWND SetActiveWindow(HWND window);
HWND GetActiveWindow();
BOOL SetForegroundWindow(HWND window);
HWND GetForegroundWindow();
HWND GetLastActivePopup(HWND window);

HWND SetCapture(HWND window);
BOOL ReleaseCapture();
HWND GetCapture();

// Returns whether it was disabled before.
BOOL EnableWindow(HWND window, BOOL enable);
BOOL IsWindowEnabled(HWND window);
UINT GetDoubleClickTime();  // in milliseconds

// Has WM_MOUSELEAVE posted when the pointer leaves the window's contents.
struct TRACKMOUSEEVENT {
    DWORD cbSize;
    DWORD dwFlags;
    HWND hwndTrack;
    DWORD dwHoverTime;
};
constexpr DWORD TME_LEAVE = 2;
BOOL TrackMouseEvent(TRACKMOUSEEVENT* event);

// --- Painting ---

struct PAINTSTRUCT {
    HDC hdc;
    BOOL fErase;  // whether the background has still to be painted
    RECT rcPaint;
    BOOL fRestore;
    BOOL fIncUpdate;
    BYTE rgbReserved[32];
};

// What BeginPaint takes over no longer waits to be painted. It has the background erased first.
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);

// Null for the rectangle or region means all of the contents.
BOOL InvalidateRect(HWND window, const RECT* area, BOOL erase);
BOOL InvalidateRgn(HWND window, HRGN area, BOOL erase);
BOOL ValidateRect(HWND window, const RECT* area);
BOOL ValidateRgn(HWND window, HRGN area);

// Paints at once what waits for it.
BOOL UpdateWindow(HWND window);
BOOL RedrawWindow(HWND window, const RECT* area, HRGN region, UINT flags);
constexpr UINT RDW_INVALIDATE = 0x0001;
constexpr UINT RDW_ERASE = 0x0004;
constexpr UINT RDW_VALIDATE = 0x0008;
constexpr UINT RDW_NOERASE = 0x0020;
constexpr UINT RDW_NOCHILDREN = 0x0040;
constexpr UINT RDW_ALLCHILDREN = 0x0080;
constexpr UINT RDW_UPDATENOW = 0x0100;
constexpr UINT RDW_ERASENOW = 0x0200;
constexpr UINT RDW_FRAME = 0x0400;

// Without a rectangle the windows inside move as well.
BOOL ScrollWindow(HWND window, int dx, int dy, const RECT* area, const RECT* clip);

// Holds back all drawing in a window and those inside, but for contexts with DCX_LOCKWINDOWUPDATE.
// There is one such window; null ends that and has painted what was missed.
BOOL LockWindowUpdate(HWND window);

// Contexts that draw on the window's contents, or with its frame and caption. ReleaseDC ends them.
HDC GetDC(HWND window);
HDC GetWindowDC(HWND window);
HDC GetDCEx(HWND window, HRGN clip, DWORD flags);
int ReleaseDC(HWND window, HDC dc);
constexpr DWORD DCX_WINDOW = 0x0001;
constexpr DWORD DCX_CACHE = 0x0002;
constexpr DWORD DCX_CLIPCHILDREN = 0x0008;
constexpr DWORD DCX_CLIPSIBLINGS = 0x0010;
constexpr DWORD DCX_PARENTCLIP = 0x0020;  // draws also around the window, within its parent
constexpr DWORD DCX_INTERSECTRGN = 0x0080;
constexpr DWORD DCX_LOCKWINDOWUPDATE = 0x0400;

// --- Scroll bars ---

constexpr int SB_HORZ = 0;
constexpr int SB_VERT = 1;
constexpr int SB_CTL = 2;  // the window is a scroll bar itself
constexpr int SB_BOTH = 3;

// In the low word of WM_HSCROLL's and WM_VSCROLL's wParam.
constexpr int SB_LINEUP = 0;
constexpr int SB_LINEDOWN = 1;
constexpr int SB_PAGEUP = 2;
constexpr int SB_PAGEDOWN = 3;
constexpr int SB_THUMBPOSITION = 4;  // these two with the position in the high word, as far as it
constexpr int SB_THUMBTRACK = 5;     // fits: GetScrollInfo has all of it
constexpr int SB_TOP = 6;
constexpr int SB_BOTTOM = 7;
constexpr int SB_ENDSCROLL = 8;

struct SCROLLINFO {
    UINT cbSize;
    UINT fMask;
    int nMin;
    int nMax;
    UINT nPage;
    int nPos;
    int nTrackPos;
};
static_assert(sizeof(SCROLLINFO) == 28);
constexpr UINT SIF_RANGE = 0x01;
constexpr UINT SIF_PAGE = 0x02;
constexpr UINT SIF_POS = 0x04;
constexpr UINT SIF_DISABLENOSCROLL = 0x08;
constexpr UINT SIF_TRACKPOS = 0x10;
constexpr UINT SIF_ALL = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_TRACKPOS;

// A range that can't be scrolled hides the bar. The first returns the position.
int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, BOOL redraw);
BOOL GetScrollInfo(HWND window, int bar, SCROLLINFO* info);
int SetScrollPos(HWND window, int bar, int position, BOOL redraw);  // returns the old one
int GetScrollPos(HWND window, int bar);
BOOL SetScrollRange(HWND window, int bar, int least, int greatest, BOOL redraw);
BOOL GetScrollRange(HWND window, int bar, int* least, int* greatest);
BOOL ShowScrollBar(HWND window, int bar, BOOL show);
BOOL EnableScrollBar(HWND window, UINT bar, UINT arrows);
constexpr UINT ESB_ENABLE_BOTH = 0;
constexpr UINT ESB_DISABLE_LTUP = 1;
constexpr UINT ESB_DISABLE_RTDN = 2;
constexpr UINT ESB_DISABLE_BOTH = 3;

// --- Timers ---

// Without a function the window, or the thread, gets WM_TIMER. Without a window the system chooses
// the number, which is the result.
using TIMERPROC = void (*)(HWND window, UINT message, UINT_PTR id, DWORD time);
UINT_PTR SetTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC function);
BOOL KillTimer(HWND window, UINT_PTR id);

// --- The caret ---

// There is one, for the window with the focus. It begins hidden.
BOOL CreateCaret(HWND window, HBITMAP bitmap, int width, int height);
BOOL DestroyCaret();
BOOL SetCaretPos(int x, int y);
BOOL ShowCaret(HWND window);

// --- The clipboard ---

constexpr UINT CF_TEXT = 1;
constexpr UINT CF_BITMAP = 2;
constexpr UINT CF_METAFILEPICT = 3;
constexpr UINT CF_SYLK = 4;
constexpr UINT CF_DIF = 5;
constexpr UINT CF_TIFF = 6;
constexpr UINT CF_OEMTEXT = 7;
constexpr UINT CF_DIB = 8;
constexpr UINT CF_PALETTE = 9;
constexpr UINT CF_PENDATA = 10;
constexpr UINT CF_RIFF = 11;
constexpr UINT CF_WAVE = 12;
constexpr UINT CF_UNICODETEXT = 13;
constexpr UINT CF_ENHMETAFILE = 14;
constexpr UINT CF_HDROP = 15;
constexpr UINT CF_LOCALE = 16;
constexpr UINT CF_OWNERDISPLAY = 0x80;
constexpr UINT CF_DSPTEXT = 0x81;
constexpr UINT CF_DSPBITMAP = 0x82;
constexpr UINT CF_DSPMETAFILEPICT = 0x83;
constexpr UINT CF_DSPENHMETAFILE = 0x8E;

// One window has the clipboard open at a time. What it sets belongs to the clipboard, and what it
// gets stays there, valid until it is replaced.
BOOL OpenClipboard(HWND window);
BOOL CloseClipboard();
BOOL EmptyClipboard();
HANDLE SetClipboardData(UINT format, HANDLE data);
HANDLE GetClipboardData(UINT format);
BOOL IsClipboardFormatAvailable(UINT format);
UINT RegisterClipboardFormat(const char* name);

}  // extern "C"
#pragma GCC visibility pop
