// Everything that threads wait for: kernel objects and message input alike.
#pragma once

#include <chrono>
#include <mutex>
#include <span>
#include <vector>

#include "kernel/handles.h"

namespace platform {

class Thread;
struct Waiter;

// Guards the state of all that can be waited for, so that a wait for several objects sees them at
// one moment. It is held for a few instructions only, and no reference may end under it.
class WaitLock {
public:
    void lock() { fMutex.lock(); }

    // Wakes the threads that may go on. Under the lock they would wake up just to wait for it.
    void unlock();

private:
    friend class Waitable;

    std::mutex fMutex;
    Waiter* fAdmitted = nullptr;
};
inline constinit WaitLock waitLock;

using Clock = std::chrono::steady_clock;

// When a time-out of so many milliseconds passes; never for INFINITE.
Clock::time_point Deadline(DWORD milliseconds);

class Waitable : public Object {
public:
    using Object::Object;

    // The following are called under the lock.

    // Whether a thread that waits for the object may go on. When it may, Take follows at once.
    virtual bool Admits(const Thread& thread) = 0;

    // Does what the end of a wait changes, and returns WAIT_OBJECT_0 or WAIT_ABANDONED.
    virtual DWORD Take(Thread&) { return WAIT_OBJECT_0; }

    // A thread has begun to wait.
    virtual void Awaited() {}

protected:
    // Lets waiting threads go while the object admits them, in the order in which they came.
    void Admit();

private:
    friend DWORD WaitFor(std::span<Waitable* const> objects, Clock::time_point deadline);
    struct Place {
        Waiter* waiter;
        DWORD index;
    };
    std::vector<Place> fPlaces;
};

// Waits until one of the objects admits the calling thread and takes it, the first one when several
// do. Returns the answer of its Take plus its index, or WAIT_TIMEOUT.
DWORD WaitFor(std::span<Waitable* const> objects, Clock::time_point deadline);

}  // namespace platform
