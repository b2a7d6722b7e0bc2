#include "kernel/waits.h"

#include <atomic>
#include <cerrno>
#include <semaphore.h>
#include <utility>

#include "kernel/objects.h"
#include "kernel/threads.h"

namespace platform {

// A thread that waits. It is first admitted and then woken, so it stays until then.
struct Waiter {
    static constexpr DWORD kWaiting = WAIT_TIMEOUT;

    explicit Waiter(Thread& thread) : thread(thread) { sem_init(&fWakings, 0, 0); }
    ~Waiter() { sem_destroy(&fWakings); }
    Waiter(const Waiter&) = delete;
    Waiter& operator=(const Waiter&) = delete;

    // False when the deadline passes before it is woken.
    bool Sleep(Clock::time_point deadline);

    // The waiter may be gone at once.
    void Wake() {
        fIsAwake = true;
        sem_post(&fWakings);
    }

    Thread& thread;
    DWORD result = kWaiting;
    Waiter* next = nullptr;  // of those that were admitted

private:
    sem_t fWakings;
    std::atomic<bool> fIsAwake = false;  // for the thread sanitizer, which overlooks sem_clockwait
};

bool Waiter::Sleep(Clock::time_point deadline) {
    using namespace std::chrono;
    const nanoseconds time = deadline.time_since_epoch();
    const timespec until = {duration_cast<seconds>(time).count(), time.count() % 1'000'000'000};
    const bool isEndless = deadline == Clock::time_point::max();
    while (isEndless ? sem_wait(&fWakings) : sem_clockwait(&fWakings, CLOCK_MONOTONIC, &until))
        if (errno != EINTR)
            return false;
    return fIsAwake;
}

void WaitLock::unlock() {
    Waiter* next = std::exchange(fAdmitted, nullptr);
    fMutex.unlock();
    while (Waiter* const waiter = next) {
        next = waiter->next;
        waiter->Wake();
    }
}

Clock::time_point Deadline(DWORD milliseconds) {
    return milliseconds == INFINITE ? Clock::time_point::max()
                                    : Clock::now() + std::chrono::milliseconds(milliseconds);
}

void Waitable::Admit() {
    for (auto [waiter, index] : fPlaces) {
        // A thread that was terminated while it waited stays in its place.
        if (waiter->result != Waiter::kWaiting || waiter->thread.HasEnded())
            continue;
        if (!Admits(waiter->thread))
            return;
        waiter->result = Take(waiter->thread) + index;
        waiter->next = std::exchange(waitLock.fAdmitted, waiter);
    }
}

DWORD WaitFor(std::span<Waitable* const> objects, Clock::time_point deadline) {
    Thread& thread = CurrentThread();
    std::unique_lock lock(waitLock);
    for (DWORD i = 0; i < objects.size(); ++i)
        if (objects[i]->Admits(thread))
            return objects[i]->Take(thread) + i;
    if (Clock::now() >= deadline)
        return WAIT_TIMEOUT;

    Waiter waiter(thread);
    for (DWORD i = 0; i < objects.size(); ++i) {
        objects[i]->fPlaces.push_back({&waiter, i});
        objects[i]->Awaited();
    }
    lock.unlock();
    const bool isAwake = waiter.Sleep(deadline);
    lock.lock();
    for (Waitable* object : objects)
        std::erase_if(object->fPlaces, [&](auto& place) { return place.waiter == &waiter; });
    const DWORD result = waiter.result;
    lock.unlock();
    if (!isAwake && result != Waiter::kWaiting)
        waiter.Sleep(Clock::time_point::max());  // it was admitted just now
    return result;
}

}  // namespace platform

using namespace platform;

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
    Ref<Waitable> object = KernelObject<Waitable>(handle);
    if (!object)
        return WAIT_FAILED;
    Waitable* objects[] = {object.Get()};
    return WaitFor(objects, Deadline(milliseconds));
}
