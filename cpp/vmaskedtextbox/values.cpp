// What a mask's text means to a column, and how a column's values show in the mask.
#include <algorithm>
#include <string>

#include "mask.h"
#include "separators.h"
#include "sqlext.h"

constexpr unsigned long kDateLength = 10;

// --- Parts ---

Letters Mask::GetEntered(const Letters& shown, const Field& field) const {
    return GetEntered(Clear(Clear(shown, VRange(0, field.begin)), VRange(field.end, GetLength())));
}

// Nothing when it has gaps, since it is still being typed then.
std::optional<Letters> Mask::GetPart(const Letters& shown, const Field& field) const {
    const Letters entered = GetEntered(shown, field);
    const bool isWhole = shown.substr(0, field.end).find(entered, field.begin) != shown.npos;
    return isWhole ? std::optional(entered) : std::nullopt;
}

bool Mask::HasPart(const Letters& shown, Part part) const {
    return std::ranges::any_of(fFields, [&](const Field& each) {
        return each.part == part && !GetEntered(shown, each).empty();
    });
}

Letters Mask::GetParts(const Letters& shown, char32_t between) const {
    Letters text;
    for (const Field& each : fFields)
        text += (&each == &fFields[0] ? Letters() : Letters(1, between)) + GetEntered(shown, each);
    return text;
}

// --- Dates ---

// Reads the parts of a date in their order alone.
static VString ReadDate(const VString& text, const VString& pattern, VDateOrder order) {
    return VMaskedTextBox::Format(text, "D:" + pattern, false, true, order, true);
}

// In another order where the mask's own makes no sense. Only a whole year may stand elsewhere,
// since a day that doesn't exist would become one. An order that is enforced gives way only to such
// a year in front, and to the name of a month.
VString Mask::FindDate(const VString& text) const {
    constexpr VDateOrder kYearFirst = VDateOrder::YearMonthDay;
    const bool hasName = std::ranges::any_of(ToLetters(text), IsLetter);
    for (const VDateOrder order :
         {fOrder, VDateOrder::MonthDayYear, VDateOrder::DayMonthYear, kYearFirst}) {
        const VString date = ReadDate(text, "yyyy-mm-dd", order);
        const bool hasYearThere = (order == kYearFirst) == (fOrder == kYearFirst) ||
                                  text.Position(date.Left(4)) != VString::kNotFound;
        const bool isAllowed = !fEnforcesOrder || hasName || order == fOrder || order == kYearFirst;
        if (!date.GetEmpty() && hasYearThere && isAllowed)
            return date;
    }
    return "";
}

// Days and months may have one digit. Years with one or three are still being typed.
VString Mask::GetDate(const Letters& shown) const {
    const size_t year = fOrder == VDateOrder::YearMonthDay ? 0 : 2;
    VString text = "";
    for (size_t i = 0; i < fFields.size() && fFields[i].part == Part::Text; ++i) {
        const std::optional<Letters> part = GetPart(shown, fFields[i]);
        if (!part || part->empty() || (i == year && part->size() % 2))
            return "";
        text += (i == year && *part == U"00" ? VString("2000") : ToText(*part)) + "/";
    }
    return FindDate(text);
}

// What isn't written as databases do it may be half a date, which would be read as another one.
VString Mask::ShowDate(const VString& date, bool hasWholeYear) const {
    constexpr const char* kPatterns[][2] = {
        {"mm/dd/yy", "mm/dd/yyyy"}, {"dd/mm/yy", "dd/mm/yyyy"}, {"yy/mm/dd", "yyyy/mm/dd"}};
    constexpr int kPlaces = 8;
    int places = 0;
    for (const Field& each : fFields)
        places += each.part == Part::Text ? each.end - each.begin : 0;
    const char* pattern = kPatterns[static_cast<int>(fOrder)][hasWholeYear || places >= kPlaces];
    return date[4] == '-' ? ReadDate(date, pattern, VDateOrder::YearMonthDay) : VString("");
}

Letters Mask::ConvertDate(const Letters& text) const {
    if (!IsDateOrTime(fColumnType) || Has(':'))
        return {};
    // Databases write a time behind the day, for which there is no place here.
    const size_t time = text.find(':');
    const Letters day = time == text.npos ? text : text.substr(0, text.find_last_of(U" T", time));
    const VString date = FindDate(ToText(day));
    const bool hasYear = !date.GetEmpty() && day.find(ToLetters(date.Left(4))) != day.npos;
    return hasYear ? ToLetters(ShowDate(date, false)) : Letters();
}

// It may be that of the month, and the numbers around it make another date. One letter is a slip.
bool Mask::HasUnknownName(const Letters& text) const {
    const Letters before = text.substr(0, text.find_last_of(U"0123456789") + 1);
    return (fColumnType == SQL_DATE || fColumnType == SQL_TIMESTAMP) && !TakesLetters() &&
           std::ranges::count_if(before, IsInWord) > 1;
}

