#include "vperthread.h"

#include <atomic>
#include <gtest/gtest.h>
#include <string>
#include <thread>
#include <vector>

#include "winbase.h"

namespace {

std::atomic<int> living;
std::string ended;  // the slots whose values were destroyed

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

void DestroyAndTell(int id, unsigned long threadID, void* value) {
    EXPECT_EQ(VPerThreadData::Find(id, true), value);
    if (id > 0)
        VPerThreadData::Find(id - 1, true);
    Destroy(id, threadID, value);
    ended += std::to_string(id);
}

struct VPerThreadDataTest : testing::Test {
    ~VPerThreadDataTest() override {
        VPerThreadData::DeallocateAll();
        EXPECT_EQ(living, 0);
    }
};

TEST_F(VPerThreadDataTest, MakesEachThreadItsValueOnce) {
    int id = VPerThreadData::AllocateID(Make, Destroy);
    EXPECT_EQ(VPerThreadData::Find(id, false), nullptr);
    void* value = VPerThreadData::Find(id, true);
    EXPECT_NE(value, nullptr);
    EXPECT_EQ(VPerThreadData::Find(id, true), value);
    std::thread([=] { EXPECT_NE(VPerThreadData::Find(id, true), value); }).join();
    EXPECT_EQ(living, 1);

    static int made;
    int nullID = VPerThreadData::AllocateID(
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

    for (int unknown : {-1, 2, 1000})
        EXPECT_EQ(VPerThreadData::Find(unknown, true), nullptr);
}

TEST_F(VPerThreadDataTest, ReleasesFromTheHighestSlotDown) {
    for (int i = 0; i < 3; ++i)
        VPerThreadData::AllocateID(Make, DestroyAndTell);
    ended.clear();
    std::thread([] { VPerThreadData::Find(2, true); }).join();
    EXPECT_EQ(ended, "210");

    VPerThreadData::Find(1, true);
    VPerThreadData::Release(1);
    EXPECT_EQ(VPerThreadData::Find(1, false), nullptr);
    EXPECT_NE(VPerThreadData::Find(0, false), nullptr);
}

TEST_F(VPerThreadDataTest, FreesSlotsWithTheValuesOfAllThreads) {
    EXPECT_EQ(VPerThreadData::AllocateID(Make, Destroy), 0);
    EXPECT_EQ(VPerThreadData::AllocateID(Make, Destroy), 1);
    std::atomic<int> ready = 0;
    std::atomic<bool> isOver = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&] {
            VPerThreadData::Find(0, true);
            VPerThreadData::Find(1, true);
            ++ready;
            isOver.wait(false);
        });
    while (ready < 3)
        std::this_thread::yield();
    VPerThreadData::DeallocateID(0);
    EXPECT_EQ(living, 3);
    EXPECT_EQ(VPerThreadData::Find(0, true), nullptr);
    EXPECT_EQ(VPerThreadData::AllocateID(nullptr, nullptr), 0);

    isOver = true;
    isOver.notify_all();
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(living, 0);
}

TEST_F(VPerThreadDataTest, MakesNothingWhileAllSlotsAreFreed) {
    VPerThreadData::AllocateID(Make, Destroy);
    VPerThreadData::AllocateID(nullptr, [](int, unsigned long, void*) {
        EXPECT_EQ(VPerThreadData::Find(0, true), nullptr);
        ended = "checked";
    });
    VPerThreadData::Find(1, true);
    VPerThreadData::DeallocateAll();
    EXPECT_EQ(ended, "checked");
}

TEST_F(VPerThreadDataTest, KeepsNothingOfThreadsThatEnded) {
    int id = VPerThreadData::AllocateID(Make, Destroy);
    for (int round = 0; round < 125; ++round) {
        std::vector<std::thread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([=] { VPerThreadData::Find(id, true); });
        for (std::thread& thread : threads)
            thread.join();
        EXPECT_EQ(living, 0);
    }
}

TEST(VClassPerThreadData, DeletesWhatWaitsForItWhenTheThreadEnds) {
    struct Pending : VObject {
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
