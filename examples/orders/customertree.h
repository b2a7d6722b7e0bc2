// The customers, and what is still to be done. The query gets the orders of the one that is chosen.
#pragma once

#include <vector>

#include "vquery.h"
#include "vtreeview.h"

class CustomerTree : public VTreeView {
    VCLASS(CustomerTree, VTreeView)
public:
    explicit CustomerTree(VQuery& orders);

    bool Create(VWindow* parent);

    // To be called when there may be others. The same one stays chosen.
    void ReadCustomers();

    // Shows what others have changed. Orders that were found otherwise are left alone.
    void Refresh();

    // The customer whose orders are chosen; empty when these are others.
    VString GetCustomer() const;
    // "Orders of Harbour Inn"
    VString GetTitle() const;

    // All orders as well if there is no such customer.
    void SelectCustomer(const VString& name);
    // One of Options::Orders.
    void Select(int orders);
    // Leaves the query alone.
    void SelectNone();

    // Whether orders that are paid are shown with the others.
    void SetShowsPaid(bool showsPaid);

private:
    bool Leaving(VObject*, VTreeViewEventData* data);
    bool Selected(VObject*, VTreeViewEventData* data);
    void ShowOrders(VTreeViewItemHandle item);

    VQuery& fOrders;
    VTreeViewItemHandle fCustomers = nullptr;
    VTreeViewItemHandle fNotDelivered = nullptr;
    VTreeViewItemHandle fNotPaid = nullptr;
    std::vector<VString> fNames;  // that it shows
    bool fShowsPaid = true;
    bool fIsReading = false;
};
