#include "vmenu.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <vector>

#include "events.h"
#include "testing.h"
#include "vbutton.h"
#include "vform.h"
#include "vmessage.h"
#include "vperthread.h"
#include "vtextbox.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

struct MenuTest : testing::Test {
    MenuTest() { SetNextID(100); }

    static unsigned short GetNextID() { return VGetClassPerThreadData(true)->nextMenuID; }
    static void SetNextID(unsigned short id) { VGetClassPerThreadData(true)->nextMenuID = id; }

    // The commands of a menu's system entries, 0 for lines and popups.
    static std::string Describe(const VMenu& menu) {
        std::string all;
        for (int i = 0; i < GetMenuItemCount(menu.GetHandle()); ++i)
            all += std::to_string(static_cast<int>(GetMenuItemID(menu.GetHandle(), i))) + ' ';
        return all;
    }
};

// --- From resources ---

TEST_F(MenuTest, HasObjectsForAllEntries) {
    VMenu menu(5);
    EXPECT_EQ(menu.GetID(), 5);
    ASSERT_EQ(menu.GetCount(), 3);
    VPopupMenu* file = menu.GetPopupMenu(0);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->GetText(), "&File");
    EXPECT_EQ(file->GetCount(), 3);
    EXPECT_EQ(GetNextID(), 401);
    EXPECT_EQ(menu.GetItem(0), nullptr);

    int position = -1;
    VObject* parent = nullptr;
    VMenuObject* exit = menu.Find(201, 0, true, &position, &parent);
    ASSERT_TRUE(exit);
    EXPECT_EQ(exit->GetText(), "E&xit");
    EXPECT_EQ(position, 2);
    EXPECT_EQ(parent, file);
    EXPECT_EQ(menu.Find(201, 0, false), nullptr);
    EXPECT_EQ(menu.GetItem("&About", true)->GetID(), 300);
    EXPECT_EQ(menu.Find(file->GetHandle()), file);
}

TEST_F(MenuTest, KnowsTheNumbersOfPopups) {
    VMenu menu("Extended");
    EXPECT_EQ(menu.GetPopupMenu(0)->GetID(), 10);
    EXPECT_EQ(menu.GetPopupMenu(1)->GetID(), 20);
    ASSERT_TRUE(menu.GetPopupMenu(VResourceID(11), true));
    EXPECT_EQ(menu.GetPopupMenu(VResourceID(11), true)->GetItem(0)->GetID(), 110);
}

TEST_F(MenuTest, ShowsItsShortcuts) {
    VMenu menu(5, nullptr, true, true);
    EXPECT_EQ(menu.GetItem(VResourceID(200), true)->GetText(), "&Open\tCtrl+O");
    EXPECT_EQ(menu.GetItem(VResourceID(201), true)->GetText(), "E&xit\tCtrl+Alt+Shift+Del");
    EXPECT_EQ(menu.GetItem(VResourceID(300), true)->GetText(), "&About\t?");
    EXPECT_EQ(menu.GetItem(VResourceID(400))->GetText(), "&Quick");
    EXPECT_TRUE(menu.GetAcceleratorTable().AppendToMenuItems(&menu));
    EXPECT_EQ(menu.GetItem(VResourceID(200), true)->GetText(), "&Open\tCtrl+O");
    EXPECT_FALSE(menu.GetAcceleratorTable().AppendToMenuItems(nullptr));
}

// --- Building ---

