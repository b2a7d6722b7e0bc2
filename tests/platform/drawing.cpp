#include <functional>

#include "pictures.h"

namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255);

// Selects an object that nobody else needs.
template <class Handle>
void Use(HDC dc, Handle object) {
    SelectObject(dc, object);
    DeleteObject(object);
}

void DrawLine(HDC dc, POINT from, POINT to) {
    MoveToEx(dc, from.x, from.y, nullptr);
    LineTo(dc, to.x, to.y);
}

TEST(Lines, LeaveOutTheirLastPoint) {
    Drawing drawing(9, 7);
    DrawLine(drawing, {0, 0}, {4, 0});
    DrawLine(drawing, {8, 0}, {5, 0});
    DrawLine(drawing, {0, 2}, {0, 5});
    DrawLine(drawing, {2, 2}, {6, 6});
    DrawLine(drawing, {8, 2}, {8, 2});
    EXPECT_EQ(drawing.GetText(), "####..###\n"
                                 ".........\n"
                                 "#.#......\n"
                                 "#..#.....\n"
                                 "#...#....\n"
                                 ".....#...\n"
                                 ".........\n");
}

TEST(Lines, TakeTheSamePixelsInBothDirections) {
    constexpr int kSize = 15;
    for (int x = 0; x < kSize; ++x)
        for (int y = 0; y < kSize; ++y) {
            const POINT from{7, 7}, to{x, y};
            Drawing forth(kSize, kSize), back(kSize, kSize);
            DrawLine(forth, from, to);
            SetPixel(forth, to.x, to.y, 0);
            DrawLine(back, to, from);
            SetPixel(back, from.x, from.y, 0);
            ASSERT_EQ(forth.GetText(), back.GetText()) << x << ", " << y;
        }
}

TEST(Lines, StayTheSameWhenMostOfThemCannotBeSeen) {
    Drawing part(40, 40), whole(3000, 40);
    SetViewportOrgEx(part, -1500, 0, nullptr);
    for (HDC dc : {HDC(part), HDC(whole)}) {
        Use(dc, CreatePen(PS_DASHDOT, 0, 0));
        SetBkMode(dc, TRANSPARENT);
        DrawLine(dc, {0, 0}, {2999, 39});
        DrawLine(dc, {2999, 0}, {0, 39});
    }
    Drawing seen(40, 40);
    BitBlt(seen, 0, 0, 40, 40, whole, 1500, 0, SRCCOPY);
    EXPECT_EQ(part.GetText(), seen.GetText());

    DrawLine(part, {-2000000000, 5}, {2000000000, 5});
    EXPECT_EQ(GetPixel(part, 1510, 5), 0u);
}

TEST(Lines, HaveStylesWidthsAndCurves) {
    Drawing drawing(160, 100);
    SetBkColor(drawing, RGB(255, 220, 0));
    for (int style = PS_SOLID; style <= PS_INSIDEFRAME; ++style) {
        Use(drawing, CreatePen(style, 1, RGB(0, 0, 160)));
        SetBkMode(drawing, style % 2 ? OPAQUE : TRANSPARENT);
        DrawLine(drawing, {4, 4 + 4 * style}, {80, 4 + 4 * style});
        DrawLine(drawing, {100 + 8 * style, 4}, {84 + 8 * style, 30});
    }
    for (int width = 1; width <= 8; ++width) {
        Use(drawing, CreatePen(PS_DOT, width, 0));  // wide pens are solid
        const POINT angle[] = {{14 * width - 6, 40}, {14 * width, 60}, {14 * width + 4, 40}};
        Polyline(drawing, angle, 3);
    }
    for (int width : {1, 4}) {
        Use(drawing, CreatePen(PS_SOLID, width, RGB(160, 0, 0)));
        const POINT curves[] = {{8, 94},  {20, 50}, {40, 110}, {60, 76},
                                {80, 40}, {90, 90}, {110, 90}};
        PolyBezier(drawing, curves, 7);
        SetViewportOrgEx(drawing, 40, 0, nullptr);
    }
    EXPECT_TRUE(drawing.IsStoredAs("lines"));
}

