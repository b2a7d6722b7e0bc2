// Windows: their lives, places and order, and the messages that tell of them.
#include <gtest/gtest.h>

#include <future>
#include <map>
#include <string>
#include <thread>
#include <vector>

#include "testing.h"
#include "windows.h"

namespace {

// What the windows of a test have heard, as "name: message".
std::vector<std::string> heard;

const std::map<UINT, const char*> kNames = {
    {WM_GETMINMAXINFO, "limits"},
    {WM_NCCREATE, "nccreate"},
    {WM_NCCALCSIZE, "calcsize"},
    {WM_CREATE, "create"},
    {WM_SIZE, "size"},
    {WM_MOVE, "move"},
    {WM_SHOWWINDOW, "show"},
    {WM_WINDOWPOSCHANGING, "changing"},
    {WM_WINDOWPOSCHANGED, "changed"},
    {WM_NCACTIVATE, "ncactivate"},
    {WM_ACTIVATE, "activate"},
    {WM_SETFOCUS, "focus"},
    {WM_KILLFOCUS, "nofocus"},
    {WM_CLOSE, "close"},
    {WM_DESTROY, "destroy"},
    {WM_NCDESTROY, "ncdestroy"},
    {WM_PARENTNOTIFY, "notify"},
};

std::map<HWND, std::string> names;

LRESULT Listen(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_NCCREATE)
        names[window] = reinterpret_cast<const CREATESTRUCT*>(lParam)->lpszName;
    if (auto found = kNames.find(message); found != kNames.end())
        heard.push_back(names[window] + ":" + found->second);
    return DefWindowProc(window, message, wParam, lParam);
}

const char* Register(const char* name, WNDPROC procedure, HBRUSH background = nullptr) {
    WNDCLASS type{};
    type.lpfnWndProc = procedure;
    type.lpszClassName = name;
    type.hbrBackground = background;
    type.hCursor = LoadCursor(nullptr, IDC_ARROW);
    RegisterClass(&type);
    return name;
}

std::string Heard() {
    std::string all;
    for (const std::string& each : std::exchange(heard, {}))
        all += (all.empty() ? "" : " ") + each;
    return all;
}

void Settle() {
    MSG message;
    while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
        DispatchMessage(&message);
}

TEST(Windows, TellOfTheirLivesInOrder) {
    const char* type = Register("listener", Listen);
    HWND form = CreateWindowEx(0, type, "form", WS_OVERLAPPEDWINDOW, 10, 20, 300, 200, nullptr,
                               nullptr, nullptr, nullptr);
    ASSERT_TRUE(form);
    EXPECT_EQ(Heard(), ":limits form:nccreate form:calcsize form:create form:size form:move");
    HWND box = CreateWindowEx(0, type, "box", WS_CHILD | WS_VISIBLE, 5, 5, 50, 20, form,
                              reinterpret_cast<HMENU>(7), nullptr, nullptr);
    EXPECT_EQ(GetDlgItem(form, 7), box);
    EXPECT_EQ(Heard(),
              "box:nccreate box:calcsize box:create box:size box:move form:notify box:show "
              "box:changing box:changed");
    ShowWindow(form, SW_SHOW);
    EXPECT_EQ(Heard(),
              "form:show form:changing form:ncactivate form:activate form:focus form:changed");
    MoveWindow(form, 30, 40, 320, 200, true);
    EXPECT_EQ(Heard(), "form:changing form:limits form:calcsize form:changed form:move form:size");
    SendMessage(form, WM_CLOSE, 0, 0);
    EXPECT_EQ(Heard(),
              "form:close form:changing form:ncactivate form:activate form:nofocus form:changed "
              "form:destroy box:destroy box:ncdestroy form:ncdestroy");
    EXPECT_FALSE(IsWindow(form) || IsWindow(box));
}

// What a window is tied to may go while it is asked or told.
TEST(Windows, OutliveTheirNeighboursAndOwners) {
    static HWND neighbour, owned;
    const char* type = Register(
        "destroyer", [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
            if (message == WM_WINDOWPOSCHANGING)
                DestroyWindow(std::exchange(neighbour, nullptr));
            if (message == WM_DESTROY && !owned)
                owned = CreateWindowEx(0, "destroyer", "", WS_POPUP | WS_VISIBLE, 0, 0, 9, 9,
                                       window, nullptr, nullptr, nullptr);
            return DefWindowProc(window, message, wParam, lParam);
        });
    auto create = [&] {
        return CreateWindowEx(0, type, "", WS_POPUP | WS_VISIBLE, 0, 0, 9, 9, nullptr, nullptr,
                              nullptr, nullptr);
    };
    const HWND window = create(), other = create();
    neighbour = other;
    EXPECT_TRUE(SetWindowPos(window, other, 5, 6, 0, 0, SWP_NOSIZE));
    EXPECT_FALSE(IsWindow(other));
    DestroyWindow(window);
    ASSERT_TRUE(IsWindow(owned));
    EXPECT_EQ(GetWindow(owned, GW_OWNER), nullptr);
    EXPECT_TRUE(BringWindowToTop(owned));
    DestroyWindow(owned);
}

