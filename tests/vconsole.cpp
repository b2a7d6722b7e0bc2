#include "vconsole.h"

#include <gtest/gtest.h>
#include <iostream>

#include "child-test.h"
#include "testing.h"

using testing_platform::GetConsoleAttributes;
using testing_platform::GetConsoleText;
using testing_platform::TypeOnConsole;

namespace {

class VConsoleTest : public testing::Test {
protected:
    VConsoleTest() {
        TypeOnConsole("");
        console.Create();
    }

    VConsole console;
};

TEST_F(VConsoleTest, WritesInColours) {
    EXPECT_EQ(console.GetForeColor(), VColor(128, 128, 128));
    EXPECT_EQ(console.GetBackColor(), VColor(0, 0, 0));

    struct {
        VColor color;
        int attributes;  // -1 for a colour that is refused
    } cases[] = {
        {VColor(255, 0, 0), 0xC},     {VColor(128, 128, 0), 0x6}, {VColor(200, 0, 0), -1},
        {VColorValue::DarkBlue, 0x1}, {VColorValue::White, 0xF},  {VColorValue::LightGray, -1},
    };
    for (auto& c : cases) {
        const VColor before = console.GetForeColor();
        EXPECT_EQ(console.SetForeColor(c.color), c.attributes >= 0);
        EXPECT_EQ(console.GetForeColor(), c.attributes < 0 ? before : c.color);
        console.SetCursorPosition({0, 0});
        console.Write("x");
        EXPECT_TRUE(c.attributes < 0 || GetConsoleAttributes(0, 0) == c.attributes);
    }
    EXPECT_TRUE(console.SetBackColor(VColorValue::Blue));
    EXPECT_TRUE(console.Clear());
    EXPECT_EQ(GetConsoleAttributes(79, 24), 0x9F);
    EXPECT_EQ(GetConsoleText(), "");
    EXPECT_EQ(console.GetCursorPosition(), VPoint(1, 0));
}

TEST_F(VConsoleTest, ReadsLines) {
    TypeOnConsole("first\nsecond\n");
    VString text;
    EXPECT_TRUE(console.Read(text));
    EXPECT_EQ(text, "first\r\n");
    EXPECT_TRUE(console.SetEchoInput(false));
    EXPECT_TRUE(console.GetLineInput());
    EXPECT_FALSE(console.GetEchoInput());
    EXPECT_TRUE(console.Read(text));
    EXPECT_EQ(text, "second\r\n");
    EXPECT_EQ(GetConsoleText(), "first\n");
}

TEST_F(VConsoleTest, ChangesItsSize) {
    for (int columns : {132, 40}) {
        EXPECT_TRUE(console.SetColumnCount(columns));
        EXPECT_EQ(console.GetColumnCount(), columns);
    }
    EXPECT_TRUE(console.SetRowCount(50));
    EXPECT_EQ(console.GetRowCount(), 50);
    EXPECT_FALSE(console.SetRowCount(0));
    EXPECT_TRUE(console.SetCursorSize(100));
    EXPECT_TRUE(console.SetCursorVisible(false));
    EXPECT_EQ(console.GetCursorSize(), 100);
}

TEST_F(VConsoleTest, TakesTheStandardStreamsAndGivesThemBack) {
    testing::internal::CaptureStdout();
    std::cout << "before ";
    EXPECT_TRUE(console.RedirectSTDIO(true));
    EXPECT_TRUE(console.RedirectSTDIO(true));
    std::cout << "Name? " << std::flush;
    TypeOnConsole("Ann\n");
    std::string name;
    std::cin >> name;
    EXPECT_EQ(name, "Ann");
    EXPECT_TRUE(console.RedirectSTDIO(false));
    std::cout << "after";
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "before after");
    EXPECT_EQ(GetConsoleText(), "Name?\n");
}

TEST_F(VConsoleTest, FailsWithoutAConsole) {
    EXPECT_FALSE(console.Write(VString()));
    EXPECT_TRUE(console.Destroy());
    EXPECT_FALSE(console.Write("x"));
    EXPECT_FALSE(console.Clear());
    EXPECT_FALSE(console.SetColumnCount(100));
    EXPECT_EQ(console.GetCursorPosition(), VPoint(-1, -1));
    EXPECT_EQ(console.GetText(), "");
    EXPECT_EQ(console.GetMaximumRows(), 0);
}

// Started by the next test.
TEST(VConsoleChild, DISABLED_CopiesLines) {
    VConsole console;
    console.Create();
    console.SetForeColor(VColor(255, 0, 0));
    console.Flush();
    for (VString line; console.Read(line);)
        console.Write("<" + line + ">");
}

TEST(VConsole, ReadsAndWritesWhereTheProgramsStreamsLead) {
    const std::string command = "printf 'M\303\274ller\nlast' | " + ChildCommand("CopiesLines");
    std::string text;
    FILE* output = popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(output)) != EOF;)
        text += static_cast<char>(c);
    EXPECT_EQ(pclose(output), 0);
    EXPECT_NE(text.find("<M\xC3\xBCller\r\n><last>"), std::string::npos) << text;
    EXPECT_EQ(text.find('\033'), std::string::npos) << "only terminals are steered";
}

}  // namespace
