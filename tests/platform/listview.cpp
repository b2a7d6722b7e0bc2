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
    // The parent is a popup without a frame at (0, 0), so its client coordinates are those of the
    // screen, and tests can click at plain numbers.
    ListViewTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.hbrBackground = GetSysColorBrush(COLOR_BTNFACE);
        type.lpszClassName = "views";
        RegisterClass(&type);
        parent = CreateWindowEx(0, "views", "", WS_POPUP | WS_VISIBLE, 0, 0, 600, 400, nullptr,
                                nullptr, nullptr, nullptr);
        // Handle finds the test through this pointer. What arrives earlier, during creation, meets
        // a null pointer there and goes to DefWindowProc.
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
    }
    ~ListViewTest() override {
        // The view is destroyed with its parent and still tells of its items then, so this has to
        // happen while heard and answers exist.
        DestroyWindow(parent);
        Settle();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<ListViewTest*>(GetWindowLong(window, GWL_USERDATA));
        // The menu message is noted and then goes on to DefWindowProc like other messages.
        if (test && message == WM_CONTEXTMENU)
            test->heard += "menu;";
        // Without an answer these two fall through to DefWindowProc. They share the map with the
        // notification codes, which are negative numbers seen as unsigned and so don't collide
        // with messages.
        if (test && (message == WM_MEASUREITEM || message == WM_DRAWITEM))
            if (const auto answer = test->answers.find(message); answer != test->answers.end())
                return answer->second(lParam);
        if (!test || message != WM_NOTIFY)
            return DefWindowProc(window, message, wParam, lParam);
        auto& header = *reinterpret_cast<const NMHDR*>(lParam);
        // The note comes before the answer. Whatever the answer adds to the text, or causes by
        // messages of its own, therefore stands behind the notification it belongs to.
        test->Note(header);
        const auto answer = test->answers.find(header.code);
        return answer != test->answers.end() ? answer->second(lParam) : 0;
    }

    // Changes are noted as the item with its old and new state.
    void Note(const NMHDR& header) {
        // Codes that aren't listed leave no trace in the text, though they can still be answered;
        // LVN_ITEMCHANGING is one. A change has an empty name, so it reads as 1:0>3, where 1 is
        // LVIS_FOCUSED, 2 is LVIS_SELECTED and 3 is both.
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
        // Both structures begin with the NMHDR, so either view of it can be formed here. Their
        // further fields exist just for the matching codes and may be read in those cases alone.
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
            // The text is null when an edit was given up, and a null pointer can't be added to a
            // string.
            heard += " " + number(edit.item.iItem) + " " +
                     (edit.item.pszText ? edit.item.pszText : "nothing");
            break;
        default: break;
        }
        heard += ";";
    }
    // Settles first, so that what is still under way gets into the text, then hands the text over
    // and leaves it empty for the next step.
    std::string Take() {
        Settle();
        return std::exchange(heard, {});
    }

    void Make(DWORD style, int count = 0) {
        // With the client edge of 2 on each side, 396 by 196 remain inside, and the inside begins
        // at (12, 12) on the screen.
        view =
            CreateWindowEx(WS_EX_CLIENTEDGE, "SysListView32", "", WS_CHILD | WS_VISIBLE | style, 10,
                           10, 400, 200, parent, reinterpret_cast<HMENU>(9), nullptr, nullptr);
        // The columns end at 120, 180 and 270. Tests that click beside a label or behind the last
        // column count on these numbers.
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
            // An index behind the end appends, so the columns keep the order of the list above.
            Send(LVM_INSERTCOLUMN, 99, &column);
        }
        for (int i = 0; i < count; i++) {
            Add(i, ("Item " + std::to_string(i)).c_str());
            SetText(i, 1, std::to_string(100 * i));
            SetText(i, 2, "12 May 1998");
        }
        // Drops what was heard while the view was filled; a test begins with an empty text and a
        // view that has settled.
        Take();
    }
    // Gives the index the item really got, which may differ from the one asked for, or -1 if it
    // was refused.
    int Add(int index, const char* text) const {
        LVITEM item{};
        item.mask = LVIF_TEXT;
        item.iItem = index;
        item.pszText = const_cast<char*>(text);
        return static_cast<int>(Send(LVM_INSERTITEM, 0, &item));
    }
    // The text is taken by value because the item wants a pointer to writable characters.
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

    // Column 0 is the label. The length comes from the answer to the message, not from a search
    // for the end, so a wrong length shows up in the comparison. Texts must fit into 100
    // characters.
    std::string GetText(int index, int column = 0) const {
        char text[100] = "";
        LVITEM item{};
        item.iSubItem = column;
        item.pszText = text;
        item.cchTextMax = sizeof text;
        const LRESULT length = Send(LVM_GETITEMTEXT, index, &item);
        return {text, static_cast<size_t>(length)};
    }
    // Each text is followed by a space, an empty one too: two items without a text give two
    // spaces.
    std::string GetTexts(int column = 0) const {
        std::string texts;
        for (int i = 0; i < Send(LVM_GETITEMCOUNT); i++)
            texts += GetText(i, column) + " ";
        return texts;
    }
    // The mask says which bits are touched, and the others stay. An index of -1 means all items.
    void SetState(int index, UINT state, UINT mask) const {
        LVITEM item{};
        item.state = state;
        item.stateMask = mask;
        Send(LVM_SETITEMSTATE, index, &item);
    }
    Numbers GetSelected() const {
        Numbers found;
        // The search goes on behind the given index, so -1 lets item 0 be found as well, and a
        // result of -1 ends the loop.
        for (int i = -1; (i = static_cast<int>(Send(LVM_GETNEXTITEM, i, LVNI_SELECTED))) >= 0;)
            found.push_back(i);
        // The view's own count has to agree with what the search finds, so each use of this method
        // checks both.
        EXPECT_EQ(Send(LVM_GETSELECTEDCOUNT), static_cast<int>(found.size()));
        return found;
    }
    int GetFocused() const { return static_cast<int>(Send(LVM_GETNEXTITEM, -1, LVNI_FOCUSED)); }
    RECT GetRect(int index, int part = LVIR_BOUNDS) const {
        // The message reads the wanted part from the left field before it fills the rectangle. The
        // result is in the view's coordinates.
        RECT rect{part, 0, 0, 0};
        EXPECT_TRUE(Send(LVM_GETITEMRECT, index, &rect));
        return rect;
    }

    // On an item's label, on the screen.
    POINT At(int index) const {
        const RECT label = GetRect(index, LVIR_LABEL);
        // The place holds for the moment of the call; after scrolling or deleting it may lie on
        // another item.
        POINT place{label.left + 8, (label.top + label.bottom) / 2};
        ClientToScreen(view, &place);
        return place;
    }
    // A click with a key held; the pause keeps it apart from the one before.
    Numbers ClickAt(POINT place, int key = 0) const {
        if (key)
            PressKey(key);
        Click({place.x, place.y});
        // The key goes up after the click, since the view has to see it held while the button goes
        // down and up.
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
    // Keyed by notification code, or by message for WM_MEASUREITEM and WM_DRAWITEM. The value
    // returned goes back to the view; without an entry a notification gets 0.
    std::map<UINT, std::function<LRESULT(LPARAM)>> answers;
    // Set while a deed of the deleting handlers runs, so that the notifications it causes don't
    // start another.
    bool isInside = false;
};

