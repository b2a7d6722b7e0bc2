// Lists: their items, selections and messages, and how a person uses them.
#include <gtest/gtest.h>

#include <algorithm>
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

// A parent that notes what it hears. Items have 18 pixels, and six of them fit.
struct ListBoxTest : testing::Test {
    // The window learns of its test only after it is made. Until then Handle finds null and leaves
    // messages to DefWindowProc.
    ListBoxTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "lists";
        RegisterClass(&type);
        parent = CreateWindowEx(0, "lists", "", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, nullptr,
                                nullptr, nullptr, nullptr);
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
    }
    // The list goes with its parent, and may still send messages on the way. Handle can take them,
    // since the members live until this body has ended.
    ~ListBoxTest() override {
        DestroyWindow(parent);
        Settle();
    }

    // Commands are noted and end here; other messages go to the test's own answer if it has one,
    // and else to DefWindowProc. Answers get only lParam.
    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<ListBoxTest*>(GetWindowLong(window, GWL_USERDATA));
        if (test && message == WM_COMMAND) {
            // The code is the upper half of wParam and may be negative, as LBN_ERRSPACE is: 0xFFFE
            // has to become -2, not 65534.
            test->codes.push_back(static_cast<SHORT>(HIWORD(wParam)));
            // The code is noted before the test is told, so whenTold finds it at the back of
            // codes.
            if (test->whenTold)
                test->whenTold();
            return 0;
        }
        if (test)
            if (auto found = test->answers.find(message); found != test->answers.end())
                return found->second(lParam);
        return DefWindowProc(window, message, wParam, lParam);
    }

    // The height of 108 is six rows of 18, which the expected top items rest on. A second call
    // replaces the handle but leaves the old list in place, so a test destroys that first.
    void Make(DWORD style, const Texts& texts = {}) {
        list = CreateWindowEx(0, "LISTBOX", "", WS_CHILD | WS_VISIBLE | LBS_NOTIFY | style, 10, 10,
                              200, 108, parent, reinterpret_cast<HMENU>(7), nullptr, nullptr);
        for (auto& text : texts)
            Send(LB_ADDSTRING, 0, text.c_str());
        Settle();
    }
    LRESULT Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(list, message, wParam, lParam);
    }
    LRESULT Send(UINT message, WPARAM wParam, const void* data) const {
        return Send(message, wParam, reinterpret_cast<LPARAM>(data));
    }

    // An index that isn't there gives LB_ERR, which is negative, and so an empty text. LB_GETTEXT
    // also writes a closing null, which falls on the string's own.
    std::string GetText(int index) const {
        std::string text(std::max<LRESULT>(Send(LB_GETTEXTLEN, index), 0), 0);
        Send(LB_GETTEXT, index, text.data());
        return text;
    }
    Texts GetTexts() const {
        Texts texts;
        for (int i = 0; i < Send(LB_GETCOUNT); i++)
            texts.push_back(GetText(i));
        return texts;
    }
    // Lists of a single choice answer LB_ERR to the count, which becomes no items instead of a
    // huge size.
    Numbers GetSelected() const {
        Numbers found(std::max<LRESULT>(Send(LB_GETSELCOUNT), 0));
        Send(LB_GETSELITEMS, found.size(), found.data());
        return found;
    }

    // The middle of a visible row, in the parent's pixels: the list begins at 10 and half a row is
    // 9, so row 2 is at 19 + 36 = 55. Rows count from the top item shown, and column is a distance
    // in pixels.
    static POINT At(int row, int column = 0) { return {30 + column, 19 + 18 * row}; }
    // Input is handled first, so the codes are those of everything done since the last call, which
    // are then forgotten.
    Numbers Take() {
        Settle();
        return std::exchange(codes, {});
    }

    HWND parent, list = nullptr;
    Numbers codes;
    std::function<void()> whenTold;
    std::map<UINT, std::function<LRESULT(LPARAM)>> answers;
};

// The order matters: Blueberry stands behind Cherry, so that searches have to skip an item, and
// ten items in six rows make 4 the last top item.
const Texts kFruits = {"Apple", "Banana", "Blackberry", "Cherry", "Blueberry",
                       "Date",  "Elder",  "Fig",        "Grape",  "Honeydew"};

