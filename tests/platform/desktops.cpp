// What a person does and sees of a whole program, which comes out alike on the desktop in memory,
// on a bare display, and on one with a window manager.
#include <gtest/gtest.h>
#include <unistd.h>
#include <xcb/xtest.h>

#include <atomic>
#include <functional>
#include <thread>

#include "child-test.h"
#include "commctrl.h"
#include "testing.h"
#include "virtual-display.h"
#include "window-manager.h"

namespace {

using namespace testing_platform;

// Runs scenarios in a process of its own, since a program has one desktop from its start on.
void RunScenarios(const std::string& but = "", const std::string& which = "*") {
    EXPECT_EQ(std::system(ChildCommand(which + ":-Session.*" + but).c_str()), 0);
}

TEST(Desktops, InMemory) {
    RunScenarios(":Managed.*");
}

TEST(Desktops, OnABareDisplay) {
    VirtualDisplay display;
    ASSERT_TRUE(display.IsThere());
    RunScenarios(":Managed.*");
}

TEST(Desktops, UnderAWindowManager) {
    VirtualDisplay display;
    WindowManager manager;
    ASSERT_TRUE(manager.IsThere());
    RunScenarios();
    EXPECT_FALSE(manager.HasCrashed());
}

// Window managers differ most in how they move and arrange windows.
TEST(Desktops, UnderAnotherWindowManager) {
    VirtualDisplay display;
    WindowManager manager("icewm");
    ASSERT_TRUE(manager.IsThere());
    RunScenarios("", "MainWindows*");
}

// People with small pixels have everything larger, and the same happens.
TEST(Desktops, OfHighResolution) {
    for (int percent : {125, 150, 200, 300}) {
        SCOPED_TRACE(percent);
        const std::string size = std::to_string(1024 * percent / 100) + "x" +
                                 std::to_string(768 * percent / 100) + "x24";
        VirtualDisplay display(size.c_str());
        display.SetResolution(96 * percent / 100);
        WindowManager manager;
        ASSERT_TRUE(manager.IsThere());
        // Outlines are there, but not pixel by pixel.
        RunScenarios(percent % 50 ? ":Managed.*:*Outlines*" : ":Managed.*");
    }
}

TEST(Session, DISABLED_EndsWithItsDisplay) {
    VirtualDisplay display;
    ASSERT_TRUE(display.IsThere());
    static std::string heard;
    WNDCLASS type = {};
    type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_ENDSESSION && wParam) {
            heard = "ended";
            MessageBox(window, "Save the changes?", "Orders", MB_YESNO);
        }
        return DefWindowProc(window, message, wParam, lParam);
    };
    type.lpszClassName = "Session";
    RegisterClass(&type);
    HWND window = CreateWindowEx(0, "Session", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 200, 100,
                                 nullptr, nullptr, nullptr, nullptr);
    std::thread logOff([&] {
        usleep(300000);
        display.Stop();
    });
    EXPECT_EQ(MessageBox(window, "Delete all orders?", "Orders", MB_OKCANCEL), IDCANCEL);
    MSG message;
    while (GetMessage(&message, nullptr, 0, 0))
        DispatchMessage(&message);
    EXPECT_EQ(message.wParam, 1);
    EXPECT_EQ(heard, "ended");
    logOff.join();
}

TEST(Desktops, ThatAreMissingLeaveNoProgramUnseen) {
    const auto begin = [] {
        setenv("DISPLAY", ":nowhere", true);
        GetSystemMetrics(SM_CXSCREEN);
    };
    EXPECT_EXIT(begin(), testing::ExitedWithCode(1), ":nowhere");
}

