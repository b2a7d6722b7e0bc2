#include "screen/screen.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <xcb/xtest.h>

#include <condition_variable>
#include <mutex>
#include <sstream>
#include <thread>

#include "pictures.h"
#include "virtual-display.h"
#include "window-manager.h"

using namespace platform;

namespace {

// Keeps what it is told as words, and waits for them.
class Diary : public ScreenListener {
public:
    void KeyChanged(const KeyInput& key, uint32_t) override {
        std::string text(key.text.begin(), key.text.end());
        Note(key.pressed ? "press " : "release ", int(key.virtualKey), "/", int(key.scanCode), " ",
             text);
    }
    void PointerMoved(HWND window, POINT at, uint32_t) override {
        Note("move ", Name(window), " ", at.x, ",", at.y);
    }
    void ButtonChanged(HWND window, PointerButton button, bool pressed, POINT at,
                       uint32_t) override {
        Note(pressed ? "down " : "up ", int(button), " ", Name(window), " ", at.x, ",", at.y);
    }
    void WheelTurned(HWND, int steps, bool, POINT, uint32_t) override { Note("wheel ", steps); }
    void FocusChanged(HWND window) override { Note("focus ", Name(window)); }
    void Arranged(HWND window) override { Note("arranged ", Name(window)); }
    void CloseRequested(HWND window) override { Note("close ", Name(window)); }
    void Dragged(HWND, POINT, DragAction, bool, std::function<void(DragAction)> answer) override {
        answer(DragAction::None);
    }
    void DragLeft(HWND) override {}
    void ScreenResized(SIZE size) override { Note("size ", size.cx, ",", size.cy); }
    void ClipboardTaken() override { Note("taken"); }
    void ScreenLost() override { Note("lost"); }

    // Whether the words come within two seconds; forgets what came before them.
    bool Tells(const std::string& words) {
        std::unique_lock lock(fMutex);
        bool found = fChanged.wait_for(lock, std::chrono::seconds(2), [&] {
            return std::find(fLines.begin(), fLines.end(), words) != fLines.end();
        });
        if (!found)
            for (auto& line : fLines)
                printf("  told: %s\n", line.c_str());
        else
            fLines.erase(fLines.begin(), std::find(fLines.begin(), fLines.end(), words) + 1);
        return found;
    }

private:
    static intptr_t Name(HWND window) { return reinterpret_cast<intptr_t>(window); }

    template <class... Words>
    void Note(Words... words) {
        std::ostringstream line;
        (line << ... << words);
        std::lock_guard lock(fMutex);
        fLines.push_back(line.str());
        fChanged.notify_all();
    }

