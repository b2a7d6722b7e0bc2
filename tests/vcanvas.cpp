#include "vcanvas.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

#include "pictures.h"
#include "varray.h"
#include "vbitmap.h"
#include "vbrush.h"
#include "vcolor.h"
#include "vpalette.h"
#include "vregion.h"

namespace {

// A canvas on a white bitmap, whose pixels can be looked at.
class VCanvasTest : public testing::Test {
protected:
    Drawing drawing{40, 20};
    VCanvas canvas{drawing, false};
};

TEST_F(VCanvasTest, KeepsWhatIsSelectedAlive) {
    const HGDIOBJ first = GetCurrentObject(drawing, OBJ_BRUSH);
    HBRUSH handle;
    {
        VBrush red(VColor(255, 0, 0));
        handle = red.GetHandle();
        ASSERT_TRUE(canvas.SetBrush(VBrush(VColor(1, 2, 3))));
        ASSERT_TRUE(canvas.SetBrush(red));
    }
    canvas.FillRectangle(VRect(0, 0, 1, 1));
    EXPECT_EQ(canvas.GetPixel({0, 0}), VColor(255, 0, 0));

    // A null brush brings back the first one, not the one in between.
    EXPECT_TRUE(canvas.SetBrush(VBrush::GetNullBrush()));
    EXPECT_EQ(GetCurrentObject(drawing, OBJ_BRUSH), first);
    EXPECT_EQ(canvas.GetBrush().GetHandle(), first);
    EXPECT_FALSE(VBrush::IsValidHandle(handle, true));
}

TEST_F(VCanvasTest, RestoresStatesByLevel) {
    const VPen pens[] = {VPen(VColorValue::Red), VPen(VColorValue::Green), VPen(VColorValue::Blue)};
    auto saveAll = [&] {
        for (int i = 0; i < 3; i++) {
            canvas.SetPen(pens[i]);
            canvas.SetPolygonFillMode(i % 2 ? WINDING : ALTERNATE);
            EXPECT_EQ(canvas.Save(), i + 1);
        }
        canvas.SetPen(VPen::GetNullPen());
    };
    auto isCurrent = [&](const VPen& pen) {
        return canvas.GetPen() == pen && GetCurrentObject(drawing, OBJ_PEN) == pen.GetHandle();
    };
    saveAll();
    EXPECT_FALSE(canvas.Restore(4));
    EXPECT_FALSE(canvas.Restore(0));
    EXPECT_TRUE(canvas.Restore(-1));
    EXPECT_TRUE(isCurrent(pens[2]));
    EXPECT_TRUE(canvas.Restore(1));
    EXPECT_TRUE(isCurrent(pens[0]));
    EXPECT_EQ(canvas.GetPolygonFillMode(), ALTERNATE);
    EXPECT_FALSE(canvas.Restore(1));

    saveAll();
    EXPECT_TRUE(canvas.Restore(-2));
    EXPECT_TRUE(isCurrent(pens[1]));
    EXPECT_EQ(canvas.GetPolygonFillMode(), WINDING);
    EXPECT_TRUE(canvas.Reset(true));
    EXPECT_EQ(canvas.GetPolygonFillMode(), ALTERNATE);
    EXPECT_EQ(SaveDC(drawing), 1);
}

TEST_F(VCanvasTest, LeavesAContextAsItWas) {
    const HGDIOBJ before = GetCurrentObject(drawing, OBJ_PEN);
    {
        canvas.SetPen(VPen(VColorValue::Blue));
        VCanvas copy;
        copy.Create(static_cast<const VInfoCanvas&>(canvas));
        canvas.Clear();
        copy.Save();
        copy.SetPen(VPen(VColorValue::Red));
    }
    EXPECT_EQ(GetCurrentObject(drawing, OBJ_PEN), before);
    EXPECT_EQ(SaveDC(drawing), 1);
}

TEST_F(VCanvasTest, DrawsShapesWithAndWithoutABrush) {
    canvas.SetBrush(VBrush(VColor(255, 0, 0)));
    canvas.DrawRectangle(VRect(0, 0, 6, 4), true);
    canvas.DrawRectangle(VRect(7, 0, 6, 4), false);
    canvas.SetClippingRectangle(VRect(0, 0, 40, 6));
    canvas.DrawLine({14, 0}, {14, 20});
    EXPECT_EQ(canvas.GetClippingRectangle(), VRect(0, 0, 40, 6));
    const std::string text = drawing.GetText();
    const char* const rows[] = {"######.######.#.", "#++++#.#....#.#.", "#++++#.#....#.#.",
                                "######.######.#.", "..............#.", "..............#.",
                                "................"};
    for (int y = 0; y < 7; y++)
        EXPECT_EQ(text.substr(y * 41, 16), rows[y]) << y;
}

TEST(VCanvas, DrawsEveryShape) {
    Drawing shapes(150, 70);
    VCanvas canvas(shapes, false);
    canvas.SetBrush(VBrush(VColor(255, 220, 0)));
    const VBrush blue(VColor(0, 0, 255));

    // Each in a place of its own, 30 pixels wide and 22 high, from left to right.
    int place = 0;
    auto next = [&] {
        const int index = place++;
        return VRect(2 + index % 5 * 30, 2 + index / 5 * 23, 26, 18);
    };
    auto at = [](const VRect& rect, int x, int y) { return VPoint(rect.x + x, rect.y + y); };

    canvas.DrawEllipse(next(), true);
    canvas.DrawRoundRectangle(next(), 12, 6, false);
    VRect r = next();
    canvas.DrawPie(r, at(r, 26, 9), at(r, 13, 0));
    r = next();
    canvas.DrawChord(r, at(r, 26, 9), at(r, 13, 0));
    r = next();
    const VPoint curve[] = {at(r, 0, 17), at(r, 0, -20), at(r, 25, 37), at(r, 25, 0)};
    canvas.DrawBezierCurves(curve, 4, false);

    r = next();
    const VPoint corners[] = {at(r, 0, 0),   at(r, 25, 0),  at(r, 12, 8),
                              at(r, 12, 10), at(r, 25, 17), at(r, 0, 17)};
    const int counts[] = {3, 3};
    canvas.DrawPolygons(corners, counts, 2);
    r = next();
    canvas.FrameRectangle(r, &blue);
    canvas.DrawFocusRectangle(VRect(r.x + 2, r.y + 2, 22, 14));
    canvas.InvertRectangle(VRect(r.x + 5, r.y + 5, 16, 8));
    canvas.PaintRegion(VRegion(next(), true));
    canvas.FrameRegion(VRegion(next(), true), &blue, 4, 1);
    canvas.InvertRegion(VRegion(next(), true));

    r = next();
    canvas.SetDrawPosition(at(r, 0, 17));
    canvas.DrawArc(r, at(r, 26, 9), at(r, 13, 0), true);
    canvas.DrawBezierCurves(std::data({at(r, 6, 9), at(r, 6, 9), at(r, 0, 0)}), 3, true);
    r = next();
    canvas.DrawPolygon(std::data({at(r, 0, 0), at(r, 25, 9), at(r, 0, 17), at(r, 8, 9)}), 4);
    r = next();
    canvas.FillRectangle(r, &blue);
    canvas.SetForeMixMode(R2_NOT);
    canvas.DrawEllipse(r, false);
    EXPECT_TRUE(shapes.IsStoredAs("canvas"));
}

TEST_F(VCanvasTest, DrawsBitmapsWholeOrStretched) {
    VBitmap bitmap(canvas.GetHandle(), 2, 1);
    {
        VCanvas memory(canvas, true);
        memory.SetBitmap(bitmap);
        VColor red(255, 0, 0);
        memory.SetPixel({1, 0}, red);
    }
    EXPECT_TRUE(canvas.DrawBitmap(bitmap, VRect(1, 0, 0, 0), false, SRCCOPY));
    EXPECT_TRUE(canvas.DrawBitmap(bitmap, VRect(4, 0, 4, 2), true, SRCCOPY));
    EXPECT_EQ(drawing.GetText().substr(0, 9), ".#+.##++.");
    EXPECT_EQ(drawing.GetText().substr(41, 9), "....##++.");
}

TEST_F(VCanvasTest, DrawsPhotographsSmallerInTheirOwnColours) {
    Drawing photograph(8, 1), lines(8, 1, true);
    for (int x = 0; x < 8; ++x)
        SetPixelV(photograph, x, 0, RGB(127 + x % 2, 127 + x % 2, 127 + x % 2));
    SetPixelV(lines, 2, 0, 0);
    const VBitmap gray(photograph.GetBitmap(), false), drawn(lines.GetBitmap(), false);
    EXPECT_TRUE(canvas.DrawBitmap(gray, VRect(0, 0, 4, 1), true, SRCCOPY));
    EXPECT_TRUE(canvas.DrawBitmap(drawn, VRect(0, 1, 4, 1), true, SRCCOPY));
    EXPECT_EQ(GetPixel(drawing, 1, 0), RGB(128, 128, 128));
    EXPECT_EQ(GetPixel(drawing, 1, 1), 0u) << "thin lines stay";
    EXPECT_EQ(GetStretchBltMode(drawing), BLACKONWHITE);
}

TEST_F(VCanvasTest, MeasuresTextWhereItWouldBe) {
    VRect plain, spaced;
    EXPECT_TRUE(canvas.DrawText(VPoint(3, 4), "abc", -1, &plain));
    EXPECT_TRUE(canvas.DrawText(VPoint(3, 4), "abc", -1, &spaced, 5));
    EXPECT_EQ(plain.x, 3);
    EXPECT_EQ(plain.height, canvas.GetTextMetrics().height);
    EXPECT_EQ(spaced.width, plain.width + 3 * 5);
    EXPECT_EQ(drawing.GetText().find('#'), std::string::npos);

    // The array gets one element for each character, and one that is too short is completed.
    VArray<int> ends;
    EXPECT_TRUE(canvas.DrawText({0, 0}, "abc", 3, 0u, VRect(), &ends, &plain));
    ASSERT_EQ(ends.GetCount(), 3);
    EXPECT_EQ(ends[2], plain.width);
    EXPECT_EQ(canvas.CalculateWrapLength(ends[1], "abc", 3, nullptr), 2);
    Drawing other(40, 20);
    ends.SetCount(1);
    EXPECT_TRUE(canvas.DrawText({0, 0}, "abc", 3, 0u, VRect(), &ends));
    EXPECT_TRUE(VCanvas(other, false).DrawText({0, 0}, "abc"));
    EXPECT_EQ(drawing.GetPixels(), other.GetPixels());
}

TEST(VCanvas, DoesNothingWithoutAContext) {
    VCanvas canvas;
    VColor color;
    EXPECT_FALSE(canvas.SetBrush(VBrush::GetBlackBrush()));
    EXPECT_FALSE(canvas.DrawRectangle(VRect(0, 0, 5, 5), false));
    EXPECT_FALSE(canvas.SetPixel({0, 0}, color));
    EXPECT_EQ(canvas.Save(), 0);
    EXPECT_EQ(canvas.RealizePalette(), -1);
    EXPECT_EQ(canvas.GetBackMode(), OPAQUE);
    EXPECT_EQ(canvas.GetBackColor().GetRGB(), CLR_INVALID);
    EXPECT_EQ(canvas.GetSize(), VRect());
    EXPECT_FALSE(canvas.GetBrush().GetHandle());
    EXPECT_TRUE(canvas.Create(VCanvas(), true)) << "a memory context like the screen";
}

TEST_F(VCanvasTest, OfAWindowRemembersIt) {
    int place;
    const auto* window = reinterpret_cast<const VWindow*>(&place);
    VDisplayCanvas display(drawing, false, window);
    VDisplayCanvas copy;
    copy = display;
    EXPECT_EQ(copy.GetWindow(), window);
    EXPECT_EQ(copy.GetHandle(), display.GetHandle());
    EXPECT_TRUE(copy.Create(drawing, false));
    EXPECT_EQ(copy.GetWindow(), nullptr) << "made anew";
    EXPECT_FALSE(display.Create(display));
    EXPECT_EQ(display.GetWindow(), window);
}

class VPrinterCanvasTest : public testing::Test {
protected:
    ~VPrinterCanvasTest() override { std::filesystem::remove(kFile); }

