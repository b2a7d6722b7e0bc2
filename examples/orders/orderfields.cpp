#include "orderfields.h"

#include <utility>

#include "commands.h"
#include "vapplication.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "winuser.h"

OrderFields::OrderFields(VQuery& orders)
    : fOrders(orders), fCustomers(orders.GetTransactionObject()) {
    const struct {
        VControl& Control;
        const char* Hint;
    } controls[] = {
        {fCustomer, "Who has ordered; a new name is a new customer"},
        {fDay, "Year, month and day, as in 1998-03-10"},
        {fAmount, "The order's amount without tax"},
        {fNotes, "Ctrl+B, Ctrl+I and Ctrl+U make text bold, italic and underlined"},
        {fPaid, "Whether the money has come"},
        {fDelivered, "Whether all has been brought to the customer"},
        {fCash, "Paid when the order is delivered"},
        {fInvoice, "Paid within 30 days"},
        {fDebit, "Taken from the customer's account"},
        {fSave, "Saves what was changed (Enter)"},
        {fUndo, "Gives up what was changed (Esc)"},
        {fDelete, "Takes the order out of the books"},
    };
    unsigned int id = kOrderFields;
    for (const auto& [control, hint] : controls) {
        control.SetWindowID(id++);
        AddControl(&control);
        control.SetToolTipText(hint);
        control.SetEventHandler(GotFocusEvent, this, &OrderFields::ShowHint);
        control.SetEventHandler(LostFocusEvent, this, &OrderFields::ClearHint);
    }
    SetOKButton(&fSave);
    SetCancelButton(&fUndo);
    SetEventHandler(CreateEvent, this, &OrderFields::Bind);
    SetEventHandler(DataAvailableEvent, this, &OrderFields::StateChanged);
    fCustomer.SetEventHandler(DropDownEvent, this, &OrderFields::ReadCustomers);
    fSave.SetEventHandler(ClickEvent, this, &OrderFields::SavePressed);
    fUndo.SetEventHandler(ClickEvent, this, &OrderFields::UndoPressed);
    fDelete.SetEventHandler(ClickEvent, this, &OrderFields::DeletePressed);
    fOrders.SetEventHandler(ValidateDataEvent, this, &OrderFields::Check);
    fOrders.SetEventHandler(DatabaseErrorEvent, this, &OrderFields::TellError);
}

template <class Control>
static void BindTo(VQuery& source, Control& control, const char* column) {
    control.SetDataColumns(column);
    control.SetDataSource(&source);
}

bool OrderFields::Bind(VWindow*, VEventData*) {
    fCustomers.SetSQL("select distinct customer from orders order by customer");
    fCustomer.SetDataLookupColumns("Customer");
    fCustomer.SetDataLookupSource(&fCustomers);
    fCash.SetDataValueChecked("cash");
    fInvoice.SetDataValueChecked("invoice");
    fDebit.SetDataValueChecked("debit");

    BindTo(fOrders, fCustomer, "Customer");
    BindTo(fOrders, fDay, "Day");
    BindTo(fOrders, fAmount, "Amount");
    BindTo(fOrders, fNotes, "Notes");
    BindTo(fOrders, fPaid, "Paid");
    BindTo(fOrders, fDelivered, "Delivered");
    for (VOptionButton* option : {&fCash, &fInvoice, &fDebit})
        BindTo(fOrders, *option, "Payment");
    fState.SetDataSource(&fOrders);
    return false;
}

bool OrderFields::ShowHint(VWindow* field, VFocusEventData*) {
    if (auto* form = dynamic_cast<VForm*>(GetParent()))
        form->SetHintText(field->GetToolTipText());
    return false;
}

bool OrderFields::ClearHint(VWindow*, VFocusEventData*) {
    if (auto* form = dynamic_cast<VForm*>(GetParent()))
        form->SetHintText("");
    return false;
}

// There may be new ones.
bool OrderFields::ReadCustomers(VObject*, VEventData*) {
    fCustomer.DataFetchLookupItems();
    return false;
}

// --- What can be done with an order ---

void OrderFields::New() {
    if (!Save() || !fOrders.Add(false, true))
        return;
    const VTime now = VApplication::GetSystemTime();
    VString today;
    today.Sprintf("%04d-%02d-%02d", now.wYear, now.wMonth, now.wDay);
    fDay.SetText(today);
    fInvoice.SetChecked(true);
    fCustomer.SetFocus();
}

