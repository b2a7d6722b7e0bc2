#include "vmaskedtextbox.h"

#include "mask.h"
#include "vcontrol/databinding.h"
#include "vlocale.h"
#include "vwindowevent.h"
#include "winnls.h"
#include "winuser.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {CreateEvent, &VMaskedTextBox::CreateEventHandler},
        {GotFocusEvent, &VMaskedTextBox::GotFocusHandler},
        {LostFocusEvent, &VMaskedTextBox::LostFocusHandler},
        {},
    };
    return handlers;
}

VMaskedTextBox::VMaskedTextBox()
    : fMask(std::make_unique<Mask>()),
      fDateOrder(static_cast<VDateOrder>(VLocaleID().GetInfo(LOCALE_IDATE).GetLong())) {
    SetEventHandlerList(GetDefaultHandlers());
    fUsePeriodDateFormat = ::GetACP() == 932;
}

VMaskedTextBox::~VMaskedTextBox() {
    EndEdit();
}

// The field's own handlers come first from then on, whatever was registered before.
bool VMaskedTextBox::CreateEventHandler(VMaskedTextBox*, VEventData*) {
    for (const auto& [event, handler] :
         {std::pair(GotFocusEvent, VEventHandler(&VMaskedTextBox::GotFocusHandler)),
          std::pair(LostFocusEvent, VEventHandler(&VMaskedTextBox::LostFocusHandler))}) {
        RemoveEventHandler(event, this, handler);
        SetEventHandler(event, this, handler);
    }
    return false;
}

unsigned long VMaskedTextBox::GetDialogCode(unsigned int key, long message) {
    return VTextBox::GetDialogCode(key, message) & ~(DLGC_WANTTAB | DLGC_WANTALLKEYS);
}

// --- Properties ---

bool VMaskedTextBox::SetAutoTab(bool autoTab) {
    fAutoTab = autoTab;
    return true;
}

bool VMaskedTextBox::SetAcceptLiterals(bool accept) {
    fAcceptLiterals = accept;
    return true;
}

bool VMaskedTextBox::SetBeepOnInvalidInput(bool beep) {
    fBeepOnInvalidInput = beep;
    return true;
}

bool VMaskedTextBox::SetRemoveInputLiterals(bool remove) {
    fRemoveInputLiterals = remove;
    return true;
}

bool VMaskedTextBox::SetDateOrder(VDateOrder order) {
    fDateOrder = order;
    SetNewPromptStr(fInputMask);
    if (fBinding)
        fBinding->ShowAgain();
    return true;
}

bool VMaskedTextBox::SetEnforceDateInputOrder(bool enforce) {
    fEnforceDateInputOrder = enforce;
    SetNewPromptStr(fInputMask);
    return true;
}

bool VMaskedTextBox::SetUseCurrentDate(bool use) {
    fUseCurrentDate = use;
    return true;
}

bool VMaskedTextBox::SetUsePeriodDateFormat(bool use) {
    fUsePeriodDateFormat = use;
    return true;
}

void VMaskedTextBox::SetNewPromptStr(const VString& mask) {
    *fMask = Mask(ToLetters(mask), static_cast<unsigned char>(fPromptChar), fDateOrder,
                  fEnforceDateInputOrder, fColumnType);
    fTyping = nullptr;
}

// To be put into another mask: without its point a number would be another one.
VString VMaskedTextBox::GetWholeText() const {
    return fMask->IsNumber() ? ToText(fMask->GetRead(GetAligned())) : GetText();
}

bool VMaskedTextBox::SetInputMask(const VString& mask) {
    if (!GetHandle())
        return false;
    if (mask == fInputMask)
        return true;
    const VString entered = GetWholeText();
    const bool tookLetters = fMask->TakesLetters();
    fInputMask = mask;
    fTyped = nullptr;
    SetNewPromptStr(mask);
    // An input method would compose digits, too.
    constexpr unsigned long kNoInputMethod = 0x100, kAlphanumeric = 0;
    const bool takesLetters = fMask->TakesLetters();
    if (takesLetters != tookLetters)
        SetInputMode(takesLetters ? kAlphanumeric : kNoInputMethod);
    return (fBinding && fBinding->ShowAgain()) || SetText(entered);
}

bool VMaskedTextBox::SetPromptChar(char prompt) {
    const VString entered = GetWholeText();
    fPromptChar = prompt;
    SetNewPromptStr(fInputMask);
    return (fBinding && fBinding->ShowAgain()) || SetText(entered);
}

bool VMaskedTextBox::SetOutputFormat(const VString& format) {
    if (!GetHandle())
        return false;
    if (format == fOutputFormat)
        return true;
    const VString masked = GetMaskedText();
    fOutputFormat = format;
    ShowInPlace(masked);
    return true;
}

// --- The text ---

VString VMaskedTextBox::GetMaskedText() const {
    return fShowsFormatted ? fMaskedText : GetShownText();
}

VString VMaskedTextBox::GetText() const {
    return fMask->GetLength() ? ToText(fMask->GetEntered(GetMasked())) : GetMaskedText();
}

Letters VMaskedTextBox::GetMasked() const {
    return fMask->Fit(GetMaskedText());
}

bool VMaskedTextBox::IsOther() const {
    return fTyping && fTyping->hasChanged && fTyping->filling.isOther;
}

