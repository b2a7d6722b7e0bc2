#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <unistd.h>

#include "on-system.h"
#include "winbase.h"
#include "winreg.h"

namespace {

TEST(System, TellsItsVersion) {
    OSVERSIONINFO info = {sizeof info};
    ASSERT_TRUE(GetVersionEx(&info));
    EXPECT_EQ(info.dwPlatformId, VER_PLATFORM_WIN32_NT);
    EXPECT_EQ(info.dwMajorVersion, 4);
    info.dwOSVersionInfoSize = 0;
    EXPECT_FALSE(GetVersionEx(&info));
}

TEST(System, HasAnotherVersionInATest) {
    ON_SYSTEM({.platform = VER_PLATFORM_WIN32_WINDOWS, .minorVersion = 10});
    OSVERSIONINFO info = {sizeof info};
    ASSERT_TRUE(GetVersionEx(&info));
    EXPECT_EQ(info.dwPlatformId, VER_PLATFORM_WIN32_WINDOWS);
    EXPECT_EQ(info.dwMinorVersion, 10);
}

TEST(System, FollowsThePersonToAnotherTimeZone) {
    int hours[2];
    for (const int east : {3, 9}) {
        setenv("TZ", ("AAA-" + std::to_string(east)).c_str(), true);
        SYSTEMTIME now;
        GetLocalTime(&now);
        hours[east == 9] = now.wHour;
    }
    unsetenv("TZ");
    const int difference = (hours[1] - hours[0] + 24) % 24;
    EXPECT_TRUE(difference == 6 || difference == 7) << difference;  // when an hour begins just now
}

// In a process of its own, where nobody has looked for anything yet.
TEST(System, FindsFilesAndKeysWithoutFreeDescriptors) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto look = [] {
        while (dup(0) >= 0)
            ;
        GetFileAttributes("C:\\Another\\File");
        HKEY key;
        RegOpenKeyEx(HKEY_CURRENT_USER, "Another", 0, KEY_READ, &key);
        _exit(0);
    };
    EXPECT_EXIT(look(), testing::ExitedWithCode(0), "");
}

}  // namespace