// Each window fills itself with its colour, so that a wrong pixel shows.
LRESULT Fill(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_PAINT)
        return DefWindowProc(window, message, wParam, lParam);
    PAINTSTRUCT paint;
    HDC dc = BeginPaint(window, &paint);
    HBRUSH brush = CreateSolidBrush(static_cast<COLORREF>(GetWindowLong(window, GWL_USERDATA)));
    RECT area;
    GetClientRect(window, &area);
    FillRect(dc, &area, brush);
    // And a mark that moves with the contents.
    RECT mark{3, 3, 20, 5};
    FillRect(dc, &mark, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    DeleteObject(brush);
    EndPaint(window, &paint);
    return 0;
}

std::vector<COLORREF> ReadPixels(HWND window) {
    RECT area;
    GetClientRect(window, &area);
    HDC dc = GetDC(window), memory = CreateCompatibleDC(dc);
    HBITMAP copy = CreateCompatibleBitmap(dc, area.right, area.bottom);
    HGDIOBJ before = SelectObject(memory, copy);
    BitBlt(memory, 0, 0, area.right, area.bottom, dc, 0, 0, SRCCOPY);
    std::vector<COLORREF> pixels;
    for (int y = 0; y < area.bottom; y++)
        for (int x = 0; x < area.right; x++)
            pixels.push_back(GetPixel(memory, x, y));
    SelectObject(memory, before);
    DeleteObject(copy);
    DeleteDC(memory);
    ReleaseDC(window, dc);
    return pixels;
}

// The caption of the first window must not look active any more.
TEST(Windows, LoseTheKeysToThoseOfOtherThreads) {
    const char* type = Register("listener", Listen);
    auto create = [&](const char* name) {
        return CreateWindowEx(0, type, name, WS_OVERLAPPEDWINDOW | WS_VISIBLE, 10, 20, 300, 200,
                              nullptr, nullptr, nullptr, nullptr);
    };
    HWND first = create("first");
    ASSERT_EQ(GetActiveWindow(), first);
    Heard();
    std::promise<void> end;
    std::promise<HWND> second;
    std::jthread other([&] {
        second.set_value(create("second"));
        end.get_future().wait();
    });
    HWND theirs = second.get_future().get();
    Settle();
    EXPECT_EQ(GetActiveWindow(), nullptr);
    EXPECT_EQ(GetFocus(), nullptr);
    EXPECT_EQ(GetForegroundWindow(), theirs);
    end.set_value();
    other.join();
    DestroyWindow(first);
    Heard();
}

TEST(Windows, DontOwnTheirOwners) {
    const char* type = Register("listener", Listen);
    auto create = [&](HWND owner) {
        return CreateWindowEx(0, type, "", WS_POPUP | WS_VISIBLE, 10, 20, 300, 200, owner, nullptr,
                              nullptr, nullptr);
    };
    const HWND first = create(nullptr), second = create(first), third = create(second);
    SetWindowLong(first, GWL_HWNDPARENT, reinterpret_cast<LONG_PTR>(third));
    EXPECT_EQ(GetWindow(first, GW_OWNER), nullptr);
    EXPECT_TRUE(BringWindowToTop(first));
    DestroyWindow(first);
    EXPECT_FALSE(IsWindow(third));
    Heard();
}

// What the desktop tells of the first window comes when that is gone.
TEST(Windows, BecomeActiveAfterOneThatEndedAtOnce) {
    const char* type = Register("listener", Listen);
    auto create = [&] {
        return CreateWindowEx(0, type, "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 10, 20, 300, 200,
                              nullptr, nullptr, nullptr, nullptr);
    };
    DestroyWindow(create());
    Settle();
    const HWND next = create();
    EXPECT_EQ(GetActiveWindow(), next);
    DestroyWindow(next);
    Heard();
}

// Another thread may still have a child there. It goes as soon as its own thread looks.
TEST(Windows, GoWithTheThreadOfTheirParent) {
    const char* type = Register("listener", Listen);
    std::promise<HWND> made;
    std::jthread other([&] {
        made.set_value(CreateWindowEx(0, type, "theirs", WS_POPUP | WS_VISIBLE, 0, 0, 90, 90,
                                      nullptr, nullptr, nullptr, nullptr));
        MSG message;
        while (GetMessage(&message, nullptr, 0, 0) && message.message != WM_USER)
            DispatchMessage(&message);
    });
    const HWND parent = made.get_future().get();
    const HWND child = CreateWindowEx(0, type, "child", WS_CHILD | WS_VISIBLE, 0, 0, 50, 20, parent,
                                      nullptr, nullptr, nullptr);
    PostMessage(parent, WM_USER, 0, 0);
    other.join();
    EXPECT_FALSE(IsWindow(parent) || IsWindowVisible(child));
    EXPECT_EQ(GetParent(child), nullptr);
    MoveWindow(child, 5, 5, 30, 30, true);
    Heard();
    Settle();
    EXPECT_EQ(Heard(), "child:destroy child:ncdestroy");
    EXPECT_FALSE(IsWindow(child));
}

