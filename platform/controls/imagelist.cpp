#include "controls/imagelist.h"

#include <algorithm>

#include "gdi/stretch.h"
#include "screen/screen.h"
#include "winuser.h"

namespace platform {
namespace {

// An image in colours, even if the picture has none. Without a mask it is opaque.
Icon::Description MakeImage(const Surface& picture, const Surface* mask, const RECT& part) {
    Icon::Description image;
    image.picture = CopyPart(picture, part, false);
    image.mask = mask ? CopyPart(*mask, part, true)
                      : Surface(part.right - part.left, part.bottom - part.top, true);
    image.depth = 32;
    return image;
}

Ref<Icon> Finish(Icon::Description image) {
    if (!image.mask || !image.picture)
        return Fail<Ref<Icon>>(ERROR_NOT_ENOUGH_MEMORY);
    return new Icon(std::move(image));
}

// Calls visit(pixel, mask, x, y) for every pixel of a picture and of its mask, if there was memory
// for both.
template <class Visit>
void ForEachPixel(Icon::Description& image, Visit visit) {
    for (int y = 0; image.mask && y < image.picture.GetHeight(); ++y)
        for (int x = 0; x < image.picture.GetWidth(); ++x)
            visit(image.picture.GetRow(y)[x], image.mask.GetRow(y)[x], x, y);
}

// An image of equal pixels.
Icon::Description MakeImage(SIZE size, uint32_t pixel, uint32_t mask) {
    Icon::Description image = MakeImage({}, nullptr, {0, 0, size.cx, size.cy});
    ForEachPixel(image, [&](uint32_t& itsPixel, uint32_t& itsMask, int, int) {
        itsPixel = pixel;
        itsMask = mask;
    });
    return image;
}

// Makes an image look as if another one was drawn over it.
void LayOver(Icon::Description& under, const Icon& icon, POINT at) {
    const Icon::Description& over = icon.GetDescription();
    ForEachPixel(under, [&](uint32_t& pixel, uint32_t& mask, int x, int y) {
        x -= at.x;
        y -= at.y;
        if (x < 0 || y < 0 || x >= over.picture.GetWidth() || y >= over.picture.GetHeight())
            return;
        const uint32_t kept = over.mask.GetRow(y)[x];
        pixel = (pixel & kept) ^ over.picture.GetRow(y)[x];
        mask &= kept;
    });
}

// Gives an image a background in place of its mask.
void Fill(Icon::Description& image, uint32_t background) {
    ForEachPixel(image, [&](uint32_t& pixel, uint32_t& mask, int, int) {
        pixel ^= background & std::exchange(mask, kBlack);
    });
}

// Mixes a colour into an image. Without one, single pixels become transparent.
void Blend(Icon::Description& image, COLORREF color, int quarters) {
    if (color == CLR_DEFAULT)
        color = ::GetSysColor(COLOR_HIGHLIGHT);
    auto mix = [&](uint32_t pixel, uint32_t components) {
        const uint32_t sum =
            (pixel & components) * (4 - quarters) + (PixelFromColor(color) & components) * quarters;
        return sum / 4 & components;
    };
    ForEachPixel(image, [&](uint32_t& pixel, uint32_t& mask, int x, int y) {
        if (mask & kColorMask)
            return;
        if (color != CLR_NONE) {
            pixel = mix(pixel, 0xFF00FF) | mix(pixel, 0x00FF00);
        } else if (quarters == 1 ? x % 2 && y % 2 : (x + y) % 2) {
            pixel = kBlack;
            mask = kWhite;
        }
    });
}

// White where a picture has the colour.
Surface MaskOf(const Surface& picture, COLORREF color) {
    const uint32_t transparent =
        color == CLR_DEFAULT ? *picture.GetRow(0) & kColorMask : PixelFromColor(color);
    Surface mask(picture.GetWidth(), picture.GetHeight(), true);
    for (int y = 0; y < mask.GetHeight(); ++y)
        std::ranges::transform(picture.GetPixels(y), mask.GetRow(y), [&](uint32_t pixel) {
            return (pixel & kColorMask) == transparent ? kWhite : kBlack;
        });
    return mask;
}

// The pictures or the masks of all images, side by side.
HBITMAP Join(const ImageList::Images& images, SIZE size, Surface Icon::Description::*part,
             int depth) {
    Surface all(size.cx * static_cast<int>(images.size()), size.cy, depth == 1);
    if (!all)
        return Fail<HBITMAP>(ERROR_NOT_ENOUGH_MEMORY);
    int x = 0;
    for (const Ref<Icon>& image : images) {
        for (int y = 0; y < size.cy; ++y)
            std::ranges::copy((image->GetDescription().*part).GetPixels(y), all.GetRow(y) + x);
        x += size.cx;
    }
    return static_cast<HBITMAP>(MakeHandle(new Bitmap(std::move(all), depth)));
}

}  // namespace

Ref<Icon> ImageList::Get(int index) const {
    if (index < 0 || index >= GetCount())
        return Fail<Ref<Icon>>(ERROR_INVALID_PARAMETER);
    return fImages[index];
}

Ref<Icon> ImageList::Render(int index, SIZE part, UINT style, COLORREF blend,
                            COLORREF background) const {
    const Ref<Icon> image = Get(index);
    const size_t number = (style & ILD_OVERLAYMASK) >> 8;
    const int overlay = number >= 1 && number <= fOverlays.size() ? fOverlays[number - 1] : -1;
    const int quarters = !hasMasks ? 0 : style & ILD_BLEND50 ? 2 : style & ILD_BLEND25 ? 1 : 0;
    const bool isWhole = part.cx == fSize.cx && part.cy == fSize.cy;
    const bool isPlain = isWhole && overlay < 0 && !quarters && background == CLR_NONE;
    if (!image || isPlain)
        return image;
    auto render = [&](const Icon& from, const Icon* over, int scale) {
        const Icon::Description& whole = from.GetDescription();
        Icon::Description copy =
            MakeImage(whole.picture, &whole.mask, {0, 0, part.cx * scale, part.cy * scale});
        if (quarters)
            Blend(copy, blend, quarters);
        if (over)
            LayOver(copy, *over, {});
        if (background != CLR_NONE)
            Fill(copy, PixelFromColor(background));
        return Finish(std::move(copy));
    };
    const Icon* over = overlay >= 0 ? fImages[overlay].Get() : nullptr;
    const Ref<Icon> result = render(*image, over, 1);
    const int scale = Screen::Get().GetFineness();
    const Icon* finer = scale > 1 ? image->GetFiner(scale) : nullptr;
    const Icon* finerOver = finer && over ? over->GetFiner(scale) : nullptr;
    if (result && finer && !over == !finerOver)
        result->makeFiner = [made = render(*finer, finerOver, scale)](int) { return made; };
    return result;
}

ImageList::Images ImageList::Cut(const Surface& picture, const Surface* mask) const {
    Images images;
    for (RECT part{0, 0, fSize.cx, fSize.cy}; part.right <= picture.GetWidth();
         part.left += fSize.cx, part.right += fSize.cx) {
        Icon::Description image = MakeImage(picture, hasMasks ? mask : nullptr, part);
        ForEachPixel(image, [](uint32_t& pixel, uint32_t mask, int, int) { pixel &= ~mask; });
        images.push_back(Finish(std::move(image)));
        if (!images.back())
            return {};
    }
    return images.empty() ? Fail<Images>(ERROR_INVALID_PARAMETER) : images;
}

int ImageList::Add(const Images& images) {
    if (images.empty())
        return -1;
    DropBitmaps();
    fImages.insert(fImages.end(), images.begin(), images.end());
    return GetCount() - static_cast<int>(images.size());
}

int ImageList::Replace(int index, const Ref<Icon>& image) {
    if (!Get(index))
        return -1;
    DropBitmaps();
    fImages[index] = image;
    return index;
}

bool ImageList::Remove(int index) {
    if (!Get(index))
        return false;
    DropBitmaps();
    fImages.erase(fImages.begin() + index);
    for (int& overlay : fOverlays)
        if (overlay >= index)
            overlay = overlay == index ? -1 : overlay - 1;
    return true;
}

void ImageList::Clear(SIZE size) {
    DropBitmaps();
    fImages.clear();
    fOverlays.fill(-1);
    fSize = size;
}

bool ImageList::SetOverlay(int index, int overlay) {
    if (!Get(index))
        return false;
    if (overlay < 1 || overlay > static_cast<int>(fOverlays.size()))
        return Fail<bool>(ERROR_INVALID_PARAMETER);
    fOverlays[overlay - 1] = index;
    return true;
}

bool ImageList::GetInfo(int index, IMAGEINFO& info) {
    if (!Get(index))
        return false;
    if (!fPictures)
        fPictures = Join(fImages, fSize, &Icon::Description::picture, 32);
    if (!fMasks && hasMasks)
        fMasks = Join(fImages, fSize, &Icon::Description::mask, 1);
    info = {fPictures, fMasks, 0, 0, {index * fSize.cx, 0, (index + 1) * fSize.cx, fSize.cy}};
    return fPictures && (fMasks || !hasMasks);
}

void ImageList::DropBitmaps() {
    for (HBITMAP* bitmap : {&fPictures, &fMasks})
        if (HBITMAP dropped = std::exchange(*bitmap, nullptr))
            ::DeleteObject(dropped);
}

}  // namespace platform

