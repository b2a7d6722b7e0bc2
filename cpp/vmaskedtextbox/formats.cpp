// Texts, dates, times and numbers in the formats that programs choose.
#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>

#include "letters.h"
#include "names.h"
#include "separators.h"
#include "vmaskedtextbox.h"
#include "winbase.h"

namespace {

// Reads a pattern character by character; 0 stands behind its end.
class Pattern {
public:
    explicit Pattern(const VString& text, unsigned long place = 0)
        : fText(ToLetters(text)), fPlace(place) {}

    char32_t Peek(int ahead = 0) const {
        return fPlace + ahead < fText.size() ? fText[fPlace + ahead] : 0;
    }
    char32_t Take() {
        const char32_t character = Peek();
        fPlace += character != 0;
        return character;
    }
    void Skip(int count) { fPlace += count; }
    int GetPlace() const { return static_cast<int>(fPlace); }

    // How often a letter follows, at most so many times; in capitals, too.
    int CountRun(char32_t letter, int most) const {
        int count = 0;
        while (count < most && ToSmall(Peek(count)) == letter)
            ++count;
        return count;
    }
    int TakeRun(char32_t letter, int most) {
        const int count = CountRun(letter, most);
        Skip(count);
        return count;
    }

private:
    const Letters fText;
    unsigned long fPlace;
};

// Writes what a pattern asks for, up to the first code whose value is missing.
class PatternWriter {
public:
    explicit PatternWriter(const VString& pattern) : fCodes(pattern) {}
    virtual ~PatternWriter() = default;

    VString Write() {
        while (const char32_t c = fCodes.Take())
            if (!WriteCode(c))
                break;
        return fResult;
    }

protected:
    // Writes a code that begins with this character; false when its value is missing.
    virtual bool WriteCode(char32_t c) = 0;

    template <class Text>
    bool Copy(const Text& text) {
        fResult += text;
        return true;
    }

    Pattern fCodes;
    VString fResult = "";
};

struct Named {
    const char* name;
    const char* pattern;
};

}  // namespace

static VString FindPattern(const VString& pattern, const auto& names) {
    for (const Named& each : names)
        if (VString::Compare(pattern, each.name, false) == 0)
            return each.pattern;
    return pattern;
}

// --- Texts ---

static char32_t Convert(char32_t kind, char32_t c) {
    if (kind == 'u' && IsSmall(c))
        return c - 'a' + 'A';
    return kind == 'l' ? ToSmall(c) : c;
}

VString VMaskedTextBox::FormatOutString(const VString& text, const VString& pattern) {
    if (text.GetNull() || pattern.GetNull())
        return VString::GetNullString();
    VString result = "";
    Pattern codes(pattern), source(text);
    while (const char32_t c = codes.Take()) {
        const char32_t kind = ToSmall(c);
        if (kind != 'u' && kind != 'l' && kind != 'm') {
            result += c == '\\' ? codes.Take() : c;
            continue;
        }
        const auto length = static_cast<int>(text.GetLength());
        int count = 0;
        if (codes.Peek() == '*')
            codes.Skip(1), count = length;
        else
            while (IsDigit(codes.Peek()))
                count = std::min<int>(count * 10 + codes.Take() - '0', length);
        for (; count > 0 && source.Peek(); --count)
            result += Convert(kind, source.Take());
    }
    return result;
}

// --- Dates ---

bool VMaskedTextBox::GetEraYear(unsigned long year, VString& name, unsigned long& eraYear) {
    SYSTEMTIME date;
    ::GetSystemTime(&date);
    date.wYear = static_cast<WORD>(year);
    if (date.wMonth == 2 && date.wDay == 29)
        date.wDay = 28;
    char text[100];
    if (!::GetDateFormat(LOCALE_SYSTEM_DEFAULT, DATE_USE_ALT_CALENDAR, &date, "gg yy", text,
                         sizeof text))
        return false;
    const VString era = text;
    const unsigned long end = era.Position(u' ');
    name = end == VString::kNotFound ? era : era.Left(end);
    eraYear = end == VString::kNotFound ? 0 : era.Substring(end).GetULong();
    return true;
}

