#include "orderfields.h"

#include "commands.h"
#include "company.h"
#include "localforms.h"
#include "vwindowevent.h"
#include "winuser.h"

OrderFields::OrderFields(VQuery& orders)
    : RecordFields(orders), fCustomers(orders.GetTransactionObject()) {
    AddFields(kOrderFields,
              {{fCustomer, "Who has ordered; a new name is a new customer"},
               {fDay, "The day of the order"},
               {fAmount, "The order's amount without tax"},
               {fNotes, "Ctrl+B, Ctrl+I and Ctrl+U make text bold, italic and underlined"},
               {fPaid, "Whether the money has come"},
               {fDelivered, "Whether all has been brought to the customer"},
               {fCash, "Paid when the order is delivered"},
               {fInvoice, "Paid within 30 days"},
               {fDebit, "Taken from the customer's account"}});
    fCustomer.SetEventHandler(DropDownEvent, this, &OrderFields::ReadCustomers);
    fCustomer.SetEventHandler(LostFocusEvent, this, &OrderFields::CustomerLeft);
}

void OrderFields::Bind() {
    TakeDays(fDay);
    TakeAmounts(fAmount);
    fNotes.SetAutomaticEscapeHandling(true);
    fCustomers.SetSQL("select name from customers order by languagekey(name)");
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
    fGiven = customer;
    fCustomer.DataFetchLookupItems();
    fCustomer.SetText(customer);
    fDay.SetText(ShowDay(GetToday()));
    ChoosePayment(customer);
    fCustomer.SetFocus();
}

VString OrderFields::GetPayment(const VString& customer) const {
    const VString payment =
        Ask(*fRecords.GetTransactionObject(), "select payment from customers where name = ?",
            {FindName(*fRecords.GetTransactionObject(), customer)})
            .GetCHAR();
    return payment.GetEmpty() ? "invoice" : payment;
}

void OrderFields::ChoosePayment(const VString& customer) {
    fPaying = customer;
    const VString payment = GetPayment(customer);
    (payment == "cash" ? fCash : payment == "debit" ? fDebit : fInvoice).SetChecked(true);
}

// The name was typed or chosen.
bool OrderFields::CustomerLeft(VObject*, VEventData*) {
    const VString customer = fCustomer.GetText().Strip();
    if (fRecords.GetEditMode() == VDSEditMode::Adding && customer != fPaying)
        ChoosePayment(customer);
    return false;
}

// The copy is stored at once, since its articles need its number.
void OrderFields::Copy() {
    if (!Save())
        return;
    const long original = fRecords["Number"].GetValue().GetSLONG();
    if (!fRecords.Add(true, true))
        return;
    fRecords["Number"].SetValue(VDataValue());
    fPaying = GetValue("Customer");
    fDay.SetText(ShowDay(GetToday()));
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
    const VString customer = GetValue("Customer");
    return (customer.GetEmpty() || customer == fGiven) && GetValue("Amount").GetEmpty() &&
           GetValue("Notes").GetEmpty();
}

bool OrderFields::Check() {
    if (GetValue("Customer").GetEmpty())
        return Refuse(fCustomer, "Who has ordered?");
    const VString day = GetValue("Day");
    if (day.GetEmpty())
        return Refuse(fDay, "When was it ordered?");
    if (DATE_STRUCT date; !VDataValue(day).GetDATE(date))
        return Tell("There is no such day."), false;  // it stands in the list
    if (GetValue("Amount").GetEmpty()) {
        if (fNeedsAmount)
            return Refuse(fAmount, "How much does it cost?");
        fRecords["Amount"].SetValue(0);
    }
    UseKnownName();
    return true;
}

bool OrderFields::SaveWithoutAmount() {
    fNeedsAmount = false;
    const bool isSaved = Save();
    fNeedsAmount = true;
    return isSaved;
}

// Other letter case or blanks don't make a new customer.
void OrderFields::UseKnownName() {
    const VString name = GetValue("Customer");
    const VString known = FindName(*fRecords.GetTransactionObject(), name);
    fRecords["Customer"].SetValue(known.GetEmpty() ? name : known);
    const bool isTyping = ::IsChild(fCustomer.GetHandle(), GetFocusWindowHandle());
    if (fRecords.GetEditMode() == VDSEditMode::Adding && isTyping && name != fPaying)
        fRecords["Payment"].SetValue(GetPayment(name));
}
