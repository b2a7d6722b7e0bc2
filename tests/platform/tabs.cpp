// Tabs: their rows, what they tell, and how a person uses them.
#include <vector>

#include "commctrl.h"
#include "listener.h"

using namespace testing_platform;

namespace {

struct TabTest : Listener {
    void MakeTabs(DWORD style, const std::vector<const char*>& texts, int width = 300) {
        Make("SysTabControl32", style, width, 200);
        for (const char* text : texts)
            Insert(static_cast<int>(Send(TCM_GETITEMCOUNT)), text);
        Take();
    }
    LRESULT Insert(int index, const char* text, LPARAM data = 0) const {
        TCITEM item{};
        item.mask = TCIF_TEXT | TCIF_PARAM;
        item.pszText = const_cast<char*>(text);
        item.lParam = data;
        return Send(TCM_INSERTITEM, index, &item);
    }
    RECT GetPlace(int index) const {
        RECT place{};
        Send(TCM_GETITEMRECT, index, &place);
        return place;
    }
    void ClickTab(int index) const {
        const RECT place = GetPlace(index);
        Click({10 + (place.left + place.right) / 2, 10 + (place.top + place.bottom) / 2});
        Settle();
    }
    LRESULT GetSelected() const { return Send(TCM_GETCURSEL); }
};

const std::string kChange = "notify-552 notify-551";  // asked, and told

TEST_F(TabTest, AreInsertedChangedAndDeleted) {
    MakeTabs(0, {"General", "Printing"});
    EXPECT_EQ(GetSelected(), 0) << "the first one";
    EXPECT_EQ(Insert(0, "New", 77), 0);
    EXPECT_EQ(GetSelected(), 1);
    EXPECT_EQ(Insert(50, "Last"), 3);
    EXPECT_EQ(Insert(-1, "None"), -1);

    char text[5];
    TCITEM item{};
    item.mask = TCIF_TEXT | TCIF_PARAM;
    item.pszText = text;
    item.cchTextMax = sizeof text;
    EXPECT_TRUE(Send(TCM_GETITEM, 2, &item));
    EXPECT_STREQ(text, "Prin");
    EXPECT_TRUE(Send(TCM_GETITEM, 0, &item));
    EXPECT_EQ(item.lParam, 77);
    EXPECT_FALSE(Send(TCM_GETITEM, 4, &item));

    EXPECT_TRUE(Send(TCM_DELETEITEM, 0));
    EXPECT_EQ(GetSelected(), 0);
    EXPECT_EQ(Send(TCM_SETCURSEL, 2), 0);
    EXPECT_EQ(Send(TCM_SETCURSEL, 3), -1);
    EXPECT_TRUE(Send(TCM_DELETEITEM, 2));
    EXPECT_EQ(GetSelected(), -1);
    EXPECT_FALSE(Send(TCM_DELETEITEM, 2));
    EXPECT_TRUE(Send(TCM_DELETEALLITEMS));
    EXPECT_EQ(Send(TCM_GETITEMCOUNT), 0);
    EXPECT_EQ(Take(), "") << "only persons are told of";
}

TEST_F(TabTest, AreChosenByMouseAndKeys) {
    MakeTabs(TCS_FOCUSONBUTTONDOWN, {"General", "Printing", "Database"});
    ClickTab(2);
    EXPECT_EQ(Take(), kChange);
    EXPECT_EQ(GetSelected(), 2);
    EXPECT_EQ(GetFocus(), control);
    ClickTab(2);
    EXPECT_EQ(Take(), "");
    struct {
        int key, selected;
    } const cases[] = {
        {VK_RIGHT, 2}, {VK_LEFT, 1}, {VK_HOME, 0}, {VK_LEFT, 0}, {VK_DOWN, 0}, {VK_END, 2},
    };
    for (auto& each : cases) {
        const bool isNew = GetSelected() != each.selected;
        PressKeys({each.key});
        EXPECT_EQ(Take(), isNew ? kChange : "") << each.key;
        EXPECT_EQ(GetSelected(), each.selected) << each.key;
    }
    // The page is a matter of what lies there.
    EXPECT_EQ(WindowFromPoint({100, 100}), parent);
    EXPECT_EQ(WindowFromPoint({20, 20}), control);

    answer = [](UINT, WPARAM, LPARAM) { return TRUE; };
    ClickTab(0);
    EXPECT_EQ(Take(), "notify-552") << "refused";
    EXPECT_EQ(GetSelected(), 2);
}

TEST_F(TabTest, ButtonsAreChosenWhenTheyAreReleased) {
    MakeTabs(TCS_BUTTONS | TCS_FOCUSNEVER, {"General", "Printing", "Database"});
    const RECT first = GetPlace(0), second = GetPlace(1);
    Drag({second.left + 20, 20}, {first.left + 20, 20});
    EXPECT_EQ(Take(), "");
    ClickTab(1);
    EXPECT_EQ(Take(), kChange);
    EXPECT_NE(GetFocus(), control);
}

TEST_F(TabTest, LieInRowsOrAreScrolled) {
    const std::vector<const char*> texts = {"General", "Printing", "Database",
                                            "Colours", "Folders",  "Languages"};
    MakeTabs(TCS_MULTILINE, texts, 150);
    const int rows = static_cast<int>(Send(TCM_GETROWCOUNT));
    ASSERT_EQ(rows, 3);
    RECT page{0, 0, 150, 200};
    Send(TCM_ADJUSTRECT, FALSE, &page);
    for (int i : {0, 5, 2}) {
        ClickTab(i);
        EXPECT_EQ(GetSelected(), i);
        EXPECT_EQ(GetPlace(i).bottom, page.top - 1) << "next to the page";
    }
    PressKeys({VK_UP});
    Settle();
    EXPECT_NE(GetSelected() / 2, 1) << "of another row";
    const RECT inside = page;
    Send(TCM_ADJUSTRECT, TRUE, &page);
    EXPECT_EQ(page.bottom - page.top, 200);
    EXPECT_EQ(page.right, 150);
    EXPECT_LT(inside.right, 150);

    DestroyWindow(control);
    MakeTabs(0, texts, 150);
    EXPECT_EQ(Send(TCM_GETROWCOUNT), 1);
    EXPECT_GT(GetPlace(5).left, 150);
    Click({150, 20});  // the arrow to the right
    Settle();
    EXPECT_LT(GetPlace(0).left, 0);
    Send(TCM_SETCURSEL, 5);
    EXPECT_LT(GetPlace(5).right, 150);
    Send(TCM_SETCURSEL, 0);
    EXPECT_EQ(GetPlace(0).left, 0);
}

TEST_F(TabTest, HaveTheSizeThatTheyAreGiven) {
    MakeTabs(TCS_FIXEDWIDTH, {"General", "Printing"});
    const LRESULT before = Send(TCM_SETITEMSIZE, 0, MAKELONG(60, 30));
    EXPECT_EQ(GetPlace(1).left, 60);
    EXPECT_EQ(GetPlace(1).bottom, 30);
    EXPECT_EQ(Send(TCM_SETITEMSIZE, 0, before), MAKELONG(60, 30));
    EXPECT_EQ(GetPlace(1).left, LOWORD(before));
    EXPECT_EQ(GetPlace(1).bottom, HIWORD(before));
}

TEST_F(TabTest, MayEndWhileTheyTell) {
    for (int last : {TCN_SELCHANGING, TCN_SELCHANGE}) {
        MakeTabs(0, {"General", "Printing"});
        answer = [&](UINT, WPARAM, LPARAM record) {
            if (static_cast<int>(reinterpret_cast<NMHDR*>(record)->code) == last)
                DestroyWindow(control);
            return 0;
        };
        ClickTab(1);
        Take();
        EXPECT_FALSE(IsWindow(control));
        answer = nullptr;
    }
    MakeTabs(0, {"General", "Printing"});
    answer = [&](UINT, WPARAM, LPARAM) { return Send(TCM_DELETEALLITEMS) - 1; };
    ClickTab(1);
    EXPECT_EQ(Take(), "notify-552") << "there is nothing left to choose";
}

}  // namespace
