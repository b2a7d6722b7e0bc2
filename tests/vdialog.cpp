#include "vdialog.h"

#include <functional>
#include <gtest/gtest.h>
#include <string>

#include "events.h"
#include "on-system.h"
#include "testing.h"
#include "vbutton.h"
#include "vcombobox.h"
#include "vdebug.h"
#include "vfont.h"
#include "vgrid.h"
#include "vmessage.h"
#include "vmessagebox.h"
#include "vtextbox.h"
#include "vwindowevent.h"
#include "windows.h"

using testing_platform::ModalDialog;

namespace {

struct DialogTest : testing::Test {
    DialogTest() { owner.Create(nullptr, VRect(0, 0, 400, 300), "owner"); }
    ~DialogTest() override { testing_platform::AnswerDialogs({}); }

    // Does something while a modal dialog is shown.
    static void WhileOpen(std::function<void()> act) {
        testing_platform::AnswerDialogs([act = std::move(act)](const ModalDialog&) {
            act();
            return 0;
        });
    }

    Events events;
    VForm owner;
};

// --- Modeless ones ---

TEST_F(DialogTest, ComesFromItsResource) {
    VModelessDialog dialog(&owner);
    events.Name(dialog, "d");
    ASSERT_TRUE(dialog.Create(&owner, VResourceID("Order")));
    EXPECT_EQ(VGetWindow(dialog.GetHandle()), &dialog);
    EXPECT_EQ(dialog.GetText(), "Order");
    EXPECT_TRUE(GetDlgItem(dialog.GetHandle(), 101));
    const std::string seen = events.Take();
    EXPECT_NE(seen.find("d.CreateEvent"), seen.npos) << seen;

    testing::internal::CaptureStderr();
    EXPECT_FALSE(VModelessDialog().Create(&owner, VResourceID("Missing")));
    EXPECT_NE(testing::internal::GetCapturedStderr(), "");
    dialog.Dismiss(0);
    EXPECT_FALSE(dialog.GetValid());
    dialog.Dismiss(0);
}

TEST_F(DialogTest, HasObjectsForItsControls) {
    VModelessDialog dialog(&owner);
    VCommandButton other;
    other.SetWindowID(101);
    dialog.AddControl(&other);
    ASSERT_TRUE(dialog.Create(&owner, VResourceID("Order")));
    EXPECT_EQ(other.GetHandle(), GetDlgItem(dialog.GetHandle(), 101));
    EXPECT_EQ(other.GetText(), "&Other");
    int clicks = 0;
    events.On(other, ClickEvent, [&](VEventData&) { return ++clicks > 0; });
    const VRect place = other.GetClientRectangle(true);
    testing_platform::Click({place.x + 5, place.y + 5});
    HandleMessages();
    EXPECT_EQ(clicks, 1);
}

// Also in a dialog that is opened again, whatever has become of them meanwhile.
TEST_F(DialogTest, ControlsHaveWhatWasSetBeforeTheirWindows) {
    VModelessDialog dialog(&owner);
    VCommandButton other, made;
    VGrid grid;
    other.SetWindowID(101);
    dialog.AddControl(&other);
    grid.SetWindowID(102);
    dialog.AddControl(&grid);
    const VFont font("14.Arial");
    for (VControl* control : {&other, &made}) {
        control->SetFont(font);
        control->SetToolTipText("tip");
        control->SetEnabled(false);
        control->SetVisible(false);
    }
    for (const int time : {1, 2}) {
        SCOPED_TRACE(time);
        ASSERT_TRUE(dialog.Create(&owner, VResourceID("Order")));
        ASSERT_TRUE(made.Create(&dialog, VRect(100, 10, 50, 23)));
        for (VControl* control : {&other, &made}) {
            EXPECT_EQ(
                reinterpret_cast<HFONT>(::SendMessage(control->GetHandle(), WM_GETFONT, 0, 0)),
                font.GetHandle());
            EXPECT_TRUE(control->GetToolTip());
            EXPECT_FALSE(control->GetEnabled());
            EXPECT_FALSE(control->GetVisible());
            control->SetEnabled(true);
            control->SetVisible(true);
        }
        EXPECT_TRUE(grid.GetEditor());
        dialog.Dismiss(0);
    }
}

TEST_F(DialogTest, AnswersToEnterAndEscape) {
    VModelessDialog dialog(&owner);
    ASSERT_TRUE(dialog.Create(&owner, VResourceID("Bare")));
    SetFocus(GetDlgItem(dialog.GetHandle(), 100));
    HandleMessages();
    events.Name(dialog, "d");
    std::string chosen;
    events.On(dialog, OKEvent, [&](VEventData&) { return !(chosen += "ok ").empty(); });
    events.On(dialog, CancelEvent, [&](VEventData&) { return !(chosen += "cancel ").empty(); });
    testing_platform::PressKeys({VK_RETURN});
    testing_platform::PressKeys({VK_ESCAPE});
    HandleMessages();
    EXPECT_EQ(chosen, "ok cancel ");
    EXPECT_TRUE(dialog.GetValid());
}

TEST_F(DialogTest, ClicksItsButtonsByKeys) {
    VModelessDialog dialog(&owner);
    VCommandButton ok, cancel;
    ok.SetWindowID(IDOK);
    cancel.SetWindowID(IDCANCEL);
    dialog.AddControl(&ok);
    dialog.AddControl(&cancel);
    ASSERT_TRUE(dialog.Create(&owner, VResourceID("Order")));
    std::string chosen;
    events.On(ok, ClickEvent, [&](VEventData&) { return !(chosen += "ok ").empty(); });
    events.On(cancel, ClickEvent, [&](VEventData&) { return !(chosen += "cancel ").empty(); });
    SetFocus(GetDlgItem(dialog.GetHandle(), 100));
    testing_platform::PressKeys({VK_RETURN});
    testing_platform::PressKeys({VK_ESCAPE});
    HandleMessages();
    EXPECT_EQ(chosen, "ok cancel ");
    testing_platform::PressKeys({VK_TAB});
    HandleMessages();
    EXPECT_EQ(GetFocus(), GetDlgItem(dialog.GetHandle(), 101));
}

TEST_F(DialogTest, PressesNoOtherButtonThanTheOneThatIsMeant) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VCommandButton save, remove;
    save.Create(&dialog, VRect(5, 5, 50, 20), "save");
    remove.Create(&dialog, VRect(60, 5, 50, 20), "&remove");
    std::string clicked;
    bool hides = false;
    events.On(save, ClickEvent, [&](auto&) {
        clicked += "save ";
        return hides ? save.SetVisible(false) : save.SetEnabled(false);
    });
    events.On(remove, ClickEvent, [&](auto&) { return !(clicked += "remove ").empty(); });
    save.SetFocus();
    for (const bool isHidden : {false, true}) {
        hides = isHidden;
        clicked.clear();
        for (const int key : {VK_RETURN, VK_RETURN, VK_SPACE, int{'R'}}) {
            testing_platform::PressKeys({key});
            HandleMessages();
        }
        EXPECT_EQ(clicked, "save ");
        save.SetEnabled(true);
        EXPECT_EQ(save.GetFocus(), !hides);
    }
    testing_platform::PressKeys({VK_TAB});
    HandleMessages();
    EXPECT_TRUE(remove.GetFocus());

