#include "vmaskedtextbox.h"

#include <gtest/gtest.h>
#include <random>
#include <string>

#include "events.h"
#include "memorysource.h"
#include "on-system.h"
#include "testing.h"
#include "vapplication.h"
#include "vform.h"
#include "windows.h"

namespace {

struct VMaskedTextBoxTest : testing::Test {
    VMaskedTextBoxTest() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 300, 200), "form"));
        EXPECT_TRUE(box.Create(&form, VRect(10, 10, 200, 21)));
        EXPECT_TRUE(other.Create(&form, VRect(10, 40, 200, 21)));
        HandleMessages();
    }
    void Begin(const char* mask, int caret = 0) {
        box.SetInputMask(mask);
        box.SetText("");
        box.SetFocus();
        box.SetEditSelection(VRange(caret, caret));
    }
    void Type(const char* text) {
        testing_platform::Type(text);
        HandleMessages();
    }
    void Press(int key) { ::SendMessage(box.GetHandle(), WM_KEYDOWN, key, 0); }

    VForm form;
    VMaskedTextBox box;
    VTextBox other;
};

TEST_F(VMaskedTextBoxTest, TakesWhatFitsItsMask) {
    const struct {
        const char *mask, *typed, *masked, *text;
    } cases[] = {
        {"(###) ###-####", "", "(___) ___-____", ""},
        {"(###) ###-####", "5x551", "(555) 1__-____", "5551"},
        {"\\##", "7", "#7", "7"},
        {"U-LM?*", "aAbB9!", "A-bB9!", "AbB9!"},
        {"##/##/##", "12/31", "12/31/__", "1231"},
        {"", "a", "", ""},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(std::string(each.mask) + " " + each.typed);
        Begin(each.mask);
        Type(each.typed);
        EXPECT_EQ(box.GetMaskedText(), each.masked);
        EXPECT_EQ(box.GetText(), each.text);
    }
}

// Each literal leads behind the next one of its kind, also from within a number.
TEST_F(VMaskedTextBoxTest, TakesLiteralsAsPeopleTypeThem) {
    const struct {
        const char *mask, *typed, *masked;
    } cases[] = {
        {"#####.##", "12.5", "___12.5_"},
        {"#####.##", "12.5.", "___12.5_"},
        {"##/##/####", "3/14/1998", "_3/14/1998"},
        {"U#-#", "A-1", "A_-1"},
        {"**-**", "a-b-", "a--b-"},  // it fits there as well
        {"###,###.##", "1234.5", "__1,234.5_"},
        {"###,###.##", "1,234.56", "__1,234.56"},
        {"(###) ###-####", "555-123-4567", "(555) 123-4567"},  // the first one isn't the next here
        {"##/##/####", "3.14-1998", "_3/14/1998"},             // dates are also written so
        {"####.##", "12,50", "__12.50"},                       // and amounts
        {"#####.##", "1,234.5", "_1234.5_"},
        {"#####.##", "1,234", "_1234.__"},
        {"#######.##", "12,34,567.8", "1234567.8_"},  // as in India
        {"###.##", "1234", "123.__"},                 // only a point leads behind it
        {"####.##", "12:50", "__12.50"},              // as in Sweden
    };
    box.SetAcceptLiterals(true);
    for (const auto& each : cases) {
        Begin(each.mask);
        Type(each.typed);
        EXPECT_EQ(box.GetMaskedText(), each.masked);
    }
    Begin("##.##");
    box.SetText("1234");
    box.SetEditSelection(VRange(0, -1));
    Type(".5");
    EXPECT_EQ(box.GetMaskedText(), "__.5_");
}

TEST_F(VMaskedTextBoxTest, PoursTextsIntoItsMask) {
    const struct {
        const char *mask, *text, *masked;
    } cases[] = {
        {"####", "12", "__12"},
        {"##/##", "12/31", "12/31"},
        {"##/##", "5", "__/_5"},
        {"###", "1234", "234"},
        {"####", "12 34", "1234"},
        {"UU-####", "AB12", "AB-12__"},
        {"(###) ###-####", "555 123-4567", "(555) 123-4567"},
        {"##/##/####", "1/2/1999", "_1/_2/1999"},
        {"##/##/####", " 12/31/99\r\n", "12/31/99__"},
        {"##/##/####", "12/_1/1999", "12/_1/1999"},
        {"###,###.##", "1,234.5", "__1,234.5_"},
        {"(###) ###-####", "+1 (555) 123-4567", "(555) 123-4567"},
    };
    for (const auto& each : cases) {
        box.SetInputMask(each.mask);
        box.SetText(each.text);
        EXPECT_EQ(box.GetMaskedText(), each.masked);
    }
    box.SetInputMask("##");
    EXPECT_EQ(box.GetText(), "67");  // what was entered goes into a new mask
    box.SetText("");
    box.SetPromptChar('*');
    EXPECT_EQ(box.GetMaskedText(), "**");
    EXPECT_EQ(box.GetText(), "");
}

TEST_F(VMaskedTextBoxTest, IsTypedFromItsBeginningWhereverAnEmptyOneIsClicked) {
    box.SetInputMask("####.##");
    for (const auto click : {testing_platform::Click, testing_platform::DoubleClick})
        for (const int x : {3, 30, 150}) {
            box.SetText("");
            POINT place{x, 8};
            ::ClientToScreen(box.GetHandle(), &place);
            click(place, VK_LBUTTON);
            Type("12.50");
            EXPECT_EQ(box.GetMaskedText(), "__12.50") << x;
            other.SetFocus();
        }
}

TEST_F(VMaskedTextBoxTest, KeepsPlacesWhenTextIsDeleted) {
    const struct {
        VRange selection;
        int key;
        const char* masked;
        int caret;
    } cases[] = {
        {{1, 1}, VK_BACK, "_2/31", 0},   {{3, 3}, VK_BACK, "1_/31", 1},
        {{0, 0}, VK_BACK, "12/31", 0},   {{2, 2}, VK_DELETE, "12/31", 2},
        {{0, 0}, VK_DELETE, "_2/31", 0}, {{5, 5}, VK_DELETE, "12/31", 5},
        {{0, 4}, VK_DELETE, "__/_1", 0}, {{0, 5}, VK_BACK, "__/__", 0},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(testing::Message() << each.selection.min << " " << each.key);
        Begin("##/##");
        box.SetText("1231");
        box.SetEditSelection(each.selection);
        Press(each.key);
        EXPECT_EQ(box.GetMaskedText(), each.masked);
        EXPECT_EQ(box.GetCaretPosition(), each.caret);
    }
    Begin("##/##");
    box.SetText("1231");
    box.SetEditSelection(VRange(0, -1));
    Type("4");
    EXPECT_EQ(box.GetMaskedText(), "4_/__");
    EXPECT_EQ(box.GetCaretPosition(), 1);
    box.SetEditSelection(VRange(0, -1));
    Press(VK_DELETE);
    Type("12");
    EXPECT_EQ(box.GetMaskedText(), "12/__") << "it goes on at its beginning";
}

