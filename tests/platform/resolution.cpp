// Screens with small pixels: programs draw and measure as on all others, and people see finer
// letters and curves.
#include "commctrl.h"
#include "on-system.h"
#include "pictures.h"
#include "testing.h"

using namespace testing_platform;

namespace {

constexpr int kWidth = 90, kHeight = 60;

// A bitmap that has as many pixels as the screen.
class FineDrawing {
public:
    FineDrawing(int width, int height) : fWidth(width), fHeight(height) {
        const HDC screen = GetDC(nullptr);
        fBitmap = CreateCompatibleBitmap(screen, width, height);
        fContext = CreateCompatibleDC(screen);
        ReleaseDC(nullptr, screen);
        fFirst = SelectObject(fContext, fBitmap);
        PatBlt(fContext, 0, 0, width, height, WHITENESS);
    }
    FineDrawing(const FineDrawing&) = delete;
    FineDrawing& operator=(const FineDrawing&) = delete;
    ~FineDrawing() {
        SelectObject(fContext, fFirst);
        DeleteDC(fContext);
        DeleteObject(fBitmap);
    }
    operator HDC() const { return fContext; }

    // As programs see them.
    std::vector<uint32_t> GetPixels() const {
        std::vector<uint32_t> pixels(size_t(fWidth) * fHeight);
        BITMAPINFO info{{sizeof(BITMAPINFOHEADER), fWidth, -fHeight, 1, 32}, {}};
        GetDIBits(fContext, fBitmap, 0, fHeight, pixels.data(), &info, DIB_RGB_COLORS);
        return pixels;
    }

private:
    const int fWidth, fHeight;
    HBITMAP fBitmap;
    HDC fContext;
    HGDIOBJ fFirst;
};

// Draws something that has neither slants nor curves.
void DrawAnything(HDC dc, uint32_t seed) {
    auto random = [&](int below) {
        seed = seed * 1664525 + 1013904223;
        return static_cast<int>((seed >> 8) % below);
    };
    auto color = [&] { return RGB(random(256), random(256), random(256)); };
    const int x = random(kWidth) - 5, y = random(kHeight) - 5;
    const int right = x + random(40), bottom = y + random(30);
    const HGDIOBJ pen = SelectObject(dc, CreatePen(random(2) ? PS_SOLID : PS_DOT, 1, color()));
    const WORD rows[8] = {0x11, 0x22, 0x44, 0x88, 0xF0, 0x0F, 0x33, 0xCC};
    const HBITMAP pattern = CreateBitmap(8, 8, 1, 1, rows);
    const HGDIOBJ brush =
        SelectObject(dc, random(2) ? CreateSolidBrush(color()) : CreatePatternBrush(pattern));
    SetTextColor(dc, color());
    SetBkColor(dc, color());
    const RECT area{x, y, right, bottom};
    switch (random(11)) {
    case 0: Rectangle(dc, x, y, right, bottom); break;
    case 1: PatBlt(dc, x, y, right - x, bottom - y, random(2) ? PATCOPY : PATINVERT); break;
    case 2:
        MoveToEx(dc, x, y, nullptr);
        random(2) ? LineTo(dc, right, y) : LineTo(dc, x, bottom);
        break;
    case 3: SetPixel(dc, x, y, color()); break;
    case 4: BitBlt(dc, x, y, 30, 20, dc, random(kWidth), random(kHeight), SRCCOPY); break;
    case 5: BitBlt(dc, x, y, 30, 20, dc, random(kWidth), random(kHeight), SRCINVERT); break;
    case 6:
        StretchBlt(dc, x, y, 40, 24, dc, random(kWidth), random(kHeight), 20, 12, SRCCOPY);
        break;
    case 7: InvertRect(dc, &area); break;
    case 8: DrawFocusRect(dc, &area); break;
    case 9: ExtFloodFill(dc, x, y, GetPixel(dc, x, y), FLOODFILLSURFACE); break;
    case 10: {
        const HRGN region = random(2) ? CreateRectRgn(x, y, x + 60, y + 50) : nullptr;
        SelectClipRgn(dc, region);
        if (region)
            DeleteObject(region);
    }
    }
    DeleteObject(SelectObject(dc, pen));
    DeleteObject(SelectObject(dc, brush));
    DeleteObject(pattern);
}

TEST(Resolution, LeavesWhatIsDocumentedAsItIs) {
    ON_SYSTEM({.percent = 200});
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), 1024);
    for (uint32_t seed = 1; seed <= 20; seed++) {
        SCOPED_TRACE(seed);
        const Drawing plain(kWidth, kHeight);
        const FineDrawing fine(kWidth, kHeight);
        for (uint32_t i = 0; i < 100; i++) {
            for (HDC dc : {HDC(plain), HDC(fine)})
                DrawAnything(dc, seed * 1000 + i);
            ASSERT_EQ(plain.GetPixels(), fine.GetPixels()) << i;
        }
    }
    SIZE size{};
    GetTextExtentPoint32(FineDrawing(1, 1), "Customer", 8, &size);
    SIZE plainSize{};
    GetTextExtentPoint32(Drawing(1, 1), "Customer", 8, &plainSize);
    EXPECT_EQ(size.cx, plainSize.cx);
}

