// Trees: their items and branches, what their parent is told, and how a person uses them.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "commctrl.h"
#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

using Texts = std::vector<std::string>;

// The words that Hear notes for each code. A code that isn't listed leaves no word.
// ItemsAndTheTreeMayGoAtAnyTime goes through this list, so a new entry also needs an action there
// that causes it.
const std::map<UINT, std::string> kCodes = {
    {NM_CLICK, "click"},
    {NM_DBLCLK, "double"},
    {NM_RCLICK, "right"},
    {NM_RETURN, "return"},
    {TVN_SELCHANGING, "choosing"},
    {TVN_SELCHANGED, "chosen"},
    {TVN_ITEMEXPANDING, "opening"},
    {TVN_ITEMEXPANDED, "opened"},
    {TVN_BEGINDRAG, "drag"},
    {TVN_BEGINRDRAG, "right drag"},
    {TVN_DELETEITEM, "gone"},
    {TVN_BEGINLABELEDIT, "editing"},
    {TVN_ENDLABELEDIT, "edited"},
};

// A parent that notes what it hears. Rows have 18 pixels, and six of them fit.
struct TreeViewTest : testing::Test {
    TreeViewTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "trees";
        RegisterClass(&type);
        parent = CreateWindowEx(0, "trees", "", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, nullptr,
                                nullptr, nullptr, nullptr);
        // Must come before Make, so that Handle can find the test from the tree's first
        // notification on.
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
        Make(TVS_HASBUTTONS | TVS_LINESATROOT | TVS_EDITLABELS);
        Settle();
    }
    ~TreeViewTest() override {
        // By now the body of the test has ended and the callback may refer to its variables.
        // Destroying the tree can still send notifications, so the callback goes first.
        whenTold = nullptr;
        DestroyWindow(parent);
        Settle();
    }

    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<TreeViewTest*>(GetWindowLong(window, GWL_USERDATA));
        if (test && message == WM_NOTIFY)
            return test->Hear(*reinterpret_cast<NMHDR*>(lParam));
        // wParam is the window for which the menu is wanted. Requests that come from elsewhere are
        // not noted.
        if (test && message == WM_CONTEXTMENU && reinterpret_cast<HWND>(wParam) == test->tree)
            test->Note("menu");
        return DefWindowProc(window, message, wParam, lParam);
    }

    void Note(const std::string& text) { heard += (heard.empty() ? "" : " ") + text; }
    LRESULT Hear(NMHDR& header) {
        // Deletions don't become words but add the item's data to gone, so that tests can count
        // them without disturbing the expected sequences.
        const auto found = kCodes.find(header.code);
        if (found != kCodes.end() && header.code != TVN_DELETEITEM)
            Note(found->second);
        if (header.code == TVN_DELETEITEM)
            gone.push_back(reinterpret_cast<NMTREEVIEW&>(header).itemOld.lParam);
        // The callback's result is the parent's answer to the tree, where nonzero mostly means a
        // refusal. It runs last because it may delete the item or destroy the tree.
        return whenTold ? whenTold(header) : 0;
    }
    std::string Take() {
        // Waiting messages are handled first, so what a click or a key has caused is included.
        // Then the notes start afresh.
        Settle();
        return std::exchange(heard, {});
    }

    void Make(DWORD style) {
        // The height of 108 makes the six rows of 18. The handle of an earlier tree is
        // overwritten, so a caller who replaces the tree destroys the old one first.
        tree = CreateWindowEx(0, "SysTreeView32", "", WS_CHILD | WS_VISIBLE | style, 10, 10, 200,
                              108, parent, reinterpret_cast<HMENU>(7), nullptr, nullptr);
    }
    // Without data, lParam is null. Send(TVM_DELETEITEM) thus names no item and clears the whole
    // tree.
    LRESULT Send(UINT message, WPARAM wParam = 0, const void* data = nullptr) const {
        return SendMessage(tree, message, wParam, reinterpret_cast<LPARAM>(data));
    }
    HTREEITEM Add(const char* text, HTREEITEM in = nullptr, HTREEITEM after = TVI_LAST,
                  LPARAM data = 0) const {
        // A null parent means the top level, just like TVI_ROOT. The mask names text and data, so
        // the other fields of the item are not read.
        TVINSERTSTRUCT record{in, after, {TVIF_TEXT | TVIF_PARAM}};
        record.item.pszText = const_cast<char*>(text);
        record.item.lParam = data;
        return reinterpret_cast<HTREEITEM>(Send(TVM_INSERTITEM, 0, &record));
    }
    HTREEITEM Get(WPARAM relation, HTREEITEM item = nullptr) const {
        return reinterpret_cast<HTREEITEM>(Send(TVM_GETNEXTITEM, relation, item));
    }
    std::string GetText(HTREEITEM item) const {
        char text[100] = "";
        TVITEM record{TVIF_TEXT, item, 0, 0, text, sizeof text};
        // A failed query gives "(none)", which tests use to see that a handle no longer stands for
        // an item.
        return Send(TVM_GETITEM, 0, &record) ? text : "(none)";
    }
    std::string GetCaret() const { return GetText(Get(TVGN_CARET)); }
    bool IsOpen(HTREEITEM item) const {
        // The state mask limits the answer to TVIS_EXPANDED, so any nonzero state means open.
        TVITEM record{TVIF_STATE, item, 0, TVIS_EXPANDED};
        return Send(TVM_GETITEM, 0, &record) && record.state;
    }
    // What can be scrolled to, from the top down.
    Texts GetRows() const {
        Texts rows;
        for (HTREEITEM item = Get(TVGN_ROOT); item; item = Get(TVGN_NEXTVISIBLE, item))
            rows.push_back(GetText(item));
        return rows;
    }
    RECT GetPlace(HTREEITEM item, bool onlyText = true) const {
        RECT place{};
        // TVM_GETITEMRECT expects the item's handle in the first bytes of the very rectangle that
        // it fills. With onlyText it gives the label, otherwise the whole row. A failure shows as
        // -1 on all sides.
        std::memcpy(&place, &item, sizeof item);
        return Send(TVM_GETITEMRECT, onlyText, &place) ? place : RECT{-1, -1, -1, -1};
    }
    POINT At(HTREEITEM item, int x = 5) const {
        // x counts from the left edge of the label: 5 is on the text, -10 on the button before it,
        // and 150 in the row behind it. 9 is the middle of a row of 18 pixels.
        const RECT place = GetPlace(item);
        POINT point{place.left + x, place.top + 9};
        ClientToScreen(tree, &point);
        return point;
    }
    void Press(std::vector<int> keys) {
        PressKeys(keys);
        Settle();
    }

    // Customers and their orders.
    void Fill() {
        // Nothing is opened, so three rows show at first: Customers, Articles and Suppliers.
        // Suppliers has no children, which some tests rely on.
        customers = Add("Customers");
        baker = Add("Baker", customers);
        inn = Add("Inn", customers);
        articles = Add("Articles");
        roses = Add("Roses", articles);
        suppliers = Add("Suppliers");
        Settle();
    }

    HWND parent, tree = nullptr;
    HTREEITEM customers, baker, inn, articles, roses, suppliers;
    std::string heard;
    std::vector<LPARAM> gone;
    std::function<LRESULT(NMHDR&)> whenTold;
};

