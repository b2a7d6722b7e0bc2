#include "vmaskedtextbox.h"

#include <algorithm>
#include <string>

#include "mask.h"
#include "separators.h"
#include "sqlext.h"
#include "vtextbox/textbinding.h"
#include "vwindowevent.h"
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

VMaskedTextBox::VMaskedTextBox() : fMask(std::make_unique<Mask>()) {
    SetEventHandlerList(GetDefaultHandlers());
}

VMaskedTextBox::~VMaskedTextBox() = default;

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

bool VMaskedTextBox::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    const VString masked = GetMaskedText();
    const Guard self(*this);
    const bool isCloned = VTextBox::CloneWindow(style, extendedStyle, data);
    if (isCloned && self && GetHandle())
        ShowInPlace(masked);
    return isCloned;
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
    return true;
}

bool VMaskedTextBox::SetEnforceDateInputOrder(bool enforce) {
    fEnforceDateInputOrder = enforce;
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
    *fMask = Mask(mask, static_cast<unsigned char>(fPromptChar));
}

bool VMaskedTextBox::SetInputMask(const VString& mask) {
    if (!GetHandle())
        return false;
    if (mask == fInputMask)
        return true;
    const VString entered = GetText();
    fInputMask = mask;
    SetNewPromptStr(mask);
    return SetText(entered);
}

bool VMaskedTextBox::SetPromptChar(char prompt) {
    const VString entered = GetText();
    fPromptChar = prompt;
    SetNewPromptStr(fInputMask);
    return SetText(entered);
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
    return fMask->GetLength() ? fMask->GetEntered(GetMaskedText()) : GetMaskedText();
}

VString VMaskedTextBox::GetFormattedText() const {
    return fOutputFormat.GetEmpty() ? VString("") : FormatString(GetMaskedText());
}

VString VMaskedTextBox::FormatString(const VString& text) const {
    const bool isStripped = fRemoveInputLiterals && fMask->GetLength();
    return FormatString(isStripped ? fMask->GetEntered(text, true) : text, fOutputFormat,
                        fUseCurrentDate, fUsePeriodDateFormat, fDateOrder, true, fPromptChar,
                        fEnforceDateInputOrder);
}

bool VMaskedTextBox::SetText(const VString& text) {
    const VRange all(0, fMask->GetLength());
    Show(fMask->Fill(fMask->GetEmpty(), all, text).shown);
    return true;
}

bool VMaskedTextBox::IsShownFormatted() const {
    return !fOutputFormat.GetEmpty() && (GetReadOnly() || GetFocusWindow() != this);
}