TEST_F(ListViewTest, ItemsComeChangeAndGo) {
    Make(LVS_REPORT);
    EXPECT_EQ(Add(0, "b"), 0);
    // An index behind the end is cut to the end, here 1. The next item is put in at 1 as well and
    // pushes this one to 2, which gives b, c, d.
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
    // The mask covers both bits but the state has one, so the change goes from 0 to 2 and the item
    // gets no focus.
    item.stateMask = LVIS_SELECTED | LVIS_FOCUSED;
    EXPECT_TRUE(Send(LVM_SETITEM, 0, &item));
    EXPECT_EQ(Take(), "2:0>2;");
    item.iItem = 3;
    EXPECT_FALSE(Send(LVM_SETITEM, 0, &item));
    EXPECT_FALSE(Send(LVM_GETITEM, 0, &item));

    // The item can still be read while its deletion is told.
    answers[LVN_DELETEITEM] = [&](LPARAM lParam) {
        const int index = reinterpret_cast<const NMLISTVIEW*>(lParam)->iItem;
        // The notification itself is noted before this runs, hence delete 0=0 and then b.
        heard += GetText(index) + ";";
        return 0;
    };
    EXPECT_TRUE(Send(LVM_DELETEITEM, 0));
    // Two items are left after the first deletion, so index 2 is one too far. The selected item
    // has moved from 2 to 1.
    EXPECT_FALSE(Send(LVM_DELETEITEM, 2));
    EXPECT_EQ(GetSelected(), Numbers{1});
    EXPECT_EQ(Take(), "delete 0=0;b;");
    EXPECT_TRUE(Send(LVM_DELETEALLITEMS));
    // All are deleted from the last to the first, so the indexes told are still right while the
    // rest is there. The 5 is the data set above.
    EXPECT_EQ(Take(), "delete 1=5;d;delete 0=0;c;");
    Add(0, "last");
    // Destroying the view tells of its items like deleting them does, and their texts can still be
    // read.
    DestroyWindow(view);
    EXPECT_EQ(Take(), "insert 0;delete 0=0;last;");
}

TEST_F(ListViewTest, StatesAreToldOfAndCanBeRefused) {
    Make(LVS_REPORT, 4);
    SetState(1, LVIS_FOCUSED | LVIS_SELECTED, 3);
    SetState(2, LVIS_FOCUSED | LVIS_SELECTED, 3);
    SetState(2, LVIS_FOCUSED | LVIS_SELECTED, 3);
    // There is one focus: item 1 loses it, going from 3 to 2, before item 2 gets it. The third
    // call changes nothing and is not told.
    EXPECT_EQ(Take(), "1:0>3;1:3>2;2:0>3;");
    EXPECT_EQ(GetSelected(), (Numbers{1, 2}));
    SetState(-1, 0, LVIS_SELECTED);
    // The mask takes just the selection away, so item 2 goes from 3 to 1 and keeps the focus.
    EXPECT_EQ(Take(), "1:2>0;2:3>1;");
    answers[LVN_ITEMCHANGING] = [](LPARAM lParam) {
        // Any answer but 0 refuses the change. This one refuses whatever would leave an item
        // selected and lets the rest pass.
        return reinterpret_cast<const NMLISTVIEW*>(lParam)->uNewState & LVIS_SELECTED;
    };
    SetState(0, LVIS_SELECTED, LVIS_SELECTED);
    EXPECT_EQ(Take(), "");
    EXPECT_EQ(GetSelected(), Numbers());
    answers.clear();

    SetWindowLong(view, GWL_STYLE, GetWindowLong(view, GWL_STYLE) | LVS_SINGLESEL);
    SetState(0, LVIS_SELECTED, LVIS_SELECTED);
    SetState(3, LVIS_SELECTED, LVIS_SELECTED);
    // With a single selection, selecting all items at once does nothing; otherwise more changes
    // would be heard below.
    SetState(-1, LVIS_SELECTED, LVIS_SELECTED);
    EXPECT_EQ(Take(), "0:0>2;0:2>0;3:0>2;");
    EXPECT_EQ(GetFocused(), 2);
    // The focus passes to the item that moves up into the place. That is the old item 3, which was
    // selected, so the selection is found at 2 as well.
    Send(LVM_DELETEITEM, 2);
    EXPECT_EQ(GetFocused(), 2) << "the keys go on from there";
    EXPECT_EQ(GetSelected(), Numbers{2});
}

