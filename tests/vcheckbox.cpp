#include "vcheckbox.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "events.h"
#include "memorysource.h"
#include "testing.h"
#include "vform.h"
#include "windows.h"

namespace {

struct CheckBoxTest : testing::Test {
    CheckBoxTest() {
        form.Create(nullptr, VRect(100, 80, 300, 250), "form");
        box.Create(&form, VRect(10, 10, 100, 18), "&Paid");
        int y = 40;
        for (VOptionButton& option : options) {
            option.Create(&form, VRect(10, y, 100, 18), "option");
            y += 20;
        }
        options[0].SetTabGroup(true);
        HandleMessages();
    }
    static void Click(const VWindow& button) {
        const VRect place = button.GetClientRectangle(true);
        testing_platform::Click({place.x + 5, place.y + 5});
        HandleMessages();
    }
    std::string GetChecks() const {
        std::string checks;
        for (const VOptionButton& option : options)
            checks += option.GetChecked() ? 'x' : '-';
        return checks;
    }

    VForm form;
    VCheckBox box;
    VOptionButton options[3];
};

TEST_F(CheckBoxTest, GoesThroughItsStates) {
    EXPECT_EQ(box.Toggle(), 1u);
    EXPECT_TRUE(box.GetChecked());
    EXPECT_EQ(box.Toggle(), 0u);
    Click(box);
    EXPECT_TRUE(box.GetChecked());
    EXPECT_EQ(box.GetState(true), unsigned{BST_CHECKED | BST_FOCUS});

    box.SetStyle((box.GetStyle() & ~BS_TYPEMASK) | BS_AUTO3STATE);
    EXPECT_EQ(box.Toggle(), 2u);
    EXPECT_FALSE(box.GetChecked());
    ASSERT_TRUE(box.ChangeStyle(BS_LEFTTEXT, true, true));
    EXPECT_EQ(box.GetState(), 2u);
    EXPECT_EQ(box.Toggle(), 0u);
    EXPECT_TRUE(box.SetChecked(true));
    EXPECT_FALSE(VCheckBox().SetChecked(true)) << "without a window";

    const int height = box.GetHeight();
    box.SetAutoSize(true);
    EXPECT_GT(box.GetWidth(), 13 + 20);
    EXPECT_LT(box.GetWidth(), 60);
    EXPECT_LE(box.GetHeight(), height + 4);
}

TEST_F(CheckBoxTest, OptionsExcludeEachOther) {
    EXPECT_EQ(options[1].WhichChecked(), nullptr);
    EXPECT_EQ(options[1].WhichCheckedID(), 0);
    options[0].SetChecked(true);
    // Neither somebody else's control nor a disabled option ends the group.
    CreateWindowEx(0, "STATIC", "", WS_CHILD, 0, 0, 5, 5, form.GetHandle(), nullptr, nullptr,
                   nullptr);
    options[0].SetEnabled(false);
    options[2].SetChecked(true);
    EXPECT_EQ(GetChecks(), "--x");
    EXPECT_EQ(options[0].WhichChecked(), &options[2]);
    options[0].SetChecked(true, false);
    EXPECT_EQ(GetChecks(), "x-x");
    Click(options[1]);
    EXPECT_EQ(GetChecks(), "-x-");
    EXPECT_TRUE(options[2].CheckGroup(options[0].GetWindowID(), options[2].GetWindowID()));
    EXPECT_EQ(GetChecks(), "--x");
}

TEST_F(CheckBoxTest, ShowVariablesOfTheApplication) {
    bool isModified = false, isPaid = true;
    unsigned long payment = 2;
    box.SetFDXDataSource(&isPaid);
    box.SetFDXModifiedPointer(&isModified);
    for (int i = 0; i < 3; i++) {
        options[i].SetFDXDataSource(&payment, i + 1);
        options[i].SetFDXModifiedPointer(&isModified);
    }
    form.FDXInitializeControls();
    EXPECT_TRUE(box.GetChecked());
    EXPECT_EQ(GetChecks(), "-x-");
    form.FDXUpdateControls();
    EXPECT_FALSE(isModified);
    Click(options[2]);
    form.FDXUpdateControls();
    EXPECT_TRUE(isModified);
    EXPECT_EQ(payment, 3u);
    isModified = false;
    Click(box);
    form.FDXUpdateControls();
    EXPECT_TRUE(isModified);
    EXPECT_FALSE(isPaid);
}

// --- Data ---

struct BoundCheckBoxTest : CheckBoxTest {
    BoundCheckBoxTest() {
        orders.AppendRow({1, "yes", "cash"});
        orders.AppendRow({2, "no", "invoice"});
        orders.AppendRow({3, VDataValue(), VDataValue()});
        box.SetDataValueChecked("yes");
        box.SetDataValueUnchecked("no");
        box.SetDataColumns("Paid");
        box.SetDataSource(&orders);
        const char* const values[] = {"cash", "invoice", "debit"};
        for (int i = 0; i < 3; i++) {
            options[i].SetDataValueChecked(values[i]);
            options[i].SetDataColumns("Payment");
            options[i].SetDataSource(&orders);
        }
        orders.Open();
        orders.MoveFirst();
    }
    VString GetValue(int row, int column) const {
        return orders.GetRows()[row].values[column].GetCHAR();
    }

