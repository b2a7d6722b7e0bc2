#pragma once

#include "vresourceid.h"

// IDs of menu entries and commands that nobody has chosen come from a number of the thread. Gives
// out the next one for 0, and otherwise the ID itself, above which it goes on then.
unsigned short TakeMenuID(unsigned short id = 0);

// The system's menu for a resource, from the program when there is no module, and the ID that it
// has.
HMENU LoadMenuResource(const VResourceID& resource, HINSTANCE& module);
unsigned short GetResourceMenuID(const VResourceID& resource);