TEST_F(MenuTest, TakesEntriesInAndOut) {
    VMenu menu;
    VMenuItem open(200, "Open"), save(201, "Save"), automatic(0, "Numbered");
    EXPECT_EQ(menu.AddItem(&save), &save);
    EXPECT_EQ(menu.AddItem(&open, 0), &open);
    menu.AddSeparator(1);
    SetNextID(305);
    EXPECT_EQ(menu.AddItem(&automatic, 99), &automatic);
    EXPECT_EQ(automatic.GetID(), 305);
    EXPECT_EQ(menu.GetCount(), 4);
    EXPECT_EQ(menu.IndexOf(&automatic), 3);
    EXPECT_EQ(Describe(menu), "200 0 201 305 ");

    EXPECT_EQ(menu.RemoveItem(&save), &save);
    EXPECT_EQ(save.GetParent(), nullptr);
    EXPECT_EQ(Describe(menu), "200 0 305 ");
    {
        VMenuItem passing(7, "passing");
        menu.AddItem(&passing);
        EXPECT_EQ(menu.GetCount(), 4);
    }
    EXPECT_EQ(Describe(menu), "200 0 305 ");

    auto popup = std::make_unique<VPopupMenu>("Popup");
    VMenu other;
    menu.AddPopup(popup.get(), 0);
    other.AddPopup(popup.get());
    EXPECT_EQ(menu.GetPopupMenu("Popup"), popup.get());
    popup.reset();
    EXPECT_EQ(menu.GetCount(), 3);
    EXPECT_EQ(other.GetCount(), 0);
    EXPECT_EQ(GetMenuItemCount(other.GetHandle()), 0);
}

// Entries and popups of the program's own may outlive a menu, or end before it.
TEST_F(MenuTest, LeavesAloneWhatIsInOtherMenus) {
    VPopupMenu recent("&Recent");
    VMenu second;
    {
        VMenu first;
        VMenuItem copy(7, "&Copy");
        for (VMenu* menu : {&first, &second}) {
            menu->AddPopup(&recent);
            menu->AddItem(&copy);
        }
        EXPECT_EQ(first.GetCount(), 1);
    }
    EXPECT_EQ(second.GetCount(), 1);
    EXPECT_EQ(::GetMenuItemCount(recent.GetHandle()), 0);
}

TEST_F(MenuTest, ChangesTheStatesOfItsEntries) {
    VMenu menu;
    for (unsigned short id = 1; id <= 5; ++id)
        menu.AddItem(new VMenuItem(id, "item"), -1, true);
    menu.CheckItem(true, 0);
    EXPECT_TRUE(menu.CheckItem(true, 2, true));
    EXPECT_FALSE(menu.IsItemChecked(0));
    EXPECT_TRUE(menu.IsItemChecked(VResourceID(3)));
    EXPECT_TRUE(menu.EnableItem(false, 1, false));
    EXPECT_FALSE(menu.IsItemEnabled(1));
    EXPECT_FALSE(menu.IsItemGrayed(1));
    EXPECT_TRUE(menu.GrayItem(true, 1));
    EXPECT_TRUE(menu.IsItemGrayed(1));
    EXPECT_FALSE(menu.IsItemEnabled(1));
    EXPECT_FALSE(menu.CheckItem(true, 9));
    EXPECT_FALSE(menu.CheckItem(true, VResourceID(9)));

    VMenuItem* item = menu.GetItem(3);
    EXPECT_TRUE(item->SetChecked(true, true));
    EXPECT_FALSE(menu.IsItemChecked(2));
    EXPECT_TRUE(item->SetText("new"));
    EXPECT_EQ(menu.GetItem("new"), item);
    EXPECT_TRUE(item->SetGrayed(true));
    EXPECT_TRUE(item->GetGrayed());
    EXPECT_TRUE(item->SetEnabled(true));
    EXPECT_TRUE(item->GetEnabled());
}

TEST_F(MenuTest, ItemsWithoutAMenuHaveNoState) {
    VMenuItem item(7, "item");
    EXPECT_FALSE(item.SetChecked(true));
    EXPECT_FALSE(item.SetGrayed(true));
    EXPECT_TRUE(item.SetEnabled(false));
    EXPECT_FALSE(item.GetChecked());
    EXPECT_FALSE(item.GetEnabled());
    EXPECT_TRUE(item.SetType(VMenuItemType::Bitmap));
}

// --- Accelerators ---

std::string DescribeKeys(const VAcceleratorTable& table) {
    std::vector<ACCEL> keys(CopyAcceleratorTable(table.GetHandle(), nullptr, 0));
    CopyAcceleratorTable(table.GetHandle(), keys.data(), static_cast<int>(keys.size()));
    std::string all;
    for (const ACCEL& key : keys)
        all += std::to_string(key.fVirt) + ':' + std::to_string(key.key) + '=' +
               std::to_string(key.cmd) + ' ';
    return all;
}