TEST_F(TreeViewTest, ItemsStandWhereTheyArePut) {
    const HTREEITEM middle = Add("middle");
    Add("first", TVI_ROOT, TVI_FIRST);
    const HTREEITEM last = Add("last");
    Add("behind", nullptr, middle);
    // Sorting ignores case. By character codes "Plum" would stand before "fig".
    for (const char* text : {"pear", "Apple", "fig", "Plum"})
        Add(text, last, TVI_SORT);
    Send(TVM_EXPAND, TVE_EXPAND, last);
    EXPECT_EQ(GetRows(),
              (Texts{"first", "middle", "behind", "last", "Apple", "fig", "pear", "Plum"}));

    // TVI_FIRST is a position and not a parent, so nothing is inserted. The count below stays at
    // four items and four children.
    EXPECT_EQ(Add("x", TVI_FIRST), nullptr);
    EXPECT_EQ(Add("x", last, middle), nullptr) << "not among the children";
    EXPECT_EQ(Send(TVM_GETCOUNT), 8);
    EXPECT_EQ(Get(TVGN_PARENT, Get(TVGN_CHILD, last)), last);
    EXPECT_EQ(Get(TVGN_PARENT, last), nullptr);
    EXPECT_EQ(Get(TVGN_PREVIOUS, middle), Get(TVGN_ROOT));

    // Other items never take over the handle of one that has gone.
    EXPECT_TRUE(Send(TVM_DELETEITEM, 0, middle));
    // Ten new items give the tree many chances to use the freed handle again. An old handle must
    // keep failing instead of naming a stranger.
    for (int i = 0; i < 10; i++)
        EXPECT_NE(Add("new", last), middle);
    EXPECT_EQ(GetText(middle), "(none)");
    EXPECT_FALSE(Send(TVM_DELETEITEM, 0, middle));
    EXPECT_FALSE(Send(TVM_SELECTITEM, TVGN_CARET, middle));
    EXPECT_EQ(Add("x", middle), nullptr);
    Send(TVM_SORTCHILDREN, 0, last);
    EXPECT_EQ(GetText(Get(TVGN_CHILD, last)), "Apple");
    EXPECT_TRUE(Send(TVM_DELETEITEM, 0, TVI_ROOT));
    EXPECT_EQ(Send(TVM_GETCOUNT), 0);
    // Eight items and the ten new ones. The refused ones were never there, and each of the others
    // is reported once.
    EXPECT_EQ(gone.size(), 18u);
}