TEST_F(ListBoxTest, ItemsAreAddedSortedFoundAndDeleted) {
    Make(LBS_SORT, {"pear", "Apple", "", "Plum", "apple", "fig"});
    // Case is ignored, and of equal texts the earlier one stays in front: "Apple" was added before
    // "apple".
    EXPECT_EQ(GetTexts(), (Texts{"", "Apple", "apple", "fig", "pear", "Plum"}));
    EXPECT_EQ(Send(LB_INSERTSTRING, 0, "zoo"), 0);
    EXPECT_EQ(Send(LB_INSERTSTRING, -1, "aha"), 7) << "places that are given count, sorted or not";
    // There are eight items now, so 8 would be the last place to insert at.
    EXPECT_EQ(Send(LB_INSERTSTRING, 9, "far"), LB_ERR);

    // A search starts behind the given item and goes round: "ap" after 2 finds 3, and after 3 it
    // comes back to 2. From -1, or from a place beyond the end such as 77, it starts at the top.
    struct {
        UINT message;
        int after;
        const char* text;
        int found;
    } const searches[] = {
        {LB_FINDSTRING, -1, "AP", 2},        {LB_FINDSTRING, 2, "ap", 3},
        {LB_FINDSTRING, 3, "ap", 2},         {LB_FINDSTRINGEXACT, -1, "P", LB_ERR},
        {LB_FINDSTRINGEXACT, -1, "PLUM", 6}, {LB_FINDSTRING, 5, "quince", LB_ERR},
        {LB_FINDSTRING, 77, "zoo", 0},
    };
    for (auto& search : searches)
        EXPECT_EQ(Send(search.message, search.after, search.text), search.found) << search.text;

    // What is chosen stays so while others come and go before it.
    EXPECT_EQ(Send(LB_SELECTSTRING, -1, "fi"), 4);
    EXPECT_EQ(Send(LB_SETITEMDATA, 4, 44), LB_OKAY);
    // A deletion answers how many items are left. Taking item 0 moves "fig" from 4 to 3, and
    // "cherry", sorted in before it, moves it back to 4 along with its data.
    EXPECT_EQ(Send(LB_DELETESTRING, 7), 7);
    EXPECT_EQ(Send(LB_DELETESTRING, 0), 6);
    EXPECT_EQ(Send(LB_GETCURSEL), 3);
    Send(LB_ADDSTRING, 0, "cherry");
    EXPECT_EQ(Send(LB_GETCURSEL), 4);
    EXPECT_EQ(Send(LB_GETITEMDATA, 4), 44);
    EXPECT_EQ(Send(LB_DELETESTRING, 4), 6);
    EXPECT_EQ(Send(LB_GETCURSEL), LB_ERR);
    EXPECT_EQ(Send(LB_DELETESTRING, 6), LB_ERR);
    EXPECT_EQ(Send(LB_SETCURSEL, 3), 3);
    EXPECT_EQ(Send(LB_SETCURSEL, 70), LB_ERR);
    EXPECT_EQ(Send(LB_GETCURSEL), 3);
    // Choosing -1 clears the choice and still answers LB_ERR, so the answer alone doesn't tell
    // this from a failure such as 70, which leaves the choice as it was.
    EXPECT_EQ(Send(LB_SETCURSEL, -1), LB_ERR);
    EXPECT_EQ(Send(LB_SETSEL, true, 1), LB_ERR) << "only one can be selected here";
    EXPECT_EQ(Send(LB_GETSELCOUNT), LB_ERR);
    EXPECT_EQ(Take(), Numbers()) << "only persons are told of";
}

// Blocks of items split, run empty and are passed in every direction.
TEST_F(ListBoxTest, ManyItemsStayInOrder) {
    Make(LBS_SORT);
    std::vector<std::string> expected;
    // The numbers are the same in each run, as unsigned arithmetic wraps. Texts have six digits,
    // so their order is that of the numbers, and some may occur twice.
    unsigned number = 1;
    for (int i = 0; i < 3000; i++) {
        number = number * 1103515245 + 12345;
        const std::string text = std::to_string(100000 + number / 65536 % 30000);
        // A text goes behind its equals, so the list must answer the upper bound.
        const size_t place = std::ranges::upper_bound(expected, text) - expected.begin();
        ASSERT_EQ(Send(LB_ADDSTRING, 0, text.c_str()), static_cast<int>(place));
        expected.insert(expected.begin() + place, text);
        // One is taken for every three added, the very first at once, which empties the list.
        // About 2000 remain.
        if (i % 3 == 0) {
            const size_t gone = number % expected.size();
            Send(LB_DELETESTRING, gone);
            expected.erase(expected.begin() + gone);
        }
    }
    EXPECT_EQ(GetTexts(), expected);
    while (!expected.empty()) {
        // Taking from one third and reading at the half shows that items behind the gap have moved
        // up: of 2000, item 666 goes and item 999 of the rest is read.
        const size_t gone = expected.size() / 3;
        Send(LB_DELETESTRING, gone);
        expected.erase(expected.begin() + gone);
        if (!expected.empty()) {
            ASSERT_EQ(GetText(static_cast<int>(expected.size() / 2)),
                      expected[expected.size() / 2]);
        }
    }
    // A list that has run empty has to take items again.
    EXPECT_EQ(Send(LB_ADDSTRING, 0, "again"), 0);
}

