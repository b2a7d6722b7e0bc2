#include <chrono>
#include <cmath>

#include "ole2.h"

using namespace std::chrono;

static constexpr sys_days kDayZero = 1899y / December / 30;
static constexpr sys_days kFirstDay = 100y / January / 1;
static constexpr sys_days kLastDay = 9999y / December / 31;

INT VariantTimeToSystemTime(double date, SYSTEMTIME* time) {
    if (!(std::abs(date) < 1e7))
        return FALSE;
    double whole = std::trunc(date);
    // Rounded, since most times of day have no exact fraction.
    milliseconds clock(std::llround(std::abs(date - whole) * milliseconds(days(1)).count()));
    sys_days day = kDayZero + days(static_cast<int>(whole)) + floor<days>(clock);
    if (day < kFirstDay || day > kLastDay)
        return FALSE;
    year_month_day calendar(day);
    hh_mm_ss parts(clock % days(1));
    *time = {.wYear = static_cast<WORD>(static_cast<int>(calendar.year())),
             .wMonth = static_cast<WORD>(static_cast<unsigned>(calendar.month())),
             .wDayOfWeek = static_cast<WORD>(weekday(day).c_encoding()),
             .wDay = static_cast<WORD>(static_cast<unsigned>(calendar.day())),
             .wHour = static_cast<WORD>(parts.hours().count()),
             .wMinute = static_cast<WORD>(parts.minutes().count()),
             .wSecond = static_cast<WORD>(parts.seconds().count()),
             .wMilliseconds = static_cast<WORD>(parts.subseconds().count())};
    return TRUE;
}

INT SystemTimeToVariantTime(const SYSTEMTIME* time, double* date) {
    year_month_day calendar(year(time->wYear), month(time->wMonth), day(time->wDay));
    if (!calendar.ok() || sys_days(calendar) < kFirstDay || sys_days(calendar) > kLastDay ||
        time->wHour > 23 || time->wMinute > 59 || time->wSecond > 59 || time->wMilliseconds > 999)
        return FALSE;
    double whole = (sys_days(calendar) - kDayZero).count();
    milliseconds clock = hours(time->wHour) + minutes(time->wMinute) + seconds(time->wSecond) +
                         milliseconds(time->wMilliseconds);
    double fraction = duration<double, days::period>(clock).count();
    *date = whole < 0 ? whole - fraction : whole + fraction;
    return TRUE;
}
