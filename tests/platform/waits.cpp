#include <algorithm>
#include <atomic>
#include <fstream>
#include <gtest/gtest.h>
#include <span>
#include <string>
#include <thread>
#include <unistd.h>
#include <vector>

#include "windows.h"

namespace {

// A handle that is closed with its scope.
struct Handle {
    Handle(HANDLE handle) : handle(handle) { EXPECT_TRUE(handle); }
    ~Handle() { CloseHandle(handle); }
    operator HANDLE() const { return handle; }
    HANDLE handle;
};

// Whether the system has put a thread of this process to sleep.
bool IsAsleep(pid_t thread) {
    std::ifstream file("/proc/self/task/" + std::to_string(thread) + "/stat");
    std::string state;
    std::getline(file, state);
    return state.find(") S ") != state.npos;
}

// Returns when all these threads wait. On its way there, too, one may sleep for a moment.
void LetThemWait(std::span<const std::atomic<pid_t>> threads) {
    for (int times = 0; times < 3; times = std::ranges::all_of(threads, IsAsleep) ? times + 1 : 0)
        Sleep(1);
}

// Threads that wait for one object, each counted when it got it.
class Waiters {
public:
    Waiters(HANDLE object, int count) : fIds(count) {
        for (auto& id : fIds)
            fThreads.emplace_back([this, object, &id] {
                id = gettid();
                if (WaitForSingleObject(object, 10'000) == WAIT_OBJECT_0)
                    ++fReleased;
            });
        LetThemWait(fIds);
    }
    ~Waiters() {
        for (auto& thread : fThreads)
            thread.join();
    }
    // Whether so many were released, and no more.
    bool HasReleased(int count) {
        for (int i = 0; i < 10'000 && fReleased < count; ++i)
            Sleep(1);
        Sleep(20);
        return fReleased == count;
    }

private:
    std::vector<std::atomic<pid_t>> fIds;
    std::atomic<int> fReleased = 0;
    std::vector<std::thread> fThreads;
};

TEST(Event, ReleasesOneThreadWhenItResetsItselfAndAllOtherwise) {
    Handle automatic = CreateEvent(nullptr, FALSE, FALSE, nullptr);
    {
        Waiters waiters(automatic, 3);
        SetEvent(automatic);
        SetEvent(automatic);  // before the first one has run
        EXPECT_TRUE(waiters.HasReleased(2));
        PulseEvent(automatic);
        EXPECT_TRUE(waiters.HasReleased(3));
    }
    SetEvent(automatic);
    SetEvent(automatic);
    EXPECT_EQ(WaitForSingleObject(automatic, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(automatic, 0), WAIT_TIMEOUT);

    Handle manual = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    {
        Waiters waiters(manual, 3);
        PulseEvent(manual);
        EXPECT_TRUE(waiters.HasReleased(3));
    }
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_TIMEOUT);
    SetEvent(manual);
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_OBJECT_0);
    ResetEvent(manual);
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_TIMEOUT);
}

TEST(Event, IsNotLostToAThreadThatWasStoppedWhileItWaited) {
    static Handle event = CreateEvent(nullptr, FALSE, FALSE, nullptr);
    static std::atomic<pid_t> id = 0;
    Handle thread = CreateThread(
        nullptr, 0,
        [](void*) {
            id = gettid();
            return WaitForSingleObject(event, INFINITE);
        },
        nullptr, 0, nullptr);
    LetThemWait({&id, 1});
    EXPECT_TRUE(TerminateThread(thread, 0));
    SetEvent(event);
    EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_OBJECT_0);
}

TEST(Semaphore, ReleasesAsManyThreadsAsItCounts) {
    Handle semaphore = CreateSemaphore(nullptr, 0, 3, nullptr);
    Waiters waiters(semaphore, 3);
    EXPECT_TRUE(ReleaseSemaphore(semaphore, 2, nullptr));
    EXPECT_TRUE(waiters.HasReleased(2));
    EXPECT_FALSE(ReleaseSemaphore(semaphore, 4, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_TOO_MANY_POSTS);
    EXPECT_TRUE(waiters.HasReleased(2));
    LONG previous = -1;
    EXPECT_TRUE(ReleaseSemaphore(semaphore, 3, &previous));
    EXPECT_EQ(previous, 0);
    EXPECT_TRUE(waiters.HasReleased(3));
    EXPECT_TRUE(ReleaseSemaphore(semaphore, 1, &previous));
    EXPECT_EQ(previous, 2);
}

// Many programs begin with one, which guards against a second start.
TEST(Mutex, CanBeTheFirstThatAThreadMakes) {
    std::thread([] {
        Handle mutex = CreateMutex(nullptr, TRUE, nullptr);
        EXPECT_TRUE(ReleaseMutex(mutex));
    }).join();
}

TEST(Mutex, GoesFromADeadThreadToTheNext) {
    Handle mutex = CreateMutex(nullptr, FALSE, nullptr);
    std::thread([&] {
        EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0);
        EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0);
    }).join();
    EXPECT_EQ(WaitForSingleObject(mutex, 1000), WAIT_ABANDONED);
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_FALSE(ReleaseMutex(mutex));
    EXPECT_EQ(GetLastError(), ERROR_NOT_OWNER);

    // The next owner may be waiting already, and isn't told of an end that is over.
    EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0);
    Waiters waiters(mutex, 1);
    EXPECT_TRUE(waiters.HasReleased(0));
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_TRUE(waiters.HasReleased(1));
}

TEST(KernelObjects, ShareTheirNames) {
    Handle event = CreateEvent(nullptr, TRUE, FALSE, "Vantrel test");
    EXPECT_EQ(GetLastError(), NO_ERROR);
    {
        Handle same = CreateEvent(nullptr, FALSE, TRUE, "Vantrel test");
        EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
        Handle opened = OpenEvent(EVENT_ALL_ACCESS, FALSE, "Vantrel test");
        SetEvent(opened);
    }
    EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_OBJECT_0);
    EXPECT_FALSE(CreateMutex(nullptr, FALSE, "Vantrel test"));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);

    CloseHandle(event.handle);
    EXPECT_FALSE(OpenEvent(EVENT_ALL_ACCESS, FALSE, "Vantrel test"));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST(KernelObjects, LiveUntilTheLastHandleIsClosed) {
    HANDLE event = CreateEvent(nullptr, TRUE, TRUE, nullptr);
    HANDLE copy;
    ASSERT_TRUE(DuplicateHandle(GetCurrentProcess(), event, GetCurrentProcess(), &copy, 0, FALSE,
                                DUPLICATE_SAME_ACCESS | DUPLICATE_CLOSE_SOURCE));
    EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_FAILED);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
    EXPECT_EQ(WaitForSingleObject(copy, 0), WAIT_OBJECT_0);
    EXPECT_TRUE(CloseHandle(copy));
    EXPECT_FALSE(CloseHandle(copy));
}

}  // namespace
