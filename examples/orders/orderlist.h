// The orders that a query has. A click on a heading sorts them, and another one turns them round.
// SelectEvent tells that the selected order has another place then.
#pragma once

#include <vector>

#include "vlistview.h"
#include "vquery.h"

class OrderList : public VListView {
    VCLASS(OrderList, VListView)
public:
    explicit OrderList(VQuery& orders);

    bool Create(VWindow* parent);

    // "Order 3 of 46"
    VString GetPlace() const;

    void SelectNumber(long number);

    // As they are sorted here, which is not how the query has them.
    void SelectNext(int distance);
    void SelectFirst() { SelectNext(-GetCount()); }
    void SelectLast() { SelectNext(GetCount()); }

private:
    bool SortByColumn(VObject*, VListViewEventData* data);
    bool DataChanged(VObject*, VDataAvailableEventData* data);
    bool SortAgain(VObject*, VEventData*);
    bool Resized(VWindow*, VEventData*);

    struct Key {
        VString Text;
        long Order;
    };
    void Select(int item);
    void Sort();
    int Compare(void* first, void* second, VListView*);

    VQuery& fOrders;
    std::vector<Key> fKeys;  // what the items are sorted by; they have it as their user data
    int fSortedColumn = -1;
    bool fIsDescending = false;
};