TEST(Windows, AreDrawnOnByScreenContextsToo) {
    const HWND top = CreateWindowEx(
        0, Register("screen", DefWindowProc, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH))), "",
        WS_POPUP | WS_VISIBLE, 101, 100, 90, 60, nullptr, nullptr, nullptr, nullptr);
    const HWND child = CreateWindowEx(0, "screen", "", WS_CHILD | WS_VISIBLE, 7, 12, 50, 40, top,
                                      nullptr, nullptr, nullptr);
    Settle();
    const HDC inside = GetDC(child), screen = GetDC(nullptr);
    auto isWhite = [&] {
        for (int y = 0; y < 40; y++)
            for (int x = 0; x < 50; x++)
                if (GetPixel(inside, x, y) != RGB(255, 255, 255))
                    return false;
        return true;
    };
    EXPECT_TRUE(isWhite());
    RECT mark{3, 4, 40, 31};
    DrawFocusRect(inside, &mark);
    EXPECT_FALSE(isWhite());
    const HDC around = GetDC(top);
    MapWindowPoints(child, top, reinterpret_cast<POINT*>(&mark), 2);
    DrawFocusRect(around, &mark);
    ReleaseDC(top, around);
    EXPECT_TRUE(isWhite()) << "any context takes away what another one has inverted";

    SetPixel(screen, 101 + 7 + 20, 100 + 12 + 20, RGB(1, 2, 3));
    EXPECT_EQ(GetPixel(inside, 20, 20), RGB(1, 2, 3));
    EXPECT_EQ(GetPixel(screen, 101 + 7 + 20, 100 + 12 + 20), RGB(1, 2, 3));
    ReleaseDC(child, inside);
    ReleaseDC(nullptr, screen);
    DestroyWindow(top);
}

TEST(Windows, ShowAfterAnyChangesWhatAFullRepaintShows) {
    const char* type = Register("filler", Fill);
    uint32_t seed = 1;
    auto random = [&](int below) {
        seed = seed * 1664525 + 1013904223;
        return static_cast<int>((seed >> 8) % below);
    };
    HWND form = CreateWindowEx(0, type, "", WS_POPUP | WS_VISIBLE, 0, 0, 120, 90, nullptr, nullptr,
                               nullptr, nullptr);
    std::vector<HWND> windows{form};
    for (int i = 0; i < 400; i++) {
        HWND window = windows[random(static_cast<int>(windows.size()))];
        const int x = random(90) - 10, y = random(70) - 10, width = random(60), height = random(50);
        switch (random(9)) {
        case 0:
            if (windows.size() < 12) {
                constexpr DWORD kClips[] = {0, WS_CLIPCHILDREN, WS_CLIPSIBLINGS,
                                            WS_CLIPCHILDREN | WS_CLIPSIBLINGS};
                HWND child = CreateWindowEx(0, type, "", WS_CHILD | WS_VISIBLE | kClips[random(4)],
                                            x, y, width, height, window, nullptr, nullptr, nullptr);
                SetWindowLong(child, GWL_USERDATA, random(0x1000000));
                InvalidateRect(child, nullptr, true);
                windows.push_back(child);
            }
            break;
        case 1:
        case 2:
            if (window != form)
                MoveWindow(window, x, y, width, height, true);
            break;
        case 3:
            if (window != form)
                SetWindowPos(window, random(2) ? HWND_TOP : HWND_BOTTOM, x, y, 0, 0, SWP_NOSIZE);
            break;
        case 4:
            if (window != form)
                ShowWindow(window, random(2) ? SW_SHOW : SW_HIDE);
            break;
        case 5: InvalidateRect(window, nullptr, random(2)); break;
        case 6: UpdateWindow(window); break;
        case 7: SetWindowPos(form, nullptr, 0, 0, 100 + width, 80 + height, SWP_NOMOVE); break;
        case 8: Settle(); break;
        }
        if (i % 4)
            continue;
        Settle();
        const auto before = ReadPixels(form);
        RedrawWindow(form, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
        Settle();
        ASSERT_EQ(before, ReadPixels(form)) << "after step " << i;
    }
    DestroyWindow(form);
}

}  // namespace
