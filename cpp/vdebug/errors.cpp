/*
 * Gives access to the thread's last error code, finds its text and writes it to an optional log
 * file. UpdateErrorLogFile clears the thread's code once it is logged and saves it in the log,
 * where GetLastError falls back to it.
 */
#include <atomic>
#include <cstdio>
#include <mutex>

#include "vapplication.h"
#include "vdebug.h"
#include "vdebug/systemtext.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "winbase.h"

namespace {

constexpr unsigned long kFirstLibraryCode = 0x20000000;
constexpr unsigned long kFirstCodeBeyond = 0x30000000;
constexpr DWORD kUserLanguage = 0x0400;

// The mutex guards file; lastCode is atomic because GetLastError reads it without the lock.
struct Log {
    std::mutex mutex;
    FILE* file = nullptr;
    std::atomic<unsigned long> lastCode = 0;
};

Log& GetLog() {
    // Not destroyed, so errors can still be logged while static objects are.
    static Log& log = *new Log;
    return log;
}

VString GetText(unsigned long code) {
    // From 0x20000000 up to, but not including, 0x30000000 the low 16 bits are a resource number
    // in the library: 0x20000005 is text 5.
    if (code < kFirstLibraryCode || code >= kFirstCodeBeyond)
        return GetSystemText(code, kUserLanguage);
    return VString(VResourceID(static_cast<int>(code & 0xFFFF)),
                   VApplication::GetLibraryModule().GetHandle());
}

}  // namespace

unsigned long VError::GetLastError() {
    const unsigned long code = ::GetLastError();
    // The logged code may come from another thread, since the log is shared.
    return code ? code : GetLog().lastCode.load();
}

void VError::GetLastError(VErrorStruct& error) {
    const unsigned long present = ::GetLastError();
    error.code = static_cast<unsigned int>(GetLastError());
    error.text = GetText(error.code);
    ::SetLastError(present);  // the search for a text may have failed itself
}

void VError::SetLastError(unsigned long code) {
    ::SetLastError(code);
}

bool VError::IsError() {
    // Looks at the thread's own code only, so it is false right after logging, while GetLastError
    // still gives the logged code.
    return ::GetLastError() != 0;
}

void VError::SetErrorLogFile(const char* path) {
    Log& log = GetLog();
    std::lock_guard lock(log.mutex);
    if (log.file)
        std::fclose(log.file);
    // A null path just closes the log. "w" empties an existing file, and if opening fails, nothing
    // is logged.
    log.file = path ? std::fopen(::GetHostPath(path), "w") : nullptr;
}

void VError::UpdateErrorLogFile(const char* file, long line) {
    Log& log = GetLog();
    std::lock_guard lock(log.mutex);
    const unsigned long code = ::GetLastError();
    // Without a log file the thread's code stays in place.
    if (!log.file || code == 0)
        return;
    std::fprintf(log.file, "Line #%ld, File %s: Last Error - %s\n", line, file,
                 GetText(code).GetAnsiText());
    // Flushed at once, so that the line survives a crash of the program.
    std::fflush(log.file);
    log.lastCode = code;
    ::SetLastError(0);
}
