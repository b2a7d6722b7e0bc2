// What the text of a masked field means, and how it goes to and comes from a column.
#include <algorithm>
#include <string>

#include "mask.h"
#include "separators.h"
#include "vtextbox/textbinding.h"

constexpr int kDatePlaces = 8;
constexpr unsigned long kDateLength = 10;

void VMaskedTextBox::SetColumnType(int type) {
    if (std::exchange(fColumnType, type) != type)
        SetNewPromptStr(fInputMask);
}

// --- Formats ---

VString VMaskedTextBox::FormatString(const VString& text) const {
    const int length = fMask->GetLength();
    const Letters shown = ToLetters(text);
    if (static_cast<int>(shown.size()) != length)
        return FormatValue(text);
    if (GetNumLiterals(VRange(0, length)) && !fRemoveInputLiterals)
        return FormatValue(fMask->IsNumber() ? ToText(fMask->GetRead(shown)) : text);
    const bool isDate = VString::Compare(fOutputFormat.Left(2), "D:", false) == 0;
    Letters places;
    for (const Mask::Field& each : fMask->GetFields()) {
        if (isDate && !places.empty())
            places += '/';
        places += fMask->GetEntered(shown, VRange(each.begin, each.end), true);
    }
    return FormatValue(ToText(places));
}

VString VMaskedTextBox::FormatValue(const VString& value) const {
    return FormatString(value, fOutputFormat, fUseCurrentDate, fUsePeriodDateFormat,
                        fMask->GetDateOrder(), true, fPromptChar, fEnforceDateInputOrder);
}

// --- Dates ---

// Reads the parts of a date in their order alone.
static VString ReadDate(const VString& text, const VString& pattern, VDateOrder order) {
    return VMaskedTextBox::Format(text, "D:" + pattern, false, true, order, true);
}

// In another order where the mask's own makes no sense.
VString VMaskedTextBox::FindDate(const VString& text) const {
    for (const VDateOrder order : {fMask->GetDateOrder(), VDateOrder::MonthDayYear,
                                   VDateOrder::DayMonthYear, VDateOrder::YearMonthDay})
        if (const VString date = ReadDate(text, "yyyy-mm-dd", order); !date.GetEmpty())
            return date;
    return "";
}

// Days and months may have one digit. Years with one or three are still being typed.
VString VMaskedTextBox::GetDate() const {
    const Letters masked = GetMasked();
    const std::vector<Mask::Field> fields = fMask->GetFields(Mask::Part::Text);
    const size_t year = fMask->GetDateOrder() == VDateOrder::YearMonthDay ? 0 : 2;
    VString text = "";
    for (size_t i = 0; i < fields.size(); ++i) {
        const std::optional<Letters> part = fMask->GetPart(masked, fields[i]);
        if (!part || part->empty() || (i == year && part->size() % 2))
            return "";
        text += ToText(*part) + "/";
    }
    return FindDate(text);
}

// What isn't written as databases do it may be half a date, which would be read as another one.
VString VMaskedTextBox::ShowDate(const VString& date, bool hasWholeYear) const {
    constexpr const char* kPatterns[][2] = {
        {"mm/dd/yy", "mm/dd/yyyy"}, {"dd/mm/yy", "dd/mm/yyyy"}, {"yy/mm/dd", "yyyy/mm/dd"}};
    const char* pattern = kPatterns[static_cast<int>(fMask->GetDateOrder())][hasWholeYear];
    return date[4] == '-' ? ReadDate(date, pattern, VDateOrder::YearMonthDay) : VString("");
}

// A mask that has no room for whole years gets two digits of them.
VString VMaskedTextBox::ShowDate(const VString& date) const {
    int places = 0;
    for (const Mask::Field& each : fMask->GetFields(Mask::Part::Text))
        places += each.end - each.begin;
    return ShowDate(date, places >= kDatePlaces);
}

// With its whole year, a date is understood in any form.
VString VMaskedTextBox::ConvertDate(const VString& text) const {
    if (!IsDateOrTime(fColumnType) || !fMask->GetFields(Mask::Part::Time).empty())
        return "";
    const VString date = FindDate(text);
    const bool hasYear = !date.GetEmpty() && text.Position(date.Left(4)) != VString::kNotFound;
    return hasYear ? ShowDate(date) : VString("");
}

// --- Times ---