TEST_F(VMaskedTextBoxTest, PastesIntoTheMask) {
    Begin("###");
    VApplication::SetClipboardText("1234");
    ::SendMessage(box.GetHandle(), WM_PASTE, 0, 0);
    EXPECT_EQ(box.GetMaskedText(), "234");

    for (const auto& [pasted, masked] : {std::pair("12", "__,_12.__"), {"1234.5", "_1,234.5_"}}) {
        Begin("##,###.##");
        VApplication::SetClipboardText(pasted);
        box.Paste();
        EXPECT_EQ(box.GetMaskedText(), masked);
    }

    Begin("######");
    box.SetText("123456");
    box.SetEditSelection(VRange(0, 3));
    VApplication::SetClipboardText("9");
    box.Paste();
    EXPECT_EQ(box.GetMaskedText(), "___459");
    box.SetEditSelection(VRange(2, 5));
    box.Cut();
    EXPECT_EQ(VApplication::GetClipboardText(), "_45");
    EXPECT_EQ(box.GetMaskedText(), "_____9");
    box.SetReadOnly(true);
    box.SetEditSelection(VRange(0, -1));
    for (const UINT message : {WM_CUT, WM_PASTE, WM_CLEAR, WM_UNDO})
        ::SendMessage(box.GetHandle(), message, 0, 0);
    EXPECT_EQ(box.GetText(), "9");
}

TEST_F(VMaskedTextBoxTest, ShowsItsFormatWithoutTheFocus) {
    other.SetFocus();
    box.SetInputMask("##/##/####");
    box.SetOutputFormat("D:www d mmm yyyy");
    Events events;
    int changes = 0;
    events.On(box, ChangeEvent, [&](auto&) { return ++changes < 0; });
    box.SetText("03071999");
    EXPECT_EQ(box.VWindow::GetText(), "Sun 7 Mar 1999");
    EXPECT_EQ(box.GetText(), "03071999");
    EXPECT_EQ(changes, 1);
    box.SetFocus();
    EXPECT_EQ(box.VWindow::GetText(), "03/07/1999");
    EXPECT_EQ(box.GetEditSelection().max, 10);
    Type("1");
    EXPECT_EQ(box.GetMaskedText(), "1_/__/____");
    other.SetFocus();
    EXPECT_EQ(box.VWindow::GetText(), "");  // no date
    EXPECT_EQ(box.GetText(), "1");
    EXPECT_EQ(changes, 2);
    ASSERT_TRUE(box.ChangeStyle(ES_CENTER, true, true));
    EXPECT_EQ(box.GetText(), "1");

    box.SetInputMask("###,###.##");
    box.SetOutputFormat("N:*.2,");
    box.SetText("5.56");
    EXPECT_EQ(box.VWindow::GetText(), "5.56");
    box.SetOutputFormat("");
    box.SetFocus();
    Type("1234");
    EXPECT_EQ(box.VWindow::GetText(), "123,4__.__");
    other.SetFocus();
    EXPECT_EQ(box.VWindow::GetText(), "__1,234.__");
}

TEST_F(VMaskedTextBoxTest, IsTypedOnAfterAnInterruption) {
    const auto lookAtAnotherProgram = [this] {
        const VString shown = box.VWindow::GetText();
        form.Show(SW_MINIMIZE);
        EXPECT_EQ(box.VWindow::GetText(), shown) << "he may click there";
        form.Show(SW_RESTORE);
    };
    for (const auto& [mask, text] :
         {std::pair("##/##/####", "12/03/____"), {"####.##", "1203.__"}}) {
        Begin(mask);
        Type("12");
        box.SetEnabled(false);
        box.SetEnabled(true);
        Type("09");
        Press(VK_BACK);
        lookAtAnotherProgram();
        Type("4");
        Press(VK_LEFT);
        lookAtAnotherProgram();
        Type("3");
        EXPECT_EQ(box.GetMaskedText(), text);
        box.SetEnabled(false);
        other.SetFocus();
        box.SetEnabled(true);
        box.SetFocus();
        lookAtAnotherProgram();
        Type("7");
        EXPECT_EQ(box.GetText(), "7") << "the person has left it";
        VForm message;
        message.Create(nullptr, VRect(0, 0, 100, 100));
        form.Activate();
        Type("8");
        EXPECT_EQ(box.GetText(), "8") << "it may have told that 7 is wrong";
    }
}

TEST_F(VMaskedTextBoxTest, MovesOnWhenAllPlacesAreFilled) {
    Begin("##-#");
    other.SetTabStop(true);
    box.SetAutoTab(true);
    Type("12");
    EXPECT_EQ(VWindow::GetFocusWindow(), &box);
    Type("3");
    EXPECT_EQ(VWindow::GetFocusWindow(), &other);
}

// Whatever is done, literals stay where they are and every place holds what it takes.
TEST_F(VMaskedTextBoxTest, AlwaysFitsItsMask) {
    std::mt19937 random(1);
    const auto below = [&](int count) { return static_cast<int>(random() % count); };
    for (const std::string mask : {"##/##/####", "(UU) ##-??", "-#-", "##,###.##"}) {
        Begin(mask.c_str());
        const VString empty = box.GetMaskedText();
        for (int i = 0; i < 300; ++i) {
            const int start = below(12);
            if (below(2))
                box.SetEditSelection(VRange(start, start + below(4)));
            VApplication::SetClipboardText(i % 2 ? "12-ab (X) 3" : "/Q7");
            switch (below(4)) {
            case 0: Press(below(2) ? VK_BACK : VK_DELETE); break;
            case 1: ::SendMessage(box.GetHandle(), below(2) ? WM_PASTE : WM_CUT, 0, 0); break;
            default: ::SendMessage(box.GetHandle(), WM_CHAR, "19aZ/- \b"[below(8)], 1);
            }
            const VString masked = box.GetMaskedText();
            ASSERT_EQ(masked.GetLength(), mask.size());
            for (size_t place = 0; place < mask.size(); ++place) {
                const char16_t c = masked[place];
                const bool fits = mask[place] == '#'   ? c >= '0' && c <= '9'
                                  : mask[place] == 'U' ? c >= 'A' && c <= 'Z'
                                  : mask[place] == '?' ? std::isalnum(c) != 0
                                                       : false;
                ASSERT_TRUE(fits || c == empty[place]) << masked.GetAnsiText();
            }
        }
    }
}

