// The fields of the record on which a query stands. They save what was typed when the query leaves
// the record, and say what can't be saved. UpdateEvent tells that the person has left a field, and
// ChangeEvent that a record was deleted or isn't being edited any more.
#pragma once

#include <initializer_list>
#include <utility>
#include <vector>

#include "scrollingdialog.h"
#include "vbutton.h"
#include "vcheckbox.h"
#include "vdatatarget.h"
#include "vquery.h"

class RecordFields : public ScrollingDialog {
    VCLASS(RecordFields, ScrollingDialog)
public:
    virtual void New() = 0;
    bool HasChanges();
    bool Save();    // true as well when there is nothing to do
    void Undo();    // asks before it gives up a new record
    void Delete();  // asks before it does so

    // Handles the errors of the record's query, and of those for what belongs to it.
    bool TellError(VObject* source, VDatabaseErrorEventData* data);

    void FocusFirst();

protected:
    explicit RecordFields(VQuery& records);

    // To be called by the constructor of the derived class. The dialog has these fields from an ID
    // on, and then the buttons Save, Undo and Delete.
    struct Field {
        VControl& Control;
        const char* Hint;
    };
    void AddFields(unsigned int id, std::initializer_list<Field> fields);

    // Binds the fields to their columns, once the window is there.
    virtual void Bind() = 0;
    template <class Control>
    void BindTo(Control& control, const char* column) {
        fBound.emplace_back(column, &control);
        control.SetDataColumns(column);
        control.SetDataSource(&fRecords);
    }
    void BindTo(VOptionButton& option, const char* column, const char* value) {
        option.SetDataValueChecked(value);
        BindTo(option, column);
    }

    // "order 12 of Harbour Inn"
    virtual VString GetDescription() const = 0;

    // Looks at the values that were typed before they are saved; false, after Refuse, when one of
    // them is wrong.
    virtual bool Check() = 0;
    // Whether nothing was typed into a new record, which is given up then.
    virtual bool IsBlank() const = 0;
    template <class Control>
    bool Refuse(Control& field, const VString& reason) {
        Tell(reason);
        field.SetFocus();
        field.SetEditSelection(VRange(0, -1));  // what the person types next replaces it
        return false;
    }

    void Tell(const VString& reason);

    VString GetValue(const char* column) const {
        return fRecords[column].GetValue().GetCHAR().Strip();
    }

    VQuery& fRecords;

private:
    void Add(VControl& control, unsigned int id, const char* hint);
    void Enter(HWND field);

    bool Created(VWindow*, VEventData*);
    bool ShowHint(VWindow* field, VFocusEventData*);
    bool FieldLeft(VWindow*, VFocusEventData*);
    bool SavePressed(VObject*, VEventData*) { return Save(), true; }
    bool UndoPressed(VObject*, VEventData*) { return Undo(), true; }
    bool DeletePressed(VObject*, VEventData*) { return Delete(), true; }
    bool StateChanged(VObject*, VDataAvailableEventData*);
    bool Validate(VObject*, VValidateDataEventData* data);
    bool Correct(const VString& column);

    VDataTarget fState{this, VDataTargetType::Navigator};
    VControl* fFirst = nullptr;
    std::vector<std::pair<VString, VControl*>> fBound;  // to the columns
    bool fWasEditing = false;
    VCommandButton fSave, fUndo, fDelete;
};
