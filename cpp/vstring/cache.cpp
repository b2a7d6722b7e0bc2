#include <atomic>
#include <vector>

#include "vstring.h"

// Off at first: then the null pointers below cost the strings a test, and no more.
unsigned long VString::StringCacheSize;
bool (*VString::_cacheAdd)(VStringReference*);
VStringReference* (*VString::_cacheRemove)();
unsigned long (*VString::_cacheCount)();

namespace {

// Each thread keeps what it has released itself, so that no lock is needed and none can be missing
// when threads go on while the program ends.
constinit thread_local bool hasEnded = false;

struct Released {
    ~Released() {
        hasEnded = true;
        Trim(0);
    }
    void Trim(unsigned long size) {
        while (references.size() > size) {
            VStringReference* const last = references.back();
            references.pop_back();
            delete last;
        }
    }
    std::vector<VStringReference*> references;
};

Released& GetReleased() {
    static thread_local Released released;
    return released;
}

bool Add(VStringReference* reference) {
    if (hasEnded)
        return false;
    GetReleased().references.push_back(reference);
    return true;
}

VStringReference* Remove() {
    if (hasEnded || GetReleased().references.empty())
        return nullptr;
    auto& references = GetReleased().references;
    VStringReference* const last = references.back();
    references.pop_back();
    return last;
}

unsigned long Count() {
    return hasEnded ? 0 : GetReleased().references.size();
}

}  // namespace

bool VString::SetCacheSize(unsigned long size) {
    if (size == StringCacheSize)
        return true;
    StringCacheSize = size;
    if (!hasEnded)
        GetReleased().Trim(size);
    // Threads that are using one of them at the moment go on with it.
    _cacheAdd = size ? Add : nullptr;
    _cacheRemove = size ? Remove : nullptr;
    _cacheCount = size ? Count : nullptr;
    return true;
}

void VString::FlushCache() {
    if (!hasEnded)
        GetReleased().Trim(0);
}
