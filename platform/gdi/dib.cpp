#include "gdi/dib.h"

#include <algorithm>
#include <cstring>

#include "gdi/dc.h"
#include "gdi/format.h"
#include "gdi/stretch.h"

namespace platform {
namespace {

constexpr int kAlignment = 4;  // of rows

// What a caller's header tells, checked.
struct Layout {
    int width;
    int height;
    bool fromTop;
    int bits;

    explicit Layout(const BITMAPINFOHEADER& header)
        : width(header.biWidth), height(static_cast<int>(std::abs(int64_t{header.biHeight}))),
          fromTop(header.biHeight < 0), bits(header.biBitCount) {}

    bool IsSound() const { return width > 0 && height > 0 && IsDepth(bits); }
    size_t GetRowSize() const { return platform::GetRowSize(width, bits, kAlignment); }
    int GetRow(int line) const { return fromTop ? line : height - 1 - line; }
};

PixelFormat ReadFormat(const BITMAPINFO& info) {
    const BITMAPINFOHEADER& header = info.bmiHeader;
    PixelFormat format(header.biBitCount);
    if (header.biCompression == BI_BITFIELDS)
        std::memcpy(format.masks, info.bmiColors, sizeof format.masks);
    if (header.biBitCount <= 8) {
        const DWORD most = 1u << header.biBitCount;
        const DWORD count = header.biClrUsed ? std::min(header.biClrUsed, most) : most;
        const RGBQUAD* colors = info.bmiColors;
        format.colors.resize(count);
        std::transform(colors, colors + count, format.colors.begin(), [](const RGBQUAD& color) {
            return color.rgbRed << 16 | color.rgbGreen << 8 | color.rgbBlue;
        });
    }
    return format;
}

// Reads an image whose equal pixels are counted. What leads outside of the data ends it, and what
// leads outside of the image is left out.
void Unpack(Surface& surface, const PixelFormat& format, std::span<const uint8_t> data) {
    const bool isSmall = format.bits == 4;
    int x = 0, y = surface.GetHeight() - 1;
    auto put = [&](size_t color) {
        if (x < surface.GetWidth())
            surface.GetRow(y)[x++] = color < format.colors.size() ? format.colors[color] : kBlack;
    };
    auto half = [](uint8_t byte, int i) { return i % 2 ? byte & 15 : byte >> 4; };
    for (size_t at = 0; at + 1 < data.size() && y >= 0;) {
        const uint8_t count = data[at], value = data[at + 1];
        at += 2;
        if (count) {
            for (int i = 0; i < count; ++i)
                put(isSmall ? half(value, i) : value);
        } else if (value == 0) {  // the end of a row
            x = 0;
            --y;
        } else if (value == 1) {  // the end of the image
            return;
        } else if (value == 2) {  // a step to the right and up
            if (at + 1 >= data.size())
                return;
            x = std::min(x + data[at], surface.GetWidth());
            y -= data[at + 1];
            at += 2;
        } else {  // pixels one by one
            const size_t size = isSmall ? (value + 1) / 2 : value;
            if (at + size > data.size())
                return;
            for (int i = 0; i < value; ++i)
                put(isSmall ? half(data[at + i / 2], i) : data[at + i]);
            at += (size + 1) & ~size_t{1};
        }
    }
}

bool IsPacked(const BITMAPINFOHEADER& header) {
    return header.biCompression == BI_RLE4 || header.biCompression == BI_RLE8;
}

// The surface has the image's size.
void ReadImage(Surface& surface, const BITMAPINFO& info, const uint8_t* bits) {
    const Layout layout(info.bmiHeader);
    const PixelFormat format = ReadFormat(info);
    if (IsPacked(info.bmiHeader))
        Unpack(surface, format, {bits, info.bmiHeader.biSizeImage});
    else
        for (int line = 0; line < layout.height; ++line, bits += layout.GetRowSize())
            ReadRow(format, bits, surface.GetPixels(layout.GetRow(line)));
    if (surface.IsMonochrome())
        surface.MakeMonochrome();
}

bool IsReadable(const BITMAPINFOHEADER& header) {
    switch (header.biCompression) {
    case BI_RGB: return true;
    case BI_RLE8: return header.biBitCount == 8 && header.biHeight > 0;
    case BI_RLE4: return header.biBitCount == 4 && header.biHeight > 0;
    case BI_BITFIELDS: return header.biBitCount == 16 || header.biBitCount == 32;
    default: return false;
    }
}

// The format for a context's answer: with few colours they are those of the selected palette.
PixelFormat MakeFormat(const DeviceContext& context, int bits) {
    PixelFormat format(bits);
    if (bits > 8 || context.state.palette.handle == ::GetStockObject(DEFAULT_PALETTE))
        return format;
    const auto& entries = static_cast<const Palette&>(*context.state.palette.object).GetEntries();
    format.colors.clear();
    for (const PALETTEENTRY& entry : entries)
        if (format.colors.size() < size_t{1} << bits)
            format.colors.push_back(entry.peRed << 16 | entry.peGreen << 8 | entry.peBlue);
    return format;
}

}  // namespace

bool ImageInfo::IsBlackAndWhite() const {
    auto isGray = [](const RGBQUAD& color, int level) {
        return color.rgbRed == level && color.rgbGreen == level && color.rgbBlue == level;
    };
    return header.biBitCount == 1 && ((isGray(colors[0], 0) && isGray(colors[1], 255)) ||
                                      (isGray(colors[0], 255) && isGray(colors[1], 0)));
}

std::optional<ImageInfo> ReadImageInfo(Reader& reader) {
    ImageInfo info;
    BITMAPINFOHEADER& header = info.header;
    const Bytes bytes = reader.Read(sizeof header);
    if (bytes.empty())
        return {};
    std::memcpy(&header, bytes.data(), sizeof header);
    const bool hasMasks = header.biCompression == BI_BITFIELDS;
    if (header.biSize < sizeof header || !Layout(header).IsSound() || !IsReadable(header) ||
        IsPacked(header))
        return {};

    // Newer headers are longer, and start with the same fields. The masks are part of them.
    Bytes more = reader.Read(header.biSize - sizeof header);
    constexpr size_t kMasksSize = 3 * sizeof(DWORD);
    if (hasMasks && more.size() < kMasksSize)
        more = reader.Read(kMasksSize);
    const size_t most = header.biBitCount <= 8 ? size_t{1} << header.biBitCount : 0;
    const size_t count = header.biClrUsed ? header.biClrUsed : most;
    const Bytes table = reader.Read(count * sizeof(RGBQUAD));
    if (reader.HasFailed())
        return {};
    const Bytes& used = hasMasks ? more.first(kMasksSize) : table;
    std::memcpy(info.colors, used.data(), std::min(used.size(), sizeof info.colors));
    return info;
}

Surface ReadImageRows(Reader& reader, const ImageInfo& info) {
    const Layout layout(info.header);
    const Bytes rows = reader.Read(layout.GetRowSize() * layout.height);
    if (reader.HasFailed())
        return {};
    Surface surface(layout.width, layout.height, info.IsBlackAndWhite());
    if (surface)
        ReadImage(surface, info.Get(), rows.data());
    return surface;
}

}  // namespace platform

