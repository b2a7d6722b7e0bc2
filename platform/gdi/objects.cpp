#include "gdi/objects.h"

#include <algorithm>
#include <cstdlib>

#include "gdi/dc.h"
#include "gdi/recent.h"
#include "gdi/stretch.h"

namespace platform {

int Pen::Describe(void* buffer, int size) const {
    return Answer(fDescription, buffer, size);
}

int Brush::Describe(void* buffer, int size) const {
    LOGBRUSH description{GetStyle(), GetColor(), static_cast<ULONG_PTR>(GetHatch())};
    return Answer(description, buffer, size);
}

int Palette::Describe(void* buffer, int size) const {
    return Answer(static_cast<WORD>(fEntries.size()), buffer, size);
}

int Bitmap::Describe(void* buffer, int size) const {
    BITMAP description{};
    const RECT all = area.GetBounds();
    description.bmWidth = all.right;
    description.bmHeight = all.bottom;
    description.bmWidthBytes = (all.right * depth + 15) / 16 * 2;
    description.bmPlanes = 1;
    description.bmBitsPixel = static_cast<WORD>(depth);
    return Answer(description, buffer, size);
}

const Surface& Bitmap::GetPlain(Surface& room) const {
    return surface.GetScale() > 1 ? room = Coarse(surface) : surface;
}

}  // namespace platform

using namespace platform;

static HBRUSH MakeBrush(const Brush::Description& description) {
    static auto& recent = *new RecentObjects<Brush, Brush::Description>;
    return static_cast<HBRUSH>(MakeHandle(recent.Get(description)));
}

HPEN CreatePen(int style, int width, COLORREF color) {
    if (style < PS_SOLID || style > PS_INSIDEFRAME)
        style = PS_SOLID;
    static auto& recent = *new RecentObjects<Pen, LOGPEN>;
    return static_cast<HPEN>(
        MakeHandle(recent.Get({static_cast<UINT>(style), {std::abs(width), 0}, color})));
}

HBRUSH CreateSolidBrush(COLORREF color) {
    return MakeBrush({BS_SOLID, color, 0});
}

HBRUSH CreateHatchBrush(int hatch, COLORREF color) {
    if (hatch < HS_HORIZONTAL || hatch > HS_DIAGCROSS)
        return Fail<HBRUSH>(ERROR_INVALID_PARAMETER);
    return MakeBrush({BS_HATCHED, color, hatch});
}

HPALETTE CreatePalette(const LOGPALETTE* palette) {
    if (!palette || !palette->palNumEntries)
        return Fail<HPALETTE>(ERROR_INVALID_PARAMETER);
    const PALETTEENTRY* entries = palette->palPalEntry;
    Ref<Palette> made = new Palette({entries, entries + palette->palNumEntries});
    return static_cast<HPALETTE>(MakeHandle(made));
}

UINT GetPaletteEntries(HPALETTE handle, UINT start, UINT count, PALETTEENTRY* entries) {
    const Ref<Palette> palette = FromHandle<Palette>(handle);
    const UINT total = palette ? palette->GetEntries().size() : 0;
    if (!entries)
        return total;
    count = std::min(count, total - std::min(start, total));
    if (count)
        std::copy_n(&palette->GetEntries()[start], count, entries);
    return count;
}

BOOL DeleteObject(HGDIOBJ handle) {
    Ref<GdiObject> object = FromHandle<GdiObject>(handle);
    return object && (object->isPermanent || TakeHandle(handle));
}

int GetObject(HGDIOBJ handle, int size, void* buffer) {
    Ref<GdiObject> object = FromHandle<GdiObject>(handle);
    return object ? object->Describe(buffer, size) : 0;
}

HGDIOBJ SelectObject(HDC dc, HGDIOBJ handle) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    Ref<GdiObject> object = FromHandle<GdiObject>(handle);
    if (!context || !object)
        return nullptr;
    Selection selection{handle, object};
    switch (object->GetKind()) {
    case Kind::Pen: return context->Do(call::Set{&ContextState::pen, selection}).handle;
    case Kind::Brush: return context->Do(call::Set{&ContextState::brush, selection}).handle;
    case Kind::Font: return context->Do(call::Set{&ContextState::font, selection}).handle;
    case Kind::Bitmap:
        // Not a call that a recording could repeat: it only changes what is drawn on.
        if (context->state.bitmap.object)
            return std::exchange(context->state.bitmap, selection).handle;
        break;
    case Kind::Region: {
        const Region& region = static_cast<RegionObject&>(*object).region;
        return reinterpret_cast<HGDIOBJ>(intptr_t{context->Do(call::Clip{&region})});
    }
    default: break;
    }
    return Fail<HGDIOBJ>(ERROR_INVALID_HANDLE);
}

HGDIOBJ GetCurrentObject(HDC dc, UINT type) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return nullptr;
    const ContextState& state = context->state;
    switch (type) {
    case OBJ_PEN: return state.pen.handle;
    case OBJ_BRUSH: return state.brush.handle;
    case OBJ_PAL: return state.palette.handle;
    case OBJ_FONT: return state.font.handle;
    case OBJ_BITMAP: return state.bitmap.handle;
    default: return Fail<HGDIOBJ>(ERROR_INVALID_PARAMETER);
    }
}

HPALETTE SelectPalette(HDC dc, HPALETTE handle, BOOL) {
    Ref<Palette> palette = FromHandle<Palette>(handle);
    if (!palette)
        return nullptr;
    return static_cast<HPALETTE>(
        Do(dc, call::Set{&ContextState::palette, Selection{handle, palette}}).handle);
}

UINT RealizePalette(HDC dc) {
    return FromHandle<DeviceContext>(dc) ? 0 : GDI_ERROR;
}

BOOL UpdateColors(HDC dc) {
    return static_cast<bool>(FromHandle<DeviceContext>(dc));
}
