#include "ole/automation/valuetexts.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <vector>

#include "kernel/text.h"
#include "winbase.h"
#include "winnls.h"

namespace platform {

namespace {

constexpr std::u16string_view kBlanks = u" \t\r\n\u00A0\u202F";

std::u16string LocaleText(LCID locale, LCTYPE type) {
    char text[100];
    const int size = GetLocaleInfo(locale, type, text, sizeof text);
    return WideFromAnsi({text, size ? size - 1u : 0u});
}

std::u16string_view Trimmed(std::u16string_view text) {
    const size_t first = text.find_first_not_of(kBlanks);
    if (first == text.npos)
        return {};
    return text.substr(first, text.find_last_not_of(kBlanks) - first + 1);
}

bool IsDigit(char16_t c) {
    return c >= '0' && c <= '9';
}

bool Remove(std::u16string_view& text, std::u16string_view part, bool atEnd) {
    if (part.empty() || !(atEnd ? text.ends_with(part) : text.starts_with(part)))
        return false;
    text = Trimmed(atEnd ? text.substr(0, text.size() - part.size()) : text.substr(part.size()));
    return true;
}

void RemoveLeadingZeros(std::string& digits) {
    digits.erase(0, digits.find_first_not_of('0'));
}

// What follows "&".
std::optional<WrittenNumber> ReadCode(std::u16string_view text) {
    const int base = text.starts_with(u'H') || text.starts_with(u'h')   ? 16
                     : text.starts_with(u'O') || text.starts_with(u'o') ? 8
                                                                        : 0;
    const std::string digits(text.begin() + (base ? 1 : 0), text.end());
    uint32_t value;
    const auto end =
        std::from_chars(digits.data(), digits.data() + digits.size(), value, base ? base : 8);
    if (end.ec != std::errc() || end.ptr != digits.data() + digits.size())
        return std::nullopt;
    const int64_t number = static_cast<int32_t>(value);
    WrittenNumber written{number < 0, std::to_string(std::abs(number)), 0};
    RemoveLeadingZeros(written.digits);
    return written;
}

}  // namespace

// --- Numbers ---

double WrittenNumber::ToDouble() const {
    const std::string text = (digits.empty() ? "0" : digits) + "e" + std::to_string(exponent);
    double number = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc())
        number = exponent + static_cast<int>(digits.size()) > 0 ? HUGE_VAL : 0;
    return isNegative ? -number : number;
}

std::optional<__int128> WrittenNumber::ToWhole(int decimals) const {
    const long shift = long{exponent} + decimals;
    const long kept = static_cast<long>(digits.size()) + shift;
    if (digits.empty() || kept < 0)
        return 0;
    if (kept > 20)
        return std::nullopt;
    __int128 whole = 0;
    for (long i = 0; i < kept; ++i)
        whole = whole * 10 + (i < static_cast<long>(digits.size()) ? digits[i] - '0' : 0);
    if (shift < 0) {
        const std::string_view cut = std::string_view(digits).substr(kept);
        const bool isHalf = cut[0] == '5' && cut.find_first_not_of('0', 1) == cut.npos;
        if (isHalf ? whole % 2 : cut[0] >= '5')
            ++whole;
    }
    return isNegative ? -whole : whole;
}

// Takes a sign and the currency's symbol from both ends, and answers whether there was a symbol.
static bool RemoveMarks(std::u16string_view& text, std::u16string_view symbol,
                        WrittenNumber& number) {
    bool hasSign = false, hasSymbol = false;
    for (bool found = true; found;) {
        found = false;
        for (const bool atEnd : {false, true}) {
            if (!hasSign && text.starts_with(u'(') && text.ends_with(u')')) {
                text = Trimmed(text.substr(1, text.size() - 2));
                found = hasSign = number.isNegative = true;
            } else if (!hasSign && Remove(text, u"-", atEnd)) {
                found = hasSign = number.isNegative = true;
            } else if (!hasSign && Remove(text, u"+", atEnd)) {
                found = hasSign = true;
            } else if (!hasSymbol && Remove(text, symbol, atEnd)) {
                found = hasSymbol = true;
            }
        }
    }
    return hasSymbol;
}

