// How a combo box shows a column: by the choice that stands for its value, or else by the value.
#pragma once

#include "vcombobox.h"
#include "vcontrol/lookupbinding.h"

class VComboBox::Binding : public LookupBinding {
public:
    explicit Binding(VComboBox& box) : LookupBinding(box), fCombo(box) {}

    void NoteChoice() override;

private:
    bool Show(const VDataValue* value) override;
    bool Write() override;
    VRange GetSelection() const override {
        return GetSelectionFor(fCombo.fField.window, fCombo.GetEditSelection());
    }
    void SetSelection(const VRange& selection) override { fCombo.SetEditSelection(selection); }

    VComboBox& fCombo;
};
