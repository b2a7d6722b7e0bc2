// Combo boxes of the three kinds: their list, their field, and what they tell their parent.
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

using Numbers = std::vector<int>;

// A combo box at (10, 10), 200 pixels wide, with a button beneath its list.
struct ComboBoxTest : testing::Test {
    ComboBoxTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "combos";
        RegisterClass(&type);
        parent = CreateWindowEx(0, "combos", "", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, nullptr,
                                nullptr, nullptr, nullptr);
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
        button = CreateWindowEx(0, "BUTTON", "", WS_CHILD | WS_VISIBLE, 250, 10, 100, 30, parent,
                                reinterpret_cast<HMENU>(8), nullptr, nullptr);
    }
    ~ComboBoxTest() override {
        DestroyWindow(parent);
        Settle();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<ComboBoxTest*>(GetWindowLong(window, GWL_USERDATA));
        if (!test || message != WM_COMMAND)
            return DefWindowProc(window, message, wParam, lParam);
        if (LOWORD(wParam) == 8)
            test->clicks++;
        else
            test->codes.push_back(static_cast<SHORT>(HIWORD(wParam)));
        if (test->whenTold)
            test->whenTold();
        return 0;
    }

    void Make(DWORD style) {
        combo = CreateWindowEx(0, "COMBOBOX", "", WS_CHILD | WS_VISIBLE | WS_VSCROLL | style, 10,
                               10, 200, 120, parent, reinterpret_cast<HMENU>(7), nullptr, nullptr);
        for (const char* text : {"Cash", "Card", "Invoice", "Voucher"})
            Send(CB_ADDSTRING, 0, text);
        Take();
    }
    LRESULT Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(combo, message, wParam, lParam);
    }
    LRESULT Send(UINT message, WPARAM wParam, const void* data) const {
        return Send(message, wParam, reinterpret_cast<LPARAM>(data));
    }
    std::string GetText() const {
        char text[100] = "";
        GetWindowText(combo, text, sizeof text);
        return text;
    }
    bool IsOpen() const { return Send(CB_GETDROPPEDSTATE) != 0; }

    Numbers Take() {
        Settle();
        return std::exchange(codes, {});
    }
    Numbers Press(const Numbers& keys) {
        PressKeys(keys);
        return Take();
    }
    Numbers ClickAt(int x, int y) {
        Click({x, y});
        return Take();
    }

    // The arrow, and the rows of the open list.
    static constexpr POINT kArrow{200, 20};
    static POINT At(int row) { return {50, 41 + 18 * row}; }

    HWND parent, button, combo = nullptr;
    Numbers codes;
    int clicks = 0;
    std::function<void()> whenTold;
};

TEST_F(ComboBoxTest, HasTheWindowsOfItsKind) {
    const struct {
        DWORD type;
        int height;
        const char* classes;
    } cases[] = {{CBS_SIMPLE, 120, "EDIT COMBOLBOX "},
                 {CBS_DROPDOWN, 21, "EDIT "},
                 {CBS_DROPDOWNLIST, 21, ""}};
    for (auto& [type, height, classes] : cases) {
        Make(type);
        RECT frame;
        GetWindowRect(combo, &frame);
        EXPECT_EQ(frame.bottom - frame.top, height);
        std::string found;
        for (HWND child = GetWindow(combo, GW_CHILD); child;
             child = GetWindow(child, GW_HWNDNEXT)) {
            char name[20];
            GetClassName(child, name, sizeof name);
            found += std::string(name) + " ";
        }
        EXPECT_EQ(found, classes);
        const HWND edit = ChildWindowFromPoint(combo, {5, 5});
        EXPECT_EQ(edit == combo, type == CBS_DROPDOWNLIST);

        // What the program does is its own business.
        EXPECT_EQ(Send(CB_SETCURSEL, 2), 2);
        EXPECT_EQ(GetText(), "Invoice");
        EXPECT_EQ(Send(CB_SELECTSTRING, -1, "ca"), 0);
        EXPECT_EQ(GetText(), "Cash");
        EXPECT_EQ(Send(CB_SETCURSEL, -1), CB_ERR);
        EXPECT_EQ(GetText(), "");
        if (type != CBS_DROPDOWNLIST) {
            SetWindowText(combo, "Barter");
            EXPECT_EQ(GetText(), "Barter");
        }
        EXPECT_EQ(Take(), Numbers());
        DestroyWindow(combo);
    }
}

