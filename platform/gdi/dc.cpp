#include "gdi/dc.h"

#include <cmath>

#include "gdi/desktop.h"

namespace platform {
namespace {

Selection Stock(int index) {
    HGDIOBJ handle = ::GetStockObject(index);
    return {handle, handle ? FromHandle<GdiObject>(handle) : Ref<GdiObject>()};
}

// What every memory context holds at first, and others call their bitmap.
const Selection& DefaultBitmap() {
    static const auto& bitmap = *[] {
        Ref<Bitmap> object = new Bitmap(Surface(1, 1, true), 1);
        object->isPermanent = true;
        return new Selection{MakeHandle(object), object};
    }();
    return bitmap;
}

}  // namespace

DeviceContext::DeviceContext(const Device& device, std::unique_ptr<DrawingTarget> target)
    : Object(kKind), fDevice(device), fTarget(std::move(target)) {
    state.pen = Stock(BLACK_PEN);
    state.brush = Stock(WHITE_BRUSH);
    state.font = Stock(SYSTEM_FONT);
    state.palette = Stock(DEFAULT_PALETTE);
    state.bitmap.handle = DefaultBitmap().handle;
}

Ref<DeviceContext> MakeMemoryContext(const Device& device) {
    Ref<DeviceContext> context = new DeviceContext(device);
    context->state.bitmap = DefaultBitmap();
    return context;
}

Region DeviceContext::GetVisibleRegion() const {
    Region region = state.bitmap.object ? static_cast<Bitmap&>(*state.bitmap.object).area
                    : fTarget           ? fTarget->GetVisibleRegion()
                                        : Region({0, 0, fDevice.pixels.cx, fDevice.pixels.cy});
    if (state.clip)
        region &= *state.clip;
    return region;
}

Surface DeviceContext::Read(RECT& area) const {
    Surface copy;
    auto read = [&](const Painter& painter) {
        const int scale = painter.GetScale();
        const POINT corner = Finer(POINT{area.left, area.top}, scale);
        if (!copy)
            copy = Surface((area.right - area.left) * scale, (area.bottom - area.top) * scale,
                           painter.IsMonochrome(), scale);
        if (!copy)
            return;
        painter.ForEachVisible(area, [&](const RECT& visible) {
            const RECT part = Finer(visible, scale);
            for (int y = part.top; y < part.bottom; ++y)
                std::copy_n(painter.FineAt(part.left, y), part.right - part.left,
                            copy.GetRow(y - corner.y) + (part.left - corner.x));
        });
    };
    if (auto* bitmap = static_cast<Bitmap*>(state.bitmap.object.Get())) {
        area = Intersection(area, bitmap->area.GetBounds());
        read(Painter(bitmap->surface, {}, bitmap->area, nullptr));
    } else if (fTarget) {
        area = Intersection(area, fTarget->GetVisibleRegion().GetBounds());
        fTarget->Paint(area, nullptr, std::ref(read));
        if (!copy)
            copy = Surface(area.right - area.left, area.bottom - area.top);
    }
    return copy;
}

int call::Save::Perform(DeviceContext& context) const {
    context.saved.push_back(context.state);
    return static_cast<int>(context.saved.size());
}

bool call::Restore::Perform(DeviceContext& context) const {
    const int count = static_cast<int>(context.saved.size());
    if (back < 1 || back > count)
        return Fail<bool>(ERROR_INVALID_PARAMETER);
    context.state = std::move(context.saved[count - back]);
    context.saved.resize(count - back);
    return true;
}

}  // namespace platform

using namespace platform;

HDC CreateCompatibleDC(HDC dc) {
    const Device* device = &GetScreenDevice();
    if (dc) {
        Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
        if (!context)
            return nullptr;
        device = &context->GetDevice();
    }
    return static_cast<HDC>(MakeHandle(MakeMemoryContext(*device)));
}

BOOL DeleteDC(HDC dc) {
    return FromHandle<DeviceContext>(dc) && TakeHandle(dc);
}

int SaveDC(HDC dc) {
    return Do(dc, call::Save{});
}

BOOL RestoreDC(HDC dc, int saved) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    const int count = static_cast<int>(context->saved.size());
    return context->Do(call::Restore{saved < 0 ? -saved : count + 1 - saved});
}

static int Millimetres(int pixels, int pixelsPerInch) {
    return static_cast<int>(std::lround(pixels * 25.4 / pixelsPerInch));
}

int GetDeviceCaps(HDC dc, int index) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return 0;
    const Device& device = context->GetDevice();
    switch (index) {
    case TECHNOLOGY: return device.technology;
    case HORZSIZE: return Millimetres(device.pixels.cx, device.pixelsPerInch.cx);
    case VERTSIZE: return Millimetres(device.pixels.cy, device.pixelsPerInch.cy);
    case HORZRES: return device.pixels.cx;
    case VERTRES: return device.pixels.cy;
    case BITSPIXEL: return 32;
    case PLANES: return 1;
    case NUMCOLORS: return -1;
    case RASTERCAPS:
        return RC_BITBLT | RC_BITMAP64 | RC_DI_BITMAP | RC_STRETCHBLT | RC_FLOODFILL |
               RC_STRETCHDIB;
    case LOGPIXELSX: return device.pixelsPerInch.cx;
    case LOGPIXELSY: return device.pixelsPerInch.cy;
    case COLORRES: return 24;
    case PHYSICALWIDTH: return device.paper.cx;
    case PHYSICALHEIGHT: return device.paper.cy;
    case PHYSICALOFFSETX: return device.paperOrigin.x;
    case PHYSICALOFFSETY: return device.paperOrigin.y;
    default: return 0;
    }
}
