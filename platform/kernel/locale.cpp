#include <algorithm>
#include <chrono>
#include <cstring>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "kernel/error.h"
#include "kernel/localedata.h"
#include "kernel/localename.h"
#include "kernel/registry.h"
#include "kernel/text.h"
#include "winnls.h"
#include "winreg.h"

using namespace platform;

namespace {

// What users may change, and its name in the registry.
constexpr struct {
    LCTYPE type;
    const char* name;
} kSettings[] = {
    {LOCALE_SLIST, "sList"},
    {LOCALE_IMEASURE, "iMeasure"},
    {LOCALE_SDECIMAL, "sDecimal"},
    {LOCALE_STHOUSAND, "sThousand"},
    {LOCALE_SGROUPING, "sGrouping"},
    {LOCALE_IDIGITS, "iDigits"},
    {LOCALE_ILZERO, "iLZero"},
    {LOCALE_SPOSITIVESIGN, "sPositiveSign"},
    {LOCALE_SNEGATIVESIGN, "sNegativeSign"},
    {LOCALE_SCURRENCY, "sCurrency"},
    {LOCALE_SMONDECIMALSEP, "sMonDecimalSep"},
    {LOCALE_SMONTHOUSANDSEP, "sMonThousandSep"},
    {LOCALE_SMONGROUPING, "sMonGrouping"},
    {LOCALE_ICURRDIGITS, "iCurrDigits"},
    {LOCALE_ICURRENCY, "iCurrency"},
    {LOCALE_INEGCURR, "iNegCurr"},
    {LOCALE_SDATE, "sDate"},
    {LOCALE_STIME, "sTime"},
    {LOCALE_SSHORTDATE, "sShortDate"},
    {LOCALE_SLONGDATE, "sLongDate"},
    {LOCALE_STIMEFORMAT, "sTimeFormat"},
    {LOCALE_S1159, "s1159"},
    {LOCALE_S2359, "s2359"},
    {LOCALE_IFIRSTDAYOFWEEK, "iFirstDayOfWeek"},
};

constexpr char kSettingsKey[] = "Control Panel\\International";

const char* FindSetting(LCTYPE type) {
    for (const auto& setting : kSettings)
        if (setting.type == type)
            return setting.name;
    return nullptr;
}

std::optional<std::string> ReadSetting(const char* name) {
    HKEY key;
    if (RegOpenKeyEx(HKEY_CURRENT_USER, kSettingsKey, 0, KEY_READ, &key) != ERROR_SUCCESS)
        return std::nullopt;
    char text[100];
    DWORD size = sizeof text;
    LONG error = RegQueryValueEx(key, name, nullptr, nullptr, text, &size);
    RegCloseKey(key);
    if (error)
        return std::nullopt;
    return Utf8FromAnsi({text, strnlen(text, size)});
}

bool IsAboutTime(LCTYPE type) {
    constexpr LCTYPE kLastMonth = LOCALE_SABBREVMONTHNAME1 + 11;
    return (type >= LOCALE_SDATE && type <= kLastMonth) || type == LOCALE_STIMEFORMAT ||
           type == LOCALE_IFIRSTDAYOFWEEK;
}

// Whoever shows numbers and days asks for them again and again.
class Settings {
public:
    std::optional<std::string> Get(const char* name) {
        std::lock_guard lock(fMutex);
        const RegistryState state = GetRegistryState();
        if (std::exchange(fState, state) != state)
            fTexts.clear();
        const auto [found, isNew] = fTexts.try_emplace(name);
        if (isNew)
            found->second = ReadSetting(name);
        return found->second;
    }

private:
    std::mutex fMutex;
    std::map<const char*, std::optional<std::string>> fTexts;
    RegistryState fState;
};

Settings& GetSettings() {
    static Settings& settings = *new Settings;
    return settings;
}

// A locale for the calls below. Texts are in UTF-8.
class Locale {
public:
    // Without data, and with an error, for one that isn't known, however it sorts.
    explicit Locale(LCID id) {
        const bool isUsers = !id || id == LOCALE_USER_DEFAULT || id == LOCALE_SYSTEM_DEFAULT ||
                             LOWORD(id) == GetSystemDefaultLCID();
        fName = isUsers ? GetSystemLocale() : NameOfLocale(id);
        if (fName.empty())
            SetLastError(ERROR_INVALID_PARAMETER);
        else
            fData = GetLocaleData(fName);
    }

    explicit operator bool() const { return fData; }

    // The locale whose dates and times are meant.
    const std::string& GetTimeName() const {
        return fName == GetSystemLocale() ? GetTimeLocale() : fName;
    }

