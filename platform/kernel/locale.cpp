#include <algorithm>
#include <chrono>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

#include "kernel/error.h"
#include "kernel/text.h"
#include "testing.h"
#include "winnls.h"
#include "winreg.h"

using namespace platform;

namespace {

constexpr LCID kLocales[] = {0x0409, 0x0407, 0x0411};

struct Information {
    LCTYPE type;
    const char* setting;  // its name in the registry, when users may change it
    const char* texts[std::size(kLocales)];
};

constexpr Information kInformation[] = {
    {LOCALE_ILANGUAGE, nullptr, {"0409", "0407", "0411"}},
    {LOCALE_SLANGUAGE, nullptr, {"English (United States)", "German (Germany)", "Japanese"}},
    {LOCALE_SABBREVLANGNAME, nullptr, {"ENU", "DEU", "JPN"}},
    {LOCALE_SNATIVELANGNAME, nullptr, {"English", "Deutsch", "日本語"}},
    {LOCALE_ICOUNTRY, nullptr, {"1", "49", "81"}},
    {LOCALE_SCOUNTRY, nullptr, {"United States", "Germany", "Japan"}},
    {LOCALE_SABBREVCTRYNAME, nullptr, {"USA", "DEU", "JPN"}},
    {LOCALE_SNATIVECTRYNAME, nullptr, {"United States", "Deutschland", "日本"}},
    {LOCALE_SENGLANGUAGE, nullptr, {"English", "German", "Japanese"}},
    {LOCALE_SENGCOUNTRY, nullptr, {"United States", "Germany", "Japan"}},
    {LOCALE_IDEFAULTANSICODEPAGE, nullptr, {"1252", "1252", "932"}},
    {LOCALE_SLIST, "sList", {",", ";", ","}},
    {LOCALE_IMEASURE, "iMeasure", {"1", "0", "0"}},
    {LOCALE_SDECIMAL, "sDecimal", {".", ",", "."}},
    {LOCALE_STHOUSAND, "sThousand", {",", ".", ","}},
    {LOCALE_SGROUPING, "sGrouping", {"3;0", "3;0", "3;0"}},
    {LOCALE_IDIGITS, "iDigits", {"2", "2", "2"}},
    {LOCALE_ILZERO, "iLZero", {"1", "1", "1"}},
    {LOCALE_SPOSITIVESIGN, "sPositiveSign", {"", "", ""}},
    {LOCALE_SNEGATIVESIGN, "sNegativeSign", {"-", "-", "-"}},
    {LOCALE_SCURRENCY, "sCurrency", {"$", "€", "¥"}},
    {LOCALE_SINTLSYMBOL, nullptr, {"USD", "EUR", "JPY"}},
    {LOCALE_SMONDECIMALSEP, "sMonDecimalSep", {".", ",", "."}},
    {LOCALE_SMONTHOUSANDSEP, "sMonThousandSep", {",", ".", ","}},
    {LOCALE_SMONGROUPING, "sMonGrouping", {"3;0", "3;0", "3;0"}},
    {LOCALE_ICURRDIGITS, "iCurrDigits", {"2", "2", "0"}},
    {LOCALE_ICURRENCY, "iCurrency", {"0", "3", "0"}},
    {LOCALE_INEGCURR, "iNegCurr", {"0", "8", "1"}},
    {LOCALE_SDATE, "sDate", {"/", ".", "/"}},
    {LOCALE_STIME, "sTime", {":", ":", ":"}},
    {LOCALE_SSHORTDATE, "sShortDate", {"M/d/yyyy", "dd.MM.yyyy", "yyyy/MM/dd"}},
    {LOCALE_SLONGDATE,
     "sLongDate",
     {"dddd, MMMM dd, yyyy", "dddd, d. MMMM yyyy", "yyyy'年'M'月'd'日'"}},
    {LOCALE_IDATE, nullptr, {"0", "1", "2"}},
    {LOCALE_STIMEFORMAT, "sTimeFormat", {"h:mm:ss tt", "HH:mm:ss", "H:mm:ss"}},
    {LOCALE_ITIME, nullptr, {"0", "1", "1"}},
    {LOCALE_S1159, "s1159", {"AM", "", "午前"}},
    {LOCALE_S2359, "s2359", {"PM", "", "午後"}},
    {LOCALE_IFIRSTDAYOFWEEK, "iFirstDayOfWeek", {"6", "0", "6"}},
};

// Names that have numbers of their own, one after the other.
struct Names {
    LCTYPE first;
    int count;
    const char* texts[std::size(kLocales)];
};

constexpr Names kNames[] = {
    {LOCALE_SDAYNAME1,
     7,
     {"Monday Tuesday Wednesday Thursday Friday Saturday Sunday",
      "Montag Dienstag Mittwoch Donnerstag Freitag Samstag Sonntag",
      "月曜日 火曜日 水曜日 木曜日 金曜日 土曜日 日曜日"}},
    {LOCALE_SABBREVDAYNAME1,
     7,
     {"Mon Tue Wed Thu Fri Sat Sun", "Mo Di Mi Do Fr Sa So", "月 火 水 木 金 土 日"}},
    {LOCALE_SMONTHNAME1,
     12,
     {"January February March April May June July August September October November December",
      "Januar Februar März April Mai Juni Juli August September Oktober November Dezember",
      "1月 2月 3月 4月 5月 6月 7月 8月 9月 10月 11月 12月"}},
    {LOCALE_SABBREVMONTHNAME1,
     12,
     {"Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec",
      "Jan Feb Mrz Apr Mai Jun Jul Aug Sep Okt Nov Dez", "1 2 3 4 5 6 7 8 9 10 11 12"}},
};

using namespace std::chrono_literals;

struct Era {
    std::chrono::year_month_day begin;
    const char* name;
};

constexpr Era kJapaneseEras[] = {
    {2019y / 5 / 1, "令和"},  {1989y / 1 / 8, "平成"},  {1926y / 12 / 25, "昭和"},
    {1912y / 7 / 30, "大正"}, {1868y / 1 / 25, "明治"},
};
constexpr const char* kCommonEra[std::size(kLocales)] = {"A.D.", "n.Chr.", "西暦"};
constexpr size_t kJapanese = 2;

constexpr char kSettings[] = "Control Panel\\International";

// The place of a locale in the tables; an error for one that isn't known.
std::optional<size_t> FindLocale(LCID locale) {
    if (!locale || locale == LOCALE_USER_DEFAULT || locale == LOCALE_SYSTEM_DEFAULT)
        locale = GetSystemDefaultLCID();
    for (size_t place = 0; place < std::size(kLocales); ++place)
        if (kLocales[place] == LOWORD(locale))  // however it sorts
            return place;
    return Fail<std::optional<size_t>>(ERROR_INVALID_PARAMETER);
}

const Information* FindInformation(LCTYPE type) {
    for (const Information& information : kInformation)
        if (information.type == type)
            return &information;
    return nullptr;
}

std::optional<std::string> ReadSetting(const char* name) {
    HKEY key;
    if (RegOpenKeyEx(HKEY_CURRENT_USER, kSettings, 0, KEY_READ, &key) != ERROR_SUCCESS)
        return std::nullopt;
    char text[100];
    DWORD size = sizeof text;
    LONG error = RegQueryValueEx(key, name, nullptr, nullptr, text, &size);
    RegCloseKey(key);
    if (error)
        return std::nullopt;
    return Utf8FromAnsi({text, strnlen(text, size)});
}

// The word of a list at a place, in UTF-8 like all text below.
std::string_view Word(std::string_view list, int place) {
    while (place--)
        list.remove_prefix(list.find(' ') + 1);
    return list.substr(0, list.find(' '));
}

// Nothing when there is no such type.
std::optional<std::string> GetText(size_t locale, LCTYPE type) {
    const bool mayDiffer =
        !(type & LOCALE_NOUSEROVERRIDE) && kLocales[locale] == GetSystemDefaultLCID();
    type &= ~LOCALE_NOUSEROVERRIDE;
    if (const Information* information = FindInformation(type)) {
        std::optional<std::string> changed;
        if (mayDiffer && information->setting)
            changed = ReadSetting(information->setting);
        return changed ? *changed : information->texts[locale];
    }
    for (const Names& names : kNames)
        if (type >= names.first && type < names.first + names.count)
            return std::string(Word(names.texts[locale], type - names.first));
    return std::nullopt;
}

// Replaces the fields of a format, runs of one of the letters, by what a function makes of them.
// Text in quotes stands for itself. A field without text takes along what stands before it.
std::string Fill(std::string_view format, std::string_view letters, const auto& fieldText) {
    std::string text;
    std::string between;
    for (size_t i = 0; i < format.size();) {
        const char letter = format[i];
        if (letter == '\'') {
            for (++i; i < format.size(); ++i) {
                if (format[i] == '\'' && (++i == format.size() || format[i] != '\''))
                    break;
                between += format[i];
            }
        } else if (letters.find(letter) == letters.npos) {
            between += letter;
            ++i;
        } else {
            size_t end = std::min(format.find_first_not_of(letter, i), format.size());
            if (std::string field = fieldText(letter, end - i); !field.empty())
                text += between + field;
            between.clear();
            i = end;
        }
    }
    return text + between;
}

std::string Digits(int number, size_t atLeast) {
    std::string digits = std::to_string(number);
    return std::string(atLeast > digits.size() ? atLeast - digits.size() : 0, '0') + digits;
}

std::string FormatDate(size_t locale, DWORD flags, const std::chrono::year_month_day& date,
                       std::string_view format) {
    int year = int(date.year());
    const char* era = kCommonEra[locale];
    if (locale == kJapanese && (flags & DATE_USE_ALT_CALENDAR))
        for (const Era& candidate : kJapaneseEras)
            if (date >= candidate.begin) {
                era = candidate.name;
                year -= int(candidate.begin.year()) - 1;
                break;
            }

    const int month = unsigned(date.month());
    const int weekday = std::chrono::weekday(date).iso_encoding();
    return Fill(format, "dMyg", [&](char letter, size_t length) -> std::string {
        switch (letter) {
        case 'd':
            if (length < 3)
                return Digits(unsigned(date.day()), length);
            return *GetText(locale, (length == 3 ? LOCALE_SABBREVDAYNAME1 : LOCALE_SDAYNAME1) +
                                        weekday - 1);
        case 'M':
            if (length < 3)
                return Digits(month, length);
            return *GetText(locale, (length == 3 ? LOCALE_SABBREVMONTHNAME1 : LOCALE_SMONTHNAME1) +
                                        month - 1);
        case 'y': return length < 3 ? Digits(year % 100, length) : Digits(year, 1);
        default: return era;
        }
    });
}

std::string FormatTime(size_t locale, DWORD flags, const SYSTEMTIME& time,
                       std::string_view format) {
    return Fill(format, "hHmst", [&](char letter, size_t length) -> std::string {
        const bool noMinutes = flags & TIME_NOMINUTESORSECONDS;
        switch (letter) {
        case 'h':
            if (!(flags & TIME_FORCE24HOURFORMAT))
                return Digits((time.wHour + 11) % 12 + 1, length);
            [[fallthrough]];
        case 'H': return Digits(time.wHour, length);
        case 'm': return noMinutes ? "" : Digits(time.wMinute, length);
        case 's': return noMinutes || (flags & TIME_NOSECONDS) ? "" : Digits(time.wSecond, length);
        default: break;
        }
        if (flags & TIME_NOTIMEMARKER)
            return "";
        std::string marker = *GetText(locale, time.wHour < 12 ? LOCALE_S1159 : LOCALE_S2359);
        return length > 1 ? marker : Utf8FromWide(WideFromUtf8(marker).substr(0, 1));
    });
}

int GiveText(const std::string& text, char* buffer, int size) {
    std::string ansi = AnsiFromUtf8(text);
    const int needed = ansi.size() + 1;
    if (size && CopyToCaller(ansi, buffer, std::max(size, 0)) != ansi.size())
        return Fail(ERROR_INSUFFICIENT_BUFFER);
    return needed;
}

}  // namespace

