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

// The same icon with more pixels, each a mixture of the nearest ones, so that edges aren't steps.
Ref<Icon> Smoothed(const Icon::Description& icon, int scale) {
    const int width = icon.mask.GetWidth(), height = icon.mask.GetHeight();
    if (icon.picture.IsMonochrome())
        return {};
    Icon::Description result{icon.isCursor,
                             {icon.hotSpot.x * scale, icon.hotSpot.y * scale},
                             Surface(width * scale, height * scale, true),
                             Surface(width * scale, height * scale),
                             icon.depth};
    if (!result.mask || !result.picture)
        return {};
    for (int y = 0; y < height * scale; ++y)
        for (int x = 0; x < width * scale; ++x) {
            // In halves of the finer pixels: from the middle of the first to that of this one.
            const int across = 2 * x + 1 - scale, down = 2 * y + 1 - scale, unit = 2 * scale;
            const int left = across < 0 ? -1 : across / unit, top = down < 0 ? -1 : down / unit;
            int opacity = 0, colors[3] = {};
            for (int row = top; row <= top + 1; ++row)
                for (int column = left; column <= left + 1; ++column) {
                    const int i = std::clamp(column, 0, width - 1);
                    const int j = std::clamp(row, 0, height - 1);
                    const int part = (unit - std::abs(across - column * unit)) *
                                     (unit - std::abs(down - row * unit));
                    if (icon.mask.GetRow(j)[i] & icon.picture.GetRow(j)[i] & kColorMask)
                        return {};  // it inverts what lies beneath
                    if (icon.mask.GetRow(j)[i] & kColorMask)
                        continue;
                    opacity += part;
                    for (int shift = 0; shift < 3; ++shift)
                        colors[shift] += part * (icon.picture.GetRow(j)[i] >> 8 * shift & 0xFF);
                }
            const bool isOpaque = 2 * opacity >= unit * unit;
            uint32_t color = 0;
            for (int shift = 0; isOpaque && shift < 3; ++shift)
                color |= static_cast<uint32_t>(colors[shift] / opacity) << 8 * shift;
            result.mask.GetRow(y)[x] = isOpaque ? kBlack : kWhite;
            result.picture.GetRow(y)[x] = color;
        }
    return new Icon(std::move(result));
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
        if (!fFiner)
            fFiner = Smoothed(fDescription, scale);
    });
    return fFiner.Get();
}

bool Icon::Draw(DeviceContext& context, const RECT& place, UINT flags) const {
    const SIZE size = GetSize(), wanted{place.right - place.left, place.bottom - place.top};
    const int scale = context.GetFineness();
    const SIZE pixels{wanted.cx * scale, wanted.cy * scale};
    if (const Icon* finer = scale > 1 && IsSmaller(size, pixels) ? GetFiner(scale) : nullptr)
        return finer->Draw(context, place, flags);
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
