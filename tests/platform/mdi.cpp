// Documents inside a frame.
#include <gtest/gtest.h>

#include <map>

#include "testing.h"
#include "windows.h"

namespace {

std::string heard;

std::string NameOf(HWND window) {
    char name[100] = "";
    GetWindowText(window, name, sizeof name);
    return name;
}

HWND client;

LPARAM toldSize = 0;  // the last one that a document heard of

LRESULT HandleFrame(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return DefFrameProc(window, client, message, wParam, lParam);
}

LRESULT HandleDocument(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_MDIACTIVATE)
        heard += NameOf(window) + ":" + NameOf(reinterpret_cast<HWND>(wParam)) + ">" +
                 NameOf(reinterpret_cast<HWND>(lParam)) + " ";
    if (message == WM_SIZE)
        toldSize = lParam;
    return DefMDIChildProc(window, message, wParam, lParam);
}

class Documents : public testing::Test {
protected:
    void SetUp() override {
        const struct {
            const char* name;
            WNDPROC procedure;
            int color;
        } kTypes[] = {{"frame", HandleFrame, COLOR_BTNFACE},
                      {"document", HandleDocument, COLOR_WINDOW}};
        for (const auto& [name, procedure, color] : kTypes) {
            WNDCLASS type{};
            type.lpfnWndProc = procedure;
            type.lpszClassName = name;
            type.hbrBackground = reinterpret_cast<HBRUSH>(uintptr_t(color + 1));
            type.hCursor = LoadCursor(nullptr, IDC_ARROW);
            type.hIcon = LoadIcon(nullptr, IDI_APPLICATION);
            RegisterClass(&type);
        }
        fBar = CreateMenu();
        fList = CreatePopupMenu();
        AppendMenu(fList, 0, 10, "&Cascade");
        AppendMenu(fBar, MF_POPUP, reinterpret_cast<UINT_PTR>(fList), "&Window");
        client = nullptr;
        fFrame = CreateWindowEx(0, "frame", "Orders", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 20, 20, 600,
                                400, nullptr, fBar, nullptr, nullptr);
        CLIENTCREATESTRUCT record{fList, 5000};
        client = CreateWindowEx(0, "MDICLIENT", nullptr,
                                WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | WS_VSCROLL | WS_HSCROLL |
                                    MDIS_ALLCHILDSTYLES,
                                0, 0, 100, 100, fFrame, nullptr, nullptr, &record);
        RECT area;
        GetClientRect(fFrame, &area);
        SendMessage(fFrame, WM_SIZE, 0, MAKELONG(area.right, area.bottom));
        heard.clear();
    }
    void TearDown() override { DestroyWindow(fFrame); }

    HWND Make(const char* name, DWORD style = WS_VISIBLE) {
        return CreateMDIWindow("document", name, style | WS_OVERLAPPEDWINDOW, CW_USEDEFAULT, 0,
                               CW_USEDEFAULT, 0, client, nullptr, 0);
    }

    std::string GetActive(BOOL* isMaximised = nullptr) {
        return NameOf(reinterpret_cast<HWND>(
            SendMessage(client, WM_MDIGETACTIVE, 0, reinterpret_cast<LPARAM>(isMaximised))));
    }

    // The entries of the window menu, with a star for the checked one.
    std::string GetList() {
        std::string list;
        for (int i = 0; i < GetMenuItemCount(fList); i++) {
            char text[100] = "";
            GetMenuString(fList, i, text, sizeof text, MF_BYPOSITION);
            list += (i ? "|" : "") + std::string(text) +
                    (GetMenuState(fList, i, MF_BYPOSITION) & MF_CHECKED ? "*" : "");
        }
        return list;
    }

    // Where the window menu is on the screen while it is open.
    RECT OpenList() {
        RECT place{};
        testing_platform::WatchMessages([&](const MSG& message) {
            if (message.message == WM_WINDOWPOSCHANGED &&
                GetWindowLong(message.hwnd, GWL_STYLE) & WS_POPUP)
                GetWindowRect(message.hwnd, &place);
        });
        for (const std::vector<int>& keys :
             {std::vector<int>{VK_MENU, 'W'}, {VK_ESCAPE}, {VK_ESCAPE}})
            testing_platform::PressKeys(keys);
        testing_platform::Settle();
        testing_platform::WatchMessages({});
        return place;
    }

    RECT PlaceOf(HWND window) {
        RECT place;
        GetWindowRect(window, &place);
        POINT corner{};
        ClientToScreen(client, &corner);
        OffsetRect(&place, -corner.x, -corner.y);
        return place;
    }

