// What is usual in the world's locales, as ICU knows it. ICU is large, so it is loaded when
// somebody asks.
#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <string>

#include "winnls.h"

namespace platform {

struct LocaleData {
    std::map<LCTYPE, std::string> texts;
    std::string monthsInDates[12];  // some languages inflect them there
    std::string era;                // "AD"
};

// Null, with an error, on a system without ICU.
const LocaleData* GetLocaleData(const std::string& locale);

// The number of a locale, and back. LOCALE_CUSTOM_UNSPECIFIED stands for those that have none, and
// nothing for numbers that nobody has.
LCID NumberOfLocale(const std::string& name);
std::string NameOfLocale(LCID number);

// A year as it is counted in a locale that has another count besides the common one.
struct EraYear {
    std::string era;
    int year;
};
std::optional<EraYear> CountByEra(const std::string& locale, std::chrono::sys_days date);

}  // namespace platform
