// Toolbars: buttons and their states, rows, and how people press, move and choose buttons.
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "commctrl.h"
#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

// A toolbar along the top of a window. The buttons have the commands 1, 2, ...; "|" is a separator.
// The parent offers one more button, which isn't on the toolbar.
struct ToolbarTest : testing::Test {
    ToolbarTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "bars";
        RegisterClass(&type);
        parent = CreateWindowEx(0, "bars", "", WS_POPUP | WS_VISIBLE, 0, 0, 300, 200, nullptr,
                                nullptr, nullptr, nullptr);
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
    }
    ~ToolbarTest() override {
        AnswerDialogs({});
        DestroyWindow(parent);
        Settle();
    }

    void Make(const std::string& buttons, DWORD style = 0) {
        bar = CreateWindowEx(0, "ToolbarWindow32", "",
                             WS_CHILD | WS_VISIBLE | CCS_NODIVIDER | CCS_ADJUSTABLE | style, 0, 0,
                             300, 30, parent, nullptr, nullptr, nullptr);
        const TBADDBITMAP images{HINST_COMMCTRL, IDB_STD_SMALL_COLOR};
        EXPECT_EQ(Send(TB_ADDBITMAP, 15, &images), 0);
        int command = 0;
        for (char kind : buttons) {
            TBBUTTON button{command, kind == '|' ? 0 : command + 1, TBSTATE_ENABLED};
            button.fsStyle = kind == '|'   ? TBSTYLE_SEP
                             : kind == 'c' ? TBSTYLE_CHECK
                             : kind == 'g' ? TBSTYLE_CHECKGROUP
                                           : TBSTYLE_BUTTON;
            button.iBitmap = kind == '|' ? 0 : command;
            command += kind != '|';
            Send(TB_ADDBUTTONS, 1, &button);
        }
        Send(TB_AUTOSIZE);
        Settle();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<ToolbarTest*>(GetWindowLong(window, GWL_USERDATA));
        if (!test)
            return DefWindowProc(window, message, wParam, lParam);
        if (message == WM_COMMAND) {
            test->heard += std::to_string(LOWORD(wParam)) + " ";
            if (test->whenTold)
                test->whenTold();
            return 0;
        }
        return message == WM_NOTIFY ? test->Answer(*reinterpret_cast<NMTOOLBAR*>(lParam))
                                    : DefWindowProc(window, message, wParam, lParam);
    }
    LRESULT Answer(NMTOOLBAR& record) {
        const std::pair<UINT, const char*> names[] = {
            {TBN_BEGINDRAG, "begin"},    {TBN_ENDDRAG, "end"},          {TBN_QUERYINSERT, "insert"},
            {TBN_QUERYDELETE, "delete"}, {TBN_TOOLBARCHANGE, "change"}, {TBN_BEGINADJUST, "open"},
            {TBN_ENDADJUST, "close"},    {TBN_RESET, "reset"}};
        for (auto [code, name] : names)
            if (code == record.hdr.code)
                heard += name + std::to_string(record.iItem) + " ";
        if (whenTold)
            whenTold();
        if (record.hdr.code != TBN_GETBUTTONINFO)
            return allows;
        if (record.iItem > 3)
            return FALSE;
        record.tbButton = {record.iItem, record.iItem + 1, TBSTATE_ENABLED};
        const std::string text = "Button " + std::to_string(record.iItem + 1);
        text.copy(record.pszText, record.cchText - 1);
        return TRUE;
    }

    LRESULT Send(UINT message, WPARAM wParam = 0, const void* data = nullptr) const {
        return SendMessage(bar, message, wParam, reinterpret_cast<LPARAM>(data));
    }
    std::string GetButtons() const {
        std::string found;
        for (int i = 0; i < Send(TB_BUTTONCOUNT); i++) {
            TBBUTTON button;
            Send(TB_GETBUTTON, i, &button);
            found += button.fsStyle == TBSTYLE_SEP ? "|" : std::to_string(button.idCommand);
            found += button.fsState & TBSTATE_WRAP ? "/" : "";
        }
        return found;
    }
    POINT At(int index) const {
        RECT place{};
        EXPECT_TRUE(Send(TB_GETITEMRECT, index, &place));
        return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    }
    std::string Take() {
        Settle();
        return std::exchange(heard, {});
    }

    HWND parent, bar = nullptr;
    std::string heard;
    bool allows = true;
    std::function<void()> whenTold;
};

