// Dates, times and numbers as people type them.
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "letters.h"
#include "names.h"
#include "separators.h"
#include "vlocale.h"
#include "vmaskedtextbox.h"
#include "winbase.h"

// --- The calendar ---

static std::chrono::sys_days GetFirstOfMonth(unsigned long year, unsigned long month) {
    return std::chrono::year(static_cast<int>(year)) /
           std::chrono::month(static_cast<unsigned>(month) % 12 + 1) / 1;
}

unsigned long VMaskedTextBox::DaysThisYear(unsigned long year, unsigned long month,
                                           unsigned long day) {
    return (GetFirstOfMonth(year, month) - GetFirstOfMonth(year, 0)).count() + day;
}

unsigned long VMaskedTextBox::BaseDate(unsigned long year, unsigned long month, unsigned long day) {
    return (GetFirstOfMonth(year, month) - GetFirstOfMonth(1, 0)).count() + day - 1;
}

void VMaskedTextBox::InvBaseDate(unsigned long number, dateInf* date) {
    const std::chrono::year_month_day day =
        GetFirstOfMonth(1, 0) + std::chrono::days(static_cast<int>(number));
    date->year = static_cast<int>(day.year());
    date->month = static_cast<int>(static_cast<unsigned>(day.month())) - 1;
    date->day = static_cast<int>(static_cast<unsigned>(day.day()));
}

bool VMaskedTextBox::DayCheck(const dateInf* date) {
    constexpr int kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    const bool isFebruary = !date->monthSet || date->month == 1;
    const bool isLonger =
        date->monthSet && isFebruary && date->yearSet && std::chrono::year(date->year).is_leap();
    const int days = date->monthSet ? kDays[date->month % 12] : 28;
    return date->day <= days + isLonger;
}

static int ExpandTwoDigitYear(int year) {
    return year < 50 ? year + 2000 : year < 100 ? year + 1900 : year;
}

// --- What texts are made of ---

// Puts replacements in the place of what the person's locale writes for them. They aren't replaced
// again, so that separators can change their roles.
static std::string ReplaceAll(const VString& text,
                              const std::vector<std::pair<VString, char>>& all) {
    const std::string source = text.GetAnsiText();
    std::string result;
    for (size_t i = 0; i < source.size();) {
        const auto found = std::find_if(all.begin(), all.end(), [&](const auto& each) {
            return each.first.GetAnsiSize() &&
                   source.compare(i, each.first.GetAnsiSize(), each.first.GetAnsiText()) == 0;
        });
        result += found == all.end() ? source[i] : found->second;
        i += found == all.end() ? 1 : found->first.GetAnsiSize();
    }
    return result;
}

// The runs of letters and of digits, without anything between them.
static std::vector<std::string> SplitDateTokens(const std::string& text) {
    std::vector<std::string> tokens;
    for (size_t i = 0; i < text.size();) {
        const auto belongs = IsDigit(text[i]) ? IsDigit : IsLetter;
        const size_t start = i;
        while (i < text.size() && belongs(text[i]))
            ++i;
        if (i > start)
            tokens.push_back(text.substr(start, i - start));
        else
            ++i;
    }
    return tokens;
}

// The first name that begins with the token; -1 when none does.
static int MatchName(const std::string& token, const auto& names) {
    for (size_t i = 0; i < std::size(names); ++i) {
        const std::string_view start = std::string_view(names[i]).substr(0, token.size());
        if (std::equal(token.begin(), token.end(), start.begin(), start.end(),
                       [](char a, char b) { return ToSmall(a) == ToSmall(b); }))
            return static_cast<int>(i);
    }
    return -1;
}

// -1 for what is no number, and for those that no date has.
static int GetNumber(const std::string& digits) {
    constexpr size_t kMostDigits = 7;
    const size_t first = std::min(digits.find_first_not_of('0'), digits.size());
    const bool isNumber = !digits.empty() && std::all_of(digits.begin(), digits.end(), IsDigit);
    return isNumber && digits.size() - first <= kMostDigits ? std::atoi(digits.c_str()) : -1;
}

