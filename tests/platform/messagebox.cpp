#include <gtest/gtest.h>

#include "testing.h"
#include "winbase.h"
#include "winerror.h"
#include "winuser.h"

namespace {

TEST(MessageBox, IsAnsweredByTests) {
    testing_platform::ModalDialog shown;
    int answer = IDCANCEL;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& dialog) {
        shown = dialog;
        return answer;
    });
    EXPECT_EQ(MessageBox(nullptr, "Save the order?", "Orders", MB_YESNOCANCEL | MB_TASKMODAL),
              IDCANCEL);
    EXPECT_EQ(shown.caption, "Orders");
    EXPECT_EQ(shown.text, "Save the order?");
    EXPECT_EQ(shown.style, MB_YESNOCANCEL | MB_TASKMODAL);

    answer = 0;
    EXPECT_EQ(MessageBox(nullptr, "?", nullptr, MB_YESNOCANCEL | MB_DEFBUTTON2), IDNO);
    EXPECT_EQ(MessageBox(nullptr, "?", nullptr, MB_RETRYCANCEL | MB_DEFBUTTON3), IDRETRY);
    testing_platform::AnswerDialogs(nullptr);
}

TEST(MessageBox, TakesTheDefaultWhenNobodyCanAnswer) {
    testing::internal::CaptureStderr();
    EXPECT_EQ(MessageBox(nullptr, "Delete ü?", "Orders", MB_YESNO | MB_DEFBUTTON2), IDNO);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Orders\n\nDelete ü?\n\nThere is nobody to answer: No was chosen.\n");
    EXPECT_EQ(MessageBox(nullptr, "?", "?", 0xF), 0);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
}

}  // namespace