TEST_F(MenuTest, AcceleratorsGetTheirCommands) {
    VAcceleratorTable table;
    SetNextID(150);
    EXPECT_TRUE(table.Add(2, 'O', 0, false));
    EXPECT_EQ(GetNextID(), 151);
    const VAcceleratorTable copy = table;
    EXPECT_TRUE(table.Add(5, VK_F5, 400));
    EXPECT_EQ(GetNextID(), 401);
    EXPECT_EQ(DescribeKeys(copy), "9:79=150 ");
    EXPECT_EQ(DescribeKeys(table), "9:79=150 23:116=400 ");
    EXPECT_TRUE(table.Add(copy));
    EXPECT_EQ(DescribeKeys(table), "9:79=150 23:116=400 9:79=150 ");
}

// --- In a form ---

TEST_F(MenuTest, ItemsAreClickedByCommands) {
    Events events;
    VMenu menu(5, nullptr, true);
    VForm form;
    EXPECT_FALSE(form.SetMenu(&menu));
    ASSERT_TRUE(form.Create(nullptr, "Form"));
    EXPECT_TRUE(form.SetMenu(&menu));
    EXPECT_EQ(GetMenu(form.GetHandle()), menu.GetHandle());

    int clicks = 0;
    events.On(*menu.GetItem(VResourceID(200), true), ClickEvent,
              [&](VEventData&) { return ++clicks > 0; });
    form.SendMessage(VMessage(WM_COMMAND, 200));
    EXPECT_EQ(clicks, 1);
    form.SendMessage(VMessage(WM_COMMAND, MAKELONG(200, 1)));  // by its accelerator
    EXPECT_EQ(clicks, 2);
    form.SendMessage(VMessage(WM_COMMAND, MAKELONG(200, 2)));
    form.SendMessage(VMessage(WM_COMMAND, 200, reinterpret_cast<LPARAM>(form.GetHandle())));
    EXPECT_EQ(clicks, 2);

    testing_platform::PressKeys({VK_CONTROL, 'O'});
    HandleMessages();
    EXPECT_EQ(clicks, 3);
    // An open menu keeps the keys to itself.
    testing_platform::PressKeys({VK_MENU, 'H'});
    testing_platform::PressKeys({VK_CONTROL, 'O'});
    testing_platform::PressKeys({VK_ESCAPE});
    testing_platform::PressKeys({VK_ESCAPE});
    HandleMessages();
    EXPECT_EQ(clicks, 3);
    // Also when the window shows another bar, as it does for an object that is active in it.
    menu.GetItem(VResourceID(200), true)->SetGrayed(true);
    SetMenu(form.GetHandle(), nullptr);
    testing_platform::PressKeys({VK_CONTROL, 'O'});
    HandleMessages();
    EXPECT_EQ(clicks, 3) << "it is gray";
    SetMenu(form.GetHandle(), menu.GetHandle());

    EXPECT_EQ(form.ClearMenu(), &menu);
    EXPECT_EQ(GetMenu(form.GetHandle()), nullptr);
}

