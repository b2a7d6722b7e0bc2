#pragma once

#include "vcolor.h"

// The system's number for a colour, -1 when it isn't one of the system's.
int VGetSystemColorIndex(VColorValue value);
