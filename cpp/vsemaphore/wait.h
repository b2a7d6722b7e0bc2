#pragma once

#include "windef.h"

// Waits for a kernel object without serving messages. False when the time-out passes, on failure
// and for no handle.
bool WaitForHandle(HANDLE handle, unsigned long timeout);
