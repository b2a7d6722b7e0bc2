#include <string>
#include <vector>

#include "on-system.h"
#include "pictures.h"

namespace {

constexpr int kWidth = 160;
constexpr int kHeight = 60;
constexpr uint32_t kWhite = 0xFFFFFF;

LOGFONT Describe(const char* face, int height, int weight = FW_NORMAL, BYTE pitchAndFamily = 0) {
    LOGFONT font{};
    font.lfHeight = height;
    font.lfWeight = weight;
    font.lfPitchAndFamily = pitchAndFamily;
    strcpy(font.lfFaceName, face);
    return font;
}

// A drawing with text in the font of most dialogs.
class Page : public Drawing {
public:
    explicit Page(const LOGFONT& font = Describe("MS Sans Serif", -11), bool monochrome = false)
        : Drawing(kWidth, kHeight, monochrome), fFont(CreateFontIndirect(&font)) {
        SelectObject(*this, fFont);
        SetBkMode(*this, TRANSPARENT);
    }
    ~Page() { DeleteObject(fFont); }

    void Write(int x, int y, const std::string& text) const {
        EXPECT_TRUE(TextOut(*this, x, y, text.c_str(), static_cast<int>(text.size())));
    }
    SIZE Measure(const std::string& text) const {
        SIZE size{};
        EXPECT_TRUE(
            GetTextExtentPoint32(*this, text.c_str(), static_cast<int>(text.size()), &size));
        return size;
    }

    using Drawing::GetPixels;
    std::vector<uint32_t> GetPixels(const RECT& area) const {
        const std::vector<uint32_t> all = GetPixels();
        std::vector<uint32_t> pixels;
        for (int y = area.top; y < area.bottom; ++y)
            pixels.insert(pixels.end(), &all[y * kWidth + area.left],
                          &all[y * kWidth + area.right]);
        return pixels;
    }
    // The smallest rectangle around all that isn't white.
    RECT GetInk() const {
        const std::vector<uint32_t> pixels = GetPixels();
        RECT ink = {kWidth, kHeight, 0, 0};
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x)
                if (pixels[y * kWidth + x] != kWhite)
                    ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                           std::max(ink.bottom, y + 1)};
        return ink;
    }

private:
    const HFONT fFont;
};

TEST(Fonts, AreFoundByNameOrElseByPitchAndFamily) {
    struct {
        LOGFONT asked;
        const char* found;
    } cases[] = {
        {Describe("Arial", 0), "Liberation Sans"},
        {Describe("ms sans serif", 0), "Liberation Sans"},
        {Describe("Times New Roman", 0), "Liberation Serif"},
        {Describe("Courier New", 0), "Liberation Mono"},
        {Describe("Liberation Serif", 0), "Liberation Serif"},
        {Describe("Never Heard Of", 0), "Liberation Sans"},
        {Describe("Never Heard Of", 0, 0, FF_ROMAN | VARIABLE_PITCH), "Liberation Serif"},
        {Describe("", 0, 0, FIXED_PITCH), "Liberation Mono"},
    };
    for (auto& c : cases) {
        Page page(c.asked);
        char face[LF_FACESIZE];
        EXPECT_EQ(GetTextFace(page, sizeof face, face), int(strlen(c.found)) + 1);
        EXPECT_STREQ(face, c.found) << c.asked.lfFaceName;
        LOGFONT described;
        GetObject(GetCurrentObject(page, OBJ_FONT), sizeof described, &described);
        EXPECT_STREQ(described.lfFaceName, c.asked.lfFaceName);
    }
}

// Dialogs are laid out in quarters of the average width and eighths of the height.
TEST(Fonts, MeasureAsDialogsWereLaidOutFor) {
    struct {
        LOGFONT font;
        int height, width;
    } cases[] = {
        {Describe("MS Sans Serif", -11), 13, 6},
        {Describe("MS Sans Serif", -13), 15, 7},
        {Describe("Arial", 20), 20, 10},
    };
    for (auto& c : cases) {
        Page page(c.font);
        TEXTMETRIC metrics;
        EXPECT_TRUE(GetTextMetrics(page, &metrics));
        EXPECT_EQ(metrics.tmHeight, c.height) << c.font.lfHeight;
        EXPECT_EQ(metrics.tmAscent + metrics.tmDescent, c.height);
        EXPECT_TRUE(metrics.tmPitchAndFamily & TMPF_FIXED_PITCH) << "means variable";
        SIZE letters = page.Measure("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz");
        EXPECT_EQ((letters.cx / 26 + 1) / 2, c.width) << c.font.lfHeight;
        EXPECT_EQ(letters.cy, c.height);
    }
    LOGFONT narrow = Describe("Arial", -20);
    narrow.lfWidth = 5;
    TEXTMETRIC metrics;
    GetTextMetrics(Page(narrow), &metrics);
    EXPECT_EQ(metrics.tmAveCharWidth, 5);
}

