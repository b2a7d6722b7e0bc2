// The main window: the list of orders, a menu with all that can be done with them, a toolbar with
// what is done often, and a status bar that tells what a command does.
#pragma once

#include "orderlist.h"
#include "vform.h"
#include "vmenu.h"
#include "vtoolbar.h"
#include "vtransaction.h"

class OrderForm : public VForm {
    VCLASS(OrderForm, VForm)
public:
    explicit OrderForm(VTransaction& company);

    void AdjustClientRectangle(VRect& area, bool move) override;

private:
    bool Resized(VWindow*, VResizeEventData* data);
    bool Selected(VObject*, VEventData*);
    bool New(VObject*, VEventData*);
    bool Edit(VObject*, VEventData*);
    bool Delete(VObject*, VEventData*);
    bool Print(VObject*, VEventData*);
    bool Exit(VObject*, VEventData*);
    bool About(VObject*, VEventData*);
    bool Pressed(VWindow*, VToolbarEventData* data);
    bool PointedAt(VWindow*, VMessageEventData* data);
    bool Ended(VWindow*, VEventData*);

    void MakeToolbar();
    void ReadOrders();
    bool FindSelected(VQuery& order);

    VTransaction& fCompany;
    VToolbar fToolbar;  // before the menu, whose end lays out the form once more
    VMenu fMenu;
    OrderList fList;
};