TEST_F(TreeViewTest, KeysMoveOpenAndClose) {
    Fill();
    SetFocus(tree);
    // The steps build on each other, so their order matters. The first VK_RIGHT opens Customers,
    // the second goes to its child Baker, and the third does nothing because Baker has no
    // children. Closing is heard as "opening opened", too, since both directions send the same
    // codes.
    const struct {
        std::vector<int> keys;
        const char *caret, *heard;
    } steps[] = {
        {{VK_DOWN}, "Customers", "choosing chosen"},
        {{VK_LEFT}, "Customers", ""},
        {{VK_RIGHT}, "Customers", "opening opened"},
        {{VK_RIGHT}, "Baker", "choosing chosen"},
        {{VK_RIGHT}, "Baker", ""},
        {{VK_END}, "Suppliers", "choosing chosen"},
        {{VK_UP}, "Articles", "choosing chosen"},
        {{VK_ADD}, "Articles", "opening opened"},
        {{VK_SUBTRACT}, "Articles", "opening opened"},
        {{VK_UP}, "Inn", "choosing chosen"},
        {{VK_LEFT}, "Customers", "choosing chosen"},
        {{VK_LEFT}, "Customers", "opening opened"},
        {{VK_NEXT}, "Suppliers", "choosing chosen"},
        {{VK_HOME}, "Customers", "choosing chosen"},
        {{VK_MULTIPLY}, "Customers", "opening opened"},
        {{VK_RETURN}, "Customers", "return"},
        {{VK_SHIFT, VK_F10}, "Customers", "menu"},
        {{'B'}, "Baker", "choosing chosen"},
        {{'I'}, "Baker", ""},  // nothing begins with "bi"
        {{VK_HOME}, "Customers", "choosing chosen"},
        {{'C'}, "Customers", ""},
        {{VK_SUBTRACT}, "Customers", "opening opened"},  // and is no part of a text
        {{VK_ADD}, "Customers", "opening opened"},
        {{VK_DOWN}, "Baker", "choosing chosen"},
        {{VK_BACK}, "Customers", "choosing chosen"},
    };
    // Drops what filling the tree and setting the focus may have caused, so that the first step is
    // compared with its own notes alone.
    Take();
    for (auto& step : steps) {
        Press(step.keys);
        EXPECT_EQ(GetCaret(), step.caret) << step.keys[0];
        EXPECT_EQ(Take(), step.heard) << step.keys[0];
    }
}

