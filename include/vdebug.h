// Errors, with their texts and a log, and assertions.
#pragma once

#include "vlist.h"
#include "vobject.h"
#include "vstring.h"

#pragma GCC visibility push(default)

struct VErrorStruct {
    unsigned int code = 0;
    VString text;
};

// An operation that fails returns false, null or -1 and leaves the reason in the thread's
// last-error code. That is one of the system's codes, or one between 0x20000000 and 0x2FFFFFFF,
// whose text is the library's string resource with its low 16 bits as number:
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

// Checks that report mistakes of the program to whoever runs it, and their settings for the whole
// process.
class VDebug : vllist_node {
public:
    // Keeps the settings that are in force now, for a debugger: the living objects of a thread form
    // a list, the innermost first.
    VDebug();
    VDebug(const VDebug&) = delete;
    VDebug& operator=(const VDebug&) = delete;
    ~VDebug();

    // Asks in a message box whether the program may go on; unless the answer is yes, it ends with
    // the exit code 0xC000013A. The heading, by default "Assertion Failure - Expecting", stands
    // above the place in the source; expression and message may be null.
    static void Assert(const char* heading, const char* expression, const char* message,
                       const char* function, const char* file, unsigned long line);
    static void InternalError(const char* message, const char* function, const char* file,
                              unsigned long line);
    static void NoDefault(const char* function, const char* file, unsigned long line);

    // Asserts that a pointer leads to an object that is alive, as far as ObjectFlags asks for it;
    // that it isn't null is always checked.
    static void ValidateObject(VObject* object, unsigned long size, const char* function,
                               const char* file, unsigned long line);

    // With CheckErrors, returns the thread's last-error code and clears it; otherwise 0.
    static unsigned long CheckErrorCode(const char* function, const char* file, unsigned long line);

    // Debuggers cannot announce themselves here: these answer false and do nothing.
    static bool IsDebuggerPresent() { return false; }
    static bool BreakIntoDebugger(const char*, bool) { return false; }
    static void Printf(const char*, ...) {}

    // What ObjectFlags has ValidateObject check.
    static constexpr unsigned long kCheckAlive = 1;
    static constexpr unsigned long kCheckWritable = 2;
    static constexpr unsigned long kCheckReadable = 4;

    static bool GetCheckErrors() { return CheckErrors; }
    static bool SetCheckErrors(bool on) { return Set(CheckErrors, on); }
    static bool GetCheckGDIHandles() { return CheckGDIHandles; }
    static bool SetCheckGDIHandles(bool on) { return Set(CheckGDIHandles, on); }
    static bool GetCheckStrings() { return CheckStrings; }
    static bool SetCheckStrings(bool on) { return Set(CheckStrings, on); }
    static unsigned long GetMemoryTracking() { return MemoryTracking; }
    static bool SetMemoryTracking(unsigned long tracking) { return Set(MemoryTracking, tracking); }
    static unsigned long GetObjectFlags() { return ObjectFlags; }
    static bool SetObjectFlags(unsigned long flags) { return Set(ObjectFlags, flags); }

    static bool CheckErrors;
    static bool CheckGDIHandles;
    static bool CheckStrings;
    static unsigned long MemoryTracking;
    static unsigned long ObjectFlags;

private:
    template <class Value>
    static bool Set(Value& setting, Value value) {
        setting = value;
        return true;
    }

    [[maybe_unused]] const unsigned long fMemoryTracking = MemoryTracking;
    [[maybe_unused]] const bool fCheckGDIHandles = CheckGDIHandles;
    [[maybe_unused]] const bool fCheckStrings = CheckStrings;
};

// From now on, nothing is asserted any more.
void TurnOffAsserts();

#pragma GCC visibility pop
