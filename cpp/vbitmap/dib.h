#pragma once

#include <optional>
#include <span>
#include <vector>

#include "vpalette.h"
#include "wingdi.h"

// An image as BMP files hold it: a header, colours or masks, and rows of pixels from the bottom up.
class VDIB {
public:
    using Bytes = std::span<const unsigned char>;

    // From a BMP file, or without the header that only files have. An image that ends early is
    // black there. Nothing when the header makes no sense, or when far less follows than it tells.
    static std::optional<VDIB> Read(Bytes image);

    // The pixels of a bitmap, in as many bits as it has itself or as are asked for. With 8 bits or
    // fewer the colours are those of the palette, or the usual ones. Null contexts are the
    // screen's.
    static std::optional<VDIB> Read(HBITMAP bitmap, unsigned int bitCount, const VPalette& palette,
                                    HDC dc);

    // The same, but with colours of the bitmap's own where those of the palette or the usual ones
    // would change it. If it has too many, it gets more bits when it may, or else the nearest.
    static std::optional<VDIB> ReadExactly(HBITMAP bitmap, unsigned int bitCount, bool mayGrow,
                                           const VPalette& palette, HDC dc);

    unsigned int GetBitCount() const { return GetHeader().biBitCount; }

    // Only images of more than 16 colours have palettes; theirs has no handle otherwise.
    VPalette MakePalette() const;

    // Whether its pixels are bits that stand for black and white.
    bool IsBlackAndWhite() const;

    // In the context's format, or black and white.
    HBITMAP MakeBitmap(HDC dc, bool monochrome) const;

    // A BITMAPINFO with all colours, and the rows behind it; or just these.
    Bytes GetBytes() const { return fBlock; }
    Bytes GetRows() const { return GetBytes().subspan(fRows); }

    // As a BMP file holds it.
    size_t GetFileSize() const { return sizeof(BITMAPFILEHEADER) + fBlock.size(); }
    void Write(unsigned char* file) const;

private:
    const BITMAPINFO& GetInfo() const { return reinterpret_cast<const BITMAPINFO&>(fBlock[0]); }
    const BITMAPINFOHEADER& GetHeader() const { return GetInfo().bmiHeader; }
    std::span<const RGBQUAD> GetColors() const;

    std::vector<unsigned char> fBlock;  // a BITMAPINFO with all colours, and the rows
    size_t fRows = 0;                   // where they begin
};
