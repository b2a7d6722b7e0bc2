#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "../child-test.h"
#include "windows.h"

namespace {

struct Child {
    explicit Child(std::string commandLine, STARTUPINFO startup = {}) {
        isStarted = CreateProcess(nullptr, commandLine.data(), nullptr, nullptr, FALSE, 0, nullptr,
                                  nullptr, &startup, &information);
    }
    ~Child() {
        if (isStarted) {
            TerminateProcess(information.hProcess, 0);
            CloseHandle(information.hProcess);
            CloseHandle(information.hThread);
        }
    }
    DWORD WaitForExitCode() {
        EXPECT_EQ(WaitForSingleObject(information.hProcess, 20'000), WAIT_OBJECT_0);
        DWORD code = 0;
        EXPECT_TRUE(GetExitCodeProcess(information.hProcess, &code));
        return code;
    }

    BOOL isStarted;
    PROCESS_INFORMATION information = {};
};

TEST(Processes, GetTheirWordsAsQuoted) {
    const char* cases[][2] = {
        {R"(one "two three" four)", "one|two three|four|"},
        {R"(a\b "c:\d e\\" \"f\" "")", R"(a\b|c:\d e\|"f"||)"},
        {"$HOME `date` ; *", "$HOME|`date`|;|*|"},  // no shell reads this
    };
    std::string file = std::string(getenv("HOME")) + "/words";
    for (auto& [arguments, expected] : cases) {
        Child child(R"("/bin/sh" -c "printf '%s|' \"$@\" > \"$0\"" )" + file + " " + arguments);
        ASSERT_TRUE(child.isStarted);
        EXPECT_EQ(child.WaitForExitCode(), 0);
        std::string words;
        std::getline(std::ifstream(file), words);
        EXPECT_EQ(words, expected);
    }
}

TEST(Processes, FailToStartInTheCall) {
    EXPECT_FALSE(Child("no-such-program -x").isStarted);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_FALSE(Child("C:\\no\\such\\program").isStarted);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_FALSE(Child("/etc/passwd").isStarted);
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    EXPECT_FALSE(Child("").isStarted);
}

TEST(Processes, AreNotLookedForAmongData) {
    std::filesystem::current_path(getenv("HOME"));
    std::ofstream("true") << "just a text";
    std::filesystem::create_directory("false");
    EXPECT_EQ(Child("true").WaitForExitCode(), 0);
    EXPECT_EQ(Child("false").WaitForExitCode(), 1);
}

TEST(Processes, ReturnExitCodesOf32Bits) {
    struct {
        std::string commandLine;
        DWORD code;
    } cases[] = {
        {ChildCommand("Exits"), 0xC000013A},
        {ChildCommand("TerminatesItself"), 0x12345},
        {"sh -c \"exit 7\"", 7},
        {"sh -c \"kill -9 $$\"", 128 + 9},
        {"sh -c \"" + ChildCommand("Exits") + "; exit 8\"",
         8},  // the code of a child's child is its own
    };
    for (auto& c : cases) {
        Child child(c.commandLine);
        EXPECT_EQ(child.WaitForExitCode(), c.code) << c.commandLine;
        EXPECT_FALSE(TerminateProcess(child.information.hProcess, 1));
    }
    Child child("sleep 100");
    DWORD code;
    EXPECT_TRUE(GetExitCodeThread(child.information.hThread, &code));
    EXPECT_EQ(code, STILL_ACTIVE);
    EXPECT_TRUE(TerminateProcess(child.information.hProcess, 0xABCDE));
    EXPECT_EQ(child.WaitForExitCode(), 0xABCDE);
}

TEST(Processes, DISABLED_Exits) {
    if (!fork())
        exit(7);  // which is no business of whoever started this process
    wait(nullptr);
    ExitProcess(0xC000013A);
}

TEST(Processes, DISABLED_TerminatesItself) {
    TerminateProcess(GetCurrentProcess(), 0x12345);
}

TEST(Processes, AreToldWhereTheirFirstWindowBelongs) {
    STARTUPINFO startup = {};
    startup.dwFlags = STARTF_USEPOSITION;
    startup.dwX = 12;
    startup.dwY = 34;
    Child child(ChildCommand("TellsItsPosition"), startup);
    EXPECT_EQ(child.WaitForExitCode(), 1234);
}

TEST(Processes, DISABLED_TellsItsPosition) {
    STARTUPINFO startup;
    GetStartupInfo(&startup);
    ExitProcess(startup.dwFlags == STARTF_USEPOSITION ? startup.dwX * 100 + startup.dwY : 0);
}

// One for each run of the test, since all processes see it.
std::string MutexName(pid_t process) {
    return "Vantrel test of process " + std::to_string(process);
}

// The usual way to find a running instance.
TEST(NamedMutex, IsSharedBetweenProcessesAndOutlivesThem) {
    const std::string ownName = MutexName(getpid());
    const char* name = ownName.c_str();
    EXPECT_FALSE(OpenMutex(MUTEX_ALL_ACCESS, FALSE, name));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);

    HANDLE mutex;
    {
        Child child(ChildCommand("HoldsMutex"));
        while (!(mutex = OpenMutex(MUTEX_ALL_ACCESS, FALSE, name)))
            Sleep(5);
        EXPECT_EQ(WaitForSingleObject(mutex, 20), WAIT_TIMEOUT);
        CloseHandle(mutex);
        mutex = CreateMutex(nullptr, TRUE, name);
        EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
        EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_TIMEOUT);
        std::thread([&] {
            Sleep(20);
            TerminateProcess(child.information.hProcess, 0);
        }).detach();
        EXPECT_EQ(WaitForSingleObject(mutex, 20'000), WAIT_OBJECT_0);
    }
    CloseHandle(mutex);
    EXPECT_FALSE(OpenMutex(MUTEX_ALL_ACCESS, FALSE, name));
}

TEST(NamedMutex, DISABLED_HoldsMutex) {
    CreateMutex(nullptr, TRUE, MutexName(getppid()).c_str());
    Sleep(20'000);
}

}  // namespace