using namespace platform;

HIMAGELIST ImageList_Create(int width, int height, UINT flags, int, int) {
    if (width < 1 || height < 1)
        return Fail<HIMAGELIST>(ERROR_INVALID_PARAMETER);
    return static_cast<HIMAGELIST>(MakeHandle(new ImageList({width, height}, flags & ILC_MASK)));
}

HIMAGELIST ImageList_LoadImage(HINSTANCE module, const char* name, int width, int grow,
                               COLORREF transparent, UINT type, UINT flags) {
    if (type != IMAGE_BITMAP)
        return Fail<HIMAGELIST>(ERROR_INVALID_PARAMETER);
    const auto bitmap = static_cast<HBITMAP>(::LoadImage(module, name, type, 0, 0, flags));
    BITMAP size;
    if (!::GetObject(bitmap, sizeof size, &size))
        return nullptr;
    const HIMAGELIST list =
        ImageList_Create(width ? width : size.bmHeight, size.bmHeight,
                         transparent == CLR_NONE ? ILC_COLOR : ILC_MASK, 0, grow);
    const bool isFilled = ImageList_AddMasked(list, bitmap, transparent) >= 0;
    ::DeleteObject(bitmap);
    if (isFilled)
        return list;
    ImageList_Destroy(list);
    return nullptr;
}

