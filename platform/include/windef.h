// The platform's basic types, with the platform's widths: LONG and DWORD have 32 bits everywhere;
// what can carry a pointer or a handle is as wide as a pointer.
#pragma once

#include <cstddef>
#include <cstdint>

using BOOL = int;
using BYTE = uint8_t;
using WORD = uint16_t;
using SHORT = int16_t;
using INT = int;
using UINT = uint32_t;
using LONG = int32_t;
using ULONG = uint32_t;
using DWORD = uint32_t;
using COLORREF = uint32_t;
using HRESULT = int32_t;
using LCID = uint32_t;
using LANGID = uint16_t;
using ATOM = uint16_t;

using INT_PTR = intptr_t;
using UINT_PTR = uintptr_t;
using LONG_PTR = intptr_t;
using ULONG_PTR = uintptr_t;
using DWORD_PTR = uintptr_t;
using SIZE_T = size_t;

using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

constexpr BOOL FALSE = 0;
constexpr BOOL TRUE = 1;
constexpr int MAX_PATH = 260;

// Handles are numbers below 2^31 in pointers: never addresses, never reused at once. Kernel and
// drawing objects are untyped, so that functions for all of them take any; the others are told
// apart by the compiler.
using HANDLE = void*;
using HGLOBAL = HANDLE;
using HLOCAL = HANDLE;
using HGDIOBJ = void*;

using HWND = struct WindowHandle*;
using HDC = struct DeviceContextHandle*;
using HMENU = struct MenuHandle*;
using HACCEL = struct AcceleratorHandle*;
using HHOOK = struct HookHandle*;
using HICON = struct IconHandle*;
using HCURSOR = HICON;
using HINSTANCE = struct ModuleHandle*;
using HMODULE = HINSTANCE;
using HRSRC = struct ResourceHandle*;
using HKEY = struct RegistryKeyHandle*;
using HBITMAP = struct BitmapHandle*;
using HBRUSH = struct BrushHandle*;
using HPEN = struct PenHandle*;
using HFONT = struct FontHandle*;
using HPALETTE = struct PaletteHandle*;
using HRGN = struct RegionHandle*;
using HMETAFILE = struct MetafileHandle*;
using HENHMETAFILE = struct EnhancedMetafileHandle*;
using HIMAGELIST = struct ImageListHandle*;

// A function of any type; callers cast it to the right one.
using FARPROC = void (*)();

struct POINT {
    LONG x;
    LONG y;
};
using POINTL = POINT;

struct POINTS {
    SHORT x;
    SHORT y;
};

struct SIZE {
    LONG cx;
    LONG cy;
};

struct RECT {
    LONG left;
    LONG top;
    LONG right;
    LONG bottom;
};
using RECTL = RECT;

struct SYSTEMTIME {
    WORD wYear;
    WORD wMonth;
    WORD wDayOfWeek;
    WORD wDay;
    WORD wHour;
    WORD wMinute;
    WORD wSecond;
    WORD wMilliseconds;
};

struct GUID {
    DWORD Data1;
    WORD Data2;
    WORD Data3;
    BYTE Data4[8];
};

// A lock that its thread may enter again. What it holds is the platform's business.
struct CRITICAL_SECTION {
    alignas(8) BYTE state[48];
};

constexpr WORD LOWORD(DWORD_PTR value) {
    return static_cast<WORD>(value);
}
constexpr WORD HIWORD(DWORD_PTR value) {
    return static_cast<WORD>(value >> 16);
}
constexpr BYTE LOBYTE(DWORD_PTR value) {
    return static_cast<BYTE>(value);
}
constexpr BYTE HIBYTE(DWORD_PTR value) {
    return static_cast<BYTE>(value >> 8);
}
constexpr LONG MAKELONG(DWORD_PTR low, DWORD_PTR high) {
    return static_cast<LONG>(LOWORD(low) | static_cast<DWORD>(LOWORD(high)) << 16);
}

// A number in the place of a resource's name or type.
#ifdef RC_INVOKED
#define MAKEINTRESOURCE(number) number
#else
#define MAKEINTRESOURCE(number) (reinterpret_cast<const char*>(uintptr_t{WORD(number)}))
#endif
