// List views: their items, states, columns, views and messages, and how a person uses them.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "commctrl.h"
#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

using Texts = std::vector<std::string>;
using Numbers = std::vector<int>;

// A parent that notes what it hears.
struct ListViewTest : testing::Test {
    ListViewTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.hbrBackground = GetSysColorBrush(COLOR_BTNFACE);
        type.lpszClassName = "views";
        RegisterClass(&type);
        parent = CreateWindowEx(0, "views", "", WS_POPUP | WS_VISIBLE, 0, 0, 600, 400, nullptr,
                                nullptr, nullptr, nullptr);
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
    }
    ~ListViewTest() override {
        DestroyWindow(parent);
        Settle();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<ListViewTest*>(GetWindowLong(window, GWL_USERDATA));
        if (test && message == WM_CONTEXTMENU)
            test->heard += "menu;";
        if (!test || message != WM_NOTIFY)
            return DefWindowProc(window, message, wParam, lParam);
        auto& header = *reinterpret_cast<const NMHDR*>(lParam);
        test->Note(header);
        const auto answer = test->answers.find(header.code);
        return answer != test->answers.end() ? answer->second(lParam) : 0;
    }

    // Changes are noted as the item with its old and new state.
    void Note(const NMHDR& header) {
        static const std::map<UINT, std::string> names{
            {NM_CLICK, "click"},           {NM_DBLCLK, "double"},
            {NM_RCLICK, "right"},          {NM_RETURN, "enter"},
            {LVN_ITEMCHANGED, ""},         {LVN_INSERTITEM, "insert"},
            {LVN_DELETEITEM, "delete"},    {LVN_COLUMNCLICK, "column"},
            {LVN_BEGINDRAG, "drag"},       {LVN_BEGINRDRAG, "right drag"},
            {LVN_BEGINLABELEDIT, "begin"}, {LVN_ENDLABELEDIT, "end"}};
        const auto name = names.find(header.code);
        if (name == names.end())
            return;
        heard += name->second;
        auto& change = reinterpret_cast<const NMLISTVIEW&>(header);
        auto& edit = reinterpret_cast<const NMLVDISPINFO&>(header);
        auto number = [](int64_t value) { return std::to_string(value); };
        switch (header.code) {
        case LVN_ITEMCHANGED:
            heard += number(change.iItem) + ":" + number(change.uOldState) + ">" +
                     number(change.uNewState);
            break;
        case LVN_COLUMNCLICK: heard += " " + number(change.iSubItem); break;
        case LVN_DELETEITEM:
            heard += " " + number(change.iItem) + "=" + number(change.lParam);
            break;
        case LVN_INSERTITEM:
        case LVN_BEGINDRAG:
        case LVN_BEGINRDRAG: heard += " " + number(change.iItem); break;
        case LVN_BEGINLABELEDIT:
        case LVN_ENDLABELEDIT:
            heard += " " + number(edit.item.iItem) + " " +
                     (edit.item.pszText ? edit.item.pszText : "nothing");
            break;
        default: break;
        }
        heard += ";";
    }
    std::string Take() {
        Settle();
        return std::exchange(heard, {});
    }

    void Make(DWORD style, int count = 0) {
        view =
            CreateWindowEx(WS_EX_CLIENTEDGE, "SysListView32", "", WS_CHILD | WS_VISIBLE | style, 10,
                           10, 400, 200, parent, reinterpret_cast<HMENU>(9), nullptr, nullptr);
        const struct {
            const char* title;
            int width, format;
        } columns[] = {{"Name", 120, LVCFMT_LEFT}, {"Size", 60, LVCFMT_RIGHT}, {"Date", 90, 0}};
        for (auto& [title, width, format] : columns) {
            LVCOLUMN column{};
            column.mask = LVCF_TEXT | LVCF_WIDTH | LVCF_FMT;
            column.pszText = const_cast<char*>(title);
            column.cx = width;
            column.fmt = format;
            Send(LVM_INSERTCOLUMN, 99, &column);
        }
        for (int i = 0; i < count; i++) {
            Add(i, ("Item " + std::to_string(i)).c_str());
            SetText(i, 1, std::to_string(100 * i));
            SetText(i, 2, "12 May 1998");
        }
        Take();
    }
    int Add(int index, const char* text) const {
        LVITEM item{};
        item.mask = LVIF_TEXT;
        item.iItem = index;
        item.pszText = const_cast<char*>(text);
        return static_cast<int>(Send(LVM_INSERTITEM, 0, &item));
    }
    void SetText(int index, int column, std::string text) const {
        LVITEM item{};
        item.iSubItem = column;
        item.pszText = text.data();
        Send(LVM_SETITEMTEXT, index, &item);
    }
    LRESULT Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(view, message, wParam, lParam);
    }
    LRESULT Send(UINT message, WPARAM wParam, const void* data) const {
        return Send(message, wParam, reinterpret_cast<LPARAM>(data));
    }

    std::string GetText(int index, int column = 0) const {
        char text[100] = "";
        LVITEM item{};
        item.iSubItem = column;
        item.pszText = text;
        item.cchTextMax = sizeof text;
        const LRESULT length = Send(LVM_GETITEMTEXT, index, &item);
        return {text, static_cast<size_t>(length)};
    }
    std::string GetTexts(int column = 0) const {
        std::string texts;
        for (int i = 0; i < Send(LVM_GETITEMCOUNT); i++)
            texts += GetText(i, column) + " ";
        return texts;
    }
    void SetState(int index, UINT state, UINT mask) const {
        LVITEM item{};
        item.state = state;
        item.stateMask = mask;
        Send(LVM_SETITEMSTATE, index, &item);
    }
    Numbers GetSelected() const {
        Numbers found;
        for (int i = -1; (i = static_cast<int>(Send(LVM_GETNEXTITEM, i, LVNI_SELECTED))) >= 0;)
            found.push_back(i);
        EXPECT_EQ(Send(LVM_GETSELECTEDCOUNT), static_cast<int>(found.size()));
        return found;
    }
    int GetFocused() const { return static_cast<int>(Send(LVM_GETNEXTITEM, -1, LVNI_FOCUSED)); }
    RECT GetRect(int index, int part = LVIR_BOUNDS) const {
        RECT rect{part, 0, 0, 0};
        EXPECT_TRUE(Send(LVM_GETITEMRECT, index, &rect));
        return rect;
    }

    // On an item's label, on the screen.
    POINT At(int index) const {
        const RECT label = GetRect(index, LVIR_LABEL);
        POINT place{label.left + 8, (label.top + label.bottom) / 2};
        ClientToScreen(view, &place);
        return place;
    }
    // A click with a key held; the pause keeps it apart from the one before.
    Numbers ClickAt(POINT place, int key = 0) const {
        if (key)
            PressKey(key);
        Click({place.x, place.y});
        if (key)
            ReleaseKey(key);
        Settle();
        return GetSelected();
    }
    Numbers Press(const Numbers& keys) const {
        PressKeys(keys);
        Settle();
        return GetSelected();
    }

    HWND parent, view = nullptr;
    std::string heard;
    std::map<UINT, std::function<LRESULT(LPARAM)>> answers;
};

