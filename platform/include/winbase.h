// The kernel's services: errors, atoms, memory, threads, waits, processes, files, modules.
#pragma once

#include <cstdarg>

#include "windef.h"

// Calls that take these are given null.
struct SECURITY_ATTRIBUTES;
struct OVERLAPPED;

#define INVALID_HANDLE_VALUE (reinterpret_cast<HANDLE>(intptr_t{-1}))

constexpr DWORD GENERIC_READ = 0x80000000;
constexpr DWORD GENERIC_WRITE = 0x40000000;
constexpr DWORD FILE_SHARE_READ = 1;
constexpr DWORD FILE_SHARE_WRITE = 2;
constexpr DWORD CREATE_ALWAYS = 2;
constexpr DWORD OPEN_EXISTING = 3;

constexpr DWORD FILE_ATTRIBUTE_READONLY = 0x01;
constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10;
constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x80;
constexpr DWORD INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF;

constexpr DWORD FILE_BEGIN = 0;
constexpr DWORD FILE_CURRENT = 1;
constexpr DWORD FILE_END = 2;
constexpr DWORD INVALID_SET_FILE_POINTER = 0xFFFFFFFF;

constexpr DWORD FORMAT_MESSAGE_ALLOCATE_BUFFER = 0x0100;
constexpr DWORD FORMAT_MESSAGE_IGNORE_INSERTS = 0x0200;
constexpr DWORD FORMAT_MESSAGE_FROM_STRING = 0x0400;
constexpr DWORD FORMAT_MESSAGE_FROM_HMODULE = 0x0800;
constexpr DWORD FORMAT_MESSAGE_FROM_SYSTEM = 0x1000;
constexpr DWORD FORMAT_MESSAGE_ARGUMENT_ARRAY = 0x2000;
constexpr DWORD FORMAT_MESSAGE_MAX_WIDTH_MASK = 0xFF;

constexpr DWORD VER_PLATFORM_WIN32s = 0;
constexpr DWORD VER_PLATFORM_WIN32_WINDOWS = 1;
constexpr DWORD VER_PLATFORM_WIN32_NT = 2;

struct OSVERSIONINFO {
    DWORD dwOSVersionInfoSize;
    DWORD dwMajorVersion;
    DWORD dwMinorVersion;
    DWORD dwBuildNumber;
    DWORD dwPlatformId;
    char szCSDVersion[128];
};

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

// The atom that a name has already, or 0.
ATOM FindAtom(const char* name);

// Copies the name that an atom was first made for, as far as it fits, and returns its length; 0
// when there is no such atom.
UINT GetAtomName(ATOM atom, char* buffer, int size);

// --- Memory ---

constexpr UINT GMEM_FIXED = 0;
constexpr UINT GMEM_MOVEABLE = 0x02;
constexpr UINT GMEM_ZEROINIT = 0x40;
constexpr UINT GMEM_SHARE = 0x2000;
constexpr UINT GHND = GMEM_MOVEABLE | GMEM_ZEROINIT;
constexpr UINT GMEM_LOCKCOUNT = 0xFF;
constexpr UINT GMEM_INVALID_HANDLE = 0x8000;

// The handle of a fixed block is its address. A movable one has an address only while it is locked,
// and keeps its handle when its size changes.
HGLOBAL GlobalAlloc(UINT flags, SIZE_T size);

// Keeps the contents; GMEM_ZEROINIT clears what is added. A block that can't stay where it is grows
// only when it is movable and not locked, or with GMEM_MOVEABLE.
HGLOBAL GlobalReAlloc(HGLOBAL memory, SIZE_T size, UINT flags);

// Null when the block was freed.
HGLOBAL GlobalFree(HGLOBAL memory);

void* GlobalLock(HGLOBAL memory);

// False with NO_ERROR when the last lock is gone.
BOOL GlobalUnlock(HGLOBAL memory);

// Exactly the size that was asked for.
SIZE_T GlobalSize(HGLOBAL memory);

// The number of locks, or GMEM_INVALID_HANDLE.
UINT GlobalFlags(HGLOBAL memory);

// Whether some of the bytes can't be read or written.
BOOL IsBadReadPtr(const void* address, SIZE_T size);
BOOL IsBadWritePtr(void* address, SIZE_T size);

// --- Threads ---

constexpr DWORD CREATE_SUSPENDED = 4;
constexpr DWORD STILL_ACTIVE = 0x103;

constexpr int THREAD_PRIORITY_IDLE = -15;
constexpr int THREAD_PRIORITY_LOWEST = -2;
constexpr int THREAD_PRIORITY_BELOW_NORMAL = -1;
constexpr int THREAD_PRIORITY_NORMAL = 0;
constexpr int THREAD_PRIORITY_ABOVE_NORMAL = 1;
constexpr int THREAD_PRIORITY_HIGHEST = 2;
constexpr int THREAD_PRIORITY_TIME_CRITICAL = 15;
constexpr int THREAD_PRIORITY_ERROR_RETURN = 0x7FFFFFFF;

