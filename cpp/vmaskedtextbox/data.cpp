// The column of a masked field.
#include <memory>
#include <utility>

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

void VMaskedTextBox::NoteTyping() {
    fTyped = std::make_unique<Typing>(fTyping ? *fTyping : Typing{.filling = {GetMasked()}});
}

void VMaskedTextBox::ShowTyping() {
    if (!fTyped || !GetFocus())
        return;
    const Letters& typed = fTyped->filling.shown;
    const VString value = GetValue();
    const Letters shown = value.GetEmpty() ? fMask->PutAgain(typed, GetMasked()) : typed;
    if (value != fMask->GetValue(shown))
        return;
    // What a handler has corrected isn't typed anew with the next character.
    fTyping =
        fTyped->before.empty() || shown != typed ? nullptr : std::make_unique<Typing>(*fTyped);
    if (shown != GetMasked())
        ShowInPlace(ToText(shown));
}

class VMaskedTextBox::Binding : public TextBinding {
public:
    explicit Binding(VMaskedTextBox& box) : TextBinding(box), fMasked(box) {}

private:
    bool IsTyping() const override { return fMasked.IsTyping(); }
    void NoteTyping() override { fMasked.NoteTyping(); }
    void ShowTyping() override { fMasked.ShowTyping(); }

    bool Show(const VDataValue* value) override {
        const VString text = value ? value->GetCHAR() : VString();
        const VEventGenerator::Guard lives(fMasked);
        fIsRefused = false;
        bool isWhole;
        if (!HasValues() || text.GetEmpty()) {
            isWhole = TextBinding::Show(value);
            if (!lives)
                return true;
            const bool isRead = fMasked.GetColumnText(true) == text && VDVIsWhole(text);
            // Half of a text may only have them to stand at its place.
            fHasLiterals = (fHasLiterals && IsBeingTyped(text)) ||
                           (!isWhole && isRead && fMasked.GetColumnText(false) != text);
            isWhole |= isRead || IsBeingTyped(text);
        } else {
            if (!fMasked.SetValue(text) && lives)
                fMasked.SetText("");
            isWhole = !lives || fMasked.HasAllOf(text);
        }
        if (isWhole)
            return true;
        // The part that fits would be another value.
        fMasked.fUnfitting = fMasked.fMask->ShowWhole(text);
        fMasked.ShowInPlace(fMasked.GetMaskedText());
        return false;
    }

    // Alone, the part that was stored may come back at other places.
    bool IsBeingTyped(const VString& text) const {
        const auto& typed = fMasked.fTyped;
        return typed && fMasked.GetFocus() &&
               ToText(fMasked.fMask->GetRead(typed->filling.shown)) == text;
    }

    // What can't be read as a value of its column is none, and not an empty one.
    bool Write() override {
        const bool hasValues = HasValues();
        const VString value = hasValues ? fMasked.GetValue() : fMasked.GetColumnText(fHasLiterals);
        fIsRefused =
            fMasked.IsOther() || (hasValues && value.GetEmpty() && !fMasked.GetText().GetEmpty());
        return !fIsRefused && GetTarget().SetSourceValue(value);
    }

    bool IsRefused() const override { return fIsRefused; }

    bool HasValues() {
        const VDataSource* source = GetDataSource();
        fMasked.SetColumnType(source ? source->GetColumn(GetDataColumns()).GetType() : SQL_CHAR);
        return fMasked.fMask->HasValues();
    }

    VMaskedTextBox& fMasked;
    bool fHasLiterals = false;  // the row's text, which is to keep them
    bool fIsRefused = false;    // what was typed, when the source has asked for it
};

bool VMaskedTextBox::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}
