// Locales by the names that ICU has for them, such as "de_AT" or "sr_Latn_RS".
#pragma once

#include <string>
#include <string_view>

#include "windef.h"

namespace platform {

// The person's locale: how numbers and dates are written, and which letters there are. It is what
// the environment says, American English without that, or the choice of a test.
const std::string& GetSystemLocale();

// The same for dates and times, which a person may write as another country does, and for the order
// of texts.
const std::string& GetTimeLocale();
const std::string& GetOrderLocale();

// What the person wants to read may be in another language; its number is that of the thread's own
// locale when it has chosen one.
std::string FindTextLocale();
LANGID GetTextLanguage();

// The code page in which a locale's programs keep their texts, and the one of its consoles.
struct LocalePages {
    UINT ansi;
    const char* console;  // as iconv calls it
};
LocalePages GetPages(std::string_view locale);

}  // namespace platform
