#pragma once

#include "windef.h"

// Both wait for a kernel object; false when the time-out passes, on failure and for no handle.
bool WaitForHandle(HANDLE handle, unsigned long timeout);

// Handles the thread's messages meanwhile. WM_QUIT ends the wait, with false, and is gone. The
// time-out begins anew when there are no more messages, but not while they keep coming.
bool WaitWithMessages(HANDLE handle, unsigned long timeout);
