#include <algorithm>
#include <atomic>
#include <cstdlib>

#include "vstring.h"

// Off at first: then the null pointers below cost the strings a test, and no more.
unsigned long VString::StringCacheSize;
bool (*VString::_cacheAdd)(VStringReference*);
VStringReference* (*VString::_cacheRemove)();
unsigned long (*VString::_cacheCount)();

namespace {

// Each thread keeps what it has released itself, so that no lock is needed and none can be missing
// when threads go on while the program ends. That it has no constructor keeps each use short.
struct Released {
    void Trim(unsigned long size);
    bool Grow();

    VStringReference** references;
    unsigned long count;
    unsigned long room;
    bool hasEnded;
};
constinit thread_local Released released = {};

// Lives as long as the thread does, from the first text on that is kept.
struct ThreadEnd {
    ~ThreadEnd() {
        released.Trim(0);
        std::free(released.references);
        released = {.references = nullptr, .count = 0, .room = 0, .hasEnded = true};
    }
    bool hasBegun = false;
};
thread_local ThreadEnd threadEnd;

void Released::Trim(unsigned long size) {
    while (count > size)
        delete references[--count];
}

bool Released::Grow() {
    if (hasEnded)
        return false;
    threadEnd.hasBegun = true;
    const unsigned long newRoom = std::max(2 * room, 32ul);
    void* const grown = std::realloc(references, newRoom * sizeof *references);
    if (!grown)
        return false;
    references = static_cast<VStringReference**>(grown);
    room = newRoom;
    return true;
}

bool Add(VStringReference* reference) {
    Released& kept = released;
    if (kept.count == kept.room && !kept.Grow())
        return false;
    kept.references[kept.count++] = reference;
    return true;
}

VStringReference* Remove() {
    Released& kept = released;
    return kept.count ? kept.references[--kept.count] : nullptr;
}

unsigned long Count() {
    return released.count;
}

}  // namespace

bool VString::SetCacheSize(unsigned long size) {
    if (size == StringCacheSize)
        return true;
    std::atomic_ref(StringCacheSize).store(size);
    released.Trim(size);
    // Threads that are using one of them at the moment go on with it.
    std::atomic_ref(_cacheAdd).store(size ? Add : nullptr);
    std::atomic_ref(_cacheRemove).store(size ? Remove : nullptr);
    std::atomic_ref(_cacheCount).store(size ? Count : nullptr);
    return true;
}

void VString::FlushCache() {
    released.Trim(0);
}
