// The window classes that the library registers. Programs and copies of the library share the
// system's list of classes, so each class has a name of its own in every process.
#pragma once

#include "vstring.h"

// Registers a class with the library's window procedure, unless that has been done, and returns its
// name in this process. When the system refuses it, the next call tries again. All but plain
// windows are drawn anew when their size changes.
const char* RegisterWindowClass(const char* logicalName);

// Whether windows of a class run the library's procedure by themselves.
bool IsLibraryClass(const char* registeredName);
