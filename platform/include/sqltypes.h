// What passes between a database driver and its callers: numbers of exact widths, dates and times.
// Headers that only need these include no more of the interface.
#pragma once

#include "windef.h"

using SWORD = int16_t;
using UWORD = uint16_t;
using SDWORD = int32_t;
using UDWORD = uint32_t;

struct DATE_STRUCT {
    SWORD year;
    UWORD month;
    UWORD day;
};

struct TIME_STRUCT {
    UWORD hour;
    UWORD minute;
    UWORD second;
};

struct TIMESTAMP_STRUCT {
    SWORD year;
    UWORD month;
    UWORD day;
    UWORD hour;
    UWORD minute;
    UWORD second;
    UDWORD fraction;  // nanoseconds
};

static_assert(sizeof(DATE_STRUCT) == 6 && sizeof(TIME_STRUCT) == 6);
static_assert(sizeof(TIMESTAMP_STRUCT) == 16);
