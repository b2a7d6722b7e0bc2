/*
 * Works a tree view as a person would, with keys, clicks and drags, and as a program does, by its
 * methods, and checks the events it sends, the items it keeps and what survives when its window is
 * made anew. The fixture puts a small tree into a form, Customers with Baker and Inn inside and
 * Articles beside it, and empties the event log, so a test reads only what came after. The last
 * test does without the fixture's tree and has handlers delete the control in the midst of its
 * events.
 */
#include "vtreeview.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "commctrl.h"
#include "events.h"
#include "testing.h"
#include "vcolor.h"
#include "vdragdrop.h"
#include "vform.h"
#include "vimagelist.h"
#include "vtextbox.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

using Texts = std::vector<std::string>;
using Item = VTreeViewItemHandle;

// TVS_EDITLABELS is needed for F2 and EditLabel. TVS_HASLINES is left out, so tests can add it to
// make the tree build a new window.
constexpr VStyle kStyle = WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT | TVS_EDITLABELS;

struct VTreeViewTest : testing::Test {
    VTreeViewTest() {
        form.Create(nullptr, VRect(10, 10, 500, 300), "form");
        tree = std::make_unique<VTreeView>();
        Make(*tree, 10);
        // The addresses serve just as values that can be told apart. Inn and Articles get no data,
        // which decides later whether DeleteItemEvent comes for them.
        customers = tree->Add("Customers", nullptr, 1, -1, 0, nullptr, &form);
        baker = tree->Add("Baker", customers, 2, 3, 1, nullptr, &baker);
        inn = tree->Add("Inn", customers);
        articles = tree->Add("Articles");
        HandleMessages();
        events.Name(*tree, "tree");
        tree->SetFocus();
        events.Take();
    }
    ~VTreeViewTest() override { HandleMessages(); }

    void Make(VTreeView& view, int x) {
        view.Create(&form, VRect(x, 10, 200, 200), "", kStyle, WS_EX_CLIENTEDGE);
    }
    // The point is x to the right of the text's left edge and 9 below its top, mapped to the
    // screen. It makes sense only for an item in an open branch, as a hidden one has the rectangle
    // (-1, -1, -1, -1).
    static POINT At(const VTreeView& view, Item item, int x = 8) {
        VRect place = view.GetRectangle(item, true);
        VPoint point(place.x + x, place.y + 9);
        VWindow::MapWindowPoint(&view, nullptr, point);
        return point.GetPOINT();
    }
    void Click(Item item, int button = VK_LBUTTON) {
        testing_platform::Click(At(*tree, item), button);
        HandleMessages();
    }
    static void Press(std::vector<int> keys) {
        testing_platform::PressKeys(keys);
        HandleMessages();
    }
    // With a sign for those that are open.
    static Texts GetRows(const VTreeView& view) {
        Texts rows;
        // TVGN_NEXTVISIBLE passes over what is inside closed items, so the rows tell both the
        // order and what is open.
        for (Item item = view.Retrieve(nullptr, TVGN_ROOT); item;
             item = view.Retrieve(item, TVGN_NEXTVISIBLE))
            rows.push_back((view.GetExpanded(item) ? "-" : "") +
                           std::string(view.GetText(item).GetAnsiText()));
        return rows;
    }

    Events events;
    VForm form;
    std::unique_ptr<VTreeView> tree;
    Item customers, baker, inn, articles;
};

