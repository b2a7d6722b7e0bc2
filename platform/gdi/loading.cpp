// Bitmaps, icons and cursors from resources and files.
#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <tuple>

#include "gdi/dib.h"
#include "gdi/format.h"
#include "gdi/icon.h"
#include "gdi/stretch.h"
#include "kernel/modules.h"
#include "kernel/paths.h"
#include "kernel/wholefile.h"
#include "winuser.h"

namespace platform {
namespace {

// One of the images of an icon, which has several for different sizes and numbers of colours.
struct IconImage {
    Bytes bytes;
    SIZE size;
    int depth;
    std::optional<POINT> hotSpot;  // of a cursor
};

// What makes no sense or isn't all there is left out.
void Add(std::vector<IconImage>& images, Bytes bytes, std::optional<POINT> hotSpot) {
    constexpr int kAlignment = 4;
    Reader reader(bytes);
    const auto info = ReadImageInfo(reader);
    if (!info || info->header.biHeight < 2)
        return;
    const SIZE size{info->header.biWidth, info->header.biHeight / 2};
    const int depth = info->header.biBitCount;
    reader.Read(size.cy * (GetRowSize(size.cx, depth, kAlignment) +  // of the picture
                           GetRowSize(size.cx, 1, kAlignment)));     // and the mask
    if (!reader.HasFailed())
        images.push_back({bytes, size, depth, hotSpot});
}

POINT ReadPoint(Reader& reader) {
    const LONG x = reader.ReadWord();
    return {x, reader.ReadWord()};
}

// Files and resources both start with a list of images.
constexpr WORD kIcons = 1, kCursors = 2;

int ReadCount(Reader& reader) {
    const WORD reserved = reader.ReadWord(), type = reader.ReadWord(), count = reader.ReadWord();
    return !reserved && (type == kIcons || type == kCursors) ? count : 0;
}

std::vector<IconImage> FindImages(Bytes file) {
    std::vector<IconImage> images;
    Reader reader(file);
    const int count = ReadCount(reader);
    const bool isCursor = count && file[2] == kCursors;
    for (int i = 0; i < count; ++i) {
        reader.Read(4);  // the size and number of colours, which the image tells as well
        const POINT hotSpot = ReadPoint(reader);
        reader.Read(4);  // how many bytes, likewise
        const DWORD offset = reader.ReadDword();
        if (reader.HasFailed())
            break;
        if (offset < file.size())
            Add(images, file.subspan(offset), isCursor ? std::optional(hotSpot) : std::nullopt);
    }
    return images;
}

std::vector<IconImage> FindImages(const ResourceTable& resources, const Resource& group) {
    std::vector<IconImage> images;
    Reader reader(group.data);
    const bool isCursor = group.type == ResourceName(RT_GROUP_CURSOR);
    for (int count = ReadCount(reader); count > 0 && !reader.HasFailed(); --count) {
        reader.Read(12);
        const Resource* image = resources.FindPicture(group, reader.ReadWord());
        if (!image)
            continue;
        Reader data(image->data);
        const auto hotSpot = isCursor ? std::optional(ReadPoint(data)) : std::nullopt;
        Add(images, image->data.subspan(data.GetPlace()), hotSpot);
    }
    return images;
}

// The nearest size, rather a larger one than a smaller one, and then the most colours.
const IconImage& Choose(const std::vector<IconImage>& images, SIZE wanted) {
    return *std::ranges::min_element(images, {}, [&](const IconImage& image) {
        const int wider = image.size.cx - wanted.cx, higher = image.size.cy - wanted.cy;
        return std::tuple(std::abs(wider) + std::abs(higher), wider < 0 || higher < 0,
                          -image.depth);
    });
}

// Grays become the colours that buttons have now.
void MapColors(ImageInfo& info) {
    constexpr std::pair<BYTE, int> kColors[] = {
        {0x80, COLOR_BTNSHADOW}, {0xC0, COLOR_BTNFACE}, {0xDF, COLOR_3DLIGHT}};
    if (info.header.biBitCount > 8)
        return;
    for (RGBQUAD& color : info.colors)
        for (auto [gray, index] : kColors)
            if (color.rgbRed == gray && color.rgbGreen == gray && color.rgbBlue == gray) {
                const uint32_t pixel = PixelFromColor(::GetSysColor(index));
                color = {BYTE(pixel), BYTE(pixel >> 8), BYTE(pixel >> 16)};
                break;
            }
}

Surface ReadPicture(Reader& reader, ImageInfo& info, UINT flags) {
    if (flags & LR_LOADMAP3DCOLORS)
        MapColors(info);
    Surface surface = ReadImageRows(reader, info);
    if (flags & LR_MONOCHROME)
        surface.MakeMonochrome();
    return surface;
}

// Pictures of 32 bits can tell for each pixel how opaque it is. Then that counts in place of the
// mask, and the colours of transparent pixels mean nothing.
void ReadOpacity(Icon::Description& icon, Bytes rows) {
    const int width = icon.mask.GetWidth(), height = icon.mask.GetHeight();
    auto opacity = [&](int x, int y) {
        return rows[(static_cast<size_t>(height - 1 - y) * width + x) * 4 + 3];
    };
    bool isTold = false;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            isTold |= opacity(x, y) != 0;
    for (int y = 0; isTold && y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const bool isOpaque = opacity(x, y) >= 0x80;
            icon.mask.GetRow(y)[x] = isOpaque ? kBlack : kWhite;
            if (!isOpaque)
                icon.picture.GetRow(y)[x] = kBlack;
        }
}

// In its own size where the wanted one is 0.
Ref<Icon> ReadIcon(const IconImage& image, bool isCursor, SIZE wanted, UINT flags) {
    Reader reader(image.bytes);
    ImageInfo info = *ReadImageInfo(reader);
    info.header.biHeight /= 2;
    const ImageInfo maskInfo{{sizeof info.header, info.header.biWidth, info.header.biHeight, 1, 1},
                             {{}, {255, 255, 255}}};

    Icon::Description icon{isCursor};
    const Bytes rows = image.bytes.subspan(reader.GetPlace());
    icon.picture = ReadPicture(reader, info, flags);
    icon.mask = ReadImageRows(reader, maskInfo);
    if (image.depth == 32 && info.header.biCompression == BI_RGB && icon.picture && icon.mask)
        ReadOpacity(icon, rows);
    // Two colours other than black and white need a bitmap of more.
    icon.depth = icon.picture.IsMonochrome() ? 1 : std::max(image.depth, 4);

    icon.hotSpot = image.hotSpot.value_or(POINT{image.size.cx / 2, image.size.cy / 2});
    const SIZE size{wanted.cx ? wanted.cx : image.size.cx, wanted.cy ? wanted.cy : image.size.cy};
    if (icon.picture && icon.mask && (size.cx != image.size.cx || size.cy != image.size.cy))
        icon = Resized(icon, size);
    return icon.picture && icon.mask ? new Icon(std::move(icon))
                                     : Fail<Ref<Icon>>(ERROR_NOT_ENOUGH_MEMORY);
}

// Asks again for the images when a larger one is needed.
using FindAgain = std::function<std::vector<IconImage>()>;

Ref<Icon> ReadIcon(const FindAgain& find, bool isCursor, SIZE wanted, UINT flags) {
    const std::vector<IconImage> images = find();
    if (images.empty())
        return Fail<Ref<Icon>>(ERROR_INVALID_DATA);
    if (flags & LR_DEFAULTSIZE) {
        if (!wanted.cx)
            wanted.cx = ::GetSystemMetrics(isCursor ? SM_CXCURSOR : SM_CXICON);
        if (!wanted.cy)
            wanted.cy = ::GetSystemMetrics(isCursor ? SM_CYCURSOR : SM_CYICON);
    }
    const SIZE first = images[0].size;
    const SIZE size{wanted.cx ? wanted.cx : first.cx, wanted.cy ? wanted.cy : first.cy};
    const Ref<Icon> icon = ReadIcon(Choose(images, size), isCursor, wanted, flags);
    if (!icon || images.size() == 1)
        return icon;
    icon->makeFiner = [=](int scale) {
        const std::vector<IconImage> images = find();
        const SIZE finer{size.cx * scale, size.cy * scale};
        const IconImage* larger = images.empty() ? nullptr : &Choose(images, finer);
        return larger && larger->size.cx > size.cx ? ReadIcon(*larger, isCursor, finer, flags)
                                                   : Ref<Icon>();
    };
    return icon;
}

Ref<Object> ReadBitmap(const Resource& resource, SIZE wanted, UINT flags) {
    Reader reader(resource.data);
    std::optional<ImageInfo> info = ReadImageInfo(reader);
    Surface surface = info ? ReadPicture(reader, *info, flags) : Surface();
    if (!surface)
        return Fail<Ref<Object>>(ERROR_INVALID_DATA);
    if (wanted.cx || wanted.cy)
        surface = Resized(surface, {wanted.cx ? wanted.cx : surface.GetWidth(),
                                    wanted.cy ? wanted.cy : surface.GetHeight()});
    if (!surface)
        return Fail<Ref<Object>>(ERROR_NOT_ENOUGH_MEMORY);
    const int depth = surface.IsMonochrome() ? 1 : 32;
    return new Bitmap(std::move(surface), depth);
}

const char* GetResourceType(UINT imageType) {
    return imageType == IMAGE_BITMAP ? RT_BITMAP
           : imageType == IMAGE_ICON ? RT_GROUP_ICON
                                     : RT_GROUP_CURSOR;
}

// From a module's resources, or the system's own without one.
Ref<Object> ReadFromResources(HINSTANCE handle, const char* name, UINT type, SIZE wanted,
                              UINT flags) {
    const Ref<Module> module = handle ? FindModule(handle) : Ref<Module>();
    if (handle && !module)
        return {};
    const ResourceTable& resources = module ? module->resources : GetSystemResources();
    const Resource* resource =
        resources.Find(ResourceName(GetResourceType(type)), ResourceName(name));
    if (!resource)
        return Fail<Ref<Object>>(ERROR_RESOURCE_NAME_NOT_FOUND);
    if (type == IMAGE_BITMAP)
        return ReadBitmap(*resource, wanted, module ? flags : flags | LR_LOADMAP3DCOLORS);
    // The module may be gone by then.
    const FindAgain find = [handle, resourceType = resource->type, resourceName = resource->name] {
        const Ref<Module> module = handle ? FindModule(handle) : Ref<Module>();
        const ResourceTable& resources = module ? module->resources : GetSystemResources();
        const Resource* group =
            handle && !module ? nullptr : resources.Find(resourceType, resourceName);
        return group ? FindImages(resources, *group) : std::vector<IconImage>();
    };
    return ReadIcon(find, type == IMAGE_CURSOR, wanted, flags);
}

// The same icon has the same handle each time, which stays for ever.
HICON LoadShared(HINSTANCE module, const char* name, UINT type, SIZE size, UINT flags) {
    struct Entry {
        HINSTANCE module;
        UINT type;
        ResourceName name;
        SIZE size;
        HICON icon;
    };
    struct Table {
        std::mutex mutex;
        std::vector<Entry> entries;
    };
    static Table& table = *new Table;
    const ResourceName wanted(name);
    std::lock_guard lock(table.mutex);
    for (const Entry& entry : table.entries)
        if (entry.module == module && entry.type == type && entry.name == wanted &&
            entry.size.cx == size.cx && entry.size.cy == size.cy)
            return entry.icon;
    Ref<Icon> icon = ReadFromResources(module, name, type, size, flags).As<Icon>();
    if (!icon)
        return nullptr;
    icon->isPermanent = true;
    const HICON handle = static_cast<HICON>(MakeHandle(icon));
    table.entries.push_back({module, type, wanted, size, handle});
    return handle;
}

}  // namespace
}  // namespace platform

