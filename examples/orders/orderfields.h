// The fields of an order.
#pragma once

#include "notesbox.h"
#include "recordfields.h"
#include "vcheckbox.h"
#include "vcombobox.h"
#include "vtextbox.h"

class OrderFields : public RecordFields {
    VCLASS(OrderFields, RecordFields)
public:
    explicit OrderFields(VQuery& orders);

    void New() override { New(""); }
    // Of a customer, who pays as he usually does.
    void New(const VString& customer);
    // The same articles for the same customer today, still to be paid and delivered.
    void Copy();

    NotesBox& GetNotes() { return fNotes; }

private:
    void Bind() override;
    VString GetDescription() const override;
    bool Check() override;
    bool IsBlank() const override;
    void UseKnownName();

    bool ReadCustomers(VObject*, VEventData*);

    VQuery fCustomers;
    VComboBox fCustomer;
    VTextBox fDay, fAmount;
    NotesBox fNotes;
    VCheckBox fPaid, fDelivered;
    VOptionButton fCash, fInvoice, fDebit;
};