    // It may also hide the page that it stands in.
    VForm page;
    page.Create(&dialog, VRect(0, 30, 200, 50), "", WS_CHILD | WS_VISIBLE, 0);
    VCommandButton close;
    close.Create(&page, VRect(5, 5, 50, 20), "close");
    events.On(close, ClickEvent, [&](auto&) { return page.SetVisible(false); });
    close.SetFocus();
    clicked.clear();
    for (int i = 0; i < 2; i++) {
        testing_platform::PressKeys({VK_SPACE});
        HandleMessages();
    }
    EXPECT_FALSE(page.GetVisible());
    EXPECT_EQ(clicked, "");
    testing_platform::PressKeys({VK_TAB});
    HandleMessages();
    EXPECT_TRUE(remove.GetFocus());
}

TEST_F(DialogTest, EnterGoesOnToOKFromAButtonThatHasDisabledItself) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VCommandButton apply, ok;
    apply.Create(&dialog, VRect(5, 5, 50, 20), "&apply");
    ok.Create(&dialog, VRect(60, 5, 50, 20), "ok");
    ok.SetDefault(true);
    std::string clicked;
    events.On(apply, ClickEvent,
              [&](auto&) { return apply.SetEnabled(false), !(clicked += "apply ").empty(); });
    events.On(ok, ClickEvent, [&](auto&) { return !(clicked += "ok ").empty(); });
    apply.SetFocus();
    for (const char* expected : {"apply ", "apply ok "}) {
        testing_platform::PressKey(VK_RETURN);
        testing_platform::PressKey(VK_RETURN);  // it is held, and repeats itself
        testing_platform::ReleaseKey(VK_RETURN);
        HandleMessages();
        EXPECT_EQ(clicked, expected);
    }
}

