#include "vmemory.h"

#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>
#include <thread>

#include "../cpp/vmemory/threadrecord.h"
#include "vobject.h"
#include "vperthread.h"

namespace {

// A heap with a handle that counts its blocks.
struct Counts {
    int made = 0;
    int blocks = 0;
};
Counts counts;

VMemoryHeap CountingHeap() {
    counts = {};
    VMemoryHeap heap;
    heap.firstArgument = 5;
    heap.create = [](unsigned long first, unsigned long) -> void* {
        EXPECT_EQ(first, 5);
        ++counts.made;
        return &counts;
    };
    heap.allocate = [](void* handle, unsigned long size) {
        ++static_cast<Counts*>(handle)->blocks;
        return std::malloc(size);
    };
    heap.free = [](void* handle, void* storage) {
        --static_cast<Counts*>(handle)->blocks;
        std::free(storage);
        return true;
    };
    return heap;
}

TEST(VMemory, FreesBlocksThroughTheHeapThatMadeThem) {
    VMemoryHeap heap = CountingHeap();
    void* block = VMemory::Allocate(10, false, &heap);
    std::memcpy(block, "remember", 9);
    block = VMemory::Reallocate(block, 100000, false);  // the C runtime does what the heap can't
    EXPECT_STREQ(static_cast<char*>(block), "remember");
    EXPECT_EQ(counts.blocks, 1);
    EXPECT_TRUE(VMemory::Deallocate(block, false));
    EXPECT_EQ(counts.blocks, 0);
    EXPECT_EQ(counts.made, 1);

    EXPECT_TRUE(VMemory::Deallocate(nullptr, false));
    EXPECT_TRUE(VMemory::Deallocate(VMemory::Reallocate(nullptr, 0, true), true));
}

TEST(VMemory, AsksHandlersForMoreMemory) {
    static bool isReserved;
    isReserved = true;
    VMemoryHeap heap;
    heap.allocate = [](void*, unsigned long size) {
        return isReserved ? nullptr : std::malloc(size);
    };
    EXPECT_EQ(VMemory::Allocate(10, false, &heap), nullptr);

    EXPECT_EQ(VMemory::SetGlobalNewHandler([] { FAIL(); }), nullptr);
    EXPECT_EQ(VMemory::SetNewHandler([] { isReserved = false; }), nullptr);
    void* block = VMemory::Allocate(10, false, &heap);
    EXPECT_NE(block, nullptr);
    VMemory::Deallocate(block, false);
    VMemory::SetNewHandler(nullptr);
    VMemory::SetGlobalNewHandler(nullptr);

    EXPECT_EQ(VMemory::Allocate(-1, false), nullptr);
}

TEST(VMemory, ServesEachThreadFromItsOwnHeaps) {
    VMemoryHeap heap = CountingHeap();
    EXPECT_FALSE(VMemory::SetHeap(&heap));
    static const VTraceMarker marker(__FILE__, __func__, __LINE__);
    VTrace trace(marker);
    EXPECT_TRUE(VMemory::SetHeap(&heap));
    EXPECT_EQ(VMemory::GetHeap(), &heap);
    VMemoryHeap* defaultHeap = VMemory::GetArrayHeap();
    EXPECT_NE(defaultHeap, &heap);

    auto* object = new VObject;
    delete[] new VObject[2];
    EXPECT_EQ(counts.blocks, 1);
    std::thread([&] {
        delete object;
        EXPECT_EQ(VMemory::GetHeap(), defaultHeap);
    }).join();
    EXPECT_EQ(counts.blocks, 0);

    EXPECT_TRUE(VMemory::SetHeap(nullptr));
    EXPECT_EQ(VMemory::GetHeap(), defaultHeap);
}

TEST(VMemory, LetsEveryThreadThatUsesTheLibraryChooseHeaps) {
    for (int i = 0; i < 2; ++i)
        std::thread([] {
            VGetClassPerThreadData(true);
            EXPECT_TRUE(VMemory::SetHeap(nullptr));
        }).join();
}

TEST(VTrace, ListsTheScopesThatAThreadIsIn) {
    static const VTraceMarker marker(__FILE__, __func__, __LINE__);
    VTrace outer(marker);
    vllist_header& traces = VGetMemoryThreadRecord(false)->traces;
    vllist_node* first = traces.head;
    {
        VTrace inner(marker);
        EXPECT_EQ(traces.head->next, first);
    }
    EXPECT_EQ(traces.head, first);
}

}  // namespace
