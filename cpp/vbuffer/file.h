#pragma once

#include "vbuffer.h"

// All that a file holds; null when it can't be read.
VBuffer ReadFile(const char* path);

// Replaces a file, or makes it. False when not all of it could be written: a file that was there
// keeps what it had.
bool WriteFile(const char* path, const VBuffer& data);
