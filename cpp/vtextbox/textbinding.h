#pragma once

#include "vcontrol/databinding.h"
#include "vdatavalue/character.h"
#include "vtextbox.h"

// Shows a column's value as the text of a field.
class TextBinding : public ValueBinding {
public:
    explicit TextBinding(VTextBox& box) : ValueBinding(box), fBox(box) {}

protected:
    bool Show(const VDataValue* value) override {
        VString text = value ? value->GetCHAR() : VString();
        if (value && fBox.GetFocus())
            text = KeepTyped(text, value->GetColumnType());
        const VEventGenerator::Guard lives(fBox);
        fBox.SetText(text);
        return !lives || (fBox.GetText() == text && VDVIsWhole(text));
    }
    bool Write() override { return GetTarget().SetSourceValue(fBox.GetText()); }

    VRange GetSelection() const override {
        return GetSelectionFor(fBox.GetHandle(), fBox.GetEditSelection());
    }
    void SetSelection(const VRange& selection) override {
        const VEventGenerator::Guard lives(fBox);
        fBox.SetEditSelection(selection);
        if (lives && fBox.GetFocus())
            fBox.ScrollCaret();
    }

    bool GetWritable() const override { return !fBox.GetReadOnly(); }
    void SetWritable(bool writable) override { fBox.SetReadOnly(!writable); }
    void Enable() override {
        const VEventGenerator::Guard lives(fBox);
        fBox.SetEnabled(true);
        if (lives && IsReadOnly())
            fBox.SetReadOnly(true);
    }

private:
    VTextBox& fBox;
};