BOOL ImageList_Destroy(HIMAGELIST list) {
    return FromHandle<ImageList>(list) && TakeHandle(list);
}

// The images of a bitmap; none when a handle is wrong.
static ImageList::Images Cut(const ImageList& list, HBITMAP bitmap, HBITMAP mask) {
    const Ref<Bitmap> picture = FromHandle<Bitmap>(bitmap);
    const Ref<Bitmap> transparent = mask ? FromHandle<Bitmap>(mask) : Ref<Bitmap>();
    if (!picture || (mask && !transparent))
        return {};
    Surface room, maskRoom;
    return list.Cut(picture->GetPlain(room),
                    transparent ? &transparent->GetPlain(maskRoom) : nullptr);
}

int ImageList_Add(HIMAGELIST handle, HBITMAP bitmap, HBITMAP mask) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    return list ? list->Add(Cut(*list, bitmap, mask)) : -1;
}

int ImageList_AddMasked(HIMAGELIST handle, HBITMAP bitmap, COLORREF transparent) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    const Ref<Bitmap> picture = FromHandle<Bitmap>(bitmap);
    if (!list || !picture)
        return -1;
    ImageList::Images finer;
    if (const int scale = picture->surface.GetScale(); scale > 1) {
        const SIZE size = list->GetSize();
        const Surface mask = MaskOf(picture->surface, transparent);
        finer = ImageList({size.cx * scale, size.cy * scale}, list->hasMasks)
                    .Cut(picture->surface, &mask);
    }
    Surface room;
    const Surface& plain = picture->GetPlain(room);
    const Surface mask = MaskOf(plain, transparent);
    const ImageList::Images images = list->Cut(plain, &mask);
    for (size_t i = 0; i < std::min(images.size(), finer.size()); ++i)
        images[i]->makeFiner = [made = finer[i]](int) { return made; };
    return list->Add(images);
}

BOOL ImageList_Replace(HIMAGELIST handle, int index, HBITMAP bitmap, HBITMAP mask) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    const ImageList::Images images = list ? Cut(*list, bitmap, mask) : ImageList::Images();
    return !images.empty() && list->Replace(index, images.front()) >= 0;
}

int ImageList_ReplaceIcon(HIMAGELIST handle, int index, HICON iconHandle) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    const Ref<Icon> icon = FromHandle<Icon>(iconHandle);
    if (!list || !icon)
        return -1;
    auto fit = [](const Icon& from, SIZE size) {
        const Icon::Description fitting = Resized(from.GetDescription(), size);
        return Finish(MakeImage(fitting.picture, &fitting.mask, {0, 0, size.cx, size.cy}));
    };
    const SIZE size = list->GetSize();
    const Ref<Icon> image = fit(*icon, size);
    if (!image)
        return -1;
    image->makeFiner = [=](int scale) {
        const Icon* finer = icon->GetFiner(scale);
        const Icon& from = finer ? *finer : *icon;
        return from.GetSize().cx > size.cx ? fit(from, {size.cx * scale, size.cy * scale})
                                           : Ref<Icon>();
    };
    return index == -1 ? list->Add({image}) : list->Replace(index, image);
}

