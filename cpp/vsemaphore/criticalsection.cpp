#include <chrono>
#include <mutex>
#include <new>

#include "vsemaphore.h"
#include "winbase.h"

static std::recursive_timed_mutex* MutexOf(VSemaphoreHandle handle) {
    return static_cast<std::recursive_timed_mutex*>(handle);
}

VCriticalSection::VCriticalSection(bool timed)
    : VBaseSemaphore(new (std::nothrow) std::recursive_timed_mutex, true), fTimed(timed) {}

VCriticalSection::~VCriticalSection() {
    delete MutexOf(fHandle);
}

VCriticalSection& VCriticalSection::GetDefaultCriticalSection() {
    // Static objects of other modules may still lock it when they end.
    static VCriticalSection& section = *new VCriticalSection;
    return section;
}

bool VCriticalSection::Lock(unsigned long timeout) {
    if (!fHandle)
        return false;
    if (fTimed && timeout < kForever)
        return MutexOf(fHandle)->try_lock_for(std::chrono::milliseconds(timeout));
    MutexOf(fHandle)->lock();
    return true;
}

bool VCriticalSection::Unlock() {
    if (!fHandle)
        return false;
    MutexOf(fHandle)->unlock();
    return true;
}

VInlineCriticalSection::VInlineCriticalSection() : VBaseSemaphore(nullptr, true) {
    ::InitializeCriticalSection(&fSection);
}

VInlineCriticalSection::~VInlineCriticalSection() {
    ::DeleteCriticalSection(&fSection);
}

bool VInlineCriticalSection::Lock(unsigned long) {
    ::EnterCriticalSection(&fSection);
    return true;
}

bool VInlineCriticalSection::Unlock() {
    ::LeaveCriticalSection(&fSection);
    return true;
}
