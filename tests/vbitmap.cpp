#include "vbitmap.h"

#include <cstring>

#include "pictures.h"
#include "varray.h"
#include "vbrush.h"
#include "vbuffer.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vfilepath.h"
#include "vicon.h"
#include "vpalette.h"

using namespace std::string_literals;

// Applications may have a function of this name, too; the library keeps to its own.
char* ReadFile(const char*) {
    return nullptr;
}

namespace {

TEST(VBitmap, SharesItsPictureUnlessItIsCopied) {
    VBitmap bitmap(5, 3, 1, 32);
    EXPECT_EQ(bitmap.GetWidth(), 5u);
    EXPECT_EQ(bitmap.GetHeight(), 3u);
    struct {
        unsigned int width, height;
        bool copy;
        VSize size;
        bool isShared;
    } cases[] = {
        {0, 0, false, {5, 3}, true}, {10, 0, false, {5, 3}, true},  {5, 3, false, {5, 3}, true},
        {0, 0, true, {5, 3}, false}, {10, 0, true, {10, 3}, false}, {10, 9, false, {10, 9}, false},
    };
    for (auto& c : cases) {
        VBitmap other(bitmap, c.width, c.height, c.copy);
        EXPECT_EQ(VSize(other.GetWidth(), other.GetHeight()), c.size);
        EXPECT_EQ(other == bitmap, c.isShared);
    }
    bitmap = VBitmap(bitmap, 7, 7);
    EXPECT_EQ(bitmap.GetWidth(), 7u);
}

TEST(VBitmap, LeavesADetachedHandleToTheCaller) {
    VBitmap bitmap(5, 3, 1, 32);
    const VBitmap copy = bitmap;
    EXPECT_FALSE(bitmap.GetHandleDetached());
    EXPECT_TRUE(bitmap.DetachHandle());
    EXPECT_TRUE(bitmap.GetHandleDetached());
    const HBITMAP handle = bitmap.GetHandle();
    EXPECT_NE(handle, copy.GetHandle());
    bitmap.Clear();
    EXPECT_TRUE(VBitmap::IsValidHandle(handle, false));
    EXPECT_TRUE(DeleteObject(handle));
    EXPECT_FALSE(VBitmap::IsValidHandle(handle, false));
    EXPECT_FALSE(bitmap.DetachHandle());
}

TEST(VBitmap, ReplacesAColourForAllCopies) {
    Drawing drawing(3, 1);
    SetPixel(drawing, 0, 0, RGB(255, 0, 0));
    SetPixel(drawing, 1, 0, RGB(254, 0, 0));
    VBitmap bitmap(drawing.GetBitmap(), false);
    EXPECT_TRUE(VBitmap(bitmap).MapColor(VColorValue::Red, VColorValue::Gray));
    EXPECT_EQ(drawing.GetPixels(), (std::vector<uint32_t>{0x808080, 0xFE0000, 0xFFFFFF}));

    EXPECT_FALSE(VBitmap(3, 1, 1, 1).MapColor(VColorValue::White, VColorValue::Black));
    EXPECT_FALSE(VBitmap().MapColor(VColorValue::White, VColorValue::Black));
}

// All pixels as 0xRRGGBB, row by row.
std::vector<uint32_t> GetPixels(const VBitmap& bitmap) {
    Drawing drawing(bitmap.GetWidth(), bitmap.GetHeight());
    VCanvas(drawing, false).DrawBitmap(bitmap, VRect(), false, SRCCOPY);
    return drawing.GetPixels();
}

TEST(VBitmap, SavesAndLoadsEveryDepth) {
    const VFilePath path = "saved.bmp";
    for (unsigned int bits : {1, 4, 8, 16, 24, 32}) {
        SCOPED_TRACE(bits);
        Drawing drawing(7, 3);
        SetPixelV(drawing, 1, 0, 0);
        SetPixelV(drawing, 6, 2, bits > 1 ? RGB(255, 0, 255) : 0);
        const VBitmap bitmap(drawing.GetBitmap(), false);
        ASSERT_TRUE(bitmap.Save(path, bits));
        const VBitmap loaded(path.GetAnsiText(), false);
        EXPECT_EQ(GetPixels(loaded), drawing.GetPixels());
        EXPECT_EQ(loaded.GetOriginalBitCount(), bits);
        EXPECT_EQ(loaded.GetPalette().GetHandle() != nullptr, bits == 8);

        VBuffer again;
        ASSERT_TRUE(loaded.Save(again, 0));
        EXPECT_EQ(GetPixels(VBitmap(again)), drawing.GetPixels());
    }
    std::remove("saved.bmp");
    EXPECT_FALSE(VBitmap("saved.bmp", false).GetValid());
    EXPECT_FALSE(VBitmap(2, 2, 1, 32).Save(VFilePath(), 24));
    EXPECT_FALSE(VBitmap(2, 2, 1, 32).Save("missing/saved.bmp", 24));
}

TEST(VBitmap, KeepsItsColoursWhenItIsSaved) {
    const struct {
        int colors;
        unsigned int bits;
    } cases[] = {{3, 4}, {16, 4}, {17, 8}, {256, 8}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.colors);
        Drawing drawing(16, 16);
        for (int i = 0; i < 256; ++i)
            SetPixelV(drawing, i % 16, i / 16, RGB(i % c.colors, 200 - i % c.colors / 2, 7));
        VBuffer image, again;
        ASSERT_TRUE(VBitmap(drawing.GetBitmap(), false).Save(image, c.bits));
        const VBitmap loaded(image);
        EXPECT_EQ(GetPixels(loaded), drawing.GetPixels());
        ASSERT_TRUE(loaded.Save(again, 0));
        EXPECT_EQ(again, image);
    }
}

