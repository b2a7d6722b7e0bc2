// How the person separates numbers, dates and times, in the locale as it is now. To ask for that
// takes a while, so only for what is needed.
#pragma once

#include "vstring.h"
#include "winnls.h"

struct Separators {
    static VString GetDecimal() { return Get(LOCALE_SDECIMAL); }
    static VString GetThousands() { return Get(LOCALE_STHOUSAND); }
    static VString GetTime() { return Get(LOCALE_STIME); }
    static VString GetDate() { return Get(LOCALE_SDATE); }

private:
    static VString Get(LCTYPE type) {
        char text[16];
        return ::GetLocaleInfo(LOCALE_USER_DEFAULT, type, text, sizeof text) ? text : "";
    }
};
