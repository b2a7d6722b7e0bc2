// The items of a list box, in blocks, so that a hundred thousand come quickly also in sorted order.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "windef.h"

namespace platform {

struct ListItem {
    std::string text;
    std::string key;  // what it is sorted by; empty in lists that aren't sorted
    ULONG_PTR data = 0;
    int height = 0;  // of its own, in lists of different heights
    bool isSelected = false;
};

class ListItems {
public:
    int GetCount() const { return fCount; }

    ListItem& operator[](int index) {
        Approach(index);
        return fBlocks[fBlock][index - fStart];
    }

    void Insert(int index, ListItem item);
    void Remove(int index);
    void Clear() { *this = {}; }

    // Where an item belongs in a sorted list: behind those that don't come after it.
    template <class ComesAfter>
    int FindPlace(ComesAfter comesAfter) {
        auto isBefore = [&](const ListItem& item) { return !comesAfter(item); };
        const auto block = std::ranges::partition_point(
            fBlocks, [&](const Block& each) { return isBefore(each.back()); });
        if (block == fBlocks.end())
            return fCount;
        ApproachBlock(block - fBlocks.begin());
        return fStart +
               static_cast<int>(std::ranges::partition_point(*block, isBefore) - block->begin());
    }

private:
    using Block = std::vector<ListItem>;  // never empty

    // Finds the block of an item. Neighbours are mostly asked for one after the other.
    void Approach(int index);
    void ApproachBlock(size_t block);

    std::vector<Block> fBlocks;
    int fCount = 0;
    size_t fBlock = 0;  // the one used last,
    int fStart = 0;     // and its first item
};

}  // namespace platform