TEST_F(TreeViewTest, ThePointerChoosesOpensAndDrags) {
    Fill();
    Click(At(customers));
    EXPECT_EQ(Take(), "choosing chosen click");
    // Ten pixels left of the label is the button, which opens the branch without choosing anything
    // there.
    Click(At(customers, -10));
    EXPECT_EQ(Take(), "opening opened click");
    EXPECT_TRUE(IsOpen(customers));
    Click(At(baker, 150));
    EXPECT_EQ(Take(), "choosing chosen click") << "the row counts, not only the text";
    // Baker was selected, so the first click chooses Customers and the second one is the double
    // click, which closes the branch.
    DoubleClick(At(customers));
    EXPECT_EQ(Take(), "choosing chosen click double opening opened");
    EXPECT_FALSE(IsOpen(customers));
    // The tree begins at y = 10 and its three closed rows end at 10 + 3 * 18 = 64, so 110 is still
    // in the tree but on no item.
    Click({30, 110});
    EXPECT_EQ(Take(), "click") << "beneath the items";
    EXPECT_EQ(GetCaret(), "Customers");

    // The menu is for another item than the selected one.
    Click(At(suppliers), VK_RBUTTON);
    EXPECT_EQ(Take(), "right menu");
    EXPECT_EQ(GetCaret(), "Customers");
    whenTold = [&](NMHDR& header) {
        if (header.code == TVN_BEGINDRAG || header.code == TVN_BEGINRDRAG) {
            // The notification names the item where the drag has begun, not the one beneath the
            // pointer. The capture must be free by then, so that the parent can take it for the
            // drag.
            EXPECT_EQ(reinterpret_cast<NMTREEVIEW&>(header).itemNew.hItem, articles);
            EXPECT_EQ(GetCapture(), nullptr);
        }
        // A nonzero answer to NM_RCLICK says that the parent has dealt with the click, so no
        // WM_CONTEXTMENU follows.
        return header.code == NM_RCLICK;
    };
    Click(At(suppliers), VK_RBUTTON);
    EXPECT_EQ(Take(), "right") << "who takes the click has shown a menu, too";
    Drag(At(articles), At(suppliers));
    EXPECT_EQ(Take(), "choosing chosen drag");
    Drag(At(articles), At(suppliers), VK_RBUTTON);
    EXPECT_EQ(Take(), "right drag");
}

TEST_F(TreeViewTest, TheParentMayForbid) {
    Fill();
    Send(TVM_SELECTITEM, TVGN_CARET, articles);
    // A nonzero answer to either of these stops the action: the message returns false, and the
    // selection and the branch stay as they were.
    whenTold = [](NMHDR& header) {
        return header.code == TVN_SELCHANGING || header.code == TVN_ITEMEXPANDING;
    };
    EXPECT_FALSE(Send(TVM_SELECTITEM, TVGN_CARET, suppliers));
    EXPECT_EQ(GetCaret(), "Articles");
    EXPECT_FALSE(Send(TVM_EXPAND, TVE_EXPAND, articles));
    EXPECT_FALSE(IsOpen(articles));
    // The state alone can always be set, and nobody hears of it.
    Take();
    TVITEM state{TVIF_STATE, articles, TVIS_EXPANDED, TVIS_EXPANDED};
    EXPECT_TRUE(Send(TVM_SETITEM, 0, &state));
    EXPECT_EQ(GetRows(), (Texts{"Customers", "Articles", "Roses", "Suppliers"}));
    EXPECT_EQ(Take(), "");

    // Children may come only when they are asked for.
    TVITEM some{TVIF_CHILDREN, suppliers, 0, 0, nullptr, 0, 0, 0, 1};
    // Suppliers is said to have children although none exist, so that it can be opened at all. The
    // callback then adds one during TVN_ITEMEXPANDING, just in time for the opening.
    Send(TVM_SETITEM, 0, &some);
    whenTold = [&](NMHDR& header) {
        if (header.code == TVN_ITEMEXPANDING)
            Add("Miller", suppliers);
        return 0;
    };
    EXPECT_TRUE(Send(TVM_EXPAND, TVE_EXPAND, suppliers));
    EXPECT_EQ(GetRows().back(), "Miller");
    whenTold = nullptr;
    // TVE_COLLAPSERESET deletes the children as well. With no callback to add new ones, the branch
    // can't be opened again.
    EXPECT_TRUE(Send(TVM_EXPAND, TVE_COLLAPSE | TVE_COLLAPSERESET, suppliers));
    EXPECT_EQ(Get(TVGN_CHILD, suppliers), nullptr);
    EXPECT_FALSE(Send(TVM_EXPAND, TVE_EXPAND, suppliers));
}

