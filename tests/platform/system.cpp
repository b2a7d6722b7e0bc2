#include <gtest/gtest.h>

#include "on-system.h"
#include "winbase.h"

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

}  // namespace
