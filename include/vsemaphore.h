// Locks, all with one interface, so that a VSemaphoreLock can hold any of them for a scope.
#pragma once

#include "vobject.h"

// A time-out, in milliseconds, that never passes.
constexpr unsigned long kForever = 0xFFFFFFFF;

using VSemaphoreHandle = HANDLE;

class VBaseSemaphore : public VObject {
    VCLASS(VBaseSemaphore, VObject)
public:
    VBaseSemaphore(VSemaphoreHandle handle, bool owns) : fOwns(owns), fHandle(handle) {}
    VBaseSemaphore(const VBaseSemaphore&) = delete;
    VBaseSemaphore& operator=(const VBaseSemaphore&) = delete;

    // Both are false when there is nothing to lock; Lock also when the time-out passes.
    virtual bool Lock(unsigned long timeout) = 0;
    virtual bool Unlock() = 0;

protected:
    bool fOwns;
    VSemaphoreHandle fHandle;
};

// A lock for the threads of one process. The thread that holds it may lock it again, and unlocks it
// as many times.
class VCriticalSection : public VBaseSemaphore {
    VCLASS(VCriticalSection, VBaseSemaphore)
public:
    // Only a timed one heeds time-outs; the plain one waits as long as it takes.
    explicit VCriticalSection(bool timed = false);
    ~VCriticalSection() override;

    // One for code that needs a lock without owning one.
    static VCriticalSection& GetDefaultCriticalSection();

    bool Lock(unsigned long timeout = kForever) override;
    bool Unlock() override;

private:
    const bool fTimed;
};

// The plain kind without an allocation, for static objects.
class VInlineCriticalSection : public VBaseSemaphore {
public:
    VInlineCriticalSection();
    ~VInlineCriticalSection() override;

    bool Lock(unsigned long timeout = kForever) override;
    bool Unlock() override;

private:
    CRITICAL_SECTION fSection;
};

// Holds a lock until the end of a scope. A null pointer is accepted and holds nothing.
class VSemaphoreLock : public VObject {
    VCLASS(VSemaphoreLock, VObject)
public:
    explicit VSemaphoreLock(VBaseSemaphore* semaphore);
    explicit VSemaphoreLock(VBaseSemaphore& semaphore) : VSemaphoreLock(&semaphore) {}
    VSemaphoreLock(const VSemaphoreLock&) = delete;
    VSemaphoreLock& operator=(const VSemaphoreLock&) = delete;
    ~VSemaphoreLock() override { Unlock(); }

    // Releases it early; false when nothing is held.
    bool Unlock();

private:
    VBaseSemaphore* fSemaphore;
};
