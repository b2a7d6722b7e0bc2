// How the person separates numbers, dates and times, in the locale as it is now.
#pragma once

#include "vlocale.h"
#include "winnls.h"

struct Separators {
    const VString decimal = Get(LOCALE_SDECIMAL);
    const VString thousands = Get(LOCALE_STHOUSAND);
    const VString time = Get(LOCALE_STIME);
    const VString date = Get(LOCALE_SDATE);

private:
    static VString Get(VLocaleConst type) {
        return VLocaleID(VLanguageID(LANG_NEUTRAL, SUBLANG_DEFAULT), SORT_DEFAULT).GetInfo(type);
    }
};
