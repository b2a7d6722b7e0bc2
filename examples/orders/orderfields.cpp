#include "orderfields.h"

#include "commands.h"
#include "company.h"
#include "vwindowevent.h"

OrderFields::OrderFields(VQuery& orders)
    : RecordFields(orders), fCustomers(orders.GetTransactionObject()) {
    AddFields(kOrderFields,
              {{fCustomer, "Who has ordered; a new name is a new customer"},
               {fDay, "Year, month and day, as in 1998-03-10"},
               {fAmount, "The order's amount without tax"},
               {fNotes, "Ctrl+B, Ctrl+I and Ctrl+U make text bold, italic and underlined"},
               {fPaid, "Whether the money has come"},
               {fDelivered, "Whether all has been brought to the customer"},
               {fCash, "Paid when the order is delivered"},
               {fInvoice, "Paid within 30 days"},
               {fDebit, "Taken from the customer's account"}});
    fCustomer.SetEventHandler(DropDownEvent, this, &OrderFields::ReadCustomers);
}

void OrderFields::Bind() {
    fCustomers.SetSQL("select name from customers order by name");
    fCustomer.SetDataLookupColumns("Name");
    fCustomer.SetDataLookupSource(&fCustomers);

    BindTo(fCustomer, "Customer");
    BindTo(fDay, "Day");
    BindTo(fAmount, "Amount");
    BindTo(fNotes, "Notes");
    BindTo(fPaid, "Paid");
    BindTo(fDelivered, "Delivered");
    BindTo(fCash, "Payment", "cash");
    BindTo(fInvoice, "Payment", "invoice");
    BindTo(fDebit, "Payment", "debit");
}

// There may be new ones.
bool OrderFields::ReadCustomers(VObject*, VEventData*) {
    fCustomer.DataFetchLookupItems();
    return false;
}

void OrderFields::New(const VString& customer) {
    if (!Save() || !fRecords.Add(false, true))
        return;
    fCustomer.SetText(customer);
    fDay.SetText(GetToday());
    const VString payment = Ask(*fRecords.GetTransactionObject(),
                                "select payment from customers where name = ?", {customer})
                                .GetCHAR();
    (payment == "cash" ? fCash : payment == "debit" ? fDebit : fInvoice).SetChecked(true);
    fCustomer.SetFocus();
}

// The copy is stored at once, since its articles need its number.
void OrderFields::Copy() {
    if (!Save())
        return;
    const long original = fRecords["Number"].GetValue().GetSLONG();
    if (!fRecords.Add(true, true))
        return;
    fRecords["Number"].SetValue(VDataValue());
    fDay.SetText(GetToday());
    fPaid.SetChecked(false);
    fDelivered.SetChecked(false);
    if (!Save())
        return;
    VQuery articles(fRecords.GetTransactionObject());
    articles.SetParameter(1, fRecords["Number"].GetValue().GetSLONG());
    articles.SetParameter(2, original);
    articles.Execute("insert into lines (ordernumber, quantity, article, price) "
                     "select ?, quantity, article, price from lines where ordernumber = ?");
    fCustomer.SetFocus();
}

VString OrderFields::GetDescription() const {
    VString description;
    description.Sprintf("order %ld of %s", fRecords["Number"].GetValue().GetSLONG(),
                        GetValue("Customer").GetAnsiText());
    return description;
}

bool OrderFields::IsBlank() const {
    return GetValue("Customer").GetEmpty() && GetValue("Amount").GetEmpty();
}

bool OrderFields::Check() {
    const VString day = GetValue("Day"), amount = GetValue("Amount");
    DATE_STRUCT date;
    double number;
    if (GetValue("Customer").GetEmpty())
        return Refuse(fCustomer, "Who has ordered?");
    if (day.GetEmpty())
        return Refuse(fDay, "When was it ordered?");
    if (!VDataValue(day).GetDATE(date))
        return Refuse(fDay, "\"" + day +
                                "\" is no date. Year, month and day are wanted, as in 1998-03-10.");
    if (amount.GetEmpty())
        return Refuse(fAmount, "How much does it cost?");
    if (!VDataValue(amount).GetDOUBLE(number))
        return Refuse(fAmount,
                      "\"" + amount + "\" is no amount. A number is wanted, as in 120.50.");
    UseKnownName();
    return true;
}

// Other letter case or blanks don't make a new customer.
void OrderFields::UseKnownName() {
    const VString name = GetValue("Customer");
    const VString known =
        Ask(*fRecords.GetTransactionObject(), "select name from customers where name = ?", {name})
            .GetCHAR();
    fRecords["Customer"].SetValue(known.GetEmpty() ? name : known);
}
