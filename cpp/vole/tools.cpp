#include "vole/tools.h"

#include <cstring>

#include "winbase.h"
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

HGLOBAL VOleDuplicateGlobal(HGLOBAL source) {
    const SIZE_T size = source ? ::GlobalSize(source) : 0;
    const HGLOBAL copy = source ? ::GlobalAlloc(GHND, size) : nullptr;
    const void* from = copy ? ::GlobalLock(source) : nullptr;
    void* to = from ? ::GlobalLock(copy) : nullptr;
    if (to)
        std::memcpy(to, from, size);
    if (from)
        ::GlobalUnlock(source);
    if (to) {
        ::GlobalUnlock(copy);
        return copy;
    }
    if (copy)
        ::GlobalFree(copy);
    return nullptr;
}