// --- Dates ---

// A month or weekday in the person's language, whole or short, becomes the English one. What only
// stands between them is dropped, as in "4 de abril de 2018".
static VString TranslateName(const VString& word) {
    const auto isNameIn = [&](const SYSTEMTIME& day, const char* format) {
        char text[100] = " ";
        ::GetDateFormat(LOCALE_USER_DEFAULT, 0, &day, format, text, sizeof text);
        VString name(std::strchr(text, ' ') + 1);
        if (name.Right(1) == ".")
            name = name.Left(name.GetLength() - 1);
        return VString::Compare(word, name, false) == 0;
    };
    for (WORD i = 1; i <= std::size(kMonths); ++i) {
        const SYSTEMTIME first{.wYear = 2006, .wMonth = i, .wDay = 1};
        if (isNameIn(first, "d MMMM") || isNameIn(first, "d MMM"))  // some inflect it beside a day
            return kMonths[i - 1];
        const SYSTEMTIME day{.wYear = 2006, .wMonth = 1, .wDay = i};  // the first is a Sunday
        const bool isWord = word.GetLength() > 1;  // Japanese and Korean write days with Sunday's
        if (isWord && (isNameIn(day, "d dddd") || isNameIn(day, "d ddd")))
            return kWeekdays[(i - 1) % std::size(kWeekdays)];
    }
    const VString format = VLocaleID().GetInfo(LOCALE_SLONGDATE);
    return format.Position("'" + word + "'") == VString::kNotFound ? word : VString("");
}

static VString TranslateNames(const VString& text) {
    const Letters letters = ToLetters(text);
    VString result = "";
    for (auto i = letters.begin(); i != letters.end();) {
        const auto word = std::find_if(i, letters.end(), IsInWord);
        const auto end = std::find_if_not(word, letters.end(), IsInWord);
        result += ToText(Letters(i, word));
        if (word != end)
            result += TranslateName(ToText(Letters(word, end)));
        i = end;
    }
    return result;
}

static int GetWeekday(const dateInf& date) {
    return static_cast<int>((VMaskedTextBox::BaseDate(date.year, date.month, date.day) + 1) % 7);
}

// Checks a date whose parts are known, and its weekday if that was given.
static bool FinishDate(dateInf& date, bool hasWeekday) {
    date.year = ExpandTwoDigitYear(date.year);
    if (!VMaskedTextBox::DayCheck(&date))
        return false;
    const int weekday = GetWeekday(date);
    return std::exchange(date.weekday, weekday) == weekday || !hasWeekday;
}

// Reads the three parts in their order alone.
static bool ParseDate(dateInf& date, const std::string& text, VDateOrder order) {
    std::vector<std::string> tokens = SplitDateTokens(text);
    const auto weekday = std::find_if(tokens.begin(), tokens.end(), [](const auto& token) {
        return MatchName(token, kWeekdays) >= 0;
    });
    const bool hasWeekday = weekday != tokens.end();
    if (hasWeekday) {
        date.weekday = MatchName(*weekday, kWeekdays);
        date.weekdaySet = true;
        tokens.erase(weekday);
    }
    struct {
        int month, day, year;
    } constexpr kPlaces[] = {{0, 1, 2}, {1, 0, 2}, {1, 2, 0}};
    const auto place = static_cast<unsigned>(order);
    if (tokens.size() != 3 || place >= std::size(kPlaces))
        return false;

    const std::string& month = tokens[kPlaces[place].month];
    date.month = MatchName(month, kMonths);
    if (date.month < 0 && GetNumber(month) <= 12)
        date.month = GetNumber(month) - 1;
    date.day = GetNumber(tokens[kPlaces[place].day]);
    date.year = GetNumber(tokens[kPlaces[place].year]);
    if (date.month < 0 || date.day < 1 || date.day > 31 || date.year < 1)
        return false;
    date.monthSet = date.daySet = date.yearSet = true;
    return FinishDate(date, hasWeekday);
}

