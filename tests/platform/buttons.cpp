// BUTTON and STATIC.
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "pictures.h"
#include "testing.h"

using namespace testing_platform;

namespace {

using Codes = std::vector<int>;

struct ButtonTest : testing::Test {
    ButtonTest() {
        WNDCLASS type{};
        type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
            auto* test = reinterpret_cast<ButtonTest*>(GetWindowLong(window, GWL_USERDATA));
            if (message == WM_COMMAND && test) {
                test->codes.push_back(HIWORD(wParam));
                if (test->whenTold)
                    test->whenTold();
            }
            if (message == WM_DRAWITEM && test)
                test->drawn = *reinterpret_cast<DRAWITEMSTRUCT*>(lParam);
            return DefWindowProc(window, message, wParam, lParam);
        };
        type.lpszClassName = "buttons";
        type.hbrBackground = GetSysColorBrush(COLOR_BTNFACE);
        RegisterClass(&type);
        parent = CreateWindowEx(0, "buttons", "", WS_POPUP | WS_VISIBLE, 10, 10, kWidth, kHeight,
                                nullptr, nullptr, nullptr, nullptr);
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
        Settle();
    }
    ~ButtonTest() override {
        DestroyWindow(parent);
        Settle();
    }

    HWND Add(const char* type, const char* text, DWORD style, int width = 90, int height = 30) {
        if (x + width > kWidth) {
            x = 8;
            y += 38;
        }
        const HWND control = CreateWindowEx(0, type, text, WS_CHILD | WS_VISIBLE | style, x, y,
                                            width, height, parent, nullptr, nullptr, nullptr);
        x += width + 8;
        return control;
    }
    static LRESULT Send(HWND control, UINT message, WPARAM wParam = 0, HANDLE picture = nullptr) {
        return SendMessage(control, message, wParam, reinterpret_cast<LPARAM>(picture));
    }
    static POINT MiddleOf(HWND control) {
        RECT place;
        GetWindowRect(control, &place);
        return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    }
    Codes Take() {
        Settle();
        return std::exchange(codes, {});
    }

    static constexpr int kWidth = 500, kHeight = 200;
    HWND parent;
    int x = 8, y = 8;
    Codes codes;
    std::function<void()> whenTold;
    DRAWITEMSTRUCT drawn{};
};

TEST_F(ButtonTest, TheCheckChangesBeforeTheClickIsTold) {
    struct {
        DWORD style;
        std::vector<LRESULT> checks;
    } const cases[] = {
        {BS_AUTOCHECKBOX, {1, 0, 1}}, {BS_AUTO3STATE, {1, 2, 0}}, {BS_AUTORADIOBUTTON, {1, 1, 1}},
        {BS_CHECKBOX, {0, 0, 0}},     {BS_3STATE, {0, 0, 0}},     {BS_PUSHBUTTON, {0, 0, 0}},
    };
    for (auto& [style, checks] : cases) {
        const HWND button = Add("BUTTON", "&Paid", style);
        std::vector<LRESULT> told;
        whenTold = [&] { told.push_back(Send(button, BM_GETCHECK)); };
        Click(MiddleOf(button));
        Settle();
        PressKeys({VK_SPACE});
        Settle();
        Send(button, BM_CLICK);
        EXPECT_EQ(told, checks) << style;
        EXPECT_EQ(Take(), (Codes{BN_CLICKED, BN_CLICKED, BN_CLICKED}));
        Send(button, BM_SETCHECK, BST_INDETERMINATE);
        const bool hasThird = style == BS_AUTO3STATE || style == BS_3STATE;
        EXPECT_EQ(Send(button, BM_GETCHECK), style == BS_PUSHBUTTON ? 0 : hasThird ? 2 : 1);
    }
    EXPECT_EQ(Take(), Codes()) << "only persons are told of";
}

TEST_F(ButtonTest, OnlyOneOptionOfAGroupIsChosen) {
    HWND options[5];
    for (int i = 0; i < 5; i++)
        options[i] = Add("BUTTON", "", BS_AUTORADIOBUTTON | (i == 0 || i == 3 ? WS_GROUP : 0));
    for (int chosen : {1, 4, 2}) {
        Click(MiddleOf(options[chosen]));
        Settle();
    }
    EnableWindow(options[2], false);
    Click(MiddleOf(options[0]));
    Settle();
    std::string checks;
    for (HWND option : options)
        checks += std::to_string(Send(option, BM_GETCHECK));
    EXPECT_EQ(checks, "10001");
}

