// Common controls, and the image lists that they show pictures of. Property sheets: prsht.h.
#pragma once

#include "prsht.h"
#include "winuser.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Image lists ---

// Pictures of one size, known by their numbers from 0 on. With ILC_MASK parts of them can be
// transparent. They keep all their colours, whatever depth the other flags ask for, and the list
// takes as many as are added. Functions that add pictures return the number of the first one, or
// -1.
HIMAGELIST ImageList_Create(int width, int height, UINT flags, int initial, int grow);
constexpr UINT ILC_COLOR = 0x00;
constexpr UINT ILC_MASK = 0x01;
constexpr UINT ILC_COLOR4 = 0x04;
constexpr UINT ILC_COLOR8 = 0x08;
constexpr UINT ILC_COLOR16 = 0x10;
constexpr UINT ILC_COLOR24 = 0x18;
constexpr UINT ILC_COLOR32 = 0x20;
constexpr UINT ILC_COLORDDB = 0xFE;

// The pictures of a bitmap resource, as ImageList_AddMasked cuts them; with CLR_NONE as the colour
// they have no masks. A width of 0 makes them as wide as they are high. The type is IMAGE_BITMAP.
HIMAGELIST ImageList_LoadImage(HINSTANCE module, const char* name, int width, int grow,
                               COLORREF transparent, UINT type, UINT flags);
constexpr COLORREF CLR_NONE = 0xFFFFFFFF;
constexpr COLORREF CLR_DEFAULT = 0xFF000000;

BOOL ImageList_Destroy(HIMAGELIST list);

// Cut a bitmap, which stays the caller's, into as many pictures as lie side by side in it. They are
// transparent where the mask, another bitmap, is white; or where they have a colour, CLR_DEFAULT
// for that of the first pixel.
int ImageList_Add(HIMAGELIST list, HBITMAP bitmap, HBITMAP mask);
int ImageList_AddMasked(HIMAGELIST list, HBITMAP bitmap, COLORREF transparent);
BOOL ImageList_Replace(HIMAGELIST list, int index, HBITMAP bitmap, HBITMAP mask);

// Copies an icon, stretched to the list's size. An index of -1 adds it.
int ImageList_ReplaceIcon(HIMAGELIST list, int index, HICON icon);

// Later pictures move up. An index of -1 removes all.
BOOL ImageList_Remove(HIMAGELIST list, int index);

// Makes one of the pictures an overlay, 1 to 4, which others can be drawn with.
BOOL ImageList_SetOverlayImage(HIMAGELIST list, int index, int overlay);

// A new list with a single picture: the first one, with the second over it at a distance. It is as
// large as both need.
HIMAGELIST ImageList_Merge(HIMAGELIST first, int firstIndex, HIMAGELIST second, int secondIndex,
                           int dx, int dy);

int ImageList_GetImageCount(HIMAGELIST list);
BOOL ImageList_GetIconSize(HIMAGELIST list, int* width, int* height);
BOOL ImageList_SetIconSize(HIMAGELIST list, int width, int height);  // removes all pictures

// What is drawn where pictures are transparent: a colour, or CLR_NONE for what is there already.
COLORREF ImageList_GetBkColor(HIMAGELIST list);
COLORREF ImageList_SetBkColor(HIMAGELIST list, COLORREF color);  // returns the previous one

// Where a picture lies in a bitmap that holds all of them, and nothing else, side by side. The
// bitmaps belong to the list and last until it changes. Without ILC_MASK there is no mask.
struct IMAGEINFO {
    HBITMAP hbmImage;
    HBITMAP hbmMask;
    int Unused1;
    int Unused2;
    RECT rcImage;
};
BOOL ImageList_GetImageInfo(HIMAGELIST list, int index, IMAGEINFO* info);

// The picture as an icon of the caller's, with the overlay and the blending that the style asks
// for.
HICON ImageList_GetIcon(HIMAGELIST list, int index, UINT style);

BOOL ImageList_Draw(HIMAGELIST list, int index, HDC dc, int x, int y, UINT style);

// Draws only a part at the upper left, unless its size is 0. CLR_DEFAULT stands for the list's
// background colour, and for the colour of selections to blend with. Blended with CLR_NONE, the
// picture lets single pixels show what is under it. Pictures without masks don't blend.
BOOL ImageList_DrawEx(HIMAGELIST list, int index, HDC dc, int x, int y, int width, int height,
                      COLORREF background, COLORREF blend, UINT style);
constexpr UINT ILD_NORMAL = 0x00;
constexpr UINT ILD_TRANSPARENT = 0x01;  // without the background colour
constexpr UINT ILD_BLEND25 = 0x02;
constexpr UINT ILD_FOCUS = ILD_BLEND25;
constexpr UINT ILD_BLEND50 = 0x04;
constexpr UINT ILD_SELECTED = ILD_BLEND50;
constexpr UINT ILD_MASK = 0x10;   // the mask alone
constexpr UINT ILD_IMAGE = 0x20;  // without the mask
constexpr UINT ILD_OVERLAYMASK = 0xF00;
constexpr UINT INDEXTOOVERLAYMASK(int overlay) {
    return static_cast<UINT>(overlay) << 8;
}

// --- Drag images ---

// Starts the one drag that a process can have. The hot spot is the point of the picture that
// follows the pointer; the list may change or end meanwhile.
BOOL ImageList_BeginDrag(HIMAGELIST list, int index, int hotSpotX, int hotSpotY);
void ImageList_EndDrag();

// Shows the picture over a window, null for the whole screen, and hides it. What it covers comes
// back, so nobody else should draw there until it is gone. Positions count from the upper left
// corner of the window's contents.
BOOL ImageList_DragEnter(HWND window, int x, int y);
BOOL ImageList_DragMove(int x, int y);
BOOL ImageList_DragLeave(HWND window);

// Hides the picture for a while, or shows it again.
BOOL ImageList_DragShowNolock(BOOL show);

// A list of the picture alone, which belongs to the drag; null when there is none. The position and
// the hot spot are filled in unless they are null.
HIMAGELIST ImageList_GetDragImage(POINT* position, POINT* hotSpot);

// --- All of them ---

// Registers their classes for all modules; nothing else may come before.
void InitCommonControls();