TEST(Shapes, LeaveOutTheRightAndBottomEdge) {
    Drawing drawing(24, 9);
    Use(drawing, CreateSolidBrush(RGB(255, 0, 0)));
    Rectangle(drawing, 1, 1, 6, 5);
    Ellipse(drawing, 8, 1, 15, 8);
    RoundRect(drawing, 16, 1, 23, 7, 4, 4);
    SelectObject(drawing, GetStockObject(NULL_PEN));
    Rectangle(drawing, 1, 6, 6, 9);
    EXPECT_EQ(drawing.GetText(), "........................\n"
                                 ".#####....###....#####..\n"
                                 ".#+++#...#+++#..#+++++#.\n"
                                 ".#+++#..#+++++#.#+++++#.\n"
                                 ".#####..#+++++#.#+++++#.\n"
                                 "........#+++++#.#+++++#.\n"
                                 ".++++....#+++#...#####..\n"
                                 ".++++.....###...........\n"
                                 "........................\n");
}

TEST(Shapes, OfASinglePixelAreDrawn) {
    Drawing drawing(9, 5);
    Rectangle(drawing, 1, 1, 2, 2);
    Ellipse(drawing, 3, 1, 4, 4);
    Rectangle(drawing, 5, 1, 8, 2);
    Rectangle(drawing, 5, 3, 5, 5);
    EXPECT_EQ(drawing.GetText(), ".........\n"
                                 ".#.#.###.\n"
                                 "...#.....\n"
                                 "...#.....\n"
                                 ".........\n");
}

TEST(Shapes, ChangeEachPixelOnceWhenTheyMix) {
    const POINT corners[] = {{3, 3}, {36, 10}, {20, 37}};
    const std::function<void(HDC)> shapes[] = {
        [](HDC dc) { Rectangle(dc, 4, 4, 30, 20); },
        [](HDC dc) { Ellipse(dc, 4, 4, 35, 20); },
        [](HDC dc) { Ellipse(dc, 4, 4, 7, 20); },
        [](HDC dc) { RoundRect(dc, 4, 4, 35, 30, 9, 12); },
        [&](HDC dc) { Polygon(dc, corners, 3); },
        [](HDC dc) { Pie(dc, 4, 4, 35, 30, 40, 40, 0, 0); },
        [](HDC dc) { Pie(dc, 4, 4, 7, 30, 7, 20, 7, 30); },
        [](HDC dc) { Arc(dc, 4, 4, 7, 30, 7, 20, 7, 30); },
    };
    for (auto& draw : shapes)
        for (auto [style, width] : {std::pair(PS_SOLID, 1), {PS_DOT, 1}, {PS_SOLID, 4}}) {
            Drawing copied(40, 40), mixed(40, 40);
            for (HDC dc : {HDC(copied), HDC(mixed)}) {
                Use(dc, CreatePen(style, width, 0));
                SelectObject(dc, GetStockObject(BLACK_BRUSH));
                SetBkMode(dc, TRANSPARENT);
            }
            draw(copied);
            SetROP2(mixed, R2_NOT);
            draw(mixed);
            EXPECT_EQ(copied.GetText(), mixed.GetText())
                << &draw - shapes << ", " << style << ", " << width;
        }
}

TEST(Shapes, AreSymmetrical) {
    for (int width = 1; width < 30; ++width)
        for (int height : {width, width / 2 + 1, 40 - width}) {
            Drawing drawing(width, height), turned(width, height);
            Ellipse(drawing, 0, 0, width, height);
            StretchBlt(turned, width, 0, -width, height, drawing, 0, 0, width, height, SRCCOPY);
            EXPECT_EQ(drawing.GetText(), turned.GetText());
            StretchBlt(turned, 0, height, width, -height, drawing, 0, 0, width, height, SRCCOPY);
            EXPECT_EQ(drawing.GetText(), turned.GetText());
        }
}