TEST_F(DialogTest, LeadsOnFromAFieldThatCantBeUsed) {
    // It may be a page of a form, too.
    for (const VStyle style : {WS_OVERLAPPED, WS_CHILD}) {
        VModelessDialog dialog(&owner);
        dialog.Create(&owner, VRect(0, 0, 300, 200), "dialog", style | WS_VISIBLE, 0);
        VTextBox name;
        VCommandButton remove;
        VGrid lines;  // keeps Tab for its cells
        name.Create(&dialog, VRect(5, 5, 50, 20));
        remove.Create(&dialog, VRect(5, 30, 50, 20), "&delete");
        remove.SetDefault(true);
        lines.Create(&dialog, VRect(60, 5, 90, 90));
        int clicks = 0;
        events.On(remove, ClickEvent, [&](auto&) { return ++clicks > 0; });
        for (VControl* field : std::initializer_list<VControl*>{&name, &lines})
            for (const bool byHiding : {false, true}) {
                field->SetFocus();
                byHiding ? field->SetVisible(false) : field->SetEnabled(false);
                testing_platform::Type("d \n");
                testing_platform::PressKeys({VK_DOWN});
                HandleMessages();
                EXPECT_EQ(clicks, 0);
                EXPECT_FALSE(VWindow::GetFocusWindow());
                testing_platform::PressKeys({VK_TAB});
                HandleMessages();
                EXPECT_TRUE(remove.GetFocus());
                field->SetEnabled(true);
            }
    }
}

// As while "Save" works.
TEST_F(DialogTest, PressesNothingWhileItIsDisabled) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VForm page;  // whose controls keep the focus, too
    page.Create(&dialog, VRect(0, 0, 90, 90), "", WS_CHILD | WS_VISIBLE, 0);
    VCommandButton ok;
    ok.Create(&dialog, VRect(5, 130, 50, 20), "ok");
    ok.SetDefault(true);
    int clicks = 0;
    events.On(ok, ClickEvent, [&](auto&) { return ++clicks > 0; });
    for (VForm* around : std::initializer_list<VForm*>{&dialog, &page}) {
        VCommandButton save;
        save.Create(around, VRect(5, 5, 50, 20), "&save");
        clicks = 0;
        events.On(save, ClickEvent,
                  [&](auto&) { return ++clicks > 0 && around->SetEnabled(false); });
        save.SetFocus();
        for (const int key : {VK_SPACE, VK_SPACE, VK_RETURN}) {
            testing_platform::PressKeys({key});
            HandleMessages();
        }
        testing_platform::PressKeys({VK_MENU, 'S'});
        HandleMessages();
        EXPECT_EQ(clicks, 1);
        around->SetEnabled(true);
        EXPECT_TRUE(save.GetFocus());
    }
}

// By another style, while an order is stored.
TEST_F(DialogTest, KeepsThePlaceOfAFieldThatGetsANewWindow) {
    VModelessDialog dialog(&owner), page;
    VTextBox name, note;
    VCommandButton save;
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    save.Create(&dialog, VRect(5, 130, 50, 20), "save");
    save.SetDefault(true);
    name.Create(&dialog, VRect(5, 100, 50, 20));
    page.Create(&dialog, VRect(0, 0, 90, 90), "", WS_CHILD | WS_VISIBLE, 0);
    note.Create(&page, VRect(5, 5, 50, 20));
    int clicks = 0;
    events.On(save, ClickEvent, [&](auto&) { return ++clicks > 0; });
    const std::pair<VWindow&, VTextBox&> fields[] = {{dialog, name}, {page, note}};
    for (const auto& [around, field] : fields) {
        field.SetTabStop(true);
        field.SetFocus();
        around.SetEnabled(false);
        field.ChangeStyle(ES_RIGHT, true, true);
        testing_platform::PressKeys({VK_RETURN});
        HandleMessages();
        EXPECT_EQ(clicks, 0);
        around.SetEnabled(true);
        EXPECT_TRUE(field.GetFocus());
    }
}