TEST_F(ToolbarTest, ButtonsArePressedAndChecked) {
    Make("bb|ccggg");
    Click(At(0));
    EXPECT_EQ(Take(), "1 ");
    Send(TB_ENABLEBUTTON, 2, nullptr);
    Click(At(1));
    EXPECT_EQ(Take(), "") << "it is disabled";
    MovePointer(At(0).x, At(0).y);
    PressButton(VK_LBUTTON);
    MovePointer(At(3).x, At(3).y);
    ReleaseButton(VK_LBUTTON);
    EXPECT_EQ(Take(), "") << "whoever goes elsewhere doesn't mean it";
    Click(At(3));
    Settle();
    EXPECT_TRUE(Send(TB_ISBUTTONCHECKED, 3));
    Click(At(3));
    Settle();
    EXPECT_FALSE(Send(TB_ISBUTTONCHECKED, 3));
    Click(At(5));
    Click(At(7));
    Click(At(7));
    EXPECT_EQ(Take(), "3 3 5 7 7 ");
    EXPECT_FALSE(Send(TB_ISBUTTONCHECKED, 5));
    EXPECT_TRUE(Send(TB_ISBUTTONCHECKED, 7)) << "one of a group stays chosen";
    EXPECT_EQ(Send(TB_COMMANDTOINDEX, 77), -1);
    EXPECT_FALSE(Send(TB_CHECKBUTTON, 77, reinterpret_cast<void*>(1)));
    Send(TB_HIDEBUTTON, 1, reinterpret_cast<void*>(1));
    RECT place;
    EXPECT_FALSE(Send(TB_GETITEMRECT, 0, &place));
    EXPECT_EQ(At(1).x, 12) << "the others move up";
}

TEST_F(ToolbarTest, RowsEndWhereTheyAreFull) {
    Make("bb|bbb|b", TBSTYLE_WRAPABLE);
    const std::pair<int, const char*> widths[] = {{300, "12|345|6"},     {150, "12|345|/6"},
                                                  {100, "12|/345|/6"},   {50, "12|/34/5|/6"},
                                                  {10, "1/2|/3/4/5|/6"}, {300, "12|345|6"}};
    for (auto [width, buttons] : widths) {
        MoveWindow(parent, 0, 0, width, 200, true);
        Send(TB_AUTOSIZE);
        EXPECT_EQ(GetButtons(), buttons) << width;
    }
    // What the program wants stays.
    Send(TB_SETSTATE, 1, reinterpret_cast<void*>(TBSTATE_ENABLED | TBSTATE_WRAP));
    Send(TB_AUTOSIZE);
    EXPECT_EQ(GetButtons(), "1/2|345|6");
}

TEST_F(ToolbarTest, PeopleMoveButtonsWithShift) {
    Make("bbb");
    auto drag = [&](POINT from, POINT to) {
        PressKey(VK_SHIFT);
        Drag(from, to);
        Settle();
        ReleaseKey(VK_SHIFT);
        return Take();
    };
    EXPECT_EQ(drag(At(0), {At(2).x + 5, At(2).y}), "begin0 delete0 insert3 change2 end2 ");
    EXPECT_EQ(GetButtons(), "231");
    allows = false;
    EXPECT_EQ(drag(At(0), {100, 150}), "begin0 delete0 end0 ");
    EXPECT_EQ(GetButtons(), "231");
    allows = true;
    EXPECT_EQ(drag(At(0), {100, 150}), "begin0 delete0 change-1 end-1 ");
    EXPECT_EQ(GetButtons(), "31");
}

TEST_F(ToolbarTest, PeopleChooseButtonsInADialog) {
    Make("bbb");
    AnswerDialogs([&](const ModalDialog& dialog) {
        EXPECT_EQ(dialog.caption, "Customize Toolbar");
        auto press = [&](int button) { SendMessage(dialog.window, WM_COMMAND, button, 0); };
        SendDlgItemMessage(dialog.window, 101, LB_SETCURSEL, 1, 0);
        char text[50];
        SendDlgItemMessage(dialog.window, 101, LB_GETTEXT, 1, reinterpret_cast<LPARAM>(text));
        EXPECT_STREQ(text, "Button 4");
        press(103);
        EXPECT_EQ(GetButtons(), "4123");
        press(106);
        EXPECT_EQ(GetButtons(), "4213");
        press(104);
        EXPECT_EQ(GetButtons(), "423");
        SendDlgItemMessage(dialog.window, 101, LB_SETCURSEL, 0, 0);
        press(103);
        EXPECT_EQ(GetButtons(), "42|3");
        return IDCANCEL;
    });
    DoubleClick({200, 10});
    EXPECT_EQ(Take(), "open-1 insert0 change0 insert2 delete1 change2 delete2 change2 insert2 "
                      "change2 close-1 ");
}

TEST_F(ToolbarTest, MayGoInAnyOfItsReports) {
    for (int after = 0; after < 5; after++) {
        Make("bbb");
        int reports = 0;
        whenTold = [&] {
            if (reports++ == after)
                DestroyWindow(bar);
        };
        PressKey(VK_SHIFT);
        Drag(At(0), {200, 10});
        Settle();
        ReleaseKey(VK_SHIFT);
        EXPECT_FALSE(IsWindow(bar)) << after;
        whenTold = nullptr;
    }
    Make("b");
    whenTold = [&] { DestroyWindow(bar); };
    Click(At(0));
    Settle();
    EXPECT_FALSE(IsWindow(bar));
    whenTold = nullptr;
}

}  // namespace
