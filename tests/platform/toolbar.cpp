// Toolbars: how they wrap, what their buttons do, and how a person changes them.
#include <cstring>

#include "commctrl.h"
#include "listener.h"

using namespace testing_platform;

namespace {

constexpr int kWidth = 24, kGap = 8;  // of buttons and separators

// Buttons have letters as their commands, and a separator is "|": "ab|c".
struct ToolbarTest : Listener {
    HWND Make(DWORD style, const std::string& buttons, int width = 200) {
        Listener::Make("ToolbarWindow32", CCS_NORESIZE | CCS_NODIVIDER | style, width, 60);
        EXPECT_EQ(AddStrip(IDB_STD_SMALL_COLOR), 0);
        for (char name : buttons)
            Insert(-1, name);
        return control;
    }
    LRESULT AddStrip(UINT_PTR id) const {
        const TBADDBITMAP strip{HINST_COMMCTRL, id};
        return Send(TB_ADDBITMAP, 0, &strip);
    }
    static TBBUTTON Describe(char name, BYTE style = TBSTYLE_BUTTON) {
        const bool isGap = name == '|';
        TBBUTTON button{};
        button.iBitmap = isGap ? 0 : name - 'a';
        button.idCommand = isGap ? 0 : name;
        button.fsState = TBSTATE_ENABLED;
        button.fsStyle = isGap ? TBSTYLE_SEP : style;
        button.iString = -1;
        return button;
    }
    void Insert(int index, char name, BYTE style = TBSTYLE_BUTTON) const {
        const TBBUTTON button = Describe(name, style);
        EXPECT_TRUE(Send(TB_INSERTBUTTON, index, &button));
    }

    // What is on it, with "/" where a row ends.
    std::string Show() const {
        std::string all;
        TBBUTTON button;
        for (int i = 0; Send(TB_GETBUTTON, i, &button); i++)
            all += std::string(1, button.idCommand ? button.idCommand : '|') +
                   (button.fsState & TBSTATE_WRAP ? "/" : "");
        return all;
    }
    std::string ShowChecked() const {
        std::string all;
        for (char name = 'a'; name <= 'z'; name++)
            if (Send(TB_ISBUTTONCHECKED, name))
                all += name;
        return all;
    }
    RECT GetPlace(int index) const {
        RECT place{};
        EXPECT_TRUE(Send(TB_GETITEMRECT, index, &place));
        return place;
    }
    POINT At(char name) const {
        const RECT place = GetPlace(static_cast<int>(Send(TB_COMMANDTOINDEX, name)));
        return {10 + (place.left + place.right) / 2, 10 + (place.top + place.bottom) / 2};
    }
    std::string Press(char name) {
        Click(At(name));
        return Take();
    }