    std::mutex fMutex;
    std::condition_variable fChanged;
    std::vector<std::string> fLines;
};

HWND Named(int number) {
    return reinterpret_cast<HWND>(intptr_t(number));
}

Picture Pattern(int width, int height, uint32_t tint) {
    Picture picture(width, height);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            picture.At(x, y) = tint ^ (x * 7 + y * 0x300);
    return picture;
}

void SetState(HostWindow& window, HostWindowState state) {
    const RECT place = window.GetPlacement().bounds;
    window.SetPlacement({state, place}, place);
}

void Show(HostWindow& window, const Picture& picture) {
    SetState(window, HostWindowState::Normal);
    window.Present(picture.Rows(), {0, 0, picture.width, picture.height});
}

// The pixels of a part of the desktop.
std::vector<uint32_t> Part(Screen& screen, RECT part) {
    Picture desktop = screen.GetPicture();
    std::vector<uint32_t> pixels;
    for (int y = part.top; y < part.bottom; y++)
        pixels.insert(pixels.end(), &desktop.At(part.left, y),
                      &desktop.At(part.left, y) + part.right - part.left);
    return pixels;
}

// What is drawn on a display shows a little later, so there is some time for it to come.
bool Shows(Screen& screen, RECT part, const std::vector<uint32_t>& pixels) {
    for (int tries = 0; tries < 100 && Part(screen, part) != pixels; ++tries)
        usleep(20000);
    return Part(screen, part) == pixels;
}

// Windows that cover each other, a part drawn anew, one moved, one minimised: what the desktop
// looks like at the end. What was uncovered is drawn a little later, so there is some time for it
// to look as expected.
std::vector<uint32_t> ArrangeWindows(Screen& screen, const std::vector<uint32_t>& expected = {}) {
    Diary diary;
    screen.SetListener(&diary);
    std::vector<uint32_t> result;
    {
        auto lower = screen.MakeWindow({.window = Named(1), .bounds = {10, 10, 210, 110}});
        auto upper = screen.MakeWindow({.window = Named(2), .bounds = {50, 50, 150, 200}});
        auto menu = screen.MakeWindow(
            {.window = Named(3), .bounds = {60, 60, 90, 90}, .owner = lower.get(), .popup = true});
        auto gone = screen.MakeWindow({.window = Named(4), .bounds = {0, 0, 300, 300}});
        Show(*lower, Pattern(200, 100, 0x203040));
        Show(*upper, Pattern(100, 150, 0x804020));
        Show(*gone, Pattern(300, 300, 0xFFFFFF));
        Show(*menu, Pattern(30, 30, 0x00FF00));
        SetState(*gone, HostWindowState::Minimised);

        const Picture changed = Pattern(200, 100, 0xFF0000);
        lower->Present(changed.Rows(), {150, 0, 400, 20});
        const RECT place{100, 20, 200, 170};
        upper->SetPlacement({HostWindowState::Normal, place}, place);
        upper->PlaceBelow(lower.get());
        EXPECT_EQ(upper->GetPicture().pixels, Pattern(100, 150, 0x804020).pixels);
        EXPECT_EQ(gone->GetPlacement().state, HostWindowState::Minimised);
        auto look = [&] {
            screen.GetPointer();  // answered when all requests before have been carried out
            // Without the corner that no window covers: there the desktops differ.
            std::vector<uint32_t> pixels = Part(screen, {100, 20, 200, 170});
            auto left = Part(screen, {10, 10, 100, 110});
            pixels.insert(pixels.end(), left.begin(), left.end());
            return pixels;
        };
        result = look();
        for (int tries = 0; !expected.empty() && result != expected && tries < 100; ++tries) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            result = look();
        }
    }
    screen.SetListener(nullptr);
    return result;
}

class OnDisplay : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(fDisplay.IsThere());
        fScreen = Screen::OpenDisplay();
        ASSERT_TRUE(fScreen);
        fScreen->SetListener(&fDiary);
    }

    VirtualDisplay fDisplay;
    Diary fDiary;
    std::unique_ptr<Screen> fScreen;
};

TEST_F(OnDisplay, LooksAsItDoesOffscreen) {
    auto offscreen = Screen::MakeOffscreen({1024, 768});
    const std::vector<uint32_t> expected = ArrangeWindows(*offscreen);
    EXPECT_EQ(ArrangeWindows(*fScreen, expected), expected);
}

