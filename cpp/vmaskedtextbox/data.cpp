// The column of a masked field.
#include <memory>
#include <optional>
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

class VMaskedTextBox::Binding : public TextBinding {
public:
    explicit Binding(VMaskedTextBox& box) : TextBinding(box), fMasked(box) {}

private:
    // What was typed into a mask, and where the person is in it.
    struct Typed {
        Typing typing;
        VRange selection;
        VString mask;
    };

    bool Show(const VDataValue* value) override {
        NoteTyped();
        const VEventGenerator::Guard lives(fMasked);
        const bool isWhole = ShowValue(value);
        if (lives && value && isWhole)
            ShowTyped();
        return isWhole;
    }

    // What the column would get; nothing while half a date stands there. An empty field is whole:
    // its point may have been typed, which the next digit belongs behind.
    std::optional<VString> Read(const Letters& shown) const {
        const Mask& mask = *fMasked.fMask;
        const VString value =
            mask.HasValues() ? mask.GetValue(shown) : ToText(mask.GetRead(mask.Align(shown)));
        const bool isWhole = !value.GetEmpty() || mask.GetEntered(shown).empty();
        return isWhole ? std::optional(value) : std::nullopt;
    }

    // Numbers are typed from the left, and half a year is one of two digits. So they stay until the
    // field is left, also when their row is stored or read again: the next digit would go elsewhere
    // otherwise.
    void NoteTyped() {
        const VRange selection = fMasked.GetEditSelectionWithDBCS();
        const auto& typing = fMasked.fTyping;
        const bool isTyped =
            fMasked.IsTyping() || (typing && typing->filling.shown == fMasked.GetMasked());
        if ((!fMasked.GetFocus() && fMasked.GetEnabled()) ||
            (!isTyped && selection.min != selection.max))
            fTyped.reset();
        else if (isTyped && !fMasked.IsOther() && Read(fMasked.GetMasked()))
            fTyped = {*typing, selection, fMasked.fInputMask};
    }

    void ShowTyped() {
        if (!fTyped || !fMasked.GetFocus() || fTyped->mask != fMasked.fInputMask)
            return;
        const std::optional<VString> value = Read(fMasked.GetMasked());
        if (!value || value != Read(fTyped->typing.filling.shown))
            return;
        const Typed typed = *std::exchange(fTyped, {});
        fMasked.ShowInPlace(ToText(typed.typing.filling.shown));
        fMasked.SetEditSelectionWithDBCS(typed.selection);
        fMasked.fTyping = std::make_unique<Typing>(typed.typing);
    }

    // A field that was disabled for a while has lost the focus, and shows its number aligned.
    void SetSelection(const VRange& selection) override {
        if (fMasked.fTyping)
            fTyped = {*fMasked.fTyping, selection, fMasked.fInputMask};
        const VEventGenerator::Guard lives(fMasked);
        ShowTyped();
        if (lives)
            TextBinding::SetSelection(selection);
    }

    bool ShowValue(const VDataValue* value) {
        const VString text = value ? value->GetCHAR() : VString();
        const VEventGenerator::Guard lives(fMasked);
        fWritten = VString();
        fIsRefused = false;
        bool isWhole;
        if (!HasValues() || text.GetEmpty()) {
            isWhole = TextBinding::Show(value);
            if (!lives)
                return true;
            fHasLiterals = !isWhole && fMasked.GetColumnText(true) == text && VDVIsWhole(text);
            isWhole |= fHasLiterals;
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

    // What can't be read as a value of its column is none, and not an empty one.
    bool Write() override {
        const bool hasValues = HasValues();
        const VString value = hasValues ? fMasked.GetValue() : fMasked.GetColumnText(fHasLiterals);
        fIsRefused =
            fMasked.IsOther() || (hasValues && value.GetEmpty() && !fMasked.GetText().GetEmpty());
        const VEventGenerator::Guard lives(fMasked);
        if (fIsRefused || !GetTarget().SetSourceValue(value))
            return false;
        if (lives)
            fWritten = GetTarget().GetSourceValue().GetCHAR();
        return true;
    }

    // Half a date stays where it is, and numbers are typed from the left.
    bool IsGoingOn(const VDataValue& value) override {
        return fIsRefused ||
               (fMasked.GetFocus() && !fWritten.GetEmpty() && value.GetCHAR() == fWritten);
    }

    bool HasValues() {
        const VDataSource* source = GetDataSource();
        fMasked.SetColumnType(source ? source->GetColumn(GetDataColumns()).GetType() : SQL_CHAR);
        return fMasked.fMask->HasValues();
    }

    VMaskedTextBox& fMasked;
    std::optional<Typed> fTyped;  // while there is no row, or another one
    bool fHasLiterals = false;    // the row's text, which is to keep them
    bool fIsRefused = false;      // what was typed, when the source has asked for it
    VString fWritten;             // what the source has got otherwise
};

bool VMaskedTextBox::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}
