#include "pictures.h"

namespace {

// A region that is deleted at the end.
class Area {
public:
    Area(HRGN region) : fRegion(region) {}
    Area(const Area&) = delete;
    Area& operator=(const Area&) = delete;
    ~Area() { DeleteObject(fRegion); }
    operator HRGN() const { return fRegion; }

private:
    const HRGN fRegion;
};

std::string Paint(HRGN region, int width, int height) {
    Drawing drawing(width, height);
    SelectObject(drawing, GetStockObject(BLACK_BRUSH));
    PaintRgn(drawing, region);
    return drawing.GetText();
}

TEST(Regions, CombineInAllWays) {
    const Area a = CreateRectRgn(0, 0, 4, 2), b = CreateRectRgn(2, 0, 6, 1);
    struct {
        int mode, result;
        const char* pixels;
    } cases[] = {{RGN_AND, SIMPLEREGION, "..##..\n......\n"},
                 {RGN_OR, COMPLEXREGION, "######\n####..\n"},
                 {RGN_XOR, COMPLEXREGION, "##..##\n####..\n"},
                 {RGN_DIFF, COMPLEXREGION, "##....\n####..\n"},
                 {RGN_COPY, SIMPLEREGION, "####..\n####..\n"}};
    for (auto& c : cases) {
        const Area target = CreateRectRgn(0, 0, 0, 0);
        EXPECT_EQ(CombineRgn(target, a, b, c.mode), c.result);
        EXPECT_EQ(Paint(target, 6, 2), c.pixels);
    }
    EXPECT_EQ(CombineRgn(a, a, a, RGN_DIFF), NULLREGION);
    EXPECT_EQ(CombineRgn(nullptr, b, b, RGN_OR), ERROR);
}

TEST(Regions, HaveTheFormOfTheShapesWithTheirEdges) {
    const POINT triangle[] = {{0, 0}, {6, 0}, {0, 6}};
    const Area ellipse = CreateEllipticRgn(0, 0, 7, 7),
               round = CreateRoundRectRgn(0, 0, 7, 6, 4, 4),
               polygon = CreatePolygonRgn(triangle, 3, WINDING);
    Drawing shapes(7, 7);
    SelectObject(shapes, GetStockObject(BLACK_BRUSH));
    Ellipse(shapes, 0, 0, 7, 7);
    EXPECT_EQ(Paint(ellipse, 7, 7), shapes.GetText());
    PatBlt(shapes, 0, 0, 7, 7, WHITENESS);
    RoundRect(shapes, 0, 0, 7, 6, 4, 4);
    EXPECT_EQ(Paint(round, 7, 7), shapes.GetText());
    EXPECT_EQ(Paint(polygon, 6, 6), "######\n#####.\n####..\n###...\n##....\n#.....\n");

    RECT box;
    EXPECT_EQ(GetRgnBox(ellipse, &box), COMPLEXREGION);
    EXPECT_EQ(box.right, 7);
    EXPECT_EQ(box.bottom, 7);
}

TEST(Regions, MayReachFartherThanAnyDevice) {
    const POINT corners[] = {{-2000000000, -5}, {2000000000, 0}, {-2000000000, 5}};
    for (HRGN region : {CreateRectRgn(-2000000000, -5, 2000000000, 5),
                        CreateRoundRectRgn(-2000000000, -5, 2000000000, 5, 4, 4),
                        CreatePolygonRgn(corners, 3, ALTERNATE)}) {
        EXPECT_TRUE(PtInRegion(region, -1000, 0));
        DeleteObject(region);
    }
}

TEST(Regions, AnswerWhatLiesInThem) {
    const Area region = CreateRectRgn(5, 5, 1, 1), same = CreateRectRgn(0, 0, 4, 4);
    EXPECT_FALSE(EqualRgn(region, same));
    EXPECT_EQ(OffsetRgn(same, 1, 1), SIMPLEREGION);
    EXPECT_TRUE(EqualRgn(region, same));
    EXPECT_TRUE(PtInRegion(region, 1, 4));
    EXPECT_FALSE(PtInRegion(region, 1, 5));
    const RECT touching{0, 0, 1, 9}, overlapping{0, 0, 2, 2};
    EXPECT_FALSE(RectInRegion(region, &touching));
    EXPECT_TRUE(RectInRegion(region, &overlapping));
}

TEST(Regions, AreFramedAlongTheirInside) {
    Drawing drawing(12, 8);
    const Area region = CreateRectRgn(0, 0, 11, 7), notch = CreateRectRgn(7, 0, 11, 3);
    CombineRgn(region, region, notch, RGN_DIFF);
    FrameRgn(drawing, region, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)), 2, 1);
    EXPECT_EQ(drawing.GetText(), "#######.....\n"
                                 "##...##.....\n"
                                 "##...##.....\n"
                                 "##...######.\n"
                                 "##.......##.\n"
                                 "##.......##.\n"
                                 "###########.\n"
                                 "............\n");
    InvertRgn(drawing, region);
    EXPECT_EQ(GetPixel(drawing, 3, 3), 0u);
}

TEST(Regions, ClipInDeviceCoordinatesAndPaintInLogicalOnes) {
    Drawing drawing(8, 3);
    SetViewportOrgEx(drawing, 4, 0, nullptr);
    const Area region = CreateRectRgn(1, 1, 6, 2);
    SelectClipRgn(drawing, region);
    RECT box;
    EXPECT_EQ(GetClipBox(drawing, &box), SIMPLEREGION);
    EXPECT_EQ(box.left, -3);
    EXPECT_EQ(box.right, 2);
    SelectObject(drawing, GetStockObject(BLACK_BRUSH));
    PaintRgn(drawing, region);
    EXPECT_EQ(drawing.GetText(), "........\n.....#..\n........\n");
}

}  // namespace