TEST_F(ListViewTest, ItemsAreSortedAndFound) {
    Make(LVS_LIST | LVS_SORTASCENDING);
    // The index 99 has no say here, as a sorted view chooses the place by the text, without regard
    // to case.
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
        // Gives the four items the data 2, 1, 0 and 3, an order that differs from that of the
        // texts.
        item.lParam = (i * 3 + 2) % 4;
        Send(LVM_SETITEM, 0, &item);
    }
    SetState(3, LVIS_FOCUSED | LVIS_SELECTED, 3);
    // The comparison gets the items' data and the number sent as wParam, not the indexes. With 1
    // the data rise: fig 0, apple pie 1, Apple 2, pear 3. With -1 they fall.
    const PFNLVCOMPARE compare = [](LPARAM a, LPARAM b, LPARAM sign) {
        return static_cast<int>((a - b) * sign);
    };
    EXPECT_TRUE(Send(LVM_SORTITEMS, 1, reinterpret_cast<LPARAM>(compare)));
    EXPECT_EQ(GetTexts(), "fig apple pie Apple pear ");
    EXPECT_TRUE(Send(LVM_SORTITEMS, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(compare)));
    EXPECT_EQ(GetTexts(), "pear Apple apple pie fig ");
    EXPECT_EQ(GetFocused(), 0) << "states go along";
    EXPECT_EQ(GetSelected(), Numbers{0});
    // The data 1 belong to apple pie, which stands at 2 after the second sorting.
    LVFINDINFO byData{LVFI_PARAM, nullptr, 1, {}, 0};
    EXPECT_EQ(Send(LVM_FINDITEM, -1, &byData), 2);
}

TEST_F(ListViewTest, ThePointerSelects) {
    Make(LVS_REPORT, 20);
    EXPECT_EQ(ClickAt(At(1)), Numbers{1});
    EXPECT_EQ(Take(), "1:0>3;click;");
    // Shift selects from the anchor, the item clicked last without Shift, up to this one.
    EXPECT_EQ(ClickAt(At(3), VK_SHIFT), (Numbers{1, 2, 3}));
    EXPECT_EQ(ClickAt(At(5), VK_CONTROL), (Numbers{1, 2, 3, 5}));
    EXPECT_EQ(ClickAt(At(2), VK_CONTROL), (Numbers{1, 3, 5}));
    // The click with Control moved the anchor to 2 although it took that item out of the
    // selection. The range is therefore 0 to 2, and 3 and 5 are dropped.
    EXPECT_EQ(ClickAt(At(0), VK_SHIFT), (Numbers{0, 1, 2}));
    EXPECT_EQ(ClickAt(At(1)), Numbers{1}) << "one of many is chosen when the button is released";
    Take();
    DoubleClick(At(4));
    EXPECT_EQ(Take(), "1:3>0;4:0>3;click;double;");
    // Beside the label there is nothing, unless rows are whole.
    const POINT beside{At(6).x + 200, At(6).y};
    // A click on nothing clears the selection but leaves the focus, hence 4:3>1 below.
    EXPECT_EQ(ClickAt(beside), Numbers());
    EXPECT_EQ(Take(), "4:3>1;click;");
    // A mask of 0 means that the whole set of extended styles is replaced.
    Send(LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_FULLROWSELECT);
    // The next click is at the same place as the last, and without this wait the two would count
    // as a double click.
    Sleep(GetDoubleClickTime() + 50);
    EXPECT_EQ(ClickAt(beside), Numbers{6});
    EXPECT_EQ(Take(), "4:1>0;6:0>3;click;");
    EXPECT_EQ(ClickAt({beside.x + 100, At(5).y}), Numbers{5}) << "behind the last column";

    Click(At(7), VK_RBUTTON);
    // The first three entries come from the click behind the last column, whose text wasn't taken.
    // The right button selects first, then tells of the click, then asks for the menu.
    EXPECT_EQ(Take(), "6:3>0;5:0>3;click;5:3>0;7:0>3;right;menu;");
    // An answer other than 0 says that the program has dealt with the click, and the menu is not
    // asked for.
    answers[NM_RCLICK] = [](LPARAM) { return 1; };
    Click(At(2), VK_RBUTTON);
    EXPECT_EQ(Take(), "7:3>0;2:0>3;right;");
    PressKeys({VK_SHIFT, VK_F10});
    EXPECT_EQ(Take(), "menu;");
    TurnWheel(-1);
    Settle();
    // One notch of the wheel is three rows.
    EXPECT_EQ(Send(LVM_GETTOPINDEX), 3);
}

TEST_F(ListViewTest, KeysSelectAndScroll) {
    Make(LVS_REPORT, 30);
    SetFocus(view);
    // The page depends on the height of the headings, so the steps below are expressed by it.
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
    // The letters count together and without case. Grape shares the first two and comes earlier,
    // so it takes the third letter to arrive at Green.
    Type("gre");
    Settle();
    EXPECT_EQ(GetSelected(), Numbers{9});
}

TEST_F(ListViewTest, HeadingsGrowWithTheFont) {
    Make(LVS_REPORT, 2);
    const HFONT large = CreateFont(40, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "");
    Send(WM_SETFONT, reinterpret_cast<WPARAM>(large));
    Settle();
    RECT heading;
    GetClientRect(reinterpret_cast<HWND>(Send(LVM_GETHEADER)), &heading);
    EXPECT_GE(heading.bottom, 40);
    RECT first{LVIR_BOUNDS};
    Send(LVM_GETITEMRECT, 0, &first);
    // The rows begin right below the headings, so they must move down when these grow.
    EXPECT_EQ(first.top, heading.bottom);
    // The view goes before the font, as a window doesn't own the font it is given and must not be
    // left with a deleted one.
    DestroyWindow(view);
    DeleteObject(large);
}

