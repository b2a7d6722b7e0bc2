#include "gdi/dc.h"
#include "gdi/metafile.h"

namespace platform {

template <class Value>
Value call::Set<Value>::Perform(DeviceContext& context) const {
    return std::exchange(context.state.*field, value);
}

template struct call::Set<int>;
template struct call::Set<COLORREF>;
template struct call::Set<POINT>;
template struct call::Set<Mapping>;
template struct call::Set<Selection>;

}  // namespace platform

using namespace platform;

namespace {

int SetMode(HDC dc, int ContextState::*field, int mode, int last) {
    if (mode < 1 || mode > last)
        return Fail<int>(ERROR_INVALID_PARAMETER);
    return Do(dc, call::Set{field, mode});
}

template <class Value>
Value Get(HDC dc, Value ContextState::*field, Value failure = {}) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    return context ? context->state.*field : failure;
}

// Changes an origin or, in the modes that let callers do so, an extent.
template <class Value>
BOOL SetMapping(HDC dc, Value Mapping::*field, Value value, Value* previous) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    Mapping mapping = context->state.mapping;
    Value before = std::exchange(mapping.*field, value);
    if (previous)
        *previous = before;
    // Whatever the extent of an older metafile's window, a unit of it is a pixel until it is
    // played.
    const bool hasFreeUnits = mapping.HasFreeExtents() || mapping.mode == MM_TEXT;
    const bool hasNoDevice = hasFreeUnits && IsOlderMetafile(*context);
    if (hasNoDevice)
        mapping.viewportExtent = mapping.windowExtent;
    if (std::is_same_v<Value, POINT> || mapping.HasFreeExtents() || hasNoDevice)
        context->Do(call::Set{&ContextState::mapping, mapping});
    return TRUE;
}

BOOL SetExtent(HDC dc, SIZE Mapping::*field, SIZE extent, SIZE* previous) {
    if (!extent.cx || !extent.cy)
        return Fail(ERROR_INVALID_PARAMETER);
    return SetMapping(dc, field, extent, previous);
}

constexpr int kNoSpacing = static_cast<int>(0x80000000);

}  // namespace

COLORREF SetBkColor(HDC dc, COLORREF color) {
    return Do(dc, call::Set{&ContextState::backColor, color}, CLR_INVALID);
}

COLORREF SetTextColor(HDC dc, COLORREF color) {
    return Do(dc, call::Set{&ContextState::textColor, color}, CLR_INVALID);
}

int SetBkMode(HDC dc, int mode) {
    return SetMode(dc, &ContextState::backMode, mode, OPAQUE);
}

int SetROP2(HDC dc, int mode) {
    return SetMode(dc, &ContextState::mixMode, mode, R2_WHITE);
}

int SetPolyFillMode(HDC dc, int mode) {
    return SetMode(dc, &ContextState::fillMode, mode, WINDING);
}

int SetStretchBltMode(HDC dc, int mode) {
    return SetMode(dc, &ContextState::stretchMode, mode, HALFTONE);
}

int SetArcDirection(HDC dc, int direction) {
    return SetMode(dc, &ContextState::arcDirection, direction, AD_CLOCKWISE);
}

UINT SetTextAlign(HDC dc, UINT flags) {
    return Do(dc, call::Set{&ContextState::textAlign, static_cast<int>(flags)}, int{-1});
}

int SetTextCharacterExtra(HDC dc, int extra) {
    return Do(dc, call::Set{&ContextState::textSpacing, extra}, kNoSpacing);
}

COLORREF GetBkColor(HDC dc) {
    return Get(dc, &ContextState::backColor, CLR_INVALID);
}

COLORREF GetTextColor(HDC dc) {
    return Get(dc, &ContextState::textColor, CLR_INVALID);
}

int GetBkMode(HDC dc) {
    return Get(dc, &ContextState::backMode);
}

int GetROP2(HDC dc) {
    return Get(dc, &ContextState::mixMode);
}

int GetPolyFillMode(HDC dc) {
    return Get(dc, &ContextState::fillMode);
}

int GetStretchBltMode(HDC dc) {
    return Get(dc, &ContextState::stretchMode);
}

int GetArcDirection(HDC dc) {
    return Get(dc, &ContextState::arcDirection);
}

UINT GetTextAlign(HDC dc) {
    return Get(dc, &ContextState::textAlign, -1);
}

BOOL MoveToEx(HDC dc, int x, int y, POINT* previous) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    const POINT before = context->Do(call::Set{&ContextState::position, POINT{x, y}});
    if (previous)
        *previous = before;
    return TRUE;
}

BOOL GetCurrentPositionEx(HDC dc, POINT* position) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    *position = context->state.position;
    return TRUE;
}

int SetMapMode(HDC dc, int mode) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return 0;
    Mapping mapping = context->state.mapping;
    const int previous = mapping.mode;
    if (mode < MM_TEXT || mode > MM_ANISOTROPIC)
        return Fail<int>(ERROR_INVALID_PARAMETER);

    constexpr int kUnitsPerInch[] = {254, 2540, 100, 1000, 1440, 254};  // from MM_LOMETRIC
    mapping.mode = mode;
    if (mode == MM_TEXT) {
        mapping.windowExtent = mapping.viewportExtent = {1, 1};
    } else if (mode != MM_ANISOTROPIC) {
        const int units = kUnitsPerInch[mode - MM_LOMETRIC];
        const SIZE pixels = context->GetDevice().pixelsPerInch;
        mapping.windowExtent = {units, units};
        mapping.viewportExtent = {pixels.cx, -pixels.cy};
    }
    context->Do(call::Set{&ContextState::mapping, mapping});
    return previous;
}

int GetMapMode(HDC dc) {
    return Get(dc, &ContextState::mapping).mode;
}

BOOL SetWindowOrgEx(HDC dc, int x, int y, POINT* previous) {
    return SetMapping(dc, &Mapping::windowOrigin, {x, y}, previous);
}

BOOL SetViewportOrgEx(HDC dc, int x, int y, POINT* previous) {
    return SetMapping(dc, &Mapping::viewportOrigin, {x, y}, previous);
}

BOOL SetWindowExtEx(HDC dc, int x, int y, SIZE* previous) {
    return SetExtent(dc, &Mapping::windowExtent, {x, y}, previous);
}

BOOL SetViewportExtEx(HDC dc, int x, int y, SIZE* previous) {
    return SetExtent(dc, &Mapping::viewportExtent, {x, y}, previous);
}

static BOOL Convert(HDC dc, POINT* points, int count, bool toDevice) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    Transform transform = context->state.mapping.ToDevice();
    if (!toDevice)
        transform = transform.Inverted();
    for (int i = 0; i < count; ++i)
        points[i] = transform.Apply(points[i]);
    return TRUE;
}

BOOL LPtoDP(HDC dc, POINT* points, int count) {
    return Convert(dc, points, count, true);
}

BOOL DPtoLP(HDC dc, POINT* points, int count) {
    return Convert(dc, points, count, false);
}
