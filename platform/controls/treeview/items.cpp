/*
 * Keeps the items of a tree in numbered slots, links them as parents, children and neighbours, and
 * works out which of them have a row. A handle leads through its slot to the item, and the slot of
 * a removed item serves a later one under a new handle. Two things are derived from the links and
 * made again on demand: the list of rows, by CountRows, and the children of a parent sorted by
 * key, by GetOrder. Whatever changes the links must therefore mend or drop both.
 */
#include "items.h"

#include <atomic>

#include "controls/itemtexts.h"

namespace platform {
namespace {

// A handle has the item's slot and a number that is never given twice.
constexpr int kSlotBits = 27;

HTREEITEM MakeHandle(size_t slot) {
    // Counts from 1, so that no handle is null. The fifth handle, made for slot 3, is 5 *
    // 134217728 + 3 = 671088643. Trees share the counter, even across threads, hence the atomic.
    static std::atomic<uintptr_t> latest = 0;
    return reinterpret_cast<HTREEITEM>(++latest << kSlotBits | slot);
}

size_t GetSlot(HTREEITEM handle) {
    return reinterpret_cast<uintptr_t>(handle) & ((size_t{1} << kSlotBits) - 1);
}

}  // namespace

bool TreeItem::IsWithin(const TreeItem& branch) const {
    const TreeItem* item = this;
    while (item && item != &branch)
        item = item->parent;
    return item;
}

TreeItems::TreeItems() {
    TreeItem& root = fSlots.emplace_back();
    root.level = -1;
    root.state = TVIS_EXPANDED;
}

TreeItem* TreeItems::Find(HTREEITEM handle) {
    const size_t slot = GetSlot(handle);
    // The whole handle is compared, so an old one doesn't find the new item in its slot. Null is
    // refused first, because the root and the free slots have a null handle.
    return handle && slot < fSlots.size() && fSlots[slot].handle == handle ? &fSlots[slot]
                                                                           : nullptr;
}

// --- Changes ---

TreeItem& TreeItems::MakeItem() {
    if (fFree.empty()) {
        fFree.push_back(fSlots.size());
        // A deque that grows at its end doesn't move its elements, so pointers to items stay good.
        fSlots.emplace_back();
    }
    const size_t slot = fFree.back();
    fFree.pop_back();
    fSlots[slot].handle = MakeHandle(slot);
    return fSlots[slot];
}

void TreeItems::Link(TreeItem& item, TreeItem& parent, TreeItem* after) {
    item.parent = &parent;
    item.previous = after;
    item.next = after ? after->next : parent.first;
    (after ? after->next : parent.first) = &item;
    (item.next ? item.next->previous : parent.last) = &item;
}

TreeItem& TreeItems::Insert(TreeItem& parent, TreeItem* after) {
    ForgetOrder(parent);
    TreeItem& item = MakeItem();
    item.level = parent.level + 1;
    Link(item, parent, after);
    fCount++;
    AddRow(item);
    return item;
}

void TreeItems::Remove(TreeItem& item) {
    ForgetOrder(*item.parent);
    // Orders are found by the address of their parent, and the next item in this slot has the same
    // address. It would inherit this order.
    fOrders.erase(&item);
    fAreRowsOld |= item.row != TreeItem::kHidden;
    (item.previous ? item.previous->next : item.parent->first) = item.next;
    (item.next ? item.next->previous : item.parent->last) = item.previous;
    fFree.push_back(GetSlot(item.handle));
    item = {};
    fCount--;
}

// --- Order ---

void TreeItems::ForgetOrder(const TreeItem& parent) {
    if (!fOrders.empty())
        fOrders.erase(&parent);
}

TreeItems::Order& TreeItems::GetOrder(TreeItem& parent) {
    auto [found, isNew] = fOrders.try_emplace(&parent);
    for (TreeItem* child = isNew ? parent.first : nullptr; child; child = child->next)
        found->second.emplace(MakeSortKey(child->text), child);
    return found->second;
}

TreeItem& TreeItems::InsertSorted(TreeItem& parent, const std::string& text) {
    std::string key = MakeSortKey(text);
    // Taken out of the map, because Insert forgets the parent's order, and put back with the new
    // item in it. With the keys a and c, a new b finds c as the next and goes behind the item
    // before c. An equal key goes behind its equals in the order.
    Order order = std::move(GetOrder(parent));
    const auto next = order.upper_bound(key);
    TreeItem& item = Insert(parent, next == order.end() ? parent.last : next->second->previous);
    item.text = text;
    order.emplace_hint(next, std::move(key), &item);
    fOrders[&parent] = std::move(order);
    return item;
}

void TreeItems::Sort(TreeItem& parent) {
    const Order order = std::move(GetOrder(parent));
    parent.first = parent.last = nullptr;
    for (auto& [key, child] : order)
        Link(*child, parent, parent.last);
    // The move has left an empty order in the map, which GetOrder would take for a finished one.
    ForgetOrder(parent);
    ForgetRows();
}

// --- Rows ---

TreeItem* TreeItems::GetNextBranch(const TreeItem& item, const TreeItem& within) {
    const TreeItem* last = &item;
    // The branch must hold the item or be the item itself, or the climb would run past the root.
    while (last != &within && !last->next)
        last = last->parent;
    return last == &within ? nullptr : last->next;
}

TreeItem* TreeItems::GetNext(const TreeItem& item, const TreeItem& within) {
    return item.first ? item.first : GetNextBranch(item, within);
}

int TreeItems::CountRows() {
    if (!fAreRowsOld)
        return static_cast<int>(fRows.size());
    for (TreeItem* item : fRows)
        item->row = TreeItem::kHidden;
    fRows.clear();
    TreeItem& root = GetRoot();
    for (TreeItem* item = root.first; item;
         item = item->IsExpanded() ? GetNext(*item, root) : GetNextBranch(*item, root)) {
        item->row = static_cast<int>(fRows.size());
        fRows.push_back(item);
    }
    fAreRowsOld = false;
    fRowsVersion++;
    return static_cast<int>(fRows.size());
}

// Programs mostly add items at the end, and may show each at once.
void TreeItems::AddRow(TreeItem& item) {
    const TreeItem& parent = *item.parent;
    const bool isShown = !parent.parent || parent.row != TreeItem::kHidden;
    if (fAreRowsOld || !isShown || !parent.IsExpanded())
        return;
    // Looks for the row right above the new one. With the rows A and A1, a B put behind A finds
    // A1, the lowest one open under A; as that is the last row, B is simply appended as row 2.
    // Otherwise the rows are counted anew later.
    const TreeItem* above = item.previous ? item.previous : &parent;
    while (above != &parent && above->IsExpanded() && above->last)
        above = above->last;
    const TreeItem* lowest = fRows.empty() ? &GetRoot() : fRows.back();
    if (above != lowest) {
        fAreRowsOld = true;
        return;
    }
    item.row = static_cast<int>(fRows.size());
    fRows.push_back(&item);
}

}  // namespace platform