// What is drawn on a loaded picture may need more colours than its file had.
TEST(VBitmap, GetsMoreBitsForMoreColours) {
    for (int count : {10, 100, 300}) {
        VBuffer image;
        ASSERT_TRUE(VBitmap(20, 20, 1, 32).Save(image, 4));
        const VBitmap loaded(image);
        VCanvas canvas(VCanvas(), true);
        ASSERT_TRUE(canvas.SetBitmap(loaded));
        for (int i = 0; i < count; ++i) {
            VColor color(i % 256, i / 2, 9);
            canvas.SetPixel({i % 20, i / 20}, color);
        }
        VBuffer saved;
        ASSERT_TRUE(loaded.Save(saved, 0));
        EXPECT_EQ(GetPixels(VBitmap(saved)), GetPixels(loaded)) << count;
        ASSERT_TRUE(loaded.Save(saved, 4));
        EXPECT_EQ(VBitmap(saved).GetOriginalBitCount(), 4u) << "as asked";
    }
}

// A BMP file of 2 x 2 pixels: red and green below, blue and white above.
struct File {
    BITMAPFILEHEADER file{'B' | 'M' << 8, 0, 0, 0, 0};
    BITMAPINFOHEADER header{sizeof header, 2, 2, 1, 24};
    std::string rest = "\0\0\xFF\0\xFF\0\0\0\xFF\0\0\xFF\xFF\xFF\0\0"s;

    VBitmap Load() const {
        const std::string bytes = std::string(reinterpret_cast<const char*>(&file), sizeof file) +
                                  std::string(reinterpret_cast<const char*>(&header), 40) + rest;
        return VBitmap(VBuffer(bytes.size(), bytes.data()));
    }
};

