#include "kernel/localedata.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <memory>
#include <mutex>

#define U_SHOW_CPLUSPLUS_API 0
#include <unicode/ucal.h>
#include <unicode/ucurr.h>
#include <unicode/udat.h>
#include <unicode/uloc.h>
#include <unicode/ulocdata.h>
#include <unicode/unum.h>

#include "kernel/error.h"
#include "kernel/localename.h"
#include "kernel/text.h"

// A function of ICU. The headers put the version into its name.
#define ICU(function) reinterpret_cast<decltype(&function)>(FindInIcu(ICU_NAME(function)))
#define ICU_NAME(function) #function

namespace platform {
namespace {

void* Load(const char* library) {
    return dlopen((std::string(library) + ".so." U_ICU_VERSION_SHORT).c_str(), RTLD_LAZY);
}

// Names and numbers of locales are in a library of their own, a small one.
void* GetCommonIcu() {
    static void* const library = Load("libicuuc");
    return library;
}

void* GetWholeIcu() {
    static void* const library = Load("libicui18n");
    return library;
}

void* FindInIcu(const char* function) {
    void* const found = dlsym(GetCommonIcu(), function);
    return found ? found : dlsym(GetWholeIcu(), function);
}

// What a function of ICU writes, in UTF-8 and without the finer characters that code pages lack.
std::string Read(const auto& write) {
    char16_t text[256];
    UErrorCode error = U_ZERO_ERROR;
    const int length = write(text, int{std::size(text)}, &error);
    if (U_FAILURE(error))
        return {};
    std::u16string plain(text, length);
    std::erase_if(plain, [](char16_t c) { return c == 0x200E || c == 0x200F || c == 0x061C; });
    std::ranges::replace(plain, u'\u202F', u'\u00A0');
    std::ranges::replace(plain, u'\u2212', u'-');
    return Utf8FromWide(plain);
}

constexpr std::string_view kHardSpace = "\u00A0";

std::string WithPlainSpaces(std::string text) {
    for (size_t place; (place = text.find(kHardSpace)) != text.npos;)
        text.replace(place, kHardSpace.size(), " ");
    return text;
}

// A format of dates or times from a pattern of ICU, whose letters differ. Years get four digits
// everywhere, as two of them have been misread too often.
std::string FormatOf(const std::string& pattern) {
    std::string format;
    bool isQuoted = false;
    for (size_t i = 0, end; i < pattern.size(); i = end) {
        const char letter = pattern[i];
        end = std::min(pattern.find_first_not_of(letter, i), pattern.size());
        const size_t length = end - i;
        isQuoted ^= letter == '\'' && length % 2;
        switch (isQuoted ? '\'' : letter) {
        case 'E':
        case 'c': format += length < 4 ? "ddd" : "dddd"; break;
        case 'L': format.append(length, 'M'); break;
        case 'y':
        case 'u': format += "yyyy"; break;
        case 'G': format += "gg"; break;
        case 'a':
        case 'b':
        case 'B': format += "tt"; break;
        case 'K': format.append(length, 'h'); break;
        case 'k': format.append(length, 'H'); break;
        default: format.append(length, letter);
        }
    }
    return WithPlainSpaces(format);
}

// What stands between the fields of such a format, for programs that put it together themselves.
std::string SeparatorOf(const std::string& format) {
    const size_t place = format.find_first_not_of("dMyHhms");
    return place < format.size() ? format.substr(place, 1) : "";
}

class Describer {
public:
    explicit Describer(const std::string& locale) : fLocale(locale) {
        UErrorCode error = U_ZERO_ERROR;
        ICU(ucurr_forLocale)(locale.c_str(), fCurrency, std::size(fCurrency), &error);
    }