BOOL ImageList_Remove(HIMAGELIST handle, int index) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    if (!list || index != -1)
        return list && list->Remove(index);
    list->Clear(list->GetSize());
    return TRUE;
}

BOOL ImageList_SetOverlayImage(HIMAGELIST handle, int index, int overlay) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    return list && list->SetOverlay(index, overlay);
}

HIMAGELIST ImageList_Merge(HIMAGELIST firstHandle, int firstIndex, HIMAGELIST secondHandle,
                           int secondIndex, int dx, int dy) {
    const Ref<ImageList> firstList = FromHandle<ImageList>(firstHandle);
    const Ref<ImageList> secondList = FromHandle<ImageList>(secondHandle);
    const Ref<Icon> first = firstList ? firstList->Get(firstIndex) : Ref<Icon>();
    const Ref<Icon> second = secondList ? secondList->Get(secondIndex) : Ref<Icon>();
    if (!first || !second)
        return nullptr;
    const auto [width, height] = first->GetSize();
    const auto [otherWidth, otherHeight] = second->GetSize();
    const RECT box = Union({0, 0, width, height}, {dx, dy, dx + otherWidth, dy + otherHeight});
    const SIZE size{box.right - box.left, box.bottom - box.top};

    Icon::Description both = MakeImage(size, kBlack, kWhite);
    LayOver(both, *first, {-box.left, -box.top});
    LayOver(both, *second, {dx - box.left, dy - box.top});
    const Ref<Icon> image = Finish(std::move(both));
    if (!image)
        return nullptr;
    const Ref<ImageList> merged = new ImageList(size, true);
    merged->Add({image});
    return static_cast<HIMAGELIST>(MakeHandle(merged));
}

int ImageList_GetImageCount(HIMAGELIST handle) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    return list ? list->GetCount() : 0;
}

BOOL ImageList_GetIconSize(HIMAGELIST handle, int* width, int* height) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    if (!list)
        return FALSE;
    *width = list->GetSize().cx;
    *height = list->GetSize().cy;
    return TRUE;
}

BOOL ImageList_SetIconSize(HIMAGELIST handle, int width, int height) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    if (!list)
        return FALSE;
    if (width < 1 || height < 1)
        return Fail(ERROR_INVALID_PARAMETER);
    list->Clear({width, height});
    return TRUE;
}

COLORREF ImageList_GetBkColor(HIMAGELIST handle) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    return list ? list->backColor : CLR_NONE;
}

COLORREF ImageList_SetBkColor(HIMAGELIST handle, COLORREF color) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    return list ? std::exchange(list->backColor, color) : CLR_NONE;
}

BOOL ImageList_GetImageInfo(HIMAGELIST handle, int index, IMAGEINFO* info) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    return list && list->GetInfo(index, *info);
}

HICON ImageList_GetIcon(HIMAGELIST handle, int index, UINT style) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    const Ref<Icon> icon =
        list ? list->Render(index, list->GetSize(), style, CLR_DEFAULT, CLR_NONE) : Ref<Icon>();
    return icon ? static_cast<HICON>(MakeHandle(icon)) : nullptr;
}

BOOL ImageList_Draw(HIMAGELIST list, int index, HDC dc, int x, int y, UINT style) {
    return ImageList_DrawEx(list, index, dc, x, y, 0, 0, CLR_DEFAULT, CLR_DEFAULT, style);
}

BOOL ImageList_DrawEx(HIMAGELIST handle, int index, HDC dc, int x, int y, int width, int height,
                      COLORREF background, COLORREF blend, UINT style) {
    const Ref<ImageList> list = FromHandle<ImageList>(handle);
    const Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!list || !context)
        return FALSE;
    const SIZE all = list->GetSize();
    const SIZE part{width > 0 ? std::min(width, all.cx) : all.cx,
                    height > 0 ? std::min(height, all.cy) : all.cy};
    if (background == CLR_DEFAULT)
        background = list->backColor;
    UINT shown = DI_NORMAL;
    if (style & ILD_MASK)
        shown = DI_MASK;
    else if (style & ILD_IMAGE || !list->hasMasks)
        shown = DI_IMAGE;
    // Put together out of sight, so that the background never shows alone.
    const bool isFilled =
        shown == DI_NORMAL && background != CLR_NONE && !(style & ILD_TRANSPARENT);
    const Ref<Icon> image =
        list->Render(index, part, style, blend, isFilled ? background : CLR_NONE);
    if (isFilled)
        shown = DI_IMAGE;
    return image && image->Draw(*context, {x, y, x + part.cx, y + part.cy}, shown);
}
