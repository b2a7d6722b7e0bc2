#include "vmessagebox.h"

#include <gtest/gtest.h>
#include <string>

#include "events.h"
#include "testing.h"
#include "vform.h"
#include "vlistbox.h"
#include "vscrollbar.h"
#include "vtextbox.h"
#include "windows.h"

namespace {

TEST(VMessageBox, HasAStyleOfParts) {
    VMessageBox box;
    EXPECT_EQ(box.GetStyle(), 0x12040);
    EXPECT_EQ(box.GetLevel(), VMessageBoxLevel::Information);
    EXPECT_EQ(box.GetButton(), VMessageBoxButton::OK);
    EXPECT_EQ(box.GetAttribute(), VMessageBoxAttribute::TaskModal);
    EXPECT_EQ(box.GetDefaultButton(), VMessageBoxDefaultButton::First);

    box.SetButton(VMessageBoxButton::YesNo);
    box.SetDefaultButton(VMessageBoxDefaultButton::Second);
    EXPECT_EQ(box.GetStyle(), 0x12144);
    box.ChangeStyle(MB_SETFOREGROUND, false);
    box.SetLevel(VMessageBoxLevel::Warning);
    box.SetAttribute(VMessageBoxAttribute::ApplicationModal);
    EXPECT_EQ(box.GetStyle(), 0x134);
}

// Presses a button of every box and writes down what was shown.
struct MessageBoxes : testing::Test {
    MessageBoxes() {
        testing_platform::AnswerDialogs([this](const testing_platform::ModalDialog& dialog) {
            shown = dialog;
            return answer;
        });
    }
    ~MessageBoxes() override { testing_platform::AnswerDialogs({}); }

    testing_platform::ModalDialog shown;
    int answer = IDYES;
};

TEST_F(MessageBoxes, AreAnswered) {
    EXPECT_EQ(VMessageBox::Message(nullptr, MB_YESNO | MB_ICONQUESTION, "Title", "Question?"),
              VMessageBoxReturn::Yes);
    EXPECT_EQ(shown.caption, "Title");
    EXPECT_EQ(shown.text, "Question?");
    EXPECT_EQ(shown.style & 0xFF, MB_YESNO | MB_ICONQUESTION);

    answer = IDCANCEL;
    VMessageBox box;
    box.SetText("Save?");
    box.SetCaption("Orders");
    box.SetButton(VMessageBoxButton::YesNoCancel);
    EXPECT_EQ(box.Prompt(), VMessageBoxReturn::Cancel);
    EXPECT_EQ(shown.text, "Save?");
    EXPECT_EQ(shown.style, box.GetStyle());
}

TEST_F(MessageBoxes, MakeTheirTexts) {
    const std::string large(5000, 'x');
    VMessageBox::Messagef(nullptr, MB_OK, "Count", "%d items", 12);
    EXPECT_EQ(shown.text, "12 items");
    VMessageBox::Info(nullptr, "Large", "%s", large.c_str());
    EXPECT_EQ(shown.text, large);
    VMessageBox::MessageFormat(nullptr, VMessageBoxLevel::Question, VMessageBoxButton::YesNo, "?",
                               "%2 of %1", "orders", "three");
    EXPECT_EQ(shown.text, "three of orders");
    EXPECT_EQ(shown.style & 0xFF, MB_YESNO | MB_ICONQUESTION);
}

TEST_F(MessageBoxes, GiveTheFocusBack) {
    VWindow window, child;
    ASSERT_TRUE(window.Create(nullptr, VRect(0, 0, 200, 200)));
    ASSERT_TRUE(child.Create(&window, VRect(0, 0, 9, 9), "", WS_CHILD | WS_VISIBLE, 0));
    child.SetFocus();
    VMessageBox::Message(&window, MB_YESNO, "", "");
    EXPECT_TRUE(child.GetFocus());
    window.SetEnabled(false);
    VMessageBox::Message(&window, MB_YESNO, "", "");
    EXPECT_TRUE(child.GetFocus());
    EXPECT_FALSE(window.GetEnabled());

    window.SetEnabled(true);
    child.SetFocus();
    testing_platform::AnswerDialogs([&](auto&) { return child.SetVisible(false) ? IDOK : 0; });
    VMessageBox::Message(&window, MB_OK, "", "");
    EXPECT_FALSE(child.GetFocus()) << "nobody sees it any more";

    // The window gets what another program had.
    ::SetFocus(nullptr);
    testing_platform::AnswerDialogs({});
    testing_platform::PressKeys({VK_RETURN});
    VMessageBox::Message(&window, MB_OK, "", "");
    EXPECT_TRUE(window.GetFocus());
}

// People leave a field by pressing the button on another one. Once they have answered what it says,
// nothing drags there any more, or else letters would replace the text.
TEST_F(MessageBoxes, EndThePressThatHasLedToThem) {
    Events events;
    VForm form, other;
    VTextBox day;
    form.Create(nullptr, VRect(0, 0, 200, 200));
    other.Create(nullptr, VRect(300, 0, 200, 200));
    day.Create(&form, VRect(10, 10, 90, 20));
    events.On(day, LostFocusEvent, [&](auto&) {
        VMessageBox::Info(&form, "Order", "There is no such day.");
        return false;
    });
    testing_platform::AnswerDialogs([](auto&) {
        testing_platform::ReleaseButton(VK_LBUTTON);
        HandleMessages();
        return IDOK;
    });
    for (VForm* place : {&form, &other}) {
        VTextBox name;
        name.Create(place, VRect(10, 50, 90, 20));
        name.SetText("Baker");
        day.SetFocus();
        const VRect field = name.GetClientRectangle(true);
        testing_platform::MovePointer(field.x + 15, field.y + 5);
        testing_platform::PressButton(VK_LBUTTON);
        HandleMessages();
        EXPECT_TRUE(name.GetFocus());
        testing_platform::MovePointer(field.x + 85, field.y + 90);
        HandleMessages();
        testing_platform::Type("!");
        HandleMessages();
        EXPECT_GE(name.GetTextLength(), 5) << name.GetText().GetAnsiText();
    }

    // What a list shows as chosen is told, and a bar goes no further.
    VListBox towns;
    VVScrollBar bar;
    towns.Create(&form, VRect(10, 80, 90, 60));
    towns.Add("Bath");
    bar.Create(&form, VRect(110, 80, 16, 60));
    bar.SetTabStop(true);
    events.Name(towns, "towns");
    events.Name(bar, "bar");
    for (VControl* control : std::initializer_list<VControl*>{&towns, &bar}) {
        day.SetFocus();
        const VRect place = control->GetClientRectangle(true);
        testing_platform::MovePointer(place.x + 5, place.y + 5);
        testing_platform::PressButton(VK_LBUTTON);
        HandleMessages();
    }
    const std::string heard = events.Take();
    EXPECT_NE(heard.find("towns.SelectEvent"), heard.npos) << heard;
    EXPECT_NE(heard.find("bar.ScrollEvent"), heard.npos) << heard;
}

}  // namespace