TEST(Text, IsCrisp) {
    Drawing page(250, 150);
    int y = 2;
    auto write = [&](const LOGFONT& font, const std::string& text) {
        const HFONT made = CreateFontIndirect(&font);
        const HGDIOBJ before = SelectObject(page, made);
        TextOut(page, 3, y, text.c_str(), static_cast<int>(text.size()));
        TEXTMETRIC metrics;
        GetTextMetrics(page, &metrics);
        y += metrics.tmHeight + 1;
        SelectObject(page, before);
        DeleteObject(made);
    };
    write(Describe("MS Sans Serif", -11), "Customer 12345, Quantity & Price (8%)");
    write(Describe("MS Sans Serif", -11, FW_BOLD), "Customer 12345, Quantity & Price");
    SetTextColor(page, RGB(255, 255, 255));
    SetBkColor(page, RGB(0, 0, 128));
    write(Describe("MS Sans Serif", -11), "Selected: Wave, fjord, igloo");
    SetTextColor(page, RGB(0, 0, 0));
    SetBkMode(page, TRANSPARENT);
    LOGFONT marked = Describe("Times New Roman", -16);
    marked.lfItalic = marked.lfUnderline = true;
    write(marked, "Italic and underlined");
    marked = Describe("Courier New", -13);
    marked.lfStrikeOut = true;
    write(marked, "Struck out");
    write(Describe("Arial", -24), "Orders");
    LOGFONT turned = Describe("Arial", -13);
    turned.lfEscapement = 300;
    turned.lfUnderline = true;
    SetBkMode(page, OPAQUE);
    SetBkColor(page, RGB(255, 255, 160));
    SetTextAlign(page, TA_BASELINE);
    y = 145;
    SetViewportOrgEx(page, 130, 0, nullptr);
    write(turned, "Thirty degrees");
    EXPECT_TRUE(page.IsStoredAs("text"));
}

TEST(Text, LiesWhereItsAlignmentPutsIt) {
    constexpr int kX = 80, kY = 30;
    Page left;
    TEXTMETRIC metrics;
    GetTextMetrics(left, &metrics);
    const int width = left.Measure("Total").cx;
    struct {
        UINT align;
        int x, y;
    } cases[] = {
        {TA_RIGHT, kX - width, kY},
        {TA_CENTER, kX - width / 2, kY},
        {TA_BASELINE, kX, kY - metrics.tmAscent},
        {TA_RIGHT | TA_BOTTOM, kX - width, kY - metrics.tmHeight},
    };
    for (auto& c : cases) {
        Page expected, aligned;
        expected.Write(c.x, c.y, "Total");
        SetTextAlign(aligned, c.align);
        aligned.Write(kX, kY, "Total");
        EXPECT_EQ(aligned.GetPixels(), expected.GetPixels()) << c.align;
    }
}

TEST(Text, GoesOnFromTheCurrentPosition) {
    Page whole, parts;
    whole.Write(10, 5, "Customer 12345");
    SetTextAlign(parts, TA_UPDATECP);
    MoveToEx(parts, 10, 5, nullptr);
    for (const char* part : {"Cust", "omer ", "12345"})
        parts.Write(0, 0, part);
    EXPECT_EQ(parts.GetPixels(), whole.GetPixels());
}

TEST(Text, FillsItsLineWhenOpaque) {
    Page page;
    SetBkMode(page, OPAQUE);
    SetBkColor(page, RGB(0, 0, 128));
    SetTextColor(page, RGB(0, 0, 128));
    page.Write(20, 10, "Selected");
    SIZE size = page.Measure("Selected");
    RECT ink = page.GetInk();
    EXPECT_EQ(ink.left, 20);
    EXPECT_EQ(ink.top, 10);
    EXPECT_EQ(ink.right, 20 + size.cx);
    EXPECT_EQ(ink.bottom, 10 + size.cy);
    for (uint32_t pixel : page.GetPixels(ink))
        ASSERT_EQ(pixel, 0x000080u);
}

TEST(Text, StaysWithinItsClipRectangle) {
    Page whole, clipped;
    whole.Write(5, 5, "Quantity & Price");
    const RECT clip = {13, 7, 50, 12};
    EXPECT_TRUE(ExtTextOut(clipped, 5, 5, ETO_CLIPPED, &clip, "Quantity & Price", 16, nullptr));
    EXPECT_EQ(clipped.GetPixels(clip), whole.GetPixels(clip));
    RECT ink = clipped.GetInk();
    EXPECT_GE(ink.left, clip.left);
    EXPECT_GE(ink.top, clip.top);
    EXPECT_LE(ink.right, clip.right);
    EXPECT_LE(ink.bottom, clip.bottom);
}