namespace {

// Finds out what the parts of a date are by their values, and by the order only where several
// readings are possible.
class DateReader {
public:
    DateReader(dateInf& date, VDateOrder order) : fDate(date), fOrder(order) {}

    bool Read(const std::string& text) {
        const std::vector<std::string> tokens = SplitDateTokens(text);
        for (const std::string& token : tokens)
            if (!IsDigit(token[0]) && !TakeName(token))
                return false;
        for (const std::string& token : tokens)
            if (IsDigit(token[0]))
                fNumbers.push_back(GetNumber(token));
        if (fNumbers.size() > 3)
            return false;
        for (size_t i = 0; i < fNumbers.size(); ++i)
            if (!TakeNumber(i))
                return false;
        fDate.monthSet = fHasMonth;
        fDate.yearSet = fHasYear;
        return FinishDate(fDate, fHasWeekday);
    }

    void TellFound() const {
        fDate.weekdaySet = fHasWeekday;
        fDate.daySet = fHasDay;
        fDate.monthSet = fHasMonth;
        fDate.yearSet = fHasYear;
    }

private:
    static bool Take(int& part, bool& isFound, int value) {
        part = value;
        return !std::exchange(isFound, true);
    }
    bool TakeDay(int value) { return Take(fDate.day, fHasDay, value); }
    bool TakeMonth(int value) { return Take(fDate.month, fHasMonth, value - 1); }
    bool TakeYear(int value) { return Take(fDate.year, fHasYear, ExpandTwoDigitYear(value)); }

    bool TakeName(const std::string& token) {
        const int weekday = MatchName(token, kWeekdays);
        if (weekday >= 0)
            return Take(fDate.weekday, fHasWeekday, weekday);
        const int month = MatchName(token, kMonths);
        return month >= 0 && TakeMonth(month + 1);
    }

    // Whether a number behind this one is above a limit. The last one may be left out.
    bool IsLaterAbove(size_t index, int limit, bool withLast = true) const {
        for (size_t i = index + 1; i + !withLast < fNumbers.size(); ++i)
            if (fNumbers[i] > limit)
                return true;
        return false;
    }

    bool TakeNumber(size_t index) {
        const int value = fNumbers[index];
        if (value < 0)
            return false;
        if (value > 3000) {
            const bool isAlone = fNumbers.size() == 1 && !fHasDay && !fHasMonth && !fHasYear;
            if (isAlone)
                VMaskedTextBox::InvBaseDate(value, &fDate);
            fHasDay = fHasMonth = fHasYear = isAlone;
            return isAlone;
        }
        if (value == 0 || value > 31)
            return TakeYear(value);
        return value > 12 ? TakeDayOrYear(index, value) : TakeSmall(index, value);
    }

    bool TakeDayOrYear(size_t index, int value) {
        const bool isDay =
            fOrder != VDateOrder::YearMonthDay ? !fHasDay : fHasYear || IsLaterAbove(index, 31);
        return isDay ? TakeDay(value) : TakeYear(value);
    }

    // What can be a day, a month or a year.
    bool TakeSmall(size_t index, int value) {
        const bool isDayFirst = fOrder == VDateOrder::DayMonthYear;
        const bool isYearFirst = fOrder == VDateOrder::YearMonthDay;
        const int found = fHasDay + fHasMonth + fHasYear;
        if (found >= 2)
            return !fHasMonth ? TakeMonth(value) : !fHasDay ? TakeDay(value) : TakeYear(value);
        if (fHasMonth)
            return isYearFirst && !IsLaterAbove(index, 31) ? TakeYear(value) : TakeDay(value);
        if (fHasDay)
            return isYearFirst && !IsLaterAbove(index, 12) ? TakeYear(value) : TakeMonth(value);
        if (fHasYear || !isYearFirst)
            return isDayFirst && !IsLaterAbove(index, 12, false) ? TakeDay(value)
                                                                 : TakeMonth(value);
        const bool isMonth = IsLaterAbove(index, 31) ||
                             (fNumbers.size() == 3 && fNumbers[1] > 12 && fNumbers[2] > 12);
        return isMonth ? TakeMonth(value) : TakeYear(value);
    }