TEST_F(MenuTest, ContextMenusHaveTheirKeysWhereTheFocusIs) {
    Events events;
    VMenuItem items[] = {VMenuItem(200, "&Open"), VMenuItem(300, "&Order")};
    VPopupMenu menus[2];
    VForm form;
    VTextBox boxes[3];
    std::string heard;
    form.Create(nullptr, "Form");
    for (VTextBox& box : boxes)
        box.Create(&form, VRect(0, 0, 90, 20));
    for (int i : {0, 1}) {
        VAcceleratorTable keys;
        keys.Add(2, 'O', items[i].GetID());
        menus[i].AddItem(&items[i]);
        menus[i].SetAcceleratorTable(keys);
        boxes[i].SetPopup(&menus[i]);
        events.On(items[i], ClickEvent, [&, i](auto&) {
            heard += items[i].GetText().GetAnsiText();
            return true;
        });
    }
    events.On(boxes[2], KeyDownEvent, [&](VEventData& data) {
        heard += static_cast<VKeyPressEventData&>(data).key == 'O' ? " key" : "";
        return false;
    });
    auto pressInEach = [&] {
        heard.clear();
        for (VTextBox& box : boxes) {
            box.SetFocus();
            testing_platform::PressKeys({VK_CONTROL, 'O'});
            HandleMessages();
        }
        return heard;
    };
    EXPECT_EQ(pressInEach(), "&Open&Order key");
    events.On(menus[1], InitPopupMenuEvent, [&](auto&) { return items[1].SetEnabled(false); });
    EXPECT_EQ(pressInEach(), "&Open key");

    boxes[0].SetFocus();
    boxes[0].SetVisible(false);
    heard.clear();
    testing_platform::PressKeys({VK_CONTROL, 'O'});
    HandleMessages();
    EXPECT_EQ(heard, "");
}

TEST_F(MenuTest, FieldsKeepTheKeysOfTheirTextFromMenusAroundThem) {
    Events events;
    VMenuItem item(200, "Item");
    VPopupMenu menu;
    VAcceleratorTable keys;
    for (const int key : {VK_DELETE, VK_F5, int{'D'}})
        keys.Add(0, key, item.GetID());
    for (const int key : {'V', 'N'})
        keys.Add(2, key, item.GetID());
    menu.AddItem(&item);
    menu.SetAcceleratorTable(keys);
    int clicks = 0;
    events.On(item, ClickEvent, [&](auto&) { return ++clicks; });
    VForm form;
    VTextBox box;
    form.Create(nullptr, "Form");
    form.SetPopup(&menu);
    for (const VStyle lines : {VStyle{0}, VStyle{ES_MULTILINE}}) {
        box.Create(&form, VRect(0, 0, 90, 40), "abc", WS_CHILD | WS_VISIBLE | lines, 0);
        box.SetFocus();
        testing_platform::PressKeys({VK_DELETE});
        testing_platform::PressKeys({'D'});
        testing_platform::PressKeys({VK_CONTROL, 'V'});
        HandleMessages();
        EXPECT_EQ(std::exchange(clicks, 0), 0);
        EXPECT_EQ(box.GetText(), "dbc");
        testing_platform::PressKeys({VK_F5});
        testing_platform::PressKeys({VK_CONTROL, 'N'});
        HandleMessages();
        EXPECT_EQ(std::exchange(clicks, 0), 2);
        box.SetEnabled(false);
        for (const int key : {VK_DELETE, int{'D'}, VK_F5})
            testing_platform::PressKeys({key});
        testing_platform::PressKeys({VK_CONTROL, 'V'});
        HandleMessages();
        EXPECT_EQ(std::exchange(clicks, 0), 1) << "only F5 isn't for the text";
        box.Destroy();
    }
    VCommandButton remove;  // which nothing is left for
    remove.Create(&form, VRect(0, 0, 90, 40), "remove");
    remove.SetFocus();
    remove.SetEnabled(false);
    testing_platform::PressKeys({VK_CONTROL, 'V'});
    HandleMessages();
    EXPECT_EQ(clicks, 1);
}

// --- Open ---

struct OpenMenuTest : MenuTest {
    OpenMenuTest() {
        window.Create(nullptr, VRect(10, 10, 300, 200), "window");
        menu.AddItem(&open);
        menu.AddItem(&large);
        HandleMessages();
    }

    Events events;
    VWindow window;
    VMenuItem open{200, "&Open"}, large{0x9000, "&Large"};
    VPopupMenu menu;
};

