#include "vdatavalue/datetext.h"

#include <algorithm>
#include <cctype>
#include <cstdint>

// Writes numbers of a fixed width, much faster than printf does.
class Digits {
public:
    Digits& Add(uint32_t number, int width, char separator = 0) {
        char* end = fEnd + width;
        for (char* digit = end; digit > fEnd; number /= 10)
            *--digit = '0' + number % 10;
        fEnd = end;
        if (separator)
            *fEnd++ = separator;
        return *this;
    }
    void WriteTo(VString& text) const { text.CreateAnsi(fText, fEnd - fText); }

private:
    char fText[32];
    char* fEnd = fText;
};

static bool HasUsualWidth(const DATE_STRUCT& date) {
    return date.year >= 0 && date.year <= 9999 && date.month <= 99 && date.day <= 99;
}

void VDVWriteText(VString& text, const DATE_STRUCT& date) {
    if (HasUsualWidth(date))
        Digits().Add(date.year, 4, '-').Add(date.month, 2, '-').Add(date.day, 2).WriteTo(text);
    else
        text.Sprintf("%04d-%02d-%02d", date.year, date.month, date.day);
}

void VDVWriteText(VString& text, const TIME_STRUCT& time) {
    text.Sprintf("%02d:%02d:%02d", time.hour, time.minute, time.second);
}

void VDVWriteText(VString& text, const TIMESTAMP_STRUCT& time) {
    text.Sprintf("%04d-%02d-%02d %02d:%02d:%02d.%09u", time.year, time.month, time.day, time.hour,
                 time.minute, time.second, time.fraction);
}

namespace {

constexpr int kMinuteField = 4;
constexpr int kFractionField = 6;
constexpr uint32_t kTooMuch = 1'000'000'000;

bool IsSpace(char c) {
    return std::isspace((unsigned char)c);
}
bool IsDigit(char c) {
    return std::isdigit((unsigned char)c);
}

// The numbers in a text, whatever stands between them.
class Fields {
public:
    explicit Fields(const char* text) : fText(text) {
        SkipSpace();
        const bool hasSign = *fText == '+' && IsDigit(fText[1]);
        fText += hasSign;
        if (!IsDigit(*fText))
            return;
        do
            fNumbers[fCount] = fCount == kFractionField ? ReadFraction() : ReadNumber();
        while (++fCount <= kFractionField && !IsAtZone() && SkipSeparator());
        // What follows may be a time zone, which isn't kept.
        if ((fCount > kFractionField || IsAtZone()) && SkipSeparator())
            ReadNumber();
        SkipSpace();
    }

    int GetCount() const { return fCount; }
    bool IsWhole() const { return !*fText; }

    // Stores a field, cut to its variable, and answers whether it is in range.
    template <class T>
    bool Take(int index, uint32_t least, uint32_t most, T& field) const {
        field = static_cast<T>(fNumbers[index]);
        return fNumbers[index] >= least && fNumbers[index] <= most;
    }

private:
    void SkipSpace() {
        while (IsSpace(*fText))
            fText++;
    }

    // Behind the minutes or the seconds of a date's time, "+01" is no fraction.
    bool IsAtZone() const {
        const char sign = AfterSpace(fText);
        return fCount > kMinuteField && fSeparator == ':' && (sign == '+' || sign == '-');
    }

    // Any single character separates two numbers. False at the end of the text.
    bool SkipSeparator() {
        SkipSpace();
        fSeparator = *fText;
        if (*fText && !IsDigit(*fText) && IsDigit(AfterSpace(fText + 1)))
            fText++;
        SkipSpace();
        return IsDigit(*fText);
    }
    static char AfterSpace(const char* text) {
        while (IsSpace(*text))
            text++;
        return *text;
    }

    uint32_t ReadNumber() {
        uint64_t number = 0;
        for (; IsDigit(*fText); fText++)
            number = std::min<uint64_t>(number * 10 + (*fText - '0'), kTooMuch);
        return static_cast<uint32_t>(number);
    }

    // Nanoseconds; further digits are dropped.
    uint32_t ReadFraction() {
        uint32_t number = 0;
        for (int place = 0; place < 9; place++)
            number = number * 10 + (IsDigit(*fText) ? *fText++ - '0' : 0);
        while (IsDigit(*fText))
            fText++;
        return number;
    }

    const char* fText;
    uint32_t fNumbers[kFractionField + 1] = {};
    int fCount = 0;
    char fSeparator = 0;  // before the last number
};

template <class T>
bool TakeDate(const Fields& fields, T& date) {
    const bool hasYear = fields.Take(0, 0, 9999, date.year);
    const bool hasMonth = fields.Take(1, 1, 12, date.month);
    return fields.Take(2, 1, 31, date.day) && hasMonth && hasYear;
}

template <class T>
bool TakeTime(const Fields& fields, int first, T& time) {
    const bool hasHour = fields.Take(first, 0, 23, time.hour);
    const bool hasMinute = fields.Take(first + 1, 0, 59, time.minute);
    return fields.Take(first + 2, 0, 59, time.second) && hasMinute && hasHour;
}

}  // namespace

bool VDVReadText(const char* text, DATE_STRUCT& date) {
    const Fields fields(text);
    return TakeDate(fields, date) && fields.GetCount() == 3 && fields.IsWhole();
}

bool VDVReadText(const char* text, TIME_STRUCT& time) {
    const Fields fields(text);
    const bool isCounted = fields.GetCount() == 2 || fields.GetCount() == 3;
    return TakeTime(fields, 0, time) && isCounted && fields.IsWhole();
}

bool VDVReadText(const char* text, TIMESTAMP_STRUCT& time) {
    const Fields fields(text);
    const bool hasDate = TakeDate(fields, time);
    const bool hasTime = TakeTime(fields, 3, time);
    fields.Take(kFractionField, 0, 0, time.fraction);
    return hasDate && hasTime && fields.GetCount() >= 5 && fields.IsWhole();
}