    dateInf& fDate;
    const VDateOrder fOrder;
    std::vector<int> fNumbers;
    bool fHasWeekday = false;
    bool fHasDay = false;
    bool fHasMonth = false;
    bool fHasYear = false;
};

}  // namespace

bool VMaskedTextBox::FormatInDateInfo(dateInf* date, const VString& text, bool useCurrentDate,
                                      VDateOrder order, bool enforceDateInputOrder) {
    date->month = date->weekday = 0;
    date->day = date->year = 1;
    if (useCurrentDate) {
        SYSTEMTIME now;
        ::GetLocalTime(&now);
        *date = {now.wMonth - 1, now.wYear, now.wDay, now.wDayOfWeek, true, true, true, true};
    }
    if (text.GetNull())
        return false;
    const std::string plain = ReplaceAll(TranslateNames(text), {{Separators::GetDate(), '/'}});
    if (enforceDateInputOrder)
        return ParseDate(*date, plain, order);
    DateReader reader(*date, order);
    const bool isDate = reader.Read(plain);
    if (useCurrentDate)
        date->weekdaySet = date->daySet = date->monthSet = date->yearSet = true;
    else
        reader.TellFound();
    return isDate;
}

// --- Times ---

namespace {

class TimeReader {
public:
    explicit TimeReader(timeInf& time) : fTime(time) {}

    bool Read(const std::string& text) {
        for (size_t i = 0; i < text.size();) {
            const size_t end = std::min(text.find_first_not_of("0123456789", i + 1), text.size());
            const std::string digits = text.substr(i + 1, end - i - 1);
            const char c = ToSmall(text[i]);
            if (IsDigit(c)) {
                if (!TakeNumber(GetNumber(c + digits)))
                    return false;
                i = end;
            } else if (c == 'a' || c == 'p') {
                if (!TakeHalf(c == 'p'))
                    return false;
                i += i + 1 < text.size() && ToSmall(text[i + 1]) == 'm' ? 2 : 1;
            } else if (c == '.') {
                if (!digits.empty() && !TakeFraction(digits))
                    return false;
                i = end;
            } else if (std::strchr(" -/:;\\", c)) {
                ++i;
            } else {
                return false;
            }
        }
        return true;
    }

    void TellFound() const {
        fTime.hoursSet = fCount > 0;
        fTime.minutesSet = fCount > 1;
        fTime.secondsSet = fCount > 2;
        fTime.fractionSet = fHasFraction;
    }

private:
    bool TakeNumber(int value) {
        int* const parts[] = {&fTime.hours, &fTime.minutes, &fTime.seconds};
        if (fCount == 3 || value < 0 || value > (fCount ? 59 : 23))
            return false;
        *parts[fCount++] = value;
        if (fCount == 1 && fIsAfternoon && value < 12)
            fTime.hours += 12;
        return true;
    }
    bool TakeHalf(bool isAfternoon) {
        if (std::exchange(fHasHalf, true))
            return false;
        fIsAfternoon = isAfternoon;
        if (isAfternoon && fCount && fTime.hours < 12)
            fTime.hours += 12;
        return true;
    }
    bool TakeFraction(std::string digits) {
        digits.resize(6, '0');
        fTime.fraction = std::atoi(digits.c_str());
        return !std::exchange(fHasFraction, true);
    }

    timeInf& fTime;
    int fCount = 0;  // of hours, minutes and seconds
    bool fHasFraction = false;
    bool fHasHalf = false;
    bool fIsAfternoon = false;
};

}  // namespace