TEST(Shapes, HavePensAndBrushesOfAllKinds) {
    Drawing drawing(200, 130);
    for (int hatch = HS_HORIZONTAL; hatch <= HS_DIAGCROSS; ++hatch) {
        SetBkMode(drawing, hatch % 2 ? OPAQUE : TRANSPARENT);
        SetBkColor(drawing, RGB(200, 230, 255));
        Use(drawing, CreatePen(hatch == HS_CROSS ? PS_INSIDEFRAME : PS_SOLID, 1 + hatch, 0));
        Use(drawing, CreateHatchBrush(hatch, RGB(200, 0, 0)));
        Rectangle(drawing, 6 + 32 * hatch, 6, 32 + 32 * hatch, 30);
        Ellipse(drawing, 6 + 32 * hatch, 36, 32 + 32 * hatch, 56);
        RoundRect(drawing, 6 + 32 * hatch, 62, 32 + 32 * hatch, 86, 12, 16);
    }
    Use(drawing, CreateSolidBrush(RGB(255, 220, 0)));
    SelectObject(drawing, GetStockObject(BLACK_PEN));
    for (int mode : {ALTERNATE, WINDING}) {
        SetPolyFillMode(drawing, mode);
        POINT star[] = {{20, 92}, {31, 126}, {2, 105}, {38, 105}, {9, 126}};
        for (POINT& point : star)
            point.x += mode * 40 - 36;
        Polygon(drawing, star, 5);
    }
    const POINT squares[] = {{90, 94},  {120, 94},  {120, 124}, {90, 124},
                             {98, 102}, {112, 102}, {112, 116}, {98, 116}};
    const int counts[] = {4, 4};
    SetPolyFillMode(drawing, ALTERNATE);
    PolyPolygon(drawing, squares, counts, 2);
    EXPECT_TRUE(drawing.IsStoredAs("shapes"));
}

TEST(Arcs, GoInBothDirections) {
    Drawing drawing(200, 120);
    Use(drawing, CreateSolidBrush(RGB(255, 220, 0)));
    using Function = BOOL (*)(HDC, int, int, int, int, int, int, int, int);
    int y = 4;
    for (int width : {1, 4}) {
        Use(drawing, CreatePen(PS_SOLID, width, RGB(0, 0, 160)));
        for (int direction : {AD_COUNTERCLOCKWISE, AD_CLOCKWISE}) {
            SetArcDirection(drawing, direction);
            int x = 4;
            for (Function draw : {Arc, ArcTo, Chord, Pie}) {
                MoveToEx(drawing, x, y, nullptr);
                draw(drawing, x, y, x + 36, y + 24, x + 40, y + 12, x + 10, y - 10);
                x += 48;
            }
            y += 29;
        }
    }
    EXPECT_TRUE(drawing.IsStoredAs("arcs"));
}

TEST(Arcs, FitTogether) {
    for (POINT start : {POINT{30, 10}, {20, 0}, {-5, 11}, {9, 40}})
        for (POINT end : {POINT{0, 0}, {31, 31}, {20, 0}}) {
            Drawing whole(32, 24), parts(32, 24);
            Ellipse(whole, 1, 1, 31, 23);
            SetROP2(parts, R2_NOT);
            Arc(parts, 1, 1, 31, 23, start.x, start.y, end.x, end.y);
            if (start.x != end.x)
                Arc(parts, 1, 1, 31, 23, end.x, end.y, start.x, start.y);
            EXPECT_EQ(whole.GetText(), parts.GetText());
        }
}

TEST(Arcs, MoveThePositionToTheirEnd) {
    Drawing drawing(40, 40);
    ArcTo(drawing, 0, 0, 21, 21, 40, 10, 10, -10);
    POINT position;
    GetCurrentPositionEx(drawing, &position);
    EXPECT_EQ(position.x, 10);
    EXPECT_EQ(position.y, 0);
}

TEST(MappingModes, ScaleEverything) {
    struct {
        int mode;
        int unitsPerInch;
    } cases[] = {{MM_LOMETRIC, 254},
                 {MM_HIMETRIC, 2540},
                 {MM_LOENGLISH, 100},
                 {MM_HIENGLISH, 1000},
                 {MM_TWIPS, 1440}};
    for (auto& c : cases) {
        Drawing mapped(96, 96), plain(96, 96);
        EXPECT_EQ(SetMapMode(mapped, c.mode), MM_TEXT);
        SetViewportOrgEx(mapped, 0, 96, nullptr);
        const int half = c.unitsPerInch / 2;
        Ellipse(mapped, 0, half, half, 0);
        Ellipse(plain, 0, 48, 48, 96);
        Use(mapped, CreatePen(PS_SOLID, half / 4, 0));
        Use(plain, CreatePen(PS_SOLID, 12, 0));
        DrawLine(mapped, {half, half}, {half, 2 * half});
        DrawLine(plain, {48, 48}, {48, 0});
        EXPECT_EQ(mapped.GetText(), plain.GetText()) << c.mode;
    }
}