// The version of the common controls, as their module's DllGetVersion fills it in; 0 on success.
struct DLLVERSIONINFO {
    DWORD cbSize;
    DWORD dwMajorVersion;
    DWORD dwMinorVersion;
    DWORD dwBuildNumber;
    DWORD dwPlatformID;
};
static_assert(sizeof(DLLVERSIONINFO) == 20);
HRESULT DllGetVersion(DLLVERSIONINFO* version);

// Where a bar stands in its parent.
constexpr DWORD CCS_TOP = 0x01;
constexpr DWORD CCS_NOMOVEY = 0x02;
constexpr DWORD CCS_BOTTOM = 0x03;
constexpr DWORD CCS_NORESIZE = 0x04;
constexpr DWORD CCS_NOPARENTALIGN = 0x08;
constexpr DWORD CCS_ADJUSTABLE = 0x20;
constexpr DWORD CCS_NODIVIDER = 0x40;

// What several controls tell by WM_NOTIFY.
constexpr UINT NM_CLICK = 0U - 2;
constexpr UINT NM_DBLCLK = 0U - 3;
constexpr UINT NM_RETURN = 0U - 4;
constexpr UINT NM_RCLICK = 0U - 5;
constexpr UINT NM_RDBLCLK = 0U - 6;
constexpr UINT NM_SETFOCUS = 0U - 7;
constexpr UINT NM_KILLFOCUS = 0U - 8;

// A text that the control asks for when it shows it, and a picture likewise.
#define LPSTR_TEXTCALLBACK (reinterpret_cast<char*>(intptr_t{-1}))
constexpr int I_IMAGECALLBACK = -1;
constexpr int I_CHILDRENCALLBACK = -1;

// --- Column headings: "SysHeader32" ---

constexpr DWORD HDS_HORZ = 0x00;
constexpr DWORD HDS_BUTTONS = 0x02;
constexpr DWORD HDS_HIDDEN = 0x08;
constexpr DWORD HDS_DRAGDROP = 0x40;

struct HDITEM {
    UINT mask;
    int cxy;
    char* pszText;
    HBITMAP hbm;
    int cchTextMax;
    int fmt;
    LPARAM lParam;
};
constexpr UINT HDI_WIDTH = 0x01;
constexpr UINT HDI_TEXT = 0x02;
constexpr UINT HDI_FORMAT = 0x04;
constexpr UINT HDI_LPARAM = 0x08;
constexpr UINT HDI_BITMAP = 0x10;

constexpr int HDF_LEFT = 0x0000;
constexpr int HDF_RIGHT = 0x0001;
constexpr int HDF_CENTER = 0x0002;
constexpr int HDF_JUSTIFYMASK = 0x0003;
constexpr int HDF_SORTDOWN = 0x0200;  // an arrow: the list is sorted by this column
constexpr int HDF_SORTUP = 0x0400;
constexpr int HDF_BITMAP = 0x2000;
constexpr int HDF_STRING = 0x4000;
constexpr int HDF_OWNERDRAW = 0x8000;

constexpr UINT HDM_GETITEMCOUNT = 0x1200 + 0;
constexpr UINT HDM_INSERTITEM = 0x1200 + 1;
constexpr UINT HDM_DELETEITEM = 0x1200 + 2;
constexpr UINT HDM_GETITEM = 0x1200 + 3;
constexpr UINT HDM_SETITEM = 0x1200 + 4;
constexpr UINT HDM_LAYOUT = 0x1200 + 5;
constexpr UINT HDM_HITTEST = 0x1200 + 6;

// HDM_LAYOUT: what place the headings take in a rectangle, which loses it.
struct HDLAYOUT {
    RECT* prc;
    WINDOWPOS* pwpos;
};

struct HDHITTESTINFO {
    POINT pt;
    UINT flags;
    int iItem;
};
constexpr UINT HHT_NOWHERE = 0x0001;
constexpr UINT HHT_ONHEADER = 0x0002;
constexpr UINT HHT_ONDIVIDER = 0x0004;
constexpr UINT HHT_ONDIVOPEN = 0x0008;
constexpr UINT HHT_ABOVE = 0x0100;
constexpr UINT HHT_BELOW = 0x0200;
constexpr UINT HHT_TORIGHT = 0x0400;
constexpr UINT HHT_TOLEFT = 0x0800;

struct NMHEADER {
    NMHDR hdr;
    int iItem;
    int iButton;  // of the mouse, the left one being 0
    HDITEM* pitem;
};
constexpr UINT HDN_ITEMCHANGING = 0U - 300;
constexpr UINT HDN_ITEMCHANGED = 0U - 301;
constexpr UINT HDN_ITEMCLICK = 0U - 302;
constexpr UINT HDN_ITEMDBLCLICK = 0U - 303;
constexpr UINT HDN_DIVIDERDBLCLICK = 0U - 305;
constexpr UINT HDN_BEGINTRACK = 0U - 306;
constexpr UINT HDN_ENDTRACK = 0U - 307;
constexpr UINT HDN_TRACK = 0U - 308;

// --- List views: "SysListView32" ---

constexpr DWORD LVS_ICON = 0x0000;
constexpr DWORD LVS_REPORT = 0x0001;
constexpr DWORD LVS_SMALLICON = 0x0002;
constexpr DWORD LVS_LIST = 0x0003;
constexpr DWORD LVS_TYPEMASK = 0x0003;
constexpr DWORD LVS_SINGLESEL = 0x0004;
constexpr DWORD LVS_SHOWSELALWAYS = 0x0008;
constexpr DWORD LVS_SORTASCENDING = 0x0010;
constexpr DWORD LVS_SORTDESCENDING = 0x0020;
constexpr DWORD LVS_SHAREIMAGELISTS = 0x0040;
constexpr DWORD LVS_NOLABELWRAP = 0x0080;
constexpr DWORD LVS_AUTOARRANGE = 0x0100;
constexpr DWORD LVS_EDITLABELS = 0x0200;
constexpr DWORD LVS_OWNERDRAWFIXED = 0x0400;
constexpr DWORD LVS_ALIGNTOP = 0x0000;
constexpr DWORD LVS_ALIGNLEFT = 0x0800;
constexpr DWORD LVS_ALIGNMASK = 0x0C00;
constexpr DWORD LVS_NOSCROLL = 0x2000;
constexpr DWORD LVS_NOCOLUMNHEADER = 0x4000;
constexpr DWORD LVS_NOSORTHEADER = 0x8000;

