#include "vlistbox.h"

#include <gtest/gtest.h>
#include <memory>
#include <random>

#include "commctrl.h"
#include "events.h"
#include "memorysource.h"
#include "testing.h"
#include "vcolor.h"
#include "vform.h"
#include "vtextbox.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

std::string Join(const VListBox& box) {
    std::string items;
    for (int i = 0; i < box.GetCount(); ++i)
        items += (i ? " " : "") + std::string(box.GetText(i).GetAnsiText());
    return items;
}

struct VListBoxTest : testing::Test {
    VListBoxTest() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 300, 200), "form"));
        EXPECT_TRUE(box.Create(&form, VRect(10, 10, 200, 100)));
        HandleMessages();
    }
    void Fill(std::initializer_list<const char*> texts) {
        for (const char* text : texts)
            box.Add(text);
    }
    // The middle of an item on the screen.
    POINT PlaceOf(int item) const {
        RECT place;
        ::SendMessage(box.GetHandle(), LB_GETITEMRECT, item, reinterpret_cast<LPARAM>(&place));
        POINT middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
        ::ClientToScreen(box.GetHandle(), &middle);
        return middle;
    }
    void Click(int item) {
        testing_platform::Click(PlaceOf(item));
        HandleMessages();
    }

    VForm form;
    VListBox box;
};

TEST_F(VListBoxTest, FindsAnyItemByItsPlace) {
    constexpr int kFar = 70'000;
    for (int i = 0; i < kFar + 50; ++i)
        box.Add("item");
    box.SetTopIndex(kFar);
    EXPECT_EQ(box.Retrieve(VPoint(10, 5)), kFar);
    EXPECT_EQ(::LBItemFromPt(box.GetHandle(), PlaceOf(kFar + 2), false), kFar + 2);
    EXPECT_EQ(box.Retrieve(VPoint(10, -500)), -1);
}

TEST_F(VListBoxTest, HoldsAndFindsItems) {
    Fill({"pear", "apple", "Plum"});
    EXPECT_EQ(box.Add("fig", 1, &box), 1);
    EXPECT_EQ(Join(box), "pear fig apple Plum");
    EXPECT_EQ(box.GetUserData(1), &box);
    EXPECT_EQ(box.Find("p", 0), 3);
    EXPECT_LT(box.Find("p", -1, true), 0);
    EXPECT_TRUE(box.GetText(9).GetNull());

    EXPECT_EQ(box.Select("app"), 2);
    EXPECT_EQ(box.GetSelected(), 2);
    EXPECT_TRUE(box.SetSelected(-1));
    EXPECT_EQ(box.GetSelectedList().GetCount(), 0);

    EXPECT_EQ(box.Delete(0), 3);
    EXPECT_LT(box.Delete(9), 0);
    EXPECT_TRUE(box.DeleteAll());
    EXPECT_EQ(box.GetCount(), 0);
}

TEST_F(VListBoxTest, TellsOnceOfDeletedItemsThatHaveData) {
    for (const VStyle drawn : {VStyle(0), VStyle(LBS_OWNERDRAWFIXED)}) {
        VListBox list;
        ASSERT_TRUE(
            list.Create(&form, VRect(10, 10, 100, 80), "", list.GetDefaultStyle() | drawn, 0));
        Events events;
        std::string deleted;
        events.On<VDeleteItemEventData>(list, DeleteItemEvent, [&](auto& data) {
            if (data.itemData)
                deleted += std::to_string(data.itemData) + ' ';
            return true;
        });
        auto add = [&](long data) { list.Add("x", -1, reinterpret_cast<void*>(data)); };
        for (long data : {7, 0, 8, 9})
            add(data);
        list.Delete(0);
        list.ChangeStyle(LBS_SORT, true, true);  // a new window, and nothing is deleted
        EXPECT_EQ(deleted, "7 ");
        list.DeleteAll();
        EXPECT_EQ(deleted, "7 9 8 ");
        add(5);
        form.Destroy();
        EXPECT_EQ(deleted, "7 9 8 5 ");
        form.Create(nullptr, VRect(100, 80, 300, 200), "form");
    }
}

TEST_F(VListBoxTest, KeepsItsItemsInANewWindow) {
    Fill({"a", "b", "c"});
    box.SetUserData(1, &form);
    box.SetSelected(1);
    ASSERT_TRUE(box.SetSort(true));
    EXPECT_EQ(Join(box), "a b c");
    EXPECT_EQ(box.GetUserData(1), &form);
    EXPECT_EQ(box.GetSelected(), 1);

    ASSERT_TRUE(box.ChangeStyle(LBS_MULTIPLESEL, true, true));
    box.SetSelected(2, true);
    ASSERT_TRUE(box.SetSort(false));
    EXPECT_EQ(box.GetSelectedCount(), 2);
}

TEST_F(VListBoxTest, ExchangesItsStateWithVariables) {
    VArray<VString> texts;
    texts.SetCount(2);
    texts[0] = "one";
    texts[1] = "two";
    int selected = 1;
    bool isModified = false;
    box.SetFDXDataSource(&texts);
    box.SetFDXDataSource(&selected);
    box.SetFDXModifiedPointer(&isModified);
    ASSERT_TRUE(box.FDXIn());
    EXPECT_EQ(box.GetSelected(), 1);
    box.FDXOut();
    EXPECT_FALSE(isModified);
    box.SetSelected(0);
    box.Add("three");
    box.FDXOut();
    EXPECT_TRUE(isModified);
    EXPECT_EQ(selected, 0);
    EXPECT_EQ(texts.GetCount(), 3);
}

