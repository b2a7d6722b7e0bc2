#include <cstdio>
#include <gtest/gtest.h>
#include <string>

#include "io.h"
#include "testing.h"
#include "wincon.h"
#include "winerror.h"

using testing_platform::GetConsoleAttributes;
using testing_platform::GetConsoleText;
using testing_platform::TypeOnConsole;

namespace {

class ConsoleTest : public testing::Test {
protected:
    ConsoleTest() {
        TypeOnConsole("");
        AllocConsole();
        console = GetStdHandle(STD_OUTPUT_HANDLE);
    }
    ~ConsoleTest() override { FreeConsole(); }

    void Write(const std::string& text) {
        DWORD written;
        EXPECT_TRUE(WriteConsole(console, text.data(), text.size(), &written, nullptr));
        EXPECT_EQ(written, text.size());
    }

    std::string Read(DWORD size = 100) {
        std::string text(size, 0);
        EXPECT_TRUE(ReadConsole(console, text.data(), size, &size, nullptr));
        return text.substr(0, size);
    }

    CONSOLE_SCREEN_BUFFER_INFO GetInfo() {
        CONSOLE_SCREEN_BUFFER_INFO info = {};
        EXPECT_TRUE(GetConsoleScreenBufferInfo(console, &info));
        return info;
    }

    HANDLE console;
};

TEST_F(ConsoleTest, WritesWhereItsCursorIs) {
    Write("one\r\ntwo\tx\by\n");
    EXPECT_TRUE(SetConsoleCursorPosition(console, {78, 3}));
    EXPECT_TRUE(SetConsoleTextAttribute(console, FOREGROUND_RED));
    Write("wrap");
    EXPECT_EQ(GetConsoleText(), "one\ntwo     y\n\n" + std::string(78, ' ') + "wr\nap\n");
    EXPECT_EQ(GetConsoleAttributes(1, 4), FOREGROUND_RED);
    EXPECT_EQ(GetConsoleAttributes(2, 4), 7);
    EXPECT_EQ(GetInfo().dwCursorPosition.X, 2);
    EXPECT_FALSE(SetConsoleCursorPosition(console, {80, 0}));

    Write(std::string(22, '\n') + "end");
    EXPECT_TRUE(GetConsoleText().starts_with("\n" + std::string(78, ' ') + "wr\n"));
}

TEST_F(ConsoleTest, FillsCells) {
    Write("text");
    DWORD count;
    EXPECT_TRUE(FillConsoleOutputCharacter(console, '-', 5, {78, 0}, &count));
    EXPECT_EQ(GetConsoleText(), "text" + std::string(74, ' ') + "--\n---\n");
    EXPECT_TRUE(FillConsoleOutputAttribute(console, 0x1F, 99'999, {0, 0}, &count));
    EXPECT_EQ(count, 80 * 25);
    EXPECT_EQ(GetConsoleAttributes(79, 24), 0x1F);
    EXPECT_EQ(GetInfo().dwCursorPosition.X, 4);
    EXPECT_EQ(GetInfo().wAttributes, 7);
}

TEST_F(ConsoleTest, KeepsItsWindowWithinTheBuffer) {
    const SMALL_RECT wide = {0, 0, 99, 24}, narrow = {0, 0, 39, 24};
    EXPECT_FALSE(SetConsoleWindowInfo(console, TRUE, &wide));
    EXPECT_TRUE(SetConsoleScreenBufferSize(console, {100, 25}));
    EXPECT_TRUE(SetConsoleWindowInfo(console, TRUE, &wide));
    EXPECT_FALSE(SetConsoleScreenBufferSize(console, {40, 25}));
    EXPECT_TRUE(SetConsoleWindowInfo(console, TRUE, &narrow));
    Write(std::string(50, 'x'));
    EXPECT_TRUE(SetConsoleScreenBufferSize(console, {40, 25}));
    EXPECT_EQ(GetConsoleText(), std::string(40, 'x') + "\n");
    EXPECT_EQ(GetInfo().dwCursorPosition.X, 39);
}

TEST_F(ConsoleTest, ReadsLinesOrWhatWasTyped) {
    TypeOnConsole("Müller\nand more\n");
    EXPECT_EQ(Read(), "Müller\r\n");
    EXPECT_EQ(GetConsoleText(), "Müller\n");
    EXPECT_EQ(Read(6), "and m");
    SetConsoleMode(console, 0);
    EXPECT_EQ(Read(), "ore\n");
    TypeOnConsole("forgotten");
    EXPECT_TRUE(FlushConsoleInputBuffer(console));
    char text[10];
    DWORD size = 1;
    EXPECT_FALSE(ReadConsole(console, text, sizeof text, &size, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_HANDLE_EOF);
    EXPECT_EQ(size, 0);
    EXPECT_EQ(GetConsoleText(), "Müller\nand m\n");
}

TEST_F(ConsoleTest, TakesTheStandardStreams) {
    fflush(stdout);
    const int saved = _dup(1);
    const int file = _open("CONOUT$", _O_WRONLY);
    _dup2(file, 1);
    _close(file);
    printf("by printf");
    fflush(stdout);
    Write(", then directly");
    _dup2(saved, 1);
    _close(saved);
    EXPECT_EQ(GetConsoleText(), "by printf, then directly\n");
}

TEST_F(ConsoleTest, ThereIsOneAtMost) {
    EXPECT_FALSE(AllocConsole());
    EXPECT_TRUE(FreeConsole());
    EXPECT_FALSE(FreeConsole());
    EXPECT_EQ(GetStdHandle(STD_OUTPUT_HANDLE), nullptr);
    EXPECT_FALSE(SetConsoleTextAttribute(console, 7));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
    EXPECT_FALSE(SetConsoleTitle("x"));
    EXPECT_EQ(_open("CONIN$", _O_RDONLY), -1);
}

}  // namespace
