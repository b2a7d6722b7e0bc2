#include <algorithm>
#include <atomic>
#include <utility>
#include <vector>

#include "vlist.h"
#include "vperthread.h"
#include "vsemaphore.h"
#include "winbase.h"

namespace {

struct Slot {
    bool isUsed = false;
    VPerThreadData::Creator create = nullptr;
    VPerThreadData::Destroyer destroy = nullptr;
};

// Stands in the place of a value that wasn't made.
char missing;

struct Value {
    Value() = default;
    Value(const Value& other) : value(other.value.load()), isEnding(other.isEnding) {}

    std::atomic<void*> value = &missing;
    bool isEnding = false;  // its own thread is destroying it, and can still find it
};

// The values of one thread, by slot. The thread reads them without the lock; it alone changes their
// number and makes new ones.
struct ThreadValues : vllist_node {
    const unsigned long threadID = ::GetCurrentThreadId();
    std::vector<Value> values;
};

// The lock isn't held while callbacks run: they may wait for other threads.
struct Registry {
    VInlineCriticalSection lock;
    std::vector<Slot> slots;
    vllist_header threads;
    bool isEnding = false;
};

Registry& GetRegistry() {
    // Used before main and after it, so never destroyed.
    static Registry& registry = *new Registry;
    return registry;
}

[[gnu::tls_model("initial-exec")]] constinit thread_local ThreadValues* own = nullptr;

struct ThreadEnd {
    ~ThreadEnd() { VPerThreadData::Release(-1); }
    void Expect() {}
};
thread_local ThreadEnd threadEnd;

// The first thread's objects go before its static ones, which may make new values. Static objects
// with a place in the library's order outlive this one, so that the values can still use them.
// Other threads may be running still, and keep theirs.
ThreadEnd processEnd;

Value* FindOwnValue(int id) {
    if (!own || id < 0 || static_cast<size_t>(id) >= own->values.size())
        return nullptr;
    Value& value = own->values[id];
    return value.value.load(std::memory_order_acquire) == &missing ? nullptr : &value;
}

void* MakeOwnValue(int id) {
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    if (registry.isEnding || id < 0 || static_cast<size_t>(id) >= registry.slots.size() ||
        !registry.slots[id].isUsed)
        return nullptr;
    if (!own) {
        own = new ThreadValues;
        VLListSuffix(&registry.threads, own);
        threadEnd.Expect();
    }
    if (own->values.size() <= static_cast<size_t>(id))
        own->values.resize(id + 1);
    VPerThreadData::Creator create = registry.slots[id].create;
    lock.Unlock();

    void* value = create ? create(id, own->threadID) : nullptr;
    own->values[id].value = value;
    return value;
}

void DestroyOwnValue(int id) {
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    Value* found = FindOwnValue(id);
    if (!found || found->isEnding)
        return;
    found->isEnding = true;
    void* value = found->value;
    VPerThreadData::Destroyer destroy = registry.slots[id].destroy;
    lock.Unlock();

    if (destroy)
        destroy(id, own->threadID, value);

    VSemaphoreLock lockAgain(registry.lock);
    own->values[id].value = &missing;
    own->values[id].isEnding = false;
}

// The highest slot with a value that isn't being destroyed already; -1 when there is none.
int FindLastOwnValue() {
    int id = own ? own->values.size() : 0;
    while (--id >= 0 && (!FindOwnValue(id) || own->values[id].isEnding)) {
    }
    return id;
}

bool HasOwnValues() {
    return std::any_of(own->values.begin(), own->values.end(),
                       [](const Value& value) { return value.value != &missing; });
}

}  // namespace

int VPerThreadData::AllocateID(Creator create, Destroyer destroy) {
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    auto free = std::find_if(registry.slots.begin(), registry.slots.end(),
                             [](const Slot& slot) { return !slot.isUsed; });
    int id = free - registry.slots.begin();
    if (free == registry.slots.end())
        registry.slots.emplace_back();
    registry.slots[id] = {true, create, destroy};
    return id;
}

void VPerThreadData::DeallocateID(int id) {
    DestroyOwnValue(id);

    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    if (id < 0 || static_cast<size_t>(id) >= registry.slots.size())
        return;
    Destroyer destroy = std::exchange(registry.slots[id], {}).destroy;
    std::vector<std::pair<unsigned long, void*>> found;
    for (vllist_node* node = registry.threads.head; node; node = node->next) {
        auto* thread = static_cast<ThreadValues*>(node);
        if (static_cast<size_t>(id) >= thread->values.size() || thread->values[id].isEnding)
            continue;
        void* value = thread->values[id].value.exchange(&missing);
        if (value != &missing)
            found.emplace_back(thread->threadID, value);
    }
    lock.Unlock();

    for (auto [threadID, value] : found)
        if (destroy)
            destroy(id, threadID, value);
}

void* VPerThreadData::Find(int id, bool create) {
    if (Value* found = FindOwnValue(id))
        return found->value;
    return create ? MakeOwnValue(id) : nullptr;
}

void* VPerThreadData::Replace(int id, void* value) {
    Value* found = FindOwnValue(id);
    return found ? found->value.exchange(value) : nullptr;
}

void VPerThreadData::Release(int id) {
    if (id >= 0)
        return DestroyOwnValue(id);
    for (int last; (last = FindLastOwnValue()) >= 0;)
        DestroyOwnValue(last);
    if (!own || HasOwnValues())
        return;
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    VLListDelete(&registry.threads, own);
    delete std::exchange(own, nullptr);
}

void VPerThreadData::DeallocateAll() {
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    registry.isEnding = true;
    int count = registry.slots.size();
    lock.Unlock();

    while (--count >= 0)
        DeallocateID(count);

    VSemaphoreLock lockAgain(registry.lock);
    registry.isEnding = false;
}