void VMaskedTextBox::Show(const VString& masked) {
    fShowsFormatted = IsShownFormatted();
    fMaskedText = masked;
    VTextBox::SetText(fShowsFormatted ? GetFormattedText() : masked);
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

bool VMaskedTextBox::LostFocusHandler(VMaskedTextBox*, VEventData*) {
    if (!fOutputFormat.GetEmpty() && !fShowsFormatted)
        ShowInPlace(GetMaskedText());
    return false;
}

bool VMaskedTextBox::GotFocusHandler(VMaskedTextBox*, VEventData*) {
    if (fShowsFormatted != IsShownFormatted())
        ShowInPlace(GetMaskedText());
    if (!GetReadOnly())
        SetEditSelection(VRange(0, -1));
    return false;
}

// --- Data ---

static VString ConvertDate(const VString& text, const char* format, VDateOrder order) {
    return VMaskedTextBox::Format(text, format, false, true, order, false);
}

// A mask that has no room for whole years gets two digits of them.
const char* VMaskedTextBox::GetDatePattern() const {
    constexpr const char* kPatterns[][2] = {{"D:mm/dd/yy", "D:mm/dd/yyyy"},
                                            {"D:dd/mm/yy", "D:dd/mm/yyyy"},
                                            {"D:yy/mm/dd", "D:yyyy/mm/dd"}};
    const int length = fMask->GetLength();
    const int places = length - GetNumLiterals(VRange(0, length));
    return kPatterns[static_cast<int>(fDateOrder)][places >= 8];
}

// Days and months may have one digit, and years two. One of three is still being typed.
VString VMaskedTextBox::GetDate() const {
    constexpr unsigned long kWhole = 10;
    const VString entered = GetMaskedText();
    const VString date =
        FormatString(entered, "D:yyyy-mm-dd", false, true, fDateOrder, true, fPromptChar, false);
    const bool isFilled = fMask->GetEntered(entered) == fMask->GetEntered(entered, true);
    return date.GetLength() == kWhole && (isFilled || date[0] != '0') ? date : VString("");
}

bool VMaskedTextBox::SetDate(const VString& date) {
    return SetText(ConvertDate(date, GetDatePattern(), VDateOrder::YearMonthDay));
}

// "" when the mask has no decimal point, or several.
VString VMaskedTextBox::GetNumberPattern() const {
    const std::string mask = fInputMask.GetAnsiText();
    const size_t point = mask.find('.');
    if (point == mask.npos || point != mask.rfind('.'))
        return "";
    const size_t end = std::min(mask.find_first_not_of('#', point + 1), mask.size());
    return ("*." + std::to_string(end - point - 1) + "R0").c_str();
}

VString VMaskedTextBox::GetNumber() const {
    const VString pattern = GetNumberPattern();
    if (pattern.GetEmpty() || GetText().GetEmpty())
        return "";
    std::string number = FormatString(GetMaskedText(), "N:" + pattern, false, false, fDateOrder,
                                      true, fPromptChar, false)
                             .GetAnsiText();
    const auto isSeparator = [](char c) { return c != '-' && (c < '0' || c > '9'); };
    std::ranges::replace_if(number, isSeparator, '.');
    return number.c_str();
}

// With all decimals that the mask has, each digit comes to its place.
bool VMaskedTextBox::SetNumber(const VString& number) {
    const std::string text = number.GetAnsiText();
    const size_t point = text.find('.');
    const VString pattern = GetNumberPattern();
    if (pattern.GetEmpty() || text.find_first_not_of("0123456789.-") != text.npos ||
        point != text.rfind('.'))
        return false;
    VString shown = text.substr(0, point).c_str();
    if (point != text.npos)
        shown += Separators().decimal + text.substr(point + 1).c_str();
    return SetText(text.empty() ? shown : FormatNumber(shown, pattern));
}

class VMaskedTextBox::Binding : public TextBinding {
public:
    explicit Binding(VMaskedTextBox& box) : TextBinding(box), fBox(box) {}

private:
    bool Show(const VDataValue* value) override {
        const VString text = value ? value->GetCHAR() : VString();
        const VEventGenerator::Guard lives(fBox);
        if (value && IsDate()) {
            fBox.SetDate(text);
            return !lives || fBox.GetDate() == text;
        }
        if (!value || !IsNumber() || !fBox.SetNumber(text))
            return !lives || TextBinding::Show(value);
        return !lives || fBox.GetNumber().GetDouble() == text.GetDouble();
    }

    // What can't be read as a date or number is none, and not an empty one.
    bool Write() override {
        const bool isDate = IsDate();
        if ((!isDate && !IsNumber()) || fBox.GetText().GetEmpty())
            return TextBinding::Write();
        const VString value = isDate ? fBox.GetDate() : fBox.GetNumber();
        return !value.GetEmpty() && GetTarget().SetSourceValue(value);
    }

    int GetColumnType() {
        const VDataSource* source = GetDataSource();
        return source ? source->GetColumn(GetDataColumns()).GetType() : 0;
    }
    bool IsDate() { return GetColumnType() == SQL_DATE; }
    bool IsNumber() {
        const int type = GetColumnType();
        return type >= SQL_NUMERIC && type <= SQL_DOUBLE && !fBox.GetNumberPattern().GetEmpty();
    }

    VMaskedTextBox& fBox;
};

bool VMaskedTextBox::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}