TEST_F(ListViewTest, ColumnsKeepTheirTexts) {
    Make(LVS_REPORT, 2);
    const HWND header = reinterpret_cast<HWND>(Send(LVM_GETHEADER));
    EXPECT_EQ(SendMessage(header, HDM_GETITEMCOUNT, 0, 0), 3);
    char title[20];
    LVCOLUMN column{};
    column.mask = LVCF_TEXT | LVCF_FMT | LVCF_WIDTH | LVCF_SUBITEM;
    column.pszText = title;
    column.cchTextMax = sizeof title;
    EXPECT_TRUE(Send(LVM_GETCOLUMN, 1, &column));
    EXPECT_STREQ(title, "Size");
    EXPECT_EQ(column.fmt, LVCFMT_RIGHT);
    EXPECT_EQ(column.cx, 60);
    EXPECT_EQ(column.iSubItem, 1);
    EXPECT_FALSE(Send(LVM_GETCOLUMN, 3, &column));

    // The buffer still holds Size, so the new column gets that title too. It goes in at 1 and
    // pushes the old one to 2.
    column.mask = LVCF_TEXT;
    EXPECT_EQ(Send(LVM_INSERTCOLUMN, 1, &column), 1);
    // The new column is empty, which gives two spaces, and the old texts 0 and 100 are now found
    // in column 2.
    EXPECT_EQ(GetTexts(1) + GetTexts(2), "  0 100 ") << "texts stay with their columns";
    EXPECT_TRUE(Send(LVM_DELETECOLUMN, 0));
    // With the first column gone, the empty one becomes the label and the numbers move to column
    // 1.
    EXPECT_EQ(GetTexts(0) + GetTexts(1), "  0 100 ");

    // As wide as a text needs, and as the title does.
    const std::string text = "a text that needs some room";
    const int width = static_cast<int>(Send(LVM_GETSTRINGWIDTH, 0, text.c_str()));
    SetText(1, 1, text);
    EXPECT_TRUE(Send(LVM_SETCOLUMNWIDTH, 1, LVSCW_AUTOSIZE));
    EXPECT_GT(Send(LVM_GETCOLUMNWIDTH, 1), width);
    SetText(1, 1, "a");
    EXPECT_TRUE(Send(LVM_SETCOLUMNWIDTH, 1, LVSCW_AUTOSIZE_USEHEADER));
    // The text a is narrower than the title, so the title decides: its width and 14 for the
    // margins.
    EXPECT_EQ(Send(LVM_GETCOLUMNWIDTH, 1), Send(LVM_GETSTRINGWIDTH, 0, "Size") + 14);
    // The same by a double click on the divider; and titles are clicked.
    const RECT cell = GetRect(0, LVIR_LABEL);
    // The label ends where column 1 begins, so its width less 1 leads to its last pixel. A height
    // of 10 lies within the headings.
    POINT divider{static_cast<LONG>(cell.right + Send(LVM_GETCOLUMNWIDTH, 1) - 1), 10};
    ClientToScreen(view, &divider);
    SetText(1, 1, text);
    DoubleClick(divider);
    Settle();
    EXPECT_GT(Send(LVM_GETCOLUMNWIDTH, 1), width);
    // The column has grown since this point was worked out, so it now lies well inside its heading
    // and away from the divider.
    Click({divider.x - 10, divider.y});
    EXPECT_EQ(Take(), "column 1;");

    // Headings can be dragged if the program says so; numbers stay.
    Send(LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_HEADERDRAGDROP);
    Settle();
    const RECT label = GetRect(0, LVIR_LABEL);
    POINT grip{label.left + 10, 10};
    ClientToScreen(view, &grip);
    // The first heading is pulled behind the others. Its label is shown further right, but it
    // remains column 0 for the messages, as the texts of column 1 show.
    Drag(grip, {grip.x + 360, grip.y});
    Settle();
    EXPECT_GT(GetRect(0, LVIR_LABEL).left, label.left);
    EXPECT_EQ(GetTexts(1), "0 " + text + " ");

    // A program may destroy the headings before the view.
    DestroyWindow(header);
    EXPECT_TRUE(Send(LVM_GETCOLUMN, 1, &column));
    EXPECT_EQ(GetTexts(1), "0 " + text + " ");
    Settle();
}

TEST_F(ListViewTest, LabelsAreEdited) {
    Make(LVS_REPORT | LVS_EDITLABELS, 5);
    // The field is asked for anew each time, since each edit makes its own and there is none in
    // between.
    auto getField = [&] { return reinterpret_cast<HWND>(Send(LVM_GETEDITCONTROL)); };
    answers[LVN_BEGINLABELEDIT] = [&](LPARAM) {
        // The field exists already when the beginning is told, so a program can adjust it there.
        EXPECT_TRUE(IsWindow(getField()));
        return 0;
    };
    // An answer other than 0 accepts the new text; without an entry here the view hears 0 and
    // keeps the old one.
    answers[LVN_ENDLABELEDIT] = [](LPARAM) { return 1; };
    const HWND field = reinterpret_cast<HWND>(Send(LVM_EDITLABEL, 2));
    EXPECT_EQ(field, GetFocus());
    // Editing by message moves the focus to the item but doesn't select it.
    EXPECT_EQ(Take(), "2:0>1;begin 2 Item 2;");
    // The old text is selected at first, so typing replaces it and doesn't add to it.
    Type("Renamed");
    PressKeys({VK_RETURN});
    EXPECT_EQ(Take(), "end 2 Renamed;");
    EXPECT_EQ(GetText(2), "Renamed");
    EXPECT_FALSE(getField());
    EXPECT_EQ(GetFocus(), view);
    // Escape gives up, other places keep the text, and the program may refuse.
    PressKeys({VK_F2});
    Type("x");
    PressKeys({VK_ESCAPE});
    EXPECT_EQ(Take(), "begin 2 Renamed;end 2 nothing;");
    PressKeys({VK_F2});
    Type("y");
    Click(At(4));
    // The edit ends before the click takes effect, so its end is told ahead of the changes of
    // state.
    EXPECT_EQ(Take(), "begin 2 Renamed;end 2 y;2:1>0;4:0>3;click;");
    EXPECT_EQ(GetText(2), "y");
    answers.erase(LVN_ENDLABELEDIT);
    PressKeys({VK_F2});
    Type("z");
    PressKeys({VK_RETURN});
    EXPECT_EQ(Take(), "begin 4 Item 4;end 4 z;");
    EXPECT_EQ(GetText(4), "Item 4");
    // Here the meaning is the other way round: an answer other than 0 forbids the edit, and no
    // field is given back.
    answers[LVN_BEGINLABELEDIT] = [](LPARAM) { return 1; };
    EXPECT_FALSE(Send(LVM_EDITLABEL, 1));
    EXPECT_FALSE(getField());
    answers.clear();

    // A second click on a label waits whether it will be a double one.
    SetState(-1, 0, 3);
    Click(At(3));
    Take();
    // Keeps the two clicks from being a double one, which would not begin an edit.
    Sleep(GetDoubleClickTime() + 50);
    Click(At(3));
    EXPECT_EQ(Take(), "click;");
    Sleep(GetDoubleClickTime() + 50);
    EXPECT_EQ(Take(), "begin 3 Item 3;");
    // After a refusal, the person may go on with the text.
    answers[LVN_ENDLABELEDIT] = [&](LPARAM) {
        // Begins a new edit while the end of the old one is still being told. The field then found
        // must be the new one, and it must keep the focus after the old one has gone.
        Send(LVM_EDITLABEL, 3);
        return 0;
    };
    Type("wrong");
    PressKeys({VK_RETURN});
    EXPECT_EQ(Take(), "end 3 wrong;begin 3 Item 3;");
    answers.clear();
    EXPECT_EQ(GetFocus(), getField());
    // The item may go meanwhile, or another place.
    Send(LVM_DELETEITEM, 1);
    PressKeys({VK_RETURN});
    // The edited item has moved from 3 to 2, and the end is told with its new index.
    EXPECT_EQ(Take(), "delete 1=0;end 2 Item 3;");
    Send(LVM_EDITLABEL, 2);
    Send(LVM_DELETEITEM, 2);
    // With its item deleted, the field goes too.
    EXPECT_FALSE(getField());
    Send(LVM_EDITLABEL, 1);
    Take();
    DestroyWindow(view);
    // Two items were deleted, so the one renamed to y is at 1. The edit ends first, while all
    // items are there, and the deletions follow from the last.
    EXPECT_EQ(Take(), "end 1 y;delete 2=0;delete 1=0;delete 0=0;") << "what was typed isn't lost";
}

