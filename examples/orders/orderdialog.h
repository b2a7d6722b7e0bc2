// Asks the person for the values of an order.
#pragma once

#include "vcontrol.h"
#include "vdialog.h"
#include "vquery.h"

class OrderDialog : public VDialog {
    VCLASS(OrderDialog, VDialog)
public:
    // The query stands on the order, or adds one.
    OrderDialog(VWindow* owner, VQuery& order);

    // Whether the order has been saved.
    bool Ask();

private:
    bool ShowValues(VWindow*, VCreateEventData*);
    bool Save(VObject*, VEventData*);

    VQuery& fOrder;
    struct Field {
        const char* Column;
        const char* Help;
        VControl Control;
    };
    Field fFields[3] = {{"Customer", "Who has ordered", {}},
                        {"Day", "Year, month and day, as in 1998-03-10", {}},
                        {"Amount", "Without tax", {}}};
};