using namespace platform;

HANDLE LoadImage(HINSTANCE module, const char* name, UINT type, int width, int height, UINT flags) {
    Ref<Object> image;
    if (type > IMAGE_CURSOR || (type == IMAGE_BITMAP && flags & (LR_LOADFROMFILE | LR_SHARED)))
        return Fail<HANDLE>(ERROR_INVALID_PARAMETER);
    if (flags & LR_LOADFROMFILE) {
        if (auto file = ReadWholeFile(HostPath(name)))
            image = ReadIcon([file = std::move(*file)] { return FindImages(AsBytes(file)); },
                             type == IMAGE_CURSOR, {width, height}, flags);
    } else if (flags & LR_SHARED) {
        return LoadShared(module, name, type, {width, height}, flags);
    } else {
        image = ReadFromResources(module, name, type, {width, height}, flags);
    }
    return image ? MakeHandle(image) : nullptr;
}

HBITMAP LoadBitmap(HINSTANCE module, const char* name) {
    return static_cast<HBITMAP>(LoadImage(module, name, IMAGE_BITMAP, 0, 0, 0));
}

HICON LoadIcon(HINSTANCE module, const char* name) {
    return LoadShared(module, name, IMAGE_ICON, {}, LR_DEFAULTSIZE);
}

HCURSOR LoadCursor(HINSTANCE module, const char* name) {
    return LoadShared(module, name, IMAGE_CURSOR, {}, LR_DEFAULTSIZE);
}

HICON ExtractIcon(HINSTANCE, const char* path, UINT index) {
    constexpr UINT kCount = -1;
    auto answer = [&](size_t count, auto read) {
        if (index == kCount)
            return reinterpret_cast<HICON>(count);
        Ref<Icon> icon = index < count ? read() : Fail<Ref<Icon>>(ERROR_RESOURCE_NAME_NOT_FOUND);
        return icon ? static_cast<HICON>(MakeHandle(icon)) : nullptr;
    };
    const auto resources = std::make_shared<const std::optional<ResourceTable>>(
        ResourceTable::FromFile(HostPath(path)));
    if (*resources) {
        std::vector<const Resource*> groups;
        for (const Resource& resource : (*resources)->GetAll())
            if (resource.type == ResourceName(RT_GROUP_ICON))
                groups.push_back(&resource);
        return answer(groups.size(), [&] {
            return ReadIcon(
                [resources, group = groups[index]] { return FindImages(**resources, *group); },
                false, {}, LR_DEFAULTSIZE);
        });
    }
    const std::string file = ReadWholeFile(HostPath(path)).value_or("");
    const std::vector<IconImage> images = FindImages(AsBytes(file));
    return answer(images.size(), [&] { return ReadIcon(images[index], false, {}, 0); });
}
