#include "vsemaphore.h"
#include "winbase.h"

VCriticalSection::VCriticalSection(bool timed) : VBaseSemaphore(nullptr, true) {
    if (timed)
        fBody.reset(new VMutexSemaphore(nullptr, false));
    else
        fBody.reset(new VInlineCriticalSection);
}

VCriticalSection::~VCriticalSection() = default;

VCriticalSection& VCriticalSection::GetDefaultCriticalSection() {
    // Static objects of other modules may still lock it when they end.
    static VCriticalSection& section = *new VCriticalSection;
    return section;
}

bool VCriticalSection::Lock(unsigned long timeout) {
    return fBody && fBody->Lock(timeout);
}

bool VCriticalSection::Unlock() {
    return fBody && fBody->Unlock();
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