TEST_F(ListViewTest, ItemsComeChangeAndGo) {
    Make(LVS_REPORT);
    EXPECT_EQ(Add(0, "b"), 0);
    EXPECT_EQ(Add(77, "d"), 1);
    EXPECT_EQ(Add(1, "c"), 1);
    EXPECT_EQ(Add(-1, "x"), -1);
    EXPECT_EQ(Take(), "insert 0;insert 1;insert 1;");
    SetText(1, 2, "later");
    EXPECT_EQ(GetTexts(), "b c d ");
    EXPECT_EQ(GetText(1, 2), "later");
    EXPECT_EQ(GetText(1, 1), "");
    LVITEM item{};
    item.mask = LVIF_PARAM | LVIF_STATE;
    item.lParam = 5;
    item.iItem = 2;
    item.state = LVIS_SELECTED;
    item.stateMask = LVIS_SELECTED | LVIS_FOCUSED;
    EXPECT_TRUE(Send(LVM_SETITEM, 0, &item));
    EXPECT_EQ(Take(), "2:0>2;");
    item.iItem = 3;
    EXPECT_FALSE(Send(LVM_SETITEM, 0, &item));
    EXPECT_FALSE(Send(LVM_GETITEM, 0, &item));

    // Who hears of a deletion can still read the item.
    answers[LVN_DELETEITEM] = [&](LPARAM lParam) {
        const int index = reinterpret_cast<const NMLISTVIEW*>(lParam)->iItem;
        heard += GetText(index) + ";";
        return 0;
    };
    EXPECT_TRUE(Send(LVM_DELETEITEM, 0));
    EXPECT_FALSE(Send(LVM_DELETEITEM, 2));
    EXPECT_EQ(GetSelected(), Numbers{1});
    EXPECT_EQ(Take(), "delete 0=0;b;");
    EXPECT_TRUE(Send(LVM_DELETEALLITEMS));
    EXPECT_EQ(Take(), "delete 1=5;d;delete 0=0;c;");
    Add(0, "last");
    DestroyWindow(view);
    EXPECT_EQ(Take(), "insert 0;delete 0=0;last;");
}