TEST_F(ListViewTest, FieldsFollowTheirLabels) {
    Make(LVS_REPORT, 30);
    answers[LVN_ENDLABELEDIT] = [](LPARAM) { return 1; };
    const HWND field = reinterpret_cast<HWND>(Send(LVM_EDITLABEL, 4));
    auto getTop = [&] {
        // The field may be moved late, so the view settles before the place is read.
        Settle();
        RECT place{};
        GetWindowRect(field, &place);
        return place.top;
    };
    const LONG top = getTop();
    Send(WM_VSCROLL, SB_LINEDOWN);
    // A row is 18 high, and scrolling down by one moves the label up by that much.
    EXPECT_EQ(getTop(), top - 18);
    Send(LVM_DELETEITEM, 3);
    // The deleted item was above the edited one, which moves from 4 to 3 and takes its field up
    // another row.
    EXPECT_EQ(getTop(), top - 36);
    Type("kept");
    Settle();
    // The label leaves the view, which ends the edit; the answer above accepts what was typed, so
    // it is found in item 3.
    Send(WM_VSCROLL, SB_BOTTOM);
    Settle();
    EXPECT_FALSE(IsWindow(field));
    EXPECT_EQ(GetText(3), "kept");
}

TEST_F(ListViewTest, ItemsAreDragged) {
    Make(LVS_REPORT, 8);
    SetState(1, LVIS_SELECTED, LVIS_SELECTED);
    SetState(2, LVIS_SELECTED, LVIS_SELECTED);
    Take();
    answers[LVN_BEGINDRAG] = [&](LPARAM) {
        EXPECT_FALSE(GetCapture()) << "the program runs the drag";
        EXPECT_LT(GetKeyState(VK_LBUTTON), 0);
        POINT corner;
        // The view makes a new list for the picture, and it is up to the caller to destroy it.
        const auto image = reinterpret_cast<HIMAGELIST>(Send(LVM_CREATEDRAGIMAGE, 2, &corner));
        EXPECT_EQ(ImageList_GetImageCount(image), 1);
        ImageList_Destroy(image);
        // A loop of its own takes all messages up to the release.
        for (MSG message; GetKeyState(VK_LBUTTON) < 0 && GetMessage(&message, nullptr, 0, 0);)
            if (message.message != WM_LBUTTONUP)
                DispatchMessage(&message);
        return 0;
    };
    Drag(At(2), At(5));
    // The item was selected already, so the press adds just the focus and leaves the others
    // selected. No click is told after a drag.
    EXPECT_EQ(Take(), "2:2>3;drag 2;");
    EXPECT_EQ(GetSelected(), (Numbers{1, 2})) << "all that is selected goes along";
    Click(At(6));
    EXPECT_EQ(Take(), "1:2>0;2:3>0;6:0>3;click;");
    Drag(At(3), At(5), VK_RBUTTON);
    // An item that isn't selected is chosen first, and then dragged alone.
    EXPECT_EQ(Take(), "6:3>0;3:0>3;right drag 3;");
}

TEST_F(ListViewTest, FramesSelectWhatTheyTouch) {
    Make(LVS_REPORT, 30);
    // Far enough right of the label to lie on nothing, so pressing there opens a frame and doesn't
    // drag the item.
    const POINT beside{At(1).x + 220, At(1).y};
    Drag(beside, At(4));
    EXPECT_EQ(Take(), "1:0>2;2:0>2;3:0>2;4:0>2;");
    EXPECT_EQ(GetSelected(), (Numbers{1, 2, 3, 4}));
    PressKey(VK_CONTROL);
    // The frame touches 3 to 6. Of these 3 and 4 were selected and are dropped, 5 and 6 are added,
    // and 1 and 2 stay as they were.
    Drag({beside.x, At(6).y}, At(3));
    ReleaseKey(VK_CONTROL);
    Settle();
    EXPECT_EQ(GetSelected(), (Numbers{1, 2, 5, 6})) << "with Control it turns them round";
    // Held below the view, it goes on to the end.
    MovePointer(beside.x, beside.y);
    PressButton(VK_LBUTTON);
    // The view ends at 210, so this is below it but still on the parent.
    MovePointer(30, 390);
    // The scrolling goes on by itself while the button is held, so the test waits for it, at most
    // 300 rounds. From row 1 to row 29 there are 29 items.
    for (int i = 0; i < 300 && GetSelected().size() != 29; i++) {
        Settle();
        Sleep(5);
    }
    EXPECT_EQ(GetSelected().size(), 29u);
    ReleaseButton(VK_LBUTTON);
    Settle();
}

