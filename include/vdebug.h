// Errors: the reason of the last failure, its text, and a log.
#pragma once

#include "vobject.h"
#include "vstring.h"

struct VErrorStruct {
    unsigned int code = 0;
    VString text;
};

// An operation that fails returns false, null or -1 and leaves the reason in the thread's
// last-error code. That is one of the system's codes, or one between 0x20000000 and 0x2FFFFFFF,
// whose text is the string resource with its low 16 bits as number. These are the library's own:
class VError {
public:
    static constexpr unsigned long kWindowNotCreated = 0x20000001;
    static constexpr unsigned long kWindowExists = 0x20000002;
    static constexpr unsigned long kUserEventNotPosted = 0x20000003;
    static constexpr unsigned long kNoWindow = 0x20000004;
    static constexpr unsigned long kInvalidTargetWindow = 0x20000005;
    static constexpr unsigned long kDragNotStarted = 0x20000006;
    static constexpr unsigned long kRegistryQueryFailed = 0x20000007;

    virtual ~VError() = default;
    virtual const char* GetClassName() const { return "VError"; }

    // The calling thread's code, or when it has none, the one that was logged last by any thread.
    static unsigned long GetLastError();
    static void GetLastError(VErrorStruct& error);

    static void SetLastError(unsigned long code);

    // Whether the calling thread has a code.
    static bool IsError();

    // Begins a new log in a file; a null path, and one that can't be written, ends it.
    static void SetErrorLogFile(const char* path);

    // Writes the thread's error to the log, with the place in the source, and clears it. Without a
    // log, or an error, nothing happens.
    static void UpdateErrorLogFile(const char* file, long line);
};
