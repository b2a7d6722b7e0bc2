// The orders as a list that the person moves through. SelectEvent tells that another one is
// selected.
#pragma once

#include <vector>

#include "vstring.h"
#include "vwindow.h"

struct Order {
    long Number = 0;
    VString Day;
    VString Customer;
    double Amount = 0;
};

class OrderList : public VWindow {
    VCLASS(OrderList, VWindow)
public:
    OrderList();

    // The selection stays where it is.
    void SetOrders(std::vector<Order> orders);

    // Null when there are none.
    const Order* GetSelected() const;
    void Select(int row);
    void SelectNumber(long number);
    // "Order 3 of 46"
    VString GetPlace() const;

private:
    bool Paint(VWindow*, VPaintEventData* data);
    bool Resized(VWindow*, VResizeEventData*);
    bool Scrolled(VWindow*, VScrollBarEventData* data);
    bool Pressed(VWindow*, VMouseEventData* data);
    bool KeyDown(VWindow*, VKeyPressEventData* data);
    bool FocusChanged(VWindow*, VFocusEventData*);

    int GetCount() const { return static_cast<int>(fOrders.size()); }
    int GetRowsInView() const;
    void ScrollTo(int row);

    std::vector<Order> fOrders;
    int fSelected = 0;
    int fTop = 0;  // the first row that can be seen
};