// As while an order is stored, or after "Next".
TEST_F(DialogTest, PressesNothingInAPageThatCantBeUsed) {
    VForm form;
    VModelessDialog dialog(&owner);
    for (VForm* around : std::initializer_list<VForm*>{&form, &dialog}) {
        around->Create(&owner, VRect(50, 50, 300, 200), "around");
        VModelessDialog page, other;
        for (VModelessDialog* each : {&page, &other})
            each->Create(around, VRect(0, 0, 90, 90), "", WS_CHILD | WS_VISIBLE, 0);
        VCommandButton save;
        VTextBox field;
        save.Create(&page, VRect(5, 5, 50, 20), "&save");
        save.SetDefault(true);
        field.Create(&other, VRect(5, 5, 50, 20), "", WS_CHILD | WS_VISIBLE | WS_TABSTOP, 0);
        int clicks = 0;
        events.On(save, ClickEvent, [&](auto&) { return ++clicks > 0; });
        for (const bool byHiding : {false, true}) {
            save.SetFocus();
            byHiding ? page.SetVisible(false) : page.SetEnabled(false);
            testing_platform::PressKeys({VK_RETURN});
            testing_platform::PressKeys({VK_MENU, 'S'});
            HandleMessages();
            EXPECT_EQ(clicks, 0);
            EXPECT_EQ(field.GetFocus(), byHiding) << "the next page";
            testing_platform::PressKeys({VK_TAB});
            HandleMessages();
            EXPECT_TRUE(field.GetFocus());
            page.SetEnabled(true);
        }
    }
}

// As while a message tells why.
TEST_F(DialogTest, KeepsAFieldsPlaceWhileThePersonIsElsewhere) {
    VModelessDialog dialog(&owner), page;
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VCommandButton remove;
    VTextBox name;
    remove.Create(&dialog, VRect(5, 100, 50, 20), "delete");
    page.Create(&dialog, VRect(0, 0, 90, 90), "", WS_CHILD | WS_VISIBLE, 0);
    name.Create(&page, VRect(5, 5, 50, 20));
    int visits = 0;  // a field may complain when it is left
    events.On(remove, GotFocusEvent, [&](auto&) { return ++visits < 0; });
    for (VWindow* gone : std::initializer_list<VWindow*>{&name, &page})
        for (const bool isGoneBefore : {false, true})
            for (const bool isBackBefore : {false, true}) {
                name.SetFocus();
                gone->SetEnabled(!isGoneBefore);
                owner.Activate();
                gone->SetEnabled(false);
                if (isBackBefore) {
                    dialog.Activate();
                    EXPECT_FALSE(VWindow::GetFocusWindow());
                }
                gone->SetEnabled(true);
                dialog.Activate();
                EXPECT_TRUE(name.GetFocus());
                EXPECT_EQ(visits, 0);
            }
}

TEST_F(DialogTest, KeepsThePlaceOfAFieldThatComplainsWhenItIsLeft) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VCommandButton remove;
    VTextBox name;
    remove.Create(&dialog, VRect(5, 30, 50, 20), "delete");
    name.Create(&dialog, VRect(5, 5, 50, 20));
    events.On(name, LostFocusEvent, [&](auto&) {
        owner.Activate();  // as a message does
        dialog.Activate();
        return false;
    });
    for (const bool byHiding : {false, true}) {
        name.SetFocus();
        byHiding ? name.SetVisible(false) : name.SetEnabled(false);
        EXPECT_FALSE(VWindow::GetFocusWindow());
        name.SetEnabled(true);
        name.SetVisible(true);
        EXPECT_TRUE(name.GetFocus());
    }
}

TEST_F(DialogTest, PressesNothingThatCantBeUsed) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VCommandButton undo;
    VControl field;
    undo.Create(&dialog, VRect(5, 5, 50, 20), "&undo");
    undo.SetCancel(true);
    field.Create(&dialog, VRect(5, 30, 50, 20), "", WS_CHILD | WS_VISIBLE, 0);
    int clicks = 0;
    events.On(undo, ClickEvent, [&](auto&) { return ++clicks > 0; });
    bool isWrong = true;  // the person can't leave the field
    events.On(field, LostFocusEvent, [&](auto&) { return isWrong && field.SetFocus() && false; });
    field.SetFocus();
    testing_platform::PressKeys({VK_MENU, 'U'});
    HandleMessages();
    EXPECT_TRUE(field.GetFocus());
    isWrong = false;
    undo.SetEnabled(false);
    testing_platform::PressKeys({VK_ESCAPE});
    HandleMessages();
    undo.SetEnabled(true);
    undo.SetFocus();
    undo.SetVisible(false);
    for (const int key : {VK_TAB, VK_SPACE}) {
        testing_platform::PressKeys({key});
        HandleMessages();
    }
    EXPECT_EQ(clicks, 0);
}

