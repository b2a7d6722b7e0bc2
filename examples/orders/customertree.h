// The customers, and what is still to be done. The list shows the orders of the one that is chosen.
#pragma once

#include <vector>

#include "recordlist.h"
#include "vtreeview.h"

class CustomerTree : public VTreeView {
    VCLASS(CustomerTree, VTreeView)
public:
    CustomerTree(VQuery& orders, RecordList& list);

    bool Create(VWindow* parent);

    // To be called when there may be others. The same one stays chosen.
    void ReadCustomers();

    // The customer whose orders are chosen; empty when these are others.
    VString GetCustomer() const;
    // "Orders of Harbour Inn"
    VString GetTitle() const;

    // All orders as well if there is no such customer.
    void SelectCustomer(const VString& name);
    // One of Options::Orders.
    void Select(int orders);
    // Leaves the list alone.
    void SelectNone();

    // Whether orders that are paid are shown with the others.
    void SetShowsPaid(bool showsPaid);

private:
    bool Leaving(VObject*, VTreeViewEventData* data);
    bool Selected(VObject*, VTreeViewEventData* data);
    void ShowOrders(VTreeViewItemHandle item);

    VQuery& fOrders;
    RecordList& fList;
    VTreeViewItemHandle fCustomers = nullptr;
    VTreeViewItemHandle fNotDelivered = nullptr;
    VTreeViewItemHandle fNotPaid = nullptr;
    std::vector<VString> fNames;  // that it shows
    bool fShowsPaid = true;
    bool fIsReading = false;
};