TEST_F(ListViewTest, BoxesAreChecked) {
    Make(LVS_REPORT, 3);
    Send(LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_CHECKBOXES, LVS_EX_CHECKBOXES);
    // The mask lets just the one bit through, whatever the value says. The result is the set of
    // styles from before the call.
    EXPECT_EQ(Send(LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_ONECLICKACTIVATE, -1), LVS_EX_CHECKBOXES);
    EXPECT_EQ(Send(LVM_GETEXTENDEDLISTVIEWSTYLE), LVS_EX_CHECKBOXES)
        << "what has no effect isn't kept";
    POINT box{8, 0};
    ClientToScreen(view, &box);
    // The width comes from the view and the height from item 1, so the place is on the box, left
    // of the label.
    box.y = At(1).y;
    Click(box);
    // The number of the state picture begins at bit 12: 4096 is the first, an empty box, and 8192
    // the second, a checked one. The 1 added is the focus; a click on the box doesn't select.
    EXPECT_EQ(Take(), "1:4096>4097;1:4097>8193;click;");
    PressKeys({VK_SPACE});
    EXPECT_EQ(Take(), "1:8193>4097;");
    EXPECT_EQ(GetSelected(), Numbers());
}

TEST_F(ListViewTest, ProgramsKeepTextsAndPictures) {
    Make(LVS_REPORT);
    const HIMAGELIST images = ImageList_Create(16, 16, ILC_MASK, 1, 1);
    Send(LVM_SETIMAGELIST, LVSIL_SMALL, images);
    LVITEM item{};
    item.mask = LVIF_TEXT | LVIF_IMAGE;
    // The item holds no text or picture of its own, and the view asks for them by LVN_GETDISPINFO
    // whenever it needs them.
    item.pszText = LPSTR_TEXTCALLBACK;
    item.iImage = I_IMAGECALLBACK;
    Send(LVM_INSERTITEM, 0, &item);
    static char kept[] = "kept elsewhere";
    int asked = 0;
    answers[LVN_GETDISPINFO] = [&](LPARAM lParam) {
        LVITEM& wanted = reinterpret_cast<NMLVDISPINFO*>(lParam)->item;
        asked++;
        // The mask tells what is wanted this time; the other fields are left alone.
        if (wanted.mask & LVIF_TEXT)
            wanted.pszText = kept;
        if (wanted.mask & LVIF_IMAGE)
            wanted.iImage = 7;
        return 0;
    };
    Settle();
    EXPECT_GT(asked, 0) << "when it is painted";
    EXPECT_EQ(GetText(0), kept);
    item.mask = LVIF_IMAGE;
    EXPECT_TRUE(Send(LVM_GETITEM, 0, &item));
    // No picture was added to the list, so 7 is merely an index that must come back as the program
    // gave it.
    EXPECT_EQ(item.iImage, 7);
    // Lists that aren't shared end with the view.
    DestroyWindow(view);
    // The view has destroyed the list already, so a second time must fail.
    EXPECT_FALSE(ImageList_Destroy(images));
}

TEST_F(ListViewTest, IconsHavePlaces) {
    Make(LVS_ICON | LVS_AUTOARRANGE, 12);
    auto getPlaces = [&] {
        std::vector<std::pair<int, int>> places;
        for (int i = 0; i < 12; i++) {
            POINT place;
            EXPECT_TRUE(Send(LVM_GETITEMPOSITION, i, &place));
            places.emplace_back(place.x, place.y);
        }
        return places;
    };
    const auto arranged = getPlaces();
    const LRESULT spacing = Send(LVM_GETITEMSPACING);
    const int across = 384 / LOWORD(spacing);
    EXPECT_EQ(arranged[1].first - arranged[0].first, LOWORD(spacing));
    // The first icon of the second row stands right below the first of all, which shows that this
    // many fit into a row.
    EXPECT_EQ(arranged[across].first, arranged[0].first);
    EXPECT_EQ(arranged[across].second - arranged[0].second, HIWORD(spacing));
    EXPECT_EQ(ClickAt(At(0)), Numbers{0});
    EXPECT_EQ(Press({VK_RIGHT}), Numbers{1});
    EXPECT_EQ(Press({VK_DOWN}), Numbers{1 + across});
    EXPECT_EQ(Press({VK_END}), Numbers{11});
    POINT origin;
    EXPECT_TRUE(Send(LVM_GETORIGIN, 0, &origin));
    // The last icon lies below the visible part, so End has scrolled. The places compared below
    // are the same as before, as they are counted in the whole field of icons and not from the
    // visible corner.
    EXPECT_GT(origin.y, 0);

    // In an arranged view the others make room for an icon that is moved.
    POINT place{arranged[2].first - 9, arranged[2].second + 5};
    EXPECT_TRUE(Send(LVM_SETITEMPOSITION32, 0, &place));
    auto moved = getPlaces();
    EXPECT_EQ(moved[1], arranged[0]);
    EXPECT_EQ(moved[0], arranged[1]);
    EXPECT_EQ(moved[2], arranged[2]);
    // Finds all items equal and so keeps their order, but sorting still puts the icons back in the
    // order of their indexes.
    const PFNLVCOMPARE compare = [](LPARAM, LPARAM, LPARAM) { return 0; };
    Send(LVM_SORTITEMS, 0, reinterpret_cast<LPARAM>(compare));
    EXPECT_EQ(getPlaces(), arranged);

    SetWindowLong(view, GWL_STYLE, GetWindowLong(view, GWL_STYLE) & ~LVS_AUTOARRANGE);
    // Without the arranging an icon may lie anywhere, even outside the view, and the others don't
    // close the gap at place 3.
    place = {500, 33};
    EXPECT_TRUE(Send(LVM_SETITEMPOSITION32, 3, &place));
    moved = getPlaces();
    EXPECT_EQ(moved[3], std::pair(500, 33));
    EXPECT_EQ(moved[4], arranged[4]);
    Add(12, "new");
    EXPECT_TRUE(Send(LVM_GETITEMPOSITION, 12, &place));
    EXPECT_EQ(std::pair(static_cast<int>(place.x), static_cast<int>(place.y)), arranged[3])
        << "the first free place";
    // The shift is small, so the nearest place of the grid is the one the icon came from.
    place = {arranged[5].first + 20, arranged[5].second - 20};
    Send(LVM_SETITEMPOSITION32, 5, &place);
    Send(LVM_ARRANGE, LVA_SNAPTOGRID);
    EXPECT_EQ(getPlaces()[5], arranged[5]);
}