TEST_F(ListViewTest, StatesAreToldOfAndCanBeRefused) {
    Make(LVS_REPORT, 4);
    SetState(1, LVIS_FOCUSED | LVIS_SELECTED, 3);
    SetState(2, LVIS_FOCUSED | LVIS_SELECTED, 3);
    SetState(2, LVIS_FOCUSED | LVIS_SELECTED, 3);
    EXPECT_EQ(Take(), "1:0>3;1:3>2;2:0>3;");
    EXPECT_EQ(GetSelected(), (Numbers{1, 2}));
    SetState(-1, 0, LVIS_SELECTED);
    EXPECT_EQ(Take(), "1:2>0;2:3>1;");
    answers[LVN_ITEMCHANGING] = [](LPARAM lParam) {
        return reinterpret_cast<const NMLISTVIEW*>(lParam)->uNewState & LVIS_SELECTED;
    };
    SetState(0, LVIS_SELECTED, LVIS_SELECTED);
    EXPECT_EQ(Take(), "");
    EXPECT_EQ(GetSelected(), Numbers());
    answers.clear();

    SetWindowLong(view, GWL_STYLE, GetWindowLong(view, GWL_STYLE) | LVS_SINGLESEL);
    SetState(0, LVIS_SELECTED, LVIS_SELECTED);
    SetState(3, LVIS_SELECTED, LVIS_SELECTED);
    SetState(-1, LVIS_SELECTED, LVIS_SELECTED);
    EXPECT_EQ(Take(), "0:0>2;0:2>0;3:0>2;");
    EXPECT_EQ(GetFocused(), 2);
    Send(LVM_DELETEITEM, 2);
    EXPECT_EQ(GetFocused(), 2) << "the keys go on from there";
    EXPECT_EQ(GetSelected(), Numbers{2});
}

TEST_F(ListViewTest, ItemsAreSortedAndFound) {
    Make(LVS_LIST | LVS_SORTASCENDING);
    for (const char* text : {"pear", "Apple", "fig", "apple pie"})
        Add(99, text);
    EXPECT_EQ(GetTexts(), "Apple apple pie fig pear ");
    struct {
        int start;
        UINT flags;
        const char* text;
        int found;
    } const searches[] = {
        {-1, LVFI_STRING, "FIG", 2},
        {-1, LVFI_STRING, "app", -1},
        {-1, LVFI_STRING | LVFI_PARTIAL, "app", 0},
        {0, LVFI_STRING | LVFI_PARTIAL, "app", 1},
        {1, LVFI_STRING | LVFI_PARTIAL, "app", -1},
        {1, LVFI_STRING | LVFI_PARTIAL | LVFI_WRAP, "app", 0},
    };
    for (auto& search : searches) {
        LVFINDINFO info{search.flags, search.text, 0, {}, 0};
        EXPECT_EQ(Send(LVM_FINDITEM, search.start, &info), search.found) << search.text;
    }

    for (int i = 0; i < 4; i++) {
        LVITEM item{};
        item.mask = LVIF_PARAM;
        item.iItem = i;
        item.lParam = (i * 3 + 2) % 4;
        Send(LVM_SETITEM, 0, &item);
    }
    SetState(3, LVIS_FOCUSED | LVIS_SELECTED, 3);
    const PFNLVCOMPARE compare = [](LPARAM a, LPARAM b, LPARAM sign) {
        return static_cast<int>((a - b) * sign);
    };
    EXPECT_TRUE(Send(LVM_SORTITEMS, 1, reinterpret_cast<LPARAM>(compare)));
    EXPECT_EQ(GetTexts(), "fig apple pie Apple pear ");
    EXPECT_TRUE(Send(LVM_SORTITEMS, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(compare)));
    EXPECT_EQ(GetTexts(), "pear Apple apple pie fig ");
    EXPECT_EQ(GetFocused(), 0) << "states go along";
    EXPECT_EQ(GetSelected(), Numbers{0});
    LVFINDINFO byData{LVFI_PARAM, nullptr, 1, {}, 0};
    EXPECT_EQ(Send(LVM_FINDITEM, -1, &byData), 2);
}

