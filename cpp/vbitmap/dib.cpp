#include "vbitmap/dib.h"

#include <algorithm>
#include <cstring>
#include <set>

#include "varray.h"
#include "vcolor.h"
#include "winuser.h"

namespace {

constexpr WORD kFileType = 'B' | 'M' << 8;
constexpr size_t kMasksSize = 3 * sizeof(DWORD);
constexpr size_t kMostColors = 256;  // in a table

// How many pixels of an image may be missing.
constexpr uint64_t kMostMissing = 16 << 20;

// The header that the first BMP files had; colours take 3 bytes after it.
struct CoreHeader {
    DWORD size;
    WORD width;
    WORD height;
    WORD planes;
    WORD bitCount;
};

bool HasMasks(const BITMAPINFOHEADER& header) {
    return header.biCompression == BI_BITFIELDS;
}

bool IsPacked(const BITMAPINFOHEADER& header) {
    return header.biCompression == BI_RLE4 || header.biCompression == BI_RLE8;
}

size_t CountColors(const BITMAPINFOHEADER& header) {
    if (const auto used = static_cast<WORD>(header.biClrUsed))
        return used;
    return header.biBitCount <= 8 ? size_t{1} << header.biBitCount : 0;
}

// How many pixels so many bytes of rows may hold; packed ones have up to 255 in a pair.
uint64_t CountPixels(const BITMAPINFOHEADER& header, uint64_t size) {
    return IsPacked(header) ? size * 128 : size * 8 / header.biBitCount;
}

uint64_t GetImageSize(const BITMAPINFOHEADER& header) {
    const uint64_t row = (uint64_t{header.biBitCount} * header.biWidth + 31) / 32 * 4;
    return row * header.biHeight;
}

// Shown while large images are converted.
class WaitCursor {
public:
    WaitCursor() = default;
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
    ~WaitCursor() { ::SetCursor(fPrevious); }

private:
    const HCURSOR fPrevious = ::SetCursor(::LoadCursor(nullptr, IDC_WAIT));
};

BITMAPINFOHEADER Widen(const CoreHeader& core) {
    BITMAPINFOHEADER header{sizeof header, core.width, core.height, core.planes, core.bitCount};
    header.biClrUsed = header.biClrImportant = static_cast<DWORD>(CountColors(header));
    return header;
}

// Takes the header off the front. Each of the colours that follow has so many bytes. False when it
// makes no sense.
bool TakeHeader(VDIB::Bytes& rest, BITMAPINFOHEADER& header, size_t& colorSize) {
    if (rest.size() < sizeof header)
        return false;
    std::memcpy(&header, rest.data(), sizeof header);
    const size_t size = header.biSize;
    colorSize = sizeof(RGBQUAD);
    if (size == sizeof(CoreHeader)) {
        CoreHeader core;
        std::memcpy(&core, rest.data(), sizeof core);
        header = Widen(core);
        colorSize = sizeof(RGBTRIPLE);
    } else if (size != sizeof header) {
        return false;
    }
    rest = rest.subspan(size);
    return header.biWidth > 0 && header.biHeight > 0 && header.biBitCount >= 1 &&
           header.biBitCount <= 32;
}

}  // namespace

std::optional<VDIB> VDIB::Read(Bytes image) {
    BITMAPFILEHEADER file{};
    Bytes rest = image;
    if (image.size() >= sizeof file) {
        std::memcpy(&file, image.data(), sizeof file);
        if (file.bfType == kFileType)
            rest = image.subspan(sizeof file);
        else
            file.bfOffBits = 0;
    }

    BITMAPINFOHEADER header;
    size_t colorSize;
    if (!TakeHeader(rest, header, colorSize))
        return {};
    const size_t masksSize = HasMasks(header) ? kMasksSize : 0;
    const size_t colorCount = CountColors(header);
    const size_t tableSize = masksSize + colorCount * colorSize;
    if (rest.size() < tableSize)
        return {};
    Bytes rows = rest.subspan(tableSize);
    if (file.bfOffBits)
        rows = image.subspan(std::min<size_t>(file.bfOffBits, image.size()));
    if (uint64_t{1} * header.biWidth * header.biHeight >
        CountPixels(header, rows.size()) + kMostMissing)
        return {};
    const uint64_t imageSize = IsPacked(header) ? rows.size() : GetImageSize(header);

    VDIB dib;
    header.biSizeImage = static_cast<DWORD>(imageSize);
    header.biClrUsed = static_cast<DWORD>(colorCount);
    dib.fRows = sizeof header + masksSize + colorCount * sizeof(RGBQUAD);
    dib.fBlock.resize(dib.fRows + imageSize);
    unsigned char* block = dib.fBlock.data();
    std::memcpy(block, &header, sizeof header);
    block += sizeof header;
    std::copy_n(rest.begin(), masksSize, block);
    for (size_t i = 0; i < colorCount; ++i)
        std::copy_n(rest.begin() + masksSize + i * colorSize, colorSize,
                    block + masksSize + i * sizeof(RGBQUAD));
    std::copy_n(rows.begin(), std::min<size_t>(rows.size(), imageSize),
                dib.fBlock.data() + dib.fRows);
    return dib;
}