constexpr DWORD LVS_EX_GRIDLINES = 0x01;
constexpr DWORD LVS_EX_SUBITEMIMAGES = 0x02;
constexpr DWORD LVS_EX_CHECKBOXES = 0x04;
constexpr DWORD LVS_EX_TRACKSELECT = 0x08;
constexpr DWORD LVS_EX_HEADERDRAGDROP = 0x10;
constexpr DWORD LVS_EX_FULLROWSELECT = 0x20;
constexpr DWORD LVS_EX_ONECLICKACTIVATE = 0x40;
constexpr DWORD LVS_EX_TWOCLICKACTIVATE = 0x80;

struct LVITEM {
    UINT mask;
    int iItem;
    int iSubItem;
    UINT state;
    UINT stateMask;
    char* pszText;
    int cchTextMax;
    int iImage;
    LPARAM lParam;
    int iIndent;
};
constexpr UINT LVIF_TEXT = 0x01;
constexpr UINT LVIF_IMAGE = 0x02;
constexpr UINT LVIF_PARAM = 0x04;
constexpr UINT LVIF_STATE = 0x08;
constexpr UINT LVIF_INDENT = 0x10;

constexpr UINT LVIS_FOCUSED = 0x0001;
constexpr UINT LVIS_SELECTED = 0x0002;
constexpr UINT LVIS_CUT = 0x0004;
constexpr UINT LVIS_DROPHILITED = 0x0008;
constexpr UINT LVIS_OVERLAYMASK = 0x0F00;
constexpr UINT LVIS_STATEIMAGEMASK = 0xF000;

struct LVCOLUMN {
    UINT mask;
    int fmt;
    int cx;
    char* pszText;
    int cchTextMax;
    int iSubItem;
    int iImage;
    int iOrder;
};
constexpr UINT LVCF_FMT = 0x01;
constexpr UINT LVCF_WIDTH = 0x02;
constexpr UINT LVCF_TEXT = 0x04;
constexpr UINT LVCF_SUBITEM = 0x08;

constexpr int LVCFMT_LEFT = 0;
constexpr int LVCFMT_RIGHT = 1;
constexpr int LVCFMT_CENTER = 2;
constexpr int LVCFMT_JUSTIFYMASK = 3;

constexpr UINT LVM_GETBKCOLOR = 0x1000 + 0;
constexpr UINT LVM_SETBKCOLOR = 0x1000 + 1;
constexpr UINT LVM_GETIMAGELIST = 0x1000 + 2;
constexpr UINT LVM_SETIMAGELIST = 0x1000 + 3;
constexpr UINT LVM_GETITEMCOUNT = 0x1000 + 4;
constexpr UINT LVM_GETITEM = 0x1000 + 5;
constexpr UINT LVM_SETITEM = 0x1000 + 6;
constexpr UINT LVM_INSERTITEM = 0x1000 + 7;
constexpr UINT LVM_DELETEITEM = 0x1000 + 8;
constexpr UINT LVM_DELETEALLITEMS = 0x1000 + 9;
constexpr UINT LVM_GETCALLBACKMASK = 0x1000 + 10;
constexpr UINT LVM_SETCALLBACKMASK = 0x1000 + 11;
constexpr UINT LVM_GETNEXTITEM = 0x1000 + 12;
constexpr UINT LVM_FINDITEM = 0x1000 + 13;
constexpr UINT LVM_GETITEMRECT = 0x1000 + 14;
constexpr UINT LVM_SETITEMPOSITION = 0x1000 + 15;
constexpr UINT LVM_GETITEMPOSITION = 0x1000 + 16;
constexpr UINT LVM_GETSTRINGWIDTH = 0x1000 + 17;
constexpr UINT LVM_HITTEST = 0x1000 + 18;
constexpr UINT LVM_ENSUREVISIBLE = 0x1000 + 19;
constexpr UINT LVM_SCROLL = 0x1000 + 20;
constexpr UINT LVM_REDRAWITEMS = 0x1000 + 21;
constexpr UINT LVM_ARRANGE = 0x1000 + 22;
constexpr UINT LVM_EDITLABEL = 0x1000 + 23;
constexpr UINT LVM_GETEDITCONTROL = 0x1000 + 24;
constexpr UINT LVM_GETCOLUMN = 0x1000 + 25;
constexpr UINT LVM_SETCOLUMN = 0x1000 + 26;
constexpr UINT LVM_INSERTCOLUMN = 0x1000 + 27;
constexpr UINT LVM_DELETECOLUMN = 0x1000 + 28;
constexpr UINT LVM_GETCOLUMNWIDTH = 0x1000 + 29;
constexpr UINT LVM_SETCOLUMNWIDTH = 0x1000 + 30;
constexpr UINT LVM_GETHEADER = 0x1000 + 31;
constexpr UINT LVM_CREATEDRAGIMAGE = 0x1000 + 33;
constexpr UINT LVM_GETVIEWRECT = 0x1000 + 34;
constexpr UINT LVM_GETTEXTCOLOR = 0x1000 + 35;
constexpr UINT LVM_SETTEXTCOLOR = 0x1000 + 36;
constexpr UINT LVM_GETTEXTBKCOLOR = 0x1000 + 37;
constexpr UINT LVM_SETTEXTBKCOLOR = 0x1000 + 38;
constexpr UINT LVM_GETTOPINDEX = 0x1000 + 39;
constexpr UINT LVM_GETCOUNTPERPAGE = 0x1000 + 40;
constexpr UINT LVM_GETORIGIN = 0x1000 + 41;
constexpr UINT LVM_UPDATE = 0x1000 + 42;
constexpr UINT LVM_SETITEMSTATE = 0x1000 + 43;
constexpr UINT LVM_GETITEMSTATE = 0x1000 + 44;
constexpr UINT LVM_GETITEMTEXT = 0x1000 + 45;
constexpr UINT LVM_SETITEMTEXT = 0x1000 + 46;
constexpr UINT LVM_SETITEMCOUNT = 0x1000 + 47;
constexpr UINT LVM_SORTITEMS = 0x1000 + 48;
constexpr UINT LVM_SETITEMPOSITION32 = 0x1000 + 49;
constexpr UINT LVM_GETSELECTEDCOUNT = 0x1000 + 50;
constexpr UINT LVM_GETITEMSPACING = 0x1000 + 51;
constexpr UINT LVM_SETEXTENDEDLISTVIEWSTYLE = 0x1000 + 54;
constexpr UINT LVM_GETEXTENDEDLISTVIEWSTYLE = 0x1000 + 55;

