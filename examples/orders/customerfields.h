// The fields of a customer.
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

    VTextBox fName, fContact, fStreet, fTown, fPhone;
    VOptionButton fCash, fInvoice, fDebit;
};