TEST_F(ListBoxTest, KeysAndLettersChooseOne) {
    Make(WS_VSCROLL, kFruits);
    SetFocus(list);
    EXPECT_EQ(Take(), Numbers{LBN_SETFOCUS});
    // Nothing is selected at first, yet Down goes to 1, as the keys start from item 0. Page keys
    // go to the edge of the six visible rows first, so Page Up from 8 stops at the top item, 4,
    // and Page Down from 0 at 5.
    const struct {
        Numbers keys;
        int selected, top;
    } steps[] = {
        {{VK_DOWN}, 1, 0},  {{VK_END}, 9, 4},  {{VK_DOWN}, 9, 4}, {{VK_UP}, 8, 4},
        {{VK_PRIOR}, 4, 4}, {{VK_HOME}, 0, 0}, {{VK_NEXT}, 5, 0}, {{VK_NEXT}, 9, 4},
    };
    for (auto& [keys, selected, top] : steps) {
        const LRESULT before = Send(LB_GETCURSEL);
        PressKeys(keys);
        // A key that can't move the choice, such as Down on the last item, tells the parent
        // nothing.
        EXPECT_EQ(Take(), before == selected ? Numbers() : Numbers{LBN_SELCHANGE});
        EXPECT_EQ(Send(LB_GETCURSEL), selected);
        EXPECT_EQ(Send(LB_GETTOPINDEX), top);
    }
    auto type = [&](const char* text) {
        Type(text);
        Settle();
        return GetText(static_cast<int>(Send(LB_GETCURSEL)));
    };
    EXPECT_EQ(type("b"), "Banana");
    // Together with the letter before, this looks for "blu", which passes Blackberry by.
    EXPECT_EQ(type("lu"), "Blueberry") << "letters add up";
    // A choice by the program ends the typed text; else the next letter would make it "blub".
    Send(LB_SETCURSEL, 0);
    EXPECT_EQ(type("b"), "Banana") << "the program has chosen, too";
    EXPECT_EQ(type("b"), "Blackberry") << "the same letter goes on";
    EXPECT_EQ(type("b"), "Blueberry");
    EXPECT_EQ(type("b"), "Banana");
}

TEST_F(ListBoxTest, LettersAreOneTextUntilSomethingElseIsDone) {
    Make(0, {"Bee", "Lion", "Blackbird"});
    SetFocus(list);
    // After "b", an "l" that joins it means "bl" and finds Blackbird; an "l" on its own finds
    // Lion. So the chosen item shows whether the step between them ended the text. Shift alone
    // doesn't, since capitals need it.
    const struct {
        std::function<void()> step;
        const char* chosen;
    } cases[] = {
        {[] {}, "Blackbird"},
        {[] { PressKeys({VK_SHIFT}); }, "Blackbird"},
        {[] { PressKeys({VK_RETURN}); }, "Lion"},
        {[] { PressKeys({VK_INSERT}); }, "Lion"},
        {[&] {
             SetFocus(parent);
             SetFocus(list);
         },
         "Lion"},
        {[&] { Send(LB_SETCURSEL, 0); }, "Lion"},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        // Each case starts from Bee, wherever the one before ended.
        PressKeys({VK_HOME});
        Type("b");
        Settle();
        cases[i].step();
        Type("l");
        Settle();
        EXPECT_EQ(GetText(static_cast<int>(Send(LB_GETCURSEL))), cases[i].chosen) << i;
    }
}

TEST_F(ListBoxTest, ItemsAddedWithoutPaintingCanBeScrolled) {
    Make(WS_VSCROLL);
    // Without redrawing, the list gets no painting in which to work out its scroll bar, but the
    // range has to be right afterwards: 0 to 9 for ten items.
    Send(WM_SETREDRAW, false);
    for (auto& text : kFruits)
        Send(LB_ADDSTRING, 0, text.c_str());
    Send(WM_SETREDRAW, true);
    InvalidateRect(list, nullptr, true);
    Settle();
    int first, last;
    EXPECT_TRUE(GetScrollRange(list, SB_VERT, &first, &last));
    EXPECT_EQ(last, static_cast<int>(kFruits.size()) - 1);
    EXPECT_TRUE(GetWindowLong(list, GWL_STYLE) & WS_VSCROLL);
}

