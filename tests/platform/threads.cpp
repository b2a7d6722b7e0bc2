#include <atomic>
#include <gtest/gtest.h>
#include <set>

#include "windows.h"

namespace {

DWORD Answer(void* code) {
    return *static_cast<DWORD*>(code);
}

DWORD ExitCodeOf(HANDLE thread) {
    DWORD code = 0;
    EXPECT_TRUE(GetExitCodeThread(thread, &code));
    return code;
}

TEST(Threads, KeepTheirExitCodeOf32Bits) {
    DWORD code = 0xC000013A, id = 0;
    HANDLE thread = CreateThread(nullptr, 0, Answer, &code, 0, &id);
    EXPECT_NE(id, GetCurrentThreadId());
    EXPECT_EQ(WaitForSingleObject(thread, 10'000), WAIT_OBJECT_0);
    EXPECT_EQ(ExitCodeOf(thread), code);
    EXPECT_EQ(SuspendThread(thread), 0xFFFFFFFF);
    CloseHandle(thread);
    EXPECT_EQ(ExitCodeOf(GetCurrentThread()), STILL_ACTIVE);
}

TEST(Threads, NeverReuseAnId) {
    std::set<DWORD> ids = {GetCurrentThreadId()};
    for (int i = 0; i < 1000; ++i) {
        DWORD id, code = 0;
        HANDLE thread = CreateThread(nullptr, 0, Answer, &code, 0, &id);
        EXPECT_TRUE(ids.insert(id).second);
        WaitForSingleObject(thread, INFINITE);
        CloseHandle(thread);
    }
}

TEST(Threads, StartedSuspendedLoseNoResume) {
    for (int i = 0; i < 100; ++i) {
        DWORD code = 7;
        HANDLE thread = CreateThread(nullptr, 0, Answer, &code, CREATE_SUSPENDED, nullptr);
        if (i % 10 == 0) {
            EXPECT_EQ(WaitForSingleObject(thread, 5), WAIT_TIMEOUT);
            EXPECT_EQ(SuspendThread(thread), 1);
            EXPECT_EQ(ResumeThread(thread), 2);
            EXPECT_EQ(WaitForSingleObject(thread, 5), WAIT_TIMEOUT);
        }
        EXPECT_EQ(ResumeThread(thread), 1);
        EXPECT_EQ(WaitForSingleObject(thread, 10'000), WAIT_OBJECT_0);
        CloseHandle(thread);
    }
}

struct Counter {
    static DWORD Run(void* counter) {
        for (;;) {
            ++static_cast<Counter*>(counter)->count;
            Sleep(0);
        }
    }
    bool GoesOn() {
        int before = count;
        for (int i = 0; i < 10'000 && count == before; ++i)
            Sleep(1);
        return count != before;
    }
    bool Rests() {
        int before = count;
        Sleep(20);
        return count == before;
    }
    std::atomic<int> count = 0;
};

TEST(Threads, StopAndGoOnAndAreStoppedForGood) {
    static Counter counter;
    HANDLE thread = CreateThread(nullptr, 0, Counter::Run, &counter, 0, nullptr);
    EXPECT_TRUE(counter.GoesOn());
    for (int i = 0; i < 100; ++i) {
        EXPECT_EQ(SuspendThread(thread), 0);
        EXPECT_EQ(SuspendThread(thread), 1);
        EXPECT_EQ(ResumeThread(thread), 2);
        if (i % 50 == 0) {
            EXPECT_TRUE(counter.Rests());
        }
        EXPECT_EQ(ResumeThread(thread), 1);
    }
    EXPECT_TRUE(counter.GoesOn());

    EXPECT_TRUE(TerminateThread(thread, 5));
    EXPECT_TRUE(counter.Rests());
    EXPECT_EQ(ExitCodeOf(thread), 5);
    EXPECT_EQ(WaitForSingleObject(thread, 0), WAIT_OBJECT_0);
    EXPECT_EQ(ResumeThread(thread), 0xFFFFFFFF);
    CloseHandle(thread);
}

}  // namespace
