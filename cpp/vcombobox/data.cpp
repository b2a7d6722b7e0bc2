#include "vcombobox/data.h"

#include "vstring.h"

bool VComboBox::Binding::Show(const VDataValue* value) {
    const VEventGenerator::Guard lives(fCombo);
    LookupBinding::Show(value);
    if (!lives)
        return true;
    if (fCombo.GetSelected() >= 0) {
        fCombo.SetEditSelection(VRange(0, 0));  // the next letter would replace all of it
        return true;
    }
    VString text = value ? value->GetCHAR() : VString();
    if (value && VWindow::GetFocusWindowHandle() == fCombo.fField.window)
        text = KeepTyped(text, value->GetColumnType());
    fCombo.SetText(text);
    return !lives || !fCombo.fField.window || fCombo.GetText() == text;
}

// A list that closes without a choice leaves what was typed.
void VComboBox::Binding::NoteChoice() {
    const bool isTyped = fCombo.fField.window && fCombo.GetSelected() < 0;
    if (isTyped && fCombo.GetText() != GetTarget().GetSourceValue().GetCHAR())
        NoteEdit();
    else
        LookupBinding::NoteChoice();
}

// What stands in the field counts: it may have been typed after something was chosen.
bool VComboBox::Binding::Write() {
    const VString text = fCombo.GetText();
    int chosen = fCombo.GetSelected();
    if (chosen < 0 || fCombo.GetText(chosen) != text)
        chosen = fCombo.Find(text, -1, true);
    return GetTarget().SetSourceValue(chosen < 0 ? VDataValue(text) : GetValue(chosen));
}

bool VComboBox::AllocLookup() {
    if (!fLookup)
        fLookup = std::make_unique<Binding>(*this);
    return true;
}