using namespace platform;

HBITMAP CreateDIBitmap(HDC dc, const BITMAPINFOHEADER* header, DWORD options, const void* bits,
                       const BITMAPINFO* info, UINT usage) {
    const bool hasImage = options & CBM_INIT;
    if (hasImage && bits && info)
        header = &info->bmiHeader;
    const Layout layout(*header);
    if (!layout.IsSound() || (hasImage && (!bits || !info || !IsReadable(*header))) ||
        usage != DIB_RGB_COLORS)
        return Fail<HBITMAP>(ERROR_INVALID_PARAMETER);
    HBITMAP bitmap = CreateCompatibleBitmap(dc, layout.width, layout.height);
    if (!bitmap || !hasImage)
        return bitmap;
    Surface& surface = FromHandle<Bitmap>(bitmap)->surface;
    if (surface.GetScale() > 1)  // which an image knows nothing of
        surface = Coarse(surface);
    if (surface)
        ReadImage(surface, *info, static_cast<const uint8_t*>(bits));
    return bitmap;
}

int GetDIBits(HDC dc, HBITMAP handle, UINT start, UINT lines, void* bits, BITMAPINFO* info,
              UINT usage) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    Ref<Bitmap> bitmap = FromHandle<Bitmap>(handle);
    if (!context || !bitmap)
        return 0;
    Surface room;
    const Surface& surface = bitmap->GetPlain(room);
    BITMAPINFOHEADER& header = info->bmiHeader;
    if (!header.biBitCount) {
        if (bits)
            return Fail<int>(ERROR_INVALID_PARAMETER);
        header.biWidth = surface.GetWidth();
        header.biHeight = surface.GetHeight();
        header.biPlanes = 1;
        header.biBitCount = static_cast<WORD>(bitmap->depth);
        header.biCompression = BI_RGB;
        header.biSizeImage = static_cast<DWORD>(Layout(header).GetRowSize() * surface.GetHeight());
        return surface.GetHeight();
    }

    const Layout layout(header);
    if (!layout.IsSound() || header.biCompression != BI_RGB || usage != DIB_RGB_COLORS)
        return Fail<int>(ERROR_INVALID_PARAMETER);
    header.biPlanes = 1;
    header.biSizeImage = static_cast<DWORD>(layout.GetRowSize() * layout.height);
    const PixelFormat format = MakeFormat(*context, layout.bits);
    if (layout.bits <= 8) {
        std::memset(info->bmiColors, 0, sizeof(RGBQUAD) << layout.bits);
        std::transform(format.colors.begin(), format.colors.end(), info->bmiColors,
                       [](uint32_t color) {
                           return RGBQUAD{static_cast<BYTE>(color), static_cast<BYTE>(color >> 8),
                                          static_cast<BYTE>(color >> 16), 0};
                       });
    }
    if (!bits)
        return surface.GetHeight();

    RowWriter writer(format);
    auto* row = static_cast<uint8_t*>(bits);
    const size_t width = std::min(layout.width, surface.GetWidth());
    int written = 0;
    for (int64_t line = start; line < int64_t{start} + lines && line < surface.GetHeight();
         ++line) {
        const int y = static_cast<int>(layout.fromTop ? line : surface.GetHeight() - 1 - line);
        std::memset(row, 0, layout.GetRowSize());
        writer.Write(surface.GetPixels(y).first(width), row);
        row += layout.GetRowSize();
        ++written;
    }
    return written;
}