// LVM_SETIMAGELIST.
constexpr WPARAM LVSIL_NORMAL = 0;
constexpr WPARAM LVSIL_SMALL = 1;
constexpr WPARAM LVSIL_STATE = 2;

// LVM_GETITEMRECT, in the left edge of the rectangle.
constexpr int LVIR_BOUNDS = 0;
constexpr int LVIR_ICON = 1;
constexpr int LVIR_LABEL = 2;
constexpr int LVIR_SELECTBOUNDS = 3;

// LVM_GETNEXTITEM.
constexpr UINT LVNI_ALL = 0x0000;
constexpr UINT LVNI_FOCUSED = 0x0001;
constexpr UINT LVNI_SELECTED = 0x0002;
constexpr UINT LVNI_CUT = 0x0004;
constexpr UINT LVNI_DROPHILITED = 0x0008;
constexpr UINT LVNI_ABOVE = 0x0100;
constexpr UINT LVNI_BELOW = 0x0200;
constexpr UINT LVNI_TOLEFT = 0x0400;
constexpr UINT LVNI_TORIGHT = 0x0800;

// LVM_ARRANGE.
constexpr WPARAM LVA_DEFAULT = 0;
constexpr WPARAM LVA_ALIGNLEFT = 1;
constexpr WPARAM LVA_ALIGNTOP = 2;
constexpr WPARAM LVA_SNAPTOGRID = 5;

// LVM_SETCOLUMNWIDTH: as wide as the texts, or also as the title.
constexpr int LVSCW_AUTOSIZE = -1;
constexpr int LVSCW_AUTOSIZE_USEHEADER = -2;

// LVM_SORTITEMS compares the items' parameters.
using PFNLVCOMPARE = int (*)(LPARAM first, LPARAM second, LPARAM value);

struct LVHITTESTINFO {
    POINT pt;
    UINT flags;
    int iItem;
    int iSubItem;
};
constexpr UINT LVHT_NOWHERE = 0x01;
constexpr UINT LVHT_ONITEMICON = 0x02;
constexpr UINT LVHT_ONITEMLABEL = 0x04;
constexpr UINT LVHT_ONITEMSTATEICON = 0x08;
constexpr UINT LVHT_ONITEM = 0x0E;
constexpr UINT LVHT_ABOVE = 0x08;
constexpr UINT LVHT_BELOW = 0x10;
constexpr UINT LVHT_TORIGHT = 0x20;
constexpr UINT LVHT_TOLEFT = 0x40;

struct LVFINDINFO {
    UINT flags;
    const char* psz;
    LPARAM lParam;
    POINT pt;
    UINT vkDirection;
};
constexpr UINT LVFI_PARAM = 0x01;
constexpr UINT LVFI_STRING = 0x02;
constexpr UINT LVFI_PARTIAL = 0x08;
constexpr UINT LVFI_WRAP = 0x20;
constexpr UINT LVFI_NEARESTXY = 0x40;

struct NMLISTVIEW {
    NMHDR hdr;
    int iItem;
    int iSubItem;
    UINT uNewState;
    UINT uOldState;
    UINT uChanged;  // LVIF_
    POINT ptAction;
    LPARAM lParam;
};

// LVN_GETDISPINFO, LVN_BEGINLABELEDIT and LVN_ENDLABELEDIT. A cancelled edit has a null text.
struct NMLVDISPINFO {
    NMHDR hdr;
    LVITEM item;
};

struct NMLVKEYDOWN {
    NMHDR hdr;
    WORD wVKey;
    UINT flags;
};
constexpr UINT LVN_ITEMCHANGING = 0U - 100;
constexpr UINT LVN_ITEMCHANGED = 0U - 101;
constexpr UINT LVN_INSERTITEM = 0U - 102;
constexpr UINT LVN_DELETEITEM = 0U - 103;
constexpr UINT LVN_DELETEALLITEMS = 0U - 104;
constexpr UINT LVN_BEGINLABELEDIT = 0U - 105;
constexpr UINT LVN_ENDLABELEDIT = 0U - 106;
constexpr UINT LVN_COLUMNCLICK = 0U - 108;
constexpr UINT LVN_BEGINDRAG = 0U - 109;
constexpr UINT LVN_BEGINRDRAG = 0U - 111;
constexpr UINT LVN_GETDISPINFO = 0U - 150;
constexpr UINT LVN_SETDISPINFO = 0U - 151;
constexpr UINT LVN_KEYDOWN = 0U - 155;

// --- Tree views: "SysTreeView32" ---

constexpr DWORD TVS_HASBUTTONS = 0x01;
constexpr DWORD TVS_HASLINES = 0x02;
constexpr DWORD TVS_LINESATROOT = 0x04;
constexpr DWORD TVS_EDITLABELS = 0x08;
constexpr DWORD TVS_DISABLEDRAGDROP = 0x10;
constexpr DWORD TVS_SHOWSELALWAYS = 0x20;

using HTREEITEM = struct TreeItemHandle*;
#define TVI_ROOT (reinterpret_cast<HTREEITEM>(intptr_t{-0x10000}))
#define TVI_FIRST (reinterpret_cast<HTREEITEM>(intptr_t{-0xFFFF}))
#define TVI_LAST (reinterpret_cast<HTREEITEM>(intptr_t{-0xFFFE}))
#define TVI_SORT (reinterpret_cast<HTREEITEM>(intptr_t{-0xFFFD}))

struct TVITEM {
    UINT mask;
    HTREEITEM hItem;
    UINT state;
    UINT stateMask;
    char* pszText;
    int cchTextMax;
    int iImage;
    int iSelectedImage;
    int cChildren;
    LPARAM lParam;
};
constexpr UINT TVIF_TEXT = 0x01;
constexpr UINT TVIF_IMAGE = 0x02;
constexpr UINT TVIF_PARAM = 0x04;
constexpr UINT TVIF_STATE = 0x08;
constexpr UINT TVIF_HANDLE = 0x10;
constexpr UINT TVIF_SELECTEDIMAGE = 0x20;
constexpr UINT TVIF_CHILDREN = 0x40;

