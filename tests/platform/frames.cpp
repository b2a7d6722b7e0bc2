// Frames of windows: how they are measured, what a person hits in them, and how they are dragged.
#include <gtest/gtest.h>

#include <functional>

#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

// A window of 300 x 200 pixels at (100, 100), which notes the messages that matter here.
struct Frames : testing::Test {
    Frames() {
        WNDCLASS type{};
        type.style = CS_DBLCLKS;
        type.lpfnWndProc = Handle;
        type.lpszClassName = "framed";
        RegisterClass(&type);
        Create(WS_OVERLAPPEDWINDOW);
    }
    ~Frames() override {
        DestroyWindow(window);
        Settle();
    }

    void Create(DWORD style, DWORD extendedStyle = 0) {
        DestroyWindow(window);
        window = CreateWindowEx(extendedStyle, "framed", "Orders", style | WS_VISIBLE, 100, 100,
                                300, 200, nullptr, nullptr, nullptr, this);
        Settle();
        heard.clear();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_NCCREATE)
            SetWindowLong(window, GWL_USERDATA,
                          reinterpret_cast<LONG_PTR>(
                              reinterpret_cast<const CREATESTRUCT*>(lParam)->lpCreateParams));
        auto* test = reinterpret_cast<Frames*>(GetWindowLong(window, GWL_USERDATA));
        if (test) {
            test->Note(message, wParam);
            if (test->meddles && test->meddles(message, lParam))
                return 0;
        }
        return DefWindowProc(window, message, wParam, lParam);
    }

    void Note(UINT message, WPARAM wParam) {
        const char* const text = message == WM_SYSCOMMAND      ? "command "
                                 : message == WM_CLOSE         ? "close "
                                 : message == WM_ENTERSIZEMOVE ? "enter "
                                 : message == WM_MOVING        ? "moving "
                                 : message == WM_SIZING        ? "sizing "
                                 : message == WM_EXITSIZEMOVE  ? "exit "
                                                               : "";
        // Of many alike only the first.
        if (!heard.ends_with(text) || !*text)
            heard += text;
        if (message == WM_SYSCOMMAND)
            command = wParam;
    }

    RECT GetFrame() const {
        RECT frame;
        GetWindowRect(window, &frame);
        return frame;
    }

    HWND window = nullptr;
    std::string heard;
    WPARAM command = 0;
    std::function<bool(UINT, LPARAM)> meddles;  // true for messages that it takes
};

std::string Text(const RECT& r) {
    return std::to_string(r.left) + "," + std::to_string(r.top) + " " +
           std::to_string(r.right - r.left) + "x" + std::to_string(r.bottom - r.top);
}

TEST_F(Frames, AreMeasuredByTheirStyles) {
    const struct {
        DWORD style, extendedStyle;
        const char* contents;  // on the screen
    } cases[] = {
        {WS_POPUP, 0, "100,100 300x200"},
        {WS_POPUP | WS_BORDER, 0, "101,101 298x198"},
        {WS_POPUP | WS_DLGFRAME, 0, "103,103 294x194"},
        {WS_POPUP | WS_THICKFRAME, 0, "104,104 292x192"},
        {WS_POPUP, WS_EX_CLIENTEDGE, "102,102 296x196"},
        {WS_OVERLAPPEDWINDOW, 0, "104,126 292x170"},
        {WS_OVERLAPPEDWINDOW, WS_EX_CLIENTEDGE, "106,128 288x166"},
        {WS_POPUP | WS_CAPTION | WS_SYSMENU, WS_EX_DLGMODALFRAME, "103,126 294x171"},
        {WS_POPUP | WS_CAPTION, WS_EX_TOOLWINDOW, "103,121 294x176"},
        {WS_POPUP | WS_VSCROLL | WS_HSCROLL, 0, "100,100 284x184"},
        {WS_POPUP | WS_VSCROLL, WS_EX_LEFTSCROLLBAR, "116,100 284x200"},
    };
    for (auto& each : cases) {
        Create(each.style, each.extendedStyle);
        RECT contents;
        GetClientRect(window, &contents);
        MapWindowPoints(window, nullptr, reinterpret_cast<POINT*>(&contents), 2);
        EXPECT_EQ(Text(contents), each.contents) << std::hex << each.style << each.extendedStyle;
    }
}

