#include <cstdio>
#include <fstream>
#include <functional>
#include <iterator>
#include <string>

#include "pictures.h"

namespace {

constexpr RECT kAll = {0, 0, 120, 80};
constexpr RECT kFrame = {0, 0, 120 * 2540 / 96, 80 * 2540 / 96};  // the same, at 96 pixels an inch

// A bit of everything; the objects are gone before anybody can play it.
void DrawFigure(HDC dc) {
    auto with = [dc](HGDIOBJ object, auto draw) {
        HGDIOBJ before = SelectObject(dc, object);
        draw();
        SelectObject(dc, before);
        DeleteObject(object);
    };
    with(CreateHatchBrush(HS_DIAGCROSS, RGB(0, 128, 0)), [&] { Rectangle(dc, 2, 2, 50, 40); });
    with(CreatePen(PS_DOT, 0, RGB(255, 0, 0)), [&] { Ellipse(dc, 30, 20, 80, 70); });
    with(CreatePen(PS_SOLID, 5, RGB(0, 0, 255)), [&] {
        POINT points[] = {{60, 10}, {110, 30}, {70, 50}};
        Polyline(dc, points, 3);
    });
    int saved = SaveDC(dc);
    SetTextColor(dc, RGB(128, 0, 0));
    SetBkMode(dc, TRANSPARENT);
    HRGN clip = CreateRectRgn(0, 0, 50, 80);
    SelectClipRgn(dc, clip);
    DeleteObject(clip);
    with(CreateFont(-13, 0, 0, 0, FW_BOLD, 0, 0, 0, 0, 0, 0, 0, 0, "Arial"),
         [&] { TextOut(dc, 4, 52, "Invoices", 8); });
    RestoreDC(dc, saved);
    TextOut(dc, 58, 62, "Total", 5);

    Drawing picture(4, 4);
    SetPixelV(picture, 1, 2, RGB(1, 2, 3));
    StretchBlt(dc, 100, 60, 16, 16, picture, 0, 0, 4, 4, NOTSRCCOPY);
    PatBlt(dc, 90, 2, 20, 20, DSTINVERT);
}

HENHMETAFILE MakeMetafile(const char* file = nullptr) {
    HDC dc = CreateEnhMetaFile(nullptr, file, &kFrame, "Report\0Figure\0");
    DrawFigure(dc);
    return CloseEnhMetaFile(dc);
}

TEST(Metafiles, PlayWhatWasDrawn) {
    Drawing drawn(120, 80), played(120, 80);
    DrawFigure(drawn);
    HENHMETAFILE metafile = MakeMetafile();
    HPEN pen = CreatePen(PS_SOLID, 3, 0);
    HGDIOBJ before = SelectObject(played, pen);
    EXPECT_TRUE(PlayEnhMetaFile(played, metafile, &kAll));
    EXPECT_EQ(SelectObject(played, before), pen) << "the context's own state is as it was";
    EXPECT_EQ(played.GetPixels(), drawn.GetPixels());
    DeleteObject(pen);
    EXPECT_TRUE(DeleteEnhMetaFile(metafile));
    EXPECT_FALSE(PlayEnhMetaFile(played, metafile, &kAll));
}

TEST(Metafiles, GrowWithTheirRectangle) {
    Drawing played(250, 170);
    HENHMETAFILE metafile = MakeMetafile();
    constexpr RECT twice = {5, 5, 245, 165};
    PlayEnhMetaFile(played, metafile, &twice);
    EXPECT_TRUE(played.IsStoredAs("metafile-twice"));
    DeleteEnhMetaFile(metafile);
}

TEST(Metafiles, StayWithinTheClipRegionOfTheirPlayer) {
    Drawing drawn(120, 80), played(120, 80);
    HENHMETAFILE metafile = MakeMetafile();
    HRGN clip = CreateRectRgn(20, 10, 100, 70);
    SelectClipRgn(played, clip);
    PlayEnhMetaFile(played, metafile, &kAll);
    DrawFigure(drawn);
    SelectClipRgn(drawn, nullptr);
    for (RECT outside :
         {RECT{0, 0, 120, 10}, RECT{0, 70, 120, 80}, RECT{0, 0, 20, 80}, RECT{100, 0, 120, 80}})
        FillRect(drawn, &outside, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    EXPECT_EQ(played.GetPixels(), drawn.GetPixels());
    DeleteObject(clip);
    DeleteEnhMetaFile(metafile);
}

TEST(Metafiles, MayBePartsOfOthers) {
    constexpr RECT half = {10, 10, 70, 50};
    HENHMETAFILE part = MakeMetafile();
    Drawing drawn(120, 80), played(120, 80);
    PlayEnhMetaFile(drawn, part, &half);

    HDC dc = CreateEnhMetaFile(nullptr, nullptr, &kFrame, nullptr);
    PlayEnhMetaFile(dc, part, &half);
    DeleteEnhMetaFile(part);
    HENHMETAFILE whole = CloseEnhMetaFile(dc);
    PlayEnhMetaFile(played, whole, &kAll);
    EXPECT_EQ(played.GetPixels(), drawn.GetPixels());
    DeleteEnhMetaFile(whole);
}

TEST(Metafiles, WithoutAFrameAreAsLargeAsWhatWasDrawn) {
    HDC dc = CreateEnhMetaFile(nullptr, nullptr, nullptr, nullptr);
    PatBlt(dc, 5, 5, 20, 10, BLACKNESS);
    EXPECT_TRUE(SetPixelV(dc, 7, 7, 0));
    EXPECT_TRUE(ExtFloodFill(dc, 7, 7, 0, FLOODFILLBORDER));
    EXPECT_EQ(GetPixel(dc, 50, 50), CLR_INVALID);
    HENHMETAFILE metafile = CloseEnhMetaFile(dc);
    Drawing drawn(60, 40), played(60, 40);
    PatBlt(drawn, 10, 10, 40, 20, BLACKNESS);
    constexpr RECT twice = {10, 10, 50, 30};
    PlayEnhMetaFile(played, metafile, &twice);
    EXPECT_EQ(played.GetText(), drawn.GetText());
    DeleteEnhMetaFile(metafile);
}

TEST(Metafiles, OfTheOlderKindGoWhereTheViewportIs) {
    for (const int mode : {0, MM_ANISOTROPIC, MM_LOMETRIC}) {
        HDC dc = CreateMetaFile(nullptr);
        if (mode)
            SetMapMode(dc, mode);
        SetWindowOrgEx(dc, 0, 0, nullptr);
        SetWindowExtEx(dc, 100, 100, nullptr);
        HRGN left = CreateRectRgn(0, 0, 50, 100);
        SelectClipRgn(dc, left);
        DeleteObject(left);
        if (mode == MM_LOMETRIC)
            Rectangle(dc, 0, 0, 254, -254);  // an inch
        else
            Rectangle(dc, 0, 0, 100, 100);
        EXPECT_FALSE(CloseEnhMetaFile(dc));
        HMETAFILE metafile = CloseMetaFile(dc);
        ASSERT_TRUE(metafile);

        Drawing drawn(140, 130), played(140, 130);
        const RECT place = mode == MM_LOMETRIC ? RECT{5, 6, 101, 102} : RECT{5, 6, 35, 26};
        left = CreateRectRgn(5, 0, mode == MM_LOMETRIC ? 55 : 20, 130);
        SelectClipRgn(drawn, left);
        DeleteObject(left);
        Rectangle(drawn, place.left, place.top, place.right, place.bottom);
        SetMapMode(played, MM_ANISOTROPIC);
        SetViewportOrgEx(played, 5, 6, nullptr);
        SetViewportExtEx(played, 30, 20, nullptr);
        EXPECT_TRUE(PlayMetaFile(played, metafile));
        EXPECT_EQ(played.GetText(), drawn.GetText()) << mode;
        EXPECT_TRUE(DeleteMetaFile(metafile));
    }
}

std::string ReadFile(const char* name) {
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Whatever happened to a file, it is refused or played as far as it makes sense.
void PlayDamaged(const std::string& bytes) {
    constexpr const char* kFile = "damaged.emf";
    std::ofstream(kFile, std::ios::binary) << bytes;
    if (HENHMETAFILE metafile = GetEnhMetaFile(kFile)) {
        Drawing ignored(20, 20);
        constexpr RECT small = {0, 0, 20, 20};
        PlayEnhMetaFile(ignored, metafile, &small);
        DeleteEnhMetaFile(metafile);
    }
    std::remove(kFile);
}

// Each call for itself, with its numbers as large as they get.
TEST(Metafiles, AreBoundedWhateverTheirNumbers) {
    constexpr const char* kFile = "call.emf";
    HRGN region = CreateRectRgn(1, 1, 9, 9);
    const HBRUSH gray = static_cast<HBRUSH>(GetStockObject(GRAY_BRUSH));
    const std::function<void(HDC)> calls[] = {
        [&](HDC dc) { FillRgn(dc, region, gray); },
        [&](HDC dc) { FrameRgn(dc, region, gray, 2, 1); },
        [&](HDC dc) { SelectClipRgn(dc, region); },
        [](HDC dc) { Rectangle(dc, 2, 3, 12, 13); },
        [](HDC dc) { Ellipse(dc, 2, 3, 12, 13); },
        [](HDC dc) { RoundRect(dc, 2, 3, 12, 13, 4, 5); },
        [](HDC dc) { Pie(dc, 2, 3, 12, 13, 5, 5, 9, 1); },
        [](HDC dc) { MoveToEx(dc, 3, 4, nullptr), LineTo(dc, 15, 7); },
        [](HDC dc) {
            const POINT points[] = {{1, 1}, {9, 2}, {3, 9}, {12, 12}};
            PolyBezier(dc, points, 4), Polygon(dc, points, 4);
        },
        [](HDC dc) {
            const HPEN pen = CreatePen(PS_DASH, 3, 0);
            SelectObject(dc, pen), LineTo(dc, 12, 13), Ellipse(dc, 2, 3, 12, 13);
            DeleteObject(pen);
        },
        [](HDC dc) { TextOut(dc, 2, 3, "abc", 3); },
        [](HDC dc) { SetTextCharacterExtra(dc, 3), TextOut(dc, 2, 3, "abc", 3); },
        [](HDC dc) { PatBlt(dc, 2, 3, 5, 5, PATINVERT); },
        [](HDC dc) { StretchBlt(dc, 2, 3, 8, 8, Drawing(4, 4), 0, 0, 4, 4, SRCCOPY); },
        [](HDC dc) { SetMapMode(dc, MM_LOMETRIC), Rectangle(dc, 2, 3, 12, 13); },
    };
    for (auto& call : calls) {
        HDC dc = CreateEnhMetaFile(nullptr, kFile, &kFrame, nullptr);
        call(dc);
        DeleteEnhMetaFile(CloseEnhMetaFile(dc));
        const std::string bytes = ReadFile(kFile);
        for (size_t place = 0; place < bytes.size(); ++place)
            for (const char* value : {"\x7F", "\x80"}) {
                std::string damaged = bytes;
                damaged[place] = *value;
                PlayDamaged(damaged);
            }
    }
    std::remove(kFile);
    DeleteObject(region);
}

TEST(Metafiles, AreKeptInFiles) {
    constexpr const char *kFirst = "first.emf", *kCopy = "copy.emf";
    HENHMETAFILE made = MakeMetafile(kFirst);
    HENHMETAFILE copy = CopyEnhMetaFile(made, kCopy);
    EXPECT_TRUE(copy);
    DeleteEnhMetaFile(copy);
    DeleteEnhMetaFile(made);

    Drawing drawn(120, 80), played(120, 80);
    DrawFigure(drawn);
    HENHMETAFILE loaded = GetEnhMetaFile(kCopy);
    ASSERT_TRUE(loaded);
    PlayEnhMetaFile(played, loaded, &kAll);
    EXPECT_EQ(played.GetPixels(), drawn.GetPixels());
    DeleteEnhMetaFile(loaded);

    EXPECT_FALSE(GetEnhMetaFile("missing.emf"));
    EXPECT_FALSE(GetEnhMetaFile(".")) << "a folder";
    EXPECT_FALSE(CreateEnhMetaFile(nullptr, "missing/folder.emf", nullptr, nullptr));

    const std::string bytes = ReadFile(kFirst);
    for (size_t place = 0; place < bytes.size(); place += 11)
        for (bool cut : {false, true}) {
            std::string damaged = cut ? bytes.substr(0, place) : bytes;
            if (!cut)
                damaged[place] = static_cast<char>(~damaged[place]);
            PlayDamaged(damaged);
        }
    std::remove(kFirst);
    std::remove(kCopy);
}

}  // namespace