TEST_F(TreeViewTest, TheSelectionOutlivesItsItem) {
    Fill();
    Send(TVM_SELECTITEM, TVGN_CARET, inn);
    EXPECT_TRUE(IsOpen(customers)) << "so that it can be seen";
    Take();
    Send(TVM_DELETEITEM, 0, inn);
    // Inn was the last child, so the selection goes to the one before it. The parent hears
    // "chosen" without "choosing", as there is nothing left that it could refuse.
    EXPECT_EQ(GetCaret(), "Baker");
    EXPECT_EQ(Take(), "chosen");
    // Baker would be selected but hidden, so the selection moves up to the item that is closed.
    Send(TVM_EXPAND, TVE_COLLAPSE, customers);
    EXPECT_EQ(GetCaret(), "Customers");
    Send(TVM_DELETEITEM, 0, customers);
    // Customers has nothing before it, so the selection goes on to the next item.
    EXPECT_EQ(GetCaret(), "Articles");
    Send(TVM_DELETEITEM);
    EXPECT_EQ(Get(TVGN_CARET), nullptr);
}

TEST_F(TreeViewTest, LabelsAreChangedInPlace) {
    Fill();
    SetFocus(tree);
    Send(TVM_SELECTITEM, TVGN_CARET, customers);
    Take();
    LRESULT isTaken = true;
    std::string text;
    whenTold = [&](NMHDR& header) {
        const auto& record = reinterpret_cast<NMTVDISPINFO&>(header).item;
        if (header.code == TVN_ENDLABELEDIT)
            text = record.pszText ? record.pszText : "(given up)";
        // True lets the tree take the new text. False keeps the old one, though the parent has
        // seen what was typed.
        return header.code == TVN_ENDLABELEDIT ? isTaken : 0;
    };
    // One whole editing, from F2 to the key that ends it. It returns the label afterwards, so the
    // calls below compare what has become of the text.
    auto edit = [&](const char* typed, int end) {
        Press({VK_F2});
        EXPECT_NE(Send(TVM_GETEDITCONTROL), 0);
        Type(typed);
        Press({end});
        EXPECT_EQ(Take(), "editing edited");
        EXPECT_EQ(GetFocus(), tree);
        return GetCaret();
    };
    EXPECT_EQ(edit("Friends", VK_RETURN), "Friends");
    EXPECT_EQ(edit("Foes", VK_ESCAPE), "Friends");
    EXPECT_EQ(text, "(given up)");
    isTaken = false;
    EXPECT_EQ(edit("Foes", VK_RETURN), "Friends") << "the parent sets the text itself";
    EXPECT_EQ(text, "Foes");

    // A second click on the label, but no double click.
    auto click = [&](HTREEITEM item) {
        Click(At(item));
        // Editing starts some time after the click, when it can no longer become a double click.
        // The loop waits up to about 700 ms for it.
        for (int i = 0; i < 70 && !Send(TVM_GETEDITCONTROL); i++) {
            Settle();
            Sleep(10);
        }
        return Send(TVM_GETEDITCONTROL) != 0;
    };
    // The first click only selects the item. As the whole wait then passes, the next click counts
    // as a second single one.
    EXPECT_FALSE(click(articles));
    EXPECT_TRUE(click(articles));
    // A click on another item ends the editing and still selects that item.
    Click(At(suppliers));
    Settle();
    EXPECT_EQ(Send(TVM_GETEDITCONTROL), 0);
    EXPECT_EQ(GetCaret(), "Suppliers");

    // A nonzero answer to TVN_BEGINLABELEDIT forbids the editing, so no edit control is made.
    whenTold = [](NMHDR& header) { return header.code == TVN_BEGINLABELEDIT; };
    EXPECT_EQ(Send(TVM_EDITLABEL, 0, baker), 0);
    whenTold = nullptr;
    EXPECT_NE(Send(TVM_EDITLABEL, 0, baker), 0);
    // Baker is being edited and goes with its parent, and the edit control must go with it.
    Send(TVM_DELETEITEM, 0, customers);
    EXPECT_EQ(Send(TVM_GETEDITCONTROL), 0);
}