TEST_F(VTreeViewTest, ItemsKeepWhatTheyAreGiven) {
    EXPECT_EQ(tree->GetCount(), 4u);
    EXPECT_EQ(tree->GetUserData(customers), &form);
    EXPECT_EQ(tree->GetStateImageIndex(baker), 1);
    EXPECT_EQ(tree->GetSelectedImageIndex(baker), 3);
    EXPECT_EQ(tree->GetSelectedImageIndex(customers), 1);
    // Customers was added with -1 as its selected image, so that follows the normal one through
    // each change: 5, then 6. Baker has 3 of its own and keeps it until -1 makes it follow too.
    EXPECT_TRUE(tree->SetImageIndex(customers, 5));
    EXPECT_TRUE(tree->SetImageIndex(customers, 6));
    EXPECT_TRUE(tree->SetImageIndex(baker, 6));
    EXPECT_EQ(tree->GetSelectedImageIndex(customers), 6) << "it follows";
    EXPECT_EQ(tree->GetSelectedImageIndex(baker), 3);
    EXPECT_TRUE(tree->SetSelectedImageIndex(baker, -1));
    EXPECT_EQ(tree->GetSelectedImageIndex(baker), 6);

    const std::string text(300, 'x');
    const Item longOne = tree->Add(text.c_str());
    EXPECT_STREQ(tree->GetText(longOne).GetAnsiText(), text.c_str());
    // TVI_FIRST is a place and no parent, TVI_ROOT is a parent and no place, and TVI_SORT names no
    // item; each is refused.
    EXPECT_EQ(tree->Add("none", TVI_FIRST), nullptr);
    EXPECT_EQ(tree->Add("none", customers, 0, 0, 0, TVI_ROOT), nullptr);
    EXPECT_FALSE(tree->Delete(TVI_SORT));
    EXPECT_TRUE(tree->Delete(longOne));

    VString none = "something";
    EXPECT_FALSE(tree->GetText(longOne, none));
    EXPECT_TRUE(none.GetEmpty());
    // longOne still holds the handle of the deleted item, and calls must fail on it. Baker does
    // exist, but its parent is closed, so it has no rectangle either.
    EXPECT_FALSE(tree->SetUserData(longOne, &form));
    EXPECT_EQ(tree->GetRectangle(longOne, true), VRect(-1, -1, -1, -1));
    EXPECT_EQ(tree->GetRectangle(baker, true), VRect(-1, -1, -1, -1));

    // A sign of its own, whatever the item holds.
    const Item empty =
        tree->Add("empty", nullptr, -1, -1, 0, TVI_FIRST, nullptr, VTreeViewCChildren::Ask);
    int asked = 0;
    events.On<VTreeViewItemEventData>(*tree, NeedItemTextEvent, [&](auto& data) {
        asked += data.item == empty && data.mask == TVIF_CHILDREN;
        data.children = 1;
        return true;
    });
    tree->Update(true);
    EXPECT_GT(asked, 0);
}

TEST_F(VTreeViewTest, TellsWhatThePersonDoes) {
    Click(customers);
    EXPECT_NE(events.Take().find("SelectChangingEvent tree.SelectEvent"), std::string::npos);
    Press({VK_RIGHT});
    EXPECT_EQ(events.Take(), "tree.KeyDownEvent tree.ExpandEvent tree.KeyUpEvent") << "once";
    Item clicked = nullptr;
    events.On<VTreeViewEventData>(*tree, DoubleClickEvent, [&](auto& data) {
        clicked = data.item;
        return true;
    });
    Press({VK_RETURN});
    EXPECT_EQ(clicked, customers);
    events.On<VTreeViewEventData>(*tree, ClickEvent, [&](auto& data) {
        clicked = data.item;
        return true;
    });
    Click(inn);
    EXPECT_EQ(clicked, inn);

    long refuses = 1;
    for (VEventID event : {SelectChangingEvent, CollapseEvent})
        events.On<VTreeViewEventData>(*tree, event, [&](auto& data) {
            EXPECT_EQ(data.item, customers);
            // The refusal lies in the result, not in the return value, which is false here.
            data.result = refuses;
            return false;
        });
    EXPECT_FALSE(tree->SetSelectedItem(customers));
    EXPECT_EQ(tree->GetSelectedItem(), inn);
    EXPECT_FALSE(tree->Collapse(customers));
    events.Take();
    // SetExpanded sends no CollapseEvent, so no handler can refuse and the item closes although
    // refuses is still 1.
    EXPECT_TRUE(tree->SetExpanded(customers, false));
    EXPECT_EQ(events.Take().find("CollapseEvent"), std::string::npos);
    EXPECT_FALSE(tree->GetExpanded(customers));
}