using LPTHREAD_START_ROUTINE = DWORD (*)(void* parameter);

// Starts a thread, which ends when its function returns, with the result as exit code. A stack size
// of 0 means the system's default. The ID may be null.
HANDLE CreateThread(SECURITY_ATTRIBUTES* security, SIZE_T stackSize, LPTHREAD_START_ROUTINE start,
                    void* parameter, DWORD flags, DWORD* id);

// What stands for the calling thread wherever a handle is expected. Only DuplicateHandle makes a
// handle of it that means the same on other threads.
HANDLE GetCurrentThread();

// Never given to another thread of the process.
DWORD GetCurrentThreadId();

// STILL_ACTIVE while the thread runs.
BOOL GetExitCodeThread(HANDLE thread, DWORD* code);

// Stops the thread for good wherever it is; what it holds other than mutexes stays locked.
BOOL TerminateThread(HANDLE thread, DWORD code);

// Both return how often the thread was suspended before, or 0xFFFFFFFF. It runs again when it was
// resumed as often as suspended.
DWORD SuspendThread(HANDLE thread);
DWORD ResumeThread(HANDLE thread);

// Kept for GetThreadPriority; the system schedules all threads alike.
BOOL SetThreadPriority(HANDLE thread, int priority);
int GetThreadPriority(HANDLE thread);

void Sleep(DWORD milliseconds);

// --- Waits ---

// A critical section that is still held may not be deleted.
void InitializeCriticalSection(CRITICAL_SECTION* section);
void DeleteCriticalSection(CRITICAL_SECTION* section);
void EnterCriticalSection(CRITICAL_SECTION* section);
void LeaveCriticalSection(CRITICAL_SECTION* section);

constexpr DWORD INFINITE = 0xFFFFFFFF;

constexpr DWORD WAIT_OBJECT_0 = 0;
constexpr DWORD WAIT_ABANDONED = 0x80;
constexpr DWORD WAIT_TIMEOUT = 0x102;
constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;

constexpr DWORD EVENT_ALL_ACCESS = 0x1F0003;
constexpr DWORD SEMAPHORE_ALL_ACCESS = 0x1F0003;
constexpr DWORD MUTEX_ALL_ACCESS = 0x1F0001;

// Events, mutexes and semaphores may have names, all from one set. Creating one whose name is taken
// opens the existing one and sets ERROR_ALREADY_EXISTS.

HANDLE CreateEvent(SECURITY_ATTRIBUTES* security, BOOL manualReset, BOOL signalled,
                   const char* name);
HANDLE OpenEvent(DWORD access, BOOL inherit, const char* name);
BOOL SetEvent(HANDLE event);
BOOL ResetEvent(HANDLE event);

// Lets the threads go that wait at this moment, only one of them when the event resets itself.
BOOL PulseEvent(HANDLE event);

HANDLE CreateSemaphore(SECURITY_ATTRIBUTES* security, LONG initial, LONG maximum, const char* name);
HANDLE OpenSemaphore(DWORD access, BOOL inherit, const char* name);

// Fails and changes nothing when the count would exceed the maximum.
BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previous);

// The name of a mutex is known to all processes of the user. When its thread ends, the next one
// gets it; when its process does, too.
HANDLE CreateMutex(SECURITY_ATTRIBUTES* security, BOOL owned, const char* name);
HANDLE OpenMutex(DWORD access, BOOL inherit, const char* name);
BOOL ReleaseMutex(HANDLE mutex);

// Waits for a kernel object: an event, a semaphore or a mutex, or the end of a thread or a process.
// WAIT_ABANDONED means that the mutex was got, but from a thread that ended without releasing it.
// No messages are served meanwhile: see MsgWaitForMultipleObjects.
DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);

// For all kernel objects. An object lives until its last handle is closed.
BOOL CloseHandle(HANDLE handle);

constexpr DWORD DUPLICATE_CLOSE_SOURCE = 1;
constexpr DWORD DUPLICATE_SAME_ACCESS = 2;

// Makes one more handle within this process; both process handles must be the current one's.
BOOL DuplicateHandle(HANDLE fromProcess, HANDLE handle, HANDLE toProcess, HANDLE* duplicate,
                     DWORD access, BOOL inherit, DWORD options);

// --- Processes ---

// What stands for the calling process wherever a handle is expected.
HANDLE GetCurrentProcess();
DWORD GetCurrentProcessId();

constexpr DWORD STARTF_USESHOWWINDOW = 1;
constexpr DWORD STARTF_USESIZE = 2;
constexpr DWORD STARTF_USEPOSITION = 4;
constexpr DWORD STARTF_FORCEONFEEDBACK = 0x40;

