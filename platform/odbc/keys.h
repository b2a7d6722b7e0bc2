#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <vector>

namespace platform::odbc {

// The keys of a result's rows in their order: all that is kept in memory of a result. A row has a
// number that stays with it, its bookmark, and a position, which changes when rows before it are
// removed.
class Keys {
public:
    uint32_t GetCount() const { return static_cast<uint32_t>(fKeys.size() - fRemoved.size()); }
    int64_t Get(uint32_t bookmark) const { return fKeys[bookmark]; }

    uint32_t GetBookmark(uint32_t position) const {
        return fRemoved.empty() ? position : position + CountRemovedBefore(position);
    }
    // For a removed row, the position of what followed it.
    uint32_t GetPosition(uint32_t bookmark) const;
    bool Has(uint32_t bookmark) const;

    void Add(int64_t key) {
        fKeys.push_back(key);
        fHighest = std::max(fHighest, key);
    }
    void Replace(uint32_t bookmark, int64_t key);
    // Adds a new row, which may have got the key of one that somebody else has deleted.
    void AddNew(int64_t key);
    void Remove(uint32_t bookmark);

    // Makes the present state the one to which RollBack returns. Rows that were added since stay,
    // until KeepAdded is told which keys there are now behind the mark: a program may stand on one
    // of the rows, or edit it, and bookmarks never change their rows.
    void Mark();
    void RollBack();
    uint32_t GetMarked() const { return static_cast<uint32_t>(fMarked); }
    uint32_t GetEnd() const { return static_cast<uint32_t>(fKeys.size()); }
    void KeepAdded(const std::vector<int64_t>& present);

private:
    uint32_t CountRemovedBefore(uint32_t position) const;

    struct Change {
        uint32_t bookmark;
        bool isRemoval;
        int64_t oldKey;
    };

    std::deque<int64_t> fKeys;       // by bookmark
    int64_t fHighest = INT64_MIN;    // no key is above it
    std::vector<uint32_t> fRemoved;  // bookmarks, ascending
    std::vector<Change> fChanges;    // since then
    size_t fMarked = 0;              // how many keys there were then
};

}  // namespace platform::odbc