TEST_F(ListBoxTest, ThePointerChoosesDragsAndScrolls) {
    Make(WS_VSCROLL, kFruits);
    Click(At(2));
    EXPECT_EQ(Take(), (Numbers{LBN_SETFOCUS, LBN_SELCHANGE}));
    EXPECT_EQ(Send(LB_GETCURSEL), 2);
    // The choice follows the pointer from 3 to 4, but the parent is told once.
    Drag(At(3), At(4));
    EXPECT_EQ(Take(), Numbers{LBN_SELCHANGE});
    EXPECT_EQ(Send(LB_GETCURSEL), 4);
    DoubleClick(At(1));
    EXPECT_EQ(Take(), (Numbers{LBN_SELCHANGE, LBN_DBLCLK}));
    // One notch scrolls three items, from 0 to 3, and leaves the choice alone.
    TurnWheel(-1);
    Settle();
    EXPECT_EQ(Send(LB_GETTOPINDEX), 3);
    EXPECT_EQ(Send(LB_GETCURSEL), 1);

    // Held below the list, the pointer takes it to its end.
    MovePointer(30, 30);
    PressButton(VK_LBUTTON);
    MovePointer(30, 200);
    // The pointer rests, so no further moves drive the list; it has to scroll on as time passes.
    // The wait ends after 200 rounds even if item 9 is never reached.
    for (int i = 0; i < 200 && Send(LB_GETCURSEL) != 9; i++) {
        Settle();
        Sleep(5);
    }
    ReleaseButton(VK_LBUTTON);
    EXPECT_EQ(Take(), Numbers{LBN_SELCHANGE});
    EXPECT_EQ(Send(LB_GETCURSEL), 9);

    // Beneath the last item there is nothing to choose.
    while (Send(LB_GETCOUNT) > 3)
        Send(LB_DELETESTRING, 3);
    // Codes of the deletions, if any, are put aside so that the click is judged alone.
    Take();
    Click(At(5));
    EXPECT_EQ(Take(), Numbers());

    // The program may empty the list under the pointer.
    MovePointer(At(1).x, At(1).y);
    PressButton(VK_LBUTTON);
    Settle();
    // The button is still held here, so the next move and the release meet a list without items.
    Send(LB_RESETCONTENT);
    MovePointer(At(2).x, At(2).y);
    Settle();
    ReleaseButton(VK_LBUTTON);
    EXPECT_EQ(Take(), Numbers{}) << "since nothing is chosen";
    EXPECT_EQ(Send(LB_GETCURSEL), LB_ERR);
}

