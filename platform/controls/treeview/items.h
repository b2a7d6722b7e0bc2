// The items of a tree view, and which of them have a row on the screen. Branches may be as deep as
// there is memory, so nobody walks them by recursion.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "commctrl.h"

namespace platform {

struct TreeItem {
    static constexpr int kCounted = -2;  // for `children`: the items that there are
    static constexpr int kHidden = -1;

    bool IsExpanded() const { return state & TVIS_EXPANDED; }
    bool IsWithin(const TreeItem& branch) const;  // or that item itself

    HTREEITEM handle = nullptr;  // null once the item has gone
    TreeItem *parent = nullptr, *previous = nullptr, *next = nullptr;
    TreeItem *first = nullptr, *last = nullptr;  // its children
    int level = 0;                               // 0 at the top

    std::string text;
    bool asksForText = false;  // its program has the text
    LPARAM data = 0;
    UINT state = 0;
    int image = 0, selectedImage = 0;
    int children = kCounted;  // otherwise what its program says: 0, 1 or I_CHILDRENCALLBACK

    int row = kHidden;
    int width = -1;          // of the text; -1 until it is measured
    bool isLeaving = false;  // with all that it holds
    bool isToldOf = false;   // as one that leaves
};

class TreeItems {
public:
    TreeItems();

    // What the items at the top are children of.
    TreeItem& GetRoot() { return fSlots.front(); }
    int GetCount() const { return fCount; }

    // Null when the item has gone. No other one in this process ever gets its handle.
    TreeItem* Find(HTREEITEM handle);

    // Puts a new item behind a child of the same parent, or first.
    TreeItem& Insert(TreeItem& parent, TreeItem* after);
    TreeItem& InsertSorted(TreeItem& parent, const std::string& text);
    void Remove(TreeItem& item);  // which has no children any more
    void Sort(TreeItem& parent);  // its children

    // To be called before a text changes, and after an item opens or closes.
    void ForgetOrder(const TreeItem& parent);
    void ForgetRows() { fAreRowsOld = true; }

    // The items that no closed one hides, from the top down. The version changes whenever not only
    // the end is new.
    int CountRows();
    unsigned GetRowsVersion() const { return fRowsVersion; }
    TreeItem* GetRow(int row) { return row >= 0 && row < CountRows() ? fRows[row] : nullptr; }

    // The item that comes behind an item and all that it holds, within a branch; then the one that
    // comes behind the item alone.
    static TreeItem* GetNextBranch(const TreeItem& item, const TreeItem& within);
    static TreeItem* GetNext(const TreeItem& item, const TreeItem& within);

private:
    using Order = std::multimap<std::string, TreeItem*>;

    TreeItem& MakeItem();
    void Link(TreeItem& item, TreeItem& parent, TreeItem* after);
    void AddRow(TreeItem& item);
    Order& GetOrder(TreeItem& parent);

    std::deque<TreeItem> fSlots;  // the root, and then the items in no order
    std::vector<size_t> fFree;
    int fCount = 0;
    std::vector<TreeItem*> fRows;
    unsigned fRowsVersion = 0;
    bool fAreRowsOld = false;
    std::unordered_map<const TreeItem*, Order> fOrders;  // of children that are sorted in
};

}  // namespace platform
