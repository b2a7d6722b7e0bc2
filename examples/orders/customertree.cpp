#include "customertree.h"

#include <utility>

#include "commctrl.h"
#include "options.h"
#include "vwindowevent.h"
#include "winuser.h"

CustomerTree::CustomerTree(VQuery& orders, RecordList& list) : fOrders(orders), fList(list) {
    SetStyle(GetDefaultStyle() | TVS_HASBUTTONS | TVS_LINESATROOT | TVS_SHOWSELALWAYS | WS_TABSTOP);
    SetEventHandler(SelectChangingEvent, this, &CustomerTree::Leaving);
    SetEventHandler(SelectEvent, this, &CustomerTree::Selected);
}

bool CustomerTree::Create(VWindow* parent) {
    if (!VTreeView::Create(parent))
        return false;
    fCustomers = Add("Customers");
    const VTreeViewItemHandle toDo = Add("To do");
    fNotDelivered = Add("Deliver", toDo);
    fNotPaid = Add("Collect payment", toDo);
    Expand(toDo);
    ReadCustomers();
    return true;
}

void CustomerTree::ReadCustomers() {
    std::vector<VString> names;
    VQuery query(fOrders.GetTransactionObject());
    query.SetSQL("select name from customers order by languagekey(name)");
    if (!query.Open())
        return;
    while (query.MoveNext())
        names.push_back(query[1].GetValue().GetCHAR());
    if (names == fNames)
        return;
    fNames = names;

    fIsReading = true;
    const VString name = GetCustomer();
    while (const VTreeViewItemHandle item = Retrieve(fCustomers, TVGN_CHILD))
        Delete(item);
    for (const VString& customer : names)
        Add(customer, fCustomers);
    if (!name.GetEmpty())
        SelectCustomer(name);
    Expand(fCustomers);
    fIsReading = false;
    if (GetCustomer() != name)  // who isn't there any more
        ShowOrders(fCustomers);
}

VString CustomerTree::GetCustomer() const {
    const VTreeViewItemHandle item = GetSelectedItem();
    return item && Retrieve(item, TVGN_PARENT) == fCustomers ? GetText(item) : VString();
}

VString CustomerTree::GetTitle() const {
    const VTreeViewItemHandle item = GetSelectedItem();
    if (const VString customer = GetCustomer(); !customer.GetEmpty())
        return "Orders of " + customer;
    return !item                   ? "Orders found"
           : item == fNotDelivered ? "Orders to deliver"
           : item == fNotPaid      ? "Orders to be paid"
           : fShowsPaid            ? "All orders"
                                   : "Unpaid orders";
}

void CustomerTree::Select(int orders) {
    SetSelectedItem(orders == Options::kNotDelivered ? fNotDelivered
                    : orders == Options::kNotPaid    ? fNotPaid
                                                     : fCustomers);
}

void CustomerTree::SetShowsPaid(bool showsPaid) {
    const VTreeViewItemHandle item = GetSelectedItem();
    if (std::exchange(fShowsPaid, showsPaid) != showsPaid && item)
        ShowOrders(item);
}

void CustomerTree::SelectCustomer(const VString& name) {
    VTreeViewItemHandle item = Retrieve(fCustomers, TVGN_CHILD);
    while (item && GetText(item) != name)
        item = Retrieve(item, TVGN_NEXT);
    SetSelectedItem(item ? item : fCustomers);
}

void CustomerTree::SelectNone() {
    fIsReading = true;
    SetSelectedItem(nullptr);
    fIsReading = false;
}

// What was changed in an order is saved first, or the person stays there to correct it.
bool CustomerTree::Leaving(VObject*, VTreeViewEventData* data) {
    data->result = !fIsReading && fOrders.GetRowChanged() && !fOrders.Update();
    return data->result;
}

bool CustomerTree::Selected(VObject*, VTreeViewEventData* data) {
    if (!fIsReading)
        ShowOrders(data->item);
    return false;
}

void CustomerTree::ShowOrders(VTreeViewItemHandle item) {
    const VString paid = item == fNotPaid || !fShowsPaid ? "paid = 0" : "true";
    if (Retrieve(item, TVGN_PARENT) == fCustomers)
        fList.Choose(paid + " and customer = ?", {GetText(item)});
    else
        fList.Choose(item == fNotDelivered ? paid + " and delivered = 0" : paid);
}
