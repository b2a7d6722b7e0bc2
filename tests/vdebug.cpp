#include "vdebug.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <string>

#include "testing.h"
#include "winerror.h"
#include "winuser.h"

namespace {

TEST(VError, TellsTheReasonOfAFailure) {
    struct {
        unsigned long code;
        const char* text;
    } cases[] = {
        {0x20000002, "The window has already been created."},
        {0x2000FFFF, ""},
        {ERROR_FILE_NOT_FOUND, "The file was not found.\r\n"},
        {0x12345678, ""},
    };
    VErrorStruct error;
    error.text = "an older one";
    for (auto& c : cases) {
        VError::SetLastError(c.code);
        VError::GetLastError(error);
        EXPECT_EQ(error.code, c.code);
        EXPECT_EQ(error.text, c.text);
        EXPECT_EQ(VError::GetLastError(), c.code);
    }
}

TEST(VError, WritesALog) {
    const std::string path = std::string(getenv("HOME")) + "/errors";
    auto log = [&] {
        std::ostringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    };
    VError::SetErrorLogFile(path.c_str());
    VError::SetLastError(0);
    VError::UpdateErrorLogFile("x", 11);
    EXPECT_EQ(log(), "");

    VError::SetLastError(ERROR_ACCESS_DENIED);
    VError::UpdateErrorLogFile("x", 12);
    EXPECT_EQ(log(), "Line #12, File x: Last Error - Access was denied.\r\n\n");
    EXPECT_FALSE(VError::IsError());
    EXPECT_EQ(VError::GetLastError(), ERROR_ACCESS_DENIED);

    VError::SetErrorLogFile(path.c_str());
    EXPECT_EQ(log(), "");
    VError::SetErrorLogFile(nullptr);
}

// Answers the assertions and keeps the last one.
class VDebugTest : public testing::Test {
protected:
    VDebugTest() {
        testing_platform::AnswerDialogs([this](const testing_platform::ModalDialog& box) {
            shown = box;
            return IDYES;
        });
    }
    ~VDebugTest() override { testing_platform::AnswerDialogs(nullptr); }

    // What was reported about an object, without the place in the source.
    std::string Validate(void* object) {
        shown.text = "";
        VDebug::ValidateObject(static_cast<VObject*>(object), sizeof(VObject), "f", "x.cpp", 7);
        const size_t start = shown.text.find("Line 7\n\n    ");
        return start == std::string::npos
                   ? shown.text
                   : shown.text.substr(start + 12, shown.text.find('\n', start + 12) - start - 12);
    }

    testing_platform::ModalDialog shown;
};

TEST_F(VDebugTest, AsksWhetherToContinue) {
    VDebug::Assert(nullptr, "count > 0", nullptr, "Remove", "orders.cpp", 7);
    EXPECT_EQ(shown.text, "Assertion Failure - Expecting:\n\n    Function Remove\n"
                          "    File 'orders.cpp'\n    Line 7\n\n    count > 0\n\n"
                          "Do you wish to continue running?");
    EXPECT_TRUE(shown.caption.starts_with("test-vdebug: Debug Message [Process ")) << shown.caption;
    EXPECT_EQ(shown.style, 0x12004);

    VDebug::InternalError("no cell", "Draw", "grid.cpp", 8);
    EXPECT_TRUE(shown.text.starts_with("Internal Error:\n\n"));
    EXPECT_NE(shown.text.find("    no cell\n\nDo you"), std::string::npos);
}

TEST_F(VDebugTest, FindsObjectsThatAreNotAlive) {
    const std::string invalid = "Attempted to access invalid object";
    const std::string deleted = "Attempted to access previously deleted object";
    alignas(VObject) char storage[sizeof(VObject)] = {};
    auto* object = new (storage) VObject;
    EXPECT_EQ(Validate(nullptr), invalid);
    EXPECT_EQ(Validate(storage + 1), invalid);
    EXPECT_EQ(Validate(object), "");

    VDebug::SetObjectFlags(VDebug::kCheckAlive);
    EXPECT_EQ(Validate(object), "");
    object->~VObject();
    EXPECT_EQ(Validate(storage), deleted);
    memset(storage, 'x', sizeof storage);
    EXPECT_EQ(Validate(storage), invalid);
    VDebug::SetObjectFlags(VDebug::kCheckReadable | VDebug::kCheckWritable);
    EXPECT_EQ(Validate(storage), "");
    EXPECT_EQ(Validate(reinterpret_cast<void*>(0x1000)), invalid);
    VDebug::SetObjectFlags(0);
}

TEST_F(VDebugTest, ClearsErrorCodesWhenAskedTo) {
    VError::SetLastError(5);
    EXPECT_EQ(VDebug::CheckErrorCode("f", "x", 1), 0);
    EXPECT_TRUE(VError::IsError());
    VDebug::SetCheckErrors(true);
    EXPECT_EQ(VDebug::CheckErrorCode("f", "x", 1), 5);
    EXPECT_FALSE(VError::IsError());
    VDebug::SetCheckErrors(false);
}

TEST(VDebugDeathTest, EndsTheProgramUnlessToldToContinue) {
    auto answerNo = [] {
        testing_platform::AnswerDialogs([](auto&) { return IDNO; });
        VDebug::NoDefault("f", "x", 1);
    };
    EXPECT_EXIT(answerNo(), testing::ExitedWithCode(0x3A), "");
    EXPECT_EXIT(
        {
            TurnOffAsserts();
            answerNo();
            _exit(0);
        },
        testing::ExitedWithCode(0), "");
}

}  // namespace
