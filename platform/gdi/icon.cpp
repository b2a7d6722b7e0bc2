#include "gdi/icon.h"

#include "gdi/stretch.h"
#include "winuser.h"

namespace platform {
namespace {

constexpr COLORREF kBlackColor = RGB(0, 0, 0);
constexpr COLORREF kWhiteColor = RGB(255, 255, 255);

HBITMAP MakeBitmap(Surface surface, int depth) {
    return surface ? static_cast<HBITMAP>(MakeHandle(new Bitmap(std::move(surface), depth)))
                   : Fail<HBITMAP>(ERROR_NOT_ENOUGH_MEMORY);
}

Surface Stacked(const Surface& upper, const Surface& lower) {
    Surface both(upper.GetWidth(), upper.GetHeight() + lower.GetHeight(), upper.IsMonochrome());
    for (int y = 0; y < both.GetHeight(); ++y)
        std::ranges::copy(y < upper.GetHeight() ? upper.GetPixels(y)
                                                : lower.GetPixels(y - upper.GetHeight()),
                          both.GetRow(y));
    return both;
}

bool IsSmaller(SIZE a, SIZE b) {
    return a.cx < b.cx || a.cy < b.cy;
}

// Makes a picture and its mask smaller, with the average of the pixels that are opaque.
void Shrink(const Icon::Description& icon, Surface& picture, Surface& mask) {
    Surface opacity(icon.mask.GetWidth(), icon.mask.GetHeight()), colors = Copy(icon.picture);
    if (!opacity || !colors)
        return;
    for (int y = 0; y < opacity.GetHeight(); ++y)
        for (int x = 0; x < opacity.GetWidth(); ++x) {
            opacity.GetRow(y)[x] = ~icon.mask.GetRow(y)[x] & kColorMask;
            colors.GetRow(y)[x] &= opacity.GetRow(y)[x];
        }
    const RECT all = mask.GetBounds();
    opacity = Stretch(opacity, opacity.GetBounds(), all, all, HALFTONE);
    picture = Stretch(colors, colors.GetBounds(), all, all, HALFTONE);
    for (int y = 0; y < opacity.GetHeight(); ++y)
        for (int x = 0; x < opacity.GetWidth(); ++x) {
            const uint32_t part = opacity.GetRow(y)[x] & 0xFF;
            const bool isOpaque = part >= 0x80;
            uint32_t color = 0;
            for (int shift = 0; isOpaque && shift < 24; shift += 8)
                color |= std::min((picture.GetRow(y)[x] >> shift & 0xFF) * 0xFF / part, 0xFFu)
                         << shift;
            picture.GetRow(y)[x] = color;
            mask.GetRow(y)[x] = isOpaque ? kBlack : kWhite;
        }
}

}  // namespace

Icon::Description Resized(const Icon::Description& icon, SIZE size) {
    const SIZE before{icon.mask.GetWidth(), icon.mask.GetHeight()};
    Icon::Description result{icon.isCursor,
                             {::MulDiv(icon.hotSpot.x, size.cx, before.cx),
                              ::MulDiv(icon.hotSpot.y, size.cy, before.cy)},
                             Resized(icon.mask, size),
                             Resized(icon.picture, size),
                             icon.depth};
    if (IsSmaller(size, before) && !icon.picture.IsMonochrome() && result.mask && result.picture)
        Shrink(icon, result.picture, result.mask);
    return result;
}

const Icon* Icon::GetFiner(int scale) const {
    std::call_once(fIsAsked, [&] {
        if (makeFiner)
            fFiner = makeFiner(scale);
    });
    return fFiner.Get();
}

bool Icon::Draw(DeviceContext& context, const RECT& place, UINT flags) const {
    const SIZE size = GetSize(), wanted{place.right - place.left, place.bottom - place.top};
    const int scale = context.GetFineness();
    if (const Icon* finer = scale > 1 ? GetFiner(scale) : nullptr)
        return finer->Draw(context, place, flags);
    const SIZE pixels{wanted.cx * scale, wanted.cy * scale};
    if (IsSmaller(pixels, size) && wanted.cx > 0 && wanted.cy > 0)
        return Icon(Resized(fDescription, pixels)).Draw(context, place, flags);
    const RECT all{0, 0, size.cx, size.cy};
    const bool hasMask = flags & DI_MASK, hasPicture = flags & DI_IMAGE;
    auto draw = [&](const Surface& surface, DWORD operation) {
        return context.Do(call::Blit{place, &surface, all, kWhiteColor, RopFromCode(operation)});
    };
    context.Do(call::Save{});
    context.Do(call::Set{&ContextState::textColor, kBlackColor});
    context.Do(call::Set{&ContextState::backColor, kWhiteColor});
    context.Do(call::Set{&ContextState::stretchMode, int{COLORONCOLOR}});
    const bool isDrawn = (!hasMask || draw(fDescription.mask, hasPicture ? SRCAND : SRCCOPY)) &&
                         (!hasPicture || draw(fDescription.picture, hasMask ? SRCINVERT : SRCCOPY));
    context.Do(call::Restore{1});
    return isDrawn;
}

}  // namespace platform

