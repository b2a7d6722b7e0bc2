/*
 * Tests values kept per slot and per thread. A slot's creator makes the value when a thread first
 * asks for it, and its destroyer runs when the thread ends, the value is released or the slot is
 * freed. Make and Destroy count living values, so a leak or a second destruction shows as a wrong
 * count. The last test covers the per-thread record of objects waiting to be deleted.
 */
#include "vperthread.h"

#include <atomic>
#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

#include "winbase.h"

namespace {

// Atomic because several threads make and destroy values at the same time.
std::atomic<int> living;
std::vector<int> ended;  // the slots whose values were destroyed

void* Make(int id, unsigned long threadID) {
    EXPECT_EQ(threadID, ::GetCurrentThreadId());
    ++living;
    return new int(id);
}

void Destroy(int id, unsigned long, void* value) {
    EXPECT_EQ(*static_cast<int*>(value), id);
    --living;
    delete static_cast<int*>(value);
}

struct VPerThreadDataTest : testing::Test {
    // Slots are freed before the count is checked, as the test's own thread is still running and
    // its values would otherwise be alive.
    ~VPerThreadDataTest() override {
        for (int id : ids)
            VPerThreadData::DeallocateID(id);
        EXPECT_EQ(living, 0);
    }
    int Allocate(VPerThreadData::Creator create, VPerThreadData::Destroyer destroy) {
        ids.push_back(VPerThreadData::AllocateID(create, destroy));
        return ids.back();
    }
    std::vector<int> ids;
};

TEST_F(VPerThreadDataTest, MakesEachThreadItsValueOnce) {
    int id = Allocate(Make, Destroy);
    EXPECT_EQ(VPerThreadData::Find(id, false), nullptr);
    void* value = VPerThreadData::Find(id, true);
    EXPECT_NE(value, nullptr);
    EXPECT_EQ(VPerThreadData::Find(id, true), value);
    // The thread gets a value of its own, which is gone once the thread is joined, so one remains.
    std::thread([=] { EXPECT_NE(VPerThreadData::Find(id, true), value); }).join();
    EXPECT_EQ(living, 1);

    static int made;
    // A creator may return null, and that counts as made: the second lookup doesn't call it again.
    // Before the first lookup there is nothing to replace, so the first Replace leaves &other out;
    // after it, the same call stores it. Without a destroyer, nothing tries to delete this local
    // variable.
    int nullID = Allocate(
        [](int, unsigned long) -> void* {
            ++made;
            return nullptr;
        },
        nullptr);
    int other;
    EXPECT_EQ(VPerThreadData::Replace(nullID, &other), nullptr);
    EXPECT_EQ(VPerThreadData::Find(nullID, true), nullptr);
    EXPECT_EQ(VPerThreadData::Find(nullID, true), nullptr);
    EXPECT_EQ(made, 1);
    EXPECT_EQ(VPerThreadData::Replace(nullID, &other), nullptr);
    EXPECT_EQ(VPerThreadData::Find(nullID, true), &other);

    for (int unknown : {-1, nullID + 1, 1000})
        EXPECT_EQ(VPerThreadData::Find(unknown, true), nullptr);
}

TEST_F(VPerThreadDataTest, ReleasesFromTheHighestSlotDown) {
    // The thread fills only the highest slot. Destroying that value makes one in the slot below,
    // and destroying this one fills the lowest, so a single pass downwards gets them all. The
    // value being destroyed must still be found, or the lookup would make another. From the third
    // on, the size check stops the chain, which would otherwise reach below the first slot.
    auto destroy = [](int id, unsigned long threadID, void* value) {
        EXPECT_EQ(VPerThreadData::Find(id, true), value);
        if (ended.size() < 2)
            VPerThreadData::Find(id - 1, true);
        Destroy(id, threadID, value);
        ended.push_back(id);
    };
    for (int i = 0; i < 3; ++i)
        Allocate(Make, destroy);
    std::thread([last = ids[2]] { VPerThreadData::Find(last, true); }).join();
    EXPECT_EQ(ended, std::vector(ids.rbegin(), ids.rend()));

    VPerThreadData::Find(ids[0], true);
    VPerThreadData::Find(ids[1], true);
    VPerThreadData::Release(ids[1]);
    EXPECT_EQ(VPerThreadData::Find(ids[1], false), nullptr);
    EXPECT_NE(VPerThreadData::Find(ids[0], false), nullptr);
}

TEST_F(VPerThreadDataTest, FreesASlotWithTheValuesOfAllThreads) {
    int id = Allocate(Make, Destroy), keptID = Allocate(Make, Destroy);
    std::atomic<int> ready = 0;
    std::atomic<bool> isOver = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&] {
            VPerThreadData::Find(id, true);
            VPerThreadData::Find(keptID, true);
            ++ready;
            isOver.wait(false);
        });
    // Six values exist once all three threads are ready. Freeing one slot from here destroys three
    // of them while their threads are still waiting, which leaves the three in the kept slot.
    while (ready < 3)
        std::this_thread::yield();
    VPerThreadData::DeallocateID(id);
    EXPECT_EQ(living, 3);
    EXPECT_EQ(VPerThreadData::Find(id, true), nullptr);
    // The number is given out again, and the fixture, which still has it in ids, frees it at the
    // end.
    EXPECT_EQ(VPerThreadData::AllocateID(nullptr, nullptr), id);

    isOver = true;
    isOver.notify_all();
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(living, 0);
}