TEST_F(VListBoxTest, LetsThePersonReorderItsItems) {
    Fill({"a", "b", "c", "d"});
    box.SetUserData(0, &form);
    ASSERT_TRUE(box.MakeDraggable());
    testing_platform::Drag(PlaceOf(0), PlaceOf(2));
    HandleMessages();
    EXPECT_EQ(Join(box), "b c a d");
    EXPECT_EQ(box.GetUserData(2), &form);
    ASSERT_TRUE(box.ChangeStyle(WS_TABSTOP, true, true));
    testing_platform::Drag(PlaceOf(0), PlaceOf(1));
    HandleMessages();
    EXPECT_EQ(Join(box), "c b a d");
    POINT outside{5, 5};
    testing_platform::Drag(PlaceOf(2), outside);
    HandleMessages();
    EXPECT_EQ(Join(box), "c b a d");
}

// --- Rows ---

struct BoundListBoxTest : VListBoxTest {
    BoundListBoxTest() {
        int id = 0;
        for (const char* name : {"one", "two", "three", "four"})
            rows.AppendRow({++id, name});
        name.Create(&form, VRect(10, 120, 100, 21));
        name.SetDataColumns("Name");
        name.SetDataSource(&rows);
        box.SetDataColumns("Name Id");
        box.SetDataTrackRow(true);
        box.SetDataSource(&rows);
        rows.Open();
        rows.MoveFirst();
    }
    void TypeName(const char* text) {
        name.SetFocus();
        name.SetEditSelection(VRange(0, -1));
        testing_platform::Type(text);
        HandleMessages();
    }

    MemorySource rows{{"Id", SQL_INTEGER}, {"Name"}};
    VTextBox name;
};

TEST_F(BoundListBoxTest, GoesAlongWithTheCurrentRow) {
    EXPECT_EQ(Join(box), "one two three four");
    EXPECT_EQ(box.GetUserData(2), reinterpret_cast<void*>(3));
    EXPECT_EQ(box.GetSelected(), 0);
    Click(2);
    EXPECT_EQ(rows.GetCurrentRow(), 3);
    EXPECT_EQ(name.GetText(), "three");
    rows.MoveLast();
    EXPECT_EQ(box.GetSelected(), 3);

    TypeName("five");
    Click(0);
    EXPECT_EQ(Join(box), "one two three five");
    EXPECT_EQ(box.GetSelected(), 0);
    EXPECT_EQ(name.GetText(), "one");
}

TEST_F(BoundListBoxTest, MayEndWhenItsRowIsShownElsewhere) {
    auto doomed = std::make_unique<VListBox>();
    doomed->Create(&form, VRect(10, 150, 100, 60));
    doomed->SetDataColumns("Name Id");
    doomed->SetDataTrackRow(true);
    doomed->SetDataSource(&rows);
    rows.Close();
    rows.Open();
    rows.MoveFirst();
    Events events;
    events.On(name, DataAvailableEvent, [&](auto&) {
        doomed.reset();
        return false;
    });
    doomed->SetFocus();
    testing_platform::PressKeys({VK_DOWN});
    HandleMessages();
    EXPECT_FALSE(doomed);
}

TEST_F(BoundListBoxTest, ShowsNewAndDeletedRows) {
    rows.Add();
    EXPECT_EQ(box.GetCount(), 5);
    EXPECT_EQ(box.GetSelected(), 1);
    rows.CancelUpdate();
    EXPECT_EQ(Join(box), "one two three four");
    EXPECT_EQ(box.GetSelected(), 0);

    rows.Add();
    TypeName("half");
    rows.Update();
    EXPECT_EQ(Join(box), "one half two three four");
    rows.Delete();
    EXPECT_EQ(Join(box), "one two three four");
    Click(3);
    EXPECT_EQ(name.GetText(), "four");
    rows.Close();
    EXPECT_EQ(box.GetCount(), 0);
}

// --- Choices ---

struct LookupListBoxTest : VListBoxTest {
    LookupListBoxTest() {
        orders.AppendRow({"2"});
        orders.AppendRow({"02"});
        customers.AppendRow({1, "Ann"});
        customers.AppendRow({2, "Bob"});
        box.SetDataBindAsLookup(true);
        box.SetDataLookupColumns("Id Name");
        box.SetDataLookupSource(&customers);
        box.SetDataColumns("Customer");
        box.SetDataSource(&orders);
        orders.Open();
        orders.MoveFirst();
    }

    MemorySource orders{{"Customer"}}, customers{{"Id", SQL_INTEGER}, {"Name"}};
};

TEST_F(LookupListBoxTest, ShowsTheChoiceForAValueAndStoresAnother) {
    EXPECT_EQ(Join(box), "Ann Bob");
    EXPECT_EQ(box.GetSelected(), 1);
    EXPECT_FALSE(customers.GetOpened());
    orders.MoveNext();
    EXPECT_EQ(box.GetSelected(), -1);
    Click(0);
    EXPECT_TRUE(orders.GetRowChanged());
    orders.MoveFirst();
    EXPECT_EQ(orders.GetRows()[1].values[0].GetCHAR(), "1");
    EXPECT_FALSE(box.SetDataTrackRow(true));
    EXPECT_FALSE(box.SetDataBindAsLookup(false));
}

TEST_F(LookupListBoxTest, KeepsWhatIsChosenWhenTheChoicesAreReadAgain) {
    EXPECT_EQ(box.DataAddLookupItem(VDataValue("7"), "Somebody"), 2);
    Click(0);
    customers.AppendRow({3, "Cid"});
    EXPECT_TRUE(box.DataFetchLookupItems());
    EXPECT_EQ(Join(box), "Somebody Ann Bob Cid");
    EXPECT_EQ(box.GetSelected(), 1);
    orders.MoveNext();
    EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "1");
    EXPECT_EQ(box.GetDataLookupValue(0).GetCHAR(), "7");
}

}  // namespace
