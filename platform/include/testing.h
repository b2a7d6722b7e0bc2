// How tests stand in for a person and for the machine around a program.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)
namespace testing_platform {

// --- The system: version, code page, locale ---

// --- Messages and input ---

// --- Message boxes and dialogs ---

// --- The console ---

// --- The screen ---

}  // namespace testing_platform
#pragma GCC visibility pop
