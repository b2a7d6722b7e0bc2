// What the windows of a test show, and pictures for them.
#pragma once

#include "events.h"
#include "vbitmap.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vwindow.h"
#include "windows.h"

constexpr COLORREF kRed = RGB(200, 30, 30);
constexpr COLORREF kBlue = RGB(30, 30, 200);

inline VBrush MakeBrush(COLORREF color) {
    VColor wanted;
    wanted.SetRGB(color);
    return VBrush(wanted);
}

inline VBitmap MakeSquare(int size, COLORREF color) {
    const VBitmap bitmap(size, size, 1, 32);
    VCanvas canvas(::CreateCompatibleDC(nullptr), true);
    canvas.SetBitmap(bitmap);
    const VBrush brush = MakeBrush(color);
    canvas.FillRectangle(VRect(0, 0, size, size), &brush);
    return bitmap;
}

// A pixel of a window's client area, once everything has been painted.
inline COLORREF ColorAt(const VWindow& window, int x, int y) {
    HandleMessages();
    const HDC dc = ::GetDC(window.GetHandle());
    const COLORREF color = ::GetPixel(dc, x, y);
    ::ReleaseDC(window.GetHandle(), dc);
    return color;
}