TEST_F(ComboBoxTest, TheListOpensAndClosesAsPeopleWant) {
    Make(CBS_DROPDOWNLIST);
    Send(CB_SETCURSEL, 1);
    const Numbers chosen{CBN_SELENDOK, CBN_CLOSEUP, CBN_SELCHANGE};
    const Numbers left{CBN_SELENDCANCEL, CBN_CLOSEUP};

    EXPECT_EQ(ClickAt(kArrow.x, kArrow.y), (Numbers{CBN_SETFOCUS, CBN_DROPDOWN}));
    EXPECT_TRUE(IsOpen());
    EXPECT_EQ(GetFocus(), combo);
    MovePointer(At(3).x, At(3).y);
    EXPECT_EQ(Take(), Numbers());
    EXPECT_EQ(Send(CB_GETCURSEL), 1) << "pointing is not choosing";
    EXPECT_EQ(ClickAt(At(2).x, At(2).y), chosen);
    EXPECT_EQ(GetText(), "Invoice");

    // Pressed on the arrow and released on an item.
    Drag(kArrow, At(0));
    Take();
    EXPECT_EQ(GetText(), "Cash");

    EXPECT_EQ(Press({VK_MENU, VK_DOWN}), Numbers{CBN_DROPDOWN});
    EXPECT_EQ(Press({VK_DOWN}), Numbers{CBN_SELCHANGE});
    EXPECT_EQ(GetText(), "Card");
    EXPECT_EQ(Press({VK_ESCAPE}), (Numbers{CBN_SELENDCANCEL, CBN_CLOSEUP, CBN_SELCHANGE}));
    EXPECT_EQ(GetText(), "Cash") << "as it was";
    Press({VK_F4});
    Press({VK_END});
    EXPECT_EQ(Press({VK_RETURN}), (Numbers{CBN_SELENDOK, CBN_CLOSEUP}));
    EXPECT_EQ(GetText(), "Voucher");
    EXPECT_EQ(Press({VK_UP}), (Numbers{CBN_SELENDOK, CBN_SELCHANGE}));
    Type("v");
    EXPECT_EQ(Take(), (Numbers{CBN_SELENDOK, CBN_SELCHANGE}));
    EXPECT_EQ(GetText(), "Voucher");

    // A click elsewhere counts there, too; one on the field only closes.
    Press({VK_F4});
    EXPECT_EQ(ClickAt(60, 20), left);
    EXPECT_FALSE(IsOpen());
    Press({VK_F4});
    Numbers heard = left;
    heard.push_back(CBN_KILLFOCUS);
    EXPECT_EQ(ClickAt(300, 20), heard);
    EXPECT_EQ(clicks, 1);
    SetFocus(combo);
    Press({VK_F4});
    SetFocus(button);
    EXPECT_EQ(Take(), heard);
    EXPECT_FALSE(IsOpen());
    EXPECT_EQ(GetText(), "Voucher");

    // What the keys have chosen stays, and programs hear that.
    SetFocus(combo);
    Press({VK_F4});
    Press({VK_UP});
    SetFocus(button);
    EXPECT_EQ(Take(), (Numbers{CBN_SELENDOK, CBN_CLOSEUP, CBN_KILLFOCUS}));
}

TEST_F(ComboBoxTest, ItStaysClosedWhenTheProgramDisablesOrHidesItInstead) {
    Make(CBS_DROPDOWNLIST);
    SetFocus(combo);
    whenTold = [&] { EnableWindow(combo, FALSE); };
    Press({VK_F4});
    EXPECT_FALSE(IsOpen());
    whenTold = nullptr;
    EnableWindow(combo, TRUE);
    SetFocus(combo);
    whenTold = [&] { ShowWindow(combo, SW_HIDE); };
    Press({VK_F4});
    EXPECT_FALSE(IsOpen());
    EXPECT_FALSE(GetCapture());
}

TEST_F(ComboBoxTest, ItemsMayGoWhileTheListIsOpen) {
    Make(CBS_DROPDOWNLIST);
    Send(CB_SETCURSEL, 2);
    SetFocus(combo);
    Press({VK_F4});
    Send(CB_DELETESTRING, 0);
    EXPECT_EQ(GetText(), "Invoice");
    Press({VK_DOWN, VK_ESCAPE});
    EXPECT_EQ(GetText(), "Invoice") << "as it was";
    Press({VK_F4});
    Send(CB_DELETESTRING, 1);
    EXPECT_EQ(Send(CB_GETCURSEL), CB_ERR);
    Send(CB_SETCURSEL, 0);
    Press({VK_ESCAPE});
    EXPECT_EQ(Send(CB_GETCURSEL), 0) << "the program has chosen it";
}