TEST(VBitmap, LoadsImagesAsFarAsTheyAreSound) {
    using Pixels = std::vector<uint32_t>;
    const Pixels whole{0x0000FF, 0xFFFFFF, 0xFF0000, 0x00FF00}, none;
    const struct {
        const char* what;
        void (*change)(File& file);
        Pixels pixels;
    } cases[] = {
        {"as it is", [](File&) {}, whole},
        {"a wrong size", [](File& file) { file.header.biSizeImage = 1; }, whole},
        {"a gap before the rows",
         [](File& file) {
             file.rest.insert(0, "gap");
             file.file.bfOffBits = 57;
         },
         whole},
        {"an end within the rows",
         [](File& file) { file.rest.resize(8); },
         {0, 0, 0xFF0000, 0x00FF00}},
        {"masks, and a wrong size",
         [](File& file) {
             file.header.biSizeImage = 1;
             file.header.biBitCount = 16;
             file.header.biCompression = BI_BITFIELDS;
             file.rest = "\x0F\0\0\0\xF0\0\0\0\0\x0F\0\0"s + "\x0F\0\xF0\0\0\x0F\xFF\x0F"s;
         },
         whole},
        {"rows from the top", [](File& file) { file.header.biHeight = -2; }, none},
        {"a header of another size", [](File& file) { file.header.biSize = 108; }, none},
        {"no size", [](File& file) { file.header.biWidth = 0; }, none},
        {"a table beyond the end", [](File& file) { file.header.biClrUsed = 999; }, none},
        {"more colours than there can be",
         [](File& file) {
             file.header.biBitCount = 8;
             file.header.biClrUsed = 0x10000;
         },
         none},
        {"a size that isn't there",
         [](File& file) { file.header.biWidth = file.header.biHeight = 60000; }, none},
        {"a size that can't be packed into so little",
         [](File& file) {
             file.header.biWidth = file.header.biHeight = 60000;
             file.header.biBitCount = 8;
             file.header.biCompression = BI_RLE8;
             file.rest.resize(2000);
         },
         none},
        {"an unknown depth", [](File& file) { file.header.biBitCount = 7; }, none},
    };
    for (auto& c : cases) {
        File file;
        c.change(file);
        ::SetLastError(0);
        const VBitmap bitmap = file.Load();
        EXPECT_EQ(::GetLastError(), bitmap.GetValid() ? 0 : ERROR_INVALID_DATA) << c.what;
        EXPECT_EQ(bitmap.GetValid() ? GetPixels(bitmap) : none, c.pixels) << c.what;
    }
    EXPECT_FALSE(VBitmap(VBuffer()).GetValid());
}

TEST(VBitmap, LoadsTheOldestHeader) {
    // 12 bytes, two colours of 3 bytes, and a row; followed by what makes it long enough.
    const std::string bytes =
        "\x0C\0\0\0\2\0\1\0\1\0\1\0"s + "\0\0\xFF\xFF\0\0"s + "\x40"s + std::string(21, 0);
    const VBitmap bitmap(VBuffer(bytes.size(), bytes.data()));
    EXPECT_EQ(bitmap.GetWidth(), 2u);
    EXPECT_EQ(bitmap.GetOriginalBitCount(), 1u);
}

TEST(VBitmap, LoadsResources) {
    const VBitmap checker(VResourceID("CHECKER"));
    EXPECT_EQ(GetPixels(checker), (std::vector<uint32_t>{0, 0xFFFFFF, 0xFFFFFF, 0}));
    EXPECT_EQ(checker.GetOriginalBitCount(), 1u);
    EXPECT_FALSE(VBitmap(VResourceID("MISSING")).GetValid());
    EXPECT_FALSE(VBitmap("missing.so", VResourceID("CHECKER"), true).GetValid());
}

TEST(VBitmap, ShowsIconsOverCanvasesAndColours) {
    Drawing drawing(40, 40);
    VCanvas canvas(drawing, false);
    const VBrush red{VColor(VColorValue::Red)};
    canvas.FillRectangle(VRect(8, 0, 1, 40), &red);
    const VIcon icon(VStockIcon::Hand);
    const VBitmap over(icon, &canvas, VPoint(8, 3));
    EXPECT_EQ(VSize(over.GetWidth(), over.GetHeight()), VSize(32, 32));
    EXPECT_EQ(GetPixels(over).front(), 0xFF0000u);
    EXPECT_EQ(GetPixels(over)[31], 0xFFFFFFu);

    const VColor blue(0, 0, 255);
    const auto gray = GetPixels(VBitmap(icon, static_cast<const VColor*>(nullptr)));
    const auto colored = GetPixels(VBitmap(icon, &blue));
    EXPECT_EQ(gray.front(), 0xC0C0C0u);
    EXPECT_EQ(colored.front(), 0x0000FFu);
    EXPECT_EQ(gray[16 * 32 + 16], colored[16 * 32 + 16]);

    VCanvas none;
    EXPECT_FALSE(VBitmap(icon, &none).GetValid());
    EXPECT_FALSE(VBitmap(icon, static_cast<VCanvas*>(nullptr)).GetValid());
}

}  // namespace