// What the flags name is meant for the new process's first window.
struct STARTUPINFO {
    DWORD cb;
    DWORD dwFlags;
    DWORD dwX;
    DWORD dwY;
    DWORD dwXSize;
    DWORD dwYSize;
    WORD wShowWindow;
};

struct PROCESS_INFORMATION {
    HANDLE hProcess;
    HANDLE hThread;  // stands for the process, too
    DWORD dwProcessId;
    DWORD dwThreadId;
};

// Starts a program without a shell. Its name is the first word of the command line, in quotes if it
// has blanks, and is looked for as SearchPath does when it has no path; the name, handles to
// inherit, an environment and a folder can't be given. Quotes hold words together, and a backslash
// takes a quote for itself. Programs can't be started suspended.
BOOL CreateProcess(const char* program, char* commandLine, SECURITY_ATTRIBUTES* processSecurity,
                   SECURITY_ATTRIBUTES* threadSecurity, BOOL inheritHandles, DWORD flags,
                   void* environment, const char* folder, STARTUPINFO* startup,
                   PROCESS_INFORMATION* information);

// What this process was started with.
void GetStartupInfo(STARTUPINFO* startup);

// STILL_ACTIVE while the process runs. Codes have 32 bits when both processes use this layer,
// otherwise 8; a process that a signal ended has 128 and the signal's number.
BOOL GetExitCodeProcess(HANDLE process, DWORD* code);

BOOL TerminateProcess(HANDLE process, DWORD code);
[[noreturn]] void ExitProcess(DWORD code);

// The program's path and its arguments, in quotes where they have blanks, as CreateProcess takes
// them.
const char* GetCommandLine();

// Names match in any letter case. The size is counted as for folders; 0 when there is no such
// variable. A null value removes it.
DWORD GetEnvironmentVariable(const char* name, char* buffer, DWORD size);
BOOL SetEnvironmentVariable(const char* name, const char* value);

// --- Files and paths ---

// Paths are written "C:\dir\name", with drive C as the root of the file system; "/" is accepted,
// and letter case matters only between names that differ in nothing else.

// Opens a file, or makes an empty one. INVALID_HANDLE_VALUE on failure, also for folders. Others
// may use the file at the same time, whatever the sharing. CloseHandle closes it.
HANDLE CreateFile(const char* path, DWORD access, DWORD sharing, SECURITY_ATTRIBUTES* security,
                  DWORD disposition, DWORD attributes, HANDLE sample);

// Fewer bytes than asked for are read where the file ends.
BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* bytesRead, OVERLAPPED* overlapped);
BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* bytesWritten,
               OVERLAPPED* overlapped);

// The new position, INVALID_SET_FILE_POINTER on failure. Positions beyond 32 bits need the high
// part, which is replaced by that of the answer.
DWORD SetFilePointer(HANDLE file, LONG distance, LONG* distanceHigh, DWORD from);

// FILE_ATTRIBUTE_ bits, or INVALID_FILE_ATTRIBUTES when there is no such file.
DWORD GetFileAttributes(const char* path);

// Only whether the file may be written can be changed.
BOOL SetFileAttributes(const char* path, DWORD attributes);

// Copies one file, with its rights; moves a file or folder, which never replaces another one;
// deletes a file.
BOOL CopyFile(const char* from, const char* to, BOOL failIfExists);
BOOL MoveFile(const char* from, const char* to);
BOOL DeleteFile(const char* path);

// The current folder, the one of the user's settings, and that of this layer. Returned is the
// length, or the size needed when the buffer is too small, which then stays as it is.
DWORD GetCurrentDirectory(DWORD size, char* buffer);
UINT GetWindowsDirectory(char* buffer, UINT size);
UINT GetSystemDirectory(char* buffer, UINT size);

// The full path of a file that one of the folders has, listed with ";" between them. Without a
// list these are searched: the program's folder, the current one and those of PATH. The extension
// is for names that have none. Returns the length, 0 when nothing was found, or the size needed
// when the buffer is too small, and then writes nothing.
DWORD SearchPath(const char* folders, const char* name, const char* extension, DWORD size,
                 char* buffer, char** filePart);

// The file system's own name for a path, for code that opens files itself, as with fopen. It is
// valid until the thread's next call, and empty when there is no such place, as on other drives.
const char* GetHostPath(const char* path);

// Writes a file as a whole. An old one stays until then, and gives the new one its name, its rights
// and the links that lead to it; so it is still there when the disk is full.
BOOL SaveFile(const char* path, const void* bytes, size_t size);

// --- INI files ---

// A file's name without a folder means one among the user's settings. Values come without blanks
// and quotes around them, cut at the buffer's size, and their length is returned.
DWORD GetPrivateProfileString(const char* section, const char* key, const char* defaultText,
                              char* buffer, DWORD size, const char* file);

