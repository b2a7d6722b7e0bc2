#include "vcombobox.h"

#include <gtest/gtest.h>

#include "events.h"
#include "memorysource.h"
#include "testing.h"
#include "vcolor.h"
#include "vform.h"
#include "vtextbox.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

struct VComboBoxTest : testing::Test {
    VComboBoxTest() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 300, 200), "form"));
        Make(CBS_DROPDOWN);
    }
    void Make(VStyle kind) {
        constexpr VStyle kKinds = 3;
        box.Destroy();
        ASSERT_TRUE(box.Create(&form, VRect(10, 10, 200, 150), "",
                               (box.GetDefaultStyle() & ~kKinds) | kind, 0));
        box.SetFocus();
        HandleMessages();
    }
    void Press(std::initializer_list<int> keys) {
        for (int key : keys)
            testing_platform::PressKeys({key});
        HandleMessages();
    }
    void Type(const char* text) {
        box.SetEditSelection(VRange(0, -1));
        testing_platform::Type(text);
        HandleMessages();
    }

    VForm form;
    VComboBox box;
};

TEST_F(VComboBoxTest, TellsWhatIsChosenAndTyped) {
    for (const char* text : {"red", "green", "blue"})
        box.Add(text);
    Events events;
    std::string heard;
    for (const VEventID id :
         {DropDownEvent, DropDownSelectEvent, SelectEvent, ChangeEvent, DoubleClickEvent})
        events.On(box, id, [&, id](auto&) {
            heard += std::string(heard.empty() ? "" : " ") + VEventGeneratorSpy::EventName(id);
            return false;
        });
    Press({VK_F4, VK_DOWN, VK_DOWN, VK_RETURN});
    EXPECT_EQ(heard, "DropDownEvent DropDownSelectEvent DropDownSelectEvent SelectEvent");
    heard.clear();
    EXPECT_EQ(box.GetSelected(), 1);
    EXPECT_EQ(box.GetText(), "green");
    Type("x");
    EXPECT_EQ(heard, "ChangeEvent");
    EXPECT_EQ(box.GetText(), "x");

    EXPECT_EQ(box.Select("blu"), 2);
    EXPECT_EQ(box.GetText(), "blu");
    EXPECT_LT(box.Select("pink"), 0);
    EXPECT_EQ(box.GetSelected(), -1);
    EXPECT_EQ(box.GetText(), "pink");
    box.SetTextLimit(0);
    EXPECT_EQ(box.GetTextLimit(), 0x7FFFFFFE);
}

TEST_F(VComboBoxTest, TellsOnceWhereTheFocusGoes) {
    VTextBox other;
    other.Create(&form, VRect(10, 50, 80, 20));
    Events events;
    std::string heard;
    const VWindow* where = nullptr;
    for (const VEventID id : {GotFocusEvent, LostFocusEvent})
        events.On<VFocusEventData>(box, id, [&, id](auto& data) {
            heard += id == GotFocusEvent ? "got " : "lost ";
            where = data.otherWindow;
            return false;
        });
    for (const VStyle kind : {CBS_DROPDOWN, CBS_DROPDOWNLIST}) {
        Make(kind);
        other.SetFocus();
        heard.clear();
        box.SetFocus();
        EXPECT_EQ(heard, "got ");
        EXPECT_EQ(where, &other);
        where = nullptr;
        other.SetFocus();
        EXPECT_EQ(heard, "got lost ");
        EXPECT_EQ(where, &other);
    }
}

TEST_F(VComboBoxTest, IsReadableOnDarkForms) {
    form.SetBackColor(VColorValue::DarkBlue);
    form.SetForeColor(VColorValue::White);
    EXPECT_EQ(box.GetForeColor(true), VColorValue::Black);
    EXPECT_EQ(box.GetBackColor(true), VColorValue::Window);
}

TEST_F(VComboBoxTest, KeepsItsStateInANewWindow) {
    for (const char* text : {"red", "green", "blue"})
        box.Add(text, -1, &box);
    box.SetSelected(1);
    box.SetEditSelection(VRange(1, 2));
    ASSERT_TRUE(box.SetSort(true));
    EXPECT_EQ(box.GetText(0), "red");
    EXPECT_EQ(box.GetUserData(2), &box);
    EXPECT_EQ(box.GetSelected(), 1);
    EXPECT_EQ(box.GetEditSelection().max, 2);
    box.SetText("typed");
    ASSERT_TRUE(box.SetSort(false));
    EXPECT_EQ(box.GetText(), "typed");
}

// The field is a window of the system's own.
TEST_F(VComboBoxTest, HearsOfTheRightButtonInItsField) {
    Events events;
    int clicks = 0;
    events.On(box, RightButtonUpEvent, [&](auto&) { return ++clicks > 0; });
    POINT place{8, 8};
    ::ClientToScreen(box.GetHandle(), &place);
    testing_platform::Click(place, VK_RBUTTON);
    HandleMessages();
    EXPECT_EQ(clicks, 1);
}

// --- Data ---