TEST_F(OnDisplay, BringsWhatThePersonDoes) {
    auto window = fScreen->MakeWindow({.window = Named(7), .bounds = {100, 100, 400, 300}});
    Show(*window, Pattern(300, 200, 0));
    window->TakeFocus();
    EXPECT_TRUE(fDiary.Tells("focus 7"));

    xcb_connection_t* person = xcb_connect(nullptr, nullptr);
    auto act = [&](int type, int detail, int x = 0, int y = 0) {
        xcb_test_fake_input(person, type, detail, 0, XCB_NONE, x, y, 0);
        xcb_flush(person);
    };
    act(XCB_MOTION_NOTIFY, 0, 120, 130);
    EXPECT_TRUE(fDiary.Tells("move 7 120,130"));
    act(XCB_BUTTON_PRESS, 3);
    EXPECT_TRUE(fDiary.Tells("down 2 7 120,130"));
    act(XCB_BUTTON_RELEASE, 3);
    EXPECT_TRUE(fDiary.Tells("up 2 7 120,130"));
    act(XCB_BUTTON_PRESS, 4);
    act(XCB_BUTTON_RELEASE, 4);
    EXPECT_TRUE(fDiary.Tells("wheel 1"));

    constexpr int kShift = 50, kA = 38, kLeft = 113, kComma = 59;
    act(XCB_KEY_PRESS, kA);
    EXPECT_TRUE(fDiary.Tells("press 65/30 a"));
    act(XCB_KEY_RELEASE, kA);
    EXPECT_TRUE(fDiary.Tells("release 65/30 "));
    act(XCB_KEY_PRESS, kShift);
    act(XCB_KEY_PRESS, kA);
    EXPECT_TRUE(fDiary.Tells("press 65/30 A"));
    act(XCB_KEY_RELEASE, kA);
    act(XCB_KEY_RELEASE, kShift);
    act(XCB_KEY_PRESS, kComma);
    EXPECT_TRUE(fDiary.Tells("press 188/51 ,"));
    act(XCB_KEY_PRESS, kLeft);
    EXPECT_TRUE(fDiary.Tells("press 37/75 "));
    act(XCB_KEY_RELEASE, kLeft);
    act(XCB_KEY_RELEASE, kComma);

    // Keys may be released while the window manager has the keyboard for its own shortcuts.
    act(XCB_KEY_PRESS, kShift);
    EXPECT_TRUE(fDiary.Tells("press 16/42 "));
    xcb_grab_keyboard(person, true, xcb_setup_roots_iterator(xcb_get_setup(person)).data->root,
                      XCB_CURRENT_TIME, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
    act(XCB_KEY_RELEASE, kShift);
    xcb_ungrab_keyboard(person, XCB_CURRENT_TIME);
    xcb_flush(person);
    EXPECT_TRUE(fDiary.Tells("release 16/42 "));

    const RECT bounds = {150, 150, 200, 200};
    fScreen->ConfinePointer(&bounds);
    act(XCB_MOTION_NOTIFY, 0, 390, 290);
    EXPECT_TRUE(fDiary.Tells("move 7 199,199"));
    fScreen->ConfinePointer(nullptr);
    EXPECT_TRUE(fScreen->CapturePointer(*window));
    act(XCB_MOTION_NOTIFY, 0, 800, 600);
    EXPECT_TRUE(fDiary.Tells("move 7 800,600"));
    fScreen->ReleasePointer();

    // Window managers that move a window take the pointer over with the time of the press.
    act(XCB_MOTION_NOTIFY, 0, 120, 130);
    act(XCB_BUTTON_PRESS, 1);
    EXPECT_TRUE(fDiary.Tells("down 0 7 120,130"));
    usleep(20000);
    const xcb_timestamp_t pressed = GetTickCount();  // displays count alike
    usleep(20000);
    EXPECT_TRUE(fScreen->CapturePointer(*window));
    fScreen->ReleasePointer();
    auto* grab = xcb_grab_pointer_reply(
        person,
        xcb_grab_pointer(person, true, xcb_setup_roots_iterator(xcb_get_setup(person)).data->root,
                         0, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC, XCB_NONE, XCB_NONE, pressed),
        nullptr);
    EXPECT_EQ(grab->status, XCB_GRAB_STATUS_SUCCESS);
    std::free(grab);
    fScreen->SetPointerShape({Picture(16, 16, 0x80FF0000), {8, 8}});
    xcb_disconnect(person);
}

TEST_F(OnDisplay, ShowsWhatWasPresentedBeforeTheWindow) {
    auto window = fScreen->MakeWindow({.window = Named(1), .bounds = {0, 0, 50, 50}});
    const Picture picture = Pattern(50, 50, 0x123456);
    window->Present(picture.Rows(), {0, 0, 50, 50});
    SetState(*window, HostWindowState::Normal);
    EXPECT_TRUE(Shows(*fScreen, {0, 0, 50, 50}, picture.pixels));
}

TEST_F(OnDisplay, ShowsDrawingsAsTheyLookInABitmap) {
    Drawing page(300, 200);
    SelectObject(page, GetStockObject(LTGRAY_BRUSH));
    RoundRect(page, 10, 10, 140, 90, 20, 20);
    Ellipse(page, 100, 40, 290, 190);
    SelectObject(page, GetStockObject(DEFAULT_GUI_FONT));
    SetTextColor(page, RGB(0, 0, 160));
    TextOut(page, 20, 120, "Customer 12345", 14);
    StretchBlt(page, 160, 5, 130, 30, page, 20, 120, 65, 15, SRCCOPY);
    Picture picture(300, 200);
    picture.pixels = page.GetPixels();

    auto offscreen = Screen::MakeOffscreen({1024, 768});
    const RECT place{50, 60, 350, 260};
    for (Screen* screen : {offscreen.get(), fScreen.get()}) {
        auto window = screen->MakeWindow({.window = Named(1), .bounds = place});
        Show(*window, picture);
        EXPECT_TRUE(Shows(*screen, place, picture.pixels));
    }
}

class Offer : public ClipboardSource {
public:
    std::vector<std::string> GetTypes() override {
        return {"text/plain;charset=utf-8", "image/bmp"};
    }
    void Supply(const std::string& type,
                std::function<void(std::optional<std::string>)> answer) override {
        if (type == "image/bmp")
            answer(std::string(3000000, 'x'));
        else if (type == GetTypes()[0])
            answer("Gr\xC3\xBC\xC3\x9F"
                   "e");
        else
            answer({});
    }
};

TEST_F(OnDisplay, ExchangesDataWithOtherPrograms) {
    auto other = Screen::OpenDisplay();
    other->OfferClipboard(std::make_shared<Offer>());
    EXPECT_EQ(fScreen->GetClipboardTypes(), Offer().GetTypes());
    EXPECT_EQ(fScreen->ReadClipboard("text/plain;charset=utf-8", 5000), "Gr\xC3\xBC\xC3\x9F"
                                                                        "e");
    EXPECT_EQ(fScreen->ReadClipboard("image/bmp", 5000), std::string(3000000, 'x'));
    EXPECT_EQ(fScreen->ReadClipboard("text/html", 1000), std::nullopt);

    fScreen->OfferClipboard(std::make_shared<Offer>());
    EXPECT_EQ(other->GetClipboardTypes(), Offer().GetTypes());
    other->OfferClipboard(std::make_shared<Offer>());
    EXPECT_TRUE(fDiary.Tells("taken"));
}

// What the desktop shows at a place within two seconds.
bool Shows(Screen& screen, POINT place, uint32_t color) {
    return Shows(screen, {place.x, place.y, place.x + 1, place.y + 1}, {color});
}

bool Hides(Screen& screen, POINT place, uint32_t color) {
    auto isSeen = [&] { return screen.GetPicture().At(place.x, place.y) == color; };
    for (int tries = 0; tries < 100 && isSeen(); ++tries)
        usleep(20000);
    return !isSeen();
}

// What a program and its person do with windows comes out alike on every desktop.
void UseWindows(Screen& screen, Diary& diary) {
    constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF;
    const RECT area = screen.GetWorkArea();
    auto main = screen.MakeWindow({.window = Named(1), .bounds = {100, 100, 400, 300}});
    main->SetLimits({200, 100}, {});
    Show(*main, Picture(300, 200, kRed));
    main->TakeFocus();
    EXPECT_TRUE(diary.Tells("focus 1"));
    EXPECT_TRUE(Shows(screen, {100, 100}, kRed));
    EXPECT_TRUE(Shows(screen, {399, 299}, kRed));
    const RECT place{150, 120, 500, 370};
    main->SetPlacement({HostWindowState::Normal, place}, place);
    EXPECT_TRUE(Hides(screen, {110, 110}, kRed));
    main->SetPlacement({HostWindowState::Maximised, area}, place);
    EXPECT_TRUE(Shows(screen, {area.left, area.top}, kRed));
    main->SetPlacement({HostWindowState::Normal, place}, place);
    EXPECT_TRUE(Hides(screen, {area.left, area.top}, kRed));
    EXPECT_TRUE(Shows(screen, {place.left, place.top}, kRed));
    EXPECT_EQ(main->GetPlacement().state, HostWindowState::Normal);

    // Dialogs stay above their owner and go with it.
    auto other = screen.MakeWindow({.window = Named(2), .bounds = {300, 200, 600, 500}});
    Show(*other, Picture(300, 300, kGreen));
    EXPECT_TRUE(Shows(screen, {450, 300}, kGreen));
    auto dialog = screen.MakeWindow(
        {.window = Named(3), .bounds = {200, 150, 260, 190}, .owner = main.get(), .dialog = true});
    Show(*dialog, Picture(60, 40, kBlue));
    main->Present(Picture(350, 250, kRed).Rows(), {0, 0, 350, 250});
    dialog->TakeFocus();
    EXPECT_TRUE(diary.Tells("focus 3"));
    main->PlaceBelow(nullptr);
    EXPECT_TRUE(Shows(screen, {450, 300}, kRed));
    EXPECT_TRUE(Shows(screen, {220, 170}, kBlue));
    main->PlaceBelow(other.get());
    EXPECT_TRUE(Shows(screen, {450, 300}, kGreen));
    main->SetAboveAll(true);
    EXPECT_TRUE(Shows(screen, {450, 300}, kRed));
    other->PlaceBelow(nullptr);
    other->TakeFocus();
    EXPECT_TRUE(diary.Tells("focus 2"));
    EXPECT_TRUE(Shows(screen, {450, 300}, kRed));
    main->SetAboveAll(false);

    SetState(*main, HostWindowState::Minimised);
    EXPECT_TRUE(Shows(screen, {450, 300}, kGreen));
    EXPECT_TRUE(Hides(screen, {220, 170}, kBlue));
    SetState(*main, HostWindowState::Normal);
    EXPECT_TRUE(Shows(screen, {160, 130}, kRed));
    EXPECT_TRUE(Shows(screen, {220, 170}, kBlue));
    EXPECT_EQ(main->GetPlacement().state, HostWindowState::Normal);

    // Popups take no focus.
    dialog->TakeFocus();
    EXPECT_TRUE(diary.Tells("focus 3"));
    other->TakeFocus();
    EXPECT_TRUE(diary.Tells("focus 2"));
    auto menu = screen.MakeWindow(
        {.window = Named(4), .bounds = {550, 450, 700, 600}, .owner = other.get(), .popup = true});
    Show(*menu, Picture(150, 150, kBlue));
    EXPECT_TRUE(Shows(screen, {560, 460}, kBlue));
    EXPECT_TRUE(screen.CapturePointer(*menu));
    screen.MovePointer({20, 30});
    EXPECT_TRUE(diary.Tells("move 4 20,30"));
    screen.ReleasePointer();
    menu.reset();
    EXPECT_TRUE(Shows(screen, {560, 460}, kGreen));
    auto tip = screen.MakeWindow({.window = Named(5),
                                  .bounds = {550, 450, 700, 600},
                                  .owner = other.get(),
                                  .popup = true,
                                  .passed = true});
    Show(*tip, Picture(150, 150, kBlue));
    EXPECT_TRUE(Shows(screen, {560, 460}, kBlue));
    screen.MovePointer({570, 470});
    EXPECT_TRUE(diary.Tells("move 2 570,470"));
    tip.reset();

    // Managers give the focus to a dialog rather than to its owner.
    dialog.reset();
    other.reset();
    main->TakeFocus();
    EXPECT_TRUE(diary.Tells("focus 1"));
}

TEST(Windows, BehaveOnTheDesktopInMemory) {
    auto screen = Screen::MakeOffscreen({1024, 768});
    Diary diary;
    screen->SetListener(&diary);
    UseWindows(*screen, diary);
    screen->SetListener(nullptr);
}

TEST_F(OnDisplay, WindowsBehaveWithoutAManager) {
    UseWindows(*fScreen, fDiary);
}

TEST_F(OnDisplay, WindowsBehaveUnderAManager) {
    WindowManager manager;
    ASSERT_TRUE(manager.IsThere());
    UseWindows(*fScreen, fDiary);
}

TEST_F(OnDisplay, TellsOfALostDisplay) {
    auto window = fScreen->MakeWindow({.window = Named(1), .bounds = {0, 0, 50, 50}});
    fDisplay.Stop();
    EXPECT_TRUE(fDiary.Tells("lost"));
    Show(*window, Pattern(50, 50, 0));
}

}  // namespace