// Takes the digits with the separators between them; false when there are none.
static bool TakeDigits(std::u16string_view& text, LCID locale, bool isAmount,
                       WrittenNumber& number) {
    const std::u16string decimal =
        LocaleText(locale, isAmount ? LOCALE_SMONDECIMALSEP : LOCALE_SDECIMAL);
    const std::u16string thousand =
        LocaleText(locale, isAmount ? LOCALE_SMONTHOUSANDSEP : LOCALE_STHOUSAND);
    const bool blankSeparates = Trimmed(thousand).empty();
    bool hasDecimal = false;
    while (!text.empty()) {
        const bool isWhole = !hasDecimal && !number.digits.empty();
        size_t length = 1;
        if (IsDigit(text[0])) {
            number.digits += static_cast<char>(text[0]);
            number.exponent -= hasDecimal;
        } else if (!hasDecimal && !decimal.empty() && text.starts_with(decimal)) {
            hasDecimal = true;
            length = decimal.size();
        } else if (isWhole && !thousand.empty() && text.starts_with(thousand)) {
            length = thousand.size();
        } else if (!isWhole || !blankSeparates || kBlanks.find(text[0]) == kBlanks.npos) {
            break;
        }
        text.remove_prefix(length);
    }
    return !number.digits.empty();
}

// What follows the digits; false when that is no exponent.
static bool TakeExponent(std::u16string_view text, WrittenNumber& number) {
    if (text.empty())
        return true;
    if (text[0] != 'e' && text[0] != 'E')
        return false;
    std::string digits(text.begin() + 1, text.end());
    if (digits.starts_with('+'))
        digits.erase(0, 1);
    int exponent;
    const char* const end = digits.data() + digits.size();
    const auto read = std::from_chars(digits.data(), end, exponent);
    if (read.ec != std::errc() || read.ptr != end || std::abs(exponent) > 1000)
        return false;
    number.exponent += exponent;
    return true;
}

std::optional<WrittenNumber> ReadNumber(std::u16string_view text, LCID locale) {
    text = Trimmed(text);
    if (Remove(text, u"&", false))
        return ReadCode(text);

    // Most numbers are written in digits alone, and a locale takes time to ask.
    WrittenNumber number;
    if (!text.empty() && std::all_of(text.begin(), text.end(), IsDigit)) {
        number.digits.assign(text.begin(), text.end());
        RemoveLeadingZeros(number.digits);
        return number;
    }

    const bool isAmount = RemoveMarks(text, LocaleText(locale, LOCALE_SCURRENCY), number);
    if (!TakeDigits(text, locale, isAmount, number) || !TakeExponent(text, number))
        return std::nullopt;
    RemoveLeadingZeros(number.digits);
    return number;
}

std::u16string TextOfNumber(double number, int digits, LCID locale) {
    char buffer[32];
    std::snprintf(buffer, sizeof buffer, "%.*G", digits, number ? number : 0.0);
    std::u16string text(buffer, buffer + std::char_traits<char>::length(buffer));
    if (const size_t point = text.find(u'.'); point != text.npos)
        text.replace(point, 1, LocaleText(locale, LOCALE_SDECIMAL));
    return text;
}

std::u16string TextOfCurrency(CY amount, LCID locale) {
    const uint64_t size = amount.int64 < 0 ? -static_cast<uint64_t>(amount.int64) : amount.int64;
    const std::string whole = std::to_string(size / 10000);
    std::u16string text(amount.int64 < 0 ? u"-" : u"");
    text.append(whole.begin(), whole.end());
    if (const unsigned fraction = size % 10000) {
        std::string digits = std::to_string(10000 + fraction).substr(1);
        digits.resize(digits.find_last_not_of('0') + 1);
        text += LocaleText(locale, LOCALE_SDECIMAL);
        text.append(digits.begin(), digits.end());
    }
    return text;
}

// --- Dates ---

namespace {

// The parts of a date, as they are found in a text one after the other.
class DateReader {
public:
    explicit DateReader(LCID locale) : fLocale(locale) {}

    bool Read(std::u16string_view text) {
        const std::u16string dateSeparator = LocaleText(fLocale, LOCALE_SDATE);
        const std::u16string timeSeparator = LocaleText(fLocale, LOCALE_STIME);
        while (!(text = Trimmed(text)).empty()) {
            if (IsDigit(text[0])) {
                if (!ReadFields(text, dateSeparator, timeSeparator))
                    return false;
            } else if (text[0] == ',' || text[0] == '.' || text[0] == '-' || text[0] == '/') {
                text.remove_prefix(1);
            } else if (!ReadHalf(text) && !ReadWord(text)) {
                return false;
            }
        }
        if (!fHalf || !fTime.empty())
            return true;
        if (!fBeforeHalf)
            return false;
        fTime.push_back(fNumbers[fBeforeHalf - 1]);  // as in "3 PM"
        fNumbers.erase(fNumbers.begin() + fBeforeHalf - 1);
        return true;
    }