// Without the digits that found no place it would be another one: 01/02/20 for 01022003.
bool Mask::IsCutDate(const Letters& left) const {
    return (fColumnType == SQL_DATE || fColumnType == SQL_TIMESTAMP) &&
           std::ranges::any_of(left, IsDigit);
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
VString Mask::GetTime(const Letters& shown) const {
    VString text = "";
    for (const Field& each : fFields) {
        if (each.part != Part::Time)
            continue;
        const std::optional<Letters> part = GetPart(shown, each);
        const bool isFirst = text.GetEmpty(), isNumber = fKinds[each.begin] == '#';
        const bool isOpen = isNumber && shown[each.end - 1] == fPrompt;
        if (!part || (isFirst ? part->empty() : isOpen && !part->empty()))
            return "";
        text += (part->empty() && isNumber ? VString("0") : ToText(*part)) + ":";
    }
    return ReadTime(text, "tt\\:mm\\:ss");
}

// Halves of the day need letters behind the numbers.
VString Mask::ShowTime(const VString& time) const {
    if (!Has(':') || fFields.empty())
        return "";
    const char32_t last = fKinds[fFields.back().begin];
    const bool hasHalf = last == 'U' || last == 'L' || last == 'M';
    const VString rest = std::ranges::count(fKinds, U':') > 1 ? ":mm:ss" : ":mm";
    return ReadTime(time, !hasHalf ? "tt" + rest : "hh" + rest + (last == 'L' ? " a" : " A"));
}

// --- Numbers ---

static VString ShowNumber(const VString& number) {
    const unsigned long point = number.Position(".");
    return point == VString::kNotFound
               ? number
               : number.Left(point) + Separators::GetDecimal() + number.Substring(point + 1);
}

// With all decimals of the mask; "" when they aren't enough, and for what is no number.
VString Mask::WriteNumber(const std::string& number) const {
    const size_t point = std::min(number.find('.'), number.size());
    const bool isNegative = number.starts_with('-');
    std::string whole = number.substr(isNegative, point - isNegative);
    std::string decimals = point < number.size() ? number.substr(point + 1) : "";
    if ((whole + decimals).empty() ||
        (whole + decimals).find_first_not_of("0123456789") != whole.npos)
        return "";
    whole.erase(0, std::min(whole.find_first_not_of('0'), whole.size() - !whole.empty()));
    decimals.erase(decimals.find_last_not_of('0') + 1);
    const size_t places = Has('.') ? std::ranges::count(fKinds.substr(Find('.')), U'#') : 0;
    if (decimals.size() > places)
        return "";
    decimals.resize(places, '0');
    return VString(isNegative ? "-" : "") + (whole.empty() ? "0" : whole.c_str()) +
           (places ? "." : "") + decimals.c_str();
}

VString Mask::GetNumber(const Letters& shown) const {
    return WriteNumber(ToText(GetParts(Align(shown, true), '.')).GetAnsiText());
}

// --- Any of them ---

// A day alone is its midnight.
VString Mask::GetValue(const Letters& shown) const {
    const bool hasDay = HasPart(shown, Part::Text), hasTime = HasPart(shown, Part::Time);
    switch (fColumnType) {
    case SQL_DATE: return hasTime ? VString("") : GetDate(shown);
    case SQL_TIME: return hasDay ? VString("") : GetTime(shown);
    case SQL_TIMESTAMP: {
        const VString date = GetDate(shown), time = hasTime ? GetTime(shown) : VString("00:00:00");
        return date.GetEmpty() || time.GetEmpty() ? VString("") : date + " " + time;
    }
    default: return IsNumber() && !GetEntered(shown).empty() ? GetNumber(shown) : VString("");
    }
}

VString Mask::ShowValue(const VString& value) const {
    if (fColumnType == SQL_TIME)
        return ShowTime(value);
    if (!IsDateOrTime(fColumnType))
        return IsNumber() ? ShowNumber(WriteNumber(value.GetAnsiText())) : VString("");
    const VString date = ShowDate(value.Left(kDateLength), false);
    return fColumnType == SQL_DATE || date.GetEmpty()
               ? date
               : date + " " + ShowTime(value.Substring(kDateLength));
}

VString Mask::ShowWhole(const VString& value) const {
    return fColumnType == SQL_DATE  ? ShowDate(value, true)
           : IsNumeric(fColumnType) ? ShowNumber(value)
                                    : value;
}

// Some fields have spaces for empty places, which databases take for none.
constexpr char32_t kNoCharacter = '_';

VString Mask::GetRefusedText(Letters shown) const {
    std::ranges::replace(shown, fPrompt, kNoCharacter);
    return ToText(shown.find(kNoCharacter) == shown.npos ? shown + kNoCharacter : shown);
}

// Many databases keep days as the midnight before them, and times with fractions.
static bool IsSameTime(const std::string& one, const std::string& other) {
    const auto [a, b] = std::ranges::mismatch(one, other);
    const std::string rest = std::string(a, one.end()) + std::string(b, other.end());
    return (a == one.end() || b == other.end()) && rest.find_first_not_of(" 0:.") == rest.npos;
}

// Without a column, only numbers can't be another text.
bool Mask::HasAllOf(const VString& text, const Letters& shown) const {
    const VString value = GetValue(shown),
                  number = IsNumber() ? WriteNumber(text.GetAnsiText()) : VString("");
    if (!number.GetEmpty())
        return number == value;
    if (!value.GetEmpty() && !IsNumber() && IsSameTime(text.GetAnsiText(), value.GetAnsiText()))
        return true;
    const auto drop = [this](Letters letters) {
        std::erase_if(letters, [this](char32_t c) {
            return c == kNoCharacter || fEmpty.find(c) != fEmpty.npos;
        });
        return letters;
    };
    return drop(ToLetters(text)) == drop(shown) || (!fColumnType && value.GetEmpty());
}
