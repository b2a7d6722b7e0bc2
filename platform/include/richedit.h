// Text fields with formats: the class "RICHEDIT" of the module "RICHED32.DLL". It takes the
// messages of "EDIT", too.
#pragma once

#include "winuser.h"

// Positions count characters. A maximum of -1 is the end of the text.
struct CHARRANGE {
    LONG cpMin;
    LONG cpMax;
};

constexpr UINT EM_EXGETSEL = WM_USER + 52;
constexpr UINT EM_EXLIMITTEXT = WM_USER + 53;
constexpr UINT EM_EXLINEFROMCHAR = WM_USER + 54;
constexpr UINT EM_EXSETSEL = WM_USER + 55;
constexpr UINT EM_FINDTEXT = WM_USER + 56;
constexpr UINT EM_GETCHARFORMAT = WM_USER + 58;
constexpr UINT EM_GETEVENTMASK = WM_USER + 59;
constexpr UINT EM_GETPARAFORMAT = WM_USER + 61;
constexpr UINT EM_GETSELTEXT = WM_USER + 62;
constexpr UINT EM_SETBKGNDCOLOR = WM_USER + 67;
constexpr UINT EM_SETCHARFORMAT = WM_USER + 68;
constexpr UINT EM_SETEVENTMASK = WM_USER + 69;
constexpr UINT EM_SETPARAFORMAT = WM_USER + 71;
constexpr UINT EM_STREAMIN = WM_USER + 73;
constexpr UINT EM_STREAMOUT = WM_USER + 74;

constexpr DWORD ES_DISABLENOSCROLL = 0x2000;

// --- Formats ---

struct CHARFORMAT {
    UINT cbSize;
    DWORD dwMask;  // CFM_
    DWORD dwEffects;
    LONG yHeight;  // in twips, of which an inch has 1440
    LONG yOffset;
    COLORREF crTextColor;
    BYTE bCharSet;
    BYTE bPitchAndFamily;
    char szFaceName[32];
};
static_assert(sizeof(CHARFORMAT) == 60);
constexpr DWORD CFM_BOLD = 0x00000001;
constexpr DWORD CFM_ITALIC = 0x00000002;
constexpr DWORD CFM_UNDERLINE = 0x00000004;
constexpr DWORD CFM_STRIKEOUT = 0x00000008;
constexpr DWORD CFM_PROTECTED = 0x00000010;
constexpr DWORD CFM_CHARSET = 0x08000000;
constexpr DWORD CFM_OFFSET = 0x10000000;
constexpr DWORD CFM_FACE = 0x20000000;
constexpr DWORD CFM_COLOR = 0x40000000;
constexpr DWORD CFM_SIZE = 0x80000000;

constexpr DWORD CFE_BOLD = 0x00000001;
constexpr DWORD CFE_ITALIC = 0x00000002;
constexpr DWORD CFE_UNDERLINE = 0x00000004;
constexpr DWORD CFE_STRIKEOUT = 0x00000008;
constexpr DWORD CFE_PROTECTED = 0x00000010;
constexpr DWORD CFE_AUTOCOLOR = 0x40000000;

// EM_SETCHARFORMAT and EM_GETCHARFORMAT: what the format is for.
constexpr WPARAM SCF_DEFAULT = 0;
constexpr WPARAM SCF_SELECTION = 1;
constexpr WPARAM SCF_WORD = 2;

struct PARAFORMAT {
    UINT cbSize;
    DWORD dwMask;  // PFM_
    WORD wNumbering;
    WORD wReserved;
    LONG dxStartIndent;
    LONG dxRightIndent;
    LONG dxOffset;
    WORD wAlignment;
    SHORT cTabCount;
    LONG rgxTabs[32];
};
static_assert(sizeof(PARAFORMAT) == 156);
constexpr DWORD PFM_STARTINDENT = 0x01;
constexpr DWORD PFM_RIGHTINDENT = 0x02;
constexpr DWORD PFM_OFFSET = 0x04;
constexpr DWORD PFM_ALIGNMENT = 0x08;
constexpr DWORD PFM_TABSTOPS = 0x10;
constexpr DWORD PFM_NUMBERING = 0x20;
constexpr WORD PFN_BULLET = 1;
constexpr WORD PFA_LEFT = 1;
constexpr WORD PFA_RIGHT = 2;
constexpr WORD PFA_CENTER = 3;

// --- Reading, writing, finding ---

// Copies up to count bytes from or to the buffer and tells how many. Any answer but 0 ends the
// transfer and is left in dwError.
using EDITSTREAMCALLBACK = DWORD (*)(DWORD_PTR cookie, BYTE* buffer, LONG count, LONG* copied);

struct EDITSTREAM {
    DWORD_PTR dwCookie;
    DWORD dwError;
    EDITSTREAMCALLBACK pfnCallback;
};
constexpr WPARAM SF_TEXT = 0x0001;
constexpr WPARAM SF_RTF = 0x0002;

// The flags are FR_WHOLEWORD and FR_MATCHCASE.
struct FINDTEXT {
    CHARRANGE chrg;
    const char* lpstrText;
};

// --- Notifications ---

// EM_SETEVENTMASK. The parent hears of keys and the mouse before the field, and may keep them by an
// answer other than 0. There is nothing to tell of sizes, dropped files, protection and
// corrections.
constexpr DWORD ENM_CHANGE = 0x00000001;
constexpr DWORD ENM_UPDATE = 0x00000002;
constexpr DWORD ENM_SCROLL = 0x00000004;
constexpr DWORD ENM_KEYEVENTS = 0x00010000;
constexpr DWORD ENM_MOUSEEVENTS = 0x00020000;
constexpr DWORD ENM_SELCHANGE = 0x00080000;
constexpr DWORD ENM_DROPFILES = 0x00100000;
constexpr DWORD ENM_PROTECTED = 0x00200000;
constexpr DWORD ENM_CORRECTTEXT = 0x00400000;

constexpr UINT EN_MSGFILTER = 0x0700;
constexpr UINT EN_SELCHANGE = 0x0702;

struct MSGFILTER {
    NMHDR nmhdr;
    UINT msg;
    WPARAM wParam;
    LPARAM lParam;
};

struct SELCHANGE {
    NMHDR nmhdr;
    CHARRANGE chrg;
    WORD seltyp;
};