namespace {

class DateWriter : public PatternWriter {
public:
    DateWriter(const dateInf& date, const VString& pattern, bool usePeriods)
        : PatternWriter(pattern), fDate(date), fUsePeriods(usePeriods) {}

private:
    bool WriteCode(char32_t c) override {
        switch (const char32_t letter = ToSmall(c)) {
        case 'd': return fDate.daySet && WriteDay(fCodes.TakeRun('d', 3));
        case 'm': return fDate.monthSet && WriteMonth(fCodes.TakeRun('m', 3));
        case 'y': return WriteYear(c);
        case 'w': return WriteWeekday(c);
        case 'g':
        case 'n': return fUsePeriods ? WriteEra(letter, c) : Copy(c);
        case '/': return Copy(Separators::GetDate());
        case '\\': return Copy(fCodes.Take());
        default: return Copy(c);
        }
    }

    bool Number(const char* format, unsigned long number) {
        return fResult.Concatf(format, number);
    }

    bool WriteDay(int more) {
        switch (more) {
        case 0: return Number("%lu", fDate.day);
        case 1: return Number("%02lu", fDate.day);
        case 2:
            return Number("%lu", VMaskedTextBox::DaysThisYear(fDate.year, fDate.month, fDate.day));
        default: return Number("%lu", VMaskedTextBox::BaseDate(fDate.year, fDate.month, fDate.day));
        }
    }

    bool WriteMonth(int more) {
        const char* name = kMonths[fDate.month % 12];
        switch (more) {
        case 0: return Number("%lu", fDate.month + 1);
        case 1: return Number("%02lu", fDate.month + 1);
        case 2: return Copy(VString(name, 3));
        default: return Copy(name);
        }
    }

    bool WriteYear(char32_t c) {
        const int more = fCodes.CountRun('y', 3);
        if (more == 0)
            return Copy(c);
        fCodes.Skip(more == 3 ? 3 : 1);
        return fDate.yearSet &&
               (more == 3 ? Number("%04lu", fDate.year) : Number("%02lu", fDate.year % 100));
    }

    bool WriteWeekday(char32_t c) {
        const int more = fCodes.CountRun('w', 3);
        if (more < 2)
            return Copy(c);
        fCodes.Skip(more);
        if (!fDate.weekdaySet && !(fDate.daySet && fDate.monthSet && fDate.yearSet))
            return false;
        const char* name = kWeekdays[fDate.weekday % 7];
        return more == 2 ? Copy(VString(name, 3)) : Copy(name);
    }

    bool WriteEra(char32_t letter, char32_t c) {
        const int more = fCodes.TakeRun(static_cast<char>(letter), 1);
        if (letter == 'g' && !more)
            return Copy(c);
        if (!fDate.yearSet ||
            (fEra.GetNull() && !VMaskedTextBox::GetEraYear(fDate.year, fEra, fEraYear)))
            return false;
        return letter == 'g' ? Copy(fEra) : Number(more ? "%02lu" : "%lu", fEraYear);
    }

    const dateInf& fDate;
    const bool fUsePeriods;
    VString fEra;
    unsigned long fEraYear = 0;
};

}  // namespace

VString VMaskedTextBox::FormatOutDateInfo(const dateInf* date, const VString& pattern,
                                          bool usePeriodDateFormat) {
    return pattern.GetNull() ? VString::GetNullString()
                             : DateWriter(*date, pattern, usePeriodDateFormat).Write();
}

VString VMaskedTextBox::FormatDate(const VString& text, const VString& pattern, bool useCurrentDate,
                                   bool usePeriodDateFormat, VDateOrder order,
                                   bool enforceDateInputOrder) {
    constexpr Named kPatterns[] = {
        {"Basedate", "dddd"},   {"Days", "ddd"},           {"European", "dd/mm/yy"},
        {"Month", "mmmm"},      {"Normal", "dd mmm yyyy"}, {"Ordered", "yy/mm/dd"},
        {"Sorted", "yyyymmdd"}, {"Usa", "mm/dd/yy"},       {"Weekday", "wwww"},
    };
    dateInf date;
    if (!FormatInDateInfo(&date, text, useCurrentDate, order, enforceDateInputOrder))
        return "";
    return FormatOutDateInfo(&date, FindPattern(pattern, kPatterns), usePeriodDateFormat);
}