// --- Data ---

// In every country a day is stored that was typed as people write it there.
struct Day {
    unsigned locale;
    const char *mask, *typed, *shown;
};
struct DaysTest : VMaskedTextBoxTest, testing::WithParamInterface<Day> {};

TEST_P(DaysTest, StayWhatTheyAre) {
    ON_SYSTEM({.locale = GetParam().locale});
    MemorySource visits{{"Day", SQL_DATE}};
    visits.AppendRow({"1999-12-31"});
    box.SetInputMask(GetParam().mask);
    box.SetAcceptLiterals(true);
    box.SetDataColumns("Day");
    box.SetDataSource(&visits);
    visits.Open();
    visits.MoveFirst();
    box.SetFocus();
    box.SetEditSelection(VRange(0, -1));
    Type(GetParam().typed);
    visits.Update();
    EXPECT_EQ(visits.GetRows()[0].values[0].GetCHAR(), "2018-03-04");
    visits.MoveFirst();
    other.SetFocus();
    EXPECT_EQ(box.GetMaskedText(), GetParam().shown);
}

INSTANTIATE_TEST_SUITE_P(
    , DaysTest,
    testing::Values(Day{0x0409, "##/##/####", "3/4/2018", "03/04/2018"},
                    Day{0x0407, "##/##/####", "4.3.2018", "04.03.2018"},
                    Day{0x0407, "##/##/####", "4. März 2018", "04.03.2018"},
                    Day{0x0407, "##/##/####", "Sonntag, 4. März 2018", "04.03.2018"},
                    Day{0x0C0A, "##/##/####", "4 de marzo de 2018", "04/03/2018"},
                    Day{0x0809, "##/##/##", "4/3/18", "04/03/18"},
                    Day{0x0411, "####/##/##", "2018/3/4", "2018/03/04"}));

TEST_F(VMaskedTextBoxTest, ExchangesDatesWithTheirColumn) {
    MemorySource orders{{"Day", SQL_DATE}, {"Code"}};
    const auto date = [](short year, unsigned short month, unsigned short day) {
        VDataValue value;
        value.SetDATE({year, month, day});
        return value;
    };
    orders.AppendRow({date(1999, 3, 7), "555"});
    orders.AppendRow({date(1899, 3, 7), "x"});
    box.SetDataColumns("Day");
    box.SetDataSource(&orders);
    for (const char* mask : {"##/##/####", "##/##/##"}) {
        box.SetInputMask(mask);
        orders.Open();
        orders.MoveFirst();
        EXPECT_EQ(box.GetMaskedText().Left(6), "03/07/");
        EXPECT_EQ(box.GetMaskedText().Right(2), "99");
        box.SetFocus();
        box.SetEditSelection(VRange(3, 3));
        Type("08");
        orders.Update();
        EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "1999-03-08");

        box.SetText("13/45/99");
        ::SendMessage(box.GetHandle(), EM_SETSEL, 0, 1);
        Type("9");  // no month
        orders.DataRequest(VDataAction::None, VDataReason::None, false);
        EXPECT_EQ(orders.GetRefusedColumn(), 1);
        EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "1999-03-08");
        orders.CancelUpdate();
        EXPECT_EQ(box.GetMaskedText().Left(6), "03/08/");

        orders.MoveNext();  // two digits of the year can't tell this one
        EXPECT_EQ(box.GetReadOnly(), VString(mask).GetLength() == 8);
        orders.MoveFirst();
        box.SetText("03/07/1999");
        box.SetFocus();
        box.SetEditSelection(VRange(3, 3));
        Type("07");
        orders.Update();
        orders.Close();
    }
}

TEST_F(VMaskedTextBoxTest, ExchangesDaysWithColumnsOfDatesAndTimes) {
    MemorySource visits{{"Day", SQL_TIMESTAMP}};
    for (const unsigned short hour : {0, 13}) {
        VDataValue time;
        time.SetTIMESTAMP({1999, 3, 7, hour, 0, 0, 0});
        visits.AppendRow({time});
    }
    box.SetInputMask("##/##/####");
    box.SetDataColumns("Day");
    box.SetDataSource(&visits);
    visits.Open();
    visits.MoveFirst();
    EXPECT_EQ(box.GetMaskedText(), "03/07/1999");
    box.SetFocus();
    box.SetEditSelection(VRange(3, 3));
    Type("08");
    visits.MoveNext();
    EXPECT_EQ(visits.GetRows()[0].values[0].GetCHAR().Left(19), "1999-03-08 00:00:00");
    EXPECT_EQ(box.VWindow::GetText().Left(19), "1999-03-07 13:00:00");
    EXPECT_TRUE(box.GetReadOnly()) << "it would lose its time";
}

TEST_F(VMaskedTextBoxTest, TakesShortDatesButNoHalfOnes) {
    MemorySource orders{{"Day", SQL_DATE}};
    orders.AppendRow({"1999-03-07"});
    box.SetInputMask("##/##/####");
    box.SetAcceptLiterals(true);
    box.SetDataColumns("Day");
    box.SetDataSource(&orders);
    orders.Open();
    orders.MoveFirst();
    box.SetFocus();
    for (const auto& [typed, stored] : {std::pair("4/5/98", "1998-04-05"),
                                        {"4/6/199", "1998-04-05"},
                                        {"4/6", "1998-04-05"},
                                        {"9937", "1998-04-05"},  // nor the number of a day
                                        {"12/31/00", "2000-12-31"},
                                        {"11/12/2001", "2001-11-12"}}) {
        box.SetEditSelection(VRange(0, -1));
        Type(typed);
        orders.Update();
        EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), stored) << typed;
    }
    box.SetEditSelection(VRange(7, 9));
    Press(VK_DELETE);
    EXPECT_EQ(box.GetMaskedText(), "11/12/2__1");
    orders.Update();
    EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "2001-11-12");
}

