#include "odbc/keys.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

namespace platform::odbc {

// Less the removed rows before it, a removed row's bookmark is the position where it was.
uint32_t Keys::CountRemovedBefore(uint32_t position) const {
    uint32_t low = 0, high = static_cast<uint32_t>(fRemoved.size());
    while (low < high) {
        uint32_t middle = (low + high) / 2;
        if (fRemoved[middle] - middle <= position)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

uint32_t Keys::GetPosition(uint32_t bookmark) const {
    auto before = std::lower_bound(fRemoved.begin(), fRemoved.end(), bookmark) - fRemoved.begin();
    return std::min(bookmark - static_cast<uint32_t>(before), GetCount());
}

bool Keys::Has(uint32_t bookmark) const {
    return bookmark < fKeys.size() &&
           !std::binary_search(fRemoved.begin(), fRemoved.end(), bookmark);
}

void Keys::Replace(uint32_t bookmark, int64_t key) {
    fChanges.push_back({bookmark, false, fKeys[bookmark]});
    fKeys[bookmark] = key;
    fHighest = std::max(fHighest, key);
}

// The deleted one keeps its place, since the program hasn't heard of it.
void Keys::AddNew(int64_t key) {
    constexpr int64_t kNoKey = std::numeric_limits<int64_t>::min();
    if (key <= fHighest)
        for (uint32_t bookmark = 0; bookmark < GetEnd(); ++bookmark)
            if (fKeys[bookmark] == key)
                Replace(bookmark, kNoKey);
    Add(key);
}

void Keys::Remove(uint32_t bookmark) {
    fChanges.push_back({bookmark, true, 0});
    fRemoved.insert(std::lower_bound(fRemoved.begin(), fRemoved.end(), bookmark), bookmark);
}

void Keys::Mark() {
    fChanges.clear();
    fMarked = fKeys.size();
}

void Keys::RollBack() {
    for (; !fChanges.empty(); fChanges.pop_back()) {
        const Change& change = fChanges.back();
        if (change.isRemoval)
            fRemoved.erase(std::lower_bound(fRemoved.begin(), fRemoved.end(), change.bookmark));
        else
            fKeys[change.bookmark] = change.oldKey;
    }
}

void Keys::KeepAdded(const std::vector<int64_t>& present) {
    if (std::equal(fKeys.begin() + fMarked, fKeys.end(), present.begin(), present.end()))
        return;
    std::unordered_set<int64_t> others(present.begin(), present.end());
    for (uint32_t bookmark = GetMarked(); bookmark < GetEnd(); ++bookmark)
        if (!others.erase(fKeys[bookmark]))
            Remove(bookmark);
    for (int64_t key : present)
        if (others.contains(key))
            Add(key);
}

}  // namespace platform::odbc
