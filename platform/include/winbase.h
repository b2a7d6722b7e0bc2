// The kernel's services: errors, atoms, memory, threads, waits, processes, files, modules.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Errors ---

// The calling thread's last-error code. Calls that succeed leave it alone.
DWORD GetLastError();
void SetLastError(DWORD code);

// --- Atoms ---

// The process's atom for a name, 0xC000 to 0xFFFF; names that differ in case only share theirs.
// "#123" answers 123. 0 when the name is empty, longer than 255 bytes, or the table is full.
ATOM AddAtom(const char* name);

// --- Memory ---

// --- Threads ---

// --- Waits ---

// A critical section that is still held may not be deleted.
void InitializeCriticalSection(CRITICAL_SECTION* section);
void DeleteCriticalSection(CRITICAL_SECTION* section);
void EnterCriticalSection(CRITICAL_SECTION* section);
void LeaveCriticalSection(CRITICAL_SECTION* section);

// --- Processes ---

// --- Files and paths ---

// --- Modules and resources ---

// --- Messages and debug output ---

// --- The system ---
}
#pragma GCC visibility pop