// The copy gets a number of its own, and is still to be paid and delivered.
void OrderFields::Copy() {
    if (!Save() || !fOrders.Add(true, true))
        return;
    fOrders["Number"].SetValue(VDataValue());
    fPaid.SetChecked(false);
    fDelivered.SetChecked(false);
    fCustomer.SetFocus();
}

bool OrderFields::Save() {
    const bool isNew = fOrders.GetEditMode() == VDSEditMode::Adding;
    if (fOrders.GetEditMode() == VDSEditMode::None)
        return true;
    if (!fOrders.Update())
        return fOrders.GetEditMode() == VDSEditMode::None;
    if (isNew)
        fOrders.MoveLast();
    return true;
}

void OrderFields::Undo() {
    fOrders.CancelUpdate();
}

void OrderFields::Delete() {
    if (fOrders.GetEditMode() != VDSEditMode::None || fOrders.GetEmpty())
        return;
    const long number = fOrders["Number"].GetValue().GetSLONG();
    const VMessageBoxReturn answer = VMessageBox::Messagef(
        this, VMessageBoxLevel::Question, VMessageBoxButton::YesNo, "Orders",
        "Delete order %ld of %s?", number, fOrders["Customer"].GetValue().GetCHAR().GetAnsiText());
    if (answer != VMessageBoxReturn::Yes || !fOrders.Delete())
        return;
    VQuery lines(fOrders.GetTransactionObject());
    lines.SetParameter(1, number);
    lines.Execute("delete from lines where ordernumber = ?");
    CallEventHandler(ChangeEvent, this);
}

// --- What the query tells ---

// A button that can't be pressed any more doesn't keep the focus.
bool OrderFields::StateChanged(VObject*, VDataAvailableEventData*) {
    const bool isEditing = fOrders.GetEditMode() != VDSEditMode::None;
    if (!isEditing && (fSave.GetFocus() || fUndo.GetFocus()))
        fCustomer.SetFocus();
    fSave.SetEnabled(isEditing);
    fUndo.SetEnabled(isEditing);
    fDelete.SetEnabled(!isEditing && !fOrders.GetEmpty());
    if (std::exchange(fWasEditing, isEditing) && !isEditing)
        CallEventHandler(ChangeEvent, this);
    return true;
}

// What the person types next replaces the wrong text.
template <class Field>
void OrderFields::Refuse(Field& field, const VString& reason) {
    VMessageBox::Message(this, VMessageBoxLevel::Warning, VMessageBoxButton::OK, "Orders",
                         reason.GetAnsiText());
    field.SetFocus();
    field.SetEditSelection(VRange(0, -1));
}

// Called before an order is saved, with the values that were typed.
bool OrderFields::Check(VObject*, VValidateDataEventData* data) {
    if (!data->Perform || data->Kind == data->kDelete)
        return false;
    const VString customer = fOrders["Customer"].GetValue().GetCHAR().Strip();
    const VString day = fOrders["Day"].GetValue().GetCHAR();
    const VString amount = fOrders["Amount"].GetValue().GetCHAR();
    DATE_STRUCT date;
    double number;
    data->Cancel = true;
    if (customer.GetEmpty() && amount.GetEmpty() && fOrders.GetEditMode() == VDSEditMode::Adding &&
        data->Kind != data->kInsert)
        data->Cancel = data->Perform = false;  // nothing was typed into the new order
    else if (customer.GetEmpty())
        Refuse(fCustomer, "Who has ordered?");
    else if (day.GetEmpty())
        Refuse(fDay, "When was it ordered?");
    else if (!VDataValue(day).GetDATE(date))
        Refuse(fDay,
               "\"" + day + "\" is no date. Year, month and day are wanted, as in 1998-03-10.");
    else if (amount.GetEmpty())
        Refuse(fAmount, "How much does it cost?");
    else if (!VDataValue(amount).GetDOUBLE(number))
        Refuse(fAmount, "\"" + amount + "\" is no amount. A number is wanted, as in 120.50.");
    else
        data->Cancel = false;
    return true;
}

bool OrderFields::TellError(VObject*, VDatabaseErrorEventData* data) {
    if (data->Warning)
        return false;
    const VDataError error = fOrders.GetErrorList()[0];
    const bool isConflict = error.GetSQLState() == "01001";
    VMessageBox::Message(this, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Orders",
                         isConflict
                             ? "Somebody else has changed this order.\nUndo shows it as it is now."
                             : error.GetErrorMessage().GetAnsiText());
    return true;
}