TEST_F(VMaskedTextBoxTest, ExchangesNumbersWithTheirColumn) {
    MemorySource orders{{"Amount", SQL_DECIMAL}};
    for (const char* amount : {"1240.5", "0.125", "3"})
        orders.AppendRow({amount});
    box.SetInputMask("#####.##");
    box.SetDataColumns("Amount");
    box.SetDataSource(&orders);
    orders.Open();
    orders.MoveFirst();
    EXPECT_EQ(box.GetMaskedText(), "_1240.50");
    orders.MoveNext();
    EXPECT_TRUE(box.GetReadOnly()) << "it would lose a decimal";
    orders.MoveNext();
    EXPECT_EQ(box.GetMaskedText(), "____3.00");
    EXPECT_FALSE(box.GetReadOnly());
    box.SetFocus();
    box.SetEditSelection(VRange(3, 3));
    Type("12");
    orders.Update();
    EXPECT_EQ(orders.GetRows()[2].values[0].GetCHAR(), "12.00");
    box.SetEditSelection(VRange(7, 7));
    Type("5");
    box.SetEditSelection(VRange(6, 7));
    Press(VK_DELETE);
    orders.Update();
    EXPECT_EQ(orders.GetRows()[2].values[0].GetCHAR(), "12.05");
    box.SetEditSelection(VRange(0, -1));
    Type("-7");
    other.SetFocus();
    EXPECT_EQ(box.VWindow::GetText(), "-7") << "the person sees why it is refused";
    orders.Update();
    EXPECT_EQ(orders.GetRows()[2].values[0].GetCHAR(), "12.05");
    box.SetFocus();
    Type("7");
    orders.Update();
    EXPECT_EQ(orders.GetRows()[2].values[0].GetCHAR(), "7.00");
    box.SetEditSelection(VRange(0, -1));
    Type("-");
    other.SetFocus();
    EXPECT_EQ(box.VWindow::GetText(), "____7.00") << "nothing has changed";
}

// What isn't there, and what the mask has only a part of, doesn't look like another value.
TEST_F(VMaskedTextBoxTest, ShowsNoOtherValueThanItsColumn) {
    MemorySource orders{{"Amount", SQL_DECIMAL}};
    for (const char* amount : {"1240.5", "-5", "1234567.5", ""})
        orders.AppendRow({amount});
    box.SetInputMask("##,###.##");
    box.SetDataColumns("Amount");
    for (const char* format : {"", "N:*.2,"}) {
        SCOPED_TRACE(format);
        const bool hasFormat = *format;
        box.SetRemoveInputLiterals(hasFormat);
        box.SetOutputFormat(format);
        box.SetDataSource(&orders);
        orders.Open();
        orders.MoveFirst();
        box.SetFocus();
        EXPECT_EQ(box.VWindow::GetText(), "_1,240.50");
        orders.MoveNext();
        EXPECT_EQ(box.VWindow::GetText(), "-5");
        orders.MoveNext();
        EXPECT_EQ(box.VWindow::GetText(), hasFormat ? "1,234,567.5" : "1234567.5");
        EXPECT_TRUE(box.GetReadOnly());
        orders.MoveFirst();
        EXPECT_EQ(box.VWindow::GetText(), "_1,240.50") << "the focus is still there";
        EXPECT_FALSE(box.GetReadOnly());
        other.SetFocus();
        orders.MoveLast();
        EXPECT_EQ(box.VWindow::GetText(), hasFormat ? "" : "__,___.__");
        orders.Close();
    }
}

TEST_F(VMaskedTextBoxTest, KeepsLiteralsThatItsColumnHas) {
    MemorySource people{{"Phone"}};
    for (const char* phone : {"(555) 123-4567", "5551234567", "(55) 123-4567"})
        people.AppendRow({phone});
    box.SetInputMask("(###) ###-####");
    box.SetDataColumns("Phone");
    box.SetDataSource(&people);
    people.Open();
    const std::pair<const char*, const char*> expected[] = {{"(555) 123-4567", "(955) 123-4567"},
                                                            {"(555) 123-4567", "9551234567"},
                                                            {"(_55) 123-4567", "(955) 123-4567"}};
    for (const auto& [shown, changed] : expected) {
        people.MoveNext();
        EXPECT_EQ(box.GetMaskedText(), shown);
        box.SetFocus();
        box.SetEditSelection(VRange(1, 1));
        Type("9");
        people.Update();
        EXPECT_EQ(people.GetRows()[people.GetCurrentRow() - 1].values[0].GetCHAR(), changed);
    }
}

// Digits alone would come back at other places.
TEST_F(VMaskedTextBoxTest, TextsComeBackAsTheyWereTyped) {
    const struct {
        const char *mask, *typed, *stored, *shown;
        int type = SQL_VARCHAR;
    } cases[] = {
        {"(###) ###-####", "555-123-4567", "5551234567", "(555) 123-4567"},
        {"(###) ###-####", "123 4567", "(123) 456-7", "(123) 456-7___"},
        {"##/##/####", "12/31/1999", "12311999", "12/31/1999"},
        {"##/##/####", "3/7/1999", "3/7/1999", "_3/_7/1999"},
        {"###.###.###", "1.2.", "1.2.", "__1.__2.___"},
        {"##:##", "9", "9:", "_9:__"},
        {"####.##", "5.5", "550", "___5.50"},
        {"#,###.##", "12", "1200", "_,_12.00"},
        {"#,###", "12", "12", "_,_12"},
        {"####", "12", "12", "__12"},
        {"UUU,UU", "AB,C", "AB,C", "_AB,C_"},
        {"###-###", "1234", "1234", "__1-234", SQL_DECIMAL},
    };
    box.SetAcceptLiterals(true);
    box.SetDataColumns("Text");
    for (const auto& each : cases) {
        SCOPED_TRACE(std::string(each.mask) + " " + each.typed);
        MemorySource texts{{"Text", each.type}};
        texts.AppendRow({VDataValue()});
        box.SetInputMask(each.mask);
        box.SetDataSource(&texts);
        texts.Open();
        texts.MoveFirst();
        box.SetFocus();
        box.SetEditSelection(VRange(0, -1));
        Type(each.typed);
        texts.Update();
        EXPECT_EQ(texts.GetRows()[0].values[0].GetCHAR(), each.stored);
        texts.MoveFirst();
        other.SetFocus();
        EXPECT_EQ(box.GetMaskedText(), each.shown);
        EXPECT_FALSE(box.GetReadOnly());
        box.SetDataSource(nullptr);
    }
}

