#include "kernel/localename.h"

#include <cstdlib>
#include <cstring>

#include "kernel/localedata.h"
#include "testing.h"

namespace platform {
namespace {

constexpr char kAmerican[] = "en_US";

// Languages between blanks. All others are written with the letters of western Europe.
constexpr struct {
    std::string_view languages;
    LocalePages pages;
} kPages[] = {
    {" bs cs hr hu pl ro sk sl sq sr_Latn ", {1250, "CP852"}},
    {" ba be bg kk ky mk mn ru sr tg tt uk uz_Cyrl ", {1251, "CP866"}},
    {" el ", {1253, "CP737"}},
    {" az tr uz ", {1254, "CP857"}},
    {" he iw yi ", {1255, "CP862"}},
    {" ar ckb fa ps ug ur ", {1256, "CP864"}},
    {" et lt lv ", {1257, "CP775"}},
    {" vi ", {1258, "CP1258"}},
    {" th ", {874, "CP874"}},
    {" ja ", {932, "CP932"}},
};

// What a variable such as "sr_RS.UTF-8@latin" names; nothing for "C" and the like.
std::string NameOf(std::string_view variable) {
    const std::string_view name = variable.substr(0, variable.find_first_of(".@"));
    const std::string_view language = name.substr(0, name.find('_'));
    if (language.size() < 2 || language.size() > 3 || language[0] < 'a' || language[0] > 'z')
        return {};
    const char* script = variable.ends_with("@latin")      ? "_Latn"
                         : variable.ends_with("@cyrillic") ? "_Cyrl"
                                                           : "";
    return std::string(language) + script + std::string(name.substr(language.size()));
}

std::string FindName(const char* category) {
    for (const char* variable : {"LC_ALL", category, "LANG"})
        if (const char* value = std::getenv(variable); value && *value)
            return NameOf(value);
    return {};
}

std::string FindSystemLocale() {
    if (const LCID chosen = testing_platform::GetSystem().locale)
        return NameOfLocale(chosen);
    // Where numbers are written as in C, texts may still have a language.
    for (const char* category : {"LC_NUMERIC", "LC_CTYPE"})
        if (std::string name = FindName(category); !name.empty())
            return name;
    return kAmerican;
}

std::string FindLocaleFor(const char* category) {
    const std::string found = FindName(category);
    return found.empty() || testing_platform::GetSystem().locale ? GetSystemLocale() : found;
}

}  // namespace

const std::string& GetSystemLocale() {
    static const std::string& name = *new std::string(FindSystemLocale());
    return name;
}

const std::string& GetTimeLocale() {
    static const std::string& name = *new std::string(FindLocaleFor("LC_TIME"));
    return name;
}

const std::string& GetOrderLocale() {
    static const std::string& name = *new std::string(FindLocaleFor("LC_COLLATE"));
    return name;
}

std::string FindTextLocale() {
    if (testing_platform::GetSystem().locale)
        return GetSystemLocale();
    const std::string name = FindName("LC_MESSAGES");
    if (name.empty())
        return kAmerican;
    const char* const languages = std::getenv("LANGUAGE");  // such as "de_AT:de:en"
    const std::string first = languages ? NameOf({languages, std::strcspn(languages, ":")}) : "";
    return first.empty() ? name : first;
}

LocalePages GetPages(std::string_view locale) {
    const std::string_view language = locale.substr(0, locale.find('_'));
    for (const std::string_view wanted : {locale.substr(0, language.size() + 5), language})
        for (const auto& [languages, pages] : kPages)
            if (languages.find(' ' + std::string(wanted) + ' ') != languages.npos)
                return pages;
    return {1252, locale == kAmerican ? "CP437" : "CP850"};
}

}  // namespace platform
