#pragma once

#include "vmenu.h"

// Fires SelectEvent on the entry that a WM_MENUSELECT tells of, in a menu or its submenus; whether
// there is such an entry.
bool SelectMenuEntry(const VMenu& menu, const VMessage& message);
