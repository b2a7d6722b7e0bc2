#include "vfont.h"

#include <gtest/gtest.h>

#include "on-system.h"
#include "vcanvas.h"
#include "vstring.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

LOGFONT DescriptionOf(const VFont& font) {
    LOGFONT description{};
    GetObject(font.GetHandle(), sizeof description, &description);
    return description;
}

TEST(VFont, IsMadeFromAText) {
    struct {
        const char* text;
        const char* face;
        int height, weight;
        bool italic, underline, strikeOut;
        int charSet;
    } cases[] = {
        {"10.Arial", "Arial", -13, 0, false, false, false, 0},
        {"10.Arial.Bold,Italic", "Arial", -13, 700, true, false, false, 0},
        {" 8..,Times New Roman.underline.STRIKEOUT", "Times New Roman", -11, 0, false, true, true,
         0},
        {"10.Arial.Weight=550.CharSet=128", "Arial", -13, 550, false, false, false, 128},
        {"10.Arial. Bold.Weight=.Weight.Height=5.Odd", "Arial", -13, 0, false, false, false, 0},
        {"Arial.Heavy", "Arial", 0, 900, false, false, false, 0},
        {"Arial.Height=-27.Bold", "Arial", -27, 700, false, false, false, 0},
        {"10.System", "System", -13, 0, false, false, false, 0},
        {"9.A face whose name is far longer than 31 bytes", "A face whose name is far longer", -12,
         0, false, false, false, 0},
    };
    for (auto& c : cases) {
        VFont font(c.text);
        const LOGFONT description = DescriptionOf(font);
        EXPECT_STREQ(description.lfFaceName, c.face);
        EXPECT_EQ(description.lfHeight, c.height) << c.text;
        EXPECT_EQ(description.lfWeight, c.weight) << c.text;
        EXPECT_EQ(description.lfItalic, c.italic) << c.text;
        EXPECT_EQ(description.lfUnderline, c.underline) << c.text;
        EXPECT_EQ(description.lfStrikeOut, c.strikeOut) << c.text;
        EXPECT_EQ(description.lfCharSet, c.charSet) << c.text;
        EXPECT_EQ(font.GetName(), c.text);
        EXPECT_FALSE(font.GetStock());
    }
    for (const char* text : {"System", "0.system"})
        EXPECT_EQ(VFont(text).GetHandle(), GetStockObject(SYSTEM_FONT)) << text;
    EXPECT_EQ(VFont("<inherited>"), VFont::GetInheritedFont());
    EXPECT_FALSE(VFont().Create(VString()));
}

TEST(VFont, DescribesItselfByAText) {
    VFont font("10.Arial,Bold");
    font.SetItalic(true);
    font.SetWeight(FW_NORMAL);
    EXPECT_EQ(font.GetName(), "10.Arial.Italic");
    font.SetWeight(550);
    font.SetCharacterSet(SHIFTJIS_CHARSET);
    EXPECT_EQ(font.GetName(), "10.Arial.Weight=550.Italic.CharSet=128");

    LOGFONT description{};
    description.lfHeight = -13;
    strcpy(description.lfFaceName, "Arial");
    EXPECT_EQ(VFont(&description, 0, nullptr).GetName(), "Arial.Height=-13.Weight=0");
    EXPECT_EQ(VFont(VFStockFont::System).GetName(), "System");
    EXPECT_EQ(VFont(VFStockFont::Inherited).GetName(), "<Inherited>");
    EXPECT_TRUE(VFont().GetName().GetNull());
}

TEST(VFont, ChangesWithoutItsCopies) {
    VFont font("10.Arial");
    VFont copy = font;
    EXPECT_EQ(copy, font);
    EXPECT_TRUE(copy.SetBold(true));
    EXPECT_FALSE(font.GetBold());
    EXPECT_NE(copy, font);
    EXPECT_EQ(DescriptionOf(copy).lfWeight, FW_BOLD);
    EXPECT_TRUE(copy.SetPointSize(20));
    EXPECT_EQ(DescriptionOf(copy).lfHeight, -27);
    EXPECT_EQ(copy.GetPointSize(), 20);

    VFont stock(VFStockFont::System);
    EXPECT_FALSE(stock.GetBold());
    EXPECT_TRUE(stock.GetStock()) << "reading changes nothing";
    EXPECT_TRUE(stock.SetItalic(true));
    EXPECT_FALSE(stock.GetStock());
    EXPECT_NE(stock.GetHandle(), GetStockObject(SYSTEM_FONT));
    EXPECT_EQ(VFont::GetSystemFont().GetHandle(), GetStockObject(SYSTEM_FONT));

    VFont none;
    EXPECT_FALSE(none.SetBold(true));
    EXPECT_EQ(none.GetPointSize(), -1);
    EXPECT_EQ(none.GetCharacterSet(), DEFAULT_CHARSET);
    EXPECT_FALSE(none.GetHandle());
    EXPECT_EQ(none.GetHandle(true), GetStockObject(SYSTEM_FONT));
}

