#include <map>

#include "pictures.h"

namespace {

constexpr COLORREF kRed = RGB(255, 0, 0);
constexpr COLORREF kBlue = RGB(0, 0, 255);

// The pixels of the first row by letters: Yellow is inverted Blue, and Cyan inverted Red.
std::string GetLetters(const Drawing& drawing, size_t count) {
    std::map<uint32_t, char> letters = {{0xFF0000, 'R'}, {0x0000FF, 'B'}, {0xFFFF00, 'Y'},
                                        {0xFFFFFF, 'W'}, {0x000000, '-'}, {0x00FFFF, 'C'}};
    std::string text;
    for (uint32_t pixel : drawing.GetPixels())
        if (text.size() < count)
            text += letters[pixel];
    return text;
}

// Four pixels: red, or black when the icon has no colours; white; what is under it; and that
// inverted.
HICON MakeIcon(bool hasColors, bool isCursor = false) {
    Drawing mask(4, hasColors ? 1 : 2, true), colors(4, 1);
    for (auto [x, y] : {POINT{0, 0}, {1, 0}, {0, 1}, {2, 1}})
        SetPixel(mask, x, y, 0);
    SetPixel(colors, 0, 0, kRed);
    SetPixel(colors, 2, 0, 0);
    const ICONINFO info{!isCursor, 3, 1, mask.GetBitmap(),
                        hasColors ? colors.GetBitmap() : nullptr};
    return CreateIconIndirect(&info);
}

TEST(Icons, ShowThemselvesOrWhatIsUnderThem) {
    const HICON icon = MakeIcon(true), plain = MakeIcon(false);
    const HBRUSH red = CreateSolidBrush(kRed), blue = CreateSolidBrush(kBlue);
    const struct {
        HICON icon;
        int width;
        HBRUSH background;
        UINT flags;
        const char* pixels;
    } cases[] = {
        {icon, 0, nullptr, DI_NORMAL, "RWBYBBBB"},
        {plain, 0, nullptr, DI_NORMAL, "-WBYBBBB"},
        {icon, 0, nullptr, DI_MASK, "--WWBBBB"},
        {icon, 0, nullptr, DI_IMAGE, "RW-WBBBB"},
        {plain, 0, nullptr, DI_IMAGE, "-W-WBBBB"},
        {icon, 8, nullptr, DI_NORMAL, "RRWWBBYY"},
        {icon, 2, nullptr, DI_NORMAL, "RBBBBBBB"},
        {icon, 0, red, DI_MASK, "--WWBBBB"},
        {icon, 4, red, DI_NORMAL | DI_DEFAULTSIZE, "RWRCBBBB"},
        {icon, 0, nullptr, DI_IMAGE | DI_DEFAULTSIZE, "RRRRRRRR"},
    };
    for (auto& c : cases) {
        Drawing drawing(8, 1);
        const RECT all{0, 0, 8, 1};
        FillRect(drawing, &all, blue);
        EXPECT_TRUE(DrawIconEx(drawing, 0, 0, c.icon, c.width, 0, 0, c.background, c.flags));
        EXPECT_EQ(GetLetters(drawing, 8), c.pixels);
    }

    // Neither the context's colours nor its modes matter, and they stay.
    Drawing mono(4, 1, true);
    SetTextColor(mono, kRed);
    SetStretchBltMode(mono, HALFTONE);
    EXPECT_TRUE(DrawIconEx(mono, 0, 0, plain, 0, 0, 0, nullptr, DI_NORMAL));
    EXPECT_EQ(mono.GetText(), "#..#\n");
    EXPECT_EQ(GetTextColor(mono), kRed);
    EXPECT_EQ(GetStretchBltMode(mono), HALFTONE);

    for (HGDIOBJ object : {HGDIOBJ(red), HGDIOBJ(blue)})
        DeleteObject(object);
    EXPECT_TRUE(DestroyIcon(icon));
    EXPECT_TRUE(DestroyCursor(plain));
    EXPECT_FALSE(DrawIcon(mono, 0, 0, icon));
    EXPECT_FALSE(DestroyIcon(icon));
}

TEST(Icons, GiveCopiesOfTheirBitmaps) {
    for (bool hasColors : {true, false})
        for (bool isCursor : {true, false}) {
            const HICON icon = MakeIcon(hasColors, isCursor);
            ICONINFO info;
            ASSERT_TRUE(GetIconInfo(icon, &info));
            EXPECT_EQ(info.fIcon, !isCursor);
            EXPECT_EQ(info.xHotspot, 3u);
            EXPECT_EQ(info.yHotspot, 1u);
            BITMAP mask, colors;
            ASSERT_TRUE(GetObject(info.hbmMask, sizeof mask, &mask));
            EXPECT_EQ(mask.bmHeight, hasColors ? 1 : 2);
            EXPECT_EQ(mask.bmBitsPixel, 1);
            EXPECT_EQ(GetObject(info.hbmColor, sizeof colors, &colors) != 0, hasColors);

            const HICON copy = CreateIconIndirect(&info);
            DeleteObject(info.hbmMask);
            DeleteObject(info.hbmColor);
            Drawing drawing(4, 1);
            DrawIconEx(drawing, 0, 0, copy, 0, 0, 0, nullptr, DI_NORMAL);
            EXPECT_EQ(GetLetters(drawing, 4), hasColors ? "RWW-" : "-WW-");
            DestroyIcon(icon);
            DestroyIcon(copy);
        }
    ICONINFO info{TRUE, 0, 0, nullptr, nullptr};
    EXPECT_FALSE(CreateIconIndirect(&info));
    EXPECT_FALSE(GetIconInfo(nullptr, &info));
}

}  // namespace