// Such as one that reads a server's tables at night, in a session that has ended.
TEST(Desktops, ThatAreMissingLeaveProgramsAloneThatHaveNoWindows) {
    const auto run = [] {
        setenv("DISPLAY", ":nowhere", true);
        std::_Exit(GetSystemMetrics(SM_MOUSEPRESENT) ? 1 : 0);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST(Desktops, EndTheirPrograms) {
    EXPECT_EQ(std::system(ChildCommand("EndsWithItsDisplay").c_str()), 0);
}

// --- For the scenarios ---

// Displays take their time.
bool Comes(const std::function<bool()>& condition) {
    for (int tries = 0; tries < 1000; tries++) {
        Settle();
        if (condition())
            return true;
        usleep(10000);
    }
    return false;
}

bool Shows(POINT place, COLORREF color) {
    return Comes([&] { return GetSeenPixel(place) == color; });
}

constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

HWND MakeRedWindow(DWORD style, RECT place, HWND owner = nullptr) {
    WNDCLASS type{};
    type.lpfnWndProc = DefWindowProc;
    type.lpszClassName = "red";
    static const HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
    type.hbrBackground = red;
    RegisterClass(&type);
    return CreateWindowEx(0, "red", "", style | WS_VISIBLE, place.left, place.top,
                          place.right - place.left, place.bottom - place.top, owner, nullptr,
                          nullptr, nullptr);
}

RECT FrameOf(HWND window) {
    RECT frame{};
    GetWindowRect(window, &frame);
    return frame;
}

// Moves the real pointer and presses real keys where there is a display. It takes the time that a
// person takes, and the program goes on meanwhile, also in its modal loops.
class Person {
public:
    Person() : fDisplay(std::getenv("DISPLAY") ? xcb_connect(nullptr, nullptr) : nullptr) {
        if (fDisplay)
            fFactor =
                double(xcb_setup_roots_iterator(xcb_get_setup(fDisplay)).data->width_in_pixels) /
                GetSystemMetrics(SM_CXSCREEN);
    }
    Person(const Person&) = delete;
    Person& operator=(const Person&) = delete;
    ~Person() {
        if (fDisplay)
            xcb_disconnect(fDisplay);
    }

    void Move(POINT place) const {
        fDisplay ? Fake(XCB_MOTION_NOTIFY, 0, place) : MovePointer(place.x, place.y);
    }
    void Press() const { fDisplay ? Fake(XCB_BUTTON_PRESS, 1) : PressButton(VK_LBUTTON); }
    void Release() const { fDisplay ? Fake(XCB_BUTTON_RELEASE, 1) : ReleaseButton(VK_LBUTTON); }
    void Click(POINT place) const {
        Move(place);
        Press();
        Release();
    }
    // Drags a window by its frame, which window managers do some time after the press.
    void Drag(HWND window, POINT from, POINT to) const {
        const RECT before = FrameOf(window);
        Move(from);
        Press();
        RECT now = before;
        for (int i = 0; i < 50 && EqualRect(&now, &before); i++, now = FrameOf(window))
            Move({(from.x + to.x) / 2 + i % 2, (from.y + to.y) / 2});
        Move(to);
        Release();
    }
    // Has the window manager maximise the active window, or put it back, as its keys and menus do;
    // or only make it as high as the screen.
    void Maximise(bool isMaximised, bool isWide = true) const {
        auto* focus = xcb_get_input_focus_reply(fDisplay, xcb_get_input_focus(fDisplay), nullptr);
        xcb_client_message_event_t event{.response_type = XCB_CLIENT_MESSAGE,
                                         .format = 32,
                                         .window = focus->focus,
                                         .type = GetAtom(fDisplay, "_NET_WM_STATE")};
        event.data.data32[0] = isMaximised;
        event.data.data32[1] = GetAtom(fDisplay, "_NET_WM_STATE_MAXIMIZED_VERT");
        event.data.data32[2] =
            isWide ? GetAtom(fDisplay, "_NET_WM_STATE_MAXIMIZED_HORZ") : xcb_atom_t{};
        std::free(focus);
        xcb_send_event(fDisplay, false,
                       xcb_setup_roots_iterator(xcb_get_setup(fDisplay)).data->root,
                       XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                       reinterpret_cast<const char*>(&event));
        Pause();
    }
    void Return() const {
        constexpr int kReturn = 36;
        fDisplay ? Fake(XCB_KEY_PRESS, kReturn) : PressKey(VK_RETURN);
        fDisplay ? Fake(XCB_KEY_RELEASE, kReturn) : ReleaseKey(VK_RETURN);
    }

    // Whether a window has the keys, also as far as the display knows. Managers show windows and
    // give them the keys some time after the program has asked, and nobody acts before.
    bool IsAt(HWND window) const {
        if (GetActiveWindow() != window || !fDisplay)
            return GetActiveWindow() == window;
        auto* focus = xcb_get_input_focus_reply(fDisplay, xcb_get_input_focus(fDisplay), nullptr);
        auto* place = xcb_get_geometry_reply(
            fDisplay, xcb_get_geometry(fDisplay, focus ? focus->focus : XCB_NONE), nullptr);
        const RECT frame = FrameOf(window);
        const bool isAt =
            place && std::abs(place->width - (frame.right - frame.left) * fFactor) < 2;
        std::free(focus);
        std::free(place);
        return isAt;
    }

private:
    void Fake(int type, int detail, POINT place = {}) const {
        const auto pixel = [this](int position) { return int16_t((position + 0.5) * fFactor); };
        xcb_test_fake_input(fDisplay, type, detail, 0, XCB_NONE, pixel(place.x), pixel(place.y), 0);
        Pause();
    }
    void Pause() const {
        xcb_flush(fDisplay);
        usleep(60000);
    }

    xcb_connection_t* const fDisplay;
    double fFactor = 1;  // of the display's pixels to those that the program counts
};

// Has the person act while the program handles its messages.
template <class Act>
void While(Act act) {
    std::atomic<bool> isDone = false;
    std::thread person([&] {
        act(Person());
        isDone = true;
    });
    EXPECT_TRUE(Comes([&] { return isDone.load(); }));
    person.join();
}

bool BecomesActive(HWND window) {
    const Person person;
    return Comes([&] { return person.IsAt(window); });
}

bool Lies(HWND window, RECT place) {
    return Comes([&] {
        const RECT frame = FrameOf(window);
        return EqualRect(&frame, &place);
    });
}

// --- The scenarios ---

TEST(Scenario, DISABLED_OutlinesFloatOverEverything) {
    const HWND sheet = MakeRedWindow(WS_POPUP, {100, 100, 300, 300});
    ASSERT_TRUE(Shows({150, 150}, kRed));
    const COLORREF around = GetSeenPixel({50, 150});
    auto toggle = [](RECT outline) {
        const HDC screen = GetDCEx(GetDesktopWindow(), nullptr, DCX_WINDOW | DCX_LOCKWINDOWUPDATE);
        EXPECT_TRUE(DrawFocusRect(screen, &outline));
        ReleaseDC(nullptr, screen);
    };
    ASSERT_TRUE(LockWindowUpdate(GetDesktopWindow()));
    const RECT first{50, 140, 251, 200};
    toggle(first);
    EXPECT_TRUE(Comes([&] {
        return GetSeenPixel({50, 150}) == 0 && GetSeenPixel({50, 151}) == 0xFFFFFF;
    }));
    EXPECT_TRUE(Comes([&] {
        return GetSeenPixel({150, 140}) == 0 && GetSeenPixel({151, 140}) == 0xFFFFFF;
    }));
    EXPECT_TRUE(Comes([&] {
        return GetSeenPixel({250, 150}) == 0 && GetSeenPixel({150, 199}) == 0xFFFFFF;
    }));
    EXPECT_EQ(GetSeenPixel({150, 150}), kRed) << "there is nothing inside";
    EXPECT_EQ(WindowFromPoint({150, 140}), sheet);

    toggle(first);
    toggle({60, 150, 261, 210});
    EXPECT_TRUE(Comes([&] {
        return GetSeenPixel({60, 160}) == 0 && GetSeenPixel({150, 150}) == 0;
    }));
    EXPECT_TRUE(Shows({50, 150}, around));
    EXPECT_TRUE(Shows({151, 140}, kRed));
    toggle({60, 150, 261, 210});
    EXPECT_TRUE(Shows({60, 160}, around));
    EXPECT_TRUE(Shows({150, 150}, kRed));
    EXPECT_TRUE(LockWindowUpdate(nullptr));
    DestroyWindow(sheet);
}

TEST(Scenario, DISABLED_DraggedImagesFloatOverEverything) {
    const HWND sheet = MakeRedWindow(WS_POPUP, {100, 100, 300, 300});
    ASSERT_TRUE(Shows({150, 150}, kRed));
    const COLORREF around = GetSeenPixel({99, 150});
    const HIMAGELIST list = ImageList_Create(8, 8, ILC_MASK, 1, 1);
    const HDC memory = CreateCompatibleDC(nullptr);
    const HBITMAP picture = CreateBitmap(8, 8, 1, 32, nullptr);
    const HGDIOBJ first = SelectObject(memory, picture);
    for (int x = 0; x < 8; x++)
        for (int y = 0; y < 8; y++)
            SetPixel(memory, x, y, x == 3 ? RGB(255, 255, 255) : RGB(0, 0, 255));
    SelectObject(memory, first);
    DeleteDC(memory);
    ImageList_AddMasked(list, picture, RGB(255, 255, 255));
    DeleteObject(picture);

    ASSERT_TRUE(ImageList_BeginDrag(list, 0, 4, 0));
    EXPECT_TRUE(ImageList_DragEnter(sheet, 0, 50));
    EXPECT_TRUE(Shows({96, 150}, kBlue));
    EXPECT_TRUE(Shows({99, 150}, around)) << "where it is transparent";
    EXPECT_TRUE(Shows({103, 157}, kBlue));
    EXPECT_EQ(WindowFromPoint({101, 151}), sheet);
    EXPECT_TRUE(ImageList_DragMove(60, 60));
    EXPECT_TRUE(Shows({160, 160}, kBlue));
    EXPECT_TRUE(Shows({159, 160}, kRed));
    EXPECT_TRUE(Shows({96, 150}, around));
    InvalidateRect(sheet, nullptr, true);
    UpdateWindow(sheet);
    EXPECT_TRUE(Shows({160, 160}, kBlue)) << "who paints leaves it alone";
    ImageList_EndDrag();
    EXPECT_TRUE(Shows({160, 160}, kRed));
    ImageList_Destroy(list);
    DestroyWindow(sheet);
}

TEST(Scenario, DISABLED_MainWindowsAreChosenMovedAndSized) {
    const HWND first = MakeRedWindow(WS_OVERLAPPEDWINDOW, {100, 100, 400, 300});
    const HWND second = MakeRedWindow(WS_OVERLAPPEDWINDOW, {250, 200, 550, 400});
    ASSERT_TRUE(Lies(first, {100, 100, 400, 300}));
    ASSERT_TRUE(Lies(second, {250, 200, 550, 400}));
    ASSERT_TRUE(BecomesActive(second));
    While([](const Person& person) { person.Click({150, 200}); });
    EXPECT_TRUE(BecomesActive(first));
    EXPECT_TRUE(Comes([&] { return WindowFromPoint({300, 250}) == first; })) << "it comes above";

    While([&](const Person& person) { person.Drag(first, {200, 112}, {230, 142}); });
    EXPECT_TRUE(Lies(first, {130, 130, 430, 330}));
    While([&](const Person& person) { person.Drag(first, {428, 328}, {468, 348}); });
    EXPECT_TRUE(Lies(first, {130, 130, 470, 350}));
    While([](const Person& person) { person.Click({500, 350}); });
    EXPECT_TRUE(BecomesActive(second));
    DestroyWindow(second);
    EXPECT_TRUE(BecomesActive(first));
    DestroyWindow(first);
}

TEST(Scenario, DISABLED_MainWindowsMayStayBelowAnother) {
    static HWND upper;
    const HWND lower = MakeRedWindow(WS_OVERLAPPEDWINDOW, {100, 100, 400, 300});
    upper = CreateWindowEx(0, "EDIT", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 250, 200, 300, 200,
                           nullptr, nullptr, nullptr, nullptr);
    const WNDPROC stay = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* position = reinterpret_cast<WINDOWPOS*>(lParam);
        if (message == WM_WINDOWPOSCHANGING && position->hwndInsertAfter == HWND_TOP)
            position->hwndInsertAfter = upper;
        return DefWindowProc(window, message, wParam, lParam);
    };
    SetWindowLong(lower, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(stay));
    ASSERT_TRUE(BecomesActive(upper));
    for (int clicks = 0; clicks < 2; clicks++) {
        While([](const Person& person) { person.Click({150, 200}); });
        EXPECT_TRUE(BecomesActive(lower));
        EXPECT_TRUE(Shows({350, 250}, RGB(255, 255, 255)));
    }
    DestroyWindow(upper);
    DestroyWindow(lower);
}

TEST(Managed, DISABLED_MainWindowsAreMaximisedAndPutBack) {
    const RECT place{100, 100, 400, 300};
    const HWND window = MakeRedWindow(WS_OVERLAPPEDWINDOW, place);
    ASSERT_TRUE(BecomesActive(window));
    RECT all{};
    const auto fillsScreen = [&] {
        SystemParametersInfo(SPI_GETWORKAREA, 0, &all, 0);
        const RECT frame = FrameOf(window);
        return IsZoomed(window) && EqualRect(&frame, &all);
    };
    const Person person;
    for (bool isByProgram : {false, true, false}) {
        person.Maximise(true);
        EXPECT_TRUE(Comes(fillsScreen));
        isByProgram ? void(ShowWindow(window, SW_RESTORE)) : person.Maximise(false);
        EXPECT_TRUE(Comes([&] { return !IsZoomed(window); }));
        EXPECT_TRUE(Lies(window, place));
        EXPECT_TRUE(BecomesActive(window));  // the person sees it before going on
    }
    person.Maximise(true, false);
    EXPECT_TRUE(Lies(window, {place.left, all.top, place.right, all.bottom}));
    EXPECT_FALSE(IsZoomed(window));
    DestroyWindow(window);
}

TEST(Scenario, DISABLED_WindowsComeToTheFrontWhileATipOfOthersShows) {
    const HWND first = MakeRedWindow(WS_OVERLAPPEDWINDOW, {100, 100, 400, 300});
    const HWND second = MakeRedWindow(WS_OVERLAPPEDWINDOW, {250, 200, 550, 400});
    ASSERT_TRUE(BecomesActive(second));
    const HWND tip =
        CreateWindowEx(WS_EX_TOOLWINDOW | WS_EX_TOPMOST, "red", "", WS_POPUP | WS_VISIBLE, 600, 100,
                       50, 20, second, nullptr, nullptr, nullptr);
    ASSERT_TRUE(Shows({610, 110}, kRed));
    for (HWND window : {first, second, first})
        EXPECT_TRUE(SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE));
    While([](const Person& person) { person.Click({500, 350}); });
    EXPECT_TRUE(BecomesActive(second));
    DestroyWindow(tip);
    DestroyWindow(second);
    DestroyWindow(first);
}