    static bool IsComplete() {
        std::ifstream file(kFile);
        const std::string text{std::istreambuf_iterator<char>(file), {}};
        return text.find("%%EOF") != std::string::npos;
    }

    static constexpr const char* kFile = "canvas.pdf";
    VPrinterCanvas canvas{"WINSPOOL", "PDF", nullptr};
};

TEST_F(VPrinterCanvasTest, EndsItsDocumentWithTheLastCopy) {
    ASSERT_TRUE(canvas.StartDocument(nullptr, kFile));
    ASSERT_TRUE(canvas.StartPage());
    {
        VPrinterCanvas copy = canvas;
        EXPECT_EQ(copy.GetJobID(), canvas.GetJobID());
        EXPECT_TRUE(copy.StartPage()) << "ends the first one";
    }
    EXPECT_EQ(canvas.GetPageNumber(), 2);
    EXPECT_TRUE(canvas.DrawRectangle(VRect(0, 0, 100, 100), true));
    EXPECT_FALSE(IsComplete());
    canvas.Clear();
    EXPECT_TRUE(IsComplete());
    EXPECT_EQ(canvas.GetJobID(), 0);
}

TEST_F(VPrinterCanvasTest, KeepsItsStateOnANewPageWhenAsked) {
    const VPen red(VColorValue::Red);
    EXPECT_FALSE(canvas.StartPage()) << "no document";
    canvas.StartDocument("Invoice", kFile);
    for (bool keepState : {true, false}) {
        canvas.SetPen(red);
        ASSERT_TRUE(canvas.StartPage(keepState));
        EXPECT_EQ(GetCurrentObject(canvas.GetHandle(), OBJ_PEN) == red.GetHandle(), keepState);
    }
    EXPECT_TRUE(canvas.EndPage());
    EXPECT_FALSE(canvas.EndPage());
    EXPECT_TRUE(canvas.AbortDocument());
    EXPECT_EQ(canvas.GetPageNumber(), 0);
    EXPECT_FALSE(std::filesystem::exists(kFile));
    EXPECT_FALSE(VPrinterCanvas().AbortDocument());
}

TEST_F(VPrinterCanvasTest, TellsWhyADocumentCannotStart) {
    ::SetLastError(0);
    EXPECT_FALSE(canvas.StartDocument("Invoice", "missing/invoice.pdf"));
    EXPECT_EQ(::GetLastError(), ERROR_PATH_NOT_FOUND);
    EXPECT_FALSE(VPrinterCanvas().StartDocument("Invoice", kFile));
    EXPECT_EQ(::GetLastError(), ERROR_INVALID_HANDLE);
}

TEST(VInfoCanvas, TellsAboutTheScreen) {
    VInfoCanvas screen("DISPLAY", nullptr, nullptr);
    EXPECT_EQ(screen.QueryCapability(LOGPIXELSY), 96);
    EXPECT_GT(screen.GetSize().width, 0);
    const HDC dc = screen.GetHandle();
    EXPECT_TRUE(VInfoCanvas::IsValidHandle(dc, false));
    screen.Clear();
    EXPECT_FALSE(VInfoCanvas::IsValidHandle(dc, true));
}

}  // namespace