LCID GetSystemDefaultLCID() {
    return testing_platform::GetSystem().locale;
}

LANGID GetSystemDefaultLangID() {
    return LOWORD(GetSystemDefaultLCID());
}

static thread_local LCID threadLocale;

LCID GetThreadLocale() {
    return threadLocale ? threadLocale : GetSystemDefaultLCID();
}

BOOL SetThreadLocale(LCID locale) {
    if (!FindLocale(locale))
        return FALSE;
    threadLocale = locale;
    return TRUE;
}

int GetLocaleInfo(LCID id, LCTYPE type, char* buffer, int size) {
    std::optional<size_t> locale = FindLocale(id);
    if (!locale)
        return 0;
    std::optional<std::string> text = GetText(*locale, type);
    return text ? GiveText(*text, buffer, size) : Fail(ERROR_INVALID_FLAGS);
}

BOOL SetLocaleInfo(LCID id, LCTYPE type, const char* text) {
    if (!FindLocale(id) || !text)
        return Fail(ERROR_INVALID_PARAMETER);
    const Information* information = FindInformation(type);
    if (!information || !information->setting)
        return Fail(ERROR_INVALID_FLAGS);
    HKEY key;
    LONG error = RegCreateKey(HKEY_CURRENT_USER, kSettings, &key);
    if (error)
        return Fail(error);
    error = RegSetValueEx(key, information->setting, 0, REG_SZ, text, strlen(text) + 1);
    RegCloseKey(key);
    return error ? Fail(error) : TRUE;
}

