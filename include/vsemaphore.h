// Locks, all with one interface, so that a VSemaphoreLock can hold any of them for a scope.
#pragma once

#include <concepts>
#include <memory>

#include "vobject.h"

#pragma GCC visibility push(default)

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
    std::unique_ptr<VBaseSemaphore> fBody;  // null when there was no memory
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

// What the system's semaphores have in common. They may have names, under which others open them;
// a mutex is found by other processes, too. Creating one whose name is taken opens the existing one
// and leaves the error code ERROR_ALREADY_EXISTS (183).
class VSystemSemaphore : public VBaseSemaphore {
public:
    ~VSystemSemaphore() override { Close(); }

    // Lets the handle go; false when there is none.
    bool Close();

protected:
    using VBaseSemaphore::VBaseSemaphore;

    // Takes a new handle over, which may be null.
    bool Own(VSemaphoreHandle handle);
    bool WaitFor(unsigned long timeout) const;
};

// A lock that the thread which holds it may lock again. One that ended without unlocking it leaves
// it to the next.
class VMutexSemaphore : public VSystemSemaphore {
    VCLASS(VMutexSemaphore, VBaseSemaphore)
public:
    VMutexSemaphore() : VSystemSemaphore(nullptr, true) {}
    VMutexSemaphore(const char* name, bool initiallyOwned);  // null for one without a name
    VMutexSemaphore(std::same_as<VSemaphoreHandle> auto handle, bool owns)
        : VSystemSemaphore(handle, owns) {}

    // Both fail while there is a handle already.
    bool Create(const char* name, bool initiallyOwned);
    bool Open(const char* name);

    bool Acquire(unsigned long timeout) { return WaitFor(timeout); }
    bool Release();

    bool Lock(unsigned long timeout = kForever) override { return Acquire(timeout); }
    bool Unlock() override { return Release(); }
};

// Counts down with each wait and up with each release; at 0 threads wait.
class VCountSemaphore : public VSystemSemaphore {
    VCLASS(VCountSemaphore, VBaseSemaphore)
public:
    VCountSemaphore() : VSystemSemaphore(nullptr, true) {}
    VCountSemaphore(const char* name, long initial, long maximum);

    // Both fail while there is a handle already.
    bool Create(const char* name, long initial, long maximum);
    bool Open(const char* name);

    bool Acquire(unsigned long timeout) { return WaitFor(timeout); }
    bool Wait(unsigned long timeout) { return WaitFor(timeout); }

    // False when the count is at its maximum.
    bool Release();

    bool Lock(unsigned long timeout = kForever) override { return Acquire(timeout); }
    bool Unlock() override { return Release(); }
};

// Something that threads wait for and any thread signals. An event that isn't reset by hand lets
// one thread go and resets itself.
class VEventSemaphore : public VSystemSemaphore {
    VCLASS(VEventSemaphore, VBaseSemaphore)
public:
    VEventSemaphore() : VSystemSemaphore(nullptr, true) {}
    VEventSemaphore(const char* name, bool initiallyReset, bool manualReset);
    VEventSemaphore(VSemaphoreHandle handle, bool owns) : VSystemSemaphore(handle, owns) {}

    // Both fail while there is a handle already.
    bool Create(const char* name, bool initiallyReset, bool manualReset);
    bool Open(const char* name);

    bool Set();
    bool Reset();

    // Lets those go who are waiting now, and leaves the event reset.
    bool Pulse();

    // False when the time-out passes. Unless `noMessages` is set, the thread handles its messages
    // meanwhile; WM_QUIT then ends the wait, with false, and is gone.
    bool Wait(unsigned long timeout, bool noMessages = false);

    // Lock waits for the event without messages; Unlock changes nothing.
    bool Lock(unsigned long timeout = kForever) override { return WaitFor(timeout); }
    bool Unlock() override { return fHandle; }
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

#pragma GCC visibility pop