struct BoundComboBoxTest : VComboBoxTest {
    BoundComboBoxTest() {
        for (const char* customer : {"2", "7", "1"})
            orders.AppendRow({customer});
        customers.AppendRow({1, "Ann"});
        customers.AppendRow({2, "Bob"});
        box.SetDataLookupColumns("Id Name");
        box.SetDataLookupSource(&customers);
        box.SetDataColumns("Customer");
        box.SetDataSource(&orders);
        orders.Open();
        orders.MoveFirst();
    }
    std::string GetCustomer(int row) {
        return orders.GetRows()[row].values[0].GetCHAR().GetAnsiText();
    }

    MemorySource orders{{"Customer"}}, customers{{"Id", SQL_INTEGER}, {"Name"}};
};

TEST_F(BoundComboBoxTest, ShowsTheChoiceForAValue) {
    EXPECT_EQ(box.GetText(), "Bob");
    orders.MoveNext();
    EXPECT_EQ(box.GetText(), "7");  // nobody's
    orders.MoveNext();
    EXPECT_EQ(box.GetText(), "Ann");
    EXPECT_EQ(orders.requests, 0);
    orders.Close();
    EXPECT_EQ(box.GetText(), "");
    EXPECT_EQ(box.GetCount(), 2);
}

TEST_F(BoundComboBoxTest, StoresWhatWasChosenOrTyped) {
    struct {
        const char* typed;
        const char* stored;
    } cases[] = {{"Ann", "1"}, {"bob", "2"}, {"9", "9"}, {"Anna", "Anna"}};
    for (const auto& c : cases) {
        Type(c.typed);
        orders.MoveNext();
        EXPECT_EQ(GetCustomer(0), c.stored) << c.typed;
        orders.MoveFirst();
    }
    Press({VK_DOWN});
    const VString chosen = box.GetText();
    Type("typed after that");
    box.DataFetchLookupItems();
    orders.MoveNext();
    EXPECT_EQ(GetCustomer(0), "typed after that") << chosen;
}

// Somebody has added it since the choices were read.
TEST_F(BoundComboBoxTest, StoresAChoiceThatHasTakenThePlaceOfTheFormerOne) {
    MemorySource more{{"Id", SQL_INTEGER}, {"Name"}};
    more.AppendRow({1, "Ann"});
    more.AppendRow({3, "Ben"});
    more.AppendRow({2, "Bob"});
    Type("Be");
    box.SetDataLookupSource(&more);
    Press({VK_DOWN});
    orders.MoveNext();
    EXPECT_EQ(GetCustomer(0), "3");
}

TEST_F(BoundComboBoxTest, KeepsWhatIsTypedWhileItsListIsFilledAnew) {
    Events events;
    events.On(box, ChangeEvent, [&](auto&) {
        box.DeleteAll();
        return box.Add("Anna") == 0;
    });
    Type("Ann");
    EXPECT_EQ(box.GetCount(), 1);
    EXPECT_EQ(box.GetText(), "Ann");
    orders.MoveNext();
    EXPECT_EQ(GetCustomer(0), "Ann");
}

TEST_F(BoundComboBoxTest, LetsThePersonTypeOnWhenTheChoicesAreReadAgain) {
    Type("Ann");
    orders.Update();
    box.DataFetchLookupItems();
    testing_platform::Type("a");
    HandleMessages();
    EXPECT_EQ(box.GetText(), "Anna");
}

TEST_F(VComboBoxTest, ShowsAndStoresTheTextsOfChoicesThatHaveNoValues) {
    MemorySource plants{{"Color"}};
    plants.AppendRow({"white"});
    plants.AppendRow({VDataValue()});
    VComboBox colors;
    colors.Create(&form, VRect(10, 50, 100, 100), "",
                  WS_CHILD | WS_VISIBLE | WS_VSCROLL | CBS_DROPDOWNLIST, 0);
    colors.SetDataColumns("Color");
    int marker = 0;
    for (const char* color : {"red", "white", "yellow"})
        colors.Add(color, -1, &marker);
    colors.SetDataSource(&plants);
    plants.Open();
    plants.MoveFirst();
    EXPECT_EQ(colors.GetSelected(), 1);
    colors.SetFocus();
    testing_platform::PressKeys({VK_DOWN});
    HandleMessages();
    plants.MoveNext();
    EXPECT_EQ(plants.GetRows()[0].values[0].GetCHAR(), "yellow");
    EXPECT_EQ(colors.GetSelected(), -1);
}

TEST_F(BoundComboBoxTest, IsNotEditedByAnyoneButThePerson) {
    Press({VK_DOWN, VK_UP});
    EXPECT_EQ(box.GetText(), "Ann");
    orders.CancelUpdate();
    EXPECT_EQ(box.GetText(), "Bob");
    ASSERT_TRUE(box.SetSort(true));
    box.DataFetchLookupItems();
    EXPECT_FALSE(orders.GetRowChanged());
    EXPECT_EQ(box.GetText(), "Bob");
}

}  // namespace
