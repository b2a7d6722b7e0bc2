// 1,000 blocks of 64 bytes, allocated and freed through VMemory and through the C runtime, while
// another thread runs.
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <stop_token>
#include <thread>

#include "vmemory.h"

namespace {

constexpr int kBlocks = 1000;

// Has the same two static functions as Library, which is all that AllocateAndFree asks of its
// parameter.
struct Malloc {
    static void* Allocate() { return std::malloc(64); }
    static void Free(void* block) { std::free(block); }
};

struct Library {
    static void* Allocate() { return VMemory::Allocate(64, false); }
    static void Free(void* block) { VMemory::Deallocate(block, false); }
};

template <class Allocator>
void AllocateAndFree(benchmark::State& state) {
    // Competes for the same allocator throughout. The destructor of jthread requests the stop and
    // joins, so the thread ends before the function returns.
    std::jthread other([](std::stop_token isOver) {
        while (!isOver.stop_requested())
            Allocator::Free(Allocator::Allocate());
    });
    void* blocks[kBlocks];
    for (auto _ : state) {
        // All blocks are held before the first is freed, so an allocator can't serve the round by
        // handing out one block again and again.
        for (void*& block : blocks)
            benchmark::DoNotOptimize(block = Allocator::Allocate());
        for (void* block : blocks)
            Allocator::Free(block);
    }
    state.SetItemsProcessed(state.iterations() * kBlocks);
}

BENCHMARK(AllocateAndFree<Malloc>);
BENCHMARK(AllocateAndFree<Library>);

}  // namespace