constexpr UINT TVIS_SELECTED = 0x0002;
constexpr UINT TVIS_CUT = 0x0004;
constexpr UINT TVIS_DROPHILITED = 0x0008;
constexpr UINT TVIS_BOLD = 0x0010;
constexpr UINT TVIS_EXPANDED = 0x0020;
constexpr UINT TVIS_EXPANDEDONCE = 0x0040;
constexpr UINT TVIS_OVERLAYMASK = 0x0F00;
constexpr UINT TVIS_STATEIMAGEMASK = 0xF000;

struct TVINSERTSTRUCT {
    HTREEITEM hParent;
    HTREEITEM hInsertAfter;
    TVITEM item;
};

constexpr UINT TVM_INSERTITEM = 0x1100 + 0;
constexpr UINT TVM_DELETEITEM = 0x1100 + 1;
constexpr UINT TVM_EXPAND = 0x1100 + 2;
constexpr UINT TVM_GETITEMRECT = 0x1100 + 4;
constexpr UINT TVM_GETCOUNT = 0x1100 + 5;
constexpr UINT TVM_GETINDENT = 0x1100 + 6;
constexpr UINT TVM_SETINDENT = 0x1100 + 7;
constexpr UINT TVM_GETIMAGELIST = 0x1100 + 8;
constexpr UINT TVM_SETIMAGELIST = 0x1100 + 9;
constexpr UINT TVM_GETNEXTITEM = 0x1100 + 10;
constexpr UINT TVM_SELECTITEM = 0x1100 + 11;
constexpr UINT TVM_GETITEM = 0x1100 + 12;
constexpr UINT TVM_SETITEM = 0x1100 + 13;
constexpr UINT TVM_EDITLABEL = 0x1100 + 14;
constexpr UINT TVM_GETEDITCONTROL = 0x1100 + 15;
constexpr UINT TVM_GETVISIBLECOUNT = 0x1100 + 16;
constexpr UINT TVM_HITTEST = 0x1100 + 17;
constexpr UINT TVM_CREATEDRAGIMAGE = 0x1100 + 18;
constexpr UINT TVM_SORTCHILDREN = 0x1100 + 19;
constexpr UINT TVM_ENSUREVISIBLE = 0x1100 + 20;
constexpr UINT TVM_ENDEDITLABELNOW = 0x1100 + 22;

// TVM_EXPAND.
constexpr UINT TVE_COLLAPSE = 0x0001;
constexpr UINT TVE_EXPAND = 0x0002;
constexpr UINT TVE_TOGGLE = 0x0003;
constexpr UINT TVE_COLLAPSERESET = 0x8000;

// TVM_GETNEXTITEM, and the last three also TVM_SELECTITEM.
constexpr WPARAM TVGN_ROOT = 0;
constexpr WPARAM TVGN_NEXT = 1;
constexpr WPARAM TVGN_PREVIOUS = 2;
constexpr WPARAM TVGN_PARENT = 3;
constexpr WPARAM TVGN_CHILD = 4;
constexpr WPARAM TVGN_NEXTVISIBLE = 6;
constexpr WPARAM TVGN_PREVIOUSVISIBLE = 7;
constexpr WPARAM TVGN_FIRSTVISIBLE = 5;
constexpr WPARAM TVGN_DROPHILITE = 8;
constexpr WPARAM TVGN_CARET = 9;

// TVM_SETIMAGELIST.
constexpr WPARAM TVSIL_NORMAL = 0;
constexpr WPARAM TVSIL_STATE = 2;

struct TVHITTESTINFO {
    POINT pt;
    UINT flags;
    HTREEITEM hItem;
};
constexpr UINT TVHT_NOWHERE = 0x0001;
constexpr UINT TVHT_ONITEMICON = 0x0002;
constexpr UINT TVHT_ONITEMLABEL = 0x0004;
constexpr UINT TVHT_ONITEMINDENT = 0x0008;
constexpr UINT TVHT_ONITEMBUTTON = 0x0010;
constexpr UINT TVHT_ONITEMRIGHT = 0x0020;
constexpr UINT TVHT_ONITEMSTATEICON = 0x0040;
constexpr UINT TVHT_ONITEM = 0x0046;
constexpr UINT TVHT_ABOVE = 0x0100;
constexpr UINT TVHT_BELOW = 0x0200;
constexpr UINT TVHT_TORIGHT = 0x0400;
constexpr UINT TVHT_TOLEFT = 0x0800;

struct NMTREEVIEW {
    NMHDR hdr;
    UINT action;  // TVE_, or with selections TVC_
    TVITEM itemOld;
    TVITEM itemNew;
    POINT ptDrag;
};
constexpr UINT TVC_UNKNOWN = 0;
constexpr UINT TVC_BYMOUSE = 1;
constexpr UINT TVC_BYKEYBOARD = 2;

// TVN_GETDISPINFO, TVN_BEGINLABELEDIT and TVN_ENDLABELEDIT. A cancelled edit has a null text.
struct NMTVDISPINFO {
    NMHDR hdr;
    TVITEM item;
};

struct NMTVKEYDOWN {
    NMHDR hdr;
    WORD wVKey;
    UINT flags;
};
constexpr UINT TVN_SELCHANGING = 0U - 401;
constexpr UINT TVN_SELCHANGED = 0U - 402;
constexpr UINT TVN_GETDISPINFO = 0U - 403;
constexpr UINT TVN_ITEMEXPANDING = 0U - 405;
constexpr UINT TVN_ITEMEXPANDED = 0U - 406;
constexpr UINT TVN_BEGINDRAG = 0U - 407;
constexpr UINT TVN_BEGINRDRAG = 0U - 408;
constexpr UINT TVN_DELETEITEM = 0U - 409;
constexpr UINT TVN_BEGINLABELEDIT = 0U - 410;
constexpr UINT TVN_ENDLABELEDIT = 0U - 411;
constexpr UINT TVN_KEYDOWN = 0U - 412;

// --- Toolbars: "ToolbarWindow32" ---

constexpr DWORD TBSTYLE_TOOLTIPS = 0x0100;
constexpr DWORD TBSTYLE_WRAPABLE = 0x0200;
constexpr DWORD TBSTYLE_ALTDRAG = 0x0400;
constexpr DWORD TBSTYLE_FLAT = 0x0800;