TEST_F(ListViewTest, ListsFillColumnsOneAfterTheOther) {
    Make(LVS_LIST, 40);
    const int page = static_cast<int>(Send(LVM_GETCOUNTPERPAGE));
    const RECT first = GetRect(0);
    int rows = 1;
    // Items of one column share the left edge, so the first that differs tells how many rows a
    // column has. The 40 items fill more than one, or the loop would run past the end.
    while (GetRect(rows).left == first.left)
        rows++;
    EXPECT_EQ(ClickAt(At(1)), Numbers{1});
    // One column to the right is as many items further as a column has rows.
    EXPECT_EQ(Press({VK_RIGHT}), Numbers{1 + rows});
    EXPECT_EQ(Press({VK_LEFT}), Numbers{1});
    EXPECT_EQ(Press({VK_END}), Numbers{39});
    const int top = static_cast<int>(Send(LVM_GETTOPINDEX));
    // The view scrolls sideways by whole columns, so the first item shown is the top of one.
    EXPECT_EQ(top % rows, 0);
    EXPECT_GE(top + page, 40);
    EXPECT_EQ(GetRect(top).left, first.left);
    SetWindowLong(view, GWL_STYLE, (GetWindowLong(view, GWL_STYLE) & ~LVS_TYPEMASK) | LVS_REPORT);
    EXPECT_EQ(GetRect(1).top - GetRect(0).top, 18) << "styles work at once";
}

TEST_F(ListViewTest, ProgramsDrawRowsAndPointingSelects) {
    Numbers drawn;
    // Set before Make, since the height is asked for while the view is being made.
    answers[WM_MEASUREITEM] = [](LPARAM lParam) {
        reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = 40;
        return TRUE;
    };
    answers[WM_DRAWITEM] = [&](LPARAM lParam) {
        auto& draw = *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
        EXPECT_EQ(draw.CtlType, ODT_LISTVIEW);
        EXPECT_EQ(draw.rcItem.bottom - draw.rcItem.top, 40);
        drawn.push_back(static_cast<int>(draw.itemID));
        return TRUE;
    };
    Make(LVS_REPORT | LVS_OWNERDRAWFIXED, 9);
    // Five rows of 40 need 200, more than the 196 inside, so the fifth is cut off but must be
    // drawn as well.
    EXPECT_EQ(drawn, (Numbers{0, 1, 2, 3, 4}));
    drawn.clear();
    SetState(2, LVIS_SELECTED, LVIS_SELECTED);
    Settle();
    EXPECT_EQ(drawn, Numbers{2}) << "only what has changed";

    Send(LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_TRACKSELECT);
    MovePointer(At(1).x, At(1).y);
    Settle();
    // Pointing selects once the pointer has rested for a while, hence the wait.
    Sleep(450);
    Settle();
    EXPECT_EQ(GetSelected(), Numbers{1});
}

TEST_F(ListViewTest, HandlersMayDeleteItemsColumnsAndTheWhole) {
    // Each deed is done from within each of the 14 notifications below, 42 rounds in all. There is
    // little to compare; the point is that the view gets through the steps when items, columns or
    // its own window vanish under it.
    const std::function<void()> deeds[] = {
        [&] { Send(LVM_DELETEALLITEMS); },
        [&] {
            while (Send(LVM_DELETECOLUMN, 0)) {
            }
        },
        [&] { DestroyWindow(view); },
    };
    for (UINT code :
         {NM_SETFOCUS, NM_CLICK, NM_DBLCLK, NM_RCLICK, LVN_ITEMCHANGING, LVN_ITEMCHANGED,
          LVN_INSERTITEM, LVN_DELETEITEM, LVN_COLUMNCLICK, LVN_BEGINDRAG, LVN_BEGINLABELEDIT,
          LVN_ENDLABELEDIT, LVN_GETDISPINFO, LVN_KEYDOWN})
        for (auto& deed : deeds) {
            Make(LVS_REPORT | LVS_EDITLABELS, 4);
            SetText(3, 1, "shown");
            LVITEM item{};
            item.mask = LVIF_TEXT;
            item.iItem = 4;
            // Its text has to be asked for, which brings about LVN_GETDISPINFO.
            item.pszText = LPSTR_TEXTCALLBACK;
            Send(LVM_INSERTITEM, 0, &item);
            // Worked out now, because later the items or the view may be gone and At would fail.
            const POINT third = At(3), second = At(2);
            answers[code] = [&](LPARAM) {
                // A deed sends notifications itself, as deleting all items does with
                // LVN_DELETEITEM. Without this it would be started again from within.
                if (!std::exchange(isInside, true)) {
                    deed();
                    isInside = false;
                }
                return 0;
            };
            DoubleClick(third);
            Settle();
            Drag(second, third);
            // This is in the headings, 28 to the right and 8 down inside the view, and brings
            // about LVN_COLUMNCLICK.
            Click({40, 20});
            Settle();
            PressKeys({VK_SHIFT, VK_END});
            Add(1, "x");
            Send(LVM_EDITLABEL, 0);
            PressKeys({VK_RETURN});
            Click(second, VK_RBUTTON);
            Send(LVM_DELETEITEM, 1);
            Settle();
            // The answer refers to the deed of this round, so it is removed before the view is
            // destroyed and the next round begins.
            answers.clear();
            DestroyWindow(view);
        }
}