// The formats leave 12 am as it is.
static VString ReadTime(const VString& text, const VString& pattern) {
    timeInf time;
    if (!VMaskedTextBox::FormatInTimeInfo(&time, text, false) || !time.hoursSet)
        return "";
    if (time.hours == 12 && text.Position(u'a', 0, false) != VString::kNotFound)
        time.hours = 0;
    return VMaskedTextBox::FormatOutTimeInfo(&time, pattern);
}

// Hours may have one digit. Minutes and seconds with one are still being typed.
VString VMaskedTextBox::GetTime() const {
    const Letters masked = GetMasked();
    VString text = "";
    for (const Mask::Field& each : fMask->GetFields(Mask::Part::Time)) {
        const std::optional<Letters> part = fMask->GetPart(masked, each);
        const bool isFirst = text.GetEmpty(), isNumber = fMask->GetKind(each.begin) == '#';
        const bool isOpen = masked[each.end - 1] == static_cast<unsigned char>(fPromptChar);
        if (!part || (isFirst ? part->empty() : isNumber && isOpen && !part->empty()))
            return "";
        text += (part->empty() && isNumber ? VString("0") : ToText(*part)) + ":";
    }
    return ReadTime(text, "tt\\:mm\\:ss");
}

// Halves of the day need letters behind the numbers.
VString VMaskedTextBox::ShowTime(const VString& time) const {
    const std::vector<Mask::Field> fields = fMask->GetFields(Mask::Part::Time);
    if (fields.empty())
        return "";
    const char32_t last = fMask->GetKind(fields.back().begin);
    const bool hasHalf = last == 'U' || last == 'L' || last == 'M';
    const VString rest = fields.size() - hasHalf > 2 ? ":mm:ss" : ":mm";
    return ReadTime(time, !hasHalf ? "tt" + rest : "hh" + rest + (last == 'L' ? " a" : " A"));
}

// --- Numbers ---

static VString ShowNumber(const VString& number) {
    const unsigned long point = number.Position(".");
    return point == VString::kNotFound
               ? number
               : number.Left(point) + Separators::GetDecimal() + number.Substring(point + 1);
}

// With all decimals that a mask has; "" when they aren't enough, and for what is no number.
static VString WriteNumber(const std::string& number, size_t decimals) {
    const size_t point = std::min(number.find('.'), number.size());
    std::string whole = number.substr(0, point), rest = number.substr(point).erase(0, 1);
    const std::string sign = whole.starts_with('-') ? "-" : "";
    whole.erase(0, sign.size());
    if ((whole + rest).empty() || (whole + rest).find_first_not_of("0123456789") != whole.npos)
        return "";
    whole.erase(0, whole.find_first_not_of('0'));
    rest.erase(rest.find_last_not_of('0') + 1);
    if (rest.size() > decimals)
        return "";
    rest.resize(decimals, '0');
    return (sign + (whole.empty() ? "0" : whole) + (decimals ? "." : "") + rest).c_str();
}

VString VMaskedTextBox::WriteNumber(const VString& number) const {
    const std::vector<Mask::Field>& fields = fMask->GetFields();
    const int end = fields.back().end, first = fields.back().begin;
    const int decimals = fields.size() > 1 ? end - first - GetNumLiterals(VRange(first, end)) : 0;
    return ::WriteNumber(number.GetAnsiText(), decimals);
}

VString VMaskedTextBox::GetNumber() const {
    if (fTyping && fTyping->isHalf)
        return "";
    const Letters shown = fMask->Align(GetMasked(), true);
    VString number = "";
    for (const Mask::Field& each : fMask->GetFields())
        number += (each.part == Mask::Part::Decimals ? "." : "") +
                  ToText(fMask->GetEntered(shown, VRange(each.begin, each.end)));
    return WriteNumber(number);
}

// --- Values as databases write them ---

bool VMaskedTextBox::HasEntered(bool isTime) const {
    const auto fields = fMask->GetFields(isTime ? Mask::Part::Time : Mask::Part::Text);
    return std::ranges::any_of(fields, [&](const Mask::Field& each) {
        return !fMask->GetEntered(GetMasked(), VRange(each.begin, each.end)).empty();
    });
}