// Typed, left, stored and shown again, a value stays the one that the person reads.
TEST_F(VMaskedTextBoxTest, ValuesStayWhatThePersonReads) {
    const struct {
        const char *mask, *typed;
        int type;
        const char *stored, *shown;
    } cases[] = {
        {"##/##/#### ##:##", "12/31/1999 13:05", SQL_TIMESTAMP, "1999-12-31 13:05:00",
         "12/31/1999 13:05"},
        {"##/##/#### ##:## UM", "1/2/2003 9:05 PM", SQL_TIMESTAMP, "2003-01-02 21:05:00",
         "01/02/2003 09:05 PM"},
        {"##/##/## ##:##:##", "12/31/99", SQL_TIMESTAMP, "1999-12-31 00:00:00",
         "12/31/99 00:00:00"},
        {"##/##/#### ##:##", "12/31/1999 1:3", SQL_TIMESTAMP, "", "__/__/____ __:__"},
        {"##/##/#### ##:##", "12/31/1999 13:05", SQL_DATE, "", "__/__/____ __:__"},
        {"##/##/#### ##:##", "12/31/1999", SQL_DATE, "1999-12-31", "12/31/1999 __:__"},
        {"##:##", "13:05", SQL_DATE, "", "__:__"},
        {":", "1", SQL_TIME, "", ":"},
        {"******************************", "1999-03-07 13:05:00", SQL_TIMESTAMP,
         "1999-03-07 13:05:00", "_1999-03-07 13:05:00.000000000"},
        {"*###.##", "-12.5", SQL_DECIMAL, "-12.50", "-_12.50"},
        {"*##,###.##", "-1234.5", SQL_DECIMAL, "-1234.50", "-_1,234.50"},
        {"*###.##", "−12.5", SQL_DECIMAL, "-12.50", "-_12.50"},
        {"###.##", "−12.5", SQL_DECIMAL, "", "___.__"},
        {"###.##", "1234.5", SQL_DECIMAL, "", "___.__"},
        {".##", "0.5", SQL_DECIMAL, "0.50", ".50"},
        {"*###.##", "-", SQL_DECIMAL, "", "____.__"},
        {"###.##", "75.-", SQL_DECIMAL, "75.00", "_75.00"},
        {"##:##", "9:05", SQL_INTEGER, "905", "_9:05"},
        {"####-##-##", "1999-03-07", SQL_DATE, "1999-03-07", "1999-03-07"},
        {"##/##/####", "31121999", SQL_DATE, "1999-12-31", "12/31/1999"},
        {"##/##/####", "532001", SQL_DATE, "", "__/__/____"},
        {"##:## UM", "12:15 AM", SQL_TIME, "00:15:00", "12:15 AM"},
        {"###.## %", "7.5 %", SQL_DOUBLE, "7.500000", "__7.50 %"},
        {"#,###%", "12", SQL_VARCHAR, "12", "_,_12%"},
        {"###%", "12", SQL_VARCHAR, "12", "_12%"},
    };
    box.SetAcceptLiterals(true);
    box.SetDataColumns("Value");
    for (const auto& each : cases) {
        SCOPED_TRACE(std::string(each.mask) + " " + each.typed);
        MemorySource values{{"Value", each.type}};
        values.AppendRow({VDataValue()});
        box.SetInputMask(each.mask);
        box.SetDataSource(&values);
        values.Open();
        values.MoveFirst();
        box.SetFocus();
        Type(each.typed);
        other.SetFocus();
        values.Update();
        EXPECT_EQ(values.GetRows()[0].values[0].GetCHAR().Left(19), each.stored);
        values.Close();
        values.Open();
        values.MoveFirst();
        EXPECT_EQ(box.GetMaskedText(), each.shown);
        EXPECT_FALSE(box.GetReadOnly());
        box.SetDataSource(nullptr);
    }
}

// Half of the year would be another one.
TEST_F(VMaskedTextBoxTest, DatesMayBeWrittenInAnotherForm) {
    MemorySource orders{{"Day", SQL_DATE}};
    orders.AppendRow({VDataValue()});
    box.SetDataColumns("Day");
    box.SetDataSource(&orders);
    for (const char* mask : {"##/##/##", "##/##/####", "####-##-##"})
        for (const std::string written :
             {"11/30/2035", "30.11.2035", "2035-11-30", "2035-11-30 08:15:00"})
            for (const int way : {0, 1, 2}) {
                if (way < 2 && written.find(':') != written.npos)
                    continue;  // nobody types a time there
                SCOPED_TRACE(mask + (" " + written));
                box.SetInputMask(mask);
                box.SetAcceptLiterals(way);
                orders.Open();
                orders.MoveFirst();
                box.SetFocus();
                VApplication::SetClipboardText(written.c_str());
                way == 2 ? box.Paste() : Type(written.c_str());
                orders.Update();
                EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "2035-11-30");
                orders.Close();
            }
}

// In another order they would be other days.
TEST_F(VMaskedTextBoxTest, TakesNoDaysThatDontExist) {
    MemorySource visits{{"Day", SQL_DATE}};
    visits.AppendRow({"1999-12-31"});
    box.SetDateOrder(VDateOrder::DayMonthYear);
    box.SetInputMask("##/##/##");
    box.SetDataColumns("Day");
    box.SetDataSource(&visits);
    visits.Open();
    visits.MoveFirst();
    box.SetFocus();
    for (const auto& [typed, isEnforced] : {std::pair("310425", false),
                                            {"290225", false},
                                            {"741225", false},
                                            {"10. Mrz 1955", false},
                                            {"2025-02-30", false},
                                            {"01022003", false},  // and not 1 February 2020
                                            {"011325", true}}) {
        box.SetEnforceDateInputOrder(isEnforced);
        box.SetEditSelection(VRange(0, -1));
        Type(typed);
        visits.Update();
        EXPECT_EQ(visits.GetRows()[0].values[0].GetCHAR(), "1999-12-31") << typed;
    }
}

// It goes on where the person left off, also when the row is stored and read again meanwhile.
TEST_F(VMaskedTextBoxTest, IsTypedOnAfterItWasStored) {
    const struct {
        int type;
        const char *mask, *typed, *stored, *shown;
    } cases[] = {
        {SQL_DECIMAL, "####.##", "123.4", "123.40", "_123.40"},
        {SQL_DECIMAL, "####.##", ".5", "0.50", "___0.50"},
        {SQL_DECIMAL, "####.##", "1,23456", "1234.00", "1234.00"},
        {SQL_VARCHAR, "####", "412", "412", "_412"},
    };
    box.SetDataColumns("Value");
    for (const auto& each : cases) {
        SCOPED_TRACE(each.typed);
        MemorySource orders{{"Value", each.type}};
        orders.AppendRow({"5"});
        box.SetInputMask(each.mask);
        box.SetDataSource(&orders);
        orders.Open();
        orders.MoveFirst();
        box.SetFocus();
        for (const char character : std::string(each.typed)) {
            Type(std::string(1, character).c_str());
            orders.Update();
            orders.Close();
            orders.Open();
            orders.MoveFirst();
        }
        EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), each.stored);
        other.SetFocus();
        EXPECT_EQ(box.GetMaskedText(), each.shown);
        box.SetDataSource(nullptr);
    }
}

