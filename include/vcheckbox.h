// Check boxes and option buttons.
//
//     VCheckBox paid;
//     paid.Create(this, VRect(10, 40, 80, 18), "&Paid");
//     paid.SetDataColumns("Paid");
//     paid.SetDataSource(&orders);  // shows whether the order is paid from now on, and stores it
//
// Of the option buttons of a group only one is checked. A group begins with a control that has
// WS_GROUP.
#pragma once

#include <memory>

#include "vbutton.h"

#pragma GCC visibility push(default)

class VDataTargetBoolCell;

// What both have in common. A state is 0 for unchecked, 1 for checked, and 2 for neither, which
// only boxes with the style BS_3STATE or BS_AUTO3STATE can have. Whatever changes it by the
// person or by these operations is written to the data source.
class VStateButton : public VButton {
public:
    ~VStateButton() override;

    // With `full` the result also tells whether it is pressed, BST_PUSHED, and has the focus,
    // BST_FOCUS.
    unsigned long GetState(bool full = false) const;
    bool SetState(unsigned long state);
    bool GetChecked() const;
    // Goes on to the next state, and returns it.
    unsigned long Toggle();

    // Shows a column of the source's current row, by the text that the column has when the button
    // is checked: "1" unless another one is set. Without a source null, and without columns the
    // null string.
    using VControl::GetDataColumns, VControl::SetDataColumns;
    using VControl::GetDataSource, VControl::SetDataSource;
    VString GetDataValueChecked() const;
    bool SetDataValueChecked(const VString& text);

    // Makes the control's data target when there is none yet.
    bool AllocDTCell();

    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool AutoSize() override;

protected:
    VStateButton();

    // Null until there is a data target.
    VDataTargetBoolCell* GetCell() const;

private:
    class Binding;

    bool MakeBinding() override { return AllocDTCell(); }

    // Whether no other one of its group is checked beside it.
    virtual bool IsExclusive() const { return false; }

    std::unique_ptr<Binding> fBinding;
};

class VCheckBox : public VStateButton {
    VCLASS(VCheckBox, VStateButton)
public:
    bool SetChecked(bool checked);

    // What the column has when the box isn't checked, "0" at first. Any other text is neither.
    VString GetDataValueUnchecked() const;
    bool SetDataValueUnchecked(const VString& text);

    // The application's variables for the state, and for whether it is checked.
    bool SetFDXDataSource(unsigned long* state);
    bool SetFDXDataSource(bool* checked);

    VStyle GetDefaultStyle() const override;
    bool FDXIn() override;
    bool FDXOut() override;

private:
    unsigned long* fState = nullptr;
    bool* fChecked = nullptr;
};

class VOptionButton : public VStateButton {
    VCLASS(VOptionButton, VStateButton)
public:
    bool SetChecked(bool checked, bool uncheckOthers = true);

    // Checks this one among the buttons with these IDs.
    bool CheckGroup(unsigned int firstID, unsigned int lastID);

    // The checked one of the group; null and 0 when there is none.
    VOptionButton* WhichChecked();
    int WhichCheckedID();

    // The application's variable, and the value that it has when this button is checked. All
    // buttons of a group can share one.
    bool SetFDXDataSource(unsigned long* variable, unsigned long value);

    VStyle GetDefaultStyle() const override;
    bool FDXIn() override;
    bool FDXOut() override;

private:
    bool IsExclusive() const override { return true; }

    unsigned long* fVariable = nullptr;
    unsigned long fValue = 1;
};

#pragma GCC visibility pop
