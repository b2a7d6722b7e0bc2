#include "vole/tools.h"

#include "ole2.h"
#include "vmodule/blocks.h"
#include "wingdi.h"
#include "winuser.h"

void VOleConvertRectHimetric(RECT* rect, HDC dc, bool toPixels) {
    if (!rect)
        return;
    const HDC used = dc ? dc : ::GetDC(nullptr);
    const int mode = ::SetMapMode(used, MM_HIMETRIC);
    (toPixels ? ::LPtoDP : ::DPtoLP)(used, reinterpret_cast<POINT*>(rect), 2);
    ::SetMapMode(used, mode);
    if (!dc)
        ::ReleaseDC(nullptr, used);
}

void VOleDrawRectOutline(const RECT* rect, HDC dc, bool isDashed) {
    if (!rect || !dc)
        return;
    const HGDIOBJ pen = isDashed ? ::CreatePen(PS_DASH, 1, 0) : ::GetStockObject(BLACK_PEN);
    const HGDIOBJ oldPen = ::SelectObject(dc, pen);
    const HGDIOBJ oldBrush = ::SelectObject(dc, ::GetStockObject(NULL_BRUSH));
    ::Rectangle(dc, rect->left, rect->top, rect->right, rect->bottom);
    ::SelectObject(dc, oldBrush);
    ::SelectObject(dc, oldPen);
    if (isDashed)
        ::DeleteObject(pen);
}

void VOleDrawHandles(const RECT& rect, HDC dc) {
    constexpr int kSize = 5;
    const LONG x[] = {rect.left, (rect.left + rect.right - kSize) / 2, rect.right - kSize};
    const LONG y[] = {rect.top, (rect.top + rect.bottom - kSize) / 2, rect.bottom - kSize};
    for (int i = 0; i < 9; ++i) {
        const RECT handle{x[i % 3], y[i / 3], x[i % 3] + kSize, y[i / 3] + kSize};
        if (i != 4)
            ::InvertRect(dc, &handle);
    }
}

void VOleDrawHatching(const RECT& rect, HDC dc) {
    constexpr WORD kLines[] = {0x11, 0x22, 0x44, 0x88, 0x11, 0x22, 0x44, 0x88};
    constexpr DWORD kKeepWhereWhite = 0x00A000C9;  // the surface and the pattern
    const HBITMAP bitmap = ::CreateBitmap(8, 8, 1, 1, kLines);
    const HBRUSH brush = ::CreatePatternBrush(bitmap);
    const HGDIOBJ oldBrush = ::SelectObject(dc, brush);
    const COLORREF oldText = ::SetTextColor(dc, RGB(255, 255, 255));
    const COLORREF oldBack = ::SetBkColor(dc, RGB(0, 0, 0));
    ::PatBlt(dc, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top,
             kKeepWhereWhite);
    ::SetBkColor(dc, oldBack);
    ::SetTextColor(dc, oldText);
    ::SelectObject(dc, oldBrush);
    ::DeleteObject(brush);
    ::DeleteObject(bitmap);
}

void VOleFreePicture(HGLOBAL picture) {
    STGMEDIUM medium{};
    medium.tymed = TYMED_MFPICT;
    medium.hMetaFilePict = picture;
    if (picture)
        ::ReleaseStgMedium(&medium);
}

HGLOBAL VOleDuplicateGlobal(HGLOBAL source) {
    return MakeBlock(ReadBlock(source));
}
