// Components and automation.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Dates ---

// An automation date counts days since 30 December 1899; its fraction is the time of day, counted
// forwards also before that date. Both calls answer 0 for what is no date of the years 100 to 9999.
INT VariantTimeToSystemTime(double date, SYSTEMTIME* time);
INT SystemTimeToVariantTime(const SYSTEMTIME* time, double* date);
}
#pragma GCC visibility pop