    // Nothing when there is no such type.
    std::optional<std::string> GetText(LCTYPE type) const {
        const bool mayDiffer = !(type & LOCALE_NOUSEROVERRIDE) && fName == GetSystemLocale();
        type &= ~LOCALE_NOUSEROVERRIDE;
        const LocaleData* data =
            mayDiffer && IsAboutTime(type) ? GetLocaleData(GetTimeLocale()) : fData;
        const auto found = data->texts.find(type);
        if (found == data->texts.end())
            return std::nullopt;
        const char* setting = mayDiffer ? FindSetting(type) : nullptr;
        std::optional<std::string> changed;
        if (setting)
            changed = GetSettings().Get(setting);
        return changed ? changed : found->second;
    }

private:
    std::string fName;
    const LocaleData* fData = nullptr;
};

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

std::string FormatDate(const Locale& locale, DWORD flags, const std::chrono::year_month_day& date,
                       std::string_view format) {
    const std::string& name = locale.GetTimeName();
    const LocaleData& words = *GetLocaleData(name);
    EraYear year = {words.era, int(date.year())};
    if (flags & DATE_USE_ALT_CALENDAR)
        year = CountByEra(name, date).value_or(year);

    const int month = unsigned(date.month());
    const int weekday = std::chrono::weekday(date).iso_encoding();
    bool hasDay = false;
    Fill(format, "d", [&](char, size_t length) {
        hasDay |= length < 3;
        return std::string();
    });
    return Fill(format, "dMyg", [&](char letter, size_t length) -> std::string {
        switch (letter) {
        case 'd':
            if (length < 3)
                return Digits(unsigned(date.day()), length);
            return *locale.GetText((length == 3 ? LOCALE_SABBREVDAYNAME1 : LOCALE_SDAYNAME1) +
                                   weekday - 1);
        case 'M':
            if (length < 3)
                return Digits(month, length);
            if (length == 3)
                return *locale.GetText(LOCALE_SABBREVMONTHNAME1 + month - 1);
            return hasDay ? words.monthsInDates[month - 1]
                          : *locale.GetText(LOCALE_SMONTHNAME1 + month - 1);
        case 'y': return length < 3 ? Digits(year.year % 100, length) : Digits(year.year, 1);
        default: return year.era;
        }
    });
}

std::string FormatTime(const Locale& locale, DWORD flags, const SYSTEMTIME& time,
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
        std::string marker = *locale.GetText(time.wHour < 12 ? LOCALE_S1159 : LOCALE_S2359);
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
    static const LCID id = NumberOfLocale(GetSystemLocale());
    return id;
}

LCID GetUserDefaultLCID() {
    return GetSystemDefaultLCID();
}

LANGID GetSystemDefaultLangID() {
    return LOWORD(GetSystemDefaultLCID());
}

static thread_local LCID threadLocale;

LANGID platform::GetTextLanguage() {
    static const LANGID persons = LOWORD(NumberOfLocale(FindTextLocale()));
    return threadLocale ? LOWORD(threadLocale) : persons;
}

BOOL SetThreadLocale(LCID locale) {
    if (!Locale(locale))
        return FALSE;
    threadLocale = locale;
    return TRUE;
}

int GetLocaleInfo(LCID id, LCTYPE type, char* buffer, int size) {
    const Locale locale(id);
    if (!locale)
        return 0;
    std::optional<std::string> text = locale.GetText(type);
    return text ? GiveText(*text, buffer, size) : Fail(ERROR_INVALID_FLAGS);
}

BOOL SetLocaleInfo(LCID id, LCTYPE type, const char* text) {
    if (!Locale(id) || !text)
        return Fail(ERROR_INVALID_PARAMETER);
    const char* setting = FindSetting(type);
    if (!setting)
        return Fail(ERROR_INVALID_FLAGS);
    HKEY key;
    LONG error = RegCreateKey(HKEY_CURRENT_USER, kSettingsKey, &key);
    if (error)
        return Fail(error);
    error = RegSetValueEx(key, setting, 0, REG_SZ, text, strlen(text) + 1);
    RegCloseKey(key);
    return error ? Fail(error) : TRUE;
}

int GetDateFormat(LCID id, DWORD flags, const SYSTEMTIME* date, const char* format, char* buffer,
                  int size) {
    const Locale locale(id);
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
        FormatDate(locale, flags, day, format ? Utf8FromAnsi(format) : *locale.GetText(type)),
        buffer, size);
}

int GetTimeFormat(LCID id, DWORD flags, const SYSTEMTIME* time, const char* format, char* buffer,
                  int size) {
    const Locale locale(id);
    if (!locale)
        return 0;
    SYSTEMTIME now;
    if (!time)
        GetLocalTime(&now);
    const SYSTEMTIME& shown = time ? *time : now;
    if (shown.wHour > 23 || shown.wMinute > 59 || shown.wSecond > 59)
        return Fail(ERROR_INVALID_PARAMETER);
    return GiveText(FormatTime(locale, flags, shown,
                               format ? Utf8FromAnsi(format) : *locale.GetText(LOCALE_STIMEFORMAT)),
                    buffer, size);
}