TEST(Scenario, DISABLED_MenusAndMessageBoxesAnswer) {
    static int chosen;
    static HWND form;
    WNDCLASS type{};
    type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_COMMAND)
            chosen = static_cast<int>(wParam);
        return DefWindowProc(window, message, wParam, lParam);
    };
    type.lpszClassName = "menus";
    RegisterClass(&type);
    const HMENU bar = CreateMenu(), popup = CreatePopupMenu();
    InsertMenu(popup, 0, MF_BYPOSITION, 7, "Open");
    InsertMenu(popup, 1, MF_BYPOSITION, 8, "Close");
    InsertMenu(bar, 0, MF_BYPOSITION | MF_POPUP, reinterpret_cast<UINT_PTR>(popup), "File");
    form = CreateWindowEx(0, "menus", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 300, 200,
                          nullptr, bar, nullptr, nullptr);
    ASSERT_TRUE(BecomesActive(form));
    // The bar lies below the caption, the second row of the popup below that.
    While([](const Person& person) {
        person.Click({115, 137});
        person.Click({130, 187});
    });
    EXPECT_TRUE(Comes([] { return chosen == 8; })) << chosen;

    std::thread person([] {
        HWND box = nullptr;
        while (!(box = GetLastActivePopup(form)) || box == form || !IsWindowVisible(box))
            usleep(10000);
        const Person answering;
        while (IsWindow(box)) {
            usleep(300000);
            answering.Return();
        }
    });
    PressKeys({VK_SHIFT});  // there is a person
    EXPECT_EQ(MessageBox(form, "Save?", "Orders", MB_YESNO | MB_DEFBUTTON2), IDNO);
    person.join();
    EXPECT_TRUE(IsWindowEnabled(form));
    EXPECT_TRUE(BecomesActive(form));
    DestroyWindow(form);
}

