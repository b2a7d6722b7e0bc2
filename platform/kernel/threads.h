#pragma once

#include <atomic>
#include <pthread.h>
#include <vector>

#include "kernel/tasks.h"

namespace platform {

class Mutex;
class Queue;

// Every thread has one: from CreateThread, or made when the thread first needs it. It ends after
// all of the thread's own objects, except for the main thread's, on which static objects still end
// after main.
class Thread final : public Task {
public:
    static constexpr Kind kKind = Kind::Thread;

    explicit Thread(bool suspended = false);
    ~Thread() override;

    // Makes it the calling thread's.
    void Attach();

    // Gives up what the thread has and lets those go who wait for its end.
    void End(DWORD code);

    // Both return how often the thread was suspended before; kEnded with an error when it has
    // ended.
    static constexpr DWORD kEnded = 0xFFFFFFFF;
    DWORD Suspend();
    DWORD Resume();
    void StopIfSuspended();

    // For the signal handler, in which alone threads stay: one that is told to stop again while it
    // leaves the handler does nothing else in between.
    void Stay();

    // Stops the thread for good and ends it in its place.
    bool Terminate(DWORD code) override;

    std::atomic<int> priority = THREAD_PRIORITY_NORMAL;
    DWORD result = 0;  // of its function, for End
    const Ref<Queue> queue;

    // Under waitLock.
    std::vector<Mutex*> ownedMutexes;

private:
    std::atomic<DWORD> fSuspensions;
    std::atomic<bool> fStopped = false;

    // Under waitLock.
    pthread_t fHost = {};
    bool fAttached = false;
};

Thread& CurrentThread();

// The thread with that ID; null when there is none or it has ended.
Ref<Thread> FindThread(DWORD id);

}  // namespace platform