    std::optional<DATE> GetDate() const {
        SYSTEMTIME time = {.wYear = 1899, .wMonth = 12, .wDay = 30};
        if (!fTime.empty() && !SetTime(time))
            return std::nullopt;
        if (fTime.empty() && fNumbers.empty() && !fMonth)
            return std::nullopt;
        DATE date;
        if (fNumbers.empty() && !fMonth)
            return SystemTimeToVariantTime(&time, &date) ? std::optional(date) : std::nullopt;
        return SetDate(time);
    }

private:
    struct Number {
        unsigned value;
        size_t length;
        // What can only be a year.
        bool IsYear() const { return length > 2 || value > 31; }
    };
    enum Half { None, Morning, Afternoon };
    static constexpr std::u16string_view kBetween = u" \t\u00A0\u202F,./-0123456789";

    // Numbers with separators between: a time, or some of a date's.
    bool ReadFields(std::u16string_view& text, std::u16string_view dateSeparator,
                    std::u16string_view timeSeparator) {
        std::vector<Number> fields;
        bool isTime = false;
        for (;;) {
            Number field = {0, 0};
            for (; field.length < text.size() && IsDigit(text[field.length]); ++field.length) {
                if (field.length == 4)
                    return false;
                field.value = field.value * 10 + (text[field.length] - '0');
            }
            text.remove_prefix(field.length);
            fields.push_back(field);
            // Some locales write dates and times with the same character; the date comes first.
            const bool isTimes = text.starts_with(u':') ||
                                 (!timeSeparator.empty() && text.starts_with(timeSeparator) &&
                                  (timeSeparator != dateSeparator || fNumbers.size() > 1));
            const size_t length = text.starts_with(u':') ? 1 : isTimes ? timeSeparator.size() : 0;
            if (!isTimes || length >= text.size() || !IsDigit(text[length]))
                break;
            isTime = true;
            text.remove_prefix(length);
        }
        if (!isTime) {
            fNumbers.push_back(fields[0]);
            return true;
        }
        if (!fTime.empty())
            return false;
        fTime = std::move(fields);
        return true;
    }

    // Some languages have it before the time, or write it with points and blanks.
    bool ReadHalf(std::u16string_view& text) {
        const std::pair<std::u16string, Half> names[] = {
            {LocaleText(fLocale, LOCALE_S1159), Morning},
            {LocaleText(fLocale, LOCALE_S2359), Afternoon},
            {u"AM", Morning},
            {u"PM", Afternoon}};
        for (const auto& [name, half] : names) {
            const bool isWhole =
                text.size() <= name.size() || kBetween.find(text[name.size()]) != kBetween.npos;
            if (fHalf || name.empty() || !isWhole ||
                Folded(AnsiFromWide(text.substr(0, name.size()))) != Folded(AnsiFromWide(name)))
                continue;
            fHalf = half;
            fBeforeHalf = fNumbers.size();
            text.remove_prefix(name.size());
            return true;
        }
        return false;
    }

    bool ReadWord(std::u16string_view& text) {
        const size_t length = std::min(text.find_first_of(kBetween), text.size());
        const std::string word = AnsiFromWide(text.substr(0, length));
        text.remove_prefix(length);
        const auto is = [&](std::u16string_view name) {
            return !name.empty() && Folded(word) == Folded(AnsiFromWide(name));
        };
        for (const LCID locale : {fLocale, LCID{0x0409}}) {
            for (LCTYPE i = 0; i < 12; ++i) {
                std::u16string shortName = LocaleText(locale, LOCALE_SABBREVMONTHNAME1 + i);
                if (shortName.ends_with(u'.'))
                    shortName.pop_back();
                if (is(LocaleText(locale, LOCALE_SMONTHNAME1 + i)) || is(shortName)) {
                    if (fMonth)
                        return false;
                    fMonth = i + 1;
                    return true;
                }
            }
            for (LCTYPE i = 0; i < 7; ++i)
                if (is(LocaleText(locale, LOCALE_SDAYNAME1 + i)) ||
                    is(LocaleText(locale, LOCALE_SABBREVDAYNAME1 + i)))
                    return true;
        }
        // Some dates and times have a word that means nothing, such as that for "year".
        const std::u16string formats =
            LocaleText(fLocale, LOCALE_SSHORTDATE) + LocaleText(fLocale, LOCALE_STIMEFORMAT);
        return formats.find(u"'" + WideFromAnsi(word)) != formats.npos;
    }

