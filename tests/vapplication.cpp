#include "vapplication.h"

#include <gtest/gtest.h>

#include "on-system.h"

namespace {

TEST(VApplication, KnowsItsSystem) {
    VOSVersionInfo info;
    EXPECT_EQ(VApplication::OSType(&info), VOSType::WindowsNT);
    EXPECT_EQ(info.type, VOSType::WindowsNT);
    EXPECT_EQ(info.majorVersion, 4);
    EXPECT_EQ(VApplication::OSType(), VOSType::WindowsNT);
}

TEST(VApplication, KnowsWindows95) {
    ON_SYSTEM({.platform = VER_PLATFORM_WIN32_WINDOWS});
    EXPECT_EQ(VApplication::OSType(), VOSType::Windows95);
}

TEST(VApplication, KnowsWin32s) {
    ON_SYSTEM({.platform = VER_PLATFORM_WIN32s, .majorVersion = 3, .minorVersion = 10});
    VOSVersionInfo info;
    EXPECT_EQ(VApplication::OSType(&info), VOSType::Win32s);
    EXPECT_EQ(info.minorVersion, 10);
}

}  // namespace