// --- Times ---

namespace {

class TimeWriter : public PatternWriter {
public:
    TimeWriter(const timeInf& time, const VString& pattern) : PatternWriter(pattern), fTime(time) {}

private:
    bool WriteCode(char32_t c) override {
        const int minutes = fTime.hours * 60 + fTime.minutes;
        const bool isAfternoon = fTime.hours >= 12;
        switch (c) {
        case 'h':
        case 'H': return Number(fCodes.TakeRun('h', 1), (fTime.hours + 11) % 12 + 1);
        case 't':
        case 'T': return Number(fCodes.TakeRun('t', 1), fTime.hours);
        case 'm':
        case 'M':
            switch (fCodes.TakeRun('m', 2)) {
            case 0: return Copy(c);
            case 1: return Number(true, fTime.minutes);
            default: return fTime.hoursSet && Number(false, minutes);
            }
        case 's':
        case 'S':
            switch (fCodes.TakeRun('s', 2)) {
            case 0: return Copy(c);
            case 1: return Number(true, fTime.seconds) && WriteFraction();
            default:
                return fTime.hoursSet && fTime.minutesSet &&
                       Number(false, minutes * 60 + fTime.seconds) && WriteFraction();
            }
        case 'a': return fTime.hoursSet && Copy(isAfternoon ? "pm" : "am");
        case 'A': return fTime.hoursSet && Copy(isAfternoon ? "PM" : "AM");
        case 'p': return fTime.hoursSet && Copy(isAfternoon ? "pm" : "");
        case 'P': return fTime.hoursSet && Copy(isAfternoon ? "PM" : "");
        case ':': return Copy(Separators::GetTime());
        case '\\': return Copy(fCodes.Take());
        default: return Copy(c);
        }
    }

    bool Number(bool hasTwoDigits, int number) {
        return fResult.Concatf(hasTwoDigits ? "%02d" : "%d", number);
    }

    bool WriteFraction() {
        if (fCodes.Peek() != '.' || ToSmall(fCodes.Peek(1)) != 's')
            return true;
        Copy(fCodes.Take());
        for (int rest = fTime.fraction; fCodes.TakeRun('s', 1); rest = rest % 100000 * 10)
            Number(false, rest / 100000);
        return true;
    }

    const timeInf& fTime;
};

}  // namespace

VString VMaskedTextBox::FormatOutTimeInfo(const timeInf* time, const VString& pattern) {
    return pattern.GetNull() ? VString::GetNullString() : TimeWriter(*time, pattern).Write();
}

VString VMaskedTextBox::FormatTime(const VString& text, const VString& pattern,
                                   bool useCurrentTime) {
    constexpr Named kPatterns[] = {
        {"Civil", "h:mmp"}, {"Hours", "h"},         {"Long", "tt:mm:ss.ssssss"},
        {"Minutes", "mmm"}, {"Normal", "hh:mm:ss"}, {"Seconds", "sss"},
    };
    timeInf time;
    return FormatInTimeInfo(&time, text, useCurrentTime)
               ? FormatOutTimeInfo(&time, FindPattern(pattern, kPatterns))
               : VString("");
}

// --- Numbers ---

namespace {

// How many digits a number may have. As many as there are is limited, too, since exponents are
// typed.
constexpr int kMostDigits = 999;

struct NumberFormat {
    std::optional<int> width = 0;     // before the point; without a value, as many as there are
    std::optional<int> fraction = 0;  // behind it
    int exponent = 0;
    char32_t exponentLetter = 0;
    char32_t fill = 0, fractionFill = 0, exponentFill = 0;
    bool hasThousands = false;
    bool isPercent = false;
    bool hasBrackets = false;

    explicit NumberFormat(Pattern& codes) {
        width = TakeWidth(codes);
        codes.Take();  // the point
        fraction = TakeWidth(codes);
        while (TakeOption(codes)) {
        }
    }