TEST_F(VPerThreadDataTest, KeepsNothingOfThreadsThatEnded) {
    int id = Allocate(Make, Destroy);
    // 125 rounds of 8 make 1000 threads, with no value left over after any round.
    for (int round = 0; round < 125; ++round) {
        std::vector<std::thread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([=] { VPerThreadData::Find(id, true); });
        for (std::thread& thread : threads)
            thread.join();
        EXPECT_EQ(living, 0);
    }
}

// The library doesn't outlive this, so it has a process of its own.
TEST(VPerThreadDataDeathTest, MakesNothingWhileAllSlotsAreFreed) {
    auto freeAll = [] {
        // Static, so that the destroyer can use them without a capture and still convert to a
        // plain function pointer.
        static int first = VPerThreadData::AllocateID(Make, Destroy);
        static bool isRefused = false;
        int second = VPerThreadData::AllocateID(nullptr, [](int, unsigned long, void*) {
            // first has no value yet, so this lookup would have to make one while the slots are
            // being freed. Null means it was refused, and the process exits with 0.
            isRefused = !VPerThreadData::Find(first, true);
        });
        VPerThreadData::Find(second, true);
        VPerThreadData::DeallocateAll();
        std::_Exit(isRefused ? 0 : 1);
    };
    EXPECT_EXIT(freeAll(), testing::ExitedWithCode(0), "");
}

TEST(VClassPerThreadData, DeletesWhatWaitsForItWhenTheThreadEnds) {
    struct Pending : VObject {
        // Starting at depth 2, each deletion queues the next, down to 0: three objects, two of
        // them appended while the list is already being worked off. The count reaches 0 only if
        // late entries are deleted too.
        ~Pending() override {
            // The record is still there, and takes in what waits as well.
            VClassPerThreadData* record = VGetClassPerThreadData(true);
            if (depth > 0)
                record->deferredDeletions.Append(new Pending(depth - 1));
            --living;
        }
        explicit Pending(int depth) : depth(depth) { ++living; }
        int depth;
    };
    std::thread([] {
        EXPECT_EQ(VGetClassPerThreadData(false), nullptr);
        VClassPerThreadData* record = VGetClassPerThreadData(true);
        EXPECT_EQ(VGetClassPerThreadData(false), record);
        record->deferredDeletions.Append(new Pending(2));
    }).join();
    EXPECT_EQ(living, 0);
}

}  // namespace
