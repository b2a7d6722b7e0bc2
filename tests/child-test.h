// Another process for a test to work with: this program again, with a single test that is disabled
// otherwise.
#pragma once

#include <csignal>
#include <filesystem>
#include <string>

#include "winbase.h"

inline std::string ChildCommand(const std::string& test) {
    return std::filesystem::read_symlink("/proc/self/exe").string() +
           " --gtest_brief=1 --gtest_also_run_disabled_tests --gtest_filter=*.DISABLED_" + test;
}

// Whether a process ends within a few seconds.
inline bool HasEnded(DWORD process) {
    for (int i = 0; i < 500; ++i) {
        if (kill(process, 0) != 0)
            return true;
        Sleep(10);
    }
    return false;
}