    // Whether one begins here.
    static bool Begins(const Pattern& codes) {
        int length = codes.Peek() == '*' || IsDigit(codes.Peek());
        while (length && length < 3 && IsDigit(codes.Peek(length)))
            ++length;
        return codes.Peek(length) == '.';
    }

private:
    static int TakeNumber(Pattern& codes) {
        int number = 0;
        for (int i = 0; i < 3 && IsDigit(codes.Peek()); ++i)
            number = number * 10 + codes.Take() - '0';
        return number;
    }
    static std::optional<int> TakeWidth(Pattern& codes) {
        if (codes.Peek() != '*')
            return TakeNumber(codes);
        codes.Skip(1);
        return std::nullopt;
    }
    static bool Set(Pattern& codes, int length, bool& option) {
        codes.Skip(length);
        return option = true;
    }
    static bool TakeFill(Pattern& codes, char32_t& filler) {
        if (!codes.Peek(1))
            return false;
        codes.Skip(1);
        filler = codes.Take();
        return true;
    }

    bool TakeOption(Pattern& codes) {
        switch (ToSmall(codes.Peek())) {
        case ',': return Set(codes, 1, hasThousands);
        case '%': return Set(codes, 1, isPercent);
        case '(': return codes.Peek(1) == ')' && Set(codes, 2, hasBrackets);
        case 'l': return TakeFill(codes, fill);
        case 'r': return TakeFill(codes, fractionFill);
        case 'p': return TakeFill(codes, exponentFill);
        case 'e':
            if (exponentLetter)
                return false;
            exponentLetter = codes.Take();
            exponent = TakeNumber(codes);
            return true;
        default: return false;
        }
    }
};

class NumberWriter {
public:
    NumberWriter(const numInf& number, const NumberFormat& format)
        : fFormat(format), fIsNegative(number.negative), fDigits(number.digits.GetAnsiText()),
          fExponent(number.exponent + 2 * format.isPercent) {}

    // False when there isn't enough room.
    bool Write(VString& result) {
        fWidth = fFormat.width.value_or(CountWhole());
        if (fWidth > kMostDigits || !HasRoom())
            return false;
        Round();
        if (!HasRoom())
            return false;
        if (fIsNegative)
            result += fFormat.hasBrackets ? '(' : '-';
        WriteFill(result);
        WriteWhole(result);
        WriteFraction(result);
        if (fFormat.exponent && !WriteExponent(result))
            return false;
        if (fIsNegative && fFormat.hasBrackets)
            result += ')';
        if (fFormat.isPercent)
            result += '%';
        return true;
    }

private:
    int GetCount() const { return static_cast<int>(fDigits.size()); }
    int CountWhole() const { return std::max(fExponent, 0) + GetCount(); }
    int GetPoint() const { return fExponent + GetCount(); }  // behind so many digits

    bool HasRoom() const { return fFormat.exponent || (GetPoint() >= 0 && GetPoint() <= fWidth); }

    // The digits that are written before the point.
    int GetWritten() const {
        const bool isShorter = GetPoint() < fWidth && (!fFormat.exponent || CountWhole() < fWidth);
        return isShorter ? std::max(GetPoint(), 0) : fWidth;
    }

    void Round() {
        if (!fFormat.fraction)
            return;
        const int last = GetWritten() + *fFormat.fraction;
        if (GetCount() <= last || fDigits[last] < '5')
            return;
        int place = last - 1;
        for (; place >= 0 && fDigits[place] == '9'; --place)
            fDigits[place] = '0';
        if (place >= 0)
            ++fDigits[place];
        else
            fDigits.insert(0, 1, '1');
    }

    // Separators stand before each third place, counted from the point.
    void WriteSeparator(VString& result, int left) const {
        if (fFormat.hasThousands && left > 3 && left % 3 == 1)
            result += Separators::GetThousands();
    }

    void WriteFill(VString& result) const {
        if (!fFormat.fill || CountWhole() >= fWidth)
            return;
        for (int left = fWidth; left > std::max(GetPoint(), 1); --left) {
            result += fFormat.fill;
            if (fFormat.fill != ' ')
                WriteSeparator(result, left);
        }
    }

