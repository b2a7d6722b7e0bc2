// The fields of a customer. SelectEvent asks for his orders.
#pragma once

#include "recordfields.h"
#include "vcheckbox.h"
#include "vtextbox.h"

class CustomerFields : public RecordFields {
    VCLASS(CustomerFields, RecordFields)
public:
    explicit CustomerFields(VQuery& customers);

    void New() override;

private:
    void Bind() override;
    VString GetDescription() const override;
    bool Check() override;
    bool IsBlank() const override;

    bool OrdersPressed(VObject*, VEventData*) { return CallEventHandler(SelectEvent, this); }

    VTextBox fName, fContact, fStreet, fTown, fPhone;
    VOptionButton fCash, fInvoice, fDebit;
    VCommandButton fOrders;
};