TEST_F(VMaskedTextBoxTest, IsTypedOnWhereThePersonIsInAnEmptyMask) {
    MemorySource orders{{"Amount", SQL_DECIMAL}};
    orders.AppendRow({VDataValue()});
    box.SetInputMask("####.##");
    box.SetDataColumns("Amount");
    box.SetDataSource(&orders);
    orders.Open();
    orders.MoveFirst();
    box.SetFocus();
    for (const int key : {VK_DECIMAL, VK_HOME, int('2')}) {
        testing_platform::PressKeys({key});
        HandleMessages();
        orders.Update();
        orders.MoveFirst();
    }
    EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "2.00");
}

// What was stored is another number than the person goes on to type.
TEST_F(VMaskedTextBoxTest, RefusesTheRestOfANumberAlsoAfterItsBeginningWasStored) {
    MemorySource orders{{"Amount", SQL_DECIMAL}};
    orders.AppendRow({"5"});
    box.SetDataColumns("Amount");
    box.SetDataSource(&orders);
    orders.Open();
    orders.MoveFirst();
    const struct {
        const char *mask, *beginning, *rest;
    } cases[] = {{"####.##", "7", "-"}, {"####", "7.", "5"}};
    for (const auto& [mask, beginning, rest] : cases) {
        box.SetInputMask(mask);
        other.SetFocus();
        box.SetFocus();
        Type(beginning);
        orders.Update();
        orders.RefreshTargets();
        Type(rest);
        orders.DataRequest(VDataAction::None, VDataReason::None, false);
        EXPECT_EQ(orders.GetRefusedColumn(), 1) << mask;
        orders.CancelUpdate();
    }
}

// Half of it would come back at other places.
TEST_F(VMaskedTextBoxTest, ANumberWithoutItsAreaIsTypedOnAfterItWasStored) {
    MemorySource people{{"Phone"}};
    people.AppendRow({""});
    box.SetInputMask("(###) ###-####");
    box.SetDataColumns("Phone");
    box.SetDataSource(&people);
    people.Open();
    people.MoveFirst();
    box.SetFocus();
    box.SetEditSelection(VRange(6, 6));
    for (const char* digit : {"1", "2", "3", "4", "5", "6", "7"}) {
        Type(digit);
        people.Update();
    }
    EXPECT_EQ(people.GetRows()[0].values[0].GetCHAR(), "1234567");
}

// A half has literals where it would come back at other places without them.
TEST_F(VMaskedTextBoxTest, ATextIsStoredInOneFormAlsoWhenItsBeginningWasStored) {
    MemorySource people{{"Phone"}};
    people.AppendRow({""});
    people.AppendRow({"(555) 123-4567"});
    box.SetInputMask("(###) ###-####");
    box.SetDataColumns("Phone");
    box.SetDataSource(&people);
    people.Open();
    for (const bool isLeft : {false, true}) {
        people.MoveFirst();
        box.SetFocus();
        Type("555");
        people.Update();
        if (isLeft)
            other.SetFocus();
        people.MoveFirst();
        box.SetFocus();
        box.SetEditSelection(VRange(5, 5));
        Type("1234567");
        people.Update();
        EXPECT_EQ(people.GetRows()[0].values[0].GetCHAR(), "5551234567") << isLeft;
    }
    people.MoveNext();
    box.SetEditSelection(VRange(13, 14));
    Type("8");
    people.Update();
    EXPECT_EQ(people.GetRows()[1].values[0].GetCHAR(), "(555) 123-4568");
}

TEST_F(VMaskedTextBoxTest, NumbersStayTheSameInAnotherMask) {
    Begin("###.##");
    Type("12.5");
    box.SetPromptChar('-');
    EXPECT_EQ(box.GetMaskedText(), "-12.5-");
    box.SetInputMask("#####.##");
    EXPECT_EQ(box.GetMaskedText(), "---12.5-");
}

// Databases may add decimals to whole numbers.
TEST_F(VMaskedTextBoxTest, ShowsWholeNumbersOfColumnsWithDecimals) {
    MemorySource orders{{"Pieces", SQL_DECIMAL}};
    orders.AppendRow({"12.00"});
    orders.AppendRow({"12.50"});
    box.SetInputMask("####");
    box.SetDataColumns("Pieces");
    box.SetDataSource(&orders);
    orders.Open();
    orders.MoveFirst();
    EXPECT_EQ(box.GetMaskedText(), "__12");
    EXPECT_FALSE(box.GetReadOnly());
    orders.MoveNext();
    EXPECT_EQ(box.VWindow::GetText(), "12.50");
    EXPECT_TRUE(box.GetReadOnly());
}

// Their digits would make the number greater.
TEST_F(VMaskedTextBoxTest, PastesNoDecimalsIntoWholeNumbers) {
    for (const auto& [mask, pasted, masked] :
         {std::tuple("###,###", "1,234.00", "__1,234"),
          {"###,###", "1234.50", "___,___"},
          {"####", "12.0", "__12"},
          {"####", "1.5", "____"},
          {"###%", "1.5%", "___%"},
          {"########", "12.31.1999", "12311999"},
          {"(###) ###-####", "555.1234567", "(555) 123-4567"}}) {
        Begin(mask);
        VApplication::SetClipboardText(pasted);
        box.Paste();
        EXPECT_EQ(box.GetMaskedText(), masked) << pasted;
    }
}

TEST_F(VMaskedTextBoxTest, ExchangesDatesWithoutLiterals) {
    MemorySource orders{{"Day", SQL_DATE}};
    orders.AppendRow({"1999-03-07"});
    box.SetDataColumns("Day");
    box.SetDataSource(&orders);
    for (const auto& [mask, order, shown] :
         {std::tuple("########", VDateOrder::DayMonthYear, "07031999"),
          {"######", VDateOrder::YearMonthDay, "990307"}}) {
        box.SetInputMask(mask);
        box.SetDateOrder(order);
        box.SetOutputFormat("D:d mmm yyyy");
        other.SetFocus();
        orders.Open();
        orders.MoveFirst();
        EXPECT_EQ(box.VWindow::GetText(), "7 Mar 1999");
        EXPECT_EQ(box.GetMaskedText(), shown);
        box.SetFocus();
        box.SetEditSelection(VRange(0, -1));
        Type(shown);
        orders.Update();
        EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "1999-03-07");
        EXPECT_FALSE(box.GetReadOnly());
    }
    // A program may also choose masks and orders while the row is there.
    box.SetDateOrder(VDateOrder::MonthDayYear);
    box.SetInputMask("##/##/####");
    EXPECT_EQ(box.GetMaskedText(), "03/07/1999");
    orders.Update();
    EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "1999-03-07");
}