// A dialog without controls.
INT_PTR RunDialog(HWND owner, DLGPROC procedure) {
    struct {
        DWORD style = WS_POPUP | WS_CAPTION | WS_VISIBLE, extended = 0;
        WORD numbers[8] = {0, 20, 20, 100, 50, 0, 0, 0};
    } const form;
    return DialogBoxIndirectParam(nullptr, reinterpret_cast<const DLGTEMPLATE*>(&form), owner,
                                  procedure, 0);
}

TEST(Scenario, DISABLED_AModalDialogStaysAboveOthersOfItsOwner) {
    static HWND form;
    form = MakeRedWindow(WS_OVERLAPPEDWINDOW, {100, 100, 700, 500});
    ASSERT_TRUE(BecomesActive(form));
    RunDialog(form, [](HWND outer, UINT message, WPARAM, LPARAM) -> INT_PTR {
        if (message == WM_INITDIALOG)
            return PostMessage(outer, WM_APP, 0, 0);
        if (message != WM_APP)
            return false;
        MoveWindow(outer, 150, 150, 300, 250, true);
        EXPECT_TRUE(BecomesActive(outer));
        EnableWindow(outer, false);
        RunDialog(form, [](HWND inner, UINT number, WPARAM, LPARAM) -> INT_PTR {
            if (number == WM_INITDIALOG)
                return PostMessage(inner, WM_APP, 0, 0);
            if (number != WM_APP)
                return false;
            MoveWindow(inner, 200, 200, 100, 100, true);
            MakeRedWindow(WS_CHILD, {0, 0, 100, 100}, inner);
            EXPECT_TRUE(BecomesActive(inner));
            While([](const Person& person) { person.Click({400, 350}); });
            usleep(300000);  // in which a window manager would have raised the other one
            EXPECT_TRUE(Shows({250, 270}, kRed));
            return EndDialog(inner, 1);
        });
        EnableWindow(outer, true);
        return EndDialog(outer, 1);
    });
    DestroyWindow(form);
}