    LocaleData Describe() {
        AddNames();
        AddNumbers();
        AddMoney();
        AddDates();
        return std::move(fData);
    }

private:
    void AddNames() {
        const char* locale = fLocale.c_str();
        auto& texts = fData.texts;
        char number[9];
        snprintf(number, sizeof number, "%04X", NumberOfLocale(fLocale));
        texts[LOCALE_ILANGUAGE] = number;
        texts[LOCALE_SABBREVLANGNAME] = Capitals(ICU(uloc_getISO3Language)(locale));
        texts[LOCALE_SABBREVCTRYNAME] = ICU(uloc_getISO3Country)(locale);
        texts[LOCALE_IDEFAULTANSICODEPAGE] = std::to_string(GetPages(fLocale).ansi);
        auto display = [&](auto* function, const char* in) {
            return Read([&](char16_t* text, int size, UErrorCode* error) {
                return function(locale, in, text, size, error);
            });
        };
        texts[LOCALE_SLANGUAGE] = display(ICU(uloc_getDisplayName), "en");
        texts[LOCALE_SENGLANGUAGE] = display(ICU(uloc_getDisplayLanguage), "en");
        texts[LOCALE_SNATIVELANGNAME] = display(ICU(uloc_getDisplayLanguage), locale);
        texts[LOCALE_SENGCOUNTRY] = display(ICU(uloc_getDisplayCountry), "en");
        texts[LOCALE_SCOUNTRY] = texts[LOCALE_SENGCOUNTRY];
        texts[LOCALE_SNATIVECTRYNAME] = display(ICU(uloc_getDisplayCountry), locale);
    }

    void AddNumbers() {
        const Numbers numbers = OpenNumbers(UNUM_DECIMAL);
        auto& texts = fData.texts;
        texts[LOCALE_SDECIMAL] = Symbol(numbers, UNUM_DECIMAL_SEPARATOR_SYMBOL);
        texts[LOCALE_STHOUSAND] = Symbol(numbers, UNUM_GROUPING_SEPARATOR_SYMBOL);
        texts[LOCALE_SGROUPING] = Grouping(numbers);
        texts[LOCALE_SPOSITIVESIGN] = "";
        texts[LOCALE_SNEGATIVESIGN] = Symbol(numbers, UNUM_MINUS_SIGN_SYMBOL);
        texts[LOCALE_IDIGITS] = "2";
        texts[LOCALE_ILZERO] = "1";
        texts[LOCALE_SLIST] = texts[LOCALE_SDECIMAL] == "," ? ";" : ",";
        UErrorCode error = U_ZERO_ERROR;
        const auto measures = ICU(ulocdata_getMeasurementSystem)(fLocale.c_str(), &error);
        texts[LOCALE_IMEASURE] = measures == UMS_US ? "1" : "0";
        int32_t height = 0, width = 0;
        ICU(ulocdata_getPaperSize)(fLocale.c_str(), &height, &width, &error);
        constexpr int32_t kLetterWidth = 216;
        texts[LOCALE_IPAPERSIZE] = width == kLetterWidth ? "1" : "9";
    }

    void AddMoney() {
        const Numbers money = OpenNumbers(UNUM_CURRENCY);
        auto& texts = fData.texts;
        texts[LOCALE_SCURRENCY] = Symbol(money, UNUM_CURRENCY_SYMBOL);
        texts[LOCALE_SINTLSYMBOL] = Utf8FromWide(fCurrency);
        texts[LOCALE_SMONDECIMALSEP] = Symbol(money, UNUM_MONETARY_SEPARATOR_SYMBOL);
        texts[LOCALE_SMONTHOUSANDSEP] = Symbol(money, UNUM_MONETARY_GROUPING_SEPARATOR_SYMBOL);
        texts[LOCALE_SMONGROUPING] = Grouping(money);
        UErrorCode error = U_ZERO_ERROR;
        texts[LOCALE_ICURRDIGITS] =
            std::to_string(ICU(ucurr_getDefaultFractionDigits)(fCurrency, &error));

        // A pattern for amounts, and sometimes one for negative ones: "¤ #,##0.00;¤-#,##0.00".
        const std::string pattern = Read([&](char16_t* text, int size, UErrorCode* error) {
            return ICU(unum_toPattern)(money.get(), false, text, size, error);
        });
        const std::string positive = pattern.substr(0, pattern.find(';'));
        const std::string negative = pattern.substr(std::min(positive.size(), pattern.size()));
        auto isApart = [](const std::string& part) { return part.find(kHardSpace) != part.npos; };
        const bool isBehind = positive.find("¤") > positive.find('#');
        const int order = isBehind + 2 * isApart(positive);
        texts[LOCALE_ICURRENCY] = std::to_string(order);
        constexpr int kSignFirst[] = {1, 5, 9, 8};
        const size_t sign = negative.find('-');
        const bool isSignInside =
            sign != negative.npos && negative.find("¤") < sign && sign < negative.find('#');
        texts[LOCALE_INEGCURR] = std::to_string(!isSignInside       ? kSignFirst[order]
                                                : isApart(negative) ? 12
                                                                    : 2);
    }