TEST_F(VMaskedTextBoxTest, ExchangesTimesWithTheirColumn) {
    MemorySource visits{{"At", SQL_TIME}};
    for (const unsigned short second : {0, 30}) {
        VDataValue time;
        time.SetTIME({13, 5, second});
        visits.AppendRow({time});
    }
    box.SetInputMask("##:##");
    box.SetDataColumns("At");
    box.SetDataSource(&visits);
    visits.Open();
    visits.MoveFirst();
    EXPECT_EQ(box.GetMaskedText(), "13:05");
    box.SetFocus();
    box.SetEditSelection(VRange(3, 3));
    Type("45");
    visits.MoveNext();
    EXPECT_TRUE(box.GetReadOnly()) << "it would lose its seconds";
    EXPECT_EQ(visits.GetRows()[0].values[0].GetCHAR(), "13:45:00");

    visits.MoveFirst();
    box.SetInputMask("#:##");
    EXPECT_TRUE(box.GetReadOnly()) << "it would lose ten hours";
    box.SetInputMask("##:## MM");
    box.SetAcceptLiterals(true);
    for (const auto& [typed, stored] : {std::pair("9:30 pm", "21:30:00"),
                                        {"9:3", "21:30:00"},  // still being typed
                                        {"12:05 am", "00:05:00"},
                                        {"9", "09:00:00"}}) {
        box.SetFocus();
        box.SetEditSelection(VRange(0, -1));
        Type(typed);
        visits.Update();
        EXPECT_EQ(visits.GetRows()[0].values[0].GetCHAR(), stored) << typed;
    }
}

// --- Formats ---

VString Format(const char* text, const char* format, VDateOrder order = VDateOrder::MonthDayYear) {
    return VMaskedTextBox::Format(text, format, false, false, order, false);
}

TEST(VMaskedTextBoxFormatTest, ReadsDatesAsPeopleWriteThem) {
    constexpr VDateOrder kMonth = VDateOrder::MonthDayYear, kDay = VDateOrder::DayMonthYear,
                         kYear = VDateOrder::YearMonthDay;
    const struct {
        const char* text;
        VDateOrder order;
        const char* date;  // "" for none
    } cases[] = {
        {"03/07/1999", kMonth, "1999-03-07"},
        {"3-7-99", kMonth, "1999-03-07"},
        {"March 7 1999", kMonth, "1999-03-07"},
        {"03/07/1999", kDay, "1999-07-03"},
        {"7 Mar 99", kYear, "1999-03-07"},
        {"1999-03-07", kMonth, "1999-03-07"},
        {"1999-03-07", kYear, "1999-03-07"},
        {"1999-03-07", kDay, "1999-07-03"},
        {"Sun 7 March 1999", kDay, "1999-03-07"},
        {"Mon 7 March 1999", kDay, ""},
        {"729819", kMonth, "1999-03-07"},
        {"729819 1999", kMonth, ""},
        {"31/02/1999", kDay, ""},
        {"29 Feb 2000", kDay, "2000-02-29"},
        {"29 Feb 1900", kDay, ""},
        {"Hello", kDay, ""},
        {"03/07/49", kMonth, "2049-03-07"},
        {"1 2 3 4", kMonth, ""},
        {"99999999999999", kMonth, ""},
        {"Sundayx 7 3 1999", kMonth, ""},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Format(each.text, "D:yyyy-mm-dd", each.order), each.date) << each.text;

    dateInf date;
    const auto read = [&](const char* text) {
        date = {};
        return VMaskedTextBox::FormatInDateInfo(&date, text, false, kYear, true);
    };
    EXPECT_TRUE(read("1999 Mar 7"));
    EXPECT_FALSE(read("7 Mar 1999"));
    EXPECT_FALSE(read("1999 13 7"));

    for (const unsigned long number : {0ul, 365ul, 729819ul, 730178ul, 730179ul, 3000000ul}) {
        VMaskedTextBox::InvBaseDate(number, &date);
        EXPECT_EQ(VMaskedTextBox::BaseDate(date.year, date.month, date.day), number);
    }
}