TEST_F(VTreeViewTest, ShowsOneMenuForEachClick) {
    tree->SetSelectedItem(articles);
    Item forWhom = nullptr;
    int menus = 0;
    events.On<VContextMenuEventData>(*tree, ContextMenuEvent, [&](auto&) {
        forWhom = tree->GetSelectedItem();
        menus++;
        return true;
    });
    // While the menu is handled, the clicked item counts as selected, so a handler needs only
    // GetSelectedItem; afterwards the selection is Articles again. From the keyboard the menu
    // belongs to the selected item.
    Click(customers, VK_RBUTTON);
    EXPECT_EQ(menus, 1);
    EXPECT_EQ(forWhom, customers);
    EXPECT_EQ(tree->GetSelectedItem(), articles);
    Press({VK_SHIFT, VK_F10});
    EXPECT_EQ(menus, 2);
    EXPECT_EQ(forWhom, articles);

    // Another form asks for it now; and a menu may well give the tree another window.
    VForm other;
    other.Create(nullptr, VRect(10, 10, 500, 300), "other");
    tree->SetParent(&other);
    form.Destroy();
    HandleMessages();
    events.On<VContextMenuEventData>(*tree, ContextMenuEvent, [&](auto&) {
        tree->ChangeStyle(TVS_HASLINES, true, true);
        return false;
    });
    tree->SetFocus();
    Click(tree->Retrieve(nullptr, TVGN_ROOT), VK_RBUTTON);
    EXPECT_EQ(menus, 3);
    Press({VK_SHIFT, VK_F10});
    EXPECT_EQ(menus, 4);

    // A handler that takes the click may delete its item.
    events.On<VTreeViewEventData>(*tree, RightClickEvent, [&](auto& data) {
        tree->Delete(data.item);
        EXPECT_NE(tree->GetSelectedItem(), data.item);
        return true;
    });
    Click(tree->Retrieve(nullptr, TVGN_ROOT), VK_RBUTTON);
    // Customers took Baker and Inn with it, so 4 - 3 = 1 item is left.
    EXPECT_EQ(tree->GetCount(), 1u);
    EXPECT_EQ(tree->GetSelectedItem(), tree->Retrieve(nullptr, TVGN_ROOT));
    // The form named other is a local and ends before the fixture's members, so the tree goes
    // first, while its parent still lives.
    tree.reset();
}

TEST_F(VTreeViewTest, TextsAreChangedInPlace) {
    tree->SetSelectedItem(articles);
    auto edit = [&](const char* text, int end) {
        Press({VK_F2});
        testing_platform::Type(text);
        Press({end});
        return std::string(tree->GetText(articles).GetAnsiText());
    };
    EXPECT_EQ(edit("Flowers", VK_RETURN), "Flowers");
    EXPECT_EQ(edit("Trees", VK_ESCAPE), "Flowers");

    VWindow* field = VGetWindow(tree->EditLabel(articles));
    ASSERT_TRUE(field && field->IsDerivedFrom(VTextBox::ClassID()));
    // With DLGC_WANTALLKEYS Return and Escape reach the field instead of being used up by dialog
    // keyboard handling.
    EXPECT_EQ(field->GetDialogCode(0, 0), static_cast<unsigned long>(DLGC_WANTALLKEYS));
    field->SetText("Shrubs");
    // What was typed isn't lost with the window.
    tree->ChangeStyle(TVS_HASLINES, true, true);
    articles = tree->Retrieve(tree->Retrieve(nullptr, TVGN_ROOT), TVGN_NEXT);
    EXPECT_STREQ(tree->GetText(articles).GetAnsiText(), "Shrubs");

    events.On<VTreeViewItemEventData>(*tree, EndLabelEditEvent, [&](auto& data) {
        // A cancelled edit comes without a text, and std::string can't be made from null. True
        // means that the handler has dealt with the text itself, so the tree keeps "Shrubs".
        return std::string(data.text ? data.text : "") == "Weeds";
    });
    EXPECT_EQ(edit("Weeds", VK_RETURN), "Shrubs") << "the handler has taken it";
    EXPECT_EQ(edit("Herbs", VK_RETURN), "Herbs");
    events.On<VTreeViewItemEventData>(*tree, BeginLabelEditEvent, [](auto& data) {
        data.result = 1;
        return true;
    });
    EXPECT_EQ(tree->EditLabel(articles), nullptr);
}