TEST(Text, IsBlackAndWhiteOnMonochromeBitmaps) {
    Page page(Describe("Arial", -24), true);
    page.Write(5, 5, "Wéight");
    int black = 0;
    for (uint32_t pixel : page.GetPixels()) {
        ASSERT_TRUE(pixel == 0 || pixel == kWhite);
        black += !pixel;
    }
    EXPECT_GT(black, 100);
    EXPECT_EQ(page.Measure("Wéight").cx, Page(Describe("Arial", -24)).Measure("Wéight").cx);
}

TEST(Text, TellsWhereCharactersEnd) {
    Page page;
    const std::string text = "Customer";
    int ends[8], fit = 0;
    SIZE size;
    EXPECT_TRUE(GetTextExtentExPoint(page, text.c_str(), 8, 20, &fit, ends, &size));
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(ends[i], page.Measure(text.substr(0, i + 1)).cx);
    EXPECT_LE(ends[fit - 1], 20);
    EXPECT_GT(ends[fit], 20);
    EXPECT_EQ(size.cx, ends[7]);

    // Distances of one's own, and a little more between all characters.
    Page spaced, placed;
    SetTextCharacterExtra(spaced, 3);
    EXPECT_EQ(spaced.Measure(text).cx, size.cx + 8 * 3);
    spaced.Write(5, 5, text);
    int distances[8];
    for (int i = 0; i < 8; ++i)
        distances[i] = ends[i] - (i ? ends[i - 1] : 0) + 3;
    ExtTextOut(placed, 5, 5, 0, nullptr, text.c_str(), 8, distances);
    EXPECT_EQ(placed.GetPixels(), spaced.GetPixels());
}

TEST(Text, HasCharactersOfTwoBytes) {
    ON_SYSTEM({.codePage = 932});
    LOGFONT font = Describe("MS PGothic", -12);
    font.lfCharSet = SHIFTJIS_CHARSET;
    Page page(font);
    char face[LF_FACESIZE];
    GetTextFace(page, sizeof face, face);
    EXPECT_STREQ(face, "VL PGothic");
    int ends[5];
    SIZE size;
    GetTextExtentExPoint(page, "\x8C\xDA\x8B\x71!", 5, 0, nullptr, ends, &size);
    EXPECT_EQ(ends[0], ends[1]);
    EXPECT_EQ(ends[1], 12);
    EXPECT_EQ(ends[3], 24);
    EXPECT_EQ(ends[4], size.cx);
}

// The same shape is a letter of its own in each.
TEST(Text, HasAllLettersInFontsOfAnyCharacterSet) {
    LOGFONT font = Describe("Arial", -20);
    std::vector<std::vector<uint32_t>> letters;
    const struct {
        BYTE charSet;
        const char* text;
    } cases[] = {{GREEK_CHARSET, "Α"}, {RUSSIAN_CHARSET, "А"}, {ANSI_CHARSET, "A"}};
    for (auto& c : cases) {
        font.lfCharSet = c.charSet;
        Page page(font);
        page.Write(10, 10, c.text);
        letters.push_back(page.GetPixels());
        TEXTMETRIC metrics;
        GetTextMetrics(page, &metrics);
        EXPECT_EQ(metrics.tmCharSet, c.charSet);
    }
    EXPECT_EQ(letters[0], letters[2]);
    EXPECT_EQ(letters[1], letters[2]);
}

