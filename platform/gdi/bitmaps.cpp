#include "gdi/dc.h"

using namespace platform;

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return nullptr;
    auto* selected = static_cast<Bitmap*>(context->state.bitmap.object.Get());
    Surface surface(width, height, selected && selected->surface.IsMonochrome());
    if (!surface)
        return Fail<HBITMAP>(ERROR_NOT_ENOUGH_MEMORY);
    return static_cast<HBITMAP>(MakeHandle(new Bitmap(std::move(surface))));
}
