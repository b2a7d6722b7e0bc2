#include <algorithm>

#include "vsemaphore.h"
#include "vsemaphore/wait.h"
#include "winbase.h"

bool WaitForHandle(HANDLE handle, unsigned long timeout) {
    if (!handle)
        return false;
    DWORD result = ::WaitForSingleObject(handle, std::min(timeout, kForever));
    // An abandoned mutex is the caller's all the same.
    return result == WAIT_OBJECT_0 || result == WAIT_ABANDONED;
}

bool VSystemSemaphore::Close() {
    if (!fHandle)
        return false;
    if (fOwns)
        ::CloseHandle(fHandle);
    fHandle = nullptr;
    return true;
}

bool VSystemSemaphore::Own(VSemaphoreHandle handle) {
    fHandle = handle;
    fOwns = true;
    return fHandle;
}

bool VSystemSemaphore::WaitFor(unsigned long timeout) const {
    return WaitForHandle(fHandle, timeout);
}

VMutexSemaphore::VMutexSemaphore(const char* name, bool initiallyOwned) : VMutexSemaphore() {
    Create(name, initiallyOwned);
}

bool VMutexSemaphore::Create(const char* name, bool initiallyOwned) {
    return !fHandle && Own(::CreateMutex(nullptr, initiallyOwned, name));
}

bool VMutexSemaphore::Open(const char* name) {
    return !fHandle && Own(::OpenMutex(MUTEX_ALL_ACCESS, FALSE, name));
}

bool VMutexSemaphore::Release() {
    return fHandle && ::ReleaseMutex(fHandle);
}

VCountSemaphore::VCountSemaphore(const char* name, long initial, long maximum) : VCountSemaphore() {
    Create(name, initial, maximum);
}

bool VCountSemaphore::Create(const char* name, long initial, long maximum) {
    constexpr long kMost = INT32_MAX;
    return !fHandle && Own(::CreateSemaphore(nullptr, std::min(initial, kMost),
                                             std::min(maximum, kMost), name));
}

bool VCountSemaphore::Open(const char* name) {
    return !fHandle && Own(::OpenSemaphore(SEMAPHORE_ALL_ACCESS, FALSE, name));
}

bool VCountSemaphore::Release() {
    return fHandle && ::ReleaseSemaphore(fHandle, 1, nullptr);
}

VEventSemaphore::VEventSemaphore(const char* name, bool initiallyReset, bool manualReset)
    : VEventSemaphore() {
    Create(name, initiallyReset, manualReset);
}

bool VEventSemaphore::Create(const char* name, bool initiallyReset, bool manualReset) {
    return !fHandle && Own(::CreateEvent(nullptr, manualReset, !initiallyReset, name));
}

bool VEventSemaphore::Open(const char* name) {
    return !fHandle && Own(::OpenEvent(EVENT_ALL_ACCESS, FALSE, name));
}

bool VEventSemaphore::Set() {
    return fHandle && ::SetEvent(fHandle);
}

bool VEventSemaphore::Reset() {
    return fHandle && ::ResetEvent(fHandle);
}

bool VEventSemaphore::Pulse() {
    return fHandle && ::PulseEvent(fHandle);
}
