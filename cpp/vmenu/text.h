#pragma once

#include "vstring.h"

// The text of an entry in a menu of the system, found by MF_BYPOSITION or MF_BYCOMMAND.
VString ReadMenuText(HMENU menu, unsigned int item, unsigned int flags);