// A null value removes the key, and a null key the section. All null does nothing.
BOOL WritePrivateProfileString(const char* section, const char* key, const char* value,
                               const char* file);

// The same for the user's own file, "WIN.INI".
DWORD GetProfileString(const char* section, const char* key, const char* defaultText, char* buffer,
                       DWORD size);
BOOL WriteProfileString(const char* section, const char* key, const char* value);

// --- Modules and resources ---

constexpr DWORD DLL_PROCESS_DETACH = 0;
constexpr DWORD DLL_PROCESS_ATTACH = 1;
constexpr DWORD DLL_THREAD_ATTACH = 2;
constexpr DWORD DLL_THREAD_DETACH = 3;

constexpr DWORD DONT_RESOLVE_DLL_REFERENCES = 1;
constexpr DWORD LOAD_LIBRARY_AS_DATAFILE = 2;

// What a module may define to hear of its own start and end, and of those of threads. Each has its
// own. `reserved` is null when the module comes or goes by LoadLibrary or FreeLibrary. One that
// returns FALSE at its start isn't loaded, or ends the program that it came with.
[[gnu::visibility("hidden")]] BOOL DllMain(HINSTANCE module, DWORD reason, void* reserved);

// A module is the program, a shared object, or one of the layer's own libraries, such as "USER32".
// Names count without their extension and in any letter case.

// A module that is loaded already; null stands for the program.
HMODULE GetModuleHandle(const char* name);

// The one that has something at an address, which both flags together ask for.
constexpr DWORD GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT = 2;
constexpr DWORD GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS = 4;
BOOL GetModuleHandleEx(DWORD flags, const char* address, HMODULE* module);

// "Name", "Name.dll" and "Name.so" all find libName.so, too. Without a folder it is looked for
// beside the program, beside this layer, and where the system keeps its libraries. It is unloaded
// when it was freed as often as loaded. With either flag, only its resources are read and none of
// its code runs.
HMODULE LoadLibrary(const char* name);
HMODULE LoadLibraryEx(const char* name, HANDLE file, DWORD flags);
BOOL FreeLibrary(HMODULE module);

FARPROC GetProcAddress(HMODULE module, const char* name);

// The length of the path, which is cut at the buffer's size.
DWORD GetModuleFileName(HMODULE module, char* buffer, DWORD size);

// Types and names of resources are numbers below 0x10000, texts in any letter case, or "#12" for a
// number. Null and ERROR_RESOURCE_..._NOT_FOUND when the module, null for the program, has no such
// resource. The data stay where they are while the module is loaded.
HRSRC FindResource(HMODULE module, const char* name, const char* type);
HGLOBAL LoadResource(HMODULE module, HRSRC resource);
void* LockResource(HGLOBAL data);
DWORD SizeofResource(HMODULE module, HRSRC resource);

// --- Messages and debug output ---

// Makes a message from its text and returns its length: 0 when there is no such message or no room
// for it. The text is the source itself or belongs to a message number: in the table of the module
// that the source names, null for the program, or else among the system's texts.
//
// %1 to %99 stand for arguments, as text or in a printf format without fractions: %1!08x!. An
// asterisk there takes the argument, and the value is the one after it. The arguments are a list,
// or with FORMAT_MESSAGE_ARGUMENT_ARRAY an array of words as wide as a pointer.
//
// The lowest byte of the flags limits the lines. 0 leaves them as they are; any other value keeps
// only the breaks that are written as %n.
//
// With FORMAT_MESSAGE_ALLOCATE_BUFFER, the buffer is the address of a pointer to a new one, which
// LocalFree takes back.
DWORD FormatMessage(DWORD flags, const void* source, DWORD message, DWORD language, char* buffer,
                    DWORD size, va_list* arguments);

// Null when the block was freed.
HLOCAL LocalFree(HLOCAL block);

// --- The system ---

// a * b / c, rounded, without overflow in between; -1 when the result is too large.
int MulDiv(int a, int b, int c);

// Fills in the version; false when the record's size isn't set.
BOOL GetVersionEx(OSVERSIONINFO* info);

// Milliseconds since the machine was started, a few late. The count begins anew after 49.7 days, so
// times are compared by subtracting DWORDs.
DWORD GetTickCount();

void GetLocalTime(SYSTEMTIME* time);
void GetSystemTime(SYSTEMTIME* time);  // universal time

// The size becomes that of the name with its terminator; false when the buffer is too small.
BOOL GetUserName(char* buffer, DWORD* size);
BOOL GetComputerName(char* buffer, DWORD* size);

// Always refused: that is for the machine's own tools.
BOOL InitiateSystemShutdown(const char* machine, const char* message, DWORD timeout, BOOL force,
                            BOOL reboot);
BOOL AbortSystemShutdown(const char* machine);
}
#pragma GCC visibility pop