// A day alone is its midnight.
VString VMaskedTextBox::GetValue() const {
    switch (fColumnType) {
    case SQL_DATE: return HasEntered(true) ? VString("") : GetDate();
    case SQL_TIME: return HasEntered(false) ? VString("") : GetTime();
    case SQL_TIMESTAMP: {
        const VString date = GetDate();
        const VString time = HasEntered(true) ? GetTime() : VString("00:00:00");
        return date.GetEmpty() || time.GetEmpty() ? VString("") : date + " " + time;
    }
    default: return fMask->IsNumber() && !GetText().GetEmpty() ? GetNumber() : VString("");
    }
}

bool VMaskedTextBox::SetValue(const VString& value) {
    VString shown = "";
    if (fColumnType == SQL_TIME) {
        shown = ShowTime(value);
    } else if (IsDateOrTime(fColumnType)) {
        shown = ShowDate(value.Left(kDateLength));
        if (fColumnType == SQL_TIMESTAMP && !shown.GetEmpty())
            shown += " " + ShowTime(value.Substring(kDateLength));
    } else if (fMask->IsNumber()) {
        shown = ShowNumber(WriteNumber(value));
    }
    return !shown.GetEmpty() && SetText(shown);
}

// Many databases keep days as the midnight before them, and times with fractions.
static bool IsSameTime(const std::string& one, const std::string& other) {
    const auto [a, b] = std::ranges::mismatch(one, other);
    const std::string rest = std::string(a, one.end()) + std::string(b, other.end());
    return (a == one.end() || b == other.end()) && rest.find_first_not_of(" 0:.") == rest.npos;
}

bool VMaskedTextBox::HasAllOf(const VString& text) const {
    const VString value = GetValue(), entered = GetText();
    if (!value.GetEmpty() &&
        (fMask->IsNumber() ? WriteNumber(text) == value
                           : IsSameTime(text.GetAnsiText(), value.GetAnsiText())))
        return true;
    return text == entered || text == GetMaskedText() || text == GetColumnText(true) ||
           (!fMask->IsNumber() && ToText(fMask->DropLiterals(ToLetters(text))) == entered) ||
           (!fColumnType && value.GetEmpty());
}

// --- The column ---

// The part that fits would be another value.
void VMaskedTextBox::ShowUnfitting(const VString& value) {
    fUnfitting = fColumnType == SQL_DATE  ? ShowDate(value, true)
                 : IsNumeric(fColumnType) ? ShowNumber(value)
                                          : value;
    ShowInPlace(GetMaskedText());
}

// Texts are in their columns as they were entered, without literals. These stay where the rest
// would come back at other places.
VString VMaskedTextBox::GetColumnText(bool hasLiterals) const {
    const Letters shown = GetAligned(), entered = fMask->GetEntered(shown);
    if (hasLiterals)
        return ToText(fMask->GetRead(shown));
    if (fMask->IsNumber() && !entered.empty())
        return ToText(fMask->GetEntered(fMask->Align(shown, true)));
    const Letters back =
        fMask->Fill(fMask->GetEmpty(), VRange(0, fMask->GetLength()), entered).shown;
    return ToText(back == shown ? entered : fMask->GetRead(shown));
}

class VMaskedTextBox::Binding : public TextBinding {
public:
    explicit Binding(VMaskedTextBox& box) : TextBinding(box), fBox(box) {}

private:
    bool Show(const VDataValue* value) override {
        const VString text = value ? value->GetCHAR() : VString();
        const VEventGenerator::Guard lives(fBox);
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
        if (!isWhole)
            fBox.ShowUnfitting(text);
        return isWhole;
    }

    // What can't be read as a value of its column is none, and not an empty one.
    bool Write() override {
        if (!HasValues())
            return GetTarget().SetSourceValue(fBox.GetColumnText(fHasLiterals));
        const VString value = fBox.GetValue();
        return (!value.GetEmpty() || fBox.GetText().GetEmpty()) &&
               GetTarget().SetSourceValue(value);
    }

    // Whether the mask's text means a value, and isn't just what was entered.
    bool HasValues() {
        const VDataSource* source = GetDataSource();
        const int type = source ? source->GetColumn(GetDataColumns()).GetType() : SQL_CHAR;
        fBox.SetColumnType(type);
        return IsDateOrTime(type) || (IsNumeric(type) && fBox.fMask->IsNumber());
    }

    VMaskedTextBox& fBox;
    bool fHasLiterals = false;  // the row's text, which is to keep them
};

bool VMaskedTextBox::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}
