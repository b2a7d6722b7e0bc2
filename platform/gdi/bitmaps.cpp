#include "gdi/dc.h"
#include "gdi/format.h"
#include "gdi/stretch.h"
#include "winuser.h"

using namespace platform;

namespace {

constexpr int kAlignment = 2;  // of rows in a device's own format

HBITMAP MakeBitmap(int width, int height, int depth, int scale = 1) {
    Surface surface(width * scale, height * scale, depth == 1, scale);
    if (!surface)
        return Fail<HBITMAP>(width < 1 || height < 1 ? ERROR_INVALID_PARAMETER
                                                     : ERROR_NOT_ENOUGH_MEMORY);
    return static_cast<HBITMAP>(MakeHandle(new Bitmap(std::move(surface), depth)));
}

}  // namespace

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bits, const void* data) {
    const int depth = static_cast<int>(planes * bits);
    if (!IsDepth(depth))
        return Fail<HBITMAP>(ERROR_INVALID_PARAMETER);
    HBITMAP bitmap = MakeBitmap(width, height, depth);
    if (!bitmap || !data)
        return bitmap;
    Surface& surface = FromHandle<Bitmap>(bitmap)->surface;
    const PixelFormat format(depth);
    const auto* row = static_cast<const uint8_t*>(data);
    for (int y = 0; y < height; ++y, row += GetRowSize(width, depth, kAlignment))
        ReadRow(format, row, surface.GetPixels(y));
    return bitmap;
}

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return nullptr;
    auto* selected = static_cast<Bitmap*>(context->state.bitmap.object.Get());
    return MakeBitmap(width, height, selected ? selected->depth : 32,
                      context->GetDevice().fineness);
}

HANDLE CopyImage(HANDLE image, UINT type, int width, int height, UINT) {
    if (type != IMAGE_BITMAP)
        return Fail<HANDLE>(ERROR_INVALID_PARAMETER);
    Ref<Bitmap> bitmap = FromHandle<Bitmap>(image);
    if (!bitmap)
        return nullptr;
    Surface room;
    const Surface& plain = bitmap->GetPlain(room);
    Surface copy =
        Resized(plain, {width ? width : plain.GetWidth(), height ? height : plain.GetHeight()});
    if (!copy)
        return Fail<HANDLE>(ERROR_NOT_ENOUGH_MEMORY);
    return MakeHandle(new Bitmap(std::move(copy), bitmap->depth));
}

HBRUSH CreatePatternBrush(HBITMAP handle) {
    Ref<Bitmap> bitmap = FromHandle<Bitmap>(handle);
    if (!bitmap)
        return nullptr;
    Surface room, copy = Copy(bitmap->GetPlain(room));
    if (!copy)
        return Fail<HBRUSH>(ERROR_NOT_ENOUGH_MEMORY);
    return static_cast<HBRUSH>(MakeHandle(new Brush({BS_PATTERN, 0, 0}, std::move(copy))));
}