    void WriteWhole(VString& result) {
        fWidth = GetWritten();
        if (fWidth == 0)
            result += '0';
        for (int i = 0; i < fWidth; ++i) {
            result += i < GetCount() ? static_cast<char32_t>(fDigits[i]) : U'0';
            WriteSeparator(result, fWidth - i);
        }
        fRest = GetCount() - std::min(fWidth, GetCount());
    }

    void WriteFraction(VString& result) const {
        const int fraction = fFormat.fraction.value_or(fRest + std::max(fExponent, 0));
        if (fraction == 0 || (!fRest && !fFormat.fractionFill))
            return;
        result += Separators::GetDecimal();
        const int count = std::min(fRest, fraction);
        result += fDigits.substr(GetCount() - fRest, count).c_str();
        for (int i = count; fFormat.fractionFill && i < fraction; ++i)
            result += fFormat.fractionFill;
    }

    bool WriteExponent(VString& result) const {
        const int exponent = fExponent + fRest;
        const std::string digits = std::to_string(std::abs(exponent));
        const int missing = fFormat.exponent - static_cast<int>(digits.size());
        result += fFormat.exponentLetter;
        result += exponent < 0 ? '-' : '+';
        for (int i = 0; fFormat.exponentFill && i < missing; ++i)
            result += fFormat.exponentFill;
        result += digits.c_str();
        return missing >= 0;
    }

    const NumberFormat& fFormat;
    const bool fIsNegative;
    std::string fDigits;
    const int fExponent;
    int fWidth = 0;
    int fRest = 0;  // digits that stand behind the point
};

}  // namespace

int VMaskedTextBox::FormatOutNumber(VString& result, const VString& specification, numInf* number) {
    Pattern codes(specification);
    const NumberFormat format(codes);
    return NumberWriter(*number, format).Write(result) ? codes.GetPlace() : 0;
}

VString VMaskedTextBox::FormatOutNumberInfo(const numInf* number, const VString& pattern) {
    if (pattern.GetNull())
        return VString::GetNullString();
    VString result = "";
    Pattern codes(pattern);
    bool isWritten = false;
    while (codes.Peek()) {
        if (!isWritten && NumberFormat::Begins(codes)) {
            numInf copy = *number;
            const int length = FormatOutNumber(result, pattern.Substring(codes.GetPlace()), &copy);
            if (!length)
                return "";
            codes.Skip(length);
            isWritten = true;
            continue;
        }
        const char32_t c = codes.Take();
        if (c == '\\')
            result += codes.Take();
        else if (isWritten || !(c == '*' || IsDigit(c)))
            result += c;
    }
    return result;
}

VString VMaskedTextBox::FormatNumber(const VString& text, const VString& pattern) {
    numInf number;
    return FormatInNumberInfo(&number, text) ? FormatOutNumberInfo(&number, pattern) : VString("");
}

// --- Any of them ---

VString VMaskedTextBox::Format(const VString& text, const VString& format, bool useCurrentDate,
                               bool usePeriodDateFormat, VDateOrder order,
                               bool enforceDateInputOrder) {
    const unsigned long colon = format.Position(u':');
    if (colon == VString::kNotFound)
        return FormatOutString(text, format);
    Pattern kind(format);
    while (kind.Peek() == ' ' || kind.Peek() == '\t')
        kind.Skip(1);
    const VString pattern = "" + format.Substring(colon + 1);
    switch (ToSmall(kind.Peek())) {
    case 'd':
        return FormatDate(text, pattern, useCurrentDate, usePeriodDateFormat, order,
                          enforceDateInputOrder);
    case 't': return FormatTime(text, pattern, useCurrentDate);
    case 'n': return FormatNumber(text, pattern);
    default: return FormatOutString(text, pattern);
    }
}

VString VMaskedTextBox::FormatString(const VString& text, const VString& format,
                                     bool useCurrentDate, bool usePeriodDateFormat,
                                     VDateOrder order, bool stripPrompt, char promptChar,
                                     bool enforceDateInputOrder) {
    VString stripped = "";
    for (const char32_t letter : ToLetters(text))
        if (!stripPrompt || letter != static_cast<unsigned char>(promptChar))
            stripped += letter;
    return Format(stripped, format, useCurrentDate, usePeriodDateFormat, order,
                  enforceDateInputOrder);
}
