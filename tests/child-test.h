// Another process for a test to work with: this program again, with a single test that is disabled
// otherwise.
#pragma once

#include <filesystem>
#include <string>

inline std::string ChildCommand(const std::string& test) {
    return std::filesystem::read_symlink("/proc/self/exe").string() +
           " --gtest_brief=1 --gtest_also_run_disabled_tests --gtest_filter=*.DISABLED_" + test;
}