TEST_F(VTreeViewTest, ANewWindowHasTheSameTree) {
    VImageList images(16, 16, ILC_MASK, 0, 4);
    tree->SetImageList(&images, VTVImageListType::Normal);
    EXPECT_EQ(images.GetBackColor().GetRGB(), VColor(VColorValue::Window).GetRGB());
    tree->Expand(customers);
    tree->SetSelectedItem(inn);
    tree->SetState(baker, TVIS_BOLD, TVIS_BOLD);
    // Inn can be scrolled to the top only if enough rows follow to fill the window.
    for (int i = 0; i < 30; i++)
        tree->Add("more", articles);
    tree->Expand(articles);
    tree->EnsureIsFirstVisible(inn);
    // With 20000 levels, copying the tree by one nested call for each level could use up the
    // stack.
    Item deep = articles;
    for (int i = 0; i < 20000; i++)
        deep = tree->Add("deep", deep);
    const Texts rows = GetRows(*tree);
    const unsigned long count = tree->GetCount();
    events.Take();
    int deleted = 0;
    events.On<VDeleteItemEventData>(*tree, DeleteItemEvent, [&](auto&) { return ++deleted; });

    EXPECT_TRUE(tree->ChangeStyle(TVS_HASLINES, true, true));
    // The old window goes, but to the application the items live on, so no DeleteItemEvent and no
    // select event may come. Handles taken before still name the same items.
    EXPECT_EQ(deleted, 0);
    EXPECT_EQ(events.Take().find("Select"), std::string::npos);
    EXPECT_EQ(GetRows(*tree), rows);
    EXPECT_EQ(tree->GetCount(), count);
    EXPECT_EQ(tree->GetSelectedItem(), inn);
    EXPECT_TRUE(tree->GetSelected(inn));
    EXPECT_EQ(tree->Retrieve(nullptr, TVGN_FIRSTVISIBLE), inn);
    EXPECT_EQ(tree->GetUserData(baker), &baker);
    // The state image sits in bits 12 to 15, so index 1 gives 0x1000 beside TVIS_BOLD.
    EXPECT_EQ(tree->GetState(baker, 0xFFFF), TVIS_BOLD | 0x1000);
    EXPECT_EQ(tree->GetSelectedImageIndex(baker), 3);
    EXPECT_EQ(tree->SendMessage(VMessage(TVM_GETIMAGELIST, TVSIL_NORMAL, 0)),
              reinterpret_cast<long>(images.GetHandle()));
    // What an item holds decides again whether it can be opened.
    EXPECT_FALSE(tree->Expand(baker));
    tree->Add("oven", baker);
    EXPECT_TRUE(tree->Expand(baker));
    tree->DeleteAll();
    // Of thousands of items only Customers and Baker hold data, and the event comes just for these
    // two.
    EXPECT_EQ(deleted, 2);
}

TEST_F(VTreeViewTest, TellsOfItsItemsWhenTheFormCloses) {
    std::vector<unsigned long> deleted;
    events.On<VDeleteItemEventData>(*tree, DeleteItemEvent, [&](auto& data) {
        EXPECT_EQ(data.control, tree->GetHandle());
        deleted.push_back(data.itemData);
        return true;
    });
    form.Destroy();
    EXPECT_EQ(deleted, (std::vector<unsigned long>{reinterpret_cast<unsigned long>(&form),
                                                   reinterpret_cast<unsigned long>(&baker)}));
}

TEST_F(VTreeViewTest, AllItemsAreOpenedAndVisited) {
    tree->Add("Rye", baker);
    EXPECT_TRUE(tree->ExpandAll(customers, false));
    EXPECT_FALSE(tree->GetExpanded(customers));
    EXPECT_TRUE(tree->ExpandAll());
    EXPECT_EQ(GetRows(*tree), (Texts{"-Customers", "-Baker", "Rye", "Inn", "Articles"}));

    struct Visitor : VObject {
        bool Visit(VTreeView* view, Item item, void* data) {
            const std::string text = view->GetText(item).GetAnsiText();
            seen.push_back(text);
            // Deleting the item at hand must not stop the walk: Rye goes with Baker and isn't
            // visited, and Inn comes next. There Visit returns false, which ends the walk before
            // Articles and makes Enumerate return false.
            if (text == "Baker")
                view->Delete(item);
            return text != static_cast<const char*>(data);
        }
        Texts seen;
    } visitor;
    char last[] = "Inn";
    EXPECT_FALSE(tree->Enumerate(&visitor, &Visitor::Visit, last));
    EXPECT_EQ(visitor.seen, (Texts{"Customers", "Baker", "Inn"}));
    EXPECT_TRUE(tree->EnumerateChildren(articles, &visitor, &Visitor::Visit));
    EXPECT_TRUE(tree->CollapseAll());
    EXPECT_EQ(GetRows(*tree), (Texts{"Customers", "Articles"}));
}