TEST_F(ListViewTest, ThePointerSelects) {
    Make(LVS_REPORT, 20);
    EXPECT_EQ(ClickAt(At(1)), Numbers{1});
    EXPECT_EQ(Take(), "1:0>3;click;");
    EXPECT_EQ(ClickAt(At(3), VK_SHIFT), (Numbers{1, 2, 3}));
    EXPECT_EQ(ClickAt(At(5), VK_CONTROL), (Numbers{1, 2, 3, 5}));
    EXPECT_EQ(ClickAt(At(2), VK_CONTROL), (Numbers{1, 3, 5}));
    EXPECT_EQ(ClickAt(At(0), VK_SHIFT), (Numbers{0, 1, 2}));
    EXPECT_EQ(ClickAt(At(1)), Numbers{1}) << "one of many is chosen when the button is released";
    Take();
    DoubleClick(At(4));
    EXPECT_EQ(Take(), "1:3>0;4:0>3;click;double;");
    // Beside the label there is nothing, unless rows are whole.
    const POINT beside{At(6).x + 200, At(6).y};
    EXPECT_EQ(ClickAt(beside), Numbers());
    EXPECT_EQ(Take(), "4:3>1;click;");
    Send(LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_FULLROWSELECT);
    Sleep(GetDoubleClickTime());
    EXPECT_EQ(ClickAt(beside), Numbers{6});

    Click(At(7), VK_RBUTTON);
    EXPECT_EQ(Take(), "4:1>0;6:0>3;click;6:3>0;7:0>3;right;menu;");
    answers[NM_RCLICK] = [](LPARAM) { return 1; };
    Click(At(2), VK_RBUTTON);
    EXPECT_EQ(Take(), "7:3>0;2:0>3;right;");
    PressKeys({VK_SHIFT, VK_F10});
    EXPECT_EQ(Take(), "menu;");
    TurnWheel(-1);
    Settle();
    EXPECT_EQ(Send(LVM_GETTOPINDEX), 3);
}

TEST_F(ListViewTest, KeysSelectAndScroll) {
    Make(LVS_REPORT, 30);
    SetFocus(view);
    const int page = static_cast<int>(Send(LVM_GETCOUNTPERPAGE));
    const struct {
        Numbers keys, selected;
        int focus, top;
    } steps[] = {
        {{VK_DOWN}, {0}, 0, 0},
        {{VK_DOWN}, {1}, 1, 0},
        {{VK_SHIFT, VK_DOWN}, {1, 2}, 2, 0},
        {{VK_CONTROL, VK_DOWN}, {1, 2}, 3, 0},
        {{VK_CONTROL, VK_SPACE}, {1, 2, 3}, 3, 0},
        {{VK_NEXT}, {page - 1}, page - 1, 0},
        {{VK_NEXT}, {2 * page - 2}, 2 * page - 2, page - 1},
        {{VK_END}, {29}, 29, 30 - page},
        {{VK_PRIOR}, {30 - page}, 30 - page, 30 - page},
        {{VK_HOME}, {0}, 0, 0},
        {{VK_UP}, {0}, 0, 0},
    };
    for (auto& [keys, selected, focus, top] : steps) {
        EXPECT_EQ(Press(keys), selected);
        EXPECT_EQ(GetFocused(), focus);
        EXPECT_EQ(Send(LVM_GETTOPINDEX), top);
    }
    EXPECT_EQ(Press({VK_CONTROL, 'A'}).size(), 30u);
    Take();
    PressKeys({VK_RETURN});
    EXPECT_EQ(Take(), "enter;");
    SetText(7, 0, "Grape");
    SetText(9, 0, "Green");
    Type("gre");
    Settle();
    EXPECT_EQ(GetSelected(), Numbers{9});
}

}  // namespace
