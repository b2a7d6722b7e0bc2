#pragma once

#include "vstring.h"

// The system's text for an error code in a language; null when it has none. The last-error code
// stays as it is.
VString GetSystemText(unsigned long code, unsigned long languageID);
