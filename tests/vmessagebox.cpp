#include "vmessagebox.h"

#include <gtest/gtest.h>
#include <string>

#include "testing.h"
#include "vwindow.h"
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

}  // namespace