TEST_F(Frames, KnowWhatIsHit) {
    SetWindowLong(window, GWL_STYLE, GetWindowLong(window, GWL_STYLE) | WS_VSCROLL | WS_HSCROLL);
    SetWindowPos(window, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_FRAMECHANGED);
    const struct {
        int x, y;
        LRESULT part;
    } cases[] = {
        {0, 0, HTTOPLEFT},     {150, 1, HTTOP},           {299, 10, HTTOPRIGHT},
        {0, 100, HTLEFT},      {299, 100, HTRIGHT},       {2, 199, HTBOTTOMLEFT},
        {150, 197, HTBOTTOM},  {299, 199, HTBOTTOMRIGHT}, {150, 12, HTCAPTION},
        {280, 15, HTCLOSE},    {255, 15, HTMAXBUTTON},    {228, 15, HTMINBUTTON},
        {50, 50, HTCLIENT},    {290, 100, HTVSCROLL},     {100, 190, HTHSCROLL},
        {290, 190, HTGROWBOX}, {300, 100, HTNOWHERE},     {-1, -1, HTNOWHERE},
    };
    for (auto& each : cases)
        EXPECT_EQ(SendMessage(window, WM_NCHITTEST, 0, MAKELONG(100 + each.x, 100 + each.y)),
                  each.part)
            << each.x << ", " << each.y;
}

TEST_F(Frames, HaveButtonsThatActWhereTheyAreReleased) {
    const POINT close{380, 115}, maximise{355, 115}, minimise{328, 115};
    meddles = [](UINT message, LPARAM) { return message == WM_CLOSE; };
    Drag(close, {200, 150});
    Drag(close, maximise);
    Settle();
    EXPECT_EQ(heard, "");
    Drag(close, {382, 117});
    Settle();
    EXPECT_EQ(heard, "command close ");

    Click(maximise);
    Settle();
    EXPECT_TRUE(IsZoomed(window));
    const RECT full = GetFrame();
    EXPECT_EQ(Text(full), "0,0 " + std::to_string(GetSystemMetrics(SM_CXSCREEN)) + "x" +
                              std::to_string(GetSystemMetrics(SM_CYSCREEN)));
    DoubleClick({full.right / 2, 10});
    Settle();
    EXPECT_EQ(Text(GetFrame()), "100,100 300x200");
    Click(minimise);
    Settle();
    EXPECT_TRUE(IsIconic(window));
    ShowWindow(window, SW_RESTORE);
    EXPECT_EQ(Text(GetFrame()), "100,100 300x200");
}

TEST_F(Frames, MoveAsHandlersWant) {
    Drag({200, 110}, {230, 150});
    Settle();
    EXPECT_EQ(Text(GetFrame()), "130,140 300x200");
    EXPECT_EQ(heard, "command enter moving exit ");

    // In steps of 50 pixels across, and never up or down.
    meddles = [](UINT message, LPARAM lParam) {
        if (message != WM_MOVING)
            return false;
        RECT& frame = *reinterpret_cast<RECT*>(lParam);
        const int x = (frame.left + 25) / 50 * 50;
        frame = {x, 140, x + 300, 340};
        return true;
    };
    Drag({200, 150}, {275, 300});
    Settle();
    EXPECT_EQ(Text(GetFrame()), "200,140 300x200");
}