// Numbers are typed from the left, and would go on looking like others: 123,4__ for 1,234.
Letters VMaskedTextBox::GetAligned() const {
    return IsOther() ? GetMasked() : fMask->Align(GetMasked());
}

VString VMaskedTextBox::FormatString(const VString& text) const {
    const Letters shown = ToLetters(text);
    const bool isShown = static_cast<int>(shown.size()) == fMask->GetLength();
    if (isShown && fMask->IsNumber() && !fRemoveInputLiterals)
        return FormatValue(ToText(fMask->GetRead(shown)));
    const bool hasLiterals = GetNumLiterals(VRange(0, fMask->GetLength())) > 0;
    if (!isShown || (hasLiterals && !fRemoveInputLiterals))
        return FormatValue(text);
    const bool isDate = VString::Compare(fOutputFormat.Left(2), "D:", false) == 0;
    return FormatValue(ToText(isDate ? fMask->GetParts(shown, '/') : fMask->GetEntered(shown)));
}

VString VMaskedTextBox::FormatValue(const VString& value) const {
    return FormatString(value, fOutputFormat, fUseCurrentDate, fUsePeriodDateFormat,
                        fMask->GetDateOrder(), true, fPromptChar, fEnforceDateInputOrder);
}

VString VMaskedTextBox::GetFormattedText() const {
    const bool isEmpty = fOutputFormat.GetEmpty() || (GetText().GetEmpty() && !fUseCurrentDate);
    return isEmpty ? VString("") : FormatString(ToText(GetAligned()));
}

bool VMaskedTextBox::SetText(const VString& text) {
    const VRange all(0, fMask->GetLength());
    fUnfitting = VString();
    fTyping = nullptr;
    Show(ToText(fMask->Fill(fMask->GetEmpty(), all, ToLetters(text)).shown));
    return true;
}

bool VMaskedTextBox::IsShownFormatted() const {
    return (!fOutputFormat.GetEmpty() || !fUnfitting.GetEmpty() || (fBinding && IsOther())) &&
           (GetReadOnly() || GetFocusWindow() != this);
}

// What the column doesn't take shows as it was typed, so that the person sees why.
VString VMaskedTextBox::GetUnfocusedText() const {
    if (fBinding && IsOther())
        return ToText(fTyping->text);
    if (fUnfitting.GetEmpty())
        return GetFormattedText();
    const VString formatted = fOutputFormat.GetEmpty() ? VString("") : FormatValue(fUnfitting);
    return formatted.GetEmpty() ? fUnfitting : formatted;
}

void VMaskedTextBox::Show(const VString& masked) {
    fShowsFormatted = IsShownFormatted();
    fMaskedText = masked;
    VTextBox::SetText(fShowsFormatted ? GetUnfocusedText() : masked);
}

// The same text in its other form is no change, for the program and for the data.
void VMaskedTextBox::ShowInPlace(const VString& masked) {
    const bool isModified = GetModified();
    const Guard self(*this);
    fIsSwitching = true;
    Show(masked);
    if (!self)
        return;
    fIsSwitching = false;
    SetModified(isModified);
}

bool VMaskedTextBox::ProcessCommand(unsigned int id, VNotify code, unsigned long lParam,
                                    long& result) {
    if (!fIsSwitching || (code != EN_CHANGE && code != EN_UPDATE))
        return VTextBox::ProcessCommand(id, code, lParam, result);
    result = 0;
    return true;
}

void VMaskedTextBox::ShowForFocus() {
    if (fShowsFormatted != IsShownFormatted())
        ShowInPlace(GetMaskedText());
}

bool VMaskedTextBox::LostFocusHandler(VMaskedTextBox*, VEventData*) {
    const bool isUsable = GetEnabled() && GetVisible();
    fGoesOn = !isUsable || !::GetActiveWindow();
    if (fGoesOn) {
        fLeft = GetEditSelectionWithDBCS();
        NoteTyping();
    }
    if (fGoesOn && isUsable)  // nothing moves, since the person may come back by a click
        return ShowForFocus(), false;
    if (fTyping && fBinding && fBinding->ShowAgain())  // stored meanwhile
        return false;
    const VString masked = GetMaskedText();
    const VString aligned = fMask->GetLength() ? ToText(GetAligned()) : masked;
    if (aligned != masked && GetEnabled())  // the person has left, and doesn't go on there
        fTyping = nullptr;
    if (aligned != masked || fShowsFormatted != IsShownFormatted())
        ShowInPlace(aligned);
    return false;
}

// Whoever was typing when the field was disabled, or another program came before it, goes on, and
// doesn't type over it. After a message he does: it may have told that the value is wrong.
bool VMaskedTextBox::GotFocusHandler(VMaskedTextBox*, VEventData* data) {
    ShowForFocus();
    const HWND former = static_cast<VFocusEventData*>(data)->otherHandle;
    const bool isGivenBack = !former || ::IsChild(former, GetHandle());
    if (std::exchange(fGoesOn, false) && isGivenBack) {
        ShowTyping();
        if (fTyped && GetMasked() == fTyped->filling.shown)
            return SetEditSelectionWithDBCS(fLeft), false;
    }
    if (!GetReadOnly())
        SetEditSelection(VRange(0, -1));
    return false;
}