// What is selected and where the focus is follows from single steps.
TEST_F(ListViewTest, ManyStepsLeadWhereAModelDoes) {
    Make(LVS_REPORT);
    struct Item {
        std::string text;
        LPARAM data;
        bool isSelected;
    };
    std::vector<Item> model;
    // A fixed start gives the same steps in each run, so a failure can be repeated.
    unsigned number = 7;
    auto choose = [&](size_t count) {
        number = number * 1103515245 + 12345;
        // The upper bits are used, as the lower ones of such a row of numbers repeat soon. A count
        // of 0 is treated as 1, which gives index 0 without a division by zero.
        return static_cast<int>(number / 65536 % std::max<size_t>(count, 1));
    };
    for (int step = 0; step < 4000; step++) {
        const int index = choose(model.size());
        // False just when the model is empty; then a deletion must fail and the other steps are
        // left out.
        const bool isItem = index < static_cast<int>(model.size());
        // Three of eight cases add an item and one deletes, so the list grows in the long run.
        switch (choose(8)) {
        case 0:
        case 1:
        case 2: {
            const int place = choose(model.size() + 1);
            const std::string text = std::to_string(choose(1000));
            ASSERT_EQ(Add(place, text.c_str()), place);
            LVITEM item{};
            item.mask = LVIF_PARAM;
            item.iItem = place;
            // The step is different for each item, and sorting goes by its last digit.
            item.lParam = step;
            Send(LVM_SETITEM, 0, &item);
            model.insert(model.begin() + place, {text, step, false});
            break;
        }
        case 3:
            ASSERT_EQ(Send(LVM_DELETEITEM, index), isItem);
            if (isItem)
                model.erase(model.begin() + index);
            break;
        case 4:
        case 5:
            if (isItem) {
                model[index].isSelected ^= true;
                SetState(index, model[index].isSelected ? LVIS_SELECTED : 0, LVIS_SELECTED);
            }
            break;
        case 6:
            if (step % 50 == 0) {
                const PFNLVCOMPARE compare = [](LPARAM a, LPARAM b, LPARAM divisor) {
                    return static_cast<int>(a % divisor - b % divisor);
                };
                Send(LVM_SORTITEMS, 10, reinterpret_cast<LPARAM>(compare));
                // Many items share a last digit, so the view has to keep equal ones in their
                // order, as this sorting does.
                std::ranges::stable_sort(model, {},
                                         [](const Item& item) { return item.data % 10; });
            }
            break;
        default:
            // The numbers 0 to 3 are a line up, a line down, a page up and a page down.
            Send(WM_VSCROLL, choose(4));
            if (isItem) {
                ASSERT_EQ(GetText(index), model[index].text);
            }
        }
        // The whole comparison is slow, so it is made at every hundredth step, 40 times in all.
        // Painting, too, then has to cope with many changes at once.
        if (step % 100)
            continue;
        Numbers selected;
        for (size_t i = 0; i < model.size(); i++)
            if (model[i].isSelected)
                selected.push_back(static_cast<int>(i));
        ASSERT_EQ(GetSelected(), selected) << step;
        ASSERT_EQ(Send(LVM_GETITEMCOUNT), static_cast<int>(model.size()));
        Settle();
    }
}

// What is scrolled and painted in parts looks like what is painted at once.
TEST_F(ListViewTest, PartsAreAllThatNeedsPainting) {
    auto getPixels = [&] {
        // What is due to be painted must be on the screen before it is copied.
        Settle();
        const HDC screen = GetDC(view), memory = CreateCompatibleDC(screen);
        const HBITMAP bitmap = CreateCompatibleBitmap(screen, 396, 196);
        const HGDIOBJ before = SelectObject(memory, bitmap);
        BitBlt(memory, 0, 0, 396, 196, screen, 0, 0, SRCCOPY);
        // GetDIBits needs a bitmap that isn't selected into a device context.
        SelectObject(memory, before);
        BITMAPINFO info{};
        // With 32 bits a pixel fills one DWORD and rows need no padding. The rows come from the
        // bottom up, which doesn't matter for comparing.
        info.bmiHeader = {sizeof info.bmiHeader, 396, 196, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
        std::vector<DWORD> pixels(396 * 196);
        GetDIBits(memory, bitmap, 0, 196, pixels.data(), &info, DIB_RGB_COLORS);
        DeleteDC(memory);
        DeleteObject(bitmap);
        ReleaseDC(view, screen);
        return pixels;
    };
    unsigned number = 3;
    auto choose = [&](int count) {
        number = number * 1103515245 + 12345;
        return static_cast<int>(number / 65536 % count);
    };
    for (DWORD style : {LVS_REPORT, LVS_LIST, LVS_ICON | LVS_AUTOARRANGE, LVS_SMALLICON}) {
        // The selection is to be painted whether or not the view has the focus.
        Make(style | LVS_SHOWSELALWAYS, 50);
        SetFocus(view);
        for (int step = 0; step < 60; step++) {
            // One to three changes come together before the painting, so that scrolling also meets
            // parts that are still to be painted.
            for (int i = choose(3); i >= 0; i--)
                switch (const int index = choose(50); choose(7)) {
                case 0: SetState(index, choose(4), 3); break;
                case 1: SetText(index, choose(3), std::string(choose(30), 'x')); break;
                case 2: Send(WM_VSCROLL, choose(4)); break;
                case 3: Send(WM_HSCROLL, choose(2)); break;
                case 4: Send(LVM_ENSUREVISIBLE, index); break;
                case 5: PressKeys({VK_DOWN}); break;
                // The deleted item is replaced at the same index, which keeps the count at 50 and
                // each index chosen valid.
                default: Send(LVM_DELETEITEM, index); Add(index, "new");
                }
            const auto inParts = getPixels();
            // Now everything is painted afresh, and any pixel that differs was missed or wrongly
            // moved when it was done in parts.
            InvalidateRect(view, nullptr, true);
            // Comparing to true keeps the 77616 pixels out of the message of a failure.
            ASSERT_EQ(getPixels() == inParts, true) << style << " " << step;
        }
        DestroyWindow(view);
    }
}

}  // namespace