struct TBBUTTON {
    int iBitmap;
    int idCommand;
    BYTE fsState;
    BYTE fsStyle;
    BYTE bReserved[2];
    DWORD_PTR dwData;
    INT_PTR iString;
};
constexpr BYTE TBSTATE_CHECKED = 0x01;
constexpr BYTE TBSTATE_PRESSED = 0x02;
constexpr BYTE TBSTATE_ENABLED = 0x04;
constexpr BYTE TBSTATE_HIDDEN = 0x08;
constexpr BYTE TBSTATE_INDETERMINATE = 0x10;
constexpr BYTE TBSTATE_WRAP = 0x20;

constexpr BYTE TBSTYLE_BUTTON = 0;
constexpr BYTE TBSTYLE_SEP = 1;
constexpr BYTE TBSTYLE_CHECK = 2;
constexpr BYTE TBSTYLE_GROUP = 4;
constexpr BYTE TBSTYLE_CHECKGROUP = 6;

constexpr UINT TB_ENABLEBUTTON = WM_USER + 1;
constexpr UINT TB_CHECKBUTTON = WM_USER + 2;
constexpr UINT TB_PRESSBUTTON = WM_USER + 3;
constexpr UINT TB_HIDEBUTTON = WM_USER + 4;
constexpr UINT TB_INDETERMINATE = WM_USER + 5;
constexpr UINT TB_ISBUTTONENABLED = WM_USER + 9;
constexpr UINT TB_ISBUTTONCHECKED = WM_USER + 10;
constexpr UINT TB_ISBUTTONPRESSED = WM_USER + 11;
constexpr UINT TB_ISBUTTONINDETERMINATE = WM_USER + 13;
constexpr UINT TB_SETSTATE = WM_USER + 17;
constexpr UINT TB_GETSTATE = WM_USER + 18;
constexpr UINT TB_ADDBITMAP = WM_USER + 19;
constexpr UINT TB_ADDBUTTONS = WM_USER + 20;
constexpr UINT TB_INSERTBUTTON = WM_USER + 21;
constexpr UINT TB_DELETEBUTTON = WM_USER + 22;
constexpr UINT TB_GETBUTTON = WM_USER + 23;
constexpr UINT TB_BUTTONCOUNT = WM_USER + 24;
constexpr UINT TB_COMMANDTOINDEX = WM_USER + 25;
constexpr UINT TB_CUSTOMIZE = WM_USER + 27;
constexpr UINT TB_ADDSTRING = WM_USER + 28;
constexpr UINT TB_GETITEMRECT = WM_USER + 29;
constexpr UINT TB_BUTTONSTRUCTSIZE = WM_USER + 30;
constexpr UINT TB_SETBUTTONSIZE = WM_USER + 31;
constexpr UINT TB_SETBITMAPSIZE = WM_USER + 32;
constexpr UINT TB_AUTOSIZE = WM_USER + 33;
constexpr UINT TB_GETTOOLTIPS = WM_USER + 35;
constexpr UINT TB_SETTOOLTIPS = WM_USER + 36;
constexpr UINT TB_SETPARENT = WM_USER + 37;
constexpr UINT TB_CHANGEBITMAP = WM_USER + 43;

// TB_ADDBITMAP: a resource of a module, or an HBITMAP without one.
struct TBADDBITMAP {
    HINSTANCE hInst;
    UINT_PTR nID;
};
#define HINST_COMMCTRL (reinterpret_cast<HINSTANCE>(intptr_t{-1}))
constexpr UINT_PTR IDB_STD_SMALL_COLOR = 0;
constexpr UINT_PTR IDB_STD_LARGE_COLOR = 1;
constexpr UINT_PTR IDB_VIEW_SMALL_COLOR = 4;
constexpr UINT_PTR IDB_VIEW_LARGE_COLOR = 5;

struct NMTOOLBAR {
    NMHDR hdr;
    int iItem;
    TBBUTTON tbButton;
    int cchText;
    char* pszText;
};
constexpr UINT TBN_GETBUTTONINFO = 0U - 700;
constexpr UINT TBN_BEGINDRAG = 0U - 701;
constexpr UINT TBN_ENDDRAG = 0U - 702;
constexpr UINT TBN_BEGINADJUST = 0U - 703;
constexpr UINT TBN_ENDADJUST = 0U - 704;
constexpr UINT TBN_RESET = 0U - 705;
constexpr UINT TBN_QUERYINSERT = 0U - 706;
constexpr UINT TBN_QUERYDELETE = 0U - 707;
constexpr UINT TBN_TOOLBARCHANGE = 0U - 708;

// --- Tool tips: "tooltips_class32" ---

constexpr DWORD TTS_ALWAYSTIP = 1;
constexpr DWORD TTS_NOPREFIX = 2;

struct TOOLINFO {
    UINT cbSize;
    UINT uFlags;
    HWND hwnd;
    UINT_PTR uId;  // or the tool's window
    RECT rect;
    HINSTANCE hinst;  // not used
    char* lpszText;
};
constexpr UINT TTF_IDISHWND = 0x01;

constexpr UINT TTM_ACTIVATE = WM_USER + 1;
constexpr UINT TTM_SETDELAYTIME = WM_USER + 3;
constexpr UINT TTM_ADDTOOL = WM_USER + 4;
constexpr UINT TTM_DELTOOL = WM_USER + 5;
constexpr UINT TTM_NEWTOOLRECT = WM_USER + 6;
constexpr UINT TTM_RELAYEVENT = WM_USER + 7;
constexpr UINT TTM_SETTOOLINFO = WM_USER + 9;
constexpr UINT TTM_HITTEST = WM_USER + 10;
constexpr UINT TTM_UPDATETIPTEXT = WM_USER + 12;
constexpr UINT TTM_GETTOOLCOUNT = WM_USER + 13;
constexpr UINT TTM_ENUMTOOLS = WM_USER + 14;

// TTM_SETDELAYTIME.
constexpr WPARAM TTDT_AUTOMATIC = 0;
constexpr WPARAM TTDT_RESHOW = 1;
constexpr WPARAM TTDT_AUTOPOP = 2;
constexpr WPARAM TTDT_INITIAL = 3;

struct TTHITTESTINFO {
    HWND hwnd;
    POINT pt;
    TOOLINFO ti;
};

