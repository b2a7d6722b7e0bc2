#include "vicon.h"

#include <fstream>

#include "on-system.h"
#include "pictures.h"
#include "varray.h"
#include "vbitmap.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vfilepath.h"

namespace {

using Pixels = std::vector<uint32_t>;

constexpr uint32_t kGround = 0x00FF00;
const std::string kFolder = PICTURES "/../../platform/res/";
const std::string kHand = kFolder + "hand.ico";

// What an icon looks like on a green ground, in its own size unless that is larger.
Pixels GetPixels(HICON icon, int width, int height) {
    Drawing drawing(width, height);
    VCanvas canvas(drawing, false);
    const VBrush green{VColor(0, 255, 0)};
    canvas.FillRectangle(VRect(0, 0, width, height), &green);
    EXPECT_TRUE(DrawIconEx(drawing, 0, 0, icon, 0, 0, 0, nullptr, DI_NORMAL));
    return drawing.GetPixels();
}

// White and blue above, black and gray below.
class Squares : public Drawing {
public:
    Squares() : Drawing(2, 2) {
        SetPixel(*this, 1, 0, RGB(0, 0, 255));
        SetPixel(*this, 0, 1, RGB(0, 0, 0));
        SetPixel(*this, 1, 1, RGB(128, 128, 128));
    }
    operator VBitmap() const { return VBitmap(GetBitmap(), false); }
};

struct Info : ICONINFO {
    explicit Info(HICON icon) { EXPECT_TRUE(GetIconInfo(icon, this)); }
    ~Info() {
        DeleteObject(hbmMask);
        DeleteObject(hbmColor);
    }
};

TEST(VIcon, DestroysOnlyWhatItOwns) {
    const struct {
        VIcon (*make)();
        bool survives;
    } cases[] = {
        {[] { return VIcon(VStockIcon::Hand); }, true},
        {[] { return VIcon(kHand.c_str(), 1); }, true},
        {[] { return VIcon(kHand.c_str(), false, VSize()); }, false},
        {[] { return VIcon(Squares(), VPoint(), false); }, false},
    };
    for (auto& c : cases) {
        VIcon icon = c.make(), copy = icon;
        const HICON handle = icon.GetHandle();
        icon.Clear();
        EXPECT_TRUE(VIcon::IsValidHandle(handle, false));
        EXPECT_TRUE(VIcon(handle, false).GetValid());
        EXPECT_TRUE(VIcon::IsValidHandle(handle, false));
        copy.Clear();
        EXPECT_EQ(VIcon::IsValidHandle(handle, true), c.survives);
    }
    EXPECT_TRUE(VIcon::IsValidHandle(nullptr, true));
    EXPECT_FALSE(VIcon::IsValidHandle(nullptr, false));
}

TEST(VIcon, ComesFromFilesAndResources) {
    EXPECT_EQ(VIcon::GetIconCount(kHand.c_str()), 2u);
    EXPECT_EQ(VIcon::GetIconCount(nullptr), 0u);
    EXPECT_FALSE(VIcon(kHand.c_str(), VResourceID(2)).GetValid());
    EXPECT_FALSE(VIcon(kHand.c_str(), VResourceID("1")).GetValid()) << "names are no numbers";
    EXPECT_FALSE(VIcon(VResourceID("MISSING")).GetValid());
    EXPECT_FALSE(VIcon("missing.ico", true, VSize()).GetValid());
}

TEST(VIcon, ShowsABitmap) {
    const struct {
        bool color;
        VPoint hotSpot, kept;
        Pixels corners;  // upper left, lower right
    } cases[] = {
        {true, {-5, 100}, {0, 0}, {0xFFFFFF, 0x808080}},
        {false, {32, 32}, {32, 32}, {kGround, 0x000000}},
        {false, {-1, 5}, {0, 5}, {kGround, 0x000000}},
    };
    for (auto& c : cases) {
        const VIcon icon(Squares(), c.hotSpot, c.color);
        const Info info(icon.GetHandle());
        EXPECT_TRUE(info.fIcon);
        EXPECT_EQ(VPoint(info.xHotspot, info.yHotspot), c.kept);
        EXPECT_EQ(info.hbmColor != nullptr, c.color);
        const Pixels pixels = GetPixels(icon.GetHandle(), 32, 32);
        EXPECT_EQ((Pixels{pixels.front(), pixels.back()}), c.corners);
    }
}

// An icon of so many colours, next to a transparent row.
VIcon MakeColorful(int colors) {
    Drawing mask(16, 17, true), picture(16, 17);
    PatBlt(mask, 0, 0, 16, 16, BLACKNESS);
    PatBlt(picture, 0, 0, 16, 17, BLACKNESS);
    for (int i = 0; i < 256; ++i)
        if (const int color = i % colors)
            SetPixel(picture, i % 16, i / 16,
                     RGB(255, 255 - 8 * (color / 8), 255 - 32 * (color % 8)));
    const ICONINFO info{TRUE, 0, 0, mask.GetBitmap(), picture.GetBitmap()};
    return VIcon(CreateIconIndirect(&info), true);
}

std::string Load(const char* path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(VIcon, SavesAndLoadsEveryDepth) {
    for (int bits : {1, 4, 8, 16, 24, 32}) {
        SCOPED_TRACE(bits);
        const VIcon icon = MakeColorful(std::min(1 << std::min(bits, 8), 256));
        ASSERT_TRUE(icon.Save("saved.ico", bits));
        const VIcon loaded("saved.ico", VResourceID(0));
        if (bits != 16) {  // the one depth that has no room for these colours
            EXPECT_EQ(GetPixels(loaded.GetHandle(), 16, 17), GetPixels(icon.GetHandle(), 16, 17));
        }
        const std::string file = Load("saved.ico");
        EXPECT_EQ(file[8], bits < 8 ? 1 << bits : 0);
        EXPECT_EQ(file[22 + 8], 34) << "the height of picture and mask";
        EXPECT_EQ(file[22 + 14], bits);
        if (bits == 1)
            continue;  // colours other than black and white count as 4 bits from now on
        EXPECT_TRUE(loaded.Save("again.ico", 0));
        EXPECT_EQ(Load("again.ico"), file);
    }
    std::remove("saved.ico");
    std::remove("again.ico");
}

TEST(VIcon, SavesSeveralImages) {
    VArray<VIcon> icons;
    EXPECT_FALSE(VIcon::Save(icons, "several.ico", 0));
    icons.SetCount(3);
    EXPECT_FALSE(VIcon::Save(icons, "several.ico", 0));
    EXPECT_TRUE(Load("several.ico").empty());
    icons[0] = VIcon(Squares(), VPoint(), false);
    icons[2] = MakeColorful(16);
    EXPECT_FALSE(VIcon::Save(icons, "missing/several.ico", 0));
    EXPECT_TRUE(VIcon::Save(icons, "several.ico", 4));
    const std::string file = Load("several.ico");
    EXPECT_EQ(file.substr(0, 6), std::string("\0\0\1\0\2\0", 6));
    EXPECT_EQ(file[6 + 12], 38);
    for (int i : {0, 1})
        EXPECT_EQ(GetPixels(VIcon("several.ico", VResourceID(i)).GetHandle(), 16, 17),
                  GetPixels(icons[2 * i].GetHandle(), 16, 17));

    const VCursor help(VStockCursor::Help);
    EXPECT_TRUE(VIcon(help.GetHandle(), false).Save("several.ico", 0));
    EXPECT_EQ(Load("several.ico")[2], 2);
    EXPECT_EQ(GetPixels(VCursor("several.ico", false).GetHandle(), 32, 32),
              GetPixels(help.GetHandle(), 32, 32));
    std::remove("several.ico");
}

TEST(VIcon, TakesTheMostOf16ColoursOnOldSystems) {
    ON_SYSTEM({.majorVersion = 3, .minorVersion = 51});
    const struct {
        std::vector<int> depths;
        int best;
    } cases[] = {{{8, 4, 24}, 4}, {{24, 8}, 8}, {{8}, 8}};
    for (auto& c : cases) {
        VArray<VIcon> icons;
        icons.SetCount(static_cast<int>(c.depths.size()));
        for (int i = 0; i < icons.GetCount(); ++i) {
            EXPECT_TRUE(MakeColorful(16).Save("old.ico", c.depths[i]));
            icons[i] = VIcon("old.ico", false, VSize());
        }
        EXPECT_TRUE(VIcon::Save(icons, "old.ico", 0));
        BITMAP colors{};
        const VIcon best("old.ico", false, VSize());
        GetObject(Info(best.GetHandle()).hbmColor, sizeof colors, &colors);
        EXPECT_EQ(colors.bmBitsPixel, c.best);
    }
    EXPECT_TRUE(VIcon::Save(VIcon(VStockIcon::Hand), "old.ico", 24));
    std::filesystem::resize_file("old.ico", 3000);
    EXPECT_FALSE(VIcon("old.ico", false, VSize()).GetValid());
    std::remove("old.ico");
}

TEST(VCursor, ShowsPartsOfABitmap) {
    const struct {
        VCursorColor color;
        Pixels corners;
    } cases[] = {
        {VCursorColor::White, {0xFFFFFF, kGround, kGround, kGround}},
        {VCursorColor::Black, {kGround, 0, 0, 0}},
        {VCursorColor::Full, {0xFFFFFF, 0x0000FF, 0, 0x808080}},
    };
    for (auto& c : cases) {
        const VCursor cursor(Squares(), VPoint(100, -1), c.color);
        const Info info(cursor.GetHandle());
        EXPECT_FALSE(info.fIcon);
        EXPECT_EQ(VPoint(info.xHotspot, info.yHotspot), VPoint());
        EXPECT_EQ(info.hbmColor != nullptr, c.color == VCursorColor::Full);
        const Pixels pixels = GetPixels(cursor.GetHandle(), 32, 32);
        EXPECT_EQ((Pixels{pixels[0], pixels[31], pixels[31 * 32], pixels[31 * 32 + 31]}),
                  c.corners);
    }
}

TEST(VCursor, MovesAndConfinesThePointer) {
    EXPECT_TRUE(VCursor::SetPosition({70, 80}));
    EXPECT_EQ(VCursor::GetPosition(), VPoint(70, 80));
    const VRect all = VCursor::GetClipArea(), area(10, 20, 30, 40);
    EXPECT_TRUE(VCursor::SetClipArea(area));
    EXPECT_EQ(VCursor::GetClipArea(), area);
    EXPECT_EQ(VCursor::GetPosition(), VPoint(39, 59));
    EXPECT_TRUE(VCursor::SetClipArea({5, 5, 0, 7}));
    EXPECT_EQ(VCursor::GetClipArea(), all);
    EXPECT_EQ(VCursor::Hide(), -1);
    EXPECT_EQ(VCursor::Hide(), -2);
    EXPECT_EQ(VCursor::Show(), -1);
    EXPECT_EQ(VCursor::Show(), 0);
}

TEST(VCanvas, DrawsIconsAndCursors) {
    Drawing drawing(100, 100);
    VCanvas canvas(drawing, false);
    EXPECT_TRUE(canvas.DrawIcon(MakeColorful(2), {0, 0}));
    EXPECT_TRUE(canvas.DrawIcon(VIcon(VStockIcon::Hand), {40, 0}, {16, 16}, DI_NORMAL));
    EXPECT_TRUE(canvas.DrawCursor(VCursor(VStockCursor::Arrow), {60, 0}));
    EXPECT_EQ(canvas.GetPixel({31, 29}).GetRGB(), RGB(255, 255, 255 - 32));
    EXPECT_EQ(canvas.GetPixel({60, 0}).GetRGB(), 0u);
    EXPECT_FALSE(canvas.DrawIcon(VIcon(), {0, 0}));
    EXPECT_FALSE(VCanvas().DrawIcon(VIcon(VStockIcon::Hand), {0, 0}));
}

}  // namespace