// As after a page that was hidden and deleted.
TEST_F(DialogTest, LettersWithoutAltPressNothingWhileNobodyHasTheFocus) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VCommandButton remove;
    remove.Create(&dialog, VRect(5, 5, 50, 20), "&delete");
    int clicks = 0;
    events.On(remove, ClickEvent, [&](auto&) { return ++clicks > 0; });
    ::SetFocus(nullptr);
    testing_platform::Type("dad");
    HandleMessages();
    EXPECT_EQ(clicks, 0);
    testing_platform::PressKeys({VK_MENU, 'D'});
    HandleMessages();
    EXPECT_EQ(clicks, 1);
}

// As where a kind of payment needs no card.
TEST_F(DialogTest, TabPassesWhatAHandlerDisablesMeanwhile) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VTextBox kind, card, name;
    for (VTextBox* field : {&kind, &card, &name}) {
        field->Create(&dialog, VRect(5, 5, 50, 20));
        field->SetTabStop(true);
    }
    bool hides = false;
    const auto choose = [&](auto&) {
        return (hides ? card.SetVisible(false) : card.SetEnabled(false)) && false;
    };
    events.On(kind, LostFocusEvent, choose);
    events.On(name, LostFocusEvent, choose);
    for (const bool byHiding : {false, true})
        for (const bool isBack : {false, true}) {
            hides = byHiding;
            card.SetEnabled(true);
            card.SetVisible(true);
            (isBack ? name : kind).SetFocus();
            card.SetEnabled(true);
            card.SetVisible(true);
            testing_platform::PressKeys(isBack ? std::vector<int>{VK_SHIFT, VK_TAB}
                                               : std::vector<int>{VK_TAB});
            HandleMessages();
            EXPECT_TRUE((isBack ? kind : name).GetFocus());
        }
    dialog.Dismiss(0);
}

TEST_F(DialogTest, AComboBoxCanBeUsedThatAHandlerEnablesMeanwhile) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VComboBox box;
    box.Create(&dialog, VRect(5, 5, 90, 100), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWN, 0);
    events.On(box, LostFocusEvent, [&](auto&) { return box.SetEnabled(true) && false; });
    box.SetFocus();
    box.SetEnabled(false);
    EXPECT_TRUE(box.GetEnabled());
    testing_platform::Type("a");
    HandleMessages();
    EXPECT_EQ(box.GetText(), "a");
    dialog.Dismiss(0);
}

TEST_F(DialogTest, LeadsOnFromAnOpenList) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VComboBox box;
    VCommandButton next;
    box.Create(&dialog, VRect(5, 5, 90, 100), "", WS_CHILD | WS_VISIBLE | WS_TABSTOP | CBS_DROPDOWN,
               0);
    next.Create(&dialog, VRect(100, 5, 50, 20), "next");
    box.Add("Ann");
    box.SetFocus();
    testing_platform::PressKeys({'Z'});
    testing_platform::PressKeys({VK_DOWN});
    HandleMessages();
    ASSERT_TRUE(SendMessage(box.GetHandle(), CB_GETDROPPEDSTATE, 0, 0));
    testing_platform::PressKeys({VK_TAB});
    HandleMessages();
    EXPECT_TRUE(next.GetFocus());
    EXPECT_EQ(box.GetText(), "z");
}