TEST_F(ListBoxTest, ManyAreSelectedByShiftAndControl) {
    Make(LBS_EXTENDEDSEL, kFruits);
    // The key is held around the whole click and released before the selection is read.
    auto click = [&](int row, int key = 0) {
        if (key)
            PressKey(key);
        Click(At(row));
        if (key)
            ReleaseKey(key);
        Settle();
        return GetSelected();
    };
    EXPECT_EQ(click(1), Numbers{1});
    EXPECT_EQ(click(3, VK_SHIFT), (Numbers{1, 2, 3}));
    EXPECT_EQ(click(5, VK_CONTROL), (Numbers{1, 2, 3, 5}));
    // Control takes 2 out and also makes it the start of the next range, which is why Shift on 0
    // then gives 0 to 2 and drops 3 and 5.
    EXPECT_EQ(click(2, VK_CONTROL), (Numbers{1, 3, 5}));
    EXPECT_EQ(click(0, VK_SHIFT), (Numbers{0, 1, 2}));
    EXPECT_EQ(click(4), Numbers{4});
    auto press = [&](Numbers keys) {
        PressKeys(keys);
        Settle();
        return GetSelected();
    };
    // The range runs from 4, the last plain click, so going back up shrinks it. With Control the
    // keys only move the place, and Space then switches the item there, here 0.
    EXPECT_EQ(press({VK_SHIFT, VK_DOWN}), (Numbers{4, 5}));
    EXPECT_EQ(press({VK_SHIFT, VK_UP}), Numbers{4});
    EXPECT_EQ(press({VK_CONTROL, VK_HOME}), Numbers{4});
    EXPECT_EQ(press({VK_CONTROL, VK_SPACE}), (Numbers{0, 4}));
    EXPECT_EQ(press({VK_DOWN}), Numbers{1});
    EXPECT_EQ(press({VK_CONTROL, 'A'}).size(), kFruits.size());
    Drag(At(3), At(1));
    Settle();
    EXPECT_EQ(GetSelected(), (Numbers{1, 2, 3}));
    // A capital needs Shift, which with arrow keys would extend the range; here only Date may be
    // left.
    Type("D");
    Settle();
    EXPECT_EQ(GetSelected(), Numbers{5}) << "Shift is for the letter";

    DestroyWindow(list);
    Make(LBS_MULTIPLESEL, kFruits);
    // Each click switches its own item without any key, and the arrows move without selecting, so
    // Space works on item 2 below 1.
    EXPECT_EQ(click(1), Numbers{1});
    EXPECT_EQ(click(3), (Numbers{1, 3}));
    EXPECT_EQ(click(1), Numbers{3});
    EXPECT_EQ(press({VK_DOWN}), Numbers{3});
    EXPECT_EQ(press({VK_SPACE}), (Numbers{2, 3}));
    // The index -1 means all items. Then 4 to 6 are selected, a range of just 5 keeps it so, and 6
    // to 9 are cleared, which leaves 4 and 5.
    Send(LB_SETSEL, false, -1);
    Send(LB_SELITEMRANGEEX, 4, 6);
    Send(LB_SELITEMRANGEEX, 5, 5);
    Send(LB_SELITEMRANGE, false, MAKELONG(6, 9));
    EXPECT_EQ(GetSelected(), (Numbers{4, 5}));
}

TEST_F(ListBoxTest, ProgramsDrawItemsOfTheirHeights) {
    std::vector<UINT> drawn;
    Numbers deleted;
    // The answers are in place before the list is made, as it asks for heights and order while
    // items are added. Each item is ten times its number high.
    answers[WM_MEASUREITEM] = [](LPARAM lParam) {
        auto& measure = *reinterpret_cast<MEASUREITEMSTRUCT*>(lParam);
        measure.itemHeight = static_cast<UINT>(10 * measure.itemData);
        return TRUE;
    };
    answers[WM_DRAWITEM] = [&](LPARAM lParam) {
        auto& draw = *reinterpret_cast<DRAWITEMSTRUCT*>(lParam);
        drawn.push_back(draw.itemID);
        EXPECT_EQ(draw.rcItem.bottom - draw.rcItem.top, static_cast<int>(10 * draw.itemData));
        EXPECT_EQ(draw.CtlID, 7u);
        return TRUE;
    };
    answers[WM_DELETEITEM] = [&](LPARAM lParam) {
        deleted.push_back(static_cast<int>(reinterpret_cast<DELETEITEMSTRUCT*>(lParam)->itemData));
        return TRUE;
    };
    answers[WM_COMPAREITEM] = [&](LPARAM lParam) {
        auto& compare = *reinterpret_cast<COMPAREITEMSTRUCT*>(lParam);
        return compare.itemData1 < compare.itemData2   ? -1
               : compare.itemData1 > compare.itemData2 ? 1
                                                       : 0;
    };
    Make(LBS_OWNERDRAWVARIABLE | LBS_SORT | WS_VSCROLL);
    // The list holds no texts, so these numbers are the items' data. Sorted they are 1 to 5, with
    // tops at 0, 10, 30, 60 and 100; the last is partly within the 108 pixels and is drawn, too.
    for (int data : {5, 1, 4, 2, 3})
        Send(LB_ADDSTRING, 0, data);
    Settle();
    EXPECT_EQ(drawn, (std::vector<UINT>{0, 1, 2, 3, 4}));
    RECT place;
    Send(LB_GETITEMRECT, 3, &place);
    EXPECT_EQ(place.top, 60);
    // Item 2 covers 30 to 59. A point above the list gives the nearest item, 0, with 1 in the
    // upper half to say that it lies outside.
    EXPECT_EQ(Send(LB_ITEMFROMPOINT, 0, MAKELONG(5, 59)), 2);
    EXPECT_EQ(Send(LB_ITEMFROMPOINT, 0, MAKELONG(5, -9)), MAKELONG(0, 1));
    Send(LB_SETCURSEL, 4);
    EXPECT_EQ(Send(LB_GETTOPINDEX), 3) << "40 and 50 of 108 pixels";
    Send(LB_DELETESTRING, 1);
    // Done here while the vectors still live, as the answers refer to them and the fixture's
    // destructor runs later. The rest are deleted from last to first.
    DestroyWindow(list);
    EXPECT_EQ(deleted, (Numbers{2, 5, 4, 3, 1}));
}

