#include "kernel/handles.h"

#include <mutex>
#include <thread>

namespace platform {
namespace {

// 20 bits of index and 11 bits of generation, which starts at 1.
constexpr uint32_t kIndexBits = 20;
constexpr uint32_t kSlotsPerChunk = 1024;
constexpr uint32_t kChunks = (1u << kIndexBits) / kSlotsPerChunk;
constexpr uint32_t kLastGeneration = 0x7FF;

struct Slot {
    std::atomic_flag locked;
    uint32_t generation = 1;
    Ref<Object> object;
    uint32_t nextFree = 0;
};

// Held for a few instructions only, so waiting threads spin.
class SlotLock {
public:
    explicit SlotLock(Slot& slot) : fSlot(slot) {
        while (fSlot.locked.test_and_set(std::memory_order_acquire))
            std::this_thread::yield();
    }
    ~SlotLock() { fSlot.locked.clear(std::memory_order_release); }

private:
    Slot& fSlot;
};

// Chunks are never moved or freed, so a lookup needs no lock but its slot's.
struct Table {
    std::atomic<Slot*> chunks[kChunks] = {};
    std::mutex mutex;   // guards the fields below
    uint32_t used = 1;  // slot 0 stays empty: it ends the list of free ones
    uint32_t firstFree = 0;
    uint32_t lastFree = 0;

    Slot& At(uint32_t index) {
        return chunks[index / kSlotsPerChunk].load(
            std::memory_order_acquire)[index % kSlotsPerChunk];
    }

    Slot* Find(HANDLE handle, uint32_t& generation) {
        auto value = reinterpret_cast<uintptr_t>(handle);
        generation = static_cast<uint32_t>(value >> kIndexBits);
        uint32_t index = value & ((1u << kIndexBits) - 1);
        if (generation == 0 || value > 0x7FFFFFFF)
            return nullptr;
        Slot* chunk = chunks[index / kSlotsPerChunk].load(std::memory_order_acquire);
        return chunk ? chunk + index % kSlotsPerChunk : nullptr;
    }

    // The slot that has been free for the longest time is used first.
    uint32_t TakeFree() {
        std::lock_guard lock(mutex);
        // The first chunk is used up before any slot is used again.
        if (firstFree && used >= kSlotsPerChunk)
            return PopFree();
        if (used == kChunks * kSlotsPerChunk)
            return 0;
        auto& chunk = chunks[used / kSlotsPerChunk];
        if (!chunk.load(std::memory_order_relaxed))
            chunk.store(new Slot[kSlotsPerChunk], std::memory_order_release);
        return used++;
    }

    uint32_t PopFree() {
        uint32_t index = firstFree;
        firstFree = At(index).nextFree;
        if (!firstFree)
            lastFree = 0;
        return index;
    }

    void GiveBack(uint32_t index) {
        std::lock_guard lock(mutex);
        At(index).nextFree = 0;
        (lastFree ? At(lastFree).nextFree : firstFree) = index;
        lastFree = index;
    }
};

// Used before main and after it, so never destroyed.
Table& GetTable() {
    static Table& table = *new Table;
    return table;
}

}  // namespace

HANDLE MakeHandle(const Ref<Object>& object) {
    Table& table = GetTable();
    uint32_t index = table.TakeFree();
    if (!index)
        return Fail<HANDLE>(ERROR_NOT_ENOUGH_MEMORY);
    Slot& slot = table.At(index);
    SlotLock lock(slot);
    slot.object = object;
    return reinterpret_cast<HANDLE>(uintptr_t{slot.generation} << kIndexBits | index);
}

Ref<Object> ObjectFromHandle(HANDLE handle) {
    uint32_t generation;
    if (Slot* slot = GetTable().Find(handle, generation)) {
        SlotLock lock(*slot);
        if (slot->generation == generation && slot->object)
            return slot->object;
    }
    return Fail<Ref<Object>>(ERROR_INVALID_HANDLE);
}

Ref<Object> TakeHandle(HANDLE handle) {
    Table& table = GetTable();
    uint32_t generation;
    Ref<Object> object;
    if (Slot* slot = table.Find(handle, generation)) {
        SlotLock lock(*slot);
        if (slot->generation == generation && slot->object) {
            std::swap(object, slot->object);
            slot->generation = generation == kLastGeneration ? 1 : generation + 1;
        }
    }
    if (!object)
        return Fail<Ref<Object>>(ERROR_INVALID_HANDLE);
    table.GiveBack(reinterpret_cast<uintptr_t>(handle) & ((1u << kIndexBits) - 1));
    return object;
}

}  // namespace platform