TEST_F(ButtonTest, GroupsShowWhatLiesBeneath) {
    auto colorAt = [&](int x, int y) {
        Settle();
        const HDC dc = GetDCEx(parent, nullptr, 0);  // children included
        const COLORREF color = GetPixel(dc, x, y);
        ReleaseDC(parent, dc);
        return color;
    };
    auto readText = [&] {
        Settle();
        std::vector<COLORREF> pixels;
        const HDC dc = GetDCEx(parent, nullptr, 0);
        for (int i = 0; i < 50 * 14; i++)
            pixels.push_back(GetPixel(dc, 16 + i % 50, 10 + i / 50));
        ReleaseDC(parent, dc);
        return pixels;
    };
    const COLORREF face = GetSysColor(COLOR_BTNFACE);
    for (DWORD clipping : {DWORD{0}, WS_CLIPCHILDREN}) {
        SetWindowLong(parent, GWL_STYLE, static_cast<LONG_PTR>(WS_POPUP | WS_VISIBLE | clipping));
        const HWND group = CreateWindowEx(0, "BUTTON", "Group", WS_CHILD | WS_VISIBLE | BS_GROUPBOX,
                                          10, 10, 200, 150, parent, nullptr, nullptr, nullptr);
        const HWND inside = CreateWindowEx(0, "STATIC", "", WS_CHILD | WS_VISIBLE | SS_BLACKRECT,
                                           50, 50, 20, 20, parent, nullptr, nullptr, nullptr);
        EXPECT_EQ(colorAt(60, 60), GetSysColor(COLOR_WINDOWFRAME));
        SetWindowPos(inside, nullptr, 50, 90, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
        EXPECT_EQ(colorAt(60, 60), face);
        EXPECT_EQ(colorAt(60, 100), GetSysColor(COLOR_WINDOWFRAME));
        ShowWindow(inside, SW_HIDE);
        EXPECT_EQ(colorAt(60, 100), face);
        const auto text = readText();
        InvalidateRect(group, nullptr, false);
        EXPECT_EQ(readText(), text) << "it doesn't become bolder";
        DestroyWindow(group);
    }
}

TEST_F(ButtonTest, SomeTellOfDoubleClicksAndFocus) {
    const struct {
        DWORD style;
        Codes codes;
    } cases[] = {
        {BS_PUSHBUTTON, {BN_CLICKED, BN_CLICKED}},
        {BS_OWNERDRAW, {BN_CLICKED, BN_DOUBLECLICKED}},
        {BS_RADIOBUTTON, {BN_CLICKED, BN_DOUBLECLICKED}},
        {BS_NOTIFY, {BN_SETFOCUS, BN_CLICKED, BN_DOUBLECLICKED, BN_KILLFOCUS}},
    };
    for (auto& each : cases) {
        DoubleClick(MiddleOf(Add("BUTTON", "", each.style)));
        Settle();
        SetFocus(parent);
        EXPECT_EQ(Take(), each.codes) << each.style;
    }
}

TEST_F(ButtonTest, PressesThatDontEndOnItAreNoClicks) {
    const HWND button = Add("BUTTON", "", 0), other = Add("BUTTON", "", BS_NOTIFY);
    const POINT place = MiddleOf(button);
    Drag(place, MiddleOf(other));
    EXPECT_EQ(Take(), Codes());
    EXPECT_EQ(Send(button, BM_GETSTATE), BST_FOCUS);
    MovePointer(place.x, place.y);
    PressButton(VK_LBUTTON);
    Settle();
    EXPECT_EQ(Send(button, BM_GETSTATE), BST_FOCUS | BST_PUSHED);
    EnableWindow(button, false);
    ReleaseButton(VK_LBUTTON);
    EXPECT_EQ(Take(), Codes());
    EXPECT_EQ(Send(button, BM_GETSTATE) & BST_PUSHED, 0);

    // The control that loses the focus takes it back, and the person has clicked a message away
    // meanwhile.
    SetFocus(other);
    EnableWindow(button, true);
    Take();
    whenTold = [&] {
        if (codes.back() == BN_KILLFOCUS)
            SetFocus(other);
    };
    Click(place);
    Settle();
    EXPECT_EQ(GetFocus(), other);
    EXPECT_EQ(GetCapture(), nullptr);
    whenTold = nullptr;
    EXPECT_EQ(Take(), (Codes{BN_KILLFOCUS, BN_SETFOCUS}));

    whenTold = [&] { DestroyWindow(button); };
    Click(place);
    Settle();
    EXPECT_FALSE(IsWindow(button));
}

TEST_F(ButtonTest, LooksPointedAtOnlyWhileItTakesThePointer) {
    const HWND button = Add("BUTTON", "Open", 0);
    const POINT middle = MiddleOf(button), face{middle.x - 40, middle.y};
    MovePointer(0, 0);
    Settle();
    const COLORREF plain = GetSeenPixel(face);
    MovePointer(middle.x, middle.y);
    Settle();
    EXPECT_NE(GetSeenPixel(face), plain);
    EnableWindow(parent, false);  // as dialogs do, wherever they are
    Settle();
    EXPECT_EQ(GetSeenPixel(face), plain);
    EnableWindow(parent, true);
    MovePointer(middle.x + 1, middle.y);
    Settle();
    EXPECT_NE(GetSeenPixel(face), plain);
}

TEST_F(ButtonTest, IsDrawnByItsProgram) {
    const HWND button = Add("BUTTON", "", BS_OWNERDRAW, 40, 20);
    auto state = [&] {
        drawn.itemState = ~0U;
        Settle();
        return drawn.itemState;
    };
    EXPECT_EQ(state(), 0u);
    EXPECT_EQ(drawn.CtlType, ODT_BUTTON);
    EXPECT_EQ(drawn.hwndItem, button);
    EXPECT_EQ(drawn.rcItem.right, 40);
    SetFocus(button);
    EXPECT_EQ(state(), ODS_FOCUS);
    Send(button, BM_SETSTATE, true);
    EXPECT_EQ(state(), ODS_FOCUS | ODS_SELECTED);
    EnableWindow(button, false);
    EXPECT_TRUE(state() & ODS_DISABLED);
}

// A picture of a red square in a white one.
struct Square {
    Square() : drawing(16, 16) {
        const RECT inner{3, 3, 13, 13};
        const HBRUSH red = CreateSolidBrush(RGB(200, 30, 30));
        FillRect(drawing, &inner, red);
        DeleteObject(red);
        SelectObject(drawing, GetStockObject(WHITE_BRUSH));
        bitmap = CreateBitmap(16, 16, 1, 32, drawing.GetPixels().data());
    }
    ~Square() { DeleteObject(bitmap); }
    Drawing drawing;
    HBITMAP bitmap;
};

TEST_F(ButtonTest, StaticsTakeTheSizeOfTheirPictures) {
    const Square square;
    const HICON icon = LoadIcon(nullptr, IDI_QUESTION);
    const HWND control = Add("STATIC", "", SS_BITMAP | WS_BORDER, 90, 30);
    auto size = [&] {
        RECT area;
        GetClientRect(control, &area);
        return std::pair<int, int>(area.right, area.bottom);
    };
    EXPECT_EQ(Send(control, STM_SETIMAGE, IMAGE_ICON, icon), 0);
    EXPECT_EQ(size(), std::pair(88, 28)) << "what isn't drawn has no size";
    EXPECT_EQ(Send(control, STM_SETIMAGE, IMAGE_BITMAP, square.bitmap),
              reinterpret_cast<LRESULT>(icon));
    EXPECT_EQ(size(), std::pair(16, 16));
    EXPECT_EQ(Send(control, STM_GETIMAGE, IMAGE_BITMAP), reinterpret_cast<LRESULT>(square.bitmap));
    EXPECT_EQ(Send(control, STM_GETIMAGE, IMAGE_ICON), 0);
    SetWindowLong(control, GWL_STYLE, WS_CHILD | WS_VISIBLE | WS_BORDER | SS_ICON);
    Send(control, STM_SETICON, reinterpret_cast<WPARAM>(icon));
    EXPECT_EQ(size(), std::pair(32, 32));
    EXPECT_EQ(Send(control, STM_GETICON), reinterpret_cast<LRESULT>(icon));
    SetWindowLong(control, GWL_STYLE,
                  WS_CHILD | WS_VISIBLE | WS_BORDER | SS_BITMAP | SS_CENTERIMAGE);
    Send(control, STM_SETIMAGE, IMAGE_BITMAP, square.bitmap);
    EXPECT_EQ(size(), std::pair(32, 32));
}

TEST_F(ButtonTest, StaticsTellOfClicksWhenTheyShall) {
    const HWND control = Add("STATIC", "", SS_NOTIFY);
    DoubleClick(MiddleOf(control));
    EXPECT_EQ(Take(), (Codes{STN_CLICKED, STN_DBLCLK}));
    SetWindowLong(control, GWL_STYLE, WS_CHILD | WS_VISIBLE);
    DoubleClick(MiddleOf(control));
    EXPECT_EQ(Take(), Codes());
}

TEST_F(ButtonTest, PicturesAndTextsStandWhereTheirStylesSay) {
    const Square square;
    const HICON icon = LoadIcon(nullptr, IDI_ASTERISK);
    for (DWORD style : {DWORD{0}, BS_LEFT | BS_TOP, BS_RIGHT | BS_BOTTOM, WS_DISABLED})
        Send(Add("BUTTON", "", BS_BITMAP | style, 60), BM_SETIMAGE, IMAGE_BITMAP, square.bitmap);
    for (DWORD style : {DWORD{0}, WS_DISABLED})
        Send(Add("BUTTON", "", BS_ICON | style, 60, 36), BM_SETIMAGE, IMAGE_ICON, icon);
    Add("BUTTON", "Left", BS_LEFT);
    Add("BUTTON", "Right below", BS_RIGHT | BS_BOTTOM);
    Add("BUTTON", "Much longer than it", 0);
    Add("BUTTON", "Two lines in\nthe middle", BS_MULTILINE);
    const HWND down = Add("BUTTON", "Down", BS_AUTOCHECKBOX | BS_PUSHLIKE, 60);
    Send(down, BM_SETCHECK, 1);
    Add("BUTTON", "&Box at the right", BS_AUTOCHECKBOX | BS_LEFTTEXT | BS_RIGHT, 120);
    Add("BUTTON", "A text that goes on\nin a second line", BS_AUTOCHECKBOX | BS_MULTILINE, 120);
    const HWND focused = Add("BUTTON", "Focused", BS_AUTORADIOBUTTON, 80);
    Send(Add("BUTTON", "", BS_AUTOCHECKBOX | BS_BITMAP, 60), BM_SETIMAGE, IMAGE_BITMAP,
         square.bitmap);
    for (DWORD style :
         {SS_LEFT, SS_CENTER, SS_RIGHT, SS_LEFTNOWORDWRAP, SS_CENTER | SS_CENTERIMAGE, SS_NOPREFIX})
        Add("STATIC", "The &text of a label", style, 66);
    for (DWORD style : {SS_BLACKRECT, SS_GRAYRECT, SS_WHITERECT, SS_BLACKFRAME, SS_GRAYFRAME,
                        SS_WHITEFRAME, SS_ETCHEDFRAME, SS_ETCHEDHORZ, SS_ETCHEDVERT})
        Add("STATIC", "", style, 30);
    Send(Add("STATIC", "", SS_BITMAP | SS_CENTERIMAGE, 30), STM_SETIMAGE, IMAGE_BITMAP,
         square.bitmap);
    Settle();
    SetFocus(focused);
    Settle();
    Drawing all(kWidth, kHeight);
    const HDC dc = GetDCEx(parent, nullptr, DCX_WINDOW);
    BitBlt(all, 0, 0, kWidth, kHeight, dc, 0, 0, SRCCOPY);
    ReleaseDC(parent, dc);
    EXPECT_TRUE(all.IsStoredAs("buttons"));
}

}  // namespace
