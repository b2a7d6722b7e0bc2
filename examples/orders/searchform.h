// Finds orders while one types what they are to have. Enter keeps what was found, Escape shows all
// orders again.
#pragma once

#include "vdialog.h"
#include "vlabel.h"
#include "vquery.h"
#include "vtextbox.h"

class SearchForm : public VModelessDialog {
    VCLASS(SearchForm, VModelessDialog)
public:
    explicit SearchForm(VQuery& orders);

private:
    bool Find(VObject*, VEventData*);
    bool Accept(VObject*, VEventData*);
    bool GiveUp(VObject*, VEventData*);

    VQuery& fOrders;
    VTextBox fCustomer, fFirstDay, fLastDay, fLeast, fMost;
    VLabel fResult;
};