TEST_F(Frames, AreSizedWithinTheirLimits) {
    const struct {
        POINT from, distance;
        const char* frame;
    } cases[] = {
        {{399, 200}, {50, 30}, "100,100 350x200"},   {{399, 299}, {-50, 30}, "100,100 250x230"},
        {{100, 200}, {50, 30}, "150,100 250x200"},   {{100, 100}, {-50, -30}, "50,70 350x230"},
        {{250, 100}, {0, 190}, "100,150 300x150"},   {{399, 200}, {-500, 0}, "100,100 200x200"},
        {{100, 299}, {500, 500}, "200,100 200x400"},
    };
    meddles = [](UINT message, LPARAM lParam) {
        if (message != WM_GETMINMAXINFO)
            return false;
        auto& limits = *reinterpret_cast<MINMAXINFO*>(lParam);
        limits.ptMinTrackSize = {200, 150};
        limits.ptMaxTrackSize = {500, 400};
        return true;
    };
    for (auto& [from, distance, frame] : cases) {
        MoveWindow(window, 100, 100, 300, 200, true);
        Drag(from, {from.x + distance.x, from.y + distance.y});
        Settle();
        EXPECT_EQ(Text(GetFrame()), frame) << from.x << ", " << from.y;
    }
}

TEST_F(Frames, AskWhileTheyAreSized) {
    WPARAM edge = 0;
    meddles = [&](UINT message, LPARAM lParam) {
        if (message != WM_SIZING)
            return false;
        edge = command & 0xF;
        RECT& frame = *reinterpret_cast<RECT*>(lParam);
        frame.bottom = frame.top + (frame.right - frame.left) / 2;
        return true;
    };
    Drag({399, 299}, {449, 250});
    Settle();
    EXPECT_EQ(Text(GetFrame()), "100,100 350x175");
    EXPECT_EQ(edge, WPARAM{WMSZ_BOTTOMRIGHT});
    EXPECT_EQ(heard, "command enter sizing exit ");
}

TEST_F(Frames, AreMovedAndSizedByKeys) {
    const struct {
        WPARAM command;
        std::vector<int> keys;
        const char* frame;
    } cases[] = {
        {SC_MOVE, {VK_RIGHT, VK_RIGHT, VK_DOWN, VK_RETURN}, "116,108 300x200"},
        {SC_MOVE, {VK_LEFT, VK_UP, VK_ESCAPE}, "100,100 300x200"},
        {SC_SIZE, {VK_RIGHT, VK_RIGHT, VK_LEFT, VK_RETURN}, "100,100 308x200"},
        {SC_SIZE, {VK_UP, VK_UP, VK_RETURN}, "100,84 300x216"},
        {SC_SIZE, {VK_RIGHT, VK_DOWN, VK_RETURN}, "100,100 308x208"},
    };
    for (auto& [command, keys, frame] : cases) {
        MoveWindow(window, 100, 100, 300, 200, true);
        PostMessage(window, WM_SYSCOMMAND, command, 0);
        for (int key : keys) {
            PressKey(key);
            ReleaseKey(key);
        }
        Settle();
        EXPECT_EQ(Text(GetFrame()), frame) << std::hex << command;
    }
}

TEST_F(Frames, ComeToRestAfterQuickChanges) {
    for (int command : {SW_SHOWMINIMIZED, SW_SHOWMAXIMIZED}) {
        ShowWindow(window, command);
        ShowWindow(window, SW_RESTORE);
        Settle();
        EXPECT_FALSE(IsIconic(window) || IsZoomed(window)) << command;
        EXPECT_EQ(Text(GetFrame()), "100,100 300x200") << command;
    }
}

TEST_F(Frames, MayBeDestroyedWhileTheyAreDragged) {
    for (UINT fatal : {WM_ENTERSIZEMOVE, WM_MOVING, WM_MOVE, WM_EXITSIZEMOVE, WM_CAPTURECHANGED,
                       WM_WINDOWPOSCHANGING}) {
        Create(WS_OVERLAPPEDWINDOW);
        meddles = [&](UINT message, LPARAM) {
            if (message == fatal)
                DestroyWindow(window);
            return message == fatal;
        };
        Drag({200, 110}, {230, 150});
        Settle();
        EXPECT_FALSE(IsWindow(window)) << fatal;
        EXPECT_FALSE(GetCapture());
        meddles = {};
    }
}

}  // namespace
