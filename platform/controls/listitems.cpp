/*
 * Keeps list items in blocks of at most 128, so that an insertion or removal shifts the items of
 * one block instead of the whole list. fBlock and fStart remember the block used last and the
 * index of its first item; Approach walks from there to the block of an index, and Insert and
 * Remove call it before they touch a block. An emptied block is removed at once.
 */
#include "controls/listitems.h"

namespace platform {

void ListItems::Approach(int index) {
    while (index < fStart)
        fStart -= static_cast<int>(fBlocks[--fBlock].size());
    while (fBlock + 1 < fBlocks.size() &&
           index >= fStart + static_cast<int>(fBlocks[fBlock].size()))
        fStart += static_cast<int>(fBlocks[fBlock++].size());
}

void ListItems::ApproachBlock(size_t block) {
    while (fBlock > block)
        fStart -= static_cast<int>(fBlocks[--fBlock].size());
    while (fBlock < block)
        fStart += static_cast<int>(fBlocks[fBlock++].size());
}

void ListItems::Insert(int index, ListItem item) {
    constexpr size_t kLargest = 128;
    if (fBlocks.empty())
        fBlocks.emplace_back();
    // What comes at the end of a block stays in it.
    Approach(std::max(index - 1, 0));
    if (fBlocks[fBlock].size() == kLargest) {
        // Lists mostly grow at their end, where full blocks stay full.
        const size_t kept = index == fCount ? kLargest : kLargest / 2;
        Block& full = fBlocks[fBlock];
        Block rest(std::make_move_iterator(full.begin() + kept),
                   std::make_move_iterator(full.end()));
        full.resize(kept);
        // At the end of the list kept is 128 and rest is empty, so the new item starts it;
        // elsewhere both halves have 64.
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

void ListItems::Remove(int index) {
    Approach(index);
    Block& block = fBlocks[fBlock];
    block.erase(block.begin() + (index - fStart));
    fCount--;
    if (!block.empty())
        return;
    fBlocks.erase(fBlocks.begin() + fBlock);
    // Without a block before it, the next one has moved into its place and fStart stays 0.
    if (fBlock)
        fStart -= static_cast<int>(fBlocks[--fBlock].size());
}

}  // namespace platform
