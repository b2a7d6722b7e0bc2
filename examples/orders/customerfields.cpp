#include "customerfields.h"

#include "commands.h"
#include "company.h"

CustomerFields::CustomerFields(VQuery& customers) : RecordFields(customers) {
    AddFields(kCustomerFields, {{fName, "The orders get a new name as well"},
                                {fContact, "Who answers questions about orders"},
                                {fStreet, "Where orders are delivered"},
                                {fTown, "The part of the town, or another one"},
                                {fPhone, "Where the contact is called"},
                                {fCash, "Pays when an order is delivered"},
                                {fInvoice, "Pays within 30 days"},
                                {fDebit, "Lets us take the money from an account"},
                                {fOrders, "Shows what the customer has ordered (Ctrl+O)"}});
    fOrders.SetEventHandler(ClickEvent, this, &CustomerFields::OrdersPressed);
}

void CustomerFields::Bind() {
    BindTo(fName, "Name");
    BindTo(fContact, "Contact");
    BindTo(fStreet, "Street");
    BindTo(fTown, "Town");
    BindTo(fPhone, "Phone");
    BindTo(fCash, "Payment", "cash");
    BindTo(fInvoice, "Payment", "invoice");
    BindTo(fDebit, "Payment", "debit");
}

void CustomerFields::New() {
    if (!Save() || !fRecords.Add(false, true))
        return;
    fInvoice.SetChecked(true);
    fName.SetFocus();
}

VString CustomerFields::GetDescription() const {
    return "customer " + GetValue("Name");
}

bool CustomerFields::IsBlank() const {
    for (const char* column : {"Name", "Contact", "Street", "Town", "Phone"})
        if (!GetValue(column).GetEmpty())
            return false;
    return true;
}

bool CustomerFields::Check() {
    const VString name = GetValue("Name");
    if (name.GetEmpty())
        return Refuse(fName, "What is the customer's name?");
    const long number = fRecords["Number"].GetValue().GetSLONG();
    return FindName(*fRecords.GetTransactionObject(), name, number).GetEmpty() ||
           Refuse(fName, "There is a customer of this name already.");
}
