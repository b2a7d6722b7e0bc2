/*
 * Checks how icons, cursors and the pointer behave, from making and drawing them to loading them
 * from the system, the program and files, whole or damaged. Icons of a few pixels are built in
 * memory or written to a file, drawn on a Drawing and compared as a string of letters; for larger
 * ones the size is checked, or a stored picture. Whoever gets an icon or a bitmap here releases
 * it, shared ones apart, and temporary files are removed in the function that wrote them. The
 * pointer tests change state that is shared by the whole process.
 */
#include <cstring>
#include <elf.h>
#include <fstream>
#include <map>
#include <random>

#include "pictures.h"

namespace {

// A COLORREF has red in its lowest byte, while the pixels of a Drawing have it above green and
// blue; kRed is 0x0000FF here and 0xFF0000 in the table below.
constexpr COLORREF kRed = RGB(255, 0, 0);
constexpr COLORREF kBlue = RGB(0, 0, 255);

BITMAP Describe(HBITMAP bitmap) {
    BITMAP description{};
    GetObject(bitmap, sizeof description, &description);
    return description;
}

// The pixels of the first row by letters: Yellow is inverted Blue, Cyan inverted Red,
// and Pink between Red and White.
std::string GetLetters(const Drawing& drawing, size_t count) {
    // A colour missing here gets a zero character through operator[], so the comparison fails
    // instead of the lookup.
    std::map<uint32_t, char> letters = {{0xFF0000, 'R'}, {0x0000FF, 'B'}, {0xFFFF00, 'Y'},
                                        {0xFFFFFF, 'W'}, {0x000000, '-'}, {0x00FFFF, 'C'},
                                        {0xFF8080, 'P'}};
    std::string text;
    for (uint32_t pixel : drawing.GetPixels())
        if (text.size() < count)
            text += letters[pixel];
    return text;
}

// Four pixels: red, or black when the icon has no colours; white; what is under it; and that
// inverted.
HICON MakeIcon(bool hasColors, bool isCursor = false) {
    // Without colours the mask has two halves: the upper says what is covered, the lower whether
    // to paint white. Upper 0011 and lower 0101 give black, white, the ground, and the ground
    // inverted. With colours there is one row, and the points at y = 1 fall outside.
    Drawing mask(4, hasColors ? 1 : 2, true), colors(4, 1);
    for (auto [x, y] : {POINT{0, 0}, {1, 0}, {0, 1}, {2, 1}})
        SetPixel(mask, x, y, 0);
    SetPixel(colors, 0, 0, kRed);
    SetPixel(colors, 2, 0, 0);
    // The icon gets copies of the bitmaps, which go with the drawings on return.
    const ICONINFO info{!isCursor, 3, 1, mask.GetBitmap(),
                        hasColors ? colors.GetBitmap() : nullptr};
    return CreateIconIndirect(&info);
}

TEST(Icons, ShowThemselvesOrWhatIsUnderThem) {
    const HICON icon = MakeIcon(true), plain = MakeIcon(false);
    const HBRUSH red = CreateSolidBrush(kRed), blue = CreateSolidBrush(kBlue);
    // The ground is blue, so B is untouched and Y inverted. A width of 0 means the icon's own four
    // pixels; 8 doubles them, and 2 mixes red and white into P. With a red brush the transparent
    // pixels show R and its inverse C. DI_DEFAULTSIZE without a width stretches to 32, so one
    // pixel covers 8 and the first fills the drawing.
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
        {icon, 2, nullptr, DI_NORMAL, "PBBBBBBB"},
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
            // Deleted before the copy is drawn, so it can't depend on them. The caller owns both.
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

// Draws an icon in its own size, or a bitmap, and releases it.
void DrawAndRelease(HDC dc, int x, int y, HICON icon) {
    EXPECT_TRUE(DrawIconEx(dc, x, y, icon, 0, 0, 0, nullptr, DI_NORMAL));
    EXPECT_TRUE(DestroyIcon(icon));
}

void DrawAndRelease(HDC dc, int x, int y, HBITMAP bitmap) {
    const HDC memory = CreateCompatibleDC(dc);
    const HGDIOBJ first = SelectObject(memory, bitmap);
    const BITMAP size = Describe(bitmap);
    EXPECT_TRUE(BitBlt(dc, x, y, size.bmWidth, size.bmHeight, memory, 0, 0, SRCCOPY));
    // A bitmap can't be deleted while a context holds it, so the first one goes back in before.
    SelectObject(memory, first);
    DeleteDC(memory);
    EXPECT_TRUE(DeleteObject(bitmap));
}

TEST(Icons, ComeWithTheSystem) {
    const char* const icons[] = {IDI_APPLICATION, IDI_HAND, IDI_QUESTION, IDI_EXCLAMATION,
                                 IDI_ASTERISK};
    const char* const cursors[] = {IDC_ARROW,    IDC_IBEAM,    IDC_WAIT,        IDC_CROSS,
                                   IDC_SIZENWSE, IDC_SIZENESW, IDC_SIZEWE,      IDC_SIZENS,
                                   IDC_SIZEALL,  IDC_NO,       IDC_APPSTARTING, IDC_HELP};
    const char* const bitmaps[] = {
        OBM_CLOSE,      OBM_REDUCE,    OBM_ZOOM,     OBM_RESTORE,  OBM_UPARROW,  OBM_DNARROW,
        OBM_LFARROW,    OBM_RGARROW,   OBM_COMBO,    OBM_MNARROW,  OBM_CHECK,    OBM_SIZE,
        OBM_BTSIZE,     OBM_REDUCED,   OBM_ZOOMD,    OBM_RESTORED, OBM_UPARROWD, OBM_DNARROWD,
        OBM_LFARROWD,   OBM_RGARROWD,  OBM_UPARROWI, OBM_DNARROWI, OBM_LFARROWI, OBM_RGARROWI,
        OBM_BTNCORNERS, OBM_CHECKBOXES};
    // Cells of 34 leave a pixel around pictures of 32. Setting place to a multiple of 13 starts a
    // new row, and place 14 lands at 35, 35; the 26 bitmaps fill the rows 2 and 3.
    constexpr int kCell = 34, kColumns = 13;
    Drawing drawing((kColumns + 1) * kCell, 4 * kCell + 6);
    const RECT upper{0, 0, (kColumns + 1) * kCell, 2 * kCell};
    FillRect(drawing, &upper, GetSysColorBrush(COLOR_BTNFACE));
    int place = 0;
    auto draw = [&](auto picture) {
        DrawAndRelease(drawing, 1 + place % kColumns * kCell, 1 + place / kColumns * kCell,
                       picture);
        ++place;
    };
    for (const char* name : icons) {
        // DrawAndRelease expects TRUE from destroying this shared icon, though IDI_HAND has to
        // stay loadable after the loops.
        draw(LoadIcon(nullptr, name));
        draw(static_cast<HICON>(LoadImage(nullptr, name, IMAGE_ICON, 16, 16, 0)));
    }
    place = kColumns;
    for (const char* name : cursors)
        draw(LoadCursor(nullptr, name));
    place = 2 * kColumns;
    for (const char* name : bitmaps)
        draw(LoadBitmap(nullptr, name));
    EXPECT_TRUE(drawing.IsStoredAs("system"));

    EXPECT_TRUE(LoadIcon(nullptr, IDI_HAND)) << "shared, and never destroyed";
    EXPECT_EQ(LoadIcon(nullptr, IDI_HAND), LoadIcon(nullptr, IDI_HAND));
    EXPECT_NE(LoadIcon(nullptr, IDI_APPLICATION), LoadCursor(nullptr, IDC_ARROW));
    EXPECT_FALSE(LoadIcon(nullptr, MAKEINTRESOURCE(1)));
    EXPECT_EQ(GetLastError(), DWORD{ERROR_RESOURCE_NAME_NOT_FOUND});
}

// Measures by the mask, since an icon may lack colours; the mask then holds two halves, and 64
// rows mean a height of 32. GetIconInfo hands out copies, which are deleted here.
SIZE GetSize(HANDLE icon) {
    ICONINFO info{};
    EXPECT_TRUE(GetIconInfo(static_cast<HICON>(icon), &info));
    const BITMAP mask = Describe(info.hbmMask);
    const SIZE size{mask.bmWidth, info.hbmColor ? mask.bmHeight : mask.bmHeight / 2};
    DeleteObject(info.hbmMask);
    DeleteObject(info.hbmColor);
    return size;
}

const std::string kFolder = PICTURES "/../../platform/res/";

TEST(LoadImage, FindsTheBestImageAndStretchesIt) {
    const HINSTANCE program = GetModuleHandle(nullptr);
    const std::string hand = kFolder + "hand.ico", help = kFolder + "help.cur";
    // A 0 takes the image's own size, or with LR_DEFAULTSIZE the system's, for that side alone: 20
    // and 0 give 20 x 32. Sizes such as 15 x 15 come from stretching.
    const struct {
        const char* name;
        UINT type;
        int width, height;
        UINT flags;
        SIZE size;
    } cases[] = {
        {"HAND", IMAGE_ICON, 0, 0, 0, {32, 32}},
        {"hand", IMAGE_ICON, 16, 16, 0, {16, 16}},
        {"HAND", IMAGE_ICON, 20, 0, LR_DEFAULTSIZE, {20, 32}},
        {"#2", IMAGE_ICON, 48, 40, LR_MONOCHROME, {48, 40}},
        {"HELP", IMAGE_CURSOR, 0, 0, 0, {32, 32}},
        {hand.c_str(), IMAGE_ICON, 0, 0, LR_LOADFROMFILE, {32, 32}},
        {hand.c_str(), IMAGE_ICON, 15, 15, LR_LOADFROMFILE, {15, 15}},
        {help.c_str(), IMAGE_CURSOR, 0, 0, LR_LOADFROMFILE | LR_DEFAULTSIZE, {32, 32}},
    };
    for (auto& c : cases) {
        const HANDLE icon = LoadImage(program, c.name, c.type, c.width, c.height, c.flags);
        ASSERT_TRUE(icon) << c.name;
        EXPECT_EQ(GetSize(icon).cx, c.size.cx);
        EXPECT_EQ(GetSize(icon).cy, c.size.cy);
        DestroyIcon(static_cast<HICON>(icon));
    }
    auto loadShared = [&](int size) {
        return LoadImage(program, "HAND", IMAGE_ICON, size, size, LR_SHARED);
    };
    // Shared images are kept by size as well as by name: the same size gives the same handle, and
    // 32 isn't answered with the one of 16.
    EXPECT_EQ(loadShared(16), loadShared(16));
    EXPECT_EQ(GetSize(loadShared(16)).cx, 16);
    EXPECT_EQ(GetSize(loadShared(32)).cx, 32);
    const HANDLE button = LoadImage(program, "BUTTON", IMAGE_BITMAP, 0, 28, 0);
    EXPECT_EQ(Describe(static_cast<HBITMAP>(button)).bmWidth, 16);
    EXPECT_EQ(Describe(static_cast<HBITMAP>(button)).bmHeight, 28);
    DeleteObject(button);
    EXPECT_FALSE(LoadImage(program, "HELP", IMAGE_ICON, 0, 0, 0));
    EXPECT_FALSE(LoadImage(program, "missing.ico", IMAGE_ICON, 0, 0, LR_LOADFROMFILE));
    EXPECT_FALSE(LoadImage(program, ".", IMAGE_ICON, 0, 0, LR_LOADFROMFILE)) << "a folder";
}

// The pixels that an ICO file with a single row shows on white.
std::string ShowRow(const BITMAPINFOHEADER& header, const std::string& colorsAndRows) {
    // The length is given because a string with zero bytes would end at the first. The stream is a
    // temporary and closes at the semicolon, so the file is complete when LoadImage reads it.
    std::ofstream("row.ico", std::ios::binary)
        << std::string("\0\0\1\0\1\0\2\1\1\0\0\0\0\0\x34\0\0\0\x16\0\0\0", 22)
        << std::string_view(reinterpret_cast<const char*>(&header), sizeof header) << colorsAndRows;
    const HANDLE icon = LoadImage(nullptr, "row.ico", IMAGE_ICON, 0, 0, LR_LOADFROMFILE);
    std::filesystem::remove("row.ico");
    Drawing drawing(header.biWidth, 1);
    DrawIconEx(drawing, 0, 0, static_cast<HICON>(icon), 0, 0, 0, nullptr, DI_NORMAL);
    DestroyIcon(static_cast<HICON>(icon));
    return GetLetters(drawing, header.biWidth);
}

TEST(LoadImage, KeepsTheMaskOfAPictureInOneColor) {
    // The second pixel is transparent, and has a number without a colour.
    EXPECT_EQ(ShowRow({40, 2, 2, 1, 4, BI_RGB, 8, 0, 0, 1},
                      std::string("\0\0\xFF\0\1\0\0\0\x40\0\0\0", 12)),
              "RW");
}

TEST(LoadImage, TakesTheOpacityOfPixelsThatHaveOne) {
    const BITMAPINFOHEADER header{40, 4, 2, 1, 32};
    // The fourth byte of a pixel is its opacity, and half decides: 0x7F shows the ground, 0x80 the
    // red. The mask's 0x90 has the bits of the first and fourth pixel set, yet both are drawn, so
    // it doesn't count here.
    EXPECT_EQ(ShowRow(header, std::string("\0\0\xFF\xFF"
                                          "\xFF\xFF\xFF\0"
                                          "\0\0\xFF\x7F"
                                          "\0\0\xFF\x80"
                                          "\x90\0\0\0",
                                          20)),
              "RWWR");
    // With no opacity in the picture the mask counts: 0x40 marks the second pixel, whose white
    // inverts the white ground to black.
    EXPECT_EQ(ShowRow(header, std::string("\0\0\xFF\0"
                                          "\xFF\xFF\xFF\0"
                                          "\0\0\xFF\0"
                                          "\0\0\xFF\0"
                                          "\x40\0\0\0",
                                          20)),
              "R-RR")
        << "the mask has white inverted";
}

TEST(LoadImage, ReadsDamagedFilesAsFarAsTheyAreSound) {
    std::ifstream file(kFolder + "hand.ico", std::ios::binary);
    const std::string whole(std::istreambuf_iterator<char>(file), {});
    auto load = [](const std::string& bytes, int size) {
        std::ofstream("damaged.ico", std::ios::binary) << bytes;
        const HANDLE icon =
            LoadImage(nullptr, "damaged.ico", IMAGE_ICON, size, size, LR_LOADFROMFILE);
        const int width = icon ? GetSize(icon).cx : 0;
        DestroyIcon(static_cast<HICON>(icon));
        return width;
    };
    EXPECT_EQ(load(whole, 0), 32);
    // The missing byte spoils the image of 16 at the end of the file, so the one of 32 is shrunk.
    EXPECT_EQ(load(whole.substr(0, whole.size() - 1), 16), 16) << "from the larger image";
    EXPECT_EQ(load(whole.substr(0, 200), 32), 0);
    std::string large = whole;
    // The directory takes 6 + 2 * 16 = 38 bytes, and 4 more skip the size field of the first
    // image's header. Width and height become 65535 and 131070, twice the width for picture and
    // mask, for which the data can't suffice.
    large.replace(38 + 4, 8, "\xFF\xFF\0\0\xFE\xFF\1\0", 8);
    EXPECT_EQ(load(large, 0), 16) << "the other image";

    // No result is checked from here on; reading must merely end without a crash.
    for (size_t size = 0; size < whole.size(); size += 199)
        load(whole.substr(0, size), 32);
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        std::string damaged = whole;
        // The first 80 bytes hold the directory of 38 and the first image's header of 40.
        for (int change = 0; change < 3; ++change)
            damaged[random() % 80] = static_cast<char>(random());
        load(damaged, random() % 2 * 16);
    }
    std::filesystem::remove("damaged.ico");
}

TEST(ExtractIcon, NumbersTheIconsOfAFile) {
    const HINSTANCE program = GetModuleHandle(nullptr);
    char path[MAX_PATH];
    GetModuleFileName(nullptr, path, sizeof path);
    const std::string icons = kFolder + "hand.ico", none = kFolder + "close.bmp";
    const struct {
        const char* file;
        std::vector<int> sizes;
    } cases[] = {{path, {32, 32}}, {icons.c_str(), {32, 16}}, {none.c_str(), {}}, {"missing", {}}};
    for (auto& c : cases) {
        // -1 asks for the number of icons, which comes back in place of a handle; a file without
        // icons and a missing one both give 0.
        EXPECT_EQ(reinterpret_cast<size_t>(ExtractIcon(program, c.file, -1)), c.sizes.size());
        for (size_t i = 0; i < c.sizes.size(); ++i) {
            const HICON icon = ExtractIcon(program, c.file, i);
            EXPECT_EQ(GetSize(icon).cx, c.sizes[i]);
            DestroyIcon(icon);
        }
        EXPECT_FALSE(ExtractIcon(program, c.file, c.sizes.size()));
    }
}

TEST(ExtractIcon, FindsNothingInADamagedProgram) {
    Elf64_Ehdr header{};
    std::memcpy(header.e_ident, ELFMAG, SELFMAG);
    header.e_shoff = sizeof header + 1;  // where no section can be described
    header.e_shnum = 1;
    std::ofstream("damaged.so", std::ios::binary)
        << std::string_view(reinterpret_cast<const char*>(&header), sizeof header)
        << std::string(sizeof(Elf64_Shdr) + 1, '\0');
    EXPECT_FALSE(ExtractIcon(nullptr, "damaged.so", -1));
    std::filesystem::remove("damaged.so");
}

TEST(Pointer, StaysWhereItMay) {
    EXPECT_TRUE(SetCursorPos(50, 60));
    POINT position;
    EXPECT_TRUE(GetCursorPos(&position));
    EXPECT_EQ(position.x, 50);
    EXPECT_EQ(position.y, 60);

    const RECT area{100, 100, 200, 150}, nothing{5, 5, 5, 9};
    EXPECT_TRUE(ClipCursor(&area));
    EXPECT_FALSE(ClipCursor(&nothing));
    RECT clip;
    EXPECT_TRUE(GetClipCursor(&clip));
    EXPECT_EQ(clip.right, 200);
    SetCursorPos(500, 0);
    GetCursorPos(&position);
    // The right edge is outside: 500 is held at 199, and 0 is raised to 100.
    EXPECT_EQ(position.x, 199);
    EXPECT_EQ(position.y, 100);
    EXPECT_TRUE(ClipCursor(nullptr));
    GetClipCursor(&clip);
    EXPECT_GT(clip.right, 200);
}

TEST(Pointer, HasTheShapeOfACursor) {
    const HCURSOR arrow = LoadCursor(nullptr, IDC_ARROW);
    EXPECT_EQ(SetCursor(LoadCursor(nullptr, IDC_WAIT)), arrow);
    EXPECT_NE(SetCursor(arrow), arrow);
    EXPECT_EQ(SetCursor(HCURSOR(GetDesktopWindow())), nullptr) << "no cursor";
    // The former shape is still the arrow, so the window handle above changed nothing.
    EXPECT_EQ(SetCursor(nullptr), arrow);
    // The calls count: the first takes the counter from 0 to -1, the second back, so the order
    // matters.
    EXPECT_EQ(ShowCursor(FALSE), -1);
    EXPECT_EQ(ShowCursor(TRUE), 0);
}

}  // namespace