TEST_F(ComboBoxTest, TypedTextIsNoItemAnyMore) {
    Make(CBS_DROPDOWN);
    Send(CB_SETCURSEL, 1);
    SetFocus(combo);
    EXPECT_EQ(Take(), Numbers{CBN_SETFOCUS});
    Type("In");
    EXPECT_EQ(Take(), (Numbers{CBN_EDITUPDATE, CBN_EDITCHANGE, CBN_EDITUPDATE, CBN_EDITCHANGE}));
    EXPECT_EQ(GetText(), "In") << "the text was selected";
    EXPECT_EQ(Send(CB_GETCURSEL), CB_ERR);
    EXPECT_EQ(Press({VK_MENU, VK_DOWN}), Numbers{CBN_DROPDOWN});
    EXPECT_EQ(Press({VK_ESCAPE}), (Numbers{CBN_SELENDCANCEL, CBN_CLOSEUP}));
    Press({VK_F4, VK_DOWN, VK_ESCAPE});
    EXPECT_EQ(GetText(), "In");
    Press({VK_MENU, VK_DOWN});
    EXPECT_EQ(Press({VK_RETURN}), (Numbers{CBN_SELENDOK, CBN_CLOSEUP, CBN_SELCHANGE}));
    EXPECT_EQ(GetText(), "Invoice") << "the list was opened at what begins so";
    EXPECT_EQ(Send(CB_GETEDITSEL), MAKELONG(0, 7));
    Type("vo");
    Take();
    EXPECT_EQ(Press({VK_DOWN}), (Numbers{CBN_SELENDOK, CBN_SELCHANGE}));
    EXPECT_EQ(GetText(), "Voucher") << "an arrow completes it";
    Type("x");
    Take();
    EXPECT_EQ(Press({VK_DOWN}), Numbers{CBN_DROPDOWN}) << "nothing begins so";
    Press({VK_RETURN});
    EXPECT_EQ(GetText(), "x");
    EXPECT_EQ(ClickAt(300, 20), Numbers{CBN_KILLFOCUS});
}

TEST_F(ComboBoxTest, ASimpleOneShowsItsListAlways) {
    Make(CBS_SIMPLE);
    EXPECT_EQ(ClickAt(At(2).x, At(2).y), (Numbers{CBN_SETFOCUS, CBN_SELENDOK, CBN_SELCHANGE}));
    EXPECT_EQ(GetText(), "Invoice");
    EXPECT_EQ(Press({VK_UP}), (Numbers{CBN_SELENDOK, CBN_SELCHANGE}));
    EXPECT_EQ(GetText(), "Card");
    Type("x");
    Take();
    EXPECT_EQ(Press({VK_DOWN}), (Numbers{CBN_SELENDOK, CBN_SELCHANGE})) << "also from other texts";
    DoubleClick(At(0));
    EXPECT_EQ(Take(), (Numbers{CBN_SELENDOK, CBN_SELCHANGE, CBN_DBLCLK}));
}

TEST(ComboBoxInDialog, HasReturnAndEscapeWhileItIsOpen) {
    static std::string commands;
    const HWND dialog = CreateDialogParam(
        GetModuleHandle(nullptr), "Payment", nullptr,
        [](HWND, UINT message, WPARAM wParam, LPARAM) -> INT_PTR {
            if (message == WM_COMMAND && !HIWORD(wParam))
                commands += std::to_string(wParam) + " ";
            return message == WM_INITDIALOG;
        },
        0);
    auto press = [&](const Numbers& keys) {
        PressKeys(keys);
        MSG message;
        while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
            if (!IsDialogMessage(dialog, &message)) {
                TranslateMessage(&message);
                DispatchMessage(&message);
            }
    };
    auto isAt = [&](int id) {
        const HWND control = GetDlgItem(dialog, id);
        return GetFocus() == control || IsChild(control, GetFocus());
    };
    for (int id : {101, 102}) {
        const HWND combo = GetDlgItem(dialog, id);
        SendMessage(combo, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>("Cash"));
        auto isOpen = [&] { return SendMessage(combo, CB_GETDROPPEDSTATE, 0, 0) != 0; };
        EXPECT_TRUE(isAt(id));
        press({VK_F4});
        press({VK_DOWN});
        EXPECT_TRUE(isOpen());
        press({VK_RETURN});
        EXPECT_FALSE(isOpen());
        EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), 0);
        press({VK_F4});
        press({VK_ESCAPE});
        EXPECT_FALSE(isOpen());
        EXPECT_EQ(commands, "");
        press({VK_F4});
        press({VK_TAB});
        EXPECT_FALSE(isOpen());
    }
    EXPECT_TRUE(isAt(103));
    press({VK_SHIFT, VK_TAB});
    press({VK_SHIFT, VK_TAB});
    EXPECT_TRUE(isAt(101));
    press({VK_RETURN});
    press({VK_ESCAPE});
    EXPECT_EQ(commands, "1 2 ");
    DestroyWindow(dialog);
}

TEST_F(ComboBoxTest, HandlersMayDestroyIt) {
    for (DWORD type : {CBS_DROPDOWN, CBS_DROPDOWNLIST})
        for (int code : {CBN_DROPDOWN, CBN_SELENDOK, CBN_CLOSEUP, CBN_SELCHANGE}) {
            Make(type);
            whenTold = [&] {
                if (!codes.empty() && codes.back() == code)
                    DestroyWindow(combo);
            };
            Click(kArrow);
            Settle();
            Click(At(1));
            Take();
            EXPECT_FALSE(IsWindow(combo)) << code;
            EXPECT_FALSE(GetCapture());
        }
    // The list goes with it.
    whenTold = nullptr;
    Make(CBS_DROPDOWN);
    Send(CB_SHOWDROPDOWN, true);
    EXPECT_TRUE(FindWindow("COMBOLBOX", nullptr));
    DestroyWindow(parent);
    EXPECT_FALSE(FindWindow("COMBOLBOX", nullptr));
}

}  // namespace
