// Common controls, and the image lists that they show pictures of.
#pragma once

#include "windef.h"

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
}
#pragma GCC visibility pop
