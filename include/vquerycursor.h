// Cursors, by which the controls of others read and change the rows of a query. Applications bind
// such a control to a query, and the control gets its cursor by itself. These functions are for
// whoever hands out cursors of another kind.
#pragma once

#include "objbase.h"
#include "vforward.h"

#pragma GCC visibility push(default)

// A cursor as the library hands it out: it is only asked for interfaces, such as ICursor.
struct VQueryICursor : IUnknown {};

// Makes a cursor over a query's rows, with a reference for the caller; null for a null query. The
// first one goes along with the query's own row, and moves it. Those that are made while it lives
// have a place of their own, and begin where the query stands.
VQueryICursor* VCreateQueryICursor(VQuery* query);

// From now on the function makes all cursors; null stands for the library's own one again. The
// result is the function that did so before.
using VQueryICursorCreator = VQueryICursor* (*)(VQuery*);
VQueryICursorCreator VRT_SetAlternateICursor(VQueryICursorCreator creator);

// A mark that programs keep for themselves; answers the last one.
bool __VRTEmulateDataControl(bool on);

#pragma GCC visibility pop