TEST_F(DialogTest, LeadsFromAPageToTheNextAndNotToWhatIsAroundThem) {
    VModelessDialog dialog(&owner);
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    VTextBox search, fields[2], last;
    VModelessDialog pages[2];
    search.Create(&dialog, VRect(5, 100, 50, 20));
    for (int i : {0, 1}) {
        pages[i].Create(&dialog, VRect(0, 0, 90, 90), "", WS_CHILD | WS_VISIBLE, 0);
        fields[i].Create(&pages[i], VRect(5, 5, 50, 20));
        fields[i].SetTabStop(true);
    }
    last.Create(&dialog, VRect(60, 100, 50, 20));
    search.SetTabStop(true);
    last.SetTabStop(true);
    pages[1].SetVisible(false);
    fields[0].SetFocus();
    for (int next : {1, 0}) {
        pages[!next].SetVisible(false);
        HandleMessages();
        EXPECT_FALSE(VWindow::GetFocusWindow()) << "while there is no other one";
        pages[!next].SetVisible(true);
        EXPECT_TRUE(fields[!next].GetFocus());
        pages[!next].SetVisible(false);
        pages[next].SetVisible(true);
        HandleMessages();
        EXPECT_TRUE(fields[next].GetFocus());
    }
    pages[0].SetEnabled(false);
    testing_platform::PressKeys({VK_TAB});
    HandleMessages();
    EXPECT_TRUE(last.GetFocus());
}

TEST_F(DialogTest, LeadsThroughItsPages) {
    VModelessDialog dialog(&owner), page;
    dialog.Create(&owner, VRect(50, 50, 300, 200), "dialog");
    page.Create(&dialog, VRect(0, 30, 200, 100), "", WS_CHILD | WS_VISIBLE, 0);
    VCommandButton first, second, last;
    first.Create(&page, VRect(5, 5, 50, 20), "first");
    second.Create(&page, VRect(60, 5, 50, 20), "second");
    last.Create(&dialog, VRect(5, 5, 50, 20), "last");
    first.SetFocus();
    for (const VCommandButton* next : {&second, &last, &first}) {
        testing_platform::PressKeys({VK_TAB});
        HandleMessages();
        EXPECT_EQ(VWindow::GetFocusWindow(), next) << next->GetText().GetAnsiText();
    }

    // What can't be used any more isn't typed into, and a blank presses no button.
    VComboBox typed;
    typed.Create(&page, VRect(5, 60, 50, 80), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWN, 0);
    typed.SetFocus();
    page.SetEnabled(false);
    HandleMessages();
    EXPECT_FALSE(VWindow::GetFocusWindow());
    testing_platform::PressKeys({VK_TAB});
    HandleMessages();
    EXPECT_TRUE(last.GetFocus());
    page.SetEnabled(true);
    typed.Destroy();

    // Enter is for the nearest default button.
    std::string clicked;
    for (VCommandButton* button : {&second, &last})
        events.On(*button, ClickEvent, [&, button](auto&) {
            clicked += button->GetText().GetAnsiText();
            return true;
        });
    VControl field;
    field.Create(&page, VRect(5, 30, 50, 20), "", WS_CHILD | WS_VISIBLE, 0);
    last.SetDefault(true);
    field.SetFocus();
    testing_platform::PressKeys({VK_RETURN});
    HandleMessages();
    second.SetDefault(true);
    testing_platform::PressKeys({VK_RETURN});
    HandleMessages();
    EXPECT_EQ(clicked, "lastsecond");

    // It shows that, and the others don't when the focus has left them.
    VCommandButton other;
    other.Create(&dialog, VRect(60, 5, 50, 20), "other");
    auto shownAs = [&](VCommandButton& focused) {
        focused.SetFocus();
        testing_platform::PressKeys({VK_SHIFT});
        HandleMessages();
        std::string shown;
        for (const VCommandButton* button : {&first, &second, &last, &other})
            if ((button->GetStyle() & 0xF) == BS_DEFPUSHBUTTON)
                shown += button->GetText().GetAnsiText() + std::string(" ");
        return shown;
    };
    EXPECT_EQ(shownAs(other), "second other ");
    EXPECT_EQ(shownAs(first), "first last ");
    EXPECT_EQ(shownAs(other), "second other ");
}

TEST_F(DialogTest, ClosesUnlessAHandlerMinds) {
    VModelessDialog dialog(&owner);
    ASSERT_TRUE(dialog.Create(&owner, VResourceID("Order")));
    bool minds = true;
    events.On(dialog, QueryCloseEvent, [&](VEventData&) { return minds; });
    dialog.SendMessage(VMessage(WM_CLOSE));
    EXPECT_TRUE(dialog.GetValid());
    minds = false;
    dialog.SendMessage(VMessage(WM_CLOSE));
    EXPECT_FALSE(dialog.GetValid());
}