TEST(VFont, MeasuresDialogs) {
    const VFont& font = VFont::GetStandardGUIFont();
    EXPECT_EQ(font.GetWidth(), 6);
    EXPECT_EQ(font.GetHeight(), 13);
    struct {
        long units, pixels;
    } across[] = {{4, 6}, {1, 2}, {-1, -1}, {50, 75}};
    for (auto& c : across)
        EXPECT_EQ(font.HorizDUToPixel(c.units), c.pixels);
    EXPECT_EQ(font.VertDUToPixel(8), 13);
    EXPECT_EQ(font.PixelToHorizDU(75), 50);
    EXPECT_EQ(font.PixelToVertDU(13), 8);
    EXPECT_EQ(VFont::GetNullFont().PixelToVertDU(13), 0);
}

TEST(VFont, HasTheSizeOfItsDevice) {
    VCanvas printer("WINSPOOL", "PDF", nullptr);
    VFont font("10.Arial", &printer);
    EXPECT_EQ(DescriptionOf(font).lfHeight, -MulDiv(10, 600, 72));
    EXPECT_EQ(font.GetPointSize(), 10);
    EXPECT_GT(font.GetHeight(), 80);
    // The canvas ends, although each holds what the other is for.
    const HDC dc = printer.GetHandle();
    printer.SetFont(font);
    printer.Clear();
    EXPECT_FALSE(GetCurrentObject(dc, OBJ_FONT));
}

TEST(VFont, OwnsTheHandleThatItWasGiven) {
    const HFONT handle = CreateFont(-20, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Courier New");
    {
        VFont guest(handle, false);
        VFont owner(handle, true);
        EXPECT_EQ(guest, owner);
        EXPECT_EQ(owner.GetFaceName(), "Courier New");
        VFont copy = owner;
        owner.Clear();
        EXPECT_TRUE(VFont::IsValidHandle(handle, false));
    }
    EXPECT_FALSE(VFont::IsValidHandle(handle, false));
    EXPECT_TRUE(VFont::IsValidHandle(nullptr, true));
}

TEST(VFont, IsJapaneseOnJapaneseSystems) {
    ON_SYSTEM({.codePage = 932});
    EXPECT_EQ(VFont::GetStandardGUIFont().GetCharacterSet(), SHIFTJIS_CHARSET);
    // A character is not cut in two: 30 bytes and a space for half of one.
    VFont font(VString("9.\x82\x6C\x82\x6C\x82\x6C\x82\x6C\x82\x6C\x82\x6C\x82\x6C\x82\x6C\x82\x6C"
                       "\x82\x6C\x82\x6C\x82\x6C\x82\x6C\x82\x6C\x82\x6C\x82\x6C"));
    EXPECT_EQ(strlen(DescriptionOf(font).lfFaceName), 30u);
}

TEST(VFont, StaysUsableWhileACanvasHasIt) {
    VCanvas canvas(CreateCompatibleDC(nullptr), true);
    const HFONT first = static_cast<HFONT>(GetCurrentObject(canvas.GetHandle(), OBJ_FONT));
    EXPECT_EQ(canvas.GetFont().GetHandle(), first);
    HFONT arial;
    {
        VFont font("10.Arial");
        arial = font.GetHandle();
        EXPECT_TRUE(canvas.SetFont(font));
    }
    EXPECT_EQ(canvas.GetFont().GetHandle(), arial);
    canvas.Save();
    canvas.SetFont("12.Times New Roman");
    EXPECT_TRUE(canvas.Restore(-1));
    EXPECT_EQ(GetCurrentObject(canvas.GetHandle(), OBJ_FONT), arial);
    EXPECT_EQ(canvas.GetFont().GetHandle(), arial);
    EXPECT_TRUE(canvas.SetFont(VFont::GetInheritedFont()));
    EXPECT_EQ(GetCurrentObject(canvas.GetHandle(), OBJ_FONT), first);
    EXPECT_FALSE(VFont::IsValidHandle(arial, false));
    EXPECT_FALSE(VCanvas().SetFont("10.Arial"));
    EXPECT_FALSE(VCanvas().GetFont().GetHandle());
}

}  // namespace
