#include <random>

#include "pictures.h"

namespace {

constexpr uint32_t kColors = 0xFFFFFF;

// A description with room for all colours.
struct Description {
    BITMAPINFOHEADER header{sizeof(BITMAPINFOHEADER)};
    RGBQUAD colors[256]{};

    Description(int width, int height, int bits) {
        header.biWidth = width;
        header.biHeight = height;
        header.biPlanes = 1;
        header.biBitCount = static_cast<WORD>(bits);
    }
    operator BITMAPINFO*() { return reinterpret_cast<BITMAPINFO*>(this); }
};

void FillWithNoise(const Drawing& drawing, int width, int height, unsigned seed) {
    std::mt19937 random(seed);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            SetPixel(drawing, x, y, random() & kColors);
}

TEST(Blits, DoAll256RasterOperations) {
    constexpr int kWidth = 21, kHeight = 3;
    Drawing source(kWidth, kHeight), before(kWidth, kHeight), pattern(5, 2);
    FillWithNoise(source, kWidth, kHeight, 1);
    FillWithNoise(before, kWidth, kHeight, 2);
    FillWithNoise(pattern, 5, 2, 3);
    const HBRUSH brush = CreatePatternBrush(pattern.GetBitmap());
    const auto s = source.GetPixels(), d = before.GetPixels(), p = pattern.GetPixels();

    for (uint32_t operation = 0; operation < 256; ++operation) {
        Drawing drawing(kWidth, kHeight);
        BitBlt(drawing, 0, 0, kWidth, kHeight, before, 0, 0, SRCCOPY);
        SelectObject(drawing, brush);
        EXPECT_TRUE(BitBlt(drawing, 0, 0, kWidth, kHeight, source, 0, 0, operation << 16));
        const auto result = drawing.GetPixels();
        for (int i = 0; i < kWidth * kHeight; ++i) {
            const uint32_t paint = p[i / kWidth % 2 * 5 + i % kWidth % 5];
            uint32_t expected = 0;
            for (int bit = 0; bit < 24; ++bit) {
                const int place =
                    (paint >> bit & 1) * 4 + (s[i] >> bit & 1) * 2 + (d[i] >> bit & 1);
                expected |= (operation >> place & 1) << bit;
            }
            ASSERT_EQ(result[i], expected) << operation;
        }
    }
    DeleteObject(brush);
}

TEST(Blits, TurnColoursIntoBlackAndWhiteAndBack) {
    Drawing colored(3, 1), mask(3, 1, true), result(3, 1);
    const COLORREF red = RGB(255, 0, 0), blue = RGB(0, 0, 255), green = RGB(0, 255, 0);
    SetPixel(colored, 1, 0, red);
    SetPixel(colored, 2, 0, blue);
    SetBkColor(colored, red);
    BitBlt(mask, 0, 0, 3, 1, colored, 0, 0, SRCCOPY);
    EXPECT_EQ(mask.GetText(), "#.#\n");

    SetTextColor(result, green);
    SetBkColor(result, blue);
    BitBlt(result, 0, 0, 3, 1, mask, 0, 0, SRCCOPY);
    EXPECT_EQ(GetPixel(result, 0, 0), green);
    EXPECT_EQ(GetPixel(result, 1, 0), blue);

    // Drawing on a monochrome bitmap takes the nearer one.
    EXPECT_EQ(SetPixel(mask, 0, 0, RGB(200, 200, 100)), RGB(255, 255, 255));
    EXPECT_EQ(SetPixel(mask, 1, 0, red), 0u);
}

TEST(Blits, MayOverlapTheirSource) {
    for (int dx : {-2, 0, 3})
        for (int dy : {-1, 0, 2}) {
            Drawing drawing(12, 8), copy(12, 8);
            FillWithNoise(drawing, 12, 8, 4);
            BitBlt(copy, 0, 0, 12, 8, drawing, 0, 0, SRCCOPY);
            BitBlt(copy, 3 + dx, 2 + dy, 6, 4, drawing, 3, 2, SRCCOPY);
            BitBlt(drawing, 3 + dx, 2 + dy, 6, 4, drawing, 3, 2, SRCCOPY);
            EXPECT_EQ(drawing.GetPixels(), copy.GetPixels());
        }
}

TEST(Blits, LeaveAloneWhatTheSourceDoesNotReach) {
    Drawing drawing(6, 3), source(3, 2);
    PatBlt(source, 0, 0, 3, 2, BLACKNESS);
    BitBlt(drawing, 0, 0, 6, 3, source, -1, 0, SRCCOPY);
    EXPECT_EQ(drawing.GetText(), ".###..\n.###..\n......\n");
}

TEST(Blits, StretchShrinkAndTurnOver) {
    Drawing source(4, 1);
    SetPixel(source, 0, 0, 0);
    SetPixel(source, 3, 0, 0);
    struct {
        int mode, x, width;
        const char* pixels;
    } cases[] = {{BLACKONWHITE, 0, 8, "##....##\n"}, {BLACKONWHITE, 0, 6, "##...#..\n"},
                 {BLACKONWHITE, 0, 2, "##......\n"}, {WHITEONBLACK, 0, 2, "........\n"},
                 {COLORONCOLOR, 0, 2, "#.......\n"}, {COLORONCOLOR, 8, -2, ".......#\n"},
                 {HALFTONE, 0, 2, "++......\n"}};
    for (auto& c : cases) {
        Drawing drawing(8, 1);
        SetStretchBltMode(drawing, c.mode);
        StretchBlt(drawing, c.x, 0, c.width, 1, source, 0, 0, 4, 1, SRCCOPY);
        EXPECT_EQ(drawing.GetText(), c.pixels) << c.mode << ", " << c.width;
    }
}

TEST(Bitmaps, KeepTheirPixelsInEveryFormat) {
    constexpr int kWidth = 13, kHeight = 5;
    Drawing drawing(kWidth, kHeight);
    for (int bits : {1, 4, 8, 16, 24, 32}) {
        Description description(kWidth, kHeight, bits);
        FillWithNoise(drawing, kWidth, kHeight, bits);
        std::vector<BYTE> rows(kHeight * 64);
        // The first time leaves only colours that the format has.
        for (int pass = 0; pass < 2; ++pass) {
            EXPECT_EQ(GetDIBits(drawing, drawing.GetBitmap(), 0, kHeight, rows.data(), description,
                                DIB_RGB_COLORS),
                      kHeight);
            const HBITMAP loaded = CreateDIBitmap(drawing, &description.header, CBM_INIT,
                                                  rows.data(), description, DIB_RGB_COLORS);
            const HDC dc = CreateCompatibleDC(nullptr);
            SelectObject(dc, loaded);
            const auto before = drawing.GetPixels();
            BitBlt(drawing, 0, 0, kWidth, kHeight, dc, 0, 0, SRCCOPY);
            if (pass == 1 || bits >= 24) {
                EXPECT_EQ(drawing.GetPixels(), before) << bits;
            }
            DeleteDC(dc);
            DeleteObject(loaded);
        }
    }
}

TEST(Bitmaps, TakeTheirColoursFromTheSelectedPalette) {
    struct {
        LOGPALETTE start{0x300, 3, {{10, 20, 30, 0}}};
        PALETTEENTRY more[2]{{200, 100, 0, 0}, {0, 0, 250, 0}};
    } colors;
    const HPALETTE palette = CreatePalette(&colors.start);
    Drawing drawing(2, 1);
    SetPixel(drawing, 0, 0, RGB(190, 110, 0));
    SetPixel(drawing, 1, 0, 0);
    const HPALETTE first = SelectPalette(drawing, palette, FALSE);
    EXPECT_EQ(first, GetStockObject(DEFAULT_PALETTE));
    Description description(2, 1, 8);
    BYTE row[4];
    GetDIBits(drawing, drawing.GetBitmap(), 0, 1, row, description, DIB_RGB_COLORS);
    EXPECT_EQ(row[0], 1);
    EXPECT_EQ(row[1], 0);
    EXPECT_EQ(description.colors[1].rgbRed, 200);
    EXPECT_EQ(description.header.biClrUsed, 0u);
    SelectPalette(drawing, first, FALSE);
    DeleteObject(palette);
}

TEST(Bitmaps, CountTheirRowsFromTheBottom) {
    Drawing drawing(1, 4);
    SetPixel(drawing, 0, 0, 0);
    Description fromBottom(1, 4, 32), fromTop(1, -4, 32);
    uint32_t rows[4] = {1, 1, 1, 1};
    EXPECT_EQ(GetDIBits(drawing, drawing.GetBitmap(), 2, 4, rows, fromBottom, DIB_RGB_COLORS), 2);
    EXPECT_EQ(rows[0], kColors);
    EXPECT_EQ(rows[1], 0u);
    EXPECT_EQ(rows[2], 1u);
    GetDIBits(drawing, drawing.GetBitmap(), 0, 1, rows, fromTop, DIB_RGB_COLORS);
    EXPECT_EQ(rows[0], 0u);
}

TEST(Bitmaps, DescribeThemselves) {
    const HBITMAP bitmap = CreateBitmap(5, 7, 1, 4, nullptr);
    Description description(0, 0, 0);
    Drawing any(1, 1);
    GetDIBits(any, bitmap, 0, 0, nullptr, description, DIB_RGB_COLORS);
    EXPECT_EQ(description.header.biWidth, 5);
    EXPECT_EQ(description.header.biHeight, 7);
    EXPECT_EQ(description.header.biBitCount, 4);
    DeleteObject(bitmap);
    EXPECT_FALSE(CreateBitmap(0, 7, 1, 1, nullptr));
    EXPECT_FALSE(CreateBitmap(5, 7, 1, 5, nullptr));

    const BYTE rows[] = {0xA0, 0, 0x40, 0};
    const HBITMAP checks = CreateBitmap(3, 2, 1, 1, rows);
    Description fromTop(3, -2, 1);
    BYTE copy[8];
    EXPECT_EQ(GetDIBits(any, checks, 0, 2, copy, fromTop, DIB_RGB_COLORS), 2);
    EXPECT_EQ(copy[0], 0xA0);
    EXPECT_EQ(copy[4], 0x40);
    DeleteObject(checks);
}

TEST(Bitmaps, AreCopiedInAnySize) {
    Drawing drawing(3, 2);
    const auto copy = static_cast<HBITMAP>(CopyImage(drawing.GetBitmap(), IMAGE_BITMAP, 9, 0, 0));
    BITMAP size;
    GetObject(copy, sizeof size, &size);
    EXPECT_EQ(size.bmWidth, 9);
    EXPECT_EQ(size.bmHeight, 2);
    DeleteObject(copy);
}

// What files claim must never lead outside of their data or the bitmap.
TEST(Bitmaps, UnpackCompressedImagesAsFarAsTheyAreSound) {
    struct {
        int bits;
        std::vector<BYTE> data;
        const char* pixels;
    } cases[] = {
        {8, {3, 0, 1, 1, 0, 0, 0, 4, 1, 0, 0, 1, 0, 1}, ".##.\n###.\n"},
        {8, {0, 2, 2, 1, 1, 1, 0, 1}, "##.#\n####\n"},
        {4, {4, 0x01, 0, 0, 0, 3, 0x10, 0x10, 0, 1}, ".#.#\n#.#.\n"},
        {8, {200, 1, 200, 1, 0, 0, 200, 1, 0, 0, 200, 1}, "....\n....\n"},
        {8, {0, 200, 1, 1}, "####\n####\n"},
        {8, {0, 2, 255, 255, 9, 1, 0}, "####\n####\n"},
        {8, {1}, "####\n####\n"},
    };
    for (auto& c : cases) {
        Description description(4, 2, c.bits);
        description.header.biCompression = c.bits == 8 ? BI_RLE8 : BI_RLE4;
        description.header.biSizeImage = static_cast<DWORD>(c.data.size());
        description.header.biClrUsed = 2;
        description.colors[1] = {255, 255, 255, 0};
        Drawing drawing(4, 2);
        const HBITMAP bitmap = CreateDIBitmap(drawing, &description.header, CBM_INIT, c.data.data(),
                                              description, DIB_RGB_COLORS);
        ASSERT_TRUE(bitmap);
        const HDC dc = CreateCompatibleDC(nullptr);
        SelectObject(dc, bitmap);
        BitBlt(drawing, 0, 0, 4, 2, dc, 0, 0, SRCCOPY);
        EXPECT_EQ(drawing.GetText(), c.pixels) << &c - cases;
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
}

}  // namespace
