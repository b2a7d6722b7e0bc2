#include "vgdi/cache.h"

#include <mutex>

#include "vapplication/startorder.h"

namespace {

constexpr int kMostOfAKind = 20;

struct Shelf {
    VReferenceObject* objects[kMostOfAKind];
    int count;
};

constinit std::mutex mutex;
constinit Shelf shelves[VGDICache::kKinds] = {};
constinit bool running = true;

// Wrappers in static objects that end later still let go of what they hold.
struct End {
    ~End() {
        std::lock_guard lock(mutex);
        running = false;
        for (Shelf& shelf : shelves)
            while (shelf.count)
                delete shelf.objects[--shelf.count];
    }
};
[[gnu::init_priority(kGraphicsStart)]] End end;

}  // namespace

VReferenceObject* VGDICache::Retrieve(Kind kind) {
    std::lock_guard lock(mutex);
    Shelf& shelf = shelves[kind];
    return shelf.count ? shelf.objects[--shelf.count] : nullptr;
}

void VGDICache::Store(Kind kind, VReferenceObject* object) {
    {
        std::lock_guard lock(mutex);
        Shelf& shelf = shelves[kind];
        if (running && shelf.count < kMostOfAKind) {
            shelf.objects[shelf.count++] = object;
            return;
        }
    }
    delete object;
}
