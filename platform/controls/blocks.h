// A long row of items, in blocks, so that they come and go quickly anywhere in a hundred thousand.
#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

namespace platform {

template <class Item>
class Blocks {
public:
    int GetCount() const { return fCount; }

    Item& operator[](int index) {
        Approach(index);
        return fBlocks[fBlock][index - fStart];
    }

    void Insert(int index, Item item) {
        constexpr size_t kLargest = 128;
        if (fBlocks.empty())
            fBlocks.emplace_back();
        // What comes at the end of a block stays in it.
        Approach(std::max(index - 1, 0));
        if (fBlocks[fBlock].size() == kLargest) {
            // Lists mostly grow at their end, where full blocks stay full.
            const size_t kept = index == fCount ? kLargest : kLargest / 2;
            Block& full = fBlocks[fBlock];
            Block rest;
            rest.reserve(kLargest);
            rest.assign(std::make_move_iterator(full.begin() + kept),
                        std::make_move_iterator(full.end()));
            full.resize(kept);
            const bool goesToRest = index - fStart >= static_cast<int>(kept);
            fBlocks.insert(fBlocks.begin() + fBlock + 1, std::move(rest));
            if (goesToRest) {
                fStart += static_cast<int>(kept);
                fBlock++;
            }
        }
        Block& block = fBlocks[fBlock];
        block.insert(block.begin() + (index - fStart), std::move(item));
        fCount++;
    }

    void Remove(int index) {
        Approach(index);
        Block& block = fBlocks[fBlock];
        block.erase(block.begin() + (index - fStart));
        fCount--;
        if (!block.empty())
            return;
        fBlocks.erase(fBlocks.begin() + fBlock);
        if (fBlock)
            fStart -= static_cast<int>(fBlocks[--fBlock].size());
    }

    void Clear() { *this = {}; }

    // Where an item belongs in a sorted row: behind those that don't come after it.
    template <class ComesAfter>
    int FindPlace(ComesAfter comesAfter) {
        auto isBefore = [&](const Item& item) { return !comesAfter(item); };
        const auto block = std::ranges::partition_point(
            fBlocks, [&](const Block& each) { return isBefore(each.back()); });
        if (block == fBlocks.end())
            return fCount;
        while (fBlocks.begin() + fBlock > block)
            fStart -= static_cast<int>(fBlocks[--fBlock].size());
        while (fBlocks.begin() + fBlock < block)
            fStart += static_cast<int>(fBlocks[fBlock++].size());
        return fStart +
               static_cast<int>(std::ranges::partition_point(*block, isBefore) - block->begin());
    }

private:
    using Block = std::vector<Item>;  // never empty

    // Finds the block of an item. Neighbours are mostly asked for one after the other.
    void Approach(int index) {
        while (index < fStart)
            fStart -= static_cast<int>(fBlocks[--fBlock].size());
        while (fBlock + 1 < fBlocks.size() &&
               index >= fStart + static_cast<int>(fBlocks[fBlock].size()))
            fStart += static_cast<int>(fBlocks[fBlock++].size());
    }

    std::vector<Block> fBlocks;
    int fCount = 0;
    size_t fBlock = 0;  // the one used last,
    int fStart = 0;     // and its first item
};

}  // namespace platform