    HMENU fBar, fList;
    HWND fFrame;
};

TEST_F(Documents, AreActivatedInTurn) {
    const HWND a = Make("a"), b = Make("b & c"), hidden = Make("hidden", 0);
    EXPECT_EQ(heard, "a:>a a:a>b & c b & c:a>b & c ");
    EXPECT_EQ(GetActive(), "b & c");
    EXPECT_EQ(GetFocus(), b);
    SendMessage(client, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(hidden), 0);
    EXPECT_EQ(GetActive(), "b & c");
    EXPECT_EQ(GetList(), "&Cascade||&1 a|&2 b && c*");

    heard.clear();
    ShowWindow(hidden, SW_SHOW);
    EXPECT_EQ(GetActive(), "hidden");
    // Both ways lead past all of them, from the answer of each step.
    for (LPARAM isBack : {0, 1}) {
        std::string way;
        const HWND first = hidden;
        SendMessage(client, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(first), 0);
        HWND each = first;
        do {
            way += NameOf(each) + " ";
            each = reinterpret_cast<HWND>(
                SendMessage(client, WM_MDINEXT, reinterpret_cast<WPARAM>(each), isBack));
        } while (each != first && way.size() < 50);
        EXPECT_EQ(way.size(), 15) << way;
    }
    SendMessage(fFrame, WM_COMMAND, 5000, 0);
    EXPECT_EQ(GetActive(), "a");
    SendMessage(a, WM_CLOSE, 0, 0);
    EXPECT_FALSE(IsWindow(a));
    EXPECT_EQ(GetList(), "&Cascade||&1 b && c|&2 hidden*");
    ShowWindow(b, SW_SHOWMINIMIZED);
    SendMessage(client, WM_MDIDESTROY, reinterpret_cast<WPARAM>(hidden), 0);
    EXPECT_EQ(GetActive(), "b & c") << "so that the keys reach it";
    SendMessage(client, WM_MDIDESTROY, reinterpret_cast<WPARAM>(b), 0);
    EXPECT_EQ(GetActive(), "");
    EXPECT_EQ(GetList(), "&Cascade");
    EXPECT_EQ(SendMessage(client, WM_MDINEXT, reinterpret_cast<WPARAM>(a), 0), 0);
}

TEST_F(Documents, FollowThePointerAndTheKeys) {
    const HWND a = Make("a"), b = Make("b");
    MoveWindow(a, 0, 0, 200, 200, true);
    MoveWindow(b, 250, 0, 200, 200, true);
    testing_platform::Settle();
    POINT place{50, 100};
    ClientToScreen(client, &place);
    testing_platform::Click(place);
    testing_platform::Settle();
    EXPECT_EQ(GetActive(), "a");
    EXPECT_EQ(GetFocus(), a);

    auto press = [](const std::vector<int>& keys) {
        testing_platform::PressKeys(keys);
        MSG message;
        while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
            if (!TranslateMDISysAccel(client, &message))
                DispatchMessage(&message);
    };
    press({VK_CONTROL, VK_TAB});
    EXPECT_EQ(GetActive(), "b");
    press({VK_CONTROL, VK_F4});
    EXPECT_FALSE(IsWindow(b));
    EXPECT_EQ(GetActive(), "a");
}

TEST_F(Documents, AreInTheReachOfTheirMenuHoweverManyThereAre) {
    constexpr int kMany = 50;
    for (int i = 0; i < kMany; i++)
        Make(std::to_string(i).c_str());
    for (const std::vector<int>& keys :
         {std::vector<int>{VK_MENU, 'W'}, {VK_UP}, {VK_UP}, {VK_RETURN}})
        testing_platform::PressKeys(keys);
    testing_platform::Settle();
    EXPECT_EQ(GetActive(), std::to_string(kMany - 2));
    const RECT list = OpenList();
    EXPECT_GT(list.bottom, list.top);
    EXPECT_LE(list.bottom, GetSystemMetrics(SM_CYSCREEN));
}