TEST_F(OpenMenuTest, SendsItsCommand) {
    events.Name(window, "w");
    int clicks = 0, closed = 0;
    events.On(open, ClickEvent, [&](VEventData&) { return ++clicks > 0; });
    events.On(menu, CloseEvent, [&](VEventData&) { return ++closed > 0; });
    const VPoint point(50, 60);
    short selected = 7;
    testing_platform::PressKeys({VK_DOWN});
    testing_platform::PressKeys({VK_RETURN});
    EXPECT_TRUE(menu.Track(&window, &point, &selected));
    HandleMessages();
    EXPECT_EQ(selected, 200);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(closed, 1);

    testing_platform::PressKeys({'L'});
    EXPECT_TRUE(menu.Track(&window, &point, &selected, false));
    HandleMessages();
    EXPECT_EQ(static_cast<unsigned short>(selected), 0x9000);

    testing_platform::PressKeys({VK_ESCAPE});
    EXPECT_TRUE(menu.Track(&window, &point, &selected));
    HandleMessages();
    EXPECT_LE(selected, 0);
    EXPECT_EQ(clicks, 1);
}

TEST_F(OpenMenuTest, KeepsWhatKeysHaveChosenWhileThePointerRests) {
    const VPoint point(50, 60);
    short selected = 7;
    testing_platform::MovePointer(500, 400);
    HandleMessages();
    testing_platform::PressKeys({VK_DOWN});
    testing_platform::MovePointer(500, 400);
    testing_platform::PressKeys({VK_RETURN});
    testing_platform::PressKeys({VK_ESCAPE});
    menu.Track(&window, &point, &selected);
    HandleMessages();
    EXPECT_EQ(selected, 200);
}

TEST_F(OpenMenuTest, ClosesWhenTheProgramEnds) {
    short selected = 7;
    PostQuitMessage(3);
    menu.Track(&window, nullptr, &selected);
    EXPECT_EQ(selected, -1);
    MSG message;
    EXPECT_FALSE(GetMessage(&message, nullptr, 0, 0));
    EXPECT_EQ(message.wParam, 3);
}

TEST_F(OpenMenuTest, OpensOverItsWindow) {
    window.SetPopup(&menu);
    int clicks = 0;
    events.On(open, ClickEvent, [&](VEventData&) { return ++clicks > 0; });
    const VRect place = window.GetClientRectangle(true);
    testing_platform::Click({place.x + 20, place.y + 20}, VK_RBUTTON);
    testing_platform::PressKeys({'O'});
    HandleMessages();
    EXPECT_EQ(clicks, 1);

    // By keys it opens there, wherever the pointer is.
    RECT rect{};
    events.On(open, SelectEvent, [&](VEventData&) {
        ::GetWindowRect(::GetWindow(::GetDesktopWindow(), GW_CHILD), &rect);
        return true;
    });
    testing_platform::MovePointer(700, 500);
    testing_platform::PressKeys({VK_SHIFT, VK_F10});
    testing_platform::PressKeys({VK_DOWN});
    testing_platform::PressKeys({VK_ESCAPE});
    HandleMessages();
    EXPECT_EQ(rect.left, place.x + place.width / 2);

    window.SetEnabled(false);
    window.SendMessage(VMessage(WM_CONTEXTMENU, 0, 0));
    EXPECT_EQ(clicks, 1);
}

TEST_F(OpenMenuTest, MayBeDeletedByItsItem) {
    auto* popup = new VPopupMenu;
    auto* item = new VMenuItem(300, "&Delete");
    popup->AddItem(item, -1, true);
    events.On(*item, ClickEvent, [&](VEventData&) {
        delete std::exchange(popup, nullptr);
        return true;
    });
    testing_platform::PressKeys({'D'});
    popup->Track(&window);
    HandleMessages();
    EXPECT_EQ(popup, nullptr);
}

TEST_F(OpenMenuTest, MayBeDeletedOnceItIsPointedAt) {
    VForm form;
    form.Create(nullptr, "form");
    auto* bar = new VMenu;
    auto* file = new VPopupMenu("&File");
    file->AddItem(new VMenuItem(300, "&New"), -1, true);
    bar->AddPopup(file, -1, true);
    form.SetMenu(bar);
    events.On(*file, SelectEvent, [&](VEventData&) {
        delete std::exchange(bar, nullptr);
        return true;
    });
    HandleMessages();
    testing_platform::PressKeys({VK_MENU, 'F'});
    HandleMessages();
    EXPECT_EQ(bar, nullptr);
}

}  // namespace
