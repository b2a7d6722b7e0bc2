/*
 * Tells the user about failed checks and broken objects, and lets them end the program.
 * InternalError, NoDefault and ValidateObject lead to Assert, which shows a message box and
 * terminates the process unless the answer is Yes. ValidateObject gets its verdict from FindFault,
 * whose depth is set by ObjectFlags. CheckErrorCode stands apart: it fetches and clears the
 * thread's last error. TurnOffAsserts silences whatever goes through Assert.
 */
#include <atomic>

#include "commdlg.h"
#include "vdebug.h"
#include "vmemory/threadrecord.h"
#include "winbase.h"
#include "winuser.h"

bool VDebug::CheckErrors;
bool VDebug::CheckGDIHandles;
bool VDebug::CheckStrings;
unsigned long VDebug::MemoryTracking;
unsigned long VDebug::ObjectFlags;

// The exit code when the user chooses not to go on.
static constexpr DWORD kEndedByAssertion = 0xC000013A;

// Atomic, as one thread may assert while another turns this off.
static std::atomic<bool> assertsOn = true;

void TurnOffAsserts() {
    assertsOn = false;
}

// Enters the object in the current thread's list; without a record it stays out.
VDebug::VDebug() {
    if (VMemoryThreadRecord* record = VGetMemoryThreadRecord(true))
        VLListPrefix(&record->debugObjects, this);
}

// Uses the record of the current thread, so an object must be destroyed on the thread that made
// it.
VDebug::~VDebug() {
    if (VMemoryThreadRecord* record = VGetMemoryThreadRecord(false))
        VLListDelete(&record->debugObjects, this);
}

static VString GetProgramTitle() {
    // Both start empty, so that a failed call gives an empty title and not stray bytes.
    char path[4096] = "";
    char title[MAX_PATH] = "";
    ::GetModuleFileName(nullptr, path, sizeof path);
    ::GetFileTitle(path, title, sizeof title);
    return title;
}

// heading, expression and message may be null: the heading then gets a default phrase, and missing
// details are skipped. A return means that the user chose to continue or that asserts are off, so
// callers must cope with going on.
void VDebug::Assert(const char* heading, const char* expression, const char* message,
                    const char* function, const char* file, unsigned long line) {
    if (!assertsOn)
        return;
    VString caption;
    caption.Sprintf("%s: Debug Message [Process %x Thread %x]", GetProgramTitle().GetAnsiText(),
                    ::GetCurrentProcessId(), ::GetCurrentThreadId());
    VString text;
    text.Sprintf("%s:\n\n    Function %s\n    File '%s'\n    Line %lu\n\n",
                 heading ? heading : "Assertion Failure - Expecting", function, file, line);
    for (const char* detail : {expression, message})
        if (detail)
            text.Concatf("    %s\n", detail);
    text += "\nDo you wish to continue running?";
    // Task modal, because the box has no owner window to disable. If it can't be shown, MessageBox
    // returns 0, which isn't IDYES, and the process ends too.
    const UINT style = MB_YESNO | MB_TASKMODAL | MB_SETFOREGROUND;
    // At once: destructors of static objects would only do more harm in a broken state.
    if (::MessageBox(nullptr, text.GetAnsiText(), caption.GetAnsiText(), style) != IDYES)
        ::TerminateProcess(::GetCurrentProcess(), kEndedByAssertion);
}

void VDebug::InternalError(const char* message, const char* function, const char* file,
                           unsigned long line) {
    Assert("Internal Error", message, nullptr, function, file, line);
}

void VDebug::NoDefault(const char* function, const char* file, unsigned long line) {
    InternalError("No default action for switch statement", function, file, line);
}

// What is wrong with an object; null when nothing is. This looks at what may be no object at all.
__attribute__((no_sanitize("vptr"))) static const char* FindFault(VObject* object,
                                                                  unsigned long size) {
    // The order matters: null and alignment are tested before the memory is touched, and the
    // readable test comes before the verification flag is read.
    const unsigned long flags = VDebug::ObjectFlags;
    if (!object || reinterpret_cast<uintptr_t>(object) % alignof(VObject) ||
        (flags & VDebug::kCheckReadable && ::IsBadReadPtr(object, size)) ||
        (flags & VDebug::kCheckWritable && ::IsBadWritePtr(object, size)))
        return "Attempted to access invalid object";
    if (!(flags & VDebug::kCheckAlive))
        return nullptr;

    // A verification flag with this pattern counts as a deleted object, just like kDestroyed.
    constexpr unsigned int kFreedMemory = 0xBDBDBDBD;
    switch (object->GetVerificationFlag()) {
    case VObject::kAlive: return nullptr;
    case VObject::kDestroyed:
    case kFreedMemory: return "Attempted to access previously deleted object";
    default: return "Attempted to access invalid object";
    }
}

// After a Yes the caller goes on with the faulty object.
void VDebug::ValidateObject(VObject* object, unsigned long size, const char* function,
                            const char* file, unsigned long line) {
    if (const char* fault = FindFault(object, size))
        Assert("Program error", fault, nullptr, function, file, line);
}

// Takes the code away, so that the next call doesn't find the same error again. An answer of 0 can
// mean no error, checks turned off or another call under way.
unsigned long VDebug::CheckErrorCode(const char*, const char*, unsigned long) {
    static std::atomic<bool> underWay;
    // exchange lets one call in; a second one meanwhile gets 0 and leaves its thread's error in
    // place.
    if (!CheckErrors || underWay.exchange(true))
        return 0;
    const unsigned long code = ::GetLastError();
    ::SetLastError(0);
    underWay = false;
    return code;
}