    // What the toolbar told, with the places that it told of.
    std::string told;
    void Note(LRESULT mayInsert = true) {
        answer = [=, this](UINT message, WPARAM, LPARAM lParam) -> LRESULT {
            const auto& record = *reinterpret_cast<const NMTOOLBAR*>(lParam);
            if (message != WM_NOTIFY)
                return 0;
            static const std::pair<UINT, const char*> kNames[] = {
                {TBN_BEGINDRAG, "begin"},       {TBN_ENDDRAG, "end"},
                {TBN_QUERYDELETE, "delete?"},   {TBN_QUERYINSERT, "insert?"},
                {TBN_TOOLBARCHANGE, "changed"},
            };
            for (const auto& [code, name] : kNames)
                if (record.hdr.code == code)
                    told += name + std::to_string(record.iItem) + " ";
            return record.hdr.code != TBN_QUERYINSERT || mayInsert;
        };
    }
};

TEST_F(ToolbarTest, WrapToTheirWidth) {
    Make(TBSTYLE_WRAPABLE, "ab|cd");
    const struct {
        int width;
        const char* rows;
    } cases[] = {
        {4 * kWidth + kGap, "ab|cd"}, {4 * kWidth + kGap - 1, "ab|c/d"}, {2 * kWidth, "ab|/cd"},
        {kWidth, "a/b|/c/d"},         {kWidth - 1, "a/b|/c/d"},          {300, "ab|cd"},
    };
    for (const auto& [width, rows] : cases) {
        SetWindowPos(control, nullptr, 0, 0, width, 60, SWP_NOMOVE | SWP_NOZORDER);
        EXPECT_EQ(Show(), rows) << width;
    }

    // The program's own row ends stay, and hidden buttons need no room.
    EXPECT_TRUE(Send(TB_SETSTATE, 'a', TBSTATE_ENABLED | TBSTATE_WRAP));
    EXPECT_EQ(Show(), "a/b|cd");
    EXPECT_EQ(GetPlace(1).left, 0);
    EXPECT_EQ(GetPlace(1).top, GetPlace(0).bottom);
    EXPECT_TRUE(Send(TB_HIDEBUTTON, 'b', true));
    EXPECT_EQ(GetPlace(3).left, kGap);
    RECT none;
    EXPECT_FALSE(Send(TB_GETITEMRECT, 1, &none));
    EXPECT_FALSE(Send(TB_GETITEMRECT, 5, &none));
}

TEST_F(ToolbarTest, TakeTheirPlaceInTheParent) {
    Listener::Make("ToolbarWindow32", TBSTYLE_WRAPABLE | CCS_TOP | CCS_NODIVIDER, 50, 50);
    for (int i = 0; i < 20; i++)
        Insert(-1, static_cast<char>('a' + i));
    auto getPlace = [&] {
        RECT place;
        GetWindowRect(control, &place);
        return std::to_string(place.left) + " " + std::to_string(place.top) + " " +
               std::to_string(place.right) + " " + std::to_string(place.bottom);
    };
    Send(TB_AUTOSIZE);
    EXPECT_EQ(getPlace(), "0 0 400 47");
    SetWindowLong(control, GWL_STYLE, GetWindowLong(control, GWL_STYLE) | CCS_BOTTOM);
    Send(TB_AUTOSIZE);
    EXPECT_EQ(getPlace(), "0 253 400 300");
}

TEST_F(ToolbarTest, TellOfTheirButtons) {
    Make(0, "ab|c");
    int command = 0;
    answer = [&](UINT, WPARAM wParam, LPARAM lParam) {
        command = LOWORD(wParam);
        EXPECT_EQ(reinterpret_cast<HWND>(lParam), control);
        return 0;
    };
    EXPECT_EQ(Press('b'), "command:0");
    EXPECT_EQ(command, 'b');

    // Only where the button is let go on the same one that it was pressed on.
    const POINT a = At('a'), b = At('b');
    MovePointer(a.x, a.y);
    PressButton(VK_LBUTTON);
    Settle();
    EXPECT_TRUE(Send(TB_ISBUTTONPRESSED, 'a'));
    MovePointer(b.x, b.y);
    Settle();
    EXPECT_FALSE(Send(TB_ISBUTTONPRESSED, 'a'));
    EXPECT_FALSE(Send(TB_ISBUTTONPRESSED, 'b'));
    ReleaseButton(VK_LBUTTON);
    EXPECT_EQ(Take(), "");
    EXPECT_EQ(GetCapture(), nullptr);

    EXPECT_TRUE(Send(TB_ENABLEBUTTON, 'b', false));
    EXPECT_EQ(Press('b'), "");
    EXPECT_FALSE(Send(TB_ENABLEBUTTON, 'x', true));
    EXPECT_FALSE(Send(TB_ISBUTTONENABLED, 'x'));
    EXPECT_EQ(Send(TB_COMMANDTOINDEX, 'x'), -1);
}

TEST_F(ToolbarTest, CheckOneButtonOfAGroup) {
    Make(0, "a|");
    for (char name : {'b', 'c', 'd'})
        Insert(-1, name, TBSTYLE_CHECKGROUP);
    Insert(-1, 'e', TBSTYLE_CHECK);
    const std::pair<char, const char*> presses[] = {{'b', "b"},  {'d', "d"},  {'d', "d"},
                                                    {'e', "de"}, {'c', "ce"}, {'e', "c"}};
    for (const auto& [name, checked] : presses) {
        EXPECT_EQ(Press(name), "command:0");
        EXPECT_EQ(ShowChecked(), checked);
    }
    EXPECT_TRUE(Send(TB_CHECKBUTTON, 'b', true));
    EXPECT_EQ(ShowChecked(), "b");
}

TEST_F(ToolbarTest, HandlersMayTakeThingsAway) {
    Make(CCS_ADJUSTABLE, "abc");
    answer = [&](UINT, WPARAM, LPARAM) { return Send(TB_DELETEBUTTON, 0); };
    EXPECT_EQ(Press('a'), "command:0");
    EXPECT_EQ(Show(), "bc");
    PressKey(VK_SHIFT);
    Drag(At('b'), At('c'));
    ReleaseKey(VK_SHIFT);
    Take();
    EXPECT_LE(Show().size(), 1u);
    for (UINT when : {TBN_BEGINDRAG, TBN_QUERYDELETE, TBN_QUERYINSERT, TBN_TOOLBARCHANGE}) {
        DestroyWindow(control);
        Make(CCS_ADJUSTABLE, "abc");
        answer = [&](UINT, WPARAM, LPARAM lParam) {
            if (reinterpret_cast<const NMHDR*>(lParam)->code == when)
                DestroyWindow(control);
            return 1;
        };
        PressKey(VK_SHIFT);
        Drag(At('a'), At('c'));
        ReleaseKey(VK_SHIFT);
        Take();
        EXPECT_FALSE(IsWindow(control)) << static_cast<int>(when);
    }
}

TEST_F(ToolbarTest, ButtonsMoveByShiftAndADrag) {
    Make(CCS_ADJUSTABLE, "ab|c");
    Note();
    auto drag = [&](POINT from, POINT to) {
        PressKey(VK_SHIFT);
        Drag(from, to);
        ReleaseKey(VK_SHIFT);
        Settle();
        return std::exchange(told, {});
    };
    auto rightOf = [&](char name) { return POINT{At(name).x + kWidth / 4, At(name).y}; };
    EXPECT_EQ(drag(At('a'), rightOf('c')), "begin0 delete?0 insert?4 changed3 end3 ");
    EXPECT_EQ(Show(), "b|ca");
    EXPECT_EQ(drag(At('b'), rightOf('b')), "begin0 delete?0 end0 ") << "it stays where it is";
    EXPECT_EQ(drag(At('c'), {390, 290}), "begin2 delete?2 changed-1 end-1 ");
    EXPECT_EQ(Show(), "b|a");
    Note(false);
    EXPECT_EQ(drag(At('b'), rightOf('a')), "begin0 delete?0 insert?3 end0 ");
    EXPECT_EQ(Show(), "b|a");
    Drag(At('b'), rightOf('a'));
    Settle();
    EXPECT_EQ(told, "") << "without Shift";
}

// The person sees the dialog; the program has the buttons a to d, and the toolbar is "ab|c".
TEST_F(ToolbarTest, ADialogOffersTheOtherButtons) {
    static constexpr const char* kTexts[] = {"Ann", "Bob", "Cyd", "Dan"};
    Make(CCS_ADJUSTABLE, "ab|c");
    answer = [&](UINT, WPARAM, LPARAM lParam) -> LRESULT {
        auto& record = *reinterpret_cast<NMTOOLBAR*>(lParam);
        switch (record.hdr.code) {
        case TBN_BEGINADJUST: told += "begin "; return 0;
        case TBN_ENDADJUST: told += "end "; return 0;
        case TBN_TOOLBARCHANGE: told += Show() + " "; return 0;
        case TBN_RESET:
            while (Send(TB_DELETEBUTTON, 0))
                continue;
            Insert(0, 'd');
            return 0;
        case TBN_GETBUTTONINFO:
            if (record.iItem > 3)
                return FALSE;
            record.tbButton = Describe(static_cast<char>('a' + record.iItem));
            std::strcpy(record.pszText, kTexts[record.iItem]);
            return TRUE;
        case TBN_QUERYDELETE: return record.tbButton.idCommand != 'a';
        default: return TRUE;
        }
    };

    constexpr int kAvailable = 100, kChosen = 101;
    HWND dialog = nullptr;
    auto list = [&](int id) {
        std::string all;
        const int count = static_cast<int>(SendDlgItemMessage(dialog, id, LB_GETCOUNT, 0, 0));
        for (int i = 0; i < count; i++) {
            char text[100];
            SendDlgItemMessage(dialog, id, LB_GETTEXT, i, reinterpret_cast<LPARAM>(text));
            all += std::string(text).substr(0, 3) + " ";
        }
        return all;
    };
    auto press = [&](const char* text) {
        const HWND button = FindWindowEx(dialog, nullptr, "BUTTON", text);
        if (!IsWindowEnabled(button))
            return false;
        SendMessage(button, BM_CLICK, 0, 0);
        return true;
    };
    auto choose = [&](int id, int item) {
        RECT place;
        SendDlgItemMessage(dialog, id, LB_GETITEMRECT, item, reinterpret_cast<LPARAM>(&place));
        POINT point{place.left + 30, place.top + 5};
        ClientToScreen(GetDlgItem(dialog, id), &point);
        Click(point);
        Settle();
    };
    AnswerDialogs([&](const ModalDialog& shown) {
        dialog = shown.window;
        EXPECT_EQ(list(kAvailable), "Sep Dan ");
        EXPECT_EQ(list(kChosen), "Ann Bob Sep Cyd ");
        EXPECT_FALSE(press("< &Remove")) << "the program wants it to stay";
        EXPECT_TRUE(press("&Add >"));
        choose(kAvailable, 1);
        EXPECT_TRUE(press("&Add >"));
        EXPECT_EQ(list(kAvailable), "Sep ");
        EXPECT_TRUE(press("Move &Down"));
        choose(kChosen, 2);
        EXPECT_TRUE(press("< &Remove"));
        EXPECT_EQ(list(kAvailable), "Sep Bob ");
        EXPECT_TRUE(press("R&eset"));
        EXPECT_EQ(list(kChosen), "Dan ");
        return IDCANCEL;
    });
    const RECT place = GetPlace(2);
    DoubleClick({10 + place.left + 2, 20});
    Settle();
    EXPECT_EQ(std::exchange(told, {}), "begin a|b|c a|db|c a|bd|c a|d|c end ");
    EXPECT_EQ(Show(), "d");

    AnswerDialogs([&](const ModalDialog&) { return DestroyWindow(control), 0; });
    Send(TB_CUSTOMIZE);
    EXPECT_EQ(told, "begin ");
    AnswerDialogs({});
}

TEST_F(ToolbarTest, PicturesAndTextsCount) {
    Make(0, "a");
    EXPECT_EQ(AddStrip(IDB_VIEW_SMALL_COLOR), 15);
    EXPECT_EQ(AddStrip(2), -1);
    const HBITMAP own = CreateBitmap(100, 20, 1, 32, nullptr);
    const TBADDBITMAP three{nullptr, reinterpret_cast<UINT_PTR>(own)};
    EXPECT_EQ(Send(TB_ADDBITMAP, 3, &three), 27);
    EXPECT_EQ(Send(TB_ADDBITMAP, 1, &three), 30);
    DeleteObject(own);
    EXPECT_EQ(Send(TB_ADDBITMAP, 1, &three), -1);

    EXPECT_EQ(Send(TB_ADDSTRING, 0, ""), -1);
    EXPECT_EQ(Send(TB_ADDSTRING, 0, "New\0Open\0"), 0);
    EXPECT_EQ(Send(TB_ADDSTRING, 0, "A rather long text\0"), 2);
    EXPECT_GT(GetPlace(0).right, 80);
}

}  // namespace