TEST_F(Documents, FillTheClientWhenTheyAreMaximised) {
    const HWND a = Make("a");
    const int height = PlaceOf(client).bottom;
    SendMessage(client, WM_MDIMAXIMIZE, reinterpret_cast<WPARAM>(a), 0);
    BOOL isMaximised = false;
    GetActive(&isMaximised);
    EXPECT_TRUE(isMaximised);
    EXPECT_EQ(NameOf(fFrame), "Orders - [a]");
    SetWindowText(fFrame, "Bills");
    SetWindowText(a, "one");
    EXPECT_EQ(NameOf(fFrame), "Bills - [one]");
    EXPECT_GE(OpenList().left, 20 + 4 + 24) << "the document's icon comes first";
    const RECT all{0, 0, PlaceOf(client).right, height}, filled = PlaceOf(a);
    EXPECT_TRUE(EqualRect(&filled, &all));

    // The next one takes the state over, and the buttons in the menu bar are its.
    const HWND b = Make("b");
    EXPECT_TRUE(IsZoomed(b));
    EXPECT_FALSE(IsZoomed(a));
    testing_platform::Settle();
    RECT frame;
    GetWindowRect(fFrame, &frame);
    POINT corner{};
    ClientToScreen(fFrame, &corner);
    testing_platform::Click({frame.right - 4 - 33, corner.y - 10});
    testing_platform::Settle();
    EXPECT_FALSE(IsZoomed(b));
    EXPECT_EQ(NameOf(fFrame), "Bills");
    SendMessage(b, WM_SYSCOMMAND, SC_MAXIMIZE, 0);
    testing_platform::Click({frame.right - 4 - 11, corner.y - 10});
    testing_platform::Settle();
    EXPECT_FALSE(IsWindow(b));

    // The client has bars for a moment when it restores documents that lie half outside.
    SendMessage(a, WM_SYSCOMMAND, SC_MAXIMIZE, 0);
    for (int i = 0; i < 8; i++) {
        RECT inside;
        GetClientRect(Make("c"), &inside);
        EXPECT_EQ(toldSize, MAKELONG(inside.right, inside.bottom)) << i;
    }
}

TEST_F(Documents, AreArranged) {
    std::vector<HWND> documents;
    for (const char* name : {"a", "b", "c"})
        documents.push_back(Make(name));
    const RECT all = PlaceOf(client);
    MoveWindow(documents[0], 400, 300, 400, 300, true);
    EXPECT_TRUE(GetWindowLong(client, GWL_STYLE) & WS_VSCROLL);
    EXPECT_TRUE(SendMessage(client, WM_MDITILE, MDITILE_HORIZONTAL, 0));
    EXPECT_FALSE(GetWindowLong(client, GWL_STYLE) & (WS_HSCROLL | WS_VSCROLL));
    int area = 0;
    for (HWND each : documents) {
        const RECT place = PlaceOf(each);
        EXPECT_EQ(place.right - place.left, all.right);
        area += (place.right - place.left) * (place.bottom - place.top);
    }
    EXPECT_EQ(area, all.right * all.bottom);
    SendMessage(client, WM_MDITILE, MDITILE_VERTICAL, 0);
    EXPECT_EQ(PlaceOf(documents[0]).bottom, all.bottom);

    ShowWindow(documents[2], SW_MINIMIZE);
    EXPECT_EQ(PlaceOf(documents[2]).bottom, all.bottom);
    EXPECT_NE(GetActive(), "c");
    EXPECT_TRUE(SendMessage(client, WM_MDICASCADE, 0, 0));
    EXPECT_NE(PlaceOf(documents[0]).left, PlaceOf(documents[1]).left);

    ShowWindow(documents[1], SW_SHOWMAXIMIZED);
    EXPECT_EQ(NameOf(fFrame), "Orders - [b]");
    SendMessage(client, WM_MDITILE, MDITILE_HORIZONTAL, 0);
    EXPECT_EQ(NameOf(fFrame), "Orders");
}

TEST_F(Documents, AreScrolledIntoView) {
    const HWND a = Make("a");
    const int width = PlaceOf(client).right;
    EXPECT_FALSE(GetWindowLong(client, GWL_STYLE) & WS_HSCROLL);
    MoveWindow(a, width - 50, 0, 200, 100, true);
    EXPECT_TRUE(GetWindowLong(client, GWL_STYLE) & WS_HSCROLL);
    SendMessage(client, WM_HSCROLL, SB_BOTTOM, 0);
    EXPECT_EQ(PlaceOf(a).right, width);
    EXPECT_FALSE(GetWindowLong(client, GWL_STYLE) & WS_HSCROLL);

    MoveWindow(a, width - 50, 0, 200, 100, true);
    SendMessage(client, WM_MDIDESTROY, reinterpret_cast<WPARAM>(a), 0);
    EXPECT_FALSE(GetWindowLong(client, GWL_STYLE) & WS_HSCROLL);
}

}  // namespace
