// The fields of the order on which a query stands. They save what was typed when the query leaves
// the order, and say what can't be saved. ChangeEvent tells that an order was saved or deleted.
#pragma once

#include "notesbox.h"
#include "vbutton.h"
#include "vcheckbox.h"
#include "vcombobox.h"
#include "vdatatarget.h"
#include "vdialog.h"
#include "vquery.h"
#include "vtextbox.h"

class OrderFields : public VModelessDialog {
    VCLASS(OrderFields, VModelessDialog)
public:
    explicit OrderFields(VQuery& orders);

    // Whether there is something to be saved.
    bool GetChanged() const { return fOrders.GetRowChanged(); }

    void New();
    void Copy();
    bool Save();  // true as well when there is nothing to do
    void Undo();
    void Delete();  // asks before it does so

    void FocusFirst() { fCustomer.SetFocus(); }

private:
    bool Bind(VWindow*, VEventData*);
    bool ReadCustomers(VObject*, VEventData*);
    bool ShowHint(VWindow* field, VFocusEventData*);
    bool ClearHint(VWindow*, VFocusEventData*);
    bool SavePressed(VObject*, VEventData*) { return Save(), true; }
    bool UndoPressed(VObject*, VEventData*) { return Undo(), true; }
    bool DeletePressed(VObject*, VEventData*) { return Delete(), true; }

    bool StateChanged(VObject*, VDataAvailableEventData*);
    bool Check(VObject*, VValidateDataEventData* data);
    bool TellError(VObject*, VDatabaseErrorEventData* data);
    template <class Field>
    void Refuse(Field& field, const VString& reason);

    VQuery& fOrders;
    VQuery fCustomers;
    VDataTarget fState{this, VDataTargetType::Navigator};
    bool fWasEditing = false;

    VComboBox fCustomer;
    VTextBox fDay, fAmount;
    NotesBox fNotes;
    VCheckBox fPaid, fDelivered;
    VOptionButton fCash, fInvoice, fDebit;
    VCommandButton fSave, fUndo, fDelete;
};