bool VMaskedTextBox::FormatInTimeInfo(timeInf* time, const VString& text, bool useCurrentTime) {
    if (text.GetNull())
        return false;
    time->hours = time->minutes = time->seconds = time->fraction = 0;
    if (useCurrentTime) {
        SYSTEMTIME now;
        ::GetLocalTime(&now);
        *time = {now.wHour, now.wMinute, now.wSecond, now.wMilliseconds / 10 * 10000,
                 true,      true,        true,        true};
    }
    TimeReader reader(*time);
    const bool isTime = reader.Read(ReplaceAll(text, {{Separators::GetTime(), ':'}}));
    if (!useCurrentTime)
        reader.TellFound();
    return isTime;
}

// --- Numbers ---

namespace {

class NumberReader {
public:
    explicit NumberReader(numInf& number) : fNumber(number) {}

    bool Read(const std::string& text) {
        for (const char c : text)
            if (!(IsDigit(c) ? TakeDigit(c) : TakeSign(ToSmall(c))))
                return false;
        fNumber.exponent = (Has(kNegativeExponent) ? -fExponent : fExponent) + fShift;
        fNumber.digits = fDigits.c_str();
        return Has(kDigit) || text.find_first_not_of(' ') == text.npos;
    }

private:
    static constexpr char kDigit = '0', kExponentDigit = '1', kNegativeExponent = 'n';

    bool Has(char c) const { return fSeen.find(c) != fSeen.npos; }
    bool Once(char c) {
        const bool isFirst = !Has(c);
        fSeen += c;
        return isFirst;
    }
    // Zeros before the others don't count.
    bool IsSignificant() const { return !fDigits.empty() || Has('.'); }
    bool IsEnded() const { return fSeen.find_first_of("e)%") != fSeen.npos; }

    bool TakeDigit(char c) {
        if (Has('e')) {
            constexpr int kMost = 9999;
            Once(kExponentDigit);
            fExponent = fExponent * 10 + c - '0';
            return fExponent <= kMost;
        }
        if (IsEnded())
            return false;
        Once(kDigit);
        if (c != '0' || IsSignificant())
            fDigits += c;
        fShift -= Has('.');
        return true;
    }

    bool TakeSign(char c) {
        const bool isBefore = Has('e') ? !Has(kExponentDigit) : !IsSignificant();
        switch (c) {
        case ' ': return true;
        case 'e': return Has(kDigit) && Once(c);
        case '.': return !IsEnded() && Once(c);
        case ',': return !IsEnded() && IsSignificant();
        case '+': return isBefore;
        case '-':
            if (Has('e'))
                return isBefore && Once(kNegativeExponent);
            fNumber.negative = !fNumber.negative;
            return isBefore;
        case '(':
        case '$': return !IsSignificant() && Once(c);
        case ')': fNumber.negative = !fNumber.negative; return Has('(') && Once(c);
        case '%': fShift -= 2; return IsSignificant() && Once(c);
        default: return false;
        }
    }

    numInf& fNumber;
    std::string fDigits;
    std::string fSeen;  // what may stand there only once, or in an order
    int fExponent = 0;
    int fShift = 0;  // of the exponent, by the point and by percent
};

// Where points separate thousands, that of databases and programs is known by what stands behind
// it.
void RestorePoint(std::string& number) {
    constexpr size_t kGroup = 3;
    const size_t place = number.find(',');
    if (place == number.npos || number.find_first_of(",.", place + 1) != number.npos)
        return;
    const size_t end = std::min(number.find_first_not_of("0123456789", place + 1), number.size());
    if (end - place - 1 != kGroup)
        number[place] = '.';
}

}  // namespace

bool VMaskedTextBox::FormatInNumberInfo(numInf* number, const VString& text) {
    if (text.GetNull())
        return false;
    *number = {};
    const VString thousands = Separators::GetThousands();
    std::string plain =
        ReplaceAll(text, {{Separators::GetDecimal(), '.'}, {thousands, ','}, {"−", '-'}});
    if (thousands == "’")  // keyboards have the plain one
        std::ranges::replace(plain, '\'', ',');
    if (thousands == ".")
        RestorePoint(plain);
    return NumberReader(*number).Read(plain);
}
