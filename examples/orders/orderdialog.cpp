#include "orderdialog.h"

#include "commands.h"
#include "vcolor.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "winuser.h"

OrderDialog::OrderDialog(VWindow* owner, VQuery& order) : VDialog(owner), fOrder(order) {
    int id = kCustomer;
    for (Field& field : fFields) {
        field.Control.SetWindowID(id++);
        field.Control.SetBackColor(VColorValue::Window);
        field.Control.SetToolTipText(field.Help);
        AddControl(&field.Control);
    }
    SetEventHandler(CreateEvent, this, &OrderDialog::ShowValues);
    SetEventHandler(OKEvent, this, &OrderDialog::Save);
    SetEventHandler(CancelEvent, this, &OrderDialog::CancelButtonCallback);
}

bool OrderDialog::Ask() {
    return Create(GetParent(), VResourceID("Order")) && GetReturnValue() == IDOK;
}

bool OrderDialog::ShowValues(VWindow*, VCreateEventData*) {
    for (Field& field : fFields) {
        const VDataValue value = fOrder[field.Column].GetValue();
        VString text = value.GetCHAR();
        if (value.GetType() == VDataType::DOUBLE)
            text.Sprintf("%.2f", value.GetDOUBLE());
        field.Control.SetText(text);
    }
    return false;
}

// The database says what it doesn't take, and the person can go on typing.
bool OrderDialog::Save(VObject*, VEventData*) {
    for (Field& field : fFields) {
        if (fOrder[field.Column].SetValue(field.Control.GetText()))
            continue;
        VMessageBox::Messagef(this, VMessageBoxLevel::Warning, VMessageBoxButton::OK, "Orders",
                              "\"%s\" can't be the order's %s.",
                              field.Control.GetText().GetAnsiText(), field.Column);
        field.Control.SetFocus();
        return true;
    }
    if (fOrder.Update())
        Dismiss(IDOK);
    else
        VMessageBox::Message(this, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Orders",
                             fOrder.GetErrorList()[0].GetErrorMessage().GetAnsiText());
    return true;
}
