// Dates and times as text: "2001-02-03", "04:05:06", "2001-02-03 04:05:06.000000005". They are read
// with any separators.
#pragma once

#include "vdatavalue.h"

void VDVWriteText(VString& text, const DATE_STRUCT& date);
void VDVWriteText(VString& text, const TIME_STRUCT& time);
void VDVWriteText(VString& text, const TIMESTAMP_STRUCT& time);

// False when the text isn't a date or time of that kind; the result is then what was read.
bool VDVReadText(const char* text, DATE_STRUCT& date);
bool VDVReadText(const char* text, TIME_STRUCT& time);
bool VDVReadText(const char* text, TIMESTAMP_STRUCT& time);
