#include "vmemory.h"

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <cstdlib>
#include <utility>

#include "vmemory/threadrecord.h"

namespace {

// Stands before each block, as large as the strictest alignment.
struct alignas(std::max_align_t) BlockHeader {
    VMemoryHeap* heap;  // null for the C runtime's own
};

BlockHeader* HeaderOf(void* block) {
    return static_cast<BlockHeader*>(block) - 1;
}

unsigned long SizeWithHeader(unsigned long size) {
    unsigned long whole = std::max(size, 4ul) + sizeof(BlockHeader);
    return whole < size ? size : whole;  // which no heap can give either
}

void PrepareHeap(VMemoryHeap* heap) {
    if (!heap->handle && heap->create)
        heap->handle = heap->create(heap->firstArgument, heap->secondArgument);
}

void* AllocateFrom(VMemoryHeap* heap, unsigned long size) {
    if (!heap || !heap->allocate)
        return std::malloc(size);
    PrepareHeap(heap);
    return heap->allocate(heap->handle, size);
}

VMemoryHeap defaultHeap = {.name = "Default heap", .firstArgument = 0xA000};

// Whether any thread ever chose a heap. Until then, none is looked for.
std::atomic<bool> threadsHaveHeaps;

// One of the calling thread's heaps, or the default heap.
VMemoryHeap* GetThreadHeap(VMemoryHeap* VMemoryThreadRecord::*heap) {
    VMemoryThreadRecord* record = threadsHaveHeaps ? VGetMemoryThreadRecord(false) : nullptr;
    return record && record->*heap ? record->*heap : &defaultHeap;
}

bool SetThreadHeap(VMemoryHeap* VMemoryThreadRecord::*heap, VMemoryHeap* chosen) {
    threadsHaveHeaps = true;
    VMemoryThreadRecord* record = VGetMemoryThreadRecord(false);
    if (record)
        record->*heap = chosen;
    return record;
}

constinit thread_local VMemory::NewHandler threadNewHandler = nullptr;
VMemory::NewHandler globalNewHandler;

}  // namespace

void* VMemory::Allocate(unsigned long size, bool array, VMemoryHeap* heap) {
    if (!heap && threadsHaveHeaps.load(std::memory_order_relaxed))
        heap = array ? GetArrayHeap() : GetHeap();
    for (;;) {
        if (void* storage = AllocateFrom(heap, SizeWithHeader(size))) {
            auto* header = static_cast<BlockHeader*>(storage);
            header->heap = heap;
            return header + 1;
        }
        NewHandler handler = threadNewHandler ? threadNewHandler : globalNewHandler;
        if (!handler)
            return nullptr;
        handler();
    }
}

void* VMemory::Allocate(unsigned long size, bool array, const char*, const char*, unsigned long,
                        VMemoryHeap* heap) {
    return Allocate(size, array, heap);
}

bool VMemory::Deallocate(void* block, bool) {
    if (!block)
        return true;
    BlockHeader* header = HeaderOf(block);
    VMemoryHeap* heap = header->heap;
    if (heap && heap->free) {
        PrepareHeap(heap);
        return heap->free(heap->handle, header);
    }
    std::free(header);
    return true;
}

bool VMemory::Deallocate(void* block, bool array, const char*, const char*, unsigned long) {
    return Deallocate(block, array);
}

void* VMemory::Reallocate(void* block, unsigned long size, bool array) {
    if (!block)
        return Allocate(size, array);
    BlockHeader* header = HeaderOf(block);
    VMemoryHeap* heap = header->heap;
    void* storage;
    if (heap && heap->reallocate) {
        PrepareHeap(heap);
        storage = heap->reallocate(heap->handle, header, SizeWithHeader(size));
    } else {
        storage = std::realloc(header, SizeWithHeader(size));
    }
    return storage ? static_cast<BlockHeader*>(storage) + 1 : nullptr;
}

void* VMemory::Reallocate(void* block, unsigned long size, bool array, const char*, const char*,
                          unsigned long) {
    return Reallocate(block, size, array);
}

VMemoryHeap* VMemory::GetHeap() {
    return GetThreadHeap(&VMemoryThreadRecord::heap);
}

bool VMemory::SetHeap(VMemoryHeap* heap) {
    return SetThreadHeap(&VMemoryThreadRecord::heap, heap);
}

VMemoryHeap* VMemory::GetArrayHeap() {
    return GetThreadHeap(&VMemoryThreadRecord::arrayHeap);
}

bool VMemory::SetArrayHeap(VMemoryHeap* heap) {
    return SetThreadHeap(&VMemoryThreadRecord::arrayHeap, heap);
}

VMemory::NewHandler VMemory::SetNewHandler(NewHandler handler) {
    return std::exchange(threadNewHandler, handler);
}

VMemory::NewHandler VMemory::SetGlobalNewHandler(NewHandler handler) {
    return std::exchange(globalNewHandler, handler);
}

unsigned long VMemory::GetPeakMemoryUsage() {
    return 0;
}

unsigned long VMemory::GetCurrentMemoryUsage() {
    return 0;
}

bool VMemory::AttachDumpRoutine(void*, bool (*)(void*, const char**, char*, unsigned long)) {
    return true;
}

bool VMemory::FreeDeleteLog() {
    return true;
}

bool VMemory::LogNextDelete(void*, const char*, const char*, unsigned long) {
    return false;
}

bool VMemory::Validate(void*, VMemoryHeap*) {
    return true;
}