using namespace platform;

HICON CreateIconIndirect(const ICONINFO* info) {
    Ref<Bitmap> mask = FromHandle<Bitmap>(info->hbmMask);
    Ref<Bitmap> colors = info->hbmColor ? FromHandle<Bitmap>(info->hbmColor) : Ref<Bitmap>();
    if (!mask || (info->hbmColor && !colors))
        return nullptr;
    Surface maskRoom, colorsRoom;
    const Surface& plainMask = mask->GetPlain(maskRoom);
    const int width = plainMask.GetWidth(), rows = plainMask.GetHeight();
    const int height = colors ? rows : rows / 2;
    if (!height)
        return Fail<HICON>(ERROR_INVALID_PARAMETER);

    Icon::Description icon{!info->fIcon,
                           {static_cast<LONG>(info->xHotspot), static_cast<LONG>(info->yHotspot)}};
    icon.mask = CopyPart(plainMask, {0, 0, width, height}, true);
    if (colors) {
        icon.picture = Resized(colors->GetPlain(colorsRoom), {width, height});
        icon.depth = colors->depth;
    } else {
        icon.picture = CopyPart(plainMask, {0, height, width, 2 * height}, true);
    }
    if (!icon.mask || !icon.picture)
        return Fail<HICON>(ERROR_NOT_ENOUGH_MEMORY);
    return static_cast<HICON>(MakeHandle(new Icon(std::move(icon))));
}

BOOL GetIconInfo(HICON handle, ICONINFO* info) {
    Ref<Icon> icon = FromHandle<Icon>(handle);
    if (!icon)
        return FALSE;
    const auto& [isCursor, hotSpot, mask, picture, depth] = icon->GetDescription();
    const bool hasColors = depth > 1;
    *info = {!isCursor, static_cast<DWORD>(hotSpot.x), static_cast<DWORD>(hotSpot.y),
             MakeBitmap(hasColors ? Copy(mask) : Stacked(mask, picture), 1),
             hasColors ? MakeBitmap(Copy(picture), depth) : nullptr};
    if (info->hbmMask && (info->hbmColor || !hasColors))
        return TRUE;
    ::DeleteObject(info->hbmMask ? info->hbmMask : info->hbmColor);
    return FALSE;
}

BOOL DestroyIcon(HICON handle) {
    Ref<Icon> icon = FromHandle<Icon>(handle);
    return icon && (icon->isPermanent || TakeHandle(handle));
}

BOOL DestroyCursor(HCURSOR handle) {
    return DestroyIcon(handle);
}

BOOL DrawIcon(HDC dc, int x, int y, HICON icon) {
    return DrawIconEx(dc, x, y, icon, 0, 0, 0, nullptr, DI_NORMAL | DI_DEFAULTSIZE);
}

BOOL DrawIconEx(HDC dc, int x, int y, HICON handle, int width, int height, UINT, HBRUSH background,
                UINT flags) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    Ref<Icon> icon = FromHandle<Icon>(handle);
    Ref<Brush> brush = background ? FromHandle<Brush>(background) : Ref<Brush>();
    if (!context || !icon || (background && !brush))
        return FALSE;
    const bool hasDefaultSize = flags & DI_DEFAULTSIZE;
    if (!width)
        width = hasDefaultSize ? ::GetSystemMetrics(SM_CXICON) : icon->GetSize().cx;
    if (!height)
        height = hasDefaultSize ? ::GetSystemMetrics(SM_CYICON) : icon->GetSize().cy;
    const RECT place{x, y, x + width, y + height};
    if (!brush)
        return icon->Draw(*context, place, flags);

    // Put together out of sight, so that the background never shows alone.
    const RECT all{0, 0, width, height};
    Ref<Bitmap> bitmap = new Bitmap(Surface(width, height), 32);
    if (!bitmap->surface)
        return Fail(ERROR_NOT_ENOUGH_MEMORY);
    Ref<DeviceContext> memory = MakeMemoryContext(context->GetDevice());
    memory->state.bitmap.object = bitmap;
    memory->Do(call::Fill{all, brush.Get(), kPaintPattern});
    icon->Draw(*memory, all, flags);
    return context->Do(call::Blit{place, &bitmap->surface, all, kWhiteColor, kCopySource});
}
