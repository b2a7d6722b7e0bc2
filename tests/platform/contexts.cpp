#include <gtest/gtest.h>

#include "windows.h"

namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255);
constexpr COLORREF kRed = RGB(255, 0, 0);

// A memory context that draws on a black bitmap of 20 x 10 pixels.
class Contexts : public testing::Test {
protected:
    Contexts() {
        HDC screen = GetDC(nullptr);
        bitmap = CreateCompatibleBitmap(screen, 20, 10);
        ReleaseDC(nullptr, screen);
        first = SelectObject(dc, bitmap);
    }
    ~Contexts() override {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }

    HDC dc = CreateCompatibleDC(nullptr);
    HBITMAP bitmap;
    HGDIOBJ first;
};

TEST_F(Contexts, StartWithTheStockObjectsAndASingleMonochromePixel) {
    EXPECT_EQ(GetCurrentObject(dc, OBJ_PEN), GetStockObject(BLACK_PEN));
    EXPECT_EQ(GetCurrentObject(dc, OBJ_BRUSH), GetStockObject(WHITE_BRUSH));
    EXPECT_EQ(GetCurrentObject(dc, OBJ_PAL), GetStockObject(DEFAULT_PALETTE));
    BITMAP description;
    EXPECT_EQ(GetObject(first, sizeof description, &description), int{sizeof description});
    EXPECT_EQ(description.bmWidth, 1);
    EXPECT_EQ(description.bmHeight, 1);
    EXPECT_EQ(description.bmBitsPixel, 1);
    EXPECT_EQ(GetDeviceCaps(dc, LOGPIXELSY), 96);
}

TEST_F(Contexts, KeepSelectedObjectsAliveInSavedStates) {
    HBRUSH red = CreateSolidBrush(kRed);
    SelectObject(dc, red);
    EXPECT_EQ(SaveDC(dc), 1);
    SelectObject(dc, GetStockObject(WHITE_BRUSH));
    EXPECT_TRUE(DeleteObject(red));
    EXPECT_FALSE(SelectObject(dc, red));

    EXPECT_TRUE(RestoreDC(dc, 1));
    EXPECT_TRUE(PatBlt(dc, 0, 0, 5, 5, PATCOPY));
    EXPECT_EQ(GetPixel(dc, 4, 4), kRed);
    EXPECT_EQ(GetPixel(dc, 5, 5), 0u);
}

TEST_F(Contexts, RestoreStatesByNumberOrBackwards) {
    for (int level = 1; level <= 4; ++level) {
        MoveToEx(dc, level, 0, nullptr);
        EXPECT_EQ(SaveDC(dc), level);
    }
    auto position = [&] {
        POINT at;
        GetCurrentPositionEx(dc, &at);
        return at.x;
    };
    MoveToEx(dc, 9, 0, nullptr);
    for (int missing : {0, 5, -5}) {
        EXPECT_FALSE(RestoreDC(dc, missing));
        EXPECT_EQ(position(), 9);
    }
    EXPECT_TRUE(RestoreDC(dc, -1));
    EXPECT_EQ(position(), 4);
    EXPECT_TRUE(RestoreDC(dc, 2));
    EXPECT_EQ(position(), 2);
    EXPECT_FALSE(RestoreDC(dc, 2));
    EXPECT_EQ(SaveDC(dc), 2);
}

TEST_F(Contexts, DrawOnlyWithinTheirClipRegion) {
    HRGN region = CreateRectRgn(2, 2, 6, 6);
    HRGN hole = CreateRectRgn(3, 3, 4, 4);
    CombineRgn(region, region, hole, RGN_DIFF);
    EXPECT_EQ(SelectClipRgn(dc, region), COMPLEXREGION);
    DeleteObject(region);
    DeleteObject(hole);
    PatBlt(dc, 0, 0, 20, 10, WHITENESS);
    SelectClipRgn(dc, nullptr);
    for (int y = 0; y < 10; ++y)
        for (int x = 0; x < 20; ++x) {
            bool inside = x >= 2 && x < 6 && y >= 2 && y < 6 && !(x == 3 && y == 3);
            EXPECT_EQ(GetPixel(dc, x, y), inside ? kWhite : 0) << x << ", " << y;
        }
}

TEST_F(Contexts, RefuseWhatCannotBeSelected) {
    EXPECT_FALSE(SelectObject(dc, nullptr));
    EXPECT_FALSE(SelectObject(dc, dc));
    HDC screen = GetDC(nullptr);
    EXPECT_TRUE(GetCurrentObject(screen, OBJ_BITMAP));
    EXPECT_FALSE(SelectObject(screen, GetCurrentObject(screen, OBJ_BITMAP)));
    ReleaseDC(nullptr, screen);
    EXPECT_FALSE(SelectObject(screen, GetStockObject(BLACK_PEN)));
    EXPECT_EQ(SetTextColor(screen, kRed), CLR_INVALID);
}

}  // namespace