    bool SetTime(SYSTEMTIME& time) const {
        if (fTime.size() > 3)
            return false;
        unsigned hour = fTime[0].value;
        if (fHalf && hour > 12)
            return false;
        if (fHalf)
            hour = hour % 12 + (fHalf == Afternoon ? 12 : 0);
        time.wHour = hour;
        time.wMinute = fTime.size() > 1 ? fTime[1].value : 0;
        time.wSecond = fTime.size() > 2 ? fTime[2].value : 0;
        return true;
    }

    std::optional<DATE> SetDate(SYSTEMTIME time) const {
        SYSTEMTIME now;
        GetLocalTime(&now);
        const Number thisYear = {now.wYear, 4};
        const Number first = {1, 1};
        const std::vector<Number>& n = fNumbers;
        const auto make = [&](Number year, unsigned month, Number day) -> std::optional<DATE> {
            const unsigned century = year.length > 2 ? 0 : year.value < 30 ? 2000 : 1900;
            time.wYear = year.value + century;
            time.wMonth = month;
            time.wDay = day.value;
            DATE date;
            if (!SystemTimeToVariantTime(&time, &date))
                return std::nullopt;
            return date;
        };
        if (fMonth) {
            switch (n.size()) {
            case 0: return make(thisYear, fMonth, first);
            case 1: return n[0].IsYear() ? make(n[0], fMonth, first) : make(thisYear, fMonth, n[0]);
            case 2: return n[0].IsYear() ? make(n[0], fMonth, n[1]) : make(n[1], fMonth, n[0]);
            default: return std::nullopt;
            }
        }
        const std::u16string order = LocaleText(fLocale, LOCALE_IDATE);
        const bool monthFirst = order != u"1";
        std::optional<DATE> date;
        if (n.size() == 2) {
            if (n[1].IsYear())
                return make(n[1], n[0].value, first);
            if (n[0].IsYear())
                return make(n[0], n[1].value, first);
            date = make(thisYear, n[!monthFirst].value, n[monthFirst]);
            return date ? date : make(thisYear, n[monthFirst].value, n[!monthFirst]);
        }
        if (n.size() != 3)
            return std::nullopt;
        if (n[0].IsYear() || (order == u"2" && !n[2].IsYear()))
            date = make(n[0], n[1].value, n[2]);
        if (!date && !n[0].IsYear())
            date = make(n[2], n[!monthFirst].value, n[monthFirst]);
        if (!date && !n[0].IsYear())
            date = make(n[2], n[monthFirst].value, n[!monthFirst]);
        return date;
    }

    const LCID fLocale;
    std::vector<Number> fNumbers;  // of the date
    unsigned fMonth = 0;           // by name
    std::vector<Number> fTime;
    Half fHalf = None;
    size_t fBeforeHalf = 0;  // how many numbers of the date stand before it
};

}  // namespace

std::optional<DATE> ReadDate(std::u16string_view text, LCID locale) {
    DateReader reader(locale);
    return reader.Read(text) ? reader.GetDate() : std::nullopt;
}

std::u16string TextOfDate(DATE date, LCID locale) {
    SYSTEMTIME time;
    if (!VariantTimeToSystemTime(date, &time))
        return {};
    const bool isDayZero = std::trunc(date) == 0;
    const bool isMidnight = !time.wHour && !time.wMinute && !time.wSecond;
    std::string text;
    char part[200];
    if (!isDayZero && GetDateFormat(locale, DATE_SHORTDATE, &time, nullptr, part, sizeof part))
        text = part;
    if ((isDayZero || !isMidnight) && GetTimeFormat(locale, 0, &time, nullptr, part, sizeof part))
        text += (text.empty() ? "" : " ") + std::string(part);
    // Where dates have the same points between their numbers, a time alone would be read as one.
    if (isDayZero && LocaleText(locale, LOCALE_STIME) == LocaleText(locale, LOCALE_SDATE))
        std::ranges::replace(text, '.', ':');
    return WideFromAnsi(text);
}

}  // namespace platform
