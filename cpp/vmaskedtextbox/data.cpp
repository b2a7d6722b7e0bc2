// What the text of a masked field means, and how it goes to and comes from a column.
#include <algorithm>
#include <string>

#include "mask.h"
#include "separators.h"
#include "sqlext.h"
#include "vmaskedtextbox.h"
#include "vtextbox/textbinding.h"

VString VMaskedTextBox::GetAligned() const {
    return fHasTypedLiterals ? fMask->AlignTypedNumber(GetMaskedText())
                             : fMask->AlignNumber(GetMaskedText());
}

constexpr int kDatePlaces = 8;

// Without literals the parts of a date are those that its order gives to so many places.
static VString SeparateDate(const VString& places, VDateOrder order) {
    const auto count = static_cast<int>(places.GetLength());
    if (count != kDatePlaces && count != kDatePlaces - 2)
        return places;
    const int first = order == VDateOrder::YearMonthDay ? count - 4 : 2;
    return places.Left(first) + "/" + places.Substring(first, 2) + "/" +
           places.Substring(first + 2);
}

VString VMaskedTextBox::FormatString(const VString& text) const {
    const int length = fMask->GetLength();
    if (!length || (CountPlaces() < length && !fRemoveInputLiterals))
        return FormatValue(fMask->DropLeadingThousands(text));
    const VString places = fMask->GetEntered(text, true);
    const bool isDate = VString::Compare(fOutputFormat.Left(2), "D:", false) == 0;
    return FormatValue(isDate ? SeparateDate(places, GetMaskOrder()) : places);
}

VString VMaskedTextBox::FormatValue(const VString& value) const {
    return FormatString(value, fOutputFormat, fUseCurrentDate, fUsePeriodDateFormat, GetMaskOrder(),
                        true, fPromptChar, fEnforceDateInputOrder);
}

// --- Values as databases write them ---

constexpr unsigned long kDateLength = 10;

static VString ConvertDate(const VString& text, const char* format, VDateOrder order) {
    return VMaskedTextBox::Format(text, format, false, true, order, false);
}

static const char* GetDatePattern(VDateOrder order, bool withWholeYear) {
    constexpr const char* kPatterns[][2] = {{"D:mm/dd/yy", "D:mm/dd/yyyy"},
                                            {"D:dd/mm/yy", "D:dd/mm/yyyy"},
                                            {"D:yy/mm/dd", "D:yyyy/mm/dd"}};
    return kPatterns[static_cast<int>(order)][withWholeYear];
}

bool VMaskedTextBox::IsFilled() const {
    const VString masked = GetMaskedText();
    return fMask->GetEntered(masked) == fMask->GetEntered(masked, true);
}

constexpr VDateOrder kDateOrders[] = {VDateOrder::MonthDayYear, VDateOrder::DayMonthYear,
                                      VDateOrder::YearMonthDay};

// Days and months may have one digit, and years two. One of three is still being typed.
// Nobody has the day between year and month: 53/20/01 was meant as 5/3/2001.
VString VMaskedTextBox::GetDate() const {
    const int end = fMask->GetTimeStart();
    const VString masked = GetMaskedText().Left(end);
    if (!fMask->HasWholeParts(masked, end))
        return "";
    const VDateOrder order = GetMaskOrder();
    const VString text = CountDatePlaces() < end ? masked : SeparateDate(masked, order);
    const auto read = [&](VDateOrder in, bool strictly) {
        return FormatString(text, "D:yyyy-mm-dd", false, true, in, true, fPromptChar, strictly);
    };
    const VString date = read(order, false);
    const bool isWhole = date.GetLength() == kDateLength && (IsFilled() || date[0] != '0');
    const bool isOrdered =
        std::ranges::any_of(kDateOrders, [&](VDateOrder each) { return read(each, true) == date; });
    return isWhole && isOrdered ? date : VString("");
}

int VMaskedTextBox::CountPlaces() const {
    const int length = fMask->GetLength();
    return length - GetNumLiterals(VRange(0, length));
}

int VMaskedTextBox::CountDatePlaces() const {
    const int end = fMask->GetTimeStart();
    return end - GetNumLiterals(VRange(0, end - 1));
}

// Four places before the first literal can only be those of a year.
VDateOrder VMaskedTextBox::GetMaskOrder() const {
    constexpr int kYearPlaces = 4;
    const bool isYearFirst =
        PositionIsLiteral(kYearPlaces) && !GetNumLiterals(VRange(0, kYearPlaces - 1));
    return isYearFirst ? VDateOrder::YearMonthDay : fDateOrder;
}

// A mask that has no room for whole years gets two digits of them. What isn't written as databases
// do it may be half a date, which would be read as another one.
bool VMaskedTextBox::SetDate(const VString& date, const VString& time) {
    constexpr int kYearEnd = 4;
    if (date[kYearEnd] != '-')
        return false;
    const char* pattern = GetDatePattern(GetMaskOrder(), CountDatePlaces() >= kDatePlaces);
    return SetText(ConvertDate(date, pattern, VDateOrder::YearMonthDay) + time);
}