TEST(MappingModes, ConvertPointsInBothDirections) {
    Drawing drawing(1, 1);
    EXPECT_TRUE(SetWindowExtEx(drawing, 5, 5, nullptr));  // without effect
    POINT point{7, 9};
    LPtoDP(drawing, &point, 1);
    EXPECT_EQ(point.x, 7);

    SetMapMode(drawing, MM_ANISOTROPIC);
    SetWindowExtEx(drawing, 100, 100, nullptr);
    SetViewportExtEx(drawing, 50, -200, nullptr);
    SetWindowOrgEx(drawing, 10, 10, nullptr);
    point = {30, 20};
    LPtoDP(drawing, &point, 1);
    EXPECT_EQ(point.x, 10);
    EXPECT_EQ(point.y, -20);
    DPtoLP(drawing, &point, 1);
    EXPECT_EQ(point.x, 30);
    EXPECT_EQ(point.y, 20);
    EXPECT_FALSE(SetWindowExtEx(drawing, 0, 100, nullptr));
}

TEST(Fills, FloodUpToABorderOrOverOneColour) {
    const char* const kFlooded = "############\n"
                                 "#++++#.....#\n"
                                 "#++++#.....#\n"
                                 "#+++#......#\n"
                                 "#++#.......#\n"
                                 "#+#........#\n"
                                 "############\n";
    for (UINT type : {FLOODFILLBORDER, FLOODFILLSURFACE}) {
        Drawing drawing(12, 7);
        Rectangle(drawing, 0, 0, 12, 7);
        const POINT line[] = {{5, 0}, {5, 2}, {1, 6}};
        Polyline(drawing, line, 3);
        Use(drawing, CreateSolidBrush(RGB(255, 0, 0)));
        const COLORREF color = type == FLOODFILLBORDER ? 0 : kWhite;
        EXPECT_TRUE(ExtFloodFill(drawing, 2, 2, color, type));
        EXPECT_EQ(drawing.GetText(), kFlooded);
        EXPECT_FALSE(ExtFloodFill(drawing, 0, 0, color, type));
        EXPECT_FALSE(ExtFloodFill(drawing, 50, 50, color, type));
    }
}

TEST(Fills, OfRectanglesAndFrames) {
    Drawing drawing(12, 6);
    const RECT outer{1, 1, 11, 5}, inner{3, 2, 9, 4};
    const HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
    EXPECT_TRUE(FillRect(drawing, &outer, red));
    EXPECT_TRUE(FrameRect(drawing, &outer, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH))));
    EXPECT_TRUE(FillRect(drawing, &inner, reinterpret_cast<HBRUSH>(COLOR_WINDOW + 1L)));
    InvertRect(drawing, &inner);
    DeleteObject(red);
    EXPECT_EQ(drawing.GetText(), "............\n"
                                 ".##########.\n"
                                 ".#+######+#.\n"
                                 ".#+######+#.\n"
                                 ".##########.\n"
                                 "............\n");
}

TEST(Fills, OfFocusRectanglesVanishWhenTheyAreRepeated) {
    Drawing drawing(8, 5);
    const RECT frame{1, 0, 8, 5};
    SetTextColor(drawing, RGB(255, 0, 0));
    DrawFocusRect(drawing, &frame);
    EXPECT_EQ(drawing.GetText(), "..#.#.#.\n"
                                 ".#.....#\n"
                                 "........\n"
                                 ".#.....#\n"
                                 "..#.#.#.\n");
    DrawFocusRect(drawing, &frame);
    EXPECT_EQ(drawing.GetText().find('#'), std::string::npos);
}

}  // namespace