TEST_F(DialogTest, KnowsItsOwnClassesByTheNamesOfOtherProcesses) {
    VModelessDialog dialog(&owner);
    ASSERT_TRUE(dialog.Create(&owner, VResourceID("Foreign")));
    char name[100] = "";
    GetClassName(GetDlgItem(dialog.GetHandle(), 100), name, sizeof name);
    EXPECT_EQ(VWindow::GetRegisteredClassName("VWindow"), name);
    VWindow text(&dialog, 102);
    EXPECT_EQ(text.GetHelpID(), 702);
}

TEST(FirstDialogTest, HasWindowsOfTheLibraryBeforeTheProgram) {
    ON_SYSTEM({.locale = 0x0409});
    VModelessDialog dialog;
    EXPECT_TRUE(dialog.Create(nullptr, VResourceID("Foreign")));
}

// --- Modal ones ---

TEST_F(DialogTest, ReturnsWhatItWasDismissedWith) {
    VForm disabled;
    disabled.Create(nullptr, "disabled");
    disabled.SetEnabled(false);
    VDialog dialog(&owner);
    WhileOpen([&] {
        EXPECT_FALSE(owner.GetEnabled());
        EXPECT_FALSE(disabled.GetEnabled());
        EXPECT_TRUE(dialog.GetEnabled());
        dialog.Dismiss(7);
    });
    EXPECT_TRUE(dialog.Create(&owner, VResourceID("Order")));
    EXPECT_EQ(dialog.GetReturnValue(), 7);
    EXPECT_FALSE(dialog.GetValid());
    EXPECT_TRUE(owner.GetEnabled());
    EXPECT_FALSE(disabled.GetEnabled());

    WhileOpen([&] { dialog.Close(); });
    EXPECT_TRUE(dialog.Create(&owner, VResourceID("Order")));
    EXPECT_EQ(dialog.GetReturnValue(), 0);

    WhileOpen([] {});
    EXPECT_FALSE(dialog.Create(&owner, VResourceID("Missing")));
    EXPECT_EQ(dialog.GetReturnValue(), ~0ul);
    EXPECT_TRUE(owner.GetEnabled());
}

TEST_F(DialogTest, KeepsOthersDisabledForThoseOpenedAfterIt) {
    VDialog outer(&owner), inner(&outer);
    std::vector<bool> isEnabled;
    WhileOpen([&] {
        if (isEnabled.empty()) {
            isEnabled.push_back(owner.GetEnabled());
            owner.ChangeStyle(WS_MAXIMIZEBOX, false, true);
            VMessageBox::Message(&outer, MB_OK, "Orders", "Question");
            isEnabled.push_back(owner.GetEnabled());
            inner.Create(&outer, VResourceID("Order"));
            return;
        }
        outer.Dismiss(1);
        isEnabled.push_back(owner.GetEnabled());
        inner.Dismiss(2);
    });
    outer.Create(&owner, VResourceID("Order"));
    EXPECT_EQ(isEnabled, (std::vector<bool>{false, false, true, false}));
    EXPECT_TRUE(owner.GetEnabled());
}

// The person is in the search window of a modal dialog, and clicks that one's button in the end.
TEST_F(DialogTest, LeavesKeysToThoseOpenedFromIt) {
    VDialog dialog(&owner);
    VCommandButton close;
    close.SetWindowID(101);
    dialog.AddControl(&close);
    VModelessDialog search(&dialog);
    VCommandButton first, second;
    std::string clicked;
    events.On(close, ClickEvent, [&](auto&) { return dialog.Dismiss(1), true; });
    events.On(second, ClickEvent, [&](auto&) { return !(clicked += "second").empty(); });
    WhileOpen([&] {
        search.Create(&dialog, VRect(300, 200, 200, 100), "search");
        first.Create(&search, VRect(5, 5, 50, 20), "first");
        second.Create(&search, VRect(60, 5, 50, 20), "second");
        first.SetFocus();
        for (const int key : {VK_TAB, VK_RETURN})
            testing_platform::PressKeys({key});
        const VRect place = close.GetClientRectangle(true);
        testing_platform::Click({place.x + 5, place.y + 5});
    });
    dialog.Create(&owner, VResourceID("Order"));
    EXPECT_EQ(clicked, "second");
}