    void AddDates() {
        auto& texts = fData.texts;
        const std::string day = Pattern(UDAT_NONE, UDAT_SHORT);
        std::string time = Pattern(UDAT_MEDIUM, UDAT_NONE);
        if (time.find("'min'") != time.npos)  // which French Canadians write in sentences only
            time = "HH:mm:ss";
        texts[LOCALE_SSHORTDATE] = day;
        texts[LOCALE_SLONGDATE] = Pattern(UDAT_NONE, UDAT_FULL);
        texts[LOCALE_SDATE] = SeparatorOf(day);
        const size_t first = day.find_first_of("Mdy");
        texts[LOCALE_IDATE] = day[first] == 'M' ? "0" : day[first] == 'd' ? "1" : "2";
        texts[LOCALE_STIMEFORMAT] = time;
        texts[LOCALE_STIME] = SeparatorOf(time);
        texts[LOCALE_ITIME] = time.find('h') == time.npos ? "1" : "0";

        const Dates dates = OpenDates(UDAT_SHORT, UDAT_SHORT);
        auto symbol = [&](UDateFormatSymbolType type, int index) {
            return Read([&](char16_t* text, int size, UErrorCode* error) {
                return ICU(udat_getSymbols)(dates.get(), type, index, text, size, error);
            });
        };
        texts[LOCALE_S1159] = symbol(UDAT_AM_PMS, 0);
        texts[LOCALE_S2359] = symbol(UDAT_AM_PMS, 1);
        for (int i = 0; i < 7; ++i) {
            const int day = (i + 1) % 7 + 1;  // from 1, Sunday
            texts[LOCALE_SDAYNAME1 + i] = symbol(UDAT_STANDALONE_WEEKDAYS, day);
            texts[LOCALE_SABBREVDAYNAME1 + i] = symbol(UDAT_STANDALONE_SHORT_WEEKDAYS, day);
        }
        for (int i = 0; i < 12; ++i) {
            texts[LOCALE_SMONTHNAME1 + i] = symbol(UDAT_STANDALONE_MONTHS, i);
            texts[LOCALE_SABBREVMONTHNAME1 + i] = symbol(UDAT_STANDALONE_SHORT_MONTHS, i);
            fData.monthsInDates[i] = symbol(UDAT_MONTHS, i);
        }
        // Programs take what precedes the first blank for the era.
        fData.era = WithPlainSpaces(symbol(UDAT_ERAS, 1));
        std::erase(fData.era, ' ');

        UErrorCode error = U_ZERO_ERROR;
        const std::unique_ptr<UCalendar, void (*)(UCalendar*)> calendar(
            ICU(ucal_open)(nullptr, 0, fLocale.c_str(), UCAL_GREGORIAN, &error), ICU(ucal_close));
        const int sunday = 1, week = 7;
        const int begin = ICU(ucal_getAttribute)(calendar.get(), UCAL_FIRST_DAY_OF_WEEK);
        texts[LOCALE_IFIRSTDAYOFWEEK] = std::to_string((begin - sunday + week - 1) % week);
    }

