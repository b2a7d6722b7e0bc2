// Trees of windows whose procedures do anything to any window in any message. Nothing breaks, each
// call has done what it says when it returns, and the windows look as after a full repaint.
#include <gtest/gtest.h>

#include <map>
#include <set>
#include <vector>

#include "testing.h"
#include "windows.h"

namespace {

class Windows {
public:
    explicit Windows(uint32_t seed) : fSeed(seed) {
        fCurrent = this;
        WNDCLASS type{};
        type.lpfnWndProc = Procedure;
        type.lpszClassName = "random";
        RegisterClass(&type);
    }
    ~Windows() {
        fActions = 0;
        for (HWND window : std::set(fAlive))
            DestroyWindow(window);
        fCurrent = nullptr;
    }

    // Does something, to which the windows answer by doing as much as this again.
    void Act(int actions) {
        fActions = actions;
        ActOnce();
        testing_platform::Settle();
        fActions = 0;
        testing_platform::Settle();
    }

    void Check() {
        for (HWND window : fAlive)
            ASSERT_TRUE(IsWindow(window));
        ASSERT_TRUE(fEnding.empty()) << "half destroyed";
        std::map<HWND, std::vector<uint32_t>> shown;
        for (HWND window : fAlive)
            if (!ParentOf(window) && IsWindowVisible(window))
                shown[window] = ReadPixels(window);
        for (auto& [window, pixels] : shown)
            RedrawWindow(window, nullptr, nullptr,
                         RDW_INVALIDATE | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
        testing_platform::Settle();
        for (auto& [window, pixels] : shown)
            ASSERT_EQ(pixels, ReadPixels(window));
    }

private:
    static constexpr size_t kMost = 14;

    int Random(int below) {
        fSeed = fSeed * 1664525 + 1013904223;
        return static_cast<int>((fSeed >> 8) % below);
    }

    // GetParent answers owners, too.
    HWND ParentOf(HWND window) const {
        for (HWND parent : fAlive)
            for (HWND each = GetWindow(parent, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
                if (each == window)
                    return parent;
        return nullptr;
    }

    HWND Choose() {
        if (fAlive.empty())
            return nullptr;
        return *std::next(fAlive.begin(), Random(static_cast<int>(fAlive.size())));
    }

    void ActOnce() {
        const HWND window = Choose(), other = Choose();
        // Whether a handler has had its way with the window meanwhile.
        const int turn = ++fTurns[window];
        auto isUntouched = [&] { return IsWindow(window) && fTurns[window] == turn; };
        const int x = Random(120) - 20, y = Random(90) - 20, width = Random(100),
                  height = Random(80);
        switch (Random(12)) {
        case 0:
        case 1: Create(window, {x, y, width, height}); break;
        case 2:
            if (Random(3))
                break;
            DestroyWindow(window);
            EXPECT_TRUE(!IsWindow(window) || fEnding.contains(window));
            break;
        case 3:
        case 4: {
            MoveWindow(window, x, y, width, height, true);
            RECT frame{}, around{};
            GetWindowRect(window, &frame);
            if (isUntouched() && GetWindowLong(window, GWL_STYLE) & WS_CHILD) {
                MapWindowPoints(nullptr, ParentOf(window), reinterpret_cast<POINT*>(&frame), 2);
                around = {x, y, x + width, y + height};
                EXPECT_TRUE(EqualRect(&frame, &around));
            }
            break;
        }
        case 5: {
            const HWND parent = Random(4) ? other : nullptr;
            if (SetParent(window, parent) && isUntouched() && IsWindow(parent)) {
                EXPECT_EQ(ParentOf(window), parent);
            }
            break;
        }
        case 6:
        case 7: {
            const bool isShown = Random(4);
            ShowWindow(window, isShown ? SW_SHOWNA : SW_HIDE);
            if (isUntouched()) {
                EXPECT_EQ(static_cast<bool>(GetWindowLong(window, GWL_STYLE) & WS_VISIBLE),
                          isShown);
            }
            break;
        }
        case 8: {
            const HWND places[] = {HWND_TOP, HWND_BOTTOM, other};
            SetWindowPos(window, places[Random(3)], 0, 0, 0, 0,
                         SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
            break;
        }
        case 9: InvalidateRect(window, nullptr, Random(2)); break;
        case 10: UpdateWindow(window); break;
        case 11: Random(2) ? (void)SetFocus(window) : (void)SetActiveWindow(window); break;
        }
    }

    void Create(HWND parent, RECT place) {
        if (fAlive.size() >= kMost)
            return;
        constexpr DWORD kExtras[] = {0, WS_CLIPCHILDREN, WS_CLIPSIBLINGS, WS_BORDER, WS_VSCROLL};
        const bool isChild = parent && Random(5);
        const DWORD style = (isChild     ? WS_CHILD
                             : Random(2) ? WS_POPUP
                                         : WS_OVERLAPPEDWINDOW) |
                            kExtras[Random(5)] | kExtras[Random(5)] | (Random(5) ? WS_VISIBLE : 0);
        CreateWindowEx(0, "random", "", style, place.left, place.top, place.right, place.bottom,
                       parent, nullptr, nullptr, nullptr);
    }

    void MayAct() {
        if (fActions <= 0 || Random(3))
            return;
        --fActions;
        ActOnce();
    }

    LRESULT Answer(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_NCCREATE)
            fAlive.insert(window);
        EXPECT_TRUE(fAlive.contains(window) || message == WM_GETMINMAXINFO)
            << "message " << message << " after the window's end";
        if (message == WM_DESTROY) {
            EXPECT_TRUE(fEnding.insert(window).second) << "destroyed twice";
        }
        MayAct();
        LRESULT result = 0;
        if (message == WM_PAINT)
            Paint(window);
        else
            result = DefWindowProc(window, message, wParam, lParam);
        MayAct();
        if (message == WM_NCDESTROY) {
            fAlive.erase(window);
            fEnding.erase(window);
        }
        return result;
    }

    void Paint(HWND window) {
        PAINTSTRUCT paint;
        const HDC dc = BeginPaint(window, &paint);
        MayAct();
        const HBRUSH brush = CreateSolidBrush(
            static_cast<COLORREF>(reinterpret_cast<uintptr_t>(window) * 2654435761 & 0xFFFFFF));
        RECT area;
        GetClientRect(window, &area);
        FillRect(dc, &area, brush);
        RECT mark{3, 3, 20, 5};  // moves with the contents
        FillRect(dc, &mark, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
        DeleteObject(brush);
        EndPaint(window, &paint);
    }

    static std::vector<uint32_t> ReadPixels(HWND window) {
        RECT frame;
        GetWindowRect(window, &frame);
        const int width = frame.right - frame.left, height = frame.bottom - frame.top;
        std::vector<uint32_t> pixels(size_t(width) * height);
        const HDC dc = GetDCEx(window, nullptr, DCX_WINDOW), memory = CreateCompatibleDC(dc);
        const HBITMAP copy = CreateCompatibleBitmap(dc, std::max(width, 1), std::max(height, 1));
        const HGDIOBJ before = SelectObject(memory, copy);
        BitBlt(memory, 0, 0, width, height, dc, 0, 0, SRCCOPY);
        SelectObject(memory, before);
        BITMAPINFO info{{sizeof(BITMAPINFOHEADER), width, -height, 1, 32}, {}};
        if (!pixels.empty())
            GetDIBits(memory, copy, 0, height, pixels.data(), &info, DIB_RGB_COLORS);
        DeleteObject(copy);
        DeleteDC(memory);
        ReleaseDC(window, dc);
        return pixels;
    }

    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        return fCurrent->Answer(window, message, wParam, lParam);
    }

    static inline Windows* fCurrent = nullptr;

    uint32_t fSeed;
    int fActions = 0;  // that handlers may still do
    std::set<HWND> fAlive;
    std::set<HWND> fEnding;  // those that have heard so
    std::map<HWND, int> fTurns;
};

TEST(RandomWindows, BearWhateverTheirProceduresDo) {
    for (uint32_t seed = 1; seed <= 150; seed++) {
        Windows windows(seed);
        for (int i = 0; i < 30; i++) {
            windows.Act(10);
            windows.Check();
            ASSERT_FALSE(testing::Test::HasFailure()) << "seed " << seed << ", after series " << i;
        }
    }
}

}  // namespace