// Whatever the parent hears of, and whatever it deletes then.
TEST_F(TreeViewTest, ItemsAndTheTreeMayGoAtAnyTime) {
    for (auto& [code, name] : kCodes)
        for (int victim = 0; victim < 5; victim++) {
            // Each pair of a code and a victim gets a fresh tree. If the last round has destroyed
            // the tree itself, this call merely fails.
            DestroyWindow(tree);
            Make(TVS_HASBUTTONS | TVS_LINESATROOT | TVS_EDITLABELS);
            Fill();
            SetFocus(tree);
            bool isDone = false;
            whenTold = [&, code = code](NMHDR& header) {
                // isDone is set before anything is deleted. For TVN_DELETEITEM the deletion sends
                // the same code again from within, and without the flag the callback would run
                // into itself.
                if (header.code != code || std::exchange(isDone, true))
                    return 0;
                // Victims 0 to 2 are the clicked child, its parent and an item beside them. 3 is
                // null and deletes all items, and 4 destroys the tree.
                const HTREEITEM victims[] = {baker, customers, articles, nullptr};
                if (victim < 4)
                    Send(TVM_DELETEITEM, 0, victims[victim]);
                else
                    DestroyWindow(tree);
                return 0;
            };
            // Together these cause every code in kCodes. Customers is opened first, so that Baker
            // has a place to be clicked. Later actions also run when their item has gone: GetPlace
            // then gives -1, and At works with the point (4, 8).
            const std::function<void()> actions[] = {
                [&] { Send(TVM_EXPAND, TVE_EXPAND, customers); },
                [&] { Drag(At(baker), At(articles)); },
                [&] { Drag(At(baker), At(articles), VK_RBUTTON); },
                [&] { Click(At(baker), VK_RBUTTON); },
                [&] { Click(At(articles)); },
                [&] { DoubleClick(At(customers)); },
                [&] { PressKeys({VK_RIGHT}); },
                [&] { PressKeys({VK_RETURN}); },
                [&] { PressKeys({VK_F2}); },
                [&] { PressKeys({VK_RETURN}); },
                [&] { PressKeys({VK_MULTIPLY}); },
                [&] { Send(TVM_DELETEITEM, 0, baker); },
                [&] { Send(TVM_EXPAND, TVE_COLLAPSE, customers); },
                [&] { Send(TVM_DELETEITEM, 0, customers); },
                [&] { Send(TVM_DELETEITEM); },
            };
            for (auto& action : actions) {
                action();
                Settle();
            }
            // Some action must have caused the code, or the round would have tested nothing.
            EXPECT_TRUE(isDone) << name;
            // The last action has deleted all items. If the tree itself has gone, SendMessage
            // returns 0 as well.
            EXPECT_EQ(Send(TVM_GETCOUNT), 0);
            // The callback refers to variables of this round, and destroying the tree in the next
            // one can send notifications.
            whenTold = nullptr;
        }
}

TEST_F(TreeViewTest, BranchesMayBeAsDeepAsTheyWant) {
    constexpr int kDepth = 100000;
    HTREEITEM item = nullptr;
    // Each item becomes the only child of the one before, starting from the top level. Code that
    // called itself once per level would need 100000 nested calls to open, close or delete this
    // branch.
    for (int i = 0; i < kDepth; i++)
        item = Add("deep", item);
    EXPECT_TRUE(Send(TVM_SELECTITEM, TVGN_CARET, item));
    Settle();
    // Selecting the deepest item opens all above it and scrolls to it, so its row ends at the
    // bottom, above the horizontal scroll bar.
    EXPECT_EQ(GetPlace(item, false).bottom, 108 - GetSystemMetrics(SM_CYHSCROLL) - 2);
    Send(TVM_EXPAND, TVE_COLLAPSE, Get(TVGN_ROOT));
    EXPECT_EQ(Get(TVGN_CARET), Get(TVGN_ROOT));
    Send(TVM_DELETEITEM, 0, Get(TVGN_ROOT));
    // Deleting the top item reports each of its descendants once.
    EXPECT_EQ(gone.size(), static_cast<size_t>(kDepth));
}

// --- A random series ---

