#pragma once

#include "vbuffer.h"

// All that a file holds; null when it can't be read.
VBuffer ReadFile(const char* path);

// Replaces a file, or makes it; false when not all of it could be written.
bool WriteFile(const char* path, const VBuffer& data);
