/*
 * Checks the locks that share the VBaseSemaphore interface: critical sections, mutexes, counting
 * semaphores and events. Much of it depends on which thread asks, since a thread that owns a
 * section or mutex can lock it again at once. LocksElsewhere therefore asks from a thread of its
 * own, and with a timeout of 0 it tells whether the lock is free.
 */
#include "vsemaphore.h"

#include <atomic>
#include <chrono>
#include <climits>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

namespace {

using namespace std::chrono_literals;

// What a lock answers on another thread, which unlocks it again when it got it.
bool LocksElsewhere(VBaseSemaphore& semaphore, unsigned long timeout) {
    bool locked = false;
    std::thread([&] {
        locked = semaphore.Lock(timeout);
        // The thread that got the lock must be the one to give it back. The join makes the answer
        // ready to read before it is returned.
        if (locked)
            semaphore.Unlock();
    }).join();
    return locked;
}

TEST(VCriticalSection, IsUnlockedAsOftenAsLocked) {
    VCriticalSection section(true);
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(section.Lock());
    // Three locks need three unlocks, so the other thread is refused before each of them and let
    // in only after the last.
    for (int i = 0; i < 3; ++i) {
        EXPECT_FALSE(LocksElsewhere(section, 0));
        EXPECT_TRUE(section.Unlock());
    }
    EXPECT_TRUE(LocksElsewhere(section, 0));
}

TEST(VCriticalSection, HeedsTimeoutsWhenTimed) {
    VCriticalSection section(true);
    section.Lock();
    auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(LocksElsewhere(section, 50));
    EXPECT_GE(std::chrono::steady_clock::now() - start, 50ms);
    section.Unlock();
    EXPECT_TRUE(LocksElsewhere(section, 50));
}

TEST(VCriticalSection, AdmitsOneThreadAtATime) {
    VCriticalSection plain, timed(true);
    VInlineCriticalSection embedded;
    for (VBaseSemaphore* lock :
         {static_cast<VBaseSemaphore*>(&plain), static_cast<VBaseSemaphore*>(&timed),
          static_cast<VBaseSemaphore*>(&embedded)}) {
        int count = 0;
        std::vector<std::thread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] {
                // The counter is a plain int, so additions that overlapped could be lost. Only
                // with one thread at a time do 4 times 1000 rounds surely make 4000.
                for (int j = 0; j < 1000; ++j) {
                    VSemaphoreLock held(lock);
                    ++count;
                }
            });
        for (auto& thread : threads)
            thread.join();
        EXPECT_EQ(count, 4000);
    }
}

TEST(VCriticalSection, IgnoresTimeoutsWhenPlain) {
    VCriticalSection section;
    section.Lock();
    std::atomic<bool> locked = false;
    std::thread other([&] {
        // A plain section does not look at the timeout: even with 0 it waits until the main thread
        // unlocks.
        EXPECT_TRUE(section.Lock(0));
        locked = true;
        section.Unlock();
    });
    // A slow start of the other thread cannot spoil this check, as locked stays false while the
    // section is held.
    std::this_thread::sleep_for(20ms);
    EXPECT_FALSE(locked);
    section.Unlock();
    other.join();
    EXPECT_TRUE(locked);
}

TEST(VSemaphoreLock, ReleasesOnceAndHoldsNothingForNull) {
    VCriticalSection section(true);
    {
        VSemaphoreLock lock(section);
        EXPECT_FALSE(LocksElsewhere(section, 0));
        EXPECT_TRUE(lock.Unlock());
        EXPECT_TRUE(LocksElsewhere(section, 0));
        EXPECT_FALSE(lock.Unlock());
    }
    EXPECT_FALSE(VSemaphoreLock(nullptr).Unlock());
}

TEST(VMutexSemaphore, BelongsToOneThreadAndOutlivesIt) {
    // Created as owned, so the next Lock makes it two deep. The first Release still keeps others
    // out, and the third fails because nothing is owned any more.
    VMutexSemaphore mutex(NULL, true);
    EXPECT_FALSE(mutex.Create(nullptr, false));  // has a handle already
    EXPECT_TRUE(mutex.Lock(0));
    EXPECT_TRUE(mutex.Release());
    EXPECT_FALSE(LocksElsewhere(mutex, 0));
    EXPECT_TRUE(mutex.Release());
    EXPECT_FALSE(mutex.Release());

    // This thread ends without releasing the mutex. Windows then hands it to the next waiter as
    // abandoned, which Lock has to count as success.
    std::thread([&] { mutex.Lock(); }).join();
    EXPECT_TRUE(mutex.Lock(0));  // and the caller owns it
    EXPECT_FALSE(LocksElsewhere(mutex, 0));
}

TEST(VCountSemaphore, CountsWithinItsLimits) {
    // One is both the start and the limit, so a Release beyond it fails.
    VCountSemaphore semaphore(nullptr, 1, 1);
    EXPECT_TRUE(semaphore.Lock(0));
    EXPECT_FALSE(semaphore.Lock(0));
    EXPECT_TRUE(semaphore.Release());
    EXPECT_FALSE(semaphore.Release());

    VCountSemaphore unlimited(nullptr, 0, LONG_MAX);
    EXPECT_TRUE(unlimited.Release());
    EXPECT_TRUE(unlimited.Wait(0));
}

TEST(VEventSemaphore, IsOpenedByNameAndLetsWaitersGo) {
    VEventSemaphore event("VEventSemaphore test", false, false);
    EXPECT_TRUE(event.Unlock());
    EXPECT_TRUE(event.Lock(0));  // signalled at once, and reset by this
    EXPECT_FALSE(event.Lock(0));

    // Has no handle until Open, so Set fails at first. Afterwards both objects stand for one
    // event, and setting it through one lets the other's Lock through.
    VEventSemaphore same;
    EXPECT_FALSE(same.Set());
    EXPECT_TRUE(same.Open("VEventSemaphore test"));
    EXPECT_FALSE(same.Open("VEventSemaphore test"));
    EXPECT_TRUE(same.Set());
    EXPECT_TRUE(event.Lock(0));

    EXPECT_TRUE(event.Close());
    EXPECT_FALSE(event.Close());
    EXPECT_FALSE(event.Lock(0));
    EXPECT_FALSE(event.Unlock());
}

}  // namespace
