// The registry: a tree of keys with named values, kept for the user. Several processes may work
// with it at the same time, and a change is either made as a whole or not at all.
#pragma once

#include "windef.h"

#define HKEY_CLASSES_ROOT (reinterpret_cast<HKEY>(uintptr_t{0x80000000}))
#define HKEY_CURRENT_USER (reinterpret_cast<HKEY>(uintptr_t{0x80000001}))
#define HKEY_LOCAL_MACHINE (reinterpret_cast<HKEY>(uintptr_t{0x80000002}))
#define HKEY_USERS (reinterpret_cast<HKEY>(uintptr_t{0x80000003}))
#define HKEY_CURRENT_CONFIG (reinterpret_cast<HKEY>(uintptr_t{0x80000005}))

constexpr DWORD KEY_READ = 0x20019;
constexpr DWORD KEY_WRITE = 0x20006;
constexpr DWORD KEY_ALL_ACCESS = 0xF003F;

constexpr DWORD REG_NONE = 0;
constexpr DWORD REG_SZ = 1;
constexpr DWORD REG_EXPAND_SZ = 2;
constexpr DWORD REG_BINARY = 3;
constexpr DWORD REG_DWORD = 4;
constexpr DWORD REG_DWORD_BIG_ENDIAN = 5;
constexpr DWORD REG_LINK = 6;
constexpr DWORD REG_MULTI_SZ = 7;

constexpr DWORD REG_WHOLE_HIVE_VOLATILE = 1;

struct SECURITY_ATTRIBUTES;
struct FILETIME;

#pragma GCC visibility push(default)
extern "C" {

// All of these return an error code, ERROR_SUCCESS when they succeeded, and leave GetLastError
// alone. Names are compared without regard to case and keep their spelling. A null or empty name
// means the key itself, or its unnamed value.

// --- Keys ---

// The subkey may be a path. Whatever the access asked for, everything is allowed.
LONG RegOpenKeyEx(HKEY key, const char* subkey, DWORD options, DWORD access, HKEY* result);

// Makes what is missing of the path.
LONG RegCreateKey(HKEY key, const char* subkey, HKEY* result);

// A predefined key of a machine: null means this one, and no other can be reached.
LONG RegConnectRegistry(const char* machine, HKEY key, HKEY* result);

LONG RegCloseKey(HKEY key);

// Waits until all changes are on the disk. Without this they survive the end of the program,
// however it ends, but perhaps not a power failure.
LONG RegFlushKey(HKEY key);

// Deletes a subkey with its values. One that has subkeys of its own stays: ERROR_ACCESS_DENIED.
LONG RegDeleteKey(HKEY key, const char* subkey);

// Subkeys come in the order of their names. ERROR_NO_MORE_ITEMS after the last one, and
// ERROR_MORE_DATA when the buffer is too small.
LONG RegEnumKey(HKEY key, DWORD index, char* name, DWORD size);

// Numbers of subkeys and values, and the longest names and data among them, without terminators.
LONG RegQueryInfoKey(HKEY key, char* className, DWORD* classSize, DWORD* reserved, DWORD* subkeys,
                     DWORD* longestSubkey, DWORD* longestClass, DWORD* values,
                     DWORD* longestValueName, DWORD* longestData, DWORD* securitySize,
                     FILETIME* lastWrite);

// --- Values ---

// The data is stored as it is: text needs its terminator among the bytes.
LONG RegSetValueEx(HKEY key, const char* name, DWORD reserved, DWORD type, const void* data,
                   DWORD size);

// Every result may be null. The size is that of the buffer, and becomes that of the data, also when
// the buffer is null or too small (ERROR_MORE_DATA).
LONG RegQueryValueEx(HKEY key, const char* name, DWORD* reserved, DWORD* type, void* data,
                     DWORD* size);

LONG RegDeleteValue(HKEY key, const char* name);

// Values come in the order in which they were made. The size of the name counts the terminator
// before the call, and not after it.
LONG RegEnumValue(HKEY key, DWORD index, char* name, DWORD* nameSize, DWORD* reserved, DWORD* type,
                  void* data, DWORD* size);

// --- Files ---

// Writes the key with all below it to a new file, and puts such a file in the place of all that a
// key holds.
LONG RegSaveKey(HKEY key, const char* file, SECURITY_ATTRIBUTES* security);
LONG RegRestoreKey(HKEY key, const char* file, DWORD flags);

// Keys that live in files of their own are for administrators: ERROR_PRIVILEGE_NOT_HELD.
LONG RegLoadKey(HKEY key, const char* subkey, const char* file);
LONG RegUnLoadKey(HKEY key, const char* subkey);
}
#pragma GCC visibility pop