static VString Exchange(const VString& text, const VString& what, const VString& by) {
    const unsigned long place = text.Position(what);
    return place == VString::kNotFound
               ? text
               : text.Left(place) + by + text.Substring(place + what.GetLength());
}

static bool IsNumeric(int columnType) {
    return columnType >= SQL_NUMERIC && columnType <= SQL_DOUBLE;
}

// Reads a number as databases write it, and writes it so as well; "" when it is none.
VString VMaskedTextBox::FormatDecimals(const VString& number) const {
    const int end = fMask->GetWholeEnd(), length = fMask->GetLength();
    const int decimals = length - end - 1 - GetNumLiterals(VRange(end + 1, length));
    VString format;
    format.Sprintf("*.%dR0", end < 0 ? 0 : std::max(decimals, 0));
    const VString separator = Separators::GetDecimal();
    return Exchange(FormatNumber(Exchange(number, ".", separator), format), separator, ".");
}

// What can't be aligned has separators at wrong places.
VString VMaskedTextBox::GetNumber() const {
    const int end = fMask->GetWholeEnd();
    const VString masked = GetAligned();
    if (GetText().GetEmpty() || fMask->AlignNumber(masked) != masked)
        return "";
    VString number = "";
    for (int i = 0; i < fMask->GetLength(); ++i)
        if (i == end)
            number += '.';
        else if (!PositionIsLiteral(i) && masked[i] != static_cast<unsigned char>(fPromptChar))
            number += masked[i];
    return FormatDecimals(number);
}

// Columns of texts may have a percentage as it shows.
bool VMaskedTextBox::SetNumber(const VString& number) {
    const VString shown = FormatDecimals(Exchange(number, "%", ""));
    return !shown.GetEmpty() && SetText(Exchange(shown, ".", Separators::GetDecimal()));
}

// The formats leave 12 am as it is.
static bool ReadTime(const VString& text, timeInf& time) {
    const bool isRead = VMaskedTextBox::FormatInTimeInfo(&time, text, false) && time.hoursSet;
    if (isRead && time.hours == 12 && text.Position(u'a', 0, false) != VString::kNotFound)
        time.hours = 0;
    return isRead;
}

// Hours may have one digit. Minutes and seconds with one are still being typed.
VString VMaskedTextBox::GetTime() const {
    const VString masked = GetMaskedText();
    VString filled = "";
    bool hasHours = false, isDigit = false;
    for (int i = fMask->GetTimeStart(); i < fMask->GetLength(); ++i) {
        const bool isEmpty = masked[i] == static_cast<unsigned char>(fPromptChar);
        if (isEmpty && hasHours && isDigit)
            return "";
        isDigit = masked[i] >= '0' && masked[i] <= '9';
        hasHours |= PositionIsLiteral(i);
        if (!isEmpty)
            filled += masked[i];
    }
    timeInf time;
    VString text = "";
    if (fMask->CountSeparators(':') && ReadTime(filled, time))
        text.Sprintf("%02d:%02d:%02d", time.hours, time.minutes, time.seconds);
    return text;
}

bool VMaskedTextBox::SetTime(const VString& text) {
    timeInf time;
    return fMask->CountSeparators(':') && ReadTime(text, time) &&
           SetText(FormatOutTimeInfo(&time, fMask->GetTimePattern()));
}

// Perhaps with a time behind them.
bool VMaskedTextBox::HasPlacesForDays() const {
    const int places = CountDatePlaces();
    return places <= kDatePlaces && (places || !fMask->CountSeparators(':'));
}

// Columns of numbers have whole ones where a mask has nothing but digits.
bool VMaskedTextBox::HasPlacesForNumbers(int columnType) const {
    return fMask->GetWholeEnd() >= 0 || (IsNumeric(columnType) && fMask->HasDigitsOnly());
}

// Many databases keep days as the midnight before them.
static bool HasTime(const VString& timestamp) {
    const std::string time = timestamp.Substring(kDateLength).GetAnsiText();
    return time.find_first_not_of(" 0:.") != time.npos;
}

// A day alone is its midnight.
VString VMaskedTextBox::GetTimestamp() const {
    const VString date = HasPlacesForDays() ? GetDate() : VString("");
    const int start = fMask->GetTimeStart();
    const bool hasTime = GetMaskedText().Substring(start) != fMask->GetEmpty().Substring(start);
    const VString time = hasTime ? GetTime() : VString("00:00:00");
    return date.GetEmpty() || time.GetEmpty() ? VString("") : date + " " + time;
}

bool VMaskedTextBox::SetTimestamp(const VString& timestamp) {
    if (!HasPlacesForDays())
        return false;
    timeInf time;
    ReadTime(timestamp.Substring(kDateLength), time);
    const bool hasTime = fMask->CountSeparators(':');
    return SetDate(timestamp.Left(kDateLength),
                   hasTime ? " " + FormatOutTimeInfo(&time, fMask->GetTimePattern()) : VString(""));
}