TEST(VMaskedTextBoxFormatTest, WritesWhatItHasRead) {
    const struct {
        const char *text, *format, *result;
    } cases[] = {
        {"03/07/1999", "d:usa", "03/07/99"},
        {"March 7", "D:Usa", "03/07/"},
        {"3/7/1999", "Date:Weekday, the d of mmmm", "Week7ay, the 7 of March"},
        {"3/7/1999", "D:weekday", "Sunday"},
        {"3/7/1999", "D:ddd dddd yyy www\\d gg", "66 729819 99y Sund gg"},
        {"3/7/1999", "D:dd\\/mm\\\\", "07/03\\"},
        {"15:04:05.25", "T:Long", "15:04:05.250000"},
        {"3:04 pm", "T:Civil", "3:04pm"},
        {"9:04", "T:civil", "9:04"},
        {"12 am", "T:tt", "12"},
        {"0:00", "T:Normal", "12:00:00"},
        {"0:00:5.25", "T:ss.sss", "05.250"},
        {"15.04.05", "T:Long", ""},
        {"25:00", "T:Long", ""},
        {"12:60", "T:Long", ""},
        {"10:30 xyz", "T:Long", ""},
        {"hELLO", "U1L*", "Hello"},
        {"5551234567", "S:(M3) M3-M4", "(555) 123-4567"},
        {"abc", "X:U*", "ABC"},
        {"ab🙂cd", "S:U2M*🙂", "AB🙂cd🙂"},
        {"1234.5", "N:5.2", "1234.5"},
        {"1234.5", "N:5.2R0,", "1,234.50"},
        {"-12", "N:3.0()", "(12)"},
        {"-12", "N:3.0L*", "-*12"},
        {"0.5", "N:1.2", "0.5"},
        {"12.345", "N:2.2", "12.35"},
        {"9.99", "N:3.1", "10.0"},
        {"9.99", "N:1.1", ""},  // rounded it has no room
        {"1,234,567", "N:7.0,", "1,234,567"},
        {"1", "N:7.0,L0", "0,000,001"},
        {"0", "N:7.0,L0", "0,000,000"},
        {"0.25", "N:3.1R0%", "25.0%"},
        {"12345", "N:1.2E2P0", "1.23E+04"},
        {"5E-3", "N:1.2E2", "5E-3"},
        {"", "N:1.2R0", "0.00"},
        {"123", "N:2.0", ""},
        {"5E-3", "N:1.3", ""},
        {"1E999", "N:*.*", ""},
        {"1E99999999999", "N:*.*", ""},
        {"12%", "N:*.*", "0.12"},
        {"-(5)", "N:1.0", "5"},
        {"$1,234.50", "N:*.*", "1234.50"},
        {",5", "N:1.0", ""},
        {"5-", "N:1.0", ""},
        {"1.2.3", "N:1.0", ""},
        {"7", "N:Total: $5.2 USD", "Total: $7 USD"},
        {"7", "N:1 of 5.2", " of 7"},
        {"7", "N:abc", "abc"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Format(each.text, each.format), each.result) << each.text << " " << each.format;
}

TEST(VMaskedTextBoxFormatTest, UsesThePersonsSeparators) {
    ON_SYSTEM({.locale = 0x0407});
    for (const auto& [text, shown] : {std::pair("1.234,5", "1.234,50"),
                                      {"1.234.567", "1.234.567,00"},
                                      {"1.234", "1.234,00"},
                                      {"1082.50", "1.082,50"},  // as databases write it
                                      {"-0.5", "-0,50"}})
        EXPECT_EQ(Format(text, "N:*.2R0,"), shown);
    EXPECT_EQ(Format("7.3.99", "D:dd/mm/yyyy", VDateOrder::DayMonthYear), "07.03.1999");
}

// The Swiss one for thousands isn't on keyboards, where people take the other one.
TEST(VMaskedTextBoxFormatTest, KnowsApostrophes) {
    ON_SYSTEM({.locale = 0x0807});
    for (const char* text : {"1'234.50", "1’234.50", "1234.5"})
        EXPECT_EQ(Format(text, "N:*.2R0"), "1234.50") << text;
}

// A comma stands for decimals here, and a point for thousands.
TEST_F(VMaskedTextBoxTest, TakesAmountsAsGermansWriteThem) {
    ON_SYSTEM({.locale = 0x0407});
    const struct {
        const char *mask, *typed, *masked;
    } cases[] = {
        {"###,###.##", "5,5", "___.__5,5_"},
        {"###,###.##", "1.234,5", "__1.234,5_"},
        {"######.##", "1234,5", "__1234,5_"},
        {"####.##", "1.234,50", "1234,50"},
    };
    box.SetAcceptLiterals(true);
    for (const auto& each : cases) {
        Begin(each.mask);
        Type(each.typed);
        EXPECT_EQ(box.GetMaskedText(), each.masked);
        box.SetText("");
        box.SetEditSelection(VRange(0, -1));
        VApplication::SetClipboardText(each.typed);
        box.Paste();
        EXPECT_EQ(box.GetMaskedText(), each.masked);
    }
    // Numbers that were written with the other point are understood as well.
    for (const auto& [typed, left] : {std::pair("12.50", "___._12,50"),
                                      {"1234.56", "__1.234,56"},
                                      {"0.05", "___.__0,05"},
                                      {".5", "___.___,5_"},
                                      {"1.234", "__1.234,__"},
                                      {"1.500", "__1.500,__"}}) {
        VApplication::SetClipboardText(typed);
        for (const bool isPasted : {false, true}) {
            Begin("###,###.##");
            isPasted ? box.Paste() : Type(typed);
            other.SetFocus();
            EXPECT_EQ(box.GetMaskedText(), left);
        }
    }
    MemorySource orders{{"Pieces", SQL_INTEGER}};
    orders.AppendRow({"7"});
    box.SetDataColumns("Pieces");
    box.SetDataSource(&orders);
    orders.Open();
    box.SetInputMask("###,###");
    box.SetOutputFormat("N:*.0");
    orders.MoveFirst();
    box.SetFocus();
    Type("1.5");
    other.SetFocus();
    orders.Update();
    EXPECT_EQ(orders.GetRows()[0].values[0].GetCHAR(), "7") << "there are no half ones";
    box.SetDataSource(nullptr);
    box.SetOutputFormat("");

    Begin("###,###.##");
    Type("12.345");
    Press(VK_BACK);
    other.SetFocus();
    EXPECT_EQ(box.GetMaskedText(), "__1.234,__");
}

// Every amount is stored as it was typed or pasted, with the person's own separators.
struct AmountsTest : VMaskedTextBoxTest, testing::WithParamInterface<unsigned> {};

TEST_P(AmountsTest, StayWhatTheyAre) {
    ON_SYSTEM({.locale = GetParam()});
    MemorySource orders{{"Amount", SQL_DECIMAL}};
    orders.AppendRow({VDataValue()});
    box.SetDataColumns("Amount");
    box.SetDataSource(&orders);
    orders.Open();
    orders.MoveFirst();
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        const int hundredths = static_cast<int>(random() % (i % 2 ? 1000000 : 1000));
        VString amount, written;
        amount.Sprintf("%d.%02d", hundredths / 100, hundredths % 100);
        written.Sprintf("%de-2", hundredths);
        written = VMaskedTextBox::FormatNumber(written, i % 3 ? "*.2R0," : "*.2R0");
        SCOPED_TRACE(written.GetAnsiText());
        box.SetInputMask(i % 5 ? "####.##" : "#,###.##");
        box.SetAcceptLiterals(i % 7);
        box.SetFocus();
        box.SetEditSelection(VRange(0, -1));
        VApplication::SetClipboardText(written);
        i % 4 ? Type(written.GetAnsiText()) : box.Paste();
        if (i % 2)
            other.SetFocus();
        orders.Update();
        ASSERT_EQ(orders.GetRows()[0].values[0].GetCHAR(), amount);
    }
}

INSTANTIATE_TEST_SUITE_P(, AmountsTest, testing::Values(0x0409u, 0x0407u, 0x040Cu, 0x0411u));

TEST(VMaskedTextBoxFormatTest, KnowsErasAndCharactersOfTwoBytes) {
    ON_SYSTEM({.codePage = 932, .locale = 0x0411});
    dateInf date{2, 1999, 7, 0, false, true, true, true};
    EXPECT_EQ(VMaskedTextBox::FormatOutDateInfo(&date, "ggnn\x94\x4E", true), "\x95\xBD\x90\xAC"
                                                                              "11\x94\x4E");
    VForm form;
    ASSERT_TRUE(form.Create(nullptr, VRect(100, 80, 300, 200)));
    VMaskedTextBox box;
    ASSERT_TRUE(box.Create(&form, VRect(10, 10, 200, 21)));
    box.SetFocus();
    box.SetInputMask("**-#");
    box.SetEditSelection(VRange(0, 0));
    for (const char byte : {'\x94', '\x5C', '\x82', '\xA0', '7'})
        ::SendMessage(box.GetHandle(), WM_CHAR, static_cast<BYTE>(byte), 1);
    EXPECT_EQ(box.GetMaskedText(), "\x94\x5C\x82\xA0-7");
    ::SendMessage(box.GetHandle(), WM_KEYDOWN, VK_BACK, 0);
    ::SendMessage(box.GetHandle(), WM_KEYDOWN, VK_BACK, 0);
    EXPECT_EQ(box.GetMaskedText(), "\x94\x5C_-_");
}

}  // namespace