    using Numbers = std::unique_ptr<UNumberFormat, void (*)(UNumberFormat*)>;
    Numbers OpenNumbers(UNumberFormatStyle style) const {
        UErrorCode error = U_ZERO_ERROR;
        return {ICU(unum_open)(style, nullptr, 0, fLocale.c_str(), nullptr, &error),
                ICU(unum_close)};
    }
    static std::string Symbol(const Numbers& numbers, UNumberFormatSymbol symbol) {
        return Read([&](char16_t* text, int size, UErrorCode* error) {
            return ICU(unum_getSymbol)(numbers.get(), symbol, text, size, error);
        });
    }
    static std::string Grouping(const Numbers& numbers) {
        auto size = [&](UNumberFormatAttribute attribute) {
            return std::max(ICU(unum_getAttribute)(numbers.get(), attribute), 0);
        };
        const int first = size(UNUM_GROUPING_SIZE), further = size(UNUM_SECONDARY_GROUPING_SIZE);
        const std::string groups = std::to_string(first) + ';';
        return (further && further != first ? groups + std::to_string(further) + ';' : groups) +
               '0';
    }

    using Dates = std::unique_ptr<UDateFormat, void (*)(UDateFormat*)>;
    Dates OpenDates(UDateFormatStyle time, UDateFormatStyle date) const {
        UErrorCode error = U_ZERO_ERROR;
        return {ICU(udat_open)(time, date, (fLocale + "@calendar=gregorian").c_str(), nullptr, 0,
                               nullptr, 0, &error),
                ICU(udat_close)};
    }
    std::string Pattern(UDateFormatStyle time, UDateFormatStyle date) const {
        const Dates dates = OpenDates(time, date);
        return FormatOf(Read([&](char16_t* text, int size, UErrorCode* error) {
            return ICU(udat_toPattern)(dates.get(), false, text, size, error);
        }));
    }

    static std::string Capitals(std::string text) {
        std::ranges::transform(text, text.begin(), [](char c) { return c & ~0x20; });
        return text;
    }

    const std::string& fLocale;
    char16_t fCurrency[4] = {};
    LocaleData fData;
};

}  // namespace

const LocaleData* GetLocaleData(const std::string& locale) {
    if (!GetWholeIcu())
        return Fail<const LocaleData*>(ERROR_MOD_NOT_FOUND);
    static std::mutex& mutex = *new std::mutex;
    static auto& known = *new std::map<std::string, LocaleData>;
    std::lock_guard lock(mutex);
    const auto found = known.find(locale);
    return &(found != known.end() ? found
                                  : known.emplace(locale, Describer(locale).Describe()).first)
                ->second;
}

LCID NumberOfLocale(const std::string& name) {
    constexpr LCID kAmerican = 0x0409;
    if (name == "en_US" || !GetCommonIcu())  // most programs then never need ICU
        return kAmerican;
    const LCID number = ICU(uloc_getLCID)(name.c_str());
    return number ? number : LOCALE_CUSTOM_UNSPECIFIED;
}

std::string NameOfLocale(LCID number) {
    char name[100] = "";
    UErrorCode error = U_ZERO_ERROR;
    const bool isKnown =
        GetCommonIcu() && ICU(uloc_getLocaleForLCID)(LOWORD(number), name, sizeof name, &error) > 0;
    return isKnown && U_SUCCESS(error) && std::string_view(name) != "root" ? name : "";
}

std::optional<EraYear> CountByEra(const std::string& locale, std::chrono::sys_days date) {
    if (!GetWholeIcu())
        return std::nullopt;
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<UEnumeration, void (*)(UEnumeration*)> calendars(
        ICU(ucal_getKeywordValuesForLocale)("calendar", locale.c_str(), true, &error),
        ICU(uenum_close));
    while (const char* calendar = ICU(uenum_next)(calendars.get(), nullptr, &error)) {
        // The others have months of their own.
        const std::string_view name = calendar;
        if (name != "japanese" && name != "roc" && name != "buddhist")
            continue;
        const std::unique_ptr<UDateFormat, void (*)(UDateFormat*)> format(
            ICU(udat_open)(UDAT_PATTERN, UDAT_PATTERN, (locale + "@calendar=" + calendar).c_str(),
                           u"UTC", -1, u"y G", -1, &error),
            ICU(udat_close));
        const std::string text = Read([&](char16_t* text, int size, UErrorCode* error) {
            return ICU(udat_format)(format.get(),
                                    std::chrono::milliseconds(date.time_since_epoch()).count(),
                                    text, size, nullptr, error);
        });
        return EraYear{text.substr(text.find(' ') + 1), atoi(text.c_str())};
    }
    return std::nullopt;
}

}  // namespace platform