std::optional<VDIB> VDIB::Read(HBITMAP bitmap, unsigned int bitCount, const VPalette& palette,
                               HDC dc) {
    BITMAP description;
    if (!::GetObject(bitmap, sizeof description, &description))
        return {};
    if (!bitCount)
        bitCount = description.bmPlanes * description.bmBitsPixel;
    BITMAPINFOHEADER header{sizeof header, description.bmWidth, description.bmHeight, 1,
                            static_cast<WORD>(bitCount)};

    VDIB dib;
    dib.fRows = sizeof header + CountColors(header) * sizeof(RGBQUAD);
    dib.fBlock.resize(dib.fRows + GetImageSize(header));
    std::memcpy(dib.fBlock.data(), &header, sizeof header);

    const HDC device = dc ? dc : ::GetDC(nullptr);
    const HPALETTE colors = palette.GetHandle()
                                ? palette.GetHandle()
                                : static_cast<HPALETTE>(::GetStockObject(DEFAULT_PALETTE));
    const HPALETTE previous = ::SelectPalette(device, colors, false);
    const int lines =
        ::GetDIBits(device, bitmap, 0, description.bmHeight, dib.fBlock.data() + dib.fRows,
                    reinterpret_cast<BITMAPINFO*>(dib.fBlock.data()), DIB_RGB_COLORS);
    ::SelectPalette(device, previous, false);
    if (!dc)
        ::ReleaseDC(nullptr, device);
    return lines ? std::optional(std::move(dib)) : std::nullopt;
}

// The colours of rows with 32 bits for each pixel, as far as a table could hold them and one more.
static std::set<DWORD> CollectColors(VDIB::Bytes rows) {
    std::set<DWORD> colors;
    DWORD last = 0xFFFFFFFF;
    for (size_t at = 0; at < rows.size() && colors.size() <= kMostColors; at += sizeof last) {
        DWORD color;
        std::memcpy(&color, &rows[at], sizeof color);
        if (color != last)
            colors.insert(last = color);
    }
    return colors;
}

static VPalette MakePalette(const std::set<DWORD>& colors) {
    VArray<VColor> list;
    if (VColor* color = list.Lock(static_cast<int>(colors.size())))
        std::ranges::transform(colors, color, [](DWORD value) {
            return VColor(value >> 16 & 0xFF, value >> 8 & 0xFF, value & 0xFF);
        });
    return VPalette(list);
}

std::optional<VDIB> VDIB::ReadExactly(HBITMAP bitmap, unsigned int bitCount, bool mayGrow,
                                      const VPalette& palette, HDC dc) {
    auto dib = Read(bitmap, bitCount, palette, dc);
    if (!dib || dib->GetColors().empty())
        return dib;
    const auto exact = Read(bitmap, 32, {}, dc);
    if (!exact)
        return dib;
    std::set<DWORD> colors = CollectColors(exact->GetRows());
    const bool isSame = std::ranges::all_of(colors, [&](DWORD value) {
        return std::ranges::any_of(dib->GetColors(), [&](const RGBQUAD& color) {
            return (color.rgbRed << 16 | color.rgbGreen << 8 | color.rgbBlue) == int(value);
        });
    });
    if (isSame)
        return dib;
    if (colors.size() <= dib->GetColors().size())
        return Read(bitmap, dib->GetBitCount(), ::MakePalette(colors), dc);
    if (!mayGrow)
        return dib;
    return colors.size() > kMostColors
               ? Read(bitmap, 24, {}, dc)
               : Read(bitmap, colors.size() > 16 ? 8 : 4, ::MakePalette(colors), dc);
}

std::span<const RGBQUAD> VDIB::GetColors() const {
    const size_t masks = HasMasks(GetHeader()) ? kMasksSize / sizeof(RGBQUAD) : 0;
    return {GetInfo().bmiColors + masks, CountColors(GetHeader())};
}

VPalette VDIB::MakePalette() const {
    constexpr size_t kMostWithoutPalette = 16;
    const std::span<const RGBQUAD> table = GetColors();
    if (table.size() <= kMostWithoutPalette)
        return {};
    VArray<VColor> colors;
    if (VColor* color = colors.Lock(static_cast<int>(table.size())))
        std::ranges::transform(table, color, [](const RGBQUAD& entry) {
            return VColor(entry.rgbRed, entry.rgbGreen, entry.rgbBlue);
        });
    return VPalette(colors);
}

bool VDIB::IsBlackAndWhite() const {
    auto levels = GetColors();
    return GetBitCount() == 1 && levels.size() == 2 &&
           std::ranges::all_of(levels, [](const RGBQUAD& color) {
               return color.rgbRed == color.rgbGreen && color.rgbGreen == color.rgbBlue &&
                      (color.rgbRed == 0 || color.rgbRed == 255);
           });
}

HBITMAP VDIB::MakeBitmap(HDC dc, bool monochrome) const {
    const WaitCursor waiting;
    // What is compatible with a new memory context is black and white.
    const HDC device = monochrome ? ::CreateCompatibleDC(dc) : dc ? dc : ::GetDC(nullptr);
    const HBITMAP bitmap = ::CreateDIBitmap(device, &GetHeader(), CBM_INIT, fBlock.data() + fRows,
                                            &GetInfo(), DIB_RGB_COLORS);
    if (monochrome)
        ::DeleteDC(device);
    else if (!dc)
        ::ReleaseDC(nullptr, device);
    return bitmap;
}

void VDIB::Write(unsigned char* file) const {
    const BITMAPFILEHEADER header{kFileType, static_cast<DWORD>(GetFileSize()), 0, 0,
                                  static_cast<DWORD>(sizeof header + fRows)};
    std::memcpy(file, &header, sizeof header);
    std::ranges::copy(fBlock, file + sizeof header);
}