TEST_F(ListBoxTest, ColumnsFillOneAfterTheOther) {
    Make(LBS_MULTICOLUMN | WS_HSCROLL, kFruits);
    // Ten items need two columns of 120, more than the width of 200, so a bar appears and leaves
    // five rows. Item 6 is then row 1 of the second column, and Left goes back five, to 1.
    Send(LB_SETCOLUMNWIDTH, 120);
    RECT place;
    Send(LB_GETITEMRECT, 6, &place);
    EXPECT_EQ(place.left, 120) << "the bar takes a row";
    EXPECT_EQ(place.top, 18);
    Click(At(1, 120));
    Settle();
    EXPECT_EQ(Send(LB_GETCURSEL), 6);
    PressKeys({VK_LEFT});
    Settle();
    EXPECT_EQ(Send(LB_GETCURSEL), 1);
}

TEST_F(ListBoxTest, ItemsAreDragged) {
    Make(WS_VSCROLL, kFruits);
    // The number of this message is known only at run time, and the list and its parent find it by
    // the same name.
    const UINT message = RegisterWindowMessage("commctrl_DragListMsg");
    Numbers heard, items;
    LRESULT dragsItself = TRUE;
    answers[message] = [&](LPARAM lParam) -> LRESULT {
        auto& info = *reinterpret_cast<DRAGLISTINFO*>(lParam);
        // These come with the movement of the pointer, and how many there are isn't fixed, so they
        // aren't noted.
        if (info.uNotification == DL_DRAGGING)
            return DL_CURSORSET;
        heard.push_back(static_cast<int>(info.uNotification));
        items.push_back(LBItemFromPt(list, info.ptCursor, false));
        return dragsItself;
    };
    ASSERT_TRUE(MakeDragList(list));
    Click(At(2));
    EXPECT_EQ(Take(), (Numbers{LBN_SETFOCUS, LBN_SELCHANGE}));
    EXPECT_EQ(heard, Numbers()) << "a click is no drag";
    // The press chooses 1, and the drag leaves it chosen, unlike in an ordinary list, where the
    // choice follows the pointer.
    Drag(At(1), At(4));
    EXPECT_EQ(Take(), Numbers{LBN_SELCHANGE});
    EXPECT_EQ(Send(LB_GETCURSEL), 1);
    EXPECT_EQ(heard, (Numbers{DL_BEGINDRAG, DL_DROPPED}));
    EXPECT_EQ(items.back(), 4);
    EXPECT_FALSE(GetCapture());
    // A parent that runs a drag of its own says so.
    dragsItself = FALSE;
    heard.clear();
    Drag(At(3), At(5));
    Take();
    EXPECT_EQ(heard, Numbers{DL_BEGINDRAG});

    // The point is below the list, so no item is there, but asking with scrolling on moves the top
    // from 0 to 1.
    EXPECT_EQ(LBItemFromPt(list, {50, 300}, true), -1);
    EXPECT_EQ(Send(LB_GETTOPINDEX), 1);
    Settle();
    auto getPixel = [&] {
        const HDC dc = GetDC(list);
        // With 1 at the top, item 5 begins at 4 * 18 = 72, where the mark for inserting before it
        // is drawn.
        const COLORREF pixel = GetPixel(dc, 150, 72);
        ReleaseDC(list, dc);
        return pixel;
    };
    const COLORREF before = getPixel();
    DrawInsert(parent, list, 5);
    EXPECT_NE(getPixel(), before);
    // The place -1 takes the mark away, and what was under it has to come back.
    DrawInsert(parent, list, -1);
    EXPECT_EQ(getPixel(), before);
}

TEST_F(ListBoxTest, HandlersMayDestroyIt) {
    // A double click on a new list brings these three codes in this order, so the list is
    // destroyed at a different point of the same input each time. What follows must cope with a
    // window that is gone.
    for (int code : {LBN_SETFOCUS, LBN_SELCHANGE, LBN_DBLCLK}) {
        Make(0, kFruits);
        whenTold = [&] {
            if (codes.back() == code)
                DestroyWindow(list);
        };
        DoubleClick(At(1));
        Take();
        EXPECT_FALSE(IsWindow(list)) << code;
    }
}

}  // namespace
