#pragma once

#include "wingdi.h"

namespace platform {

// A context of the printer, as CreateDC is asked for it.
HDC OpenPrinter(const char* driver, const char* device, const char* output, const DEVMODE* mode);

}  // namespace platform
