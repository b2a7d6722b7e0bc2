#include "vapplication/startorder.h"
#include "vstring.h"
#include "vvector.h"

// Off at first: then the null pointers below cost the strings a test, and no more.
unsigned long VString::StringCacheSize;
bool (*VString::_cacheAdd)(VStringReference*);
VStringReference* (*VString::_cacheRemove)();
unsigned long (*VString::_cacheCount)();

namespace {

[[gnu::init_priority(kStringStart)]] VMTVector<VStringReference> released(true);

bool running = true;

bool Add(VStringReference* reference) {
    return running && released.Append(reference) >= 0;
}

VStringReference* Remove() {
    return running ? released.RemoveAt(-1) : nullptr;
}

unsigned long Count() {
    return running ? released.GetCount() : 0;
}

// Ends before the vector does, after which strings are still released.
struct CacheEnd {
    ~CacheEnd() {
        running = false;
        VString::SetCacheSize(0);
    }
};
[[gnu::init_priority(kStringStart)]] CacheEnd cacheEnd;

}  // namespace

bool VString::SetCacheSize(unsigned long size) {
    if (!size) {
        _cacheAdd = nullptr;
        _cacheRemove = nullptr;
        _cacheCount = nullptr;
    }
    if (!running || size == StringCacheSize)
        return size == StringCacheSize;
    StringCacheSize = size;
    while (Count() > size)
        delete Remove();
    if (size) {
        _cacheAdd = Add;
        _cacheRemove = Remove;
        _cacheCount = Count;
    }
    return true;
}

void VString::FlushCache() {
    released.ClearAndDestroy();
}
