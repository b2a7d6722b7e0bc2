// A document: the customers of a town on the left, and on the right their orders above some notes.
// Bars between them can be dragged.
#pragma once

#include "vdocking.h"
#include "vlistview.h"
#include "vmdi.h"
#include "vtextbox.h"
#include "vtreeview.h"

class CustomerForm : public VMDIChild {
    VCLASS(CustomerForm, VMDIChild)
public:
    CustomerForm(VMDIParent& frame, const char* town);

private:
    bool Arrange(VWindow*, VEventData*);
    bool Ended(VWindow*, VEventData*);

    VTreeView fCustomers;
    VListView fOrders;
    VTextBox fNotes;
    VVSplitBar fUprightBar;
    VHSplitBar fLevelBar;
};