int GetDateFormat(LCID id, DWORD flags, const SYSTEMTIME* date, const char* format, char* buffer,
                  int size) {
    std::optional<size_t> locale = FindLocale(id);
    if (!locale)
        return 0;
    if (format && (flags & (DATE_SHORTDATE | DATE_LONGDATE)))
        return Fail(ERROR_INVALID_FLAGS);
    SYSTEMTIME now;
    if (!date)
        GetLocalTime(&now);
    const SYSTEMTIME& shown = date ? *date : now;
    std::chrono::year_month_day day{std::chrono::year(shown.wYear),
                                    std::chrono::month(shown.wMonth), std::chrono::day(shown.wDay)};
    if (!day.ok())
        return Fail(ERROR_INVALID_PARAMETER);
    LCTYPE type = flags & DATE_LONGDATE ? LOCALE_SLONGDATE : LOCALE_SSHORTDATE;
    return GiveText(
        FormatDate(*locale, flags, day, format ? Utf8FromAnsi(format) : *GetText(*locale, type)),
        buffer, size);
}

int GetTimeFormat(LCID id, DWORD flags, const SYSTEMTIME* time, const char* format, char* buffer,
                  int size) {
    std::optional<size_t> locale = FindLocale(id);
    if (!locale)
        return 0;
    SYSTEMTIME now;
    if (!time)
        GetLocalTime(&now);
    const SYSTEMTIME& shown = time ? *time : now;
    if (shown.wHour > 23 || shown.wMinute > 59 || shown.wSecond > 59)
        return Fail(ERROR_INVALID_PARAMETER);
    return GiveText(
        FormatTime(*locale, flags, shown,
                   format ? Utf8FromAnsi(format) : *GetText(*locale, LOCALE_STIMEFORMAT)),
        buffer, size);
}