TEST(Text, FollowsTheMapping) {
    Page twice, page(Describe("Arial", -24));
    HFONT font = CreateFont(-12, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Arial");
    SelectObject(twice, font);
    SetMapMode(twice, MM_ANISOTROPIC);
    SetViewportExtEx(twice, 2, 2, nullptr);
    page.Write(10, 20, "Sum");
    twice.Write(5, 10, "Sum");
    EXPECT_EQ(twice.Measure("Sum").cy, page.Measure("Sum").cy / 2);
    SetMapMode(twice, MM_TEXT);
    EXPECT_EQ(twice.GetPixels(), page.GetPixels());
    DeleteObject(font);
}

TEST(DrawText, MeasuresLinesWordsAndTabs) {
    Page page;
    const int line = page.Measure("x").cy;
    struct {
        const char* text;
        UINT format;
        int width;
        const char* widest;
        int lines;
    } cases[] = {
        {"Name", DT_SINGLELINE, 10, "Name", 1},
        {"First\r\nSecond line\n", 0, 10, "Second line", 2},
        {"First\nSecond", DT_SINGLELINE | DT_NOPREFIX, 10, "First\nSecond", 1},
        {"one two three", DT_WORDBREAK, 45, "one two", 2},
        {"Unbreakable", DT_WORDBREAK, 5, "Unbreakable", 1},
        {"one        \ntwo", DT_WORDBREAK, 30, "two", 2},
        {"&Save && close", 0, 0, "Save & close", 1},
        {"&Save", DT_NOPREFIX, 0, "&Save", 1},
        {"", 0, 50, "", 1},
    };
    for (auto& c : cases) {
        RECT box = {10, 20, 10 + c.width, 21};
        EXPECT_EQ(DrawText(page, c.text, -1, &box, c.format | DT_CALCRECT), c.lines * line)
            << c.text;
        EXPECT_EQ(box.right - box.left, page.Measure(c.widest).cx) << c.text;
        EXPECT_EQ(box.bottom - box.top, c.lines * line) << c.text;
    }
    TEXTMETRIC metrics;
    GetTextMetrics(page, &metrics);
    RECT box{};
    DrawText(page, "a\tb", -1, &box, DT_EXPANDTABS | DT_CALCRECT);
    EXPECT_EQ(box.right, 8 * metrics.tmAveCharWidth + page.Measure("b").cx);
    EXPECT_EQ(page.GetInk().right, 0) << "nothing is drawn";

    // The distance of tabs has the bits of DT_CALCRECT, DT_NOPREFIX and others.
    for (UINT distance : {4, 8, 12}) {
        Page tabbed, expected;
        box = {10, 5, 150, 45};
        DrawText(tabbed, "&a\tb", -1, &box, DT_EXPANDTABS | DT_TABSTOP | distance << 8);
        DrawText(expected, "&a", -1, &box, 0);
        expected.Write(10 + static_cast<int>(distance) * metrics.tmAveCharWidth, 5, "b");
        EXPECT_EQ(tabbed.GetPixels(), expected.GetPixels()) << distance;

        DRAWTEXTPARAMS tabs{sizeof tabs, static_cast<int>(distance), 0, 0, 0};
        DrawTextEx(tabbed, "a\tb", -1, &box, DT_EXPANDTABS | DT_TABSTOP | DT_CALCRECT, &tabs);
        EXPECT_EQ(box.right,
                  10 + static_cast<int>(distance) * metrics.tmAveCharWidth + page.Measure("b").cx);
    }
}

TEST(DrawText, PlacesShortensAndUnderlines) {
    const RECT box = {10, 5, 110, 45};
    Page page, expected;
    const SIZE size = page.Measure("Total");
    RECT area = box;
    DrawText(page, "Total", 5, &area, DT_SINGLELINE | DT_RIGHT | DT_VCENTER);
    expected.Write(box.right - size.cx, (box.top + box.bottom - size.cy) / 2, "Total");
    EXPECT_EQ(page.GetPixels(), expected.GetPixels());

    struct {
        const char* text;
        UINT format;
        const char* shown;
    } cases[] = {
        {"A customer's name", DT_END_ELLIPSIS, "A customer..."},
        {"Total", DT_END_ELLIPSIS, "..."},
        {"C:\\Orders\\March\\list.txt", DT_PATH_ELLIPSIS, "C:\\Orde...\\list.txt"},
    };
    for (auto& c : cases) {
        Page shortened, whole;
        area = {10, 5, 10 + whole.Measure(c.shown).cx, 45};
        DrawText(shortened, c.text, -1, &area, c.format | DT_SINGLELINE);
        whole.Write(10, 5, c.shown);
        EXPECT_EQ(shortened.GetPixels(), whole.GetPixels()) << c.shown;
    }
    // However much room there is, no character is cut.
    Page faces;
    const int face = faces.Measure("🙂").cx, dots = faces.Measure("...").cx;
    for (int width = dots; width < 5 * face; ++width) {
        area = {0, 0, width, 50};
        DrawText(faces, "🙂🙂🙂🙂🙂", -1, &area,
                 DT_END_ELLIPSIS | DT_SINGLELINE | DT_CALCRECT);
        ASSERT_EQ((area.right - dots) % face, 0) << width;
    }

    Page marked, plain;
    area = box;
    DrawText(marked, "E&xit", -1, &area, 0);
    plain.Write(box.left, box.top, "Exit");
    RECT letters = plain.GetInk();
    EXPECT_EQ(marked.GetPixels(letters), plain.GetPixels(letters));
    const int x = box.left + plain.Measure("E").cx;
    EXPECT_EQ(GetPixel(marked, x, letters.bottom + 1), 0u);
    EXPECT_EQ(GetPixel(marked, x - 1, letters.bottom + 1), kWhite);
}

}  // namespace