// Its messages come in the modal dialog's loop meanwhile.
TEST_F(DialogTest, MarksTheButtonThatHasOpenedAnotherDialog) {
    VModelessDialog order(&owner);
    order.Create(&owner, VResourceID("Order"));
    VCommandButton details;
    details.Create(&order, VRect(200, 5, 60, 20), "details");
    events.On(details, ClickEvent,
              [&](auto&) { return VDialog(&order).Create(&order, VResourceID("Order")), true; });
    testing_platform::AnswerDialogs([&](const ModalDialog& dialog) {
        ::PostMessage(order.GetHandle(), WM_NULL, 0, 0);
        ::PostMessage(dialog.window, WM_CLOSE, 0, 0);
        return 0;
    });
    const VRect place = details.GetClientRectangle(true);
    testing_platform::Click({place.x + 5, place.y + 5});
    HandleMessages();
    EXPECT_TRUE(details.GetFocus());
    EXPECT_EQ(details.GetStyle() & 0xF, BS_DEFPUSHBUTTON);
}

TEST_F(DialogTest, IsMadeWithoutAResourceToo) {
    VDialog dialog(&owner);
    WhileOpen([&] {
        EXPECT_EQ(dialog.GetClientRectangle(), VRect(0, 0, 200 * 6 / 4, 163)) << "100 * 13 / 8";
        EXPECT_EQ(dialog.GetText(), "Made");
        dialog.Dismiss(1);
    });
    EXPECT_TRUE(dialog.Create(&owner, VRect(10, 10, 200, 100), "Made"));
    EXPECT_EQ(dialog.GetReturnValue(), 1);
}

TEST_F(DialogTest, MayBeDeletedWhileItIsOpen) {
    auto* dialog = new VDialog(&owner);
    WhileOpen([&] { delete std::exchange(dialog, nullptr); });
    dialog->Create(&owner, VResourceID("Order"));
    EXPECT_EQ(dialog, nullptr);
    EXPECT_TRUE(owner.GetEnabled());
}

// A control that asks for the size of its items, as lists that their owner draws do.
const char* RegisterList() {
    WNDCLASS type{};
    type.lpszClassName = "Measured";
    type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_CREATE) {
            MEASUREITEMSTRUCT item{};
            item.CtlType = ODT_LISTBOX;
            item.CtlID = GetDlgCtrlID(window);
            SendMessage(GetParent(window), WM_MEASUREITEM, item.CtlID,
                        reinterpret_cast<LPARAM>(&item));
            SetWindowLong(window, GWL_USERDATA, item.itemHeight);
        }
        return DefWindowProc(window, message, wParam, lParam);
    };
    RegisterClass(&type);
    return type.lpszClassName;
}

TEST_F(DialogTest, HearsOfItemsBeforeItIsReady) {
    RegisterList();
    VModelessDialog dialog(&owner);
    events.On<VMeasureItemEventData>(dialog, MeasureItemEvent, [&](VMeasureItemEventData& item) {
        item.itemHeight = 33;
        return true;
    });
    ASSERT_TRUE(dialog.Create(&owner, VResourceID("Measured")));
    EXPECT_EQ(VGetWindow(dialog.GetHandle()), &dialog);
    EXPECT_EQ(GetWindowLong(GetDlgItem(dialog.GetHandle(), 100), GWL_USERDATA), 33);
}

TEST_F(DialogTest, AsksBeforeItCloses) {
    testing_platform::PressKeys({VK_SHIFT});  // there is a person
    owner.SetFocus();
    HandleMessages();
    VDialog dialog(&owner);
    std::string seen;
    int questions = 0;
    events.On(dialog, QueryCloseEvent, [&](VEventData&) {
        questions++;
        // The letters of the buttons.
        testing_platform::PressKeys({questions == 1 ? 'N' : 'Y'});
        const bool closes = VMessageBox::Message(&dialog, MB_YESNO | MB_TASKMODAL, "Orders",
                                                 "Close?") == VMessageBoxReturn::Yes;
        seen += std::to_string(GetFocus() ? GetDlgCtrlID(GetFocus()) : -1) + " ";
        testing_platform::PressKeys({VK_TAB});
        testing_platform::PressKeys({VK_MENU, VK_F4});
        return !closes;
    });
    testing_platform::PressKeys({VK_MENU, VK_F4});
    EXPECT_TRUE(dialog.Create(&owner, VResourceID("Order")));
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(seen, "100 101 ");
    EXPECT_TRUE(owner.GetFocus());
    EXPECT_TRUE(owner.GetEnabled());
}

}  // namespace