TEST_F(VTreeViewTest, ItemsAreDraggedToOthers) {
    VTreeView target;
    Make(target, 250);
    const Item first = target.Add("first"), second = target.Add("second");
    target.SetSelectedItem(first);
    tree->SetDragSourceTag("item");
    target.SetDragTargetTag("item");
    Item onto = nullptr;
    std::string text;
    events.On<VDragEventData>(target, DragDropEvent, [&](auto& data) {
        onto = target.GetSelectedItem();
        text = data.texts[0].GetAnsiText();
        return true;
    });
    testing_platform::Drag(At(*tree, articles), At(target, second));
    HandleMessages();
    EXPECT_EQ(text, "Articles");
    EXPECT_EQ(onto, second);
    EXPECT_TRUE(target.GetSelected(second));

    // Beside the items nothing is marked any more, and a click selects again.
    testing_platform::Drag(At(*tree, articles, 20), At(target, first));
    HandleMessages();
    EXPECT_EQ(onto, first);
    testing_platform::MovePointer(At(*tree, articles).x, At(*tree, articles).y);
    testing_platform::PressButton(VK_LBUTTON);
    // The button stays down all the way: onto the row of second, then to the right in the same
    // row, then to a point away from the items, where it is released.
    for (POINT place : {At(target, second), At(target, second, 150), POINT{300, 290}})
        testing_platform::MovePointer(place.x, place.y);
    testing_platform::ReleaseButton(VK_LBUTTON);
    HandleMessages();
    EXPECT_FALSE(target.GetSelected(second));
    testing_platform::Click(At(target, second));
    HandleMessages();
    EXPECT_TRUE(target.GetSelected(second));
}

TEST(VTreeView, HandlersMayDeleteIt) {
    for (VEventID event : {SelectChangingEvent, SelectEvent, ExpandEvent, CollapseEvent, ClickEvent,
                           DoubleClickEvent, RightClickEvent, ContextMenuEvent, BeginLabelEditEvent,
                           EndLabelEditEvent, DeleteItemEvent, DestroyEvent}) {
        Events events;
        VForm form;
        form.Create(nullptr, VRect(10, 10, 300, 300), "form");
        auto* tree = new VTreeView;
        tree->Create(&form, VRect(10, 10, 200, 200), "", kStyle, 0);
        // Both items hold data, so that DeleteItemEvent comes, and the inner one gives the outer
        // something to open and close.
        const Item item = tree->Add("item", nullptr, -1, -1, 0, nullptr, &form);
        tree->Add("inside", item, -1, -1, 0, nullptr, &form);
        events.On(*tree, event, [&](auto&) {
            // The variable is null before the delete begins, so if the deletion itself sends
            // events that lead here again, a null pointer is deleted, which does nothing.
            delete std::exchange(tree, nullptr);
            return true;
        });
        HandleMessages();
        tree->SetFocus();
        // Taken while the tree exists; the clicks and keys below go by screen position and focus,
        // since each of them may delete it.
        const POINT place = VTreeViewTest::At(*tree, item);
        testing_platform::Click(place);
        HandleMessages();
        // The keys open and close the item, begin an edit and end it; the second Return then
        // counts as a double click.
        for (int key : {VK_RIGHT, VK_LEFT, VK_F2, VK_RETURN, VK_RETURN}) {
            testing_platform::PressKeys({key});
            HandleMessages();
        }
        testing_platform::Click(place, VK_RBUTTON);
        HandleMessages();
        if (tree)
            tree->Delete(item);
        form.Destroy();
        // A tree that is still there means that its event never came.
        EXPECT_EQ(tree, nullptr) << event;
    }
}

}  // namespace