struct Model {
    HTREEITEM parent = nullptr;
    // In the order in which the tree shows them.
    std::vector<HTREEITEM> children;
    bool isOpen = false;
};

TEST_F(TreeViewTest, EveryChangeLeavesATreeInOrder) {
    // The null handle stands for the invisible root, whose children are the top level. It always
    // stays in the model, which therefore has one entry more than the tree has items.
    std::map<HTREEITEM, Model> model{{nullptr, {}}};
    std::mt19937 random(5);
    // Removes an item with all its descendants from the model. The parent's list of children is
    // left to the caller.
    std::function<void(HTREEITEM)> forget = [&](HTREEITEM item) {
        for (HTREEITEM child : std::exchange(model[item].children, {}))
            forget(child);
        model.erase(item);
    };
    // Collects the rows from the top down: each child, followed at once by its own children if it
    // is open. The item passed in is not listed itself.
    std::function<void(HTREEITEM, std::vector<HTREEITEM>&)> list = [&](HTREEITEM item, auto& rows) {
        for (HTREEITEM child : model[item].children) {
            rows.push_back(child);
            if (model[child].isOpen)
                list(child, rows);
        }
    };
    for (int i = 0; i < 3000; i++) {
        const HTREEITEM item = std::next(model.begin(), random() % model.size())->first;
        Model& chosen = model[item];
        // Up to 60 entries the cases 0 to 5 are drawn, so half of the steps add and none delete.
        // Above that, two of eight delete a whole branch, which keeps the tree from growing on.
        switch (random() % (model.size() > 60 ? 8 : 6)) {
        case 0:
        case 1:
        case 2: {
            // Place 0 means first, any other place means behind the child before it. With three
            // children, 3 puts the new item at the end, behind children[2].
            const size_t place = random() % (chosen.children.size() + 1);
            const HTREEITEM after = place ? chosen.children[place - 1] : TVI_FIRST;
            const HTREEITEM made = Add(std::to_string(i).c_str(), item, after, i);
            ASSERT_TRUE(made && !model.contains(made));
            chosen.children.insert(chosen.children.begin() + place, made);
            model[made].parent = item;
            break;
        }
        case 3:
            // The root and items without children can't be toggled, so the model leaves them as
            // they are.
            if (item && !chosen.children.empty()) {
                EXPECT_TRUE(Send(TVM_EXPAND, TVE_TOGGLE, item));
                chosen.isOpen ^= true;
            }
            break;
        case 4:
            EXPECT_EQ(Send(TVM_SELECTITEM, TVGN_CARET, item), 1);
            // Selecting an item opens everything above it, but not the item itself. For the root
            // the selection is cleared and nothing opens.
            for (HTREEITEM around = item ? chosen.parent : nullptr; around;
                 around = model[around].parent)
                model[around].isOpen = true;
            EXPECT_EQ(Get(TVGN_CARET), item);
            break;
        // The values 0 to 3 scroll by a line or a page, up or down. That must not change which
        // rows there are, only where they stand.
        case 5: Send(WM_VSCROLL, random() % 4); break;
        default:
            if (!item)
                break;
            EXPECT_TRUE(Send(TVM_DELETEITEM, 0, item));
            // This must come before forget, which erases the entry that chosen refers to. The
            // parent stays open even without children, so one added later shows at once.
            std::erase(model[chosen.parent].children, item);
            forget(item);
        }
        ASSERT_EQ(Send(TVM_GETCOUNT), static_cast<int>(model.size() - 1));
        std::vector<HTREEITEM> expected, rows;
        list(nullptr, expected);
        int y = 0;
        for (HTREEITEM row = Get(TVGN_ROOT); row; row = Get(TVGN_NEXTVISIBLE, row)) {
            const RECT place = GetPlace(row, false);
            // Each row must begin where the one before ends. The first may have any position,
            // since the tree may be scrolled.
            ASSERT_TRUE(rows.empty() || place.top == y) << i;
            y = place.bottom;
            rows.push_back(row);
        }
        ASSERT_EQ(rows, expected) << i;
        // Messages are handled at every tenth step only, so several changes also pile up in
        // between.
        if (i % 10 == 0)
            Settle();
    }
}

}  // namespace