TEST(Scenario, DISABLED_ModalDialogsEndInAnyOrderAndFromAnyThread) {
    static HWND outer;
    static INT_PTR inner;
    const HWND form = MakeRedWindow(WS_OVERLAPPEDWINDOW, {100, 100, 400, 300});
    ASSERT_TRUE(BecomesActive(form));
    // The outer one is told to end while the inner one is open, which another thread ends later.
    const INT_PTR result =
        RunDialog(form, [](HWND dialog, UINT message, WPARAM, LPARAM) -> INT_PTR {
            if (message == WM_INITDIALOG)
                PostMessage(dialog, WM_APP, 0, 0);
            if (message != WM_APP)
                return message == WM_INITDIALOG;
            outer = dialog;
            inner = RunDialog(dialog, [](HWND window, UINT number, WPARAM, LPARAM) -> INT_PTR {
                if (number != WM_INITDIALOG)
                    return false;
                EndDialog(outer, 5);
                std::thread([window] {
                    usleep(100000);
                    EndDialog(window, 6);
                }).detach();
                return true;
            });
            return true;
        });
    EXPECT_EQ(result, 5);
    EXPECT_EQ(inner, 6);
    EXPECT_FALSE(IsWindow(outer));
    EXPECT_TRUE(IsWindowEnabled(form));
    EXPECT_TRUE(BecomesActive(form));
    DestroyWindow(form);
}

}  // namespace
