// The column of a masked field.
#include "mask.h"
#include "sqlext.h"
#include "vtextbox/textbinding.h"

void VMaskedTextBox::SetColumnType(int type) {
    if (std::exchange(fColumnType, type) != type)
        SetNewPromptStr(fInputMask);
}

VString VMaskedTextBox::GetValue() const {
    return IsOther() ? VString("") : fMask->GetValue(GetMasked());
}

VString VMaskedTextBox::GetRefusedText() const {
    return fMask->GetRefusedText(GetMasked());
}

bool VMaskedTextBox::SetValue(const VString& value) {
    const VString shown = fMask->ShowValue(value);
    return !shown.GetEmpty() && SetText(shown);
}

bool VMaskedTextBox::HasAllOf(const VString& text) const {
    return fMask->HasAllOf(text, GetMasked());
}

VString VMaskedTextBox::GetColumnText(bool hasLiterals) const {
    const Letters shown = GetAligned();
    return ToText(hasLiterals ? fMask->GetRead(shown) : fMask->GetStored(shown));
}

class VMaskedTextBox::Binding : public TextBinding {
public:
    explicit Binding(VMaskedTextBox& box) : TextBinding(box), fBox(box) {}

private:
    bool Show(const VDataValue* value) override {
        const VString text = value ? value->GetCHAR() : VString();
        const VEventGenerator::Guard lives(fBox);
        fWritten = VString();
        fIsRefused = false;
        bool isWhole;
        if (!HasValues() || text.GetEmpty()) {
            isWhole = TextBinding::Show(value);
            if (!lives)
                return true;
            fHasLiterals = !isWhole && fBox.GetColumnText(true) == text && VDVIsWhole(text);
            isWhole |= fHasLiterals;
        } else {
            if (!fBox.SetValue(text) && lives)
                fBox.SetText("");
            isWhole = !lives || fBox.HasAllOf(text);
        }
        if (isWhole)
            return true;
        // The part that fits would be another value.
        fBox.fUnfitting = fBox.fMask->ShowWhole(text);
        fBox.ShowInPlace(fBox.GetMaskedText());
        return false;
    }

    // What can't be read as a value of its column is none, and not an empty one.
    bool Write() override {
        const bool hasValues = HasValues();
        const VString value = hasValues ? fBox.GetValue() : fBox.GetColumnText(fHasLiterals);
        fIsRefused =
            fBox.IsOther() || (hasValues && value.GetEmpty() && !fBox.GetText().GetEmpty());
        const VEventGenerator::Guard lives(fBox);
        if (fIsRefused || !GetTarget().SetSourceValue(value))
            return false;
        if (lives)
            fWritten = GetTarget().GetSourceValue().GetCHAR();
        return true;
    }

    // Half a date stays where it is, and numbers are typed from the left.
    bool IsGoingOn(const VDataValue& value) override {
        return fIsRefused ||
               (fBox.GetFocus() && !fWritten.GetEmpty() && value.GetCHAR() == fWritten);
    }

    bool HasValues() {
        const VDataSource* source = GetDataSource();
        fBox.SetColumnType(source ? source->GetColumn(GetDataColumns()).GetType() : SQL_CHAR);
        return fBox.fMask->HasValues();
    }

    VMaskedTextBox& fBox;
    bool fHasLiterals = false;  // the row's text, which is to keep them
    bool fIsRefused = false;    // what was typed, when the source has asked for it
    VString fWritten;           // what the source has got otherwise
};

bool VMaskedTextBox::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}
