// Lets a test run on another system than the usual one:
//
//     TEST(VString, CountsDoubleByteCharactersOnce) {
//         ON_SYSTEM({.codePage = 932});
//         EXPECT_EQ(VString("\x82\xA0").GetLength(), 1);
//     }
//
// What follows runs in a process of its own, since the library asks the system while it starts.
#pragma once

#include <gtest/gtest.h>
#include <string>

#include "testing.h"

#define ON_SYSTEM(...)                                                                             \
    if (!IsOnSystem(testing_platform::System __VA_ARGS__))                                         \
    return

inline bool IsOnSystem(const testing_platform::System& system) {
    if (testing_platform::GetSystem() == system)
        return true;
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    std::string filter = "--gtest_filter=";
    filter = filter + test.test_suite_name() + "." + test.name();
    EXPECT_EQ(testing_platform::RunProgramOn(system, {filter, "--gtest_brief=1"}), 0);
    return false;
}
