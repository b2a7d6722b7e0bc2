#include "vtextbox.h"

#include <gtest/gtest.h>
#include <memory>

#include "events.h"
#include "memorysource.h"
#include "shown.h"
#include "testing.h"
#include "vcolor.h"
#include "vdialog.h"
#include "vform.h"
#include "windows.h"

namespace {

constexpr VStyle kLines = WS_CHILD | WS_VISIBLE | ES_MULTILINE | ES_AUTOVSCROLL;

struct VTextBoxTest : testing::Test {
    VTextBoxTest() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 300, 200), "form"));
        EXPECT_TRUE(box.Create(&form, VRect(10, 10, 200, 21)));
        HandleMessages();
    }
    void Type(const char* text) {
        box.SetFocus();
        box.SetEditSelection(VRange(0, -1));
        testing_platform::Type(text);
        HandleMessages();
    }

    VForm form;
    VTextBox box;
};

// The display may tell of a fast one by a single move.
TEST_F(VTextBoxTest, ADragSelects) {
    box.SetText("oranges");
    const VRect place = box.GetClientRectangle(true);
    testing_platform::Drag({place.x + 1, place.y + 8}, {place.x + 150, place.y + 8});
    HandleMessages();
    EXPECT_EQ(box.GetEditSelection().max, 7);
}

TEST_F(VTextBoxTest, TellsAndChangesItsText) {
    VTextBox notes;
    ASSERT_TRUE(notes.Create(&form, VRect(10, 40, 200, 100), "", kLines, 0));
    notes.SetText("first\r\n\r\nthird");
    EXPECT_EQ(notes.GetLineCount(), 3);
    EXPECT_EQ(notes.GetText(0), "first");
    EXPECT_TRUE(notes.GetText(1).GetEmpty() && !notes.GetText(1).GetNull());
    EXPECT_TRUE(notes.GetText(3).GetNull());
    EXPECT_EQ(notes.GetTextLength(2), 5u);
    EXPECT_EQ(notes.GetTextLength(3), 0u);
    EXPECT_EQ(notes.LineIndex(8), 1);

    VPoint place;
    int character = 0, line = 0;
    notes.CharacterPosition(place, 11);
    EXPECT_TRUE(notes.CharacterIndex(place, character, line));
    EXPECT_EQ(character, 11);
    EXPECT_EQ(line, 2);

    notes.SetEditSelection(VRange(0, 5));
    notes.AppendText("!", false);
    EXPECT_EQ(notes.GetEditSelection().max, 5);
    notes.InsertText("1st", true);
    EXPECT_EQ(notes.GetText(), "1st\r\n\r\nthird!");
    EXPECT_TRUE(notes.Undo());
    EXPECT_EQ(notes.GetText(0), "first");

    EXPECT_EQ(box.GetLineCount(), 1);
    EXPECT_EQ(box.GetFirstLineIndex(), 0);
    box.SetTextLimit(100000);
    EXPECT_EQ(box.GetTextLimit(), 0xFFFFu);
}

TEST_F(VTextBoxTest, KeepsItsStateInANewWindow) {
    box.SetText("secret");
    box.SetPasswordCharacter('*');
    box.SetMargins(VRange(7, 9));
    ::SendMessage(box.GetHandle(), EM_LIMITTEXT, 70000, 0);
    box.SetEditSelection(VRange(1, 3));
    box.SetModified(true);
    ASSERT_TRUE(box.ChangeStyle(ES_CENTER, true, true));
    EXPECT_EQ(box.GetText(), "secret");
    EXPECT_EQ(box.GetPasswordCharacter(), u'*');
    EXPECT_EQ(box.GetMargins().max, 9);
    EXPECT_EQ(box.GetTextLimit(), 70000u);
    EXPECT_EQ(box.GetEditSelection().min, 1);
    EXPECT_TRUE(box.GetModified());
}

TEST_F(VTextBoxTest, TypingGoesOnInANewWindowThatAHandlerMakes) {
    Events events;
    events.On(box, ChangeEvent,
              [&](auto&) { return box.ChangeStyle(ES_RIGHT, box.GetTextLength() % 2, true); });
    Type("1234");
    EXPECT_EQ(box.GetText(), "1234");
    EXPECT_TRUE(box.Undo());
    EXPECT_EQ(box.GetText(), "");
    events.On(box, ChangeEvent, [&](auto&) {
        box.ChangeStyle(ES_RIGHT, true, true);
        return form.Destroy();
    });
    Type("5");
    EXPECT_FALSE(box.GetValid());
}

TEST_F(VTextBoxTest, ShowsThatItIsReadOnlyOnEveryForm) {
    for (const VColorValue color : {VColorValue::White, VColorValue::Red}) {
        form.SetBackColor(color);
        box.SetReadOnly(false);
        EXPECT_EQ(ColorAt(box, 150, 5), GetSysColor(COLOR_WINDOW));
        box.SetReadOnly(true);
        EXPECT_EQ(ColorAt(box, 150, 5), GetSysColor(COLOR_BTNFACE));
    }
}