VString VMaskedTextBox::GetValue(int columnType) const {
    switch (columnType) {
    case SQL_DATE: return fMask->CountSeparators(':') ? VString("") : GetDate();
    case SQL_TIMESTAMP: return GetTimestamp();
    case SQL_TIME: return GetTime();
    default: return HasPlacesForNumbers(columnType) ? GetNumber() : VString("");
    }
}

bool VMaskedTextBox::SetValue(const VString& value, int columnType) {
    switch (columnType) {
    case SQL_DATE: return SetDate(value.Left(kDateLength)) && !GetText().GetEmpty();
    case SQL_TIMESTAMP: return SetTimestamp(value) && !GetText().GetEmpty();
    case SQL_TIME: return SetTime(value);
    default: return HasPlacesForNumbers(columnType) && SetNumber(value);
    }
}

static bool IsSameTime(const VString& one, const VString& other) {
    timeInf a, b;
    return ReadTime(one, a) && ReadTime(other, b) && a.hours == b.hours && a.minutes == b.minutes &&
           a.seconds == b.seconds && a.fraction == b.fraction;
}

bool VMaskedTextBox::IsWhole(const VString& value, int columnType) const {
    const VString shown = GetValue(columnType);
    if (columnType == SQL_TIME)
        return IsSameTime(value, shown);
    if (columnType != SQL_DATE && columnType != SQL_TIMESTAMP)
        return shown.GetDouble() == value.GetDouble();
    return shown.Left(kDateLength) == value.Left(kDateLength) &&
           (HasTime(value) ? IsSameTime(value.Substring(kDateLength), shown.Substring(kDateLength))
                           : !HasTime(shown));
}

bool VMaskedTextBox::HasAllOf(const VString& text) const {
    const VString entered = GetText();
    return text == entered || text == GetColumnText(true) || fMask->DropLiterals(text) == entered;
}

// --- The column ---

// The part that fits would be another value.
void VMaskedTextBox::ShowUnfitting(const VString& value, int columnType) {
    fUnfitting = columnType == SQL_DATE  ? ConvertDate(value, GetDatePattern(GetMaskOrder(), true),
                                                       VDateOrder::YearMonthDay)
                 : IsNumeric(columnType) ? Exchange(value, ".", Separators::GetDecimal())
                                         : value;
    ShowInPlace(GetMaskedText());
}

// Texts are in their columns as they were entered, without literals. These stay where the rest
// would come back at other places.
VString VMaskedTextBox::GetColumnText(bool hasLiterals) const {
    const VString shown = GetAligned(), entered = fMask->GetEntered(shown);
    if (hasLiterals)
        return fMask->GetRead(shown);
    if (fMask->Fill(fMask->GetEmpty(), VRange(0, fMask->GetLength()), entered).shown == shown)
        return entered;
    return fMask->GetPoint() < 0 ? VString(fMask->GetRead(shown)) : Exchange(GetNumber(), ".", "");
}

class VMaskedTextBox::Binding : public TextBinding {
public:
    explicit Binding(VMaskedTextBox& box) : TextBinding(box), fBox(box) {}

private:
    bool Show(const VDataValue* value) override {
        const VString text = value ? value->GetCHAR() : VString();
        const int type = GetColumnType();
        const VEventGenerator::Guard lives(fBox);
        bool isWhole;
        if (text.GetEmpty() || !HasValues(type)) {
            isWhole = TextBinding::Show(value);
            if (!lives)
                return true;
            fHasLiterals = !isWhole && fBox.GetColumnText(true) == text && VDVIsWhole(text);
            isWhole |= fHasLiterals;
        } else {
            if (!fBox.SetValue(text, type) && lives)
                fBox.SetText("");
            isWhole = !lives || fBox.IsWhole(text, type);
        }
        if (!isWhole)
            fBox.ShowUnfitting(text, type);
        return isWhole;
    }

    // What can't be read as a value of its column is none, and not an empty one.
    bool Write() override {
        const int type = GetColumnType();
        if (fBox.GetText().GetEmpty() || !HasValues(type))
            return IsNumeric(type) ? TextBinding::Write()
                                   : GetTarget().SetSourceValue(fBox.GetColumnText(fHasLiterals));
        const VString value = fBox.GetValue(type);
        return !value.GetEmpty() && GetTarget().SetSourceValue(value);
    }

    int GetColumnType() {
        const VDataSource* source = GetDataSource();
        return source ? source->GetColumn(GetDataColumns()).GetType() : SQL_CHAR;
    }
    // Whether the mask's text means a value, and isn't just what was entered.
    bool HasValues(int type) const {
        return type == SQL_DATE || (type == SQL_TIMESTAMP && fBox.HasPlacesForDays()) ||
               (type == SQL_TIME && fBox.fMask->CountSeparators(':')) ||
               (IsNumeric(type) && fBox.HasPlacesForNumbers(type));
    }

    VMaskedTextBox& fBox;
    bool fHasLiterals = false;  // the row's text, which is to keep them
};

bool VMaskedTextBox::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}
