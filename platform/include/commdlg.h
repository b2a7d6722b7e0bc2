// The common dialogs.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)
extern "C" {

// --- File names ---

// The name of a file as people see it, without its folder. 0 when it was copied, the size that it
// needs when the buffer is too small, and a negative number for what is no name of a file.
SHORT GetFileTitle(const char* path, char* title, WORD size);
}
#pragma GCC visibility pop
