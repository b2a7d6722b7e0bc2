// The fields of an order.
#pragma once

#include "notesbox.h"
#include "recordfields.h"
#include "vcheckbox.h"
#include "vcombobox.h"
#include "vmaskedtextbox.h"

class OrderFields : public RecordFields {
    VCLASS(OrderFields, RecordFields)
public:
    explicit OrderFields(VQuery& orders);

    void New() override { New(""); }
    // Of a customer, who pays as he usually does.
    void New(const VString& customer);
    // The same articles for the same customer today, still to be paid and delivered.
    void Copy();

    // Stores an order whose amount may follow, as that of its articles.
    bool SaveWithoutAmount();

    NotesBox& GetNotes() { return fNotes; }

private:
    void Bind() override;
    VString GetDescription() const override;
    bool Check() override;
    bool IsBlank() const override;
    void UseKnownName();

    VString GetPayment(const VString& customer) const;
    void ChoosePayment(const VString& customer);

    bool ReadCustomers(VObject*, VEventData*);
    bool CustomerLeft(VObject*, VEventData*);

    VQuery fCustomers;
    VString fGiven;   // the customer with whom a new order begins
    VString fPaying;  // the one whose usual payment it has
    bool fNeedsAmount = true;
    VComboBox fCustomer;
    VMaskedTextBox fDay, fAmount;
    NotesBox fNotes;
    VCheckBox fPaid, fDelivered;
    VOptionButton fCash, fInvoice, fDebit;
};
