#include "gdi/dc.h"
#include "winuser.h"

using namespace platform;

namespace {

Ref<Brush> BrushFrom(HBRUSH handle) {
    const auto number = reinterpret_cast<uintptr_t>(handle);
    const bool isSystemColor = number > 0 && number <= COLOR_COUNT;
    return FromHandle<Brush>(isSystemColor ? GetSysColorBrush(static_cast<int>(number) - 1)
                                           : handle);
}

BOOL FillFrame(HDC dc, const RECT& r, const Brush& brush, Rop rop) {
    if (IsEmpty(r))
        return FALSE;
    const Region frame(GetSides(r));
    return Do(dc, call::FillRegion{&frame, &brush, rop});
}

// Black and white pixels in turn. In 32 bits, since those of a monochrome pattern would take the
// context's colours.
const Brush& GetDottedBrush() {
    static const Ref<Brush>& brush = *[] {
        Surface pattern(2, 2);
        pattern.GetRow(0)[0] = pattern.GetRow(1)[1] = kWhite;
        return new Ref<Brush>(new Brush({BS_PATTERN, 0, 0}, std::move(pattern)));
    }();
    return *brush;
}

}  // namespace

int FillRect(HDC dc, const RECT* rectangle, HBRUSH handle) {
    Ref<Brush> brush = BrushFrom(handle);
    return brush && Do(dc, call::Fill{*rectangle, brush.Get(), kPaintPattern});
}

int FrameRect(HDC dc, const RECT* rectangle, HBRUSH handle) {
    Ref<Brush> brush = BrushFrom(handle);
    return brush && FillFrame(dc, *rectangle, *brush, kPaintPattern);
}

BOOL InvertRect(HDC dc, const RECT* rectangle) {
    return Do(dc, call::Fill{*rectangle, nullptr, RopFromCode(DSTINVERT)});
}

BOOL DrawFocusRect(HDC dc, const RECT* rectangle) {
    const Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (context && !IsEmpty(*rectangle) && context->ToggleOutline(*rectangle))
        return TRUE;
    return FillFrame(dc, *rectangle, GetDottedBrush(), RopFromCode(PATINVERT));
}

BOOL SetRect(RECT* area, int left, int top, int right, int bottom) {
    *area = {left, top, right, bottom};
    return TRUE;
}

BOOL EqualRect(const RECT* a, const RECT* b) {
    return AreEqual(*a, *b);
}

BOOL PtInRect(const RECT* area, POINT point) {
    return point.x >= area->left && point.x < area->right && point.y >= area->top &&
           point.y < area->bottom;
}

BOOL OffsetRect(RECT* area, int dx, int dy) {
    *area = {area->left + dx, area->top + dy, area->right + dx, area->bottom + dy};
    return TRUE;
}

BOOL InflateRect(RECT* area, int dx, int dy) {
    *area = {area->left - dx, area->top - dy, area->right + dx, area->bottom + dy};
    return TRUE;
}

BOOL IntersectRect(RECT* common, const RECT* a, const RECT* b) {
    const RECT found = Intersection(*a, *b);
    *common = IsEmpty(found) ? RECT{} : found;
    return !IsEmpty(found);
}

BOOL UnionRect(RECT* around, const RECT* a, const RECT* b) {
    const RECT found = Union(*a, *b);
    *around = IsEmpty(found) ? RECT{} : found;
    return !IsEmpty(found);
}