// TTN_NEEDTEXTA and TTN_NEEDTEXTW, which is the same with 16-bit characters.
struct NMTTDISPINFO {
    NMHDR hdr;
    char* lpszText;
    char szText[80];
    HINSTANCE hinst;
    UINT uFlags;
};
struct NMTTDISPINFOW {
    NMHDR hdr;
    char16_t* lpszText;
    char16_t szText[80];
    HINSTANCE hinst;
    UINT uFlags;
};
constexpr UINT TTN_NEEDTEXTA = 0U - 520;
constexpr UINT TTN_SHOW = 0U - 521;
constexpr UINT TTN_POP = 0U - 522;
constexpr UINT TTN_NEEDTEXTW = 0U - 530;
constexpr UINT TTN_NEEDTEXT = TTN_NEEDTEXTA;

// --- Status bars: "msctls_statusbar32" ---

constexpr DWORD SBARS_SIZEGRIP = 0x0100;

constexpr UINT SB_SETTEXT = WM_USER + 1;
constexpr UINT SB_GETTEXT = WM_USER + 2;
constexpr UINT SB_GETTEXTLENGTH = WM_USER + 3;
constexpr UINT SB_SETPARTS = WM_USER + 4;
constexpr UINT SB_GETPARTS = WM_USER + 6;
constexpr UINT SB_SETMINHEIGHT = WM_USER + 8;
constexpr UINT SB_SIMPLE = WM_USER + 9;
constexpr UINT SB_GETRECT = WM_USER + 10;
constexpr WPARAM SB_SIMPLEID = 0xFF;

// SB_SETTEXT, with the number of the part. What follows a tab in the text is centred, and after a
// second one it stands at the right.
constexpr WPARAM SBT_NOBORDERS = 0x0100;
constexpr WPARAM SBT_POPOUT = 0x0200;
constexpr WPARAM SBT_RTLREADING = 0x0400;
constexpr WPARAM SBT_OWNERDRAW = 0x1000;  // by the parent; the item's data is the text

// --- Tabs: "SysTabControl32" ---

constexpr DWORD TCS_FORCEICONLEFT = 0x0010;
constexpr DWORD TCS_FORCELABELLEFT = 0x0020;
constexpr DWORD TCS_BUTTONS = 0x0100;
constexpr DWORD TCS_MULTILINE = 0x0200;
constexpr DWORD TCS_FIXEDWIDTH = 0x0400;
constexpr DWORD TCS_RAGGEDRIGHT = 0x0800;
constexpr DWORD TCS_FOCUSONBUTTONDOWN = 0x1000;
constexpr DWORD TCS_OWNERDRAWFIXED = 0x2000;
constexpr DWORD TCS_TOOLTIPS = 0x4000;
constexpr DWORD TCS_FOCUSNEVER = 0x8000;

struct TCITEM {
    UINT mask;
    DWORD dwState;
    DWORD dwStateMask;
    char* pszText;
    int cchTextMax;
    int iImage;
    LPARAM lParam;
};
constexpr UINT TCIF_TEXT = 0x01;
constexpr UINT TCIF_IMAGE = 0x02;
constexpr UINT TCIF_PARAM = 0x08;

constexpr UINT TCM_GETIMAGELIST = 0x1300 + 2;
constexpr UINT TCM_SETIMAGELIST = 0x1300 + 3;
constexpr UINT TCM_GETITEMCOUNT = 0x1300 + 4;
constexpr UINT TCM_GETITEM = 0x1300 + 5;
constexpr UINT TCM_SETITEM = 0x1300 + 6;
constexpr UINT TCM_INSERTITEM = 0x1300 + 7;
constexpr UINT TCM_DELETEITEM = 0x1300 + 8;
constexpr UINT TCM_DELETEALLITEMS = 0x1300 + 9;
constexpr UINT TCM_GETITEMRECT = 0x1300 + 10;
constexpr UINT TCM_GETCURSEL = 0x1300 + 11;
constexpr UINT TCM_SETCURSEL = 0x1300 + 12;
constexpr UINT TCM_HITTEST = 0x1300 + 13;
constexpr UINT TCM_ADJUSTRECT = 0x1300 + 40;
constexpr UINT TCM_SETITEMSIZE = 0x1300 + 41;
constexpr UINT TCM_SETPADDING = 0x1300 + 43;
constexpr UINT TCM_GETROWCOUNT = 0x1300 + 44;
constexpr UINT TCM_GETTOOLTIPS = 0x1300 + 45;
constexpr UINT TCM_SETTOOLTIPS = 0x1300 + 46;

struct TCHITTESTINFO {
    POINT pt;
    UINT flags;
};
constexpr UINT TCHT_NOWHERE = 1;
constexpr UINT TCHT_ONITEMICON = 2;
constexpr UINT TCHT_ONITEMLABEL = 4;
constexpr UINT TCHT_ONITEM = 6;

constexpr UINT TCN_SELCHANGE = 0U - 551;
constexpr UINT TCN_SELCHANGING = 0U - 552;

// --- Progress bars: "msctls_progress32" ---

constexpr UINT PBM_SETRANGE = WM_USER + 1;
constexpr UINT PBM_SETPOS = WM_USER + 2;
constexpr UINT PBM_DELTAPOS = WM_USER + 3;
constexpr UINT PBM_SETSTEP = WM_USER + 4;
constexpr UINT PBM_STEPIT = WM_USER + 5;

// --- Sliders: "msctls_trackbar32" ---

// They tell their moves by WM_HSCROLL and WM_VSCROLL.
constexpr DWORD TBS_HORZ = 0x00;
constexpr DWORD TBS_VERT = 0x02;
constexpr DWORD TBS_AUTOTICKS = 0x01;
constexpr DWORD TBS_BOTTOM = 0x00;
constexpr DWORD TBS_RIGHT = 0x00;
constexpr DWORD TBS_TOP = 0x04;
constexpr DWORD TBS_LEFT = 0x04;
constexpr DWORD TBS_BOTH = 0x08;
constexpr DWORD TBS_NOTICKS = 0x10;
constexpr DWORD TBS_ENABLESELRANGE = 0x20;
constexpr DWORD TBS_NOTHUMB = 0x80;