TEST_F(VTextBoxTest, ClosesItsDialogByEscapeIfWanted) {
    for (const bool closes : {false, true}) {
        VModelessDialog dialog;
        ASSERT_TRUE(dialog.Create(&form, VRect(50, 50, 200, 100), "dialog"));
        VTextBox notes;
        ASSERT_TRUE(notes.Create(&dialog, VRect(5, 5, 100, 50), "", kLines, 0));
        notes.SetAutomaticEscapeHandling(closes);
        Events events;
        int cancelled = 0;
        events.On(dialog, CancelEvent, [&](auto&) { return ++cancelled > 0; });
        notes.SetFocus();
        testing_platform::PressKeys({VK_ESCAPE});
        HandleMessages();
        EXPECT_EQ(cancelled, closes);
    }
}

// --- Data ---

struct BoundTextBoxTest : VTextBoxTest {
    BoundTextBoxTest() {
        orders.AppendRow({1, "one", 10.5});
        orders.AppendRow({2, "two", 20});
        box.SetDataColumns("Name");
        box.SetDataSource(&orders);
        orders.Open();
        orders.MoveFirst();
    }

    MemorySource orders{{"Id", SQL_INTEGER, true}, {"Name"}, {"Amount", SQL_DOUBLE}};
};

TEST_F(BoundTextBoxTest, ShowsTheRowAndStoresWhatWasTyped) {
    EXPECT_EQ(box.GetText(), "one");
    orders.MoveNext();
    EXPECT_EQ(box.GetText(), "two");
    EXPECT_FALSE(orders.GetRowChanged());
    EXPECT_EQ(orders.requests, 0);
    Type("three");
    EXPECT_TRUE(orders.GetRowChanged());
    orders.MoveFirst();
    EXPECT_EQ(box.GetText(), "one");
    EXPECT_EQ(orders.GetRows()[1].values[1].GetCHAR(), "three");

    Type("four");
    box.SetCaretPosition(2);
    ASSERT_TRUE(orders.Update());
    EXPECT_EQ(box.GetEditSelection().max, 2);
    Type("five");
    orders.CancelUpdate();
    EXPECT_EQ(box.GetText(), "four");
    box.SetText("set by the program");
    orders.Close();
    EXPECT_TRUE(box.GetText().GetEmpty());
    EXPECT_EQ(orders.GetRows()[0].values[1].GetCHAR(), "four");
}

TEST_F(BoundTextBoxTest, IsReadOnlyWhereTheColumnIs) {
    orders.Close();
    box.SetDataColumns("Id");
    for (const bool wasReadOnly : {false, true}) {
        box.SetReadOnly(wasReadOnly);
        orders.Open();
        EXPECT_TRUE(box.GetReadOnly());
        orders.Close();
        EXPECT_EQ(box.GetReadOnly(), wasReadOnly);
    }
    orders.SetAlwaysReadWriteTargets(true);
    orders.Open();
    EXPECT_FALSE(box.GetReadOnly());
    orders.Close();

    // The program's own wish outlives a later opening of a column that can be written.
    box.SetDataColumns("Name");
    orders.SetAlwaysReadWriteTargets(false);
    box.SetReadOnly(true);
    orders.Open();
    orders.Close();
    EXPECT_TRUE(box.GetReadOnly());
}

TEST_F(BoundTextBoxTest, DoesNotOfferToEditWhatItCannotShowWhole) {
    orders.AppendRow({3, VString(u"half a pair: \xD83D"), 0});
    orders.MoveLast();
    EXPECT_TRUE(box.GetReadOnly());
    orders.MoveFirst();
    EXPECT_FALSE(box.GetReadOnly());
}

TEST_F(BoundTextBoxTest, LetsHandlersShowValuesTheirOwnWay) {
    Events events;
    events.On(box, DataAvailableEvent, [&](auto&) { return box.SetText("* " + box.GetText()); });
    orders.MoveNext();
    EXPECT_EQ(box.GetText(), "* one");
    orders.MoveFirst();
    EXPECT_EQ(orders.GetRows()[1].values[1].GetCHAR(), "two");
}

TEST_F(BoundTextBoxTest, KeepsWhatWasTypedInANewWindow) {
    ASSERT_TRUE(box.ChangeStyle(ES_RIGHT, true, true));
    EXPECT_FALSE(orders.GetRowChanged());
    Type("typed");
    ASSERT_TRUE(box.ChangeStyle(ES_RIGHT, false, true));
    orders.MoveNext();
    EXPECT_EQ(orders.GetRows()[0].values[1].GetCHAR(), "typed");
}

TEST_F(BoundTextBoxTest, MayBeDeletedWhileItShowsOrTakesAValue) {
    for (const VEventID id : {ChangeEvent, UpdateEvent, DataRequestEvent, DataAvailableEvent}) {
        auto other = std::make_unique<VTextBox>();
        ASSERT_TRUE(other->Create(&form, VRect(10, 50, 100, 21)));
        other->SetDataColumns("Name");
        other->SetDataSource(&orders);
        orders.MoveFirst();
        Events events;
        events.On(*other, id, [&](auto&) {
            other.reset();
            return false;
        });
        other->SetText("typed");
        orders.MoveNext();
        EXPECT_FALSE(other);
        orders.MoveFirst();
    }
}

}  // namespace