    MemorySource orders{{"Id", SQL_INTEGER, true}, {"Paid"}, {"Payment"}};
};

TEST_F(BoundCheckBoxTest, ShowTheRowAndStoreWhatWasClicked) {
    EXPECT_TRUE(box.GetChecked());
    EXPECT_EQ(GetChecks(), "x--");
    orders.MoveNext();
    EXPECT_FALSE(box.GetChecked());
    EXPECT_EQ(GetChecks(), "-x-");
    EXPECT_FALSE(orders.GetRowChanged());

    Events events;
    bool wasMarked = false;
    events.On(box, ClickEvent, [&](auto&) {
        wasMarked = orders.GetRowChanged();
        return false;
    });
    Click(box);
    EXPECT_TRUE(wasMarked) << "before the handlers hear of the click";
    Click(options[2]);
    orders.MoveNext();
    EXPECT_EQ(GetValue(1, 1), "yes");
    EXPECT_EQ(GetValue(1, 2), "debit");
    EXPECT_EQ(GetChecks(), "---");
    EXPECT_EQ(box.GetState(), 0u);

    box.SetStyle((box.GetStyle() & ~BS_TYPEMASK) | BS_AUTO3STATE);
    orders.RefreshTargets();
    EXPECT_EQ(box.GetState(), 2u) << "neither of the two values";
    orders.Close();
    EXPECT_EQ(box.GetState(), 0u);
}

TEST_F(BoundCheckBoxTest, StoreWhatTheProgramSets) {
    box.Toggle();
    options[1].SetChecked(true);
    orders.MoveNext();
    EXPECT_EQ(GetValue(0, 1), "no");
    EXPECT_EQ(GetValue(0, 2), "invoice");
}

// The first choice has reached the source when the person takes it back.
TEST_F(BoundCheckBoxTest, StoreTheLastChoiceOfAGroup) {
    Click(options[1]);
    orders.DataRequest(VDataAction::None, VDataReason::None, false);
    Click(options[0]);
    orders.MoveNext();
    EXPECT_EQ(GetValue(0, 2), "cash");
}

TEST_F(BoundCheckBoxTest, AreDisabledWhereTheColumnIsReadOnly) {
    orders.Close();
    box.SetDataColumns("Id");
    for (const bool wasEnabled : {true, false}) {
        box.SetEnabled(wasEnabled);
        orders.Open();
        EXPECT_FALSE(box.GetEnabled());
        EXPECT_TRUE(options[0].GetEnabled());
        orders.Close();
        EXPECT_EQ(box.GetEnabled(), wasEnabled);
    }

    // Another column counts at once.
    box.SetEnabled(true);
    orders.Open();
    box.SetDataColumns("Paid");
    EXPECT_TRUE(box.GetEnabled());
}

TEST_F(BoundCheckBoxTest, MayBeDeletedInTheirEvents) {
    for (const VEventID id : {ClickEvent, DataRequestEvent, DataAvailableEvent}) {
        auto other = std::make_unique<VCheckBox>();
        other->Create(&form, VRect(150, 10, 100, 18), "other");
        other->SetDataColumns("Paid");
        other->SetDataSource(&orders);
        orders.MoveFirst();
        Events events;
        events.On(*other, id, [&](auto&) {
            other.reset();
            return false;
        });
        Click(*other);
        orders.MoveNext();
        EXPECT_FALSE(other);
    }
}

}  // namespace