constexpr UINT TBM_GETPOS = WM_USER + 0;
constexpr UINT TBM_GETRANGEMIN = WM_USER + 1;
constexpr UINT TBM_GETRANGEMAX = WM_USER + 2;
constexpr UINT TBM_GETTIC = WM_USER + 3;
constexpr UINT TBM_SETTIC = WM_USER + 4;
constexpr UINT TBM_SETPOS = WM_USER + 5;
constexpr UINT TBM_SETRANGE = WM_USER + 6;
constexpr UINT TBM_SETRANGEMIN = WM_USER + 7;
constexpr UINT TBM_SETRANGEMAX = WM_USER + 8;
constexpr UINT TBM_CLEARTICS = WM_USER + 9;
constexpr UINT TBM_SETSEL = WM_USER + 10;
constexpr UINT TBM_SETSELSTART = WM_USER + 11;
constexpr UINT TBM_SETSELEND = WM_USER + 12;
constexpr UINT TBM_GETTICPOS = WM_USER + 15;
constexpr UINT TBM_GETNUMTICS = WM_USER + 16;
constexpr UINT TBM_GETSELSTART = WM_USER + 17;
constexpr UINT TBM_GETSELEND = WM_USER + 18;
constexpr UINT TBM_CLEARSEL = WM_USER + 19;
constexpr UINT TBM_SETTICFREQ = WM_USER + 20;
constexpr UINT TBM_SETPAGESIZE = WM_USER + 21;
constexpr UINT TBM_GETPAGESIZE = WM_USER + 22;
constexpr UINT TBM_SETLINESIZE = WM_USER + 23;
constexpr UINT TBM_GETLINESIZE = WM_USER + 24;
constexpr UINT TBM_GETTHUMBRECT = WM_USER + 25;
constexpr UINT TBM_GETCHANNELRECT = WM_USER + 26;

// --- Up-down buttons: "msctls_updown32" ---

// The buddy, which may be null, shows the position.
HWND CreateUpDownControl(DWORD style, int x, int y, int width, int height, HWND parent, int id,
                         HINSTANCE module, HWND buddy, int upper, int lower, int position);

constexpr DWORD UDS_WRAP = 0x01;
constexpr DWORD UDS_SETBUDDYINT = 0x02;
constexpr DWORD UDS_ALIGNRIGHT = 0x04;
constexpr DWORD UDS_ALIGNLEFT = 0x08;
constexpr DWORD UDS_AUTOBUDDY = 0x10;
constexpr DWORD UDS_ARROWKEYS = 0x20;
constexpr DWORD UDS_HORZ = 0x40;
constexpr DWORD UDS_NOTHOUSANDS = 0x80;

constexpr UINT UDM_SETRANGE = WM_USER + 101;
constexpr UINT UDM_GETRANGE = WM_USER + 102;
constexpr UINT UDM_SETPOS = WM_USER + 103;
constexpr UINT UDM_GETPOS = WM_USER + 104;
constexpr UINT UDM_SETBUDDY = WM_USER + 105;
constexpr UINT UDM_GETBUDDY = WM_USER + 106;
constexpr UINT UDM_SETACCEL = WM_USER + 107;
constexpr UINT UDM_GETACCEL = WM_USER + 108;
constexpr UINT UDM_SETBASE = WM_USER + 109;
constexpr UINT UDM_GETBASE = WM_USER + 110;

// UDM_SETACCEL: the step after so many seconds.
struct UDACCEL {
    UINT nSec;
    UINT nInc;
};

struct NMUPDOWN {
    NMHDR hdr;
    int iPos;
    int iDelta;  // may be changed
};
constexpr UINT UDN_DELTAPOS = 0U - 722;

// --- Hot keys: "msctls_hotkey32" ---

constexpr UINT HKM_SETHOTKEY = WM_USER + 1;
constexpr UINT HKM_GETHOTKEY = WM_USER + 2;
constexpr UINT HKM_SETRULES = WM_USER + 3;

constexpr BYTE HOTKEYF_SHIFT = 0x01;
constexpr BYTE HOTKEYF_CONTROL = 0x02;
constexpr BYTE HOTKEYF_ALT = 0x04;
constexpr BYTE HOTKEYF_EXT = 0x08;

// HKM_SETRULES: combinations that are refused.
constexpr WPARAM HKCOMB_NONE = 0x01;
constexpr WPARAM HKCOMB_S = 0x02;
constexpr WPARAM HKCOMB_C = 0x04;
constexpr WPARAM HKCOMB_A = 0x08;
constexpr WPARAM HKCOMB_SC = 0x10;
constexpr WPARAM HKCOMB_SA = 0x20;
constexpr WPARAM HKCOMB_CA = 0x40;
constexpr WPARAM HKCOMB_SCA = 0x80;

// --- Animations: "SysAnimate32" ---

constexpr DWORD ACS_CENTER = 1;
constexpr DWORD ACS_TRANSPARENT = 2;
constexpr DWORD ACS_AUTOPLAY = 4;

constexpr UINT ACM_OPEN = WM_USER + 100;
constexpr UINT ACM_PLAY = WM_USER + 101;
constexpr UINT ACM_STOP = WM_USER + 102;

constexpr WORD ACN_START = 1;
constexpr WORD ACN_STOP = 2;

// --- Lists whose items can be dragged ---

// The list then tells its parent by the registered message "commctrl_DragListMsg": wParam is the
// list's ID, lParam a DRAGLISTINFO.
BOOL MakeDragList(HWND list);

// The item under a point of the screen, or -1. Just outside of the list it may scroll first.
int LBItemFromPt(HWND list, POINT point, BOOL scroll);

// Marks the place before an item, or nothing with -1.
void DrawInsert(HWND parent, HWND list, int item);

struct DRAGLISTINFO {
    UINT uNotification;
    HWND hWnd;
    POINT ptCursor;
};
constexpr UINT DL_BEGINDRAG = WM_USER + 133;
constexpr UINT DL_DRAGGING = WM_USER + 134;
constexpr UINT DL_DROPPED = WM_USER + 135;
constexpr UINT DL_CANCELDRAG = WM_USER + 136;

// Answers to DL_DRAGGING: the cursor.
constexpr LRESULT DL_CURSORSET = 0;
constexpr LRESULT DL_STOPCURSOR = 1;
constexpr LRESULT DL_COPYCURSOR = 2;
constexpr LRESULT DL_MOVECURSOR = 3;
}
#pragma GCC visibility pop
