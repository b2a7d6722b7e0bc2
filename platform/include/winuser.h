// Messages, input and, later, windows; cursors, icons and the system's colours and sizes.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Messages ---

// --- Hooks ---

// --- Input ---

// --- Message boxes ---

// --- Strings and other resources ---

// --- Icons and cursors ---

// --- System colours and sizes ---

// --- Drawing with system colours, text in rectangles ---

}
#pragma GCC visibility pop
