#include "odbc/datetime.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

namespace platform::odbc {
namespace {

// Steps over a number and the character after it; what ends the text needs none.
template <class Number>
bool Take(std::string_view& text, Number& number, std::string_view after) {
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc())
        return false;
    text.remove_prefix(end - text.data());
    if (after.empty())
        return true;
    if (text.empty() || after.find(text[0]) == after.npos)
        return false;
    text.remove_prefix(1);
    return true;
}

bool TakeFraction(std::string_view& text, UDWORD& nanoseconds) {
    if (!text.starts_with('.'))
        return true;
    text.remove_prefix(1);
    size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    std::string padded(text.substr(0, std::min<size_t>(digits, 9)));
    padded.resize(9, '0');
    std::from_chars(padded.data(), padded.data() + 9, nanoseconds);
    text.remove_prefix(digits);
    return digits;
}

int DaysIn(int year, int month) {
    if (month == 2)
        return year % 4 == 0 && (year % 100 || year % 400 == 0) ? 29 : 28;
    return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}

}  // namespace

std::optional<DateTime> DateTime::Parse(std::string_view text) {
    while (text.starts_with(' '))
        text.remove_prefix(1);
    while (text.ends_with(' ') || text.ends_with('Z'))
        text.remove_suffix(1);

    DateTime result;
    TIMESTAMP_STRUCT& fields = result.fields;
    if (text.find('-') != text.npos) {
        result.hasDate = true;
        if (!Take(text, fields.year, "-") || !Take(text, fields.month, "-") ||
            !Take(text, fields.day, ""))
            return {};
        if (text.starts_with(' ') || text.starts_with('T'))
            text.remove_prefix(1);
        else if (!text.empty())
            return {};
    }
    if (!text.empty()) {
        result.hasTime = true;
        if (!Take(text, fields.hour, ":") || !Take(text, fields.minute, ""))
            return {};
        if (text.starts_with(':')) {
            text.remove_prefix(1);
            if (!Take(text, fields.second, "") || !TakeFraction(text, fields.fraction))
                return {};
        }
    }
    if (!text.empty() || !result.IsValid())
        return {};
    return result;
}

bool DateTime::IsValid() const {
    if (!hasDate && !hasTime)
        return false;
    if (hasDate &&
        (fields.year < 0 || fields.year > 9999 || fields.month < 1 || fields.month > 12 ||
         fields.day < 1 || fields.day > DaysIn(fields.year, fields.month)))
        return false;
    return fields.hour < 24 && fields.minute < 60 && fields.second < 60 &&
           fields.fraction < 1'000'000'000;
}

std::string DateTime::Format(SWORD sqlType) const {
    char text[40];
    int length = 0;
    if (sqlType != SQL_TIME)
        length = std::snprintf(text, sizeof text, "%04d-%02d-%02d", fields.year, fields.month,
                               fields.day);
    if (sqlType == SQL_DATE)
        return text;
    length += std::snprintf(text + length, sizeof text - length, "%s%02d:%02d:%02d",
                            length ? " " : "", fields.hour, fields.minute, fields.second);
    if (sqlType == SQL_TIMESTAMP && fields.fraction) {
        length += std::snprintf(text + length, sizeof text - length, ".%09u", fields.fraction);
        while (text[length - 1] == '0')
            --length;
    }
    return std::string(text, length);
}

}  // namespace platform::odbc