TEST(Resolution, ShowsFinerLettersCurvesAndMarks) {
    ON_SYSTEM({.percent = 200});
    WNDCLASS type{};
    type.lpszClassName = "fine";
    type.hbrBackground = GetSysColorBrush(COLOR_BTNFACE);
    type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message != WM_PAINT)
            return DefWindowProc(window, message, wParam, lParam);
        PAINTSTRUCT paint;
        const HDC dc = BeginPaint(window, &paint);
        MoveToEx(dc, 5, 5, nullptr);
        LineTo(dc, 45, 25);
        Ellipse(dc, 50, 5, 80, 25);
        RoundRect(dc, 85, 5, 115, 25, 8, 8);
        const HGDIOBJ pen = SelectObject(dc, CreatePen(PS_SOLID, 3, RGB(0, 0, 160)));
        Arc(dc, 120, 5, 150, 25, 150, 15, 120, 15);
        DeleteObject(SelectObject(dc, pen));
        const HIMAGELIST list = ImageList_Create(16, 16, ILC_MASK, 1, 1);
        ImageList_ReplaceIcon(list, -1, LoadIcon(nullptr, IDI_EXCLAMATION));
        ImageList_SetBkColor(list, RGB(255, 255, 255));
        ImageList_Draw(list, 0, dc, 155, 7, ILD_NORMAL);
        ImageList_Draw(list, 0, dc, 175, 7, ILD_TRANSPARENT);
        ImageList_Draw(list, 0, dc, 195, 7, ILD_SELECTED);
        ImageList_Destroy(list);
        EndPaint(window, &paint);
        return 0;
    };
    RegisterClass(&type);
    constexpr int kFormWidth = 220, kFormHeight = 90;
    const HWND form = CreateWindowEx(0, "fine", "", WS_POPUP | WS_VISIBLE, 10, 10, kFormWidth,
                                     kFormHeight, nullptr, nullptr, nullptr, nullptr);
    const auto add = [&](const char* kind, const char* text, DWORD style, int x, int y, int width) {
        return CreateWindowEx(0, kind, text, WS_CHILD | WS_VISIBLE | style, x, y, width, 23, form,
                              nullptr, nullptr, nullptr);
    };
    SendMessage(add("BUTTON", "Paid", BS_AUTOCHECKBOX, 5, 32, 60), BM_SETCHECK, 1, 0);
    SendMessage(add("BUTTON", "Sent", BS_AUTORADIOBUTTON, 70, 32, 60), BM_SETCHECK, 1, 0);
    add("BUTTON", "Close", BS_PUSHBUTTON, 140, 32, 75);
    add("EDIT", "Łukasz", WS_BORDER, 5, 60, 100);
    add("COMBOBOX", "", CBS_DROPDOWNLIST, 110, 60, 105);
    Settle();

    const std::filesystem::path seen = "fine.png", stored = PICTURES "/fine.png";
    EXPECT_TRUE(SaveWindow(form, seen));
    const auto load = [](const std::filesystem::path& path) {
        return Drawing::Load(path, 2 * kFormWidth, 2 * kFormHeight);
    };
    EXPECT_TRUE(load(seen) == load(stored))
        << std::filesystem::absolute(seen) << " differs from " << stored;
    DestroyWindow(form);
}

}  // namespace
